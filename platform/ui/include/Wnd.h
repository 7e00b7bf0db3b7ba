// A window: an object with a handle, a place, a surface to draw on and virtual functions for what happens to it. Windows live on the
// GUI thread. The object may exist, live and die without a window; its owner is whoever made it, unless PostNcDestroy deletes it.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/WndTypes.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class CBitmap;
class CDataObject;
class CDC;
class CFont;
class CFrameWnd;
class CIcon;
class CMenu;
class CRgn;
class WindowPeer;

class CWnd : public CMsgWnd {
public:
    CWnd();
    ~CWnd() override;

    // Life. A window may destroy itself, or be destroyed, inside any of its own notices.
    virtual BOOL Create(const std::string& windowClass, const std::string& title, DWORD style, const CRect& rect, CWnd* parent, UINT id = 0,
                        DWORD exStyle = 0, void* createParams = nullptr);
    BOOL DestroyWindow() override;
    bool SubclassWindow(CWnd& existing); // this object takes the other's window over: it sees every message first
    void UnsubclassWindow();

    // Relations. Siblings are listed topmost first.
    CWnd* GetParent() const;
    CWnd* SetParent(CWnd* parent);
    CWnd* GetOwner() const;
    void SetOwner(CWnd* owner);
    CWnd* GetTopLevelParent() const;
    CFrameWnd* GetParentFrame() const;
    CFrameWnd* GetTopLevelFrame() const;
    CWnd* GetDlgItem(UINT id) const;
    CWnd* GetDescendantWindow(UINT id) const;
    UINT GetDlgCtrlID() const;
    CWnd* GetWindow(int relation) const; // GW_...
    CWnd* GetTopWindow() const { return GetWindow(GW_CHILD); }
    std::vector<CWnd*> GetChildren() const;
    bool IsChild(const CWnd* window) const;
    CWnd* ChildWindowFromPoint(CPoint client) const; // this window itself where no child is, null outside
    static CWnd* FromWindowHandle(HWND window);

    // State
    BOOL ShowWindow(int how); // was it visible before?
    bool IsWindowVisible() const;
    bool IsIconic() const;
    bool IsZoomed() const;
    BOOL EnableWindow(BOOL enable = TRUE);
    bool IsWindowEnabled() const;
    CWnd* SetFocus(); // answers the window that had it
    static CWnd* GetFocus();
    CWnd* GetFocusInside() const; // which gets the keys when its top window does
    static CWnd* GetActiveWindow();
    CWnd* SetActiveWindow();
    CWnd* SetCapture(); // one window of the process has it; ends when another takes it, its holder goes, or a dialog or menu opens
    static CWnd* GetCapture();
    void TrackMouseLeave(); // one WM_MOUSELEAVE for each call
    void BringWindowToTop();
    bool SetForegroundWindow();
    void FlashWindow(BOOL invert = TRUE);
    void SetWindowText(const std::string& text);
    std::string GetWindowText() const;
    void SetFont(CFont* font, BOOL redraw = TRUE);
    CFont* GetFont() const;
    CIcon* SetIcon(CIcon* icon, BOOL big = TRUE); // answers the old one
    CIcon* GetIcon() const;
    BOOL ModifyStyle(DWORD remove, DWORD add, UINT posFlags = 0);
    DWORD GetStyle() const;
    DWORD GetExStyle() const;
    const std::string& GetClassName() const;
    void SetRedraw(BOOL redraw = TRUE);
    void DragAcceptFiles(BOOL accept = TRUE);

    // Place. Children are placed in their parent's client area, all others on the screen.
    void GetWindowRect(CRect& rect) const; // on the screen
    void GetClientRect(CRect& rect) const;
    CRect GetWindowRect() const {
        CRect r;
        GetWindowRect(r);
        return r;
    }
    CRect GetClientRect() const {
        CRect r;
        GetClientRect(r);
        return r;
    }
    void MoveWindow(int x, int y, int width, int height, BOOL repaint = TRUE);
    void MoveWindow(const CRect& rect, BOOL repaint = TRUE);
    // `after`: a sibling, or one of the marks below
    BOOL SetWindowPos(const CWnd* after, int x, int y, int cx, int cy, UINT flags);
    static const CWnd *const wndTop, *const wndBottom, *const wndTopMost, *const wndNoTopMost;
    void ScreenToClient(CPoint& point) const;
    void ScreenToClient(CRect& rect) const;
    void ClientToScreen(CPoint& point) const;
    void ClientToScreen(CRect& rect) const;
    void MapWindowPoints(const CWnd* to, CPoint* points, int count) const; // null: the screen
    void MapWindowPoints(const CWnd* to, CRect& rect) const;
    void CenterWindow(CWnd* over = nullptr); // on its owner, which may name another window by answering message 875
    BOOL GetWindowPlacement(WINDOWPLACEMENT& placement) const;
    BOOL SetWindowPlacement(const WINDOWPLACEMENT& placement);

