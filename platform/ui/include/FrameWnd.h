// Top-level frames with menu, bars and a view in the middle.
#pragma once
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/Menu.h"

class CDocument;
class CView;
class DockLayout;
struct CCreateContext;

constexpr UINT AFX_IDW_PANE_FIRST = 59648; // the child that fills the middle
constexpr DWORD FWS_ADDTOTITLE = 0x8000;   // the document's title stands in the frame's

class CFrameWnd : public CWnd {
public:
    CFrameWnd();
    ~CFrameWnd() override;
    CFrameWnd* AsFrameWnd() override { return this; }

    // Menu, accelerators and title (the string up to its first line feed) have the resource's number.
    virtual bool LoadFrame(UINT resource, DWORD style = WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE, CWnd* parent = nullptr,
                           CCreateContext* context = nullptr);
    void InitialUpdateFrame(CDocument* document, BOOL visible);
    virtual void ActivateFrame(int show = -1);
    CWnd* HiddenBy() const;         // a maximized dialog that he keeps open over it, or null
    void ComeInSight();             // with the keys; that one makes way
    int m_nCmdShow = SW_SHOWNORMAL; // for the first showing

    // The view with the attention, and whom commands reach: view, document, this frame, application.
    CView* GetActiveView() const { return m_activeView; }
    virtual CDocument* GetActiveDocument();
    virtual CFrameWnd* GetActiveFrame() { return this; }
    void SetActiveView(CView* view, BOOL notify = TRUE);
    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    BOOL PreTranslateMessage(MSG& message) override;
    bool TranslateCommandKey(const MSG& message); // true: it was one of its accelerators, and the command has run

    // Title
    void SetTitle(const std::string& title) { m_title = title; }
    const std::string& GetTitle() const { return m_title; }
    virtual void OnUpdateFrameTitle(BOOL addToTitle);
    void UpdateFrameTitleForDocument(const std::string& document);

    // Bars
    void EnableDocking(DWORD sides);
    void DockControlBar(CControlBar* bar, DWORD side = 0,
                        const CRect* rect = nullptr); // side: CBRS_ALIGN_..., 0: where it may; rect on the screen
    void FloatControlBar(CControlBar* bar, CPoint screen, DWORD style = CBRS_ALIGN_TOP);
    void ShowControlBar(CControlBar* bar, BOOL show, BOOL delay = FALSE);
    CControlBar* GetControlBar(UINT id) const;
    virtual void RecalcLayout(BOOL notify = TRUE);
    void DelayRecalcLayout() { m_layoutDue = true; } // at the next idle
    void SaveBarState(const std::string& profileName) const;
    void LoadBarState(const std::string& profileName);

    virtual std::string GetMessageString(UINT id) const; // shown in the status bar for a menu item
    void SetMessageText(const std::string& text);
    void SetMessageText(UINT id) { SetMessageText(GetMessageString(id)); }
    virtual CWnd* GetMessageBar();                 // the status bar
    BOOL m_bAutoMenuEnable = TRUE;                 // commands without a handler are greyed
    BOOL IsTracking() const { return m_tracking; } // a menu is open

protected:
    friend class CControlBar;
    friend class CView;
    friend class DockLayout;
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    virtual BOOL OnCreateClient(CREATESTRUCT& create, CCreateContext* context); // makes the view
    int OnCreate(CREATESTRUCT& create) override;
    void OnClose() override;
    void OnDestroy() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnActivate(UINT state, CWnd* other, BOOL minimized) override;
    void OnSetFocus(CWnd* old) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;
    void OnMenuSelect(UINT item, UINT flags, CMenu* menu) override;
    void PostNcDestroy() override; // deletes the object
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

    CView* m_activeView = nullptr;
    std::string m_title;
    UINT m_resource = 0;
    std::unique_ptr<CMenu> m_menu;
    std::span<const AccelRow> m_accelerators;
    std::vector<CControlBar*> m_bars;
    std::unique_ptr<DockLayout> m_dock;
    BOOL m_tracking = FALSE;
    bool m_layoutDue = false, m_inLayout = false;
};
