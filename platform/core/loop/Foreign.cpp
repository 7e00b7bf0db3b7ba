#include "platform/core/loop/Foreign.h"

// No foreign window has a handle here yet.
LRESULT Foreign::Send(HWND, UINT, WPARAM, LPARAM) { return 0; }
bool Foreign::Post(HWND, UINT, WPARAM, LPARAM) { return false; }
bool Foreign::IsAlive(HWND) { return false; }
bool Foreign::IsPublishedVisible(HWND) { return false; }
