#include "quillmod/history/InternalTic.h"

#include "platform/core/include/Bytes.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/IQuote.h"

#include <algorithm>
#include <cmath>

namespace {

using namespace tolbrin::tick_flags;
using namespace tolbrin::tick_values;

// The payload begins with the values of a tick as the server sends them; these follow.
using Place = uint8_t;
constexpr Place kTime = 48, kIdD = 52, kCarried = 56, kFlags = 60, kIdC = 64, kIdA = 68, kIdB = 70;

constexpr struct {
    IQuote::EFIELD field;
    uint32_t flag;
} kMarketFlags[] = {{IQuote::FIELD_MARKET_BIT_12, 0x1000},
                    {IQuote::FIELD_MARKET_BIT_11, 0x2000},
                    {IQuote::FIELD_MARKET_BIT_14, 0x1000000},
                    {IQuote::FIELD_MARKET_BIT_13, 0x2000000}};

// The fields of the two sides of a quote, and of the three kinds of trades.
constexpr struct {
    IQuote::EFIELD changed, price, size, exchange, code, id, time;
    Place priceAt, sizeAt, exchangeAt, codeAt;
} kSides[] = {
    {IQuote::FIELD_BID_CHANGED, IQuote::FIELD_BID, IQuote::FIELD_BID_SIZE, IQuote::FIELD_BID_EXCHANGE, IQuote::FIELD_BID_CODE,
     IQuote::FIELD_BID_CID, IQuote::FIELD_BID_TIME, kPrice, kBidSize, kBidExchange, kCode},
    {IQuote::FIELD_ASK_CHANGED, IQuote::FIELD_ASK, IQuote::FIELD_ASK_SIZE, IQuote::FIELD_ASK_EXCHANGE, IQuote::FIELD_ASK_CODE,
     IQuote::FIELD_ASK_CID, IQuote::FIELD_ASK_TIME, kAsk, kAskSize, kAskExchange, kAskCode},
};
struct TradeFields {
    IQuote::EFIELD price, size, exchange, code, id, time;
};
constexpr TradeFields kSpecialTrade = {IQuote::FIELD_SPECIAL_TRADE,          IQuote::FIELD_SPECIAL_TRADE_SIZE,
                                       IQuote::FIELD_SPECIAL_TRADE_EXCHANGE, IQuote::FIELD_SPECIAL_TRADE_CODE,
                                       IQuote::FIELD_SPECIAL_TRADE_CID,      IQuote::FIELD_SPECIAL_TRADE_TIME};
constexpr TradeFields kFormTTrade = {IQuote::FIELD_FORMT_TRADE, IQuote::FIELD_FORMT_SIZE, IQuote::FIELD_FORMT_EXCHANGE,
                                     IQuote::FIELD_FORMT_CODE,  IQuote::FIELD_FORMT_CID,  IQuote::FIELD_FORMT_TIME};
constexpr TradeFields kRegularTrade = {IQuote::FIELD_TRADE,     IQuote::FIELD_TRADE_SIZE, IQuote::FIELD_LAST_EXCHANGE,
                                       IQuote::FIELD_LAST_CODE, IQuote::FIELD_LAST_CID,   IQuote::FIELD_LAST_TIME};

// What a correction may bring, and where it goes.
enum class ValueKind : uint8_t { Price, Size, Time, Text };
constexpr struct {
    int32_t field;
    ValueKind kind;
    Place at;
    bool ofTrade;
} kCorrections[] = {
    {IQuote::FIELD_TRADE, ValueKind::Price, kPrice, true},
    {IQuote::FIELD_LAST, ValueKind::Price, kPrice, true},
    {IQuote::FIELD_BID, ValueKind::Price, kPrice, false},
    {IQuote::FIELD_ASK, ValueKind::Price, kAsk, false},
    {IQuote::FIELD_TRADE_SIZE, ValueKind::Size, kTradeSize, true},
    {IQuote::FIELD_LAST_SIZE, ValueKind::Size, kTradeSize, true},
    {IQuote::FIELD_ASK_SIZE, ValueKind::Size, kAskSize, false},
    {IQuote::FIELD_BID_SIZE, ValueKind::Size, kBidSize, false},
    {IQuote::FIELD_TRADE_TIME, ValueKind::Time, kTime, true},
    {IQuote::FIELD_LAST_TIME, ValueKind::Time, kTime, true},
    {IQuote::FIELD_BID_TIME, ValueKind::Time, kTime, false},
    {IQuote::FIELD_ASK_TIME, ValueKind::Time, kTime, false},
    {IQuote::FIELD_BID_EXCHANGE, ValueKind::Text, kBidExchange, false},
    {IQuote::FIELD_ASK_EXCHANGE, ValueKind::Text, kAskExchange, false},
    {IQuote::FIELD_TRADE_EXCHANGE, ValueKind::Text, kTradeExchange, true},
    {IQuote::FIELD_LAST_EXCHANGE, ValueKind::Text, kTradeExchange, true},
    {IQuote::FIELD_LAST_CODE, ValueKind::Text, kCode, true},
    {IQuote::FIELD_BID_CODE, ValueKind::Text, kCode, false},
    {IQuote::FIELD_ASK_CODE, ValueKind::Text, kAskCode, false},
};

int32_t WholeSize(double size) { return std::isnan(size) ? 0 : int32_t(std::clamp<double>(size, INT32_MIN, INT32_MAX)); }

double DoubleOf(const IQuote& quote, IQuote::EFIELD field) {
    double value = 0;
    quote.GetDouble(field, value);
    return value;
}

int32_t LongOf(const IQuote& quote, IQuote::EFIELD field) {
    int32_t value = 0;
    quote.GetLong(field, value);
    return value;
}

void PutText(uint8_t* at, const char* text) {
    const size_t length = strnlen(text, kTextWidth);
    std::fill_n(std::copy_n(text, length, at), kTextWidth - length, uint8_t(0));
}

void PutText(uint8_t* at, const IQuote& quote, IQuote::EFIELD field) {
    char text[9] = {};
    quote.GetString(field, text, 8);
    PutText(at, text);
}

void GetText(const uint8_t* at, char* buffer, int length) {
    if (!buffer || length <= 0) return;
    const size_t count = std::min(strnlen(reinterpret_cast<const char*>(at), kTextWidth), size_t(length - 1));
    std::copy_n(at, count, buffer);
    buffer[count] = 0;
}

bool IsSameDay(const CID::Id& x, const CID::Id& y) { return x.a == y.a && x.b == y.b; }

} // namespace

