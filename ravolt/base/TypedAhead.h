// For dialogs that open unasked, perhaps just as the user begins to type something else.
#pragma once
#include "platform/core/include/Clock.h"
#include "platform/ui/include/WndTypes.h"

class TypedAhead {
public:
    void Begin() { m_last = TickCount64(); } // as the dialog opens
    // True for a key that was still meant for another window; his fingers have to pause first.
    bool Takes(const MSG& message) {
        constexpr uint64_t kPause = 500; // ms, longer than between two letters
        if (!m_last || (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN)) return false;
        const uint64_t now = TickCount64();
        const bool taken = now - m_last < kPause;
        m_last = taken ? now : 0;
        return taken;
    }

private:
    uint64_t m_last = 0; // 0: all keys are the dialog's
};
