// Collects the child windows whose captions are clicked with Ctrl held, and arranges them once the key is released.
#pragma once
#include "platform/core/include/Types.h"

#include <vector>

class CWnd;

class CWindowSequencer {
public:
    ~CWindowSequencer();
    void AddWindow(CWnd& child);
    void Resequence(); // asks how

private:
    std::vector<HWND> m_windows; // in the order of clicks; those that are gone are dropped
    UINT m_timer = 0;
    bool m_busy = false;
};
CWindowSequencer& WindowSequencer();