bool CIDMatches(const CID::Id& x, const CID::Id& y) { return IsSameDay(x, y) && (x.c && y.c ? x.c == y.c : x.d == y.d); }
bool CIDPrecedes(const CID::Id& x, const CID::Id& y) { return IsSameDay(x, y) && (x.c && y.c ? x.c < y.c : x.d < y.d); }

CInternalTic::CInternalTic(std::span<const uint8_t, kShortRecord> record) {
    namespace at = tolbrin::short_tick;
    Put32le(&m_payload[kFlags], Get32le(&record[at::kFlags]));
    std::copy_n(&record[at::kValues], IsTrade() ? kTradeLength : kQuoteLength, m_payload.data());
    Put32le(&m_payload[kTime], Get32le(&record[at::kTime]));
}

CInternalTic::CInternalTic(std::span<const uint8_t, kLongRecord> record) {
    namespace at = tolbrin::long_tick;
    constexpr struct {
        uint8_t from, size;
        Place to;
    } kParts[] = {{at::kValues, kLongLength, kPrice}, {at::kTime, 4, kTime}, {at::kFlags, 4, kFlags},  {at::kIdTime, 4, kIdD},
                  {at::kIdNumber, 4, kIdC},           {at::kIdDay, 2, kIdA}, {at::kIdSource, 1, kIdB}, {at::kCarried, 4, kCarried}};
    for (const auto& part : kParts) std::copy_n(&record[part.from], part.size, &m_payload[part.to]);
}

