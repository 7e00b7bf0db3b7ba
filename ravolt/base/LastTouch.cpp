#include "ravolt/base/LastTouch.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "ravolt/base/QView.h"

void LastTouch::Note() {
    m_presses = PressCount();
    m_wheels = WheelCount();
    m_mouse = GetCursorPos();
    m_time = TickCount64();
}

void LastTouch::Stay(const CWnd& window) {
    if (PressCount() == m_presses + 1 && PressedWindow() == &window) ++m_presses;
}

uint32_t LastTouch::PressesSince() const { return PressCount() - m_presses; }
bool LastTouch::HasNoticeSince() const { return NoticeTime() > m_time; }

// Behind a click there the program has the keys a moment later.
bool LastTouch::HasReturnedSince() const {
    constexpr uint64_t kClick = 500; // ms
    return ReturnTime() > m_time + kClick;
}

bool LastTouch::HasMouseMoved() const {
    constexpr CSize kAtRest{8, 8};
    return !GetCursorPos().IsNear(m_mouse, kAtRest);
}

bool LastTouch::PointsPast(const CWnd& window) const {
    const CWnd* under = HasMouseMoved() ? WindowFromPoint(GetCursorPos()) : nullptr;
    return under && under->GetTopLevelParent() != window.GetTopLevelParent();
}

Doubt LastTouch::DoubtOfKey(const CWnd& window, const CWnd* frame) const {
    if (!m_time) return Doubt::NothingChosen;
    if (HasReturnedSince()) return Doubt::OtherProgram;
    if (HasNoticeSince()) return Doubt::Notice;
    const CWnd* pressed = PressedWindow();
    const uint32_t presses = PressesSince();
    if (presses > 1 || (presses == 1 && !(pressed && (pressed == &window || pressed == frame)))) return Doubt::OtherWindow;
    if (WheelCount() != m_wheels && WheeledWindow() != &window) return Doubt::OtherWindow;
    if (PointsPast(window)) return Doubt::OtherWindow;
    CPoint mouse = GetCursorPos();
    const auto* under = HasMouseMoved() ? dynamic_cast<const CQView*>(WindowFromPoint(mouse)) : nullptr;
    if (!under) return Doubt::None;
    under->ScreenToClient(mouse);
    return under->DeletesUnderMouse(mouse) ? Doubt::ChartLine : Doubt::None;
}
