#include "client/operators/QuotePriceType.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "quillmod/include/IQuote.h"

#include <string_view>

uint8_t PriceTypeOfBaseCode(char code) {
    constexpr struct {
        std::string_view codes;
        uint8_t first; // the following codes have the following types
    } kRows[] = {{"E", 0},  {"IMNOPWXYZ", 11}, {"DCBA", 21}, {"fghjklqr", 1}, {"FGHJKLQR", 1},
                 {"S", 32}, {"s", 32},         {"U", 33},    {"V", 33},       {"T", 13}};
    for (const auto& row : kRows)
        if (const size_t i = row.codes.find(code); i != std::string_view::npos) return uint8_t(row.first + i);
    return kPriceDecimal4;
}

bool GetQuotePriceType(const IQuote& quote, uint8_t& type) {
    char code = 0, category = 0;
    if (!quote.GetChar(IQuote::FIELD_BASE_CODE, code)) return false;
    quote.GetChar(IQuote::FIELD_CATEGORY, category);
    const bool equity = category == 'B' && Globals().m_bEnableSetEquityDisplayPrecisionToTwo;
    type = equity ? uint8_t(kPriceDecimal2) : PriceTypeOfBaseCode(code);
    return true;
}
