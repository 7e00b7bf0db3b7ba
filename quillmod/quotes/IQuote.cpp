#include "quillmod/include/IQuote.h"

bool IQuote::IsRealtime() const { return GetBool(FIELD_REALTIME); }
bool IQuote::IsFormT() const { return GetBool(FIELD_FORMT); }
bool IQuote::IsQuoteOnly() const { return GetBool(FIELD_QUOTE_ONLY); }

bool IQuote::IsExpired() const {
    int32_t state;
    return GetLong(FIELD_EXPIRATION_STATE, state) && state < 0;
}

bool IQuote::IsSettlement() const {
    char status;
    return GetChar(FIELD_STATUS, status) && (status & (kSettlementPresent | kSessionOpen)) == kSettlementPresent;
}

bool IQuote::IsTradingSessionClosed() const {
    char status;
    return GetChar(FIELD_STATUS, status) && !(status & kSessionOpen);
}

bool IQuote::IsPremarket() const {
    int32_t word = 0;
    GetLong(FIELD_MARKET_STATUS, word);
    if (!IsQuoteOnly()) return word & 1 << 15;
    char category = 0;
    GetChar(FIELD_CATEGORY, category);
    const bool preMarket = word & 1 << 16;
    if (category == 'B' || category == 'G') return preMarket && word & (2 | 4);
    return (category == 'H' || category == 'I') && preMarket;
}

double GetClosePrice(const IQuote& quote) {
    double price = 0;
    quote.GetDouble(quote.IsSettlement() ? IQuote::FIELD_SETTLEMENT : IQuote::FIELD_LAST, price);
    return price;
}
