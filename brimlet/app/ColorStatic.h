// A text in the status bar, with a coloured dot before it.
#pragma once
#include "platform/ui/include/Wnd.h"

class CColorStatic : public CWnd {
public:
    static constexpr int kDotWidth = 13; // with the gap behind it

    void Show(const std::string& text, COLORREF dot);

private:
    void OnPaint() override;

    COLORREF m_dot = kNoColor;
};
