#include "platform/ui/include/FrameWnd.h"

#include "platform/core/include/Services.h"
#include "platform/ui/bars/DockLayout.h"
#include "platform/ui/dialogs/OwnerBlock.h"
#include "platform/ui/frames/FramePeer.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/StatusBar.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/menus/MenuBar.h"

#include <QApplication>

#include <algorithm>

constexpr UINT kIdleUpdate = 0x363, kIdleMessage = 57345, kStatusBar = 59393;

static const bool s_registered = [] {
    RegisterWindowClass("AfxFrameOrView42", {CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, COLOR_WINDOW, 0});
    return true;
}();

CFrameWnd::CFrameWnd() : m_dock(std::make_unique<DockLayout>(*this)) {}
CFrameWnd::~CFrameWnd() = default;

std::unique_ptr<WindowPeer> CFrameWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<FramePeer>(*this); }

BOOL CFrameWnd::PreCreateWindow(CREATESTRUCT& create) {
    if (create.lpszClass.empty()) create.lpszClass = "AfxFrameOrView42"; // other programs find frames by it
    return s_registered;
}

bool CFrameWnd::LoadFrame(UINT resource, DWORD style, CWnd* parent, CCreateContext* context) {
    m_resource = resource;
    const std::string text = LoadString(resource);
    if (m_title.empty()) m_title = text.substr(0, text.find('\n'));
    m_menu = std::make_unique<CMenu>();
    if (!m_menu->LoadMenu(resource)) m_menu.reset();
    m_accelerators = LoadAccelerators(resource);
    if (!Create("", m_title, style, {}, parent, 0, 0, context)) return false; // the object is gone
    if (!context) InitialUpdateFrame(nullptr, FALSE);
    return true;
}

int CFrameWnd::OnCreate(CREATESTRUCT& create) {
    if (CWnd::OnCreate(create) == -1) return -1;
    if (m_menu) SetMenu(m_menu.get());
    return OnCreateClient(create, static_cast<CCreateContext*>(create.lpCreateParams)) ? 0 : -1;
}

BOOL CFrameWnd::OnCreateClient(CREATESTRUCT&, CCreateContext* context) {
    if (!context || !context->makeView) return TRUE;
    CView* view = context->makeView();
    return view && view->Create("", "", WS_CHILD | WS_VISIBLE, {}, this, AFX_IDW_PANE_FIRST, 0, context);
}

static void TellViews(CWnd& window) { // each may take others down
    if (auto* view = dynamic_cast<CView*>(&window)) view->OnInitialUpdate();
    if (!window.m_hWnd) return;
    std::vector<HWND> children;
    for (CWnd* child : window.GetChildren()) children.push_back(child->m_hWnd);
    for (HWND child : children)
        if (CWnd* still = CWnd::FromWindowHandle(child)) TellViews(*still);
}

// Windows that come back from a file are first placed and filled, and shown by their placement: nobody asks them for a first size then.
void CFrameWnd::InitialUpdateFrame(CDocument* document, BOOL visible) {
    if (!m_activeView)
        if (auto* view = dynamic_cast<CView*>(GetDescendantWindow(AFX_IDW_PANE_FIRST))) SetActiveView(view, FALSE);
    const HWND self = m_hWnd;
    if (visible) {
        TellViews(*this);
        if (!FromWindowHandle(self)) return;
        ActivateFrame();
        if (!FromWindowHandle(self)) return;
    }
    if (document) document->UpdateFrameCounts();
    OnUpdateFrameTitle(TRUE);
}