    // Scrolling, by the window's own bars (SB_HORZ, SB_VERT)
    int SetScrollInfo(int bar, const SCROLLINFO& info, BOOL redraw = TRUE);
    BOOL GetScrollInfo(int bar, SCROLLINFO& info) const;
    int GetScrollPos(int bar) const;
    void SetScrollRange(int bar, int low, int high, BOOL redraw = TRUE);
    int GetScrollLimit(int bar) const;                                                           // the last position that can be reached
    void ScrollWindow(int dx, int dy, const CRect* rect = nullptr, const CRect* clip = nullptr); // moves the pixels and the children

    // Painting. Invalidating only gathers; one paint a turn follows, after posted messages and input.
    void Invalidate(BOOL erase = TRUE);
    void InvalidateRect(const CRect* rect, BOOL erase = TRUE);
    void InvalidateRect(const CRect& rect, BOOL erase = TRUE) { InvalidateRect(&rect, erase); }
    BOOL GetUpdateRect(CRect& rect) const;
    void UpdateWindow(); // paints and shows before it returns
    void RedrawWindow(); // the whole window and its children, now
    CDC* GetDC();
    void ReleaseDC(CDC* dc);

    // Menus and dialogs
    CMenu* GetMenu() const;
    BOOL SetMenu(CMenu* menu);
    void DrawMenuBar();
    void SetDlgItemText(UINT id, const std::string& text);
    std::string GetDlgItemText(UINT id) const;
    void SetDlgItemInt(UINT id, int value);
    int GetDlgItemInt(UINT id, bool* ok = nullptr) const;
    void CheckDlgButton(UINT id, UINT state);
    UINT IsDlgButtonChecked(UINT id) const;
    void CheckRadioButton(UINT first, UINT last, UINT checked);
    LRESULT SendDlgItemMessage(UINT id, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    int MessageBox(const std::string& text, const std::string& caption = "", UINT type = 0);
    void UpdateDialogControls(CCmdTarget* target, BOOL disableIfNoHandler); // the buttons among the children ask for their state

    virtual BOOL PreCreateWindow(CREATESTRUCT& create); // may change the record; FALSE: no window
    virtual BOOL PreTranslateMessage(MSG& message);     // keys and clicks on their way to this window or a child; TRUE: swallowed
    LRESULT Default();                                  // the default of the message that is being handled

    // What happens to the window. Each body does the default; an override calls its base.
    virtual int OnCreate(CREATESTRUCT& create); // -1: the window is taken down again
    virtual void OnDestroy();
    virtual void OnNcDestroy();
    virtual void OnClose();
    virtual void OnSize(UINT kind, int cx, int cy);
    virtual void OnMove(int x, int y);
    virtual void OnShowWindow(BOOL show, UINT status);
    virtual void OnEnable(BOOL enable);
    virtual void OnWindowPosChanging(WINDOWPOS& pos);
    virtual void OnWindowPosChanged(WINDOWPOS& pos);
    virtual void OnSizing(UINT edge, CRect& rect); // desktop windows: after the fact, the corrected rectangle is applied
    virtual void OnMoving(UINT edge, CRect& rect);
    virtual void OnEnterSizeMove();
    virtual void OnExitSizeMove();
    virtual void OnGetMinMaxInfo(MINMAXINFO& info);
    virtual void OnActivate(UINT state, CWnd* other, BOOL minimized);
    virtual void OnActivateApp(BOOL active, DWORD thread);
    virtual void OnChildActivate();
    virtual int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message);
    virtual void OnSetFocus(CWnd* old);
    virtual void OnKillFocus(CWnd* next);
    virtual void OnCaptureChanged(CWnd* next);
    virtual void OnCancelMode();
    virtual UINT OnGetDlgCode();