int32_t CInternalTic::GetTime() const { return int32_t(Get32le(&m_payload[kTime])); }
int32_t CInternalTic::GetIdTime() const { return int32_t(Get32le(&m_payload[kIdD])); }
uint32_t CInternalTic::GetFlags() const { return Get32le(&m_payload[kFlags]); }
double CInternalTic::GetBid() const { return GetDoubleLe(&m_payload[kPrice]); }
double CInternalTic::GetAsk() const { return GetDoubleLe(&m_payload[kAsk]); }
int32_t CInternalTic::GetBidSize() const { return int32_t(Get32le(&m_payload[kBidSize])); }
int32_t CInternalTic::GetAskSize() const { return int32_t(Get32le(&m_payload[kAskSize])); }
int32_t CInternalTic::GetTradeSize() const { return int32_t(Get32le(&m_payload[kTradeSize])); }
int32_t CInternalTic::GetTotalVolume() const { return int32_t(Get32le(&m_payload[kTotalVolume])); }
void CInternalTic::GetAskExchg(char* buffer, int length) const { GetText(&m_payload[kAskExchange], buffer, length); }
void CInternalTic::GetBidExchg(char* buffer, int length) const { GetText(&m_payload[kBidExchange], buffer, length); }
void CInternalTic::GetAskCode(char* buffer, int length) const { GetText(&m_payload[kAskCode], buffer, length); }
void CInternalTic::GetBidCode(char* buffer, int length) const { GetText(&m_payload[kCode], buffer, length); }
void CInternalTic::GetTradeExchg(char* buffer, int length) const { GetText(&m_payload[kTradeExchange], buffer, length); }

uint8_t CInternalTic::GetCIDType() const {
    const uint32_t flags = GetFlags();
    const int type = flags & kInserted    ? int(CID::kInsert)
                     : flags & kCorrected ? int(CID::kCorrection)
                     : flags & kDeleted   ? int(CID::kDelete)
                                          : 0;
    return uint8_t(type | (flags & kByHand ? int(CID::kManual) : 0));
}

CID::Id CInternalTic::GetIdentity() const {
    return {Get16le(&m_payload[kIdA]), m_payload[kIdB], 0, Get32le(&m_payload[kIdC]), GetIdTime()};
}

void CInternalTic::SetIdentity(const CID::Id& id) {
    Put16le(&m_payload[kIdA], id.a);
    m_payload[kIdB] = id.b;
    Put32le(&m_payload[kIdC], id.c);
    Put32le(&m_payload[kIdD], uint32_t(id.d));
}

bool CInternalTic::BuildFromQuote(const IQuote* quote) {
    const int32_t time = LongOf(*quote, IQuote::FIELD_SECOND_TIME);
    if (time == 0 || time == -1) return false;
    m_payload = {};
    if (quote->GetBool(IQuote::FIELD_IS_QUOTE_UPDATE)) return BuildQuote(*quote);

    const bool special = quote->GetBool(IQuote::FIELD_SPECIAL_TRADE_CHANGED), formT = quote->GetBool(IQuote::FIELD_FORMT);
    if (!special && !quote->GetBool(IQuote::FIELD_TRADE_CHANGED)) return false;
    const TradeFields& fields = special ? kSpecialTrade : formT ? kFormTTrade : kRegularTrade;
    double price;
    if (!quote->GetDouble(fields.price, price)) return false;
    PutDoubleLe(&m_payload[kPrice], price);
    Put32le(&m_payload[kTradeSize], uint32_t(WholeSize(DoubleOf(*quote, fields.size))));
    Put32le(&m_payload[kTotalVolume], uint32_t(WholeSize(DoubleOf(*quote, IQuote::FIELD_TOTAL_VOLUME))));
    PutText(&m_payload[kTradeExchange], *quote, fields.exchange);
    if (!m_payload[kTradeExchange]) PutText(&m_payload[kTradeExchange], *quote, IQuote::FIELD_EXCHANGE); // indices and spreads name none
    PutText(&m_payload[kCode], *quote, fields.code);
    CID::Id id;
    quote->GetRecordId(fields.id, id);
    id.d = LongOf(*quote, fields.time);
    SetIdentity(id);
    Put32le(&m_payload[kTime], uint32_t(time));
    Put32le(&m_payload[kFlags], kIsTrade | (formT ? uint32_t(kIsFormT) : 0));
    return true;
}