void CFrameWnd::ActivateFrame(int show) {
    if (show < 0) show = IsIconic() ? SW_RESTORE : !(GetStyle() & WS_VISIBLE) ? m_nCmdShow : SW_SHOW;
    ShowWindow(show);
    if (!m_hWnd) return;
    if (show == SW_SHOWNA) {
        SetWindowPos(wndTop, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        OwnerBlock::KeepInSight(*Peer()->Widget());
    } else
        SetForegroundWindow();
}

// Such as the alert list and the help.
static std::vector<CWnd*> MaximizedOver(const CFrameWnd& frame) {
    std::vector<CWnd*> over;
    for (QWidget* top : QApplication::topLevelWidgets()) {
        const WindowPeer* peer = WindowPeer::Of(top);
        if (!peer || peer->owner != frame.m_hWnd || !peer->Wnd().IsWindowVisible() || !peer->Wnd().IsZoomed()) continue;
        if (top->frameGeometry().intersects(frame.Peer()->Widget()->frameGeometry()))
            over.push_back(&peer->Wnd()); // else on another screen
    }
    return over;
}

CWnd* CFrameWnd::HiddenBy() const {
    const std::vector<CWnd*> over = MaximizedOver(*this);
    return over.empty() ? nullptr : over.front();
}

void CFrameWnd::ComeInSight() {
    for (const CWnd* above : MaximizedOver(*this)) above->Peer()->Widget()->showNormal(); // without the keys, and not to the front
    SetActiveWindow();
}

// ---- Commands

CDocument* CFrameWnd::GetActiveDocument() { return m_activeView ? m_activeView->GetDocument() : nullptr; }

void CFrameWnd::SetActiveView(CView* view, BOOL notify) {
    CView* old = m_activeView;
    if (view == old) return;
    m_activeView = nullptr;
    if (old) old->OnActivateView(FALSE, view, old);
    if (m_activeView) return; // somebody has chosen another one meanwhile
    m_activeView = view;
    if (view && notify) view->OnActivateView(TRUE, view, old);
}

BOOL CFrameWnd::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    if (m_activeView && m_activeView->OnCmdMsg(id, code, extra, info)) return TRUE;
    if (CWnd::OnCmdMsg(id, code, extra, info)) return TRUE;
    CWinApp* app = AfxGetApp();
    return app && app->OnCmdMsg(id, code, extra, info);
}

bool CFrameWnd::TranslateCommandKey(const MSG& message) { return TranslateAccelerator(*GetTopLevelFrame(), m_accelerators, message); }

BOOL CFrameWnd::PreTranslateMessage(MSG& message) {
    if (CWnd::PreTranslateMessage(message) || TranslateCommandKey(message)) return TRUE;
    auto* frame = dynamic_cast<FramePeer*>(Peer());
    MenuBar* bar = frame ? frame->Bar() : nullptr;
    if (!bar || !bar->isVisible()) return FALSE;
    if (message.message == WM_SYSCHAR) return bar->OpenByLetter(UINT(message.wParam));
    if (message.message != WM_SYSKEYDOWN || message.wParam != VK_F1 + 9 || IsKeyPressed(VK_SHIFT)) return FALSE;
    bar->OpenFirst();
    return TRUE;
}

void CFrameWnd::OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) {
    CWnd::OnInitMenuPopup(menu, index, systemMenu);
    UpdateMenu(menu, *this, m_bAutoMenuEnable);
}

void CFrameWnd::OnMenuSelect(UINT item, UINT flags, CMenu* menu) {
    if (flags == 0xFFFF && !menu)
        SetMessageText(kIdleMessage);
    else
        SetMessageText(flags & (MF_POPUP | MF_SEPARATOR) ? "" : GetMessageString(item));
}

std::string CFrameWnd::GetMessageString(UINT id) const {
    const std::string text = CommandPrompt(id);
    return text.empty() && id == kIdleMessage ? "For Help, press F1" : text;
}

CWnd* CFrameWnd::GetMessageBar() { return GetControlBar(kStatusBar); }

void CFrameWnd::SetMessageText(const std::string& text) {
    if (auto* bar = dynamic_cast<CStatusBar*>(GetMessageBar())) bar->SetPaneText(0, text);
}

// ---- Title

void CFrameWnd::OnUpdateFrameTitle(BOOL addToTitle) {
    if (!(GetStyle() & FWS_ADDTOTITLE)) return;
    CDocument* document = addToTitle ? GetActiveDocument() : nullptr;
    UpdateFrameTitleForDocument(document ? document->GetTitle() : "");
}

