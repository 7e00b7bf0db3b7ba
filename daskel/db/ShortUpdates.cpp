// Compact updates: a trade, a bid and an ask of a stock, a future or an option in at most 35 bytes. Each becomes a typed record.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/records/KindTable.h"
#include "daskel/records/QuoteRecord.h"
#include "formats/records/ShortUnits.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"

namespace {

constexpr char kWithAdjustment = 'w';
constexpr uint8_t kCodeBits = 0x3F, kIsRealTime = 0x40, kIsQuote = 0x80; // of the third byte
constexpr uint8_t kMinuteBits = 0x1F, kOpen = 0x40, kSmallCode = 0x80;   // of the closing byte

// In the order in which they follow the head.
constexpr struct Part {
    uint8_t present, brings;
    fields::Id price, venue, size, time;
} kParts[] = {{0x80, kBringsLast, fields::Last, fields::LastVenue, fields::LastSize, fields::LastTime},
              {0x40, kBringsBid, fields::Bid, fields::BidVenue, fields::BidSize, fields::BidTime},
              {0x20, kBringsAsk, fields::Ask, fields::AskVenue, fields::AskSize, fields::AskTime}};
constexpr size_t kTradeSize = 13, kQuoteSize = 7;

size_t SizeOfParts(uint8_t present) {
    size_t size = 0;
    for (const Part& part : kParts)
        if (present & part.present) size += part.price == fields::Last ? kTradeSize : kQuoteSize;
    return size;
}

void AddPart(CLastRecType& record, const Part& part, ByteReader& in, uint8_t baseCode, int32_t time) {
    const bool trade = part.price == fields::Last;
    record.AddPriceField(part.price, in.I32(), baseCode);
    if (const std::string_view venue = GetExchangeName(char(in.U8())); !venue.empty()) record.AddStringField(part.venue, venue);
    record.AddLongField(part.size, trade ? in.I32() : in.U16());
    record.AddIntField(part.time, kFieldTime, time);
    if (const int32_t volume = trade ? in.I32() : 0; volume > 0) record.AddLongField(fields::Volume, volume);
}

// Only futures tell their status; that of the others follows from their parts.
uint8_t FirstStatus(SymbolKind kind, std::span<const uint8_t> unit, uint8_t adjustment) {
    if (kind != kFuture) return kRealTimeBit | kOpenBit | (unit[3] & kParts[0].present ? 0 : kQuoteBit);
    return (unit[2] & kIsQuote ? kQuoteBit : 0) | (unit[2] & kIsRealTime ? kRealTimeBit : 0) | (adjustment & kOpen ? kOpenBit : 0);
}

// Empty when both codes are good.
std::string BadOptionCodes(std::string_view codes) {
    const bool month = !codes.empty() && codes[0] >= 'A' && codes[0] <= 'X', strike = codes.size() > 1 && IsUpper(codes[1]);
    if (month) return strike ? "" : "strikeCode";
    return strike ? "monthCode" : "monthCode/strikeCode";
}

} // namespace

bool CND::LoadShortRecord(std::span<const uint8_t> unit) {
    const std::optional<size_t> length = ShortUnitLength(unit);
    if (!length || *length > unit.size()) return false;
    if (!m_timebase) {
        WriteLog("SHRT->Received record before receiving timebase");
        return false;
    }
    const bool adjusted = unit[0] == kWithAdjustment;
    const uint8_t adjustment = adjusted ? unit[*length - 1] : 0, present = unit[3];
    const int64_t time = m_timebase + unit[1] - (adjustment & kMinuteBits) * kSecondsPerMinute;
    if (!IsValidTimeValue(time)) {
        WriteLog("SHRT->Invalid time");
        return false;
    }

    const size_t symbolAt = kShortestUnit + SizeOfParts(present), symbolEnd = *length - adjusted;
    if (symbolAt >= symbolEnd) return true;
    const std::string symbol = ByteReader(unit.subspan(symbolAt)).Text(symbolEnd - symbolAt);
    const SymbolKind kind = GetSymbolKind(symbol);
    if (kind != kStock && kind != kFuture && kind != kStockOption) return true;
    if (const std::string bad = kind == kStockOption ? BadOptionCodes(GetSecondWord(symbol)) : ""; !bad.empty()) {
        WriteLog("UpdateShort in ESOpt had invalid " + bad + " for " + symbol);
        return false;
    }

    const auto baseCode = uint8_t((kind == kFuture && !(adjustment & kSmallCode) ? 'A' : 'a') + (unit[2] & kCodeBits));
    std::string status(StatusBytes().size(), kStatusMark);
    status[0] |= char(FirstStatus(kind, unit, adjustment));
    for (const Part& part : kParts)
        if ((status[0] & kRealTimeBit) && (present & part.present)) status.back() |= char(part.brings);

    CLastRecType record;
    record.AddByteField(fields::Letter, uint8_t(FindKind(kind)->letter));
    record.AddStringField(fields::Key, symbol);
    record.AddStringField(fields::Status, status);
    record.AddByteField(fields::Unit, baseCode);
    for (const fields::Id stamp : {fields::UpdateTime, fields::TradeTime}) record.AddIntField(stamp, kFieldTime, int32_t(time));
    ByteReader in(unit.subspan(kShortestUnit));
    for (const Part& part : kParts)
        if (present & part.present) AddPart(record, part, in, baseCode, int32_t(time));
    HandleTypedRecord(record.FieldArea(), kFromShortRecord);
    return true;
}
