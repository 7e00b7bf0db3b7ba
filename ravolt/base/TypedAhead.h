// For dialogs that open unasked, perhaps just as the user begins to type something else.
#pragma once
#include "platform/core/include/Clock.h"
#include "platform/ui/include/WndTypes.h"

#include <algorithm>

class TypedAhead {
public:
    void Begin() {                                  // as the dialog opens
        constexpr uint64_t kFromMouseToKeys = 1000; // ms; his click has just been lost on the window below
        m_closedUntil = TickCount64() + kFromMouseToKeys;
    }
    bool HoldsBack() const { return TickCount64() < m_closedUntil; }
    // True for a key that was still meant for another window; his fingers have to pause first.
    bool Takes(const MSG& message) {
        constexpr uint64_t kPause = 500; // ms, longer than between two letters
        if (!HoldsBack() || (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN)) return false;
        const bool isAnswer = message.wParam == VK_RETURN || message.wParam == VK_ESCAPE; // pressed again and again, it must get there
        if (!isAnswer) m_closedUntil = std::max(m_closedUntil, TickCount64() + kPause);
        return true;
    }

private:
    uint64_t m_closedUntil = 0;
};
