#include "platform/ui/include/MDIFrameWnd.h"

#include "platform/core/include/Text.h"
#include "platform/ui/frames/FramePeer.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/mdi/CaptionButtons.h"
#include "platform/ui/mdi/MdiArea.h"
#include "platform/ui/menus/MenuBar.h"
#include "platform/ui/window/LayerMessages.h"

#include <algorithm>

namespace {
enum WindowCommand : UINT { kNew = 57648, kArrange = 57649, kCascade = 57650, kTileBelow = 57651, kTileBeside = 57652, kSplit = 57653 };
constexpr UINT kFirstWindow = 0xFF00; // the listed windows
constexpr int kListed = 9;
} // namespace

CMDIFrameWnd::CMDIFrameWnd() : m_area(std::make_unique<MdiArea>(*this)) {
    OnCommandRange(kArrange, kTileBeside, &CMDIFrameWnd::OnWindowCommand);
    OnUpdateCommandRange(kArrange, kTileBeside, &CMDIFrameWnd::UpdateWindowCommand);
    BindCommand(kFirstWindow, kFirstWindow + 255, CN_COMMAND, [this](UINT id) {
        auto frames = m_area->Frames();
        std::sort(frames.begin(), frames.end(), [](const CWnd* a, const CWnd* b) { return a->m_hWnd < b->m_hWnd; });
        if (id - kFirstWindow < frames.size()) frames[id - kFirstWindow]->ActivateFrame();
        return TRUE;
    });
}
CMDIFrameWnd::~CMDIFrameWnd() = default;

BOOL CMDIFrameWnd::OnCreateClient(CREATESTRUCT& create, CCreateContext*) { return m_area->Create(create.style); }

CWnd* CMDIFrameWnd::MDIClient() const { return m_area.get(); }
void CMDIFrameWnd::SetEmptyText(const std::string& text) { m_area->SetEmptyText(text); }

CMDIChildWnd* CMDIFrameWnd::MDIGetActive(BOOL* maximized) const {
    CMDIChildWnd* active = m_area->Active();
    if (maximized) *maximized = active && active->IsZoomed();
    return active;
}

void CMDIFrameWnd::MDIActivate(CWnd* child) { m_area->Activate(dynamic_cast<CMDIChildWnd*>(child)); }
void CMDIFrameWnd::MDITile(int how) { m_area->Tile(how == 1); }
void CMDIFrameWnd::MDICascade() { m_area->Cascade(); }
void CMDIFrameWnd::MDIFitFilled() { m_area->FitFilled(); }
void CMDIFrameWnd::MDINext() { m_area->ActivateNext(false); }
void CMDIFrameWnd::MDIIconArrange() { m_area->ArrangeMinimized(); }

void CMDIFrameWnd::OnWindowCommand(UINT id) {
    switch (id) {
    case kArrange: MDIIconArrange(); break;
    case kCascade: MDICascade(); break;
    case kTileBelow: MDITile(1); break;
    case kTileBeside: MDITile(0); break;
    }
}

void CMDIFrameWnd::UpdateWindowCommand(CCmdUI& ui) { ui.Enable(MDIGetActive() != nullptr); }

CFrameWnd* CMDIFrameWnd::GetActiveFrame() {
    if (CMDIChildWnd* active = MDIGetActive()) return active;
    return this;
}

CDocument* CMDIFrameWnd::GetActiveDocument() {
    CMDIChildWnd* active = MDIGetActive();
    return active ? active->GetActiveDocument() : CFrameWnd::GetActiveDocument();
}

// The active child with its view and document comes first.
BOOL CMDIFrameWnd::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    CMDIChildWnd* active = MDIGetActive();
    return (active && active->OnCmdMsg(id, code, extra, info)) || CFrameWnd::OnCmdMsg(id, code, extra, info);
}

BOOL CMDIFrameWnd::PreTranslateMessage(MSG& message) {
    if (CFrameWnd::PreTranslateMessage(message)) return TRUE;
    if (message.message != WM_KEYDOWN || !IsKeyPressed(VK_CONTROL)) return FALSE;
    CMDIChildWnd* active = MDIGetActive();
    if (!active) return FALSE;
    if (message.wParam == VK_TAB || message.wParam == VK_F1 + 5)
        m_area->ActivateNext(IsKeyPressed(VK_SHIFT)); // Ctrl+Tab, Ctrl+F6
    else if (message.wParam != VK_F1 + 3)
        return FALSE;
    else if (!(HIWORD(uintptr_t(message.lParam)) & KF_REPEAT)) // held, it would close one after the other
        active->SendMessage(WM_SYSCOMMAND, SC_CLOSE);          // Ctrl+F4
    return TRUE;
}

