#include "daskel/records/IssueQuote.h"

#include "daskel/records/BinaryRecords.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Text.h"

#include <cmath>

using namespace fields;

namespace {

constexpr int kCommaNumber = 10;
constexpr BinaryRow kOuterPriceRow = At(OuterPrice, issue_layout::kOtherPrice, BinaryRow::Units); // in the place of the mid price
constexpr BinaryRow kTradeSizeRow = At(LastSize, issue_layout::kLastSize, BinaryRow::Count);
constexpr BinaryRow kTradeTimeRow = At(LastTime, issue_layout::kLastTime, BinaryRow::Count);
constexpr BinaryRow kTradeVenueRow = At(LastVenue, issue_layout::kLastExchange, BinaryRow::FourCharacters);

// The record has room for one trade's size, place and time, and readers count them as those of the newest.
void WriteOuterTrade(std::span<uint8_t> record, const PriceField& trade, char baseCode) {
    WriteBinaryValue(record, kOuterPriceRow, trade.value, baseCode);
    if (!trade.time) return; // it came in a record with a last price, whose parts are its own
    WriteBinaryValue(record, kTradeTimeRow, trade.time, baseCode);
    WriteBinaryText(record, kTradeVenueRow, trade.exchange.View());
    ClearBinaryValue(record, kTradeSizeRow);
    if (trade.flags & PriceField::HasSize) WriteBinaryValue(record, kTradeSizeRow, trade.size, baseCode);
}

} // namespace

uint32_t CIssueQuote::Conditions() const { return uint32_t(ToInt32(Number(fields::Conditions).value_or(0))); }

bool CIssueQuote::IsOutsideSession() const { return Conditions() & kOutsideSessionBit; }

void CIssueQuote::NoteDirection(uint8_t& status, Id price, const CQuoteRecord& incoming) const {
    const MaybeNumber old = Number(price), fresh = incoming.Number(price);
    if (old && fresh && old != fresh) status = uint8_t((status & ~kTickDirectionBits) | (fresh < old ? kDownTickBit : 0));
}

MaybeNumber CIssueQuote::Scaled(Id id, double factor) const {
    const MaybeNumber number = Number(id);
    return number ? MaybeNumber(std::round(*number * factor)) : std::nullopt;
}

bool CIssueQuote::LoadBinary(std::span<const uint8_t> record, BinaryLayout layout) {
    ReadBinaryRecord(*this, record, IssueFormat(), layout);
    if (IsOutsideSession() && Has(MidPrice)) {
        SetNumber(OuterPrice, *Number(MidPrice));
        Withdraw({MidPrice});
    }
    FinishLoading();
    return true;
}

int CIssueQuote::MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    const uint16_t type = outputFlags & kOutProcessed ? kLongIssueUpdate : kLongIssueRecord;
    const auto record = WriteBinaryRecord(*this, buffer, IssueFormat(),
                                          {type, BinaryLayout::LongIssue, outputFlags, LetterFor(options), options.offsetMinutes});
    if (record.empty()) return 0;
    if (IsOutsideSession() && Has(OuterPrice)) WriteOuterTrade(record, *Price(OuterPrice), baseCode);
    return BlockLength(buffer);
}

int CIssueQuote::MakeSaved(std::span<uint8_t> buffer) const {
    CLastRecType record;
    const int length = MakeVesk(kOutTyped | kOutBinary | kOutParts, buffer, {.regional = '*'});
    if (!length) return 0;
    record.LoadData(buffer.first(size_t(length)).subspan(kBlockHeadSize + kGroupHeadSize));
    return BuildRecordBlock(kTypedRecord, GetSymbol(), record.FieldArea(), buffer);
}

void CIssueQuote::WriteCommaForm(VeskText& out, const OutputOptions& options) const {
    out.CommaHead(kCommaNumber, GetSymbol());
    for (const Id id : {Last, Bid, Ask, High, Low, Open, OpenRange2, Previous, Change}) out.Double(Number(id));
    out.Separator();
    for (const Id id : {LastSize, Volume, fields::Interest, BidSize, AskSize}) out.Unsigned(Number(id));
    for (const Id id : {BidVenue, AskVenue, LastVenue, Home}) out.String(Text(id));
    out.CodeChar(uint8_t(baseCode)).TickByte(uint8_t(LetterFor(options)));
    WriteStampAndTicks(out, options);
    const StatusBytes status = statusBytes;
    out.FlagByte(status[0]);
    for (size_t at = 1; at + 1 < status.size(); ++at) out.Char(char(status[at] | kStatusMark));
    out.TickByte(status.back());
    WriteUpdateStamp(out, options);
    out.Separator(4).Unsigned(DelayedCode());
    out.CodeChar(uint8_t(subType)).String(Text(Carried(155))).Unsigned(Scaled(Coupon, 8)).Unsigned(Scaled(Yield, 1000));
    out.DateAndTime(ToInt32(Number(ExchangeTime).value_or(0)), options.offsetMinutes);
    for (const uint16_t id : {114, 115, 116}) out.Unsigned(Number(Carried(id)));
    out.Separator(10);
}
