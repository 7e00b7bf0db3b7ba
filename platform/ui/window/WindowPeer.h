// What stands behind a CWnd while it has a window: a toolkit widget, its place among the other windows, and the defaults of messages.
// Internal to the room. Two kinds derive from it: SurfacePeer for windows that draw themselves, ControlPeer for toolkit controls.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <QPointer>
#include <QRect>
#include <QWidget>

class CIcon;

class WindowPeer {
public:
    explicit WindowPeer(CWnd& wnd);
    virtual ~WindowPeer();
    WindowPeer(const WindowPeer&) = delete;
    WindowPeer& operator=(const WindowPeer&) = delete;

    // The object in front: the one that has subclassed the window, else the one that made it.
    CWnd& Wnd() const { return *m_front; }
    HWND Handle() const { return m_handle; }
    QWidget* Widget() const { return m_widget; }
    static WindowPeer* Of(HWND window);           // null when it is gone or no window of the layer
    static WindowPeer* Of(const QWidget* widget); // the nearest one around a widget, not beyond its toolkit window
    static void DropAll();                        // the program ends: objects that still have a window lose it without a word

    // Made once, by CWnd::Create. `parent` is null for windows on the desktop; their owner is told by create.hwndParent.
    virtual QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) = 0;
    virtual void Created() {} // the handle exists, OnCreate comes next
    virtual void Retire();    // the window is gone; the peer and its widget follow when the event at hand is over

    // Where children are put, and where the client area begins within the widget.
    virtual QWidget* ChildArea() { return m_widget; }
    virtual QRect ClientArea() const { return m_widget ? m_widget->rect() : QRect(); }

    // The default of a message; CWnd::DefWindowProc ends here. A derived peer handles its own and calls its base.
    virtual LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam);

    virtual std::string Text() const { return m_text; }
    virtual void SetText(const std::string& text);
    virtual void SetFont(CFont* font);
    virtual void Enabled(bool) {}
    virtual void ColorsChanged() {}
    virtual void StyleChanged(DWORD) {}                    // the old bits
    virtual void Show(int how);                            // SW_...
    virtual bool HasInnerWidgets() const { return false; } // a toolkit control: events go on to its widgets
    // Parts of a window that are no windows themselves (its scroll bars, cards, a menu bar) look after their own input.
    bool LeavesInputTo(const QWidget& part) const { return &part != Widget() && !HasInnerWidgets(); }
    bool IsBlocked() const; // this window or one around it is disabled
    bool IsShown() const;   // with all windows around it

    // Sends to the window; false when it is gone afterwards. The peer itself is there until the event at hand is over, Wnd() is not.
    bool Send(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result = nullptr);

    DWORD style = 0, exStyle = 0;
    UINT id = 0;
    std::string windowClass;
    WindowClass classDetails;
    WindowPeer* parent = nullptr;      // of a child
    HWND owner = 0;                    // of a desktop window
    std::vector<WindowPeer*> children; // topmost first
    CFont* font = nullptr;
    CIcon* icons[2] = {};
    CRect known;               // the place last told to the window: in the parent's client area, or on the screen
    int shown = SW_SHOWNORMAL; // 1, 2 or 3
    CRect normal;              // the place while neither minimised nor maximised
    bool visible = false;      // the style bit; on the screen only when all parents are too
    bool destroying = false;
    bool redraw = true;
    bool trackLeave = false;
    bool clicksPassThrough = false; // texts and groups: the mouse belongs to the parent
    bool menuAfterRelease = false;  // a control that sends WM_CONTEXTMENU itself, behind its own notice of the right button

    virtual void MoveTo(const CRect& rect);                 // the widget only, no messages
    CRect Place() const;                                    // as the toolkit has it now
    void PlaceChanged();                                    // the toolkit has moved or sized the widget: tells the window when that is news
    bool TellPlace(bool moved, bool sized, UINT flags = 0); // WM_WINDOWPOSCHANGED; false when the window is gone
    void Restack(WindowPeer* child, const CWnd* after);
    void Publish();                                                  // for other programs
    static Qt::WindowFlags DesktopFlags(const CREATESTRUCT& create); // what kind of window the desktop shall see

    WINDOWPLACEMENT placement; // as last set, for the parts that only travel

protected:
    friend class CWnd;
    void Adopt(QWidget* widget);
    QMargins DesktopFrame() const; // known only once the desktop has put it around the window
    bool IsPlacedWithoutFrame(const CRect& asked) const;
    BOOL ReflectNotice(int code, NMHDR* notice, LRESULT& result);
    BOOL ReflectDraw(DRAWITEMSTRUCT& item);
    BOOL ReflectMeasure(MEASUREITEMSTRUCT& item);
    CBrush* ReflectColors(CDC& dc, UINT kind);

    CWnd* m_made; // the object that Create was called on
    CWnd* m_front;
    HWND m_handle = 0;
    QPointer<QWidget> m_widget;
    const QWidget* m_key = nullptr;
    bool m_framed = false; // the desktop's frame is known
    CRect m_unframed;      // where a window that opens maximized was put without its frame; empty once it has been restored
    uint64_t m_appeared = 0;
    std::string m_text;
};