    virtual void OnKeyDown(UINT key, UINT repeat, UINT flags);
    virtual void OnKeyUp(UINT key, UINT repeat, UINT flags);
    virtual void OnChar(UINT character, UINT repeat, UINT flags);
    virtual void OnSysKeyDown(UINT key, UINT repeat, UINT flags);
    virtual void OnSysKeyUp(UINT key, UINT repeat, UINT flags);
    virtual void OnSysChar(UINT character, UINT repeat, UINT flags);
    virtual void OnLButtonDown(UINT flags, CPoint point);
    virtual void OnLButtonUp(UINT flags, CPoint point);
    virtual void OnLButtonDblClk(UINT flags, CPoint point);
    virtual void OnRButtonDown(UINT flags, CPoint point);
    virtual void OnRButtonUp(UINT flags, CPoint point);
    virtual void OnRButtonDblClk(UINT flags, CPoint point);
    virtual void OnMButtonDown(UINT flags, CPoint point);
    virtual void OnMButtonUp(UINT flags, CPoint point);
    virtual void OnMButtonDblClk(UINT flags, CPoint point);
    virtual void OnMouseMove(UINT flags, CPoint point);
    virtual BOOL OnMouseWheel(UINT flags, short delta, CPoint screen);
    virtual void OnMouseLeave();
    virtual BOOL OnSetCursor(CWnd* window, UINT hit, UINT message);
    virtual void OnContextMenu(CWnd* window, CPoint screen); // (-1, -1) from the keyboard
    virtual BOOL OnHelpInfo(HELPINFO& info);
    virtual void OnHScroll(UINT code, UINT position, CWnd* bar); // null: the window's own bar
    virtual void OnVScroll(UINT code, UINT position, CWnd* bar);

    virtual void OnPaint();
    virtual BOOL OnEraseBkgnd(CDC& dc);                            // TRUE: nothing left to erase
    virtual CBrush* OnCtlColor(CDC& dc, CWnd& control, UINT kind); // kind: CTLCOLOR_...
    virtual void OnDrawItem(UINT id, DRAWITEMSTRUCT& item);
    virtual void OnMeasureItem(UINT id, MEASUREITEMSTRUCT& item);
    virtual int OnCompareItem(UINT id, COMPAREITEMSTRUCT& items);
    virtual void OnSysColorChange();
    virtual void OnDisplayChange(UINT bitsPerPixel, int cx, int cy);
    virtual void OnDropFiles(const std::vector<std::string>& paths);

    virtual void OnInitMenu(CMenu& menu);
    virtual void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu);
    virtual void OnMenuSelect(UINT item, UINT flags, CMenu* menu);
    virtual void OnEnterIdle(UINT why, CWnd* who);
    virtual BOOL OnQueryEndSession();
    virtual void OnEndSession(BOOL ending);

    // The frame that the layer draws around child windows. Points are screen points.
    virtual void OnNcPaint();
    virtual BOOL OnNcActivate(BOOL active);
    virtual void OnNcCalcSize(BOOL calcValidRects, CRect& rect);
    virtual UINT OnNcHitTest(CPoint screen);
    virtual void OnNcMouseMove(UINT hit, CPoint screen);
    virtual void OnNcLButtonDown(UINT hit, CPoint screen);
    virtual void OnNcLButtonUp(UINT hit, CPoint screen);
    virtual void OnNcLButtonDblClk(UINT hit, CPoint screen);
    virtual void OnNcRButtonDown(UINT hit, CPoint screen);
    virtual void OnNcRButtonUp(UINT hit, CPoint screen);
    virtual void OnNcMButtonDown(UINT hit, CPoint screen);
    virtual void OnSysCommand(UINT command, LPARAM lParam);

    // Control notices on their way: answer TRUE to end it. OnCommandNotice gets WM_COMMAND, OnNotifyNotice WM_NOTIFY.
    virtual BOOL OnCommandNotice(UINT id, int code, CWnd* control);
    virtual BOOL OnNotifyNotice(UINT id, NMHDR& notice, LRESULT& result);

    virtual CFrameWnd* AsFrameWnd() { return nullptr; }
    WindowPeer* Peer() const { return m_peer; } // for the layer itself

