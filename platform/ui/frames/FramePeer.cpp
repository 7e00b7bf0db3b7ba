#include "platform/ui/frames/FramePeer.h"

#include "platform/qt.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/menus/MenuBar.h"
#include "platform/ui/style/Colors.h"

QMargins FramePeer::FrameMargins() const {
    return SurfacePeer::FrameMargins() + QMargins(0, m_bar && !m_menu.expired() ? look::kMenuBarHeight : 0, 0, 0);
}

void FramePeer::PlaceBar() {
    if (m_bar) m_bar->setGeometry(0, 0, m_widget->width(), look::kMenuBarHeight);
}

LRESULT FramePeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_NCCALCSIZE: PlaceBar(); break; // comes with every change of size
    case WM_NCPAINT: return 0;             // the menu bar paints itself
    case WM_ERASEBKGND: {                  // what bars and views leave free, whatever the class says
        auto& dc = *reinterpret_cast<CDC*>(wParam);
        CRect box;
        dc.GetClipBox(box);
        dc.FillSolidRect(box, ToColorRef(Colors().window));
        return TRUE;
    }
    }
    return SurfacePeer::Default(message, wParam, lParam);
}

void FramePeer::SetText(const std::string& text) {
    SurfacePeer::SetText(text);
    if (m_widget && !m_addition.empty()) m_widget->setWindowTitle(ToQt(text + m_addition));
}

void FramePeer::SetTitleAddition(const std::string& text) {
    if (std::exchange(m_addition, text) != text && m_widget) m_widget->setWindowTitle(ToQt(Text() + text));
}

void FramePeer::ShowMenu(CMenu* menu) {
    if (!m_widget) return;
    const bool had = !m_menu.expired();
    m_menu = menu ? menu->Self() : nullptr;
    if (!m_bar && menu) m_bar = new MenuBar(m_handle, m_widget);
    if (!m_bar) return;
    m_bar->Show(menu);
    if (had == (menu != nullptr)) return;
    m_bar->setVisible(menu);
    const HWND self = m_handle;
    UpdateFrame();
    if (Of(self) == this) TellPlace(false, true);
}

void FramePeer::FollowMenu() {
    if (m_bar) m_bar->Follow();
}

CMenu* FramePeer::ShownMenu() const {
    const auto menu = m_menu.lock();
    return menu ? *menu : nullptr;
}

static FramePeer* FrameOf(WindowPeer* peer) { return dynamic_cast<FramePeer*>(peer); }

CMenu* CWnd::GetMenu() const {
    const FramePeer* frame = FrameOf(m_peer);
    return frame ? frame->ShownMenu() : nullptr;
}

BOOL CWnd::SetMenu(CMenu* menu) {
    FramePeer* frame = FrameOf(m_peer);
    if (frame) frame->ShowMenu(menu);
    return frame != nullptr;
}

void CWnd::DrawMenuBar() {
    if (FramePeer* frame = FrameOf(m_peer)) frame->FollowMenu();
}
