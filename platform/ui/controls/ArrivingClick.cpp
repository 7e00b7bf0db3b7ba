#include "platform/ui/include/ArrivingClick.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/Edit.h"

void ArrivingClick::Arrive() { m_arrived = TickCount64(); }

void ArrivingClick::Release(HWND box) const {
    constexpr uint64_t kClick = 600; // ms
    if (TickCount64() - m_arrived > kClick) return;
    PostFunction([box] { // the release sets the caret first
        auto* edit = dynamic_cast<CEdit*>(CWnd::FromWindowHandle(box));
        int start = 0, end = 0;
        if (edit) edit->GetSel(start, end);
        if (edit && start == end) edit->SetSel(0, -1);
    });
}
