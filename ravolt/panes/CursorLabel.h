// One line of the cursor window: a title and a value, in the colours of the study it belongs to.
#pragma once
#include "platform/core/include/Types.h"

#include <string>

struct CursorLabel {
    std::string m_szTitle, m_szText;
    uint8_t m_cPriceType = 0;
    uint32_t m_dwValue = 0; // in units of the price type
    double m_dValue = 0;
    COLORREF m_crBack = 0, m_crText = 0;
    bool m_bSelected = false;
    bool m_bTextSet = false;       // else the window writes the 32-bit value
    bool m_bKeepsDecimals = false; // also on a chart that shortens the prices of shares

    CursorLabel& SetPriceType(uint8_t type) {
        m_cPriceType = type;
        m_bTextSet = false;
        return *this;
    }
    CursorLabel& SetTitle(const std::string& title) {
        m_szTitle = title;
        return *this;
    }
    CursorLabel& SetDWordValue(uint32_t value) {
        m_dwValue = value;
        m_dValue = 0;
        m_bTextSet = false;
        return *this;
    }
    CursorLabel& SetDoubleValue(double value) {
        m_dValue = value;
        m_dwValue = 0;
        m_bTextSet = false;
        return *this;
    }
    CursorLabel& SetBackColor(COLORREF color) {
        m_crBack = color;
        return *this;
    }
    CursorLabel& SetTextColor(COLORREF color) {
        m_crText = color;
        return *this;
    }
    CursorLabel& SetSelected(bool selected) {
        m_bSelected = selected;
        return *this;
    }
    CursorLabel& FormatDWord();
    CursorLabel& FormatDouble();
    CursorLabel& MarkTextSet() {
        m_bTextSet = true;
        return *this;
    }
};
