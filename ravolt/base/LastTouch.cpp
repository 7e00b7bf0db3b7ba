#include "ravolt/base/LastTouch.h"

#include "platform/ui/include/Activity.h"
#include "ravolt/base/QView.h"

void LastTouch::Note() {
    m_press = PressPlace();
    m_mouse = GetCursorPos();
}

bool LastTouch::IsElsewhere(const CWnd& window, const CWnd* frame) const {
    const CWnd* pressed = PressedWindow();
    if (PressPlace() != m_press && !(pressed && (pressed == &window || pressed == frame))) return true;
    constexpr CSize kAtRest{8, 8};
    CPoint mouse = GetCursorPos();
    const auto* under = mouse.IsNear(m_mouse, kAtRest) ? nullptr : dynamic_cast<const CQView*>(WindowFromPoint(mouse));
    if (!under) return false;
    under->ScreenToClient(mouse);
    return under->DeletesUnderMouse(mouse);
}
