#include "ravolt/panes/CursorLabel.h"

#include "ECommon/EPrice.h"

CursorLabel& CursorLabel::FormatDWord() {
    m_szText = PriceToText(int32_t(m_dwValue), m_cPriceType);
    return *this;
}

CursorLabel& CursorLabel::FormatDouble() {
    m_szText = PriceDoubleToText(m_dValue, m_cPriceType);
    return *this;
}
