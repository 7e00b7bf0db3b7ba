// The small text that comes up while the pointer rests on a window.
#pragma once
#include <string>

class CWnd;

void SetTip(CWnd& window, const std::string& text); // "": none
