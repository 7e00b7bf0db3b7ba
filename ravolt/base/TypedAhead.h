// For dialogs that open unasked, perhaps just as the user begins to type or click something else.
#pragma once
#include "platform/core/include/Clock.h"
#include "platform/ui/include/Wnd.h"

#include <algorithm>

class TypedAhead {
public:
    void Begin() {                                  // as the dialog opens
        constexpr uint64_t kFromMouseToKeys = 1000; // ms; his click has just been lost on the window below
        constexpr uint64_t kSeen = 350;             // until then a finger can't stop
        m_closedUntil = TickCount64() + kFromMouseToKeys;
        m_noClickUntil = TickCount64() + kSeen;
    }
    bool HoldsBack() const { return TickCount64() < m_closedUntil; }
    bool HasTakenClick() const { return m_hasTakenClick; } // what is typed behind it means what it would have chosen
    // True for a key or click that was still meant for another window; his fingers have to pause first.
    bool Takes(const MSG& message) {
        constexpr uint64_t kPause = 500; // ms, longer than between two letters
        if (message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK) {
            const bool isBlind = TickCount64() < m_noClickUntil && IsKeyPressed(VK_LBUTTON); // tests and `suite drive` hold none down
            if (!isBlind) m_closedUntil = 0;                                                 // he has seen the dialog, and works in it
            m_hasTakenClick |= isBlind;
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
    bool m_hasTakenClick = false;
};
