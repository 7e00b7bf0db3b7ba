#include "ravolt/panes/LastGesture.h"

#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Dialog.h"

void LastGesture::TakePress(const CDataPane* pane) {
    const bool isNextPress = m_touch.PressesSince() <= 1;
    m_touch.Note();
    m_clickedBefore = isNextPress ? m_clickedPane : nullptr;
    m_clickedPane = pane;
    m_pullEnd.reset();
    m_hasScrolled = false;
}

void LastGesture::TakePull() {
    m_clickedPane = m_clickedBefore;
    m_pullEnd = GetCursorPos();
}

bool LastGesture::IsLongAgo() const {
    const CWnd* pressed = IsLatest() ? nullptr : PressedWindow();
    const bool isInDialog = pressed && dynamic_cast<const CDialog*>(pressed->GetTopLevelParent());
    return isInDialog || m_touch.HasNoticeSince() || m_touch.HasReturnedSince();
}
