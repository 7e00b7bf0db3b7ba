// For dialogs that come up perhaps just as the user begins to type or click something else.
#pragma once
#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Wnd.h"

#include <algorithm>

class TypedAhead {
public:
    void Begin() {                                  // as the dialog opens
        constexpr uint64_t kFromMouseToKeys = 1000; // ms; his click has just been lost on the window below
        m_closedUntil = TickCount64() + kFromMouseToKeys;
        m_noClickUntil = TickCount64() + kSeenTime;
    }
    bool HoldsBack() const { return TickCount64() < m_closedUntil; }
    // True for a key or click that was still meant for another window; his fingers have to pause first.
    bool Takes(const MSG& message) {
        constexpr uint64_t kPause = 500, kDoubleClick = 400; // ms; the first is longer than between two letters
        if (message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK || message.message == WM_RBUTTONDOWN) {
            const bool isHeld = IsKeyPressed(VK_LBUTTON) || IsKeyPressed(VK_RBUTTON); // not by tests and `suite drive`
            const bool isBlind = TickCount64() < m_noClickUntil && isHeld;
            if (isBlind)
                m_noClickUntil = std::max(m_noClickUntil, TickCount64() + kDoubleClick);
            else
                m_closedUntil = 0; // he has seen the dialog, and works in it
            return isBlind;
        }
        if (!HoldsBack() || (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN)) return false;
        if (!IsAnswer(message)) m_closedUntil = std::max(m_closedUntil, TickCount64() + kPause);
        return true;
    }
    // Pressed again and again, it must get there.
    static bool IsAnswer(const MSG& key) { return key.wParam == VK_RETURN || key.wParam == VK_ESCAPE; }

private:
    uint64_t m_closedUntil = 0, m_noClickUntil = 0;
};