protected:
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
    // For controls: the toolkit widget that does the work. Windows that draw themselves have none of their own.
    virtual std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create);

    // Notices that carry a record, from the child `id`. The handler sets the result.
    template <class T> void OnNotify(UINT id, int code, void (T::*f)(NMHDR&, LRESULT&)) { OnNotifyRange(id, id, code, f); }
    template <class T> void OnNotifyRange(UINT first, UINT last, int code, void (T::*f)(NMHDR&, LRESULT&)) {
        BindNotify(first, last, code, [t = static_cast<T*>(this), f](NMHDR& notice, LRESULT& result) {
            (t->*f)(notice, result);
            return TRUE;
        });
    }
    // A control class answers its own notice. The parent hears it afterwards, unless the handler answers TRUE.
    template <class T> void OnReflect(int code, void (T::*f)()) {
        BindReflect(code, [t = static_cast<T*>(this), f](NMHDR*, LRESULT&) {
            (t->*f)();
            return FALSE;
        });
    }
    template <class T> void OnReflect(int code, BOOL (T::*f)()) {
        BindReflect(code, [t = static_cast<T*>(this), f](NMHDR*, LRESULT&) { return (t->*f)(); });
    }
    template <class T> void OnReflect(int code, BOOL (T::*f)(NMHDR&, LRESULT&)) {
        BindReflect(code,
                    [t = static_cast<T*>(this), f](NMHDR* notice, LRESULT& result) { return notice ? (t->*f)(*notice, result) : FALSE; });
    }
    // A control chooses its own colours; null leaves them to the parent.
    virtual CBrush* OnReflectedCtlColor(CDC& dc, UINT kind);
    // Owner-drawn controls may draw their items themselves; FALSE leaves it to the parent.
    virtual BOOL DrawItem(DRAWITEMSTRUCT&) { return FALSE; }
    virtual BOOL MeasureItem(MEASUREITEMSTRUCT&) { return FALSE; }

    void BindNotify(UINT first, UINT last, int code, std::function<BOOL(NMHDR&, LRESULT&)> handler);
    void BindReflect(int code, std::function<BOOL(NMHDR*, LRESULT&)> handler);

private:
    friend class WindowPeer;
    struct Notices;
    struct InHand;
    LRESULT DispatchStandard(UINT message, WPARAM wParam, LPARAM lParam);
    BOOL Reflect(int code, NMHDR* notice, LRESULT& result);
    void TakeDown();
    WindowPeer* m_peer = nullptr; // lives as long as the window
    std::unique_ptr<Notices> m_notices;
    CWnd* m_subclassed = nullptr; // whose window this object has taken over
    CWnd* m_subclassedBy = nullptr;
    bool m_skipSubclass = false; // the subclassing object has had this message
    bool m_dying = false;        // handlers of derived classes are gone already
};

// clang-format off
enum CtlColorKind : UINT { CTLCOLOR_MSGBOX = 0, CTLCOLOR_EDIT = 1, CTLCOLOR_LISTBOX = 2, CTLCOLOR_BTN = 3, CTLCOLOR_DLG = 4, CTLCOLOR_SCROLLBAR = 5, CTLCOLOR_STATIC = 6 };
// clang-format on

void ReleaseCapture();
bool IsKeyPressed(UINT key); // also outside events
short GetKeyState(UINT key); // below 0 while pressed; bit 1 for switched keys
short GetAsyncKeyState(UINT key);
void SendKeyInput(UINT key, bool shift = false, bool control = false, bool alt = false); // as if typed into the window with the focus
CPoint GetCursorPos();
CWnd* WindowFromPoint(CPoint screen); // of this program, null where another one lies on top
void GetDesktopRect(CRect& rect);     // all screens, without the desktop's own bars
CRect GetMonitorRect(CPoint screen);  // the screen there, or the nearest one
const MSG& CurrentMessage();          // the input or posted message that is being handled

// How windows of a class behave (see RegisterClass): redrawn whole after a change of size, ground, pointer.
// clang-format off
enum ClassStyle : UINT { CS_VREDRAW = 1, CS_HREDRAW = 2, CS_DBLCLKS = 8 };
// clang-format on
struct WindowClass {
    UINT style = CS_DBLCLKS;
    int backgroundColor = COLOR_WINDOW; // system colour, -1: nobody erases
    int cursor = 0;                     // resource number, 0: the arrow
};
void RegisterWindowClass(const std::string& name, const WindowClass& details);