bool CInternalTic::BuildQuote(const IQuote& quote) {
    uint32_t flags = 0;
    for (const auto& [field, flag] : kMarketFlags)
        if (quote.GetBool(field)) flags |= flag;
    Put32le(&m_payload[kFlags], flags);
    bool changed = false;
    for (const auto& side : kSides) {
        if (!quote.GetBool(side.changed)) continue;
        changed = true;
        PutDoubleLe(&m_payload[side.priceAt], DoubleOf(quote, side.price));
        Put32le(&m_payload[side.sizeAt], uint32_t(WholeSize(DoubleOf(quote, side.size))));
        PutText(&m_payload[side.exchangeAt], quote, side.exchange);
        PutText(&m_payload[side.codeAt], quote, side.code);
        const int32_t time = LongOf(quote, side.time);
        Put32le(&m_payload[kTime], uint32_t(time));
        CID::Id id;
        if (!quote.GetRecordId(side.id, id)) id.d = time;
        SetIdentity(id);
    }
    return changed; // the first image of a quote brings neither side
}

void CInternalTic::ApplyCID(const CID::IEvent* event) {
    if (!event) return;
    const int type = event->GetType();
    uint32_t flags = GetFlags() | (type & CID::kManual ? uint32_t(kByHand) : 0);
    if (type & CID::kInsert) {
        m_payload = {};
        flags = kInserted;
    } else if (type & CID::kCorrection) {
        flags = (flags & ~uint32_t(kInserted | kDeleted)) | kCorrected;
    } else if (type & CID::kDelete) {
        Put32le(&m_payload[kFlags], (flags & ~uint32_t(kInserted | kCorrected)) | kDeleted);
        return;
    }
    if (type & (CID::kInsert | CID::kCorrection)) SetIdentity(*event->GetNewCID());

    for (const auto& [field, kind, place, ofTrade] : kCorrections) {
        uint8_t* const at = &m_payload[place];
        double number = 0;
        int32_t integer = 0;
        char text[129] = {};
        bool found = false;
        switch (kind) {
        case ValueKind::Price:
            if ((found = event->GetDouble(field, &number))) PutDoubleLe(at, number);
            break;
        case ValueKind::Size:
            if (!event->GetDouble(field, &number) && event->GetLong(field, &integer)) number = integer;
            if ((found = number != 0)) Put32le(at, uint32_t(WholeSize(number))); // 0 stands for a size that isn't told
            break;
        case ValueKind::Time:
            if ((found = event->GetLong(field, &integer))) {
                Put32le(at, uint32_t(integer));
                Put32le(&m_payload[kIdD], uint32_t(integer));
            }
            break;
        case ValueKind::Text:
            if ((found = event->GetString(field, text, 128))) PutText(at, text);
            break;
        }
        if (found && ofTrade) flags |= kIsTrade;
    }
    Put32le(&m_payload[kFlags], flags);
}

void CInternalTic::ApplySplits(const ISymbolSplitContainer& splits) {
    const auto price = [&](Place at) { PutDoubleLe(&m_payload[at], splits.AdjustValue(GetDoubleLe(&m_payload[at]), GetTime())); };
    const auto quantity = [&](Place at) {
        const double value = splits.UnadjustValue(Get32le(&m_payload[at]), GetTime());
        Put32le(&m_payload[at], value >= UINT32_MAX ? UINT32_MAX : uint32_t(std::max(value, 0.0)));
    };
    price(kPrice);
    if (IsTrade()) {
        quantity(kTradeSize);
        return quantity(kTotalVolume);
    }
    price(kAsk);
    quantity(kBidSize);
    quantity(kAskSize);
}
