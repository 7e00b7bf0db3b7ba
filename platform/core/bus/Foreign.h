// Windows of other programs, as the message calls see them. Their handles come from the same count as the own ones.
#pragma once
#include "platform/core/include/Types.h"

namespace Foreign {
LRESULT Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam, DWORD ms = INFINITE); // 0 when the program is gone
bool Post(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool IsAlive(HWND window);
bool IsHung(HWND window); // known some seconds after it was first asked; never waits
} // namespace Foreign
