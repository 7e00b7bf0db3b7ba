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

bool LastGesture::IsBeforeDialog() const {
    const CWnd* pressed = IsLatest() ? nullptr : PressedWindow();
    return NoticeTime() > m_time || (pressed && dynamic_cast<const CDialog*>(pressed->GetTopLevelParent()));
}

bool LastGesture::IsLatest() const { return m_press == PressCount(); }