void CFrameWnd::UpdateFrameTitleForDocument(const std::string& document) {
    const std::string text = document.empty() ? m_title : m_title.empty() ? document : m_title + " - " + document;
    if (text != GetWindowText()) SetWindowText(text);
}

// ---- Bars

void CFrameWnd::EnableDocking(DWORD sides) { m_dock->Enable(sides); }

void CFrameWnd::DockControlBar(CControlBar* bar, DWORD side, const CRect* rect) {
    m_dock->Dock(*bar, side, rect);
    RecalcLayout();
}

void CFrameWnd::FloatControlBar(CControlBar* bar, CPoint screen, DWORD style) {
    m_dock->Float(*bar, screen, style);
    RecalcLayout();
}

void CFrameWnd::ShowControlBar(CControlBar* bar, BOOL show, BOOL delay) {
    if (!bar || !bar->m_hWnd) return;
    m_dock->Show(*bar, show);
    if (delay)
        DelayRecalcLayout();
    else
        RecalcLayout();
}

CControlBar* CFrameWnd::GetControlBar(UINT id) const {
    for (CControlBar* bar : m_bars)
        if (bar->GetDlgCtrlID() == id) return bar;
    return nullptr;
}

void CFrameWnd::RecalcLayout(BOOL) {
    m_layoutDue = false;
    if (m_inLayout || !m_hWnd || IsIconic()) return;
    const HWND self = m_hWnd;
    m_inLayout = true;
    const CRect middle = m_dock->Arrange(GetClientRect());
    if (FromWindowHandle(self))
        if (CWnd* pane = GetDlgItem(AFX_IDW_PANE_FIRST)) pane->MoveWindow(middle);
    if (FromWindowHandle(self)) m_inLayout = false;
}

void CFrameWnd::SaveBarState(const std::string& profileName) const { m_dock->Save(profileName); }

void CFrameWnd::LoadBarState(const std::string& profileName) {
    m_dock->Load(profileName);
    RecalcLayout();
}

// ---- What happens to it

void CFrameWnd::OnSize(UINT kind, int cx, int cy) {
    CWnd::OnSize(kind, cx, cy);
    if (kind != SIZE_MINIMIZED) RecalcLayout();
}

void CFrameWnd::OnActivate(UINT state, CWnd* other, BOOL minimized) {
    CWnd::OnActivate(state, other, minimized);
    CView* view = GetActiveFrame()->GetActiveView();
    if (view && state != WA_INACTIVE && !minimized) view->OnActivateView(TRUE, view, view);
}

void CFrameWnd::OnSetFocus(CWnd* old) {
    if (m_activeView)
        m_activeView->SetFocus();
    else
        CWnd::OnSetFocus(old);
}

// Closing the last frame of a document closes the document, closing the main window all of them.
void CFrameWnd::OnClose() {
    CDocument* document = CFrameWnd::GetActiveDocument(); // not those of child frames
    const HWND self = m_hWnd;
    if (document && !document->CanCloseFrame(this)) return;
    CWinApp* app = AfxGetApp();
    if (app && app->m_pMainWnd == this) {
        if (!document && !app->SaveAllModified()) return;
        ShowWindow(SW_HIDE);
        if (app->m_pDocManager) app->m_pDocManager->CloseAllDocuments();
    } else if (document && document->m_bAutoDelete) {
        const auto& views = document->Views();
        if (std::all_of(views.begin(), views.end(), [this](const CView* view) { return view->GetParentFrame() == this; }))
            return document->OnCloseDocument();
    }
    if (FromWindowHandle(self)) DestroyWindow();
}

void CFrameWnd::OnDestroy() {
    m_dock->Close();
    CWnd::OnDestroy();
}

void CFrameWnd::PostNcDestroy() { delete this; }

LRESULT CFrameWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case kIdleUpdate:
        if (m_layoutDue) RecalcLayout();
        DrawMenuBar();
        m_dock->FollowFrame();
        return 0;
    case WM_ENTERMENULOOP: m_tracking = TRUE; break;
    case WM_EXITMENULOOP: m_tracking = FALSE; break;
    }
    return CWnd::DefWindowProc(message, wParam, lParam);
}
