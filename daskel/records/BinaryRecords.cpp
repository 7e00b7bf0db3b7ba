#include "daskel/records/BinaryRecords.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "formats/records/BaseCode.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

using enum BinaryRow::Wire;

namespace {

constexpr uint64_t kHasBaseCode = 0x1000, kHasLetter = 0x400, kHasStatus = 0x2, kHasSubType = SecondWord(0x10000);
constexpr uint64_t kHasDate = SecondWord(0x2000); // the one of its six bits that readers test
constexpr size_t kYearInDate = 5;

size_t WidthOf(BinaryRow::Wire wire) {
    switch (wire) {
    case Real: return 8;
    case DateParts: return 7;
    case Word:
    case TwoCharacters: return 2;
    case Byte: return 1;
    default: return 4;
    }
}

bool IsTextWire(BinaryRow::Wire wire) { return wire == FourCharacters || wire == TwoCharacters; }

MaybeNumber ReadNumber(std::span<const uint8_t> bytes, const BinaryRow& row, char baseCode) {
    const uint8_t* at = &bytes[row.at];
    switch (row.wire) {
    case Units: return BaseCodeToPrice(int32_t(Get32le(at)), baseCode);
    case Real: return GetDoubleLe(at);
    case Count: return Get32le(at);
    case Word: return Get16le(at);
    case Byte: return *at;
    case Eighths: return int32_t(Get32le(at)) / 8.0;
    case Thousandths: return int32_t(Get32le(at)) / 1000.0;
    case DateParts: {
        const int64_t time = ReadDateParts(bytes, row.at, row.at + kYearInDate);
        return time ? MaybeNumber(time) : std::nullopt;
    }
    default: return int32_t(Get32le(at));
    }
}

void PutNumber(std::span<uint8_t> bytes, const BinaryRow& row, double value, char baseCode) {
    constexpr double kGuard = 1e-6; // 1.001 times 1000 is a little less than 1001
    uint8_t* at = &bytes[row.at];
    const auto count = uint32_t(std::clamp<double>(value, 0, UINT32_MAX));
    switch (row.wire) {
    case Units: return Put32le(at, uint32_t(EncodePrice(value, baseCode).units));
    case Real: return PutDoubleLe(at, value);
    case Count: return Put32le(at, count);
    case Word: return Put16le(at, uint16_t(count));
    case Byte: *at = uint8_t(count); return;
    case Eighths: return Put32le(at, uint32_t(ToCoord(value * 8)));
    case Thousandths: return Put32le(at, uint32_t(ToCoord(value * 1000 + std::copysign(kGuard, value))));
    case DateParts: return WriteDateParts(bytes, row.at, row.at + kYearInDate, count);
    default: return Put32le(at, uint32_t(ToCoord(value)));
    }
}

} // namespace

const BinaryFormat& IssueFormat() {
    using namespace fields;
    using namespace issue_layout;
    // clang-format off
    static const BinaryFormat format{{
        At(Last, kLast, Units), At(Bid, kBid, Units), At(Ask, kAsk, Units), At(High, kHigh, Units), At(Low, kLow, Units),
        At(Open, kOpen, Units), At(OpenRange2, kOpenRange, Units), At(Previous, kPrevious, Units), At(Change, kChange, Units),
        At(MidPrice, kOtherPrice, Units), At(LastSize, kLastSize, Count), At(Volume, kVolume, Count), At(Interest, kInterest, Count),
        At(BidSize, kBidSize, Count), At(AskSize, kAskSize, Count),
        At(BidVenue, kBidExchange, FourCharacters), At(AskVenue, kAskExchange, FourCharacters),
        At(LastVenue, kLastExchange, FourCharacters), At(Home, kExchange, FourCharacters),
        At(LastTime, kLastTime, Count), At(BidTime, kBidTime, Count), At(AskTime, kAskTime, Count), At(SourceId, kSourceId, Word),
        At(HeadlineCount, kHeadlineCount, Byte), At(HeadlineCount, kWideHeadlineCount, Word),
        At(Coupon, kCoupon, Eighths), At(Yield, kYield, Thousandths), At(LargeVolume, kLargeVolume, Real),
        At(Conditions, kConditions, Whole), {ExchangeTime, kExchangeTime, DateParts, kExchangeTimeFlags},
        {Carried(114), 144, Whole, SecondWord(0x200)}, {Carried(115), 148, Whole, SecondWord(0x100)},
        {Carried(116), 152, Whole, SecondWord(0x80)}, {Carried(155), 156, TwoCharacters, SecondWord(0x40)},
    }, kBaseCode.offset, kLetter.offset, kStatus.offset, kSubcategory.offset};
    // clang-format on
    return format;
}

