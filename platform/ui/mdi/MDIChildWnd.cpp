#include "platform/ui/include/Document.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/mdi/MdiArea.h"

#include "platform/core/include/Services.h"

#include <map>

// Children of one kind share a menu, so what a handler has put into it stays.
static CMenu* SharedMenu(UINT resource) {
    static auto& menus = *new std::map<UINT, std::unique_ptr<CMenu>>;
    auto [at, isNew] = menus.try_emplace(resource);
    if (isNew) {
        at->second = std::make_unique<CMenu>();
        if (!at->second->LoadMenu(resource)) at->second.reset();
    }
    return at->second.get();
}

std::unique_ptr<WindowPeer> CMDIChildWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<ChildFramePeer>(*this); }

bool CMDIChildWnd::LoadFrame(UINT resource, DWORD style, CWnd* parent, CCreateContext* context) {
    m_resource = resource;
    const std::string text = LoadString(resource);
    if (m_title.empty()) m_title = text.substr(0, text.find('\n'));
    m_sharedMenu = SharedMenu(resource);
    m_accelerators = LoadAccelerators(resource);
    if (!parent) parent = AfxGetMainWnd();
    return Create("", m_title, style, {}, parent, 0, 0, context);
}

BOOL CMDIChildWnd::PreCreateWindow(CREATESTRUCT& create) {
    auto* frame = dynamic_cast<CMDIFrameWnd*>(FromWindowHandle(create.hwndParent));
    if (frame) create.hwndParent = frame->MDIClient()->m_hWnd;
    create.style = (create.style & ~DWORD(WS_POPUP)) | WS_CHILD | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
    if (frame && !create.cx && !create.cy) {
        const CRect place = static_cast<MdiArea*>(frame->MDIClient())->NextPlace();
        create.x = place.left, create.y = place.top, create.cx = place.Width(), create.cy = place.Height();
    }
    return CFrameWnd::PreCreateWindow(create);
}

void CMDIChildWnd::OnDestroy() {
    if (CMDIFrameWnd* frame = GetMDIFrame()) {
        frame->m_area->Leaves(*this);
        frame->m_area->UpdateScrolling(); // it may have been the last one outside
    }
    CFrameWnd::OnDestroy();
}

CMDIFrameWnd* CMDIChildWnd::GetMDIFrame() const { return dynamic_cast<CMDIFrameWnd*>(GetParentFrame()); }

void CMDIChildWnd::MDIActivate() {
    if (CMDIFrameWnd* frame = GetMDIFrame()) frame->MDIActivate(this);
}

void CMDIChildWnd::ReserveCaption(int width) {
    auto* peer = static_cast<ChildFramePeer*>(Peer());
    if (!peer || std::exchange(peer->captionRoom, width) == width) return;
    peer->InvalidateFrame();
    if (CMDIFrameWnd* frame = IsZoomed() ? GetMDIFrame() : nullptr) frame->ShowChildMenu();
}

void CMDIChildWnd::ActivateFrame(int show) {
    if (show < 0) show = IsIconic() ? SW_RESTORE : SW_SHOW; // a new one takes over the size of a maximised one
    ShowWindow(show);
}

void CMDIChildWnd::OnUpdateFrameTitle(BOOL addToTitle) {
    CDocument* document = addToTitle ? GetActiveDocument() : nullptr;
    if ((GetStyle() & FWS_ADDTOTITLE) && document && !document->GetTitle().empty() && document->GetTitle() != GetWindowText())
        SetWindowText(document->GetTitle());
    if (CMDIFrameWnd* frame = GetMDIFrame()) frame->OnUpdateFrameTitle(addToTitle);
}

void CMDIChildWnd::OnMDIActivate(BOOL activate, CWnd* activated, CWnd*) {
    const HWND self = m_hWnd;
    if (!activate) {
        CWnd* focus = GetFocus();
        m_lastFocus = focus && IsChild(focus) ? focus->m_hWnd : 0;
    }
    if (m_activeView) m_activeView->OnActivateView(activate, m_activeView, m_activeView);
    if (FromWindowHandle(self)) OnUpdateFrameTitle(activate || activated);
}

int CMDIChildWnd::OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) {
    const HWND self = m_hWnd;
    const int answer = CFrameWnd::OnMouseActivate(desktopWindow, hit, message);
    if (answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT && FromWindowHandle(self)) MDIActivate();
    return answer;
}

LRESULT CMDIChildWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_MDIACTIVATE: OnMDIActivate(HWND(lParam) == m_hWnd, FromWindowHandle(HWND(lParam)), FromWindowHandle(HWND(wParam))); return 0;
    case WM_CHILDACTIVATE: { // whoever had the focus in it has it again
        CWnd* last = FromWindowHandle(m_lastFocus);
        CMDIFrameWnd* frame = GetMDIFrame();
        if (!frame || !frame->IsWindowVisible() || (GetActiveWindow() && GetActiveWindow() != frame)) return 0;
        if (IsIconic()) // what is in it is hidden, and the keys would stay there, or in another child
            SetFocus();
        else if (last && IsChild(last))
            last->SetFocus();
        else if (CWnd* focus = GetFocus(); !focus || !IsChild(focus))
            SetFocus();
        return 0;
    }
    case WM_NCLBUTTONDOWN: // on the caption it asks for the keys, as a click into the view does
        if (wParam == HTCAPTION && m_activeView && !IsIconic())
            m_activeView->SendMessage(WM_MOUSEACTIVATE, WPARAM(GetTopLevelParent()->m_hWnd), MAKELONG(HTCLIENT, WM_LBUTTONDOWN));
        break;
    }
    return CFrameWnd::DefWindowProc(message, wParam, lParam);
}