void CMDIFrameWnd::OnUpdateFrameTitle(BOOL) {
    if (GetStyle() & FWS_ADDTOTITLE) UpdateFrameTitleForDocument(""); // a maximised child adds its own title
}

void CMDIFrameWnd::OnSetFocus(CWnd* old) {
    if (CMDIChildWnd* active = MDIGetActive())
        active->SetFocus();
    else
        CFrameWnd::OnSetFocus(old);
}

// A child that came to the front while a dialog had the keys couldn't take them. They would go to one behind it, unseen.
void CMDIFrameWnd::OnActivate(UINT state, CWnd* other, BOOL minimized) {
    CFrameWnd::OnActivate(state, other, minimized);
    if (state == WA_INACTIVE || !m_hWnd) return;
    CMDIChildWnd* active = MDIGetActive();
    const CWnd* next = GetFocusInside();
    if (active && next && m_area->IsChild(next) && active != next && !active->IsChild(next)) active->SendMessage(WM_CHILDACTIVATE);
}

void CMDIFrameWnd::ShowChildMenu() {
    auto* peer = dynamic_cast<FramePeer*>(Peer());
    if (!peer || peer->destroying) return;
    CMDIChildWnd* active = MDIGetActive();
    SetMenu(active && active->m_sharedMenu ? active->m_sharedMenu : m_menu.get());
    const bool maximized = active && active->IsZoomed() && active->IsWindowVisible();
    peer->SetTitleAddition(maximized && !active->GetWindowText().empty() ? " - [" + active->GetWindowText() + "]" : "");
    MenuBar* bar = peer->Bar();
    if (!bar) return;
    const auto* buttons = static_cast<CaptionButtons*>(bar->cornerWidget());
    const auto* child = maximized ? static_cast<SurfacePeer*>(active->Peer()) : nullptr;
    if (child ? !buttons || !buttons->Suits(*child) : buttons != nullptr) bar->SetCorner(child ? new CaptionButtons(bar, *child) : nullptr);
}

// ---- The list of open windows

CMenu* CMDIFrameWnd::GetWindowMenuPopup(CMenu& menu) {
    for (int i = 0; i < menu.GetMenuItemCount(); ++i)
        if (CMenu* popup = menu.GetSubMenu(i))
            for (int k = 0; k < popup->GetMenuItemCount(); ++k)
                if (const UINT id = popup->GetMenuItemID(k); id >= kArrange && id <= kSplit) return popup;
    return nullptr;
}

void CMDIFrameWnd::OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) {
    if (CMenu* bar = GetMenu(); bar && GetWindowMenuPopup(*bar) == &menu) {
        for (int i = menu.GetMenuItemCount(); i-- > 0;)
            if (const UINT id = menu.GetMenuItemID(i); id >= kFirstWindow && id < kFirstWindow + 256) {
                menu.DeleteMenu(UINT(i), MF_BYPOSITION);
                if (id == kFirstWindow && i) menu.DeleteMenu(UINT(i - 1), MF_BYPOSITION); // the line before them
            }
        auto frames = m_area->Frames();
        std::sort(frames.begin(), frames.end(), [](const CWnd* a, const CWnd* b) { return a->m_hWnd < b->m_hWnd; });
        int number = 0;
        for (const CMDIChildWnd* frame : frames) {
            std::string title;
            for (char c : frame->GetWindowText()) title.append(c == '&' ? 2 : 1, c);
            if (!number) menu.AppendMenu(MF_SEPARATOR);
            menu.AppendMenu(frame == MDIGetActive() ? MF_CHECKED : MF_STRING, kFirstWindow + UINT(number),
                            Format(number < kListed ? "&%d %s" : "%d %s", number + 1, title));
            ++number;
        }
    }
    CFrameWnd::OnInitMenuPopup(menu, index, systemMenu);
}
