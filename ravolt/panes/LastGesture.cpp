#include "ravolt/panes/LastGesture.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Dialog.h"

void LastGesture::TakePress(const CDataPane* pane) {
    const bool isNextPress = PressCount() - m_press <= 1;
    m_press = PressCount();
    m_time = TickCount64();
    m_clickedBefore = isNextPress ? m_clickedPane : nullptr;
    m_clickedPane = pane;
    m_pullEnd.reset();
}

void LastGesture::TakePull() {
    m_clickedPane = m_clickedBefore;
    m_pullEnd = GetCursorPos();
}

bool LastGesture::IsLongAgo() const {
    constexpr uint64_t kClick = 500; // ms; behind a click there the program has the keys a moment later
    const CWnd* pressed = IsLatest() ? nullptr : PressedWindow();
    return NoticeTime() > m_time || ReturnTime() > m_time + kClick
           || (pressed && dynamic_cast<const CDialog*>(pressed->GetTopLevelParent()));
}

bool LastGesture::IsLatest() const { return m_press == PressCount(); }
