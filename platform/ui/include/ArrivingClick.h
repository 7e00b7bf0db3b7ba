// The click that brings the keys to a box means all that stands there, as Tab does: what is typed replaces it. The next one sets the caret.
#pragma once
#include "platform/ui/include/WndTypes.h"

class ArrivingClick {
public:
    void Arrive(); // at EN_SETFOCUS
    void Release(HWND box) const;

private:
    uint64_t m_arrived = 0;
};
