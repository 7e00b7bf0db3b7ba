#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/include/DC.h"

DialogPeer::DialogPeer(CWnd& wnd, DialogEngine& engine) : SurfacePeer(wnd), m_engine(&engine) {
    classDetails.backgroundColor = COLOR_BTNFACE;
}

void DialogPeer::Retire() {
    std::exchange(m_engine, nullptr)->Gone();
    SurfacePeer::Retire();
}

// Without a sizing frame only the program changes the size.
void DialogPeer::MoveTo(const CRect& rect) {
    QWidget* widget = Widget();
    if (parent || !widget) return SurfacePeer::MoveTo(rect);
    CRect place = rect;
    if (const QMargins frame = DesktopFrame(); !m_frameSeen && !frame.isNull()) {
        m_frameSeen = true; // the desktop's frame comes around the content, it takes nothing from it
        if (place == known) place.InflateRect(frame.left(), frame.top(), frame.right(), frame.bottom());
    }
    const bool fixed = !(style & WS_THICKFRAME);
    if (fixed) widget->setMinimumSize(0, 0), widget->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    SurfacePeer::MoveTo(place);
    if (fixed) widget->setFixedSize(widget->size());
}

LRESULT DialogPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_SIZE && m_engine) m_engine->Sized({LOWORD(uintptr_t(lParam)), HIWORD(uintptr_t(lParam))});
    if (message == WM_ERASEBKGND) {
        auto& dc = *reinterpret_cast<CDC*>(wParam);
        if (const auto* brush = reinterpret_cast<CBrush*>(::SendMessage(Handle(), WM_CTLCOLORDLG, wParam, Handle()))) {
            CRect box;
            dc.GetClipBox(box);
            dc.FillRect(box, brush);
            return TRUE;
        }
    }
    return SurfacePeer::Default(message, wParam, lParam);
}