void ReadBinaryRecord(CQuoteRecord& record, std::span<const uint8_t> bytes, const BinaryFormat& format, BinaryLayout layout) {
    const uint64_t flags = Get64le(&bytes[format.flagsAt]);
    const char baseCode = char(bytes[format.baseCodeAt]);
    for (const BinaryRow& row : format.rows) {
        if (row.at + WidthOf(row.wire) > bytes.size()) continue;
        if (row.flag && !(flags & (row.wire == DateParts ? kHasDate : row.flag))) continue;
        if (IsTextWire(row.wire))
            record.SetText(row.id, ByteReader(bytes.subspan(row.at)).Text(WidthOf(row.wire)));
        else if (const MaybeNumber number = ReadNumber(bytes, row, baseCode); number && (row.flag || *number != 0))
            record.SetNumber(row.id, *number);
    }
    if (flags & kHasBaseCode) record.baseCode = baseCode;
    if (flags & kHasStatus) std::copy_n(&bytes[format.statusAt], record.statusBytes.size(), record.statusBytes.begin());
    if ((flags & kHasSubType) && format.subTypeAt && format.subTypeAt < bytes.size()) record.subType = char(bytes[format.subTypeAt]);
    record.issue.LoadBinary(bytes, Options().timeZoneOffset, layout, record.issue.source);
}

std::span<uint8_t> WriteBinaryRecord(const CQuoteRecord& record, std::span<uint8_t> buffer, const BinaryFormat& format,
                                     const BinaryOutput& output) {
    const size_t size = output.size ? output.size : FixedRecordSize(output.recordType);
    const std::span<uint8_t> bytes = BuildFlatBlockHeader(output.recordType, record.GetSymbol(), size, buffer);
    if (bytes.empty()) return {};
    const char baseCode = output.baseCode ? output.baseCode : record.baseCode;
    uint64_t flags = kHasLetter | kHasStatus | (baseCode ? kHasBaseCode : 0);
    for (const BinaryRow& row : format.rows) {
        if (row.at + WidthOf(row.wire) > size || (!record.Has(row.id) && row.id != fields::Change)) continue;
        if ((output.outputFlags & kOutChangedOnly) && !record.Changed(row.id == fields::Change ? fields::Last : row.id)) continue;
        if (IsTextWire(row.wire))
            std::ranges::copy(record.Text(row.id).substr(0, WidthOf(row.wire)), &bytes[row.at]);
        else if (const MaybeNumber number = record.Number(row.id))
            PutNumber(bytes, row, *number, baseCode);
        else
            continue;
        flags |= row.flag;
    }
    bytes[format.baseCodeAt] = uint8_t(baseCode);
    bytes[format.letterAt] = uint8_t(output.letter);
    std::ranges::copy(record.StatusText(output.outputFlags), &bytes[format.statusAt]);
    if (record.subType && format.subTypeAt && format.subTypeAt < size) {
        bytes[format.subTypeAt] = uint8_t(record.subType);
        flags |= kHasSubType;
    }
    Put64le(&bytes[format.flagsAt], flags);
    record.issue.FillBinary(bytes, output.offsetMinutes, output.layout);
    return bytes;
}

void WriteBinaryValue(std::span<uint8_t> bytes, const BinaryRow& row, double value, char baseCode) {
    PutNumber(bytes, row, value, baseCode);
    Put64le(bytes.data(), Get64le(bytes.data()) | row.flag);
}

void WriteBinaryText(std::span<uint8_t> bytes, const BinaryRow& row, std::string_view text) {
    ClearBinaryValue(bytes, row);
    if (text.empty()) return;
    std::ranges::copy(text.substr(0, WidthOf(row.wire)), &bytes[row.at]);
    Put64le(bytes.data(), Get64le(bytes.data()) | row.flag);
}

void ClearBinaryValue(std::span<uint8_t> bytes, const BinaryRow& row) {
    std::fill_n(&bytes[row.at], WidthOf(row.wire), 0);
    Put64le(bytes.data(), Get64le(bytes.data()) & ~row.flag);
}
