#include "daskel/records/IssueRecord.h"

#include "daskel/base/Texts.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"

#include <algorithm>

namespace {

// The first flag word, then the second.
constexpr uint32_t kHasTradeTime = 0x200, kTradeTimeParts = 0x3F0, kHasTickCount = 8, kHasTicks = 4;
constexpr uint32_t kHasUpdateTime = 0x20000000, kUpdateTimeParts = 0x3F000000, kHasDelayedCode = 0x80000;

// Where a layout has these fields; 0 says nowhere. The tick history follows the count.
struct Places {
    BinaryLayout layout;
    size_t flags, tradeTime, tradeYear, updateTime, updateYear, tickCount, delayedCode;
};
// clang-format off
constexpr Places kPlaces[] = {
    {BinaryLayout::Issue,         0,  87,  92, 121, 126,  94, 120},
    {BinaryLayout::LongIssue,     0,  87,  92, 121, 126,  94, 120},
    {BinaryLayout::IssueReal,     0, 127, 132, 161, 166, 134, 160},
    {BinaryLayout::LongIssueReal, 0, 127, 132, 161, 166, 134, 160},
    {BinaryLayout::Fund,          0,  71,  76,  99, 104,  78,  98},
    {BinaryLayout::FundReal,      0, 111, 116, 139, 144, 118, 138},
    {BinaryLayout::Headline,      0,  27,  32,  51,  56,   0,   0},
    {BinaryLayout::Gainer,        4,  60,  66,  83,  88,   0,  82},
};
// clang-format on

const Places& PlacesOf(BinaryLayout layout) { return *std::ranges::find(kPlaces, layout, &Places::layout); }

} // namespace

void CIssueRecord::Reset() {
    tradeTime = updateTime = Now();
    tradeTimeSet = updateTimeSet = false;
    ClearTicks();
    delayedCode = 0;
    source = kFromProgram;
    status = kDeliver;
}

void CIssueRecord::SetTradeTime(int64_t time) {
    tradeTime = time;
    tradeTimeSet = true;
}

void CIssueRecord::SetUpdateTime(int64_t time) {
    updateTime = time;
    updateTimeSet = true;
}

void CIssueRecord::MergeStatus(const CIssueRecord& incoming) {
    source = incoming.source;
    status = incoming.status;
    if (source == kFromNewsServer || source == kAskChanged) return; // these tell nothing of the market
    updateTime = incoming.updateTime;
    const bool tellsLess = delayedCode && incoming.delayedCode == 1; // 1 is a bare mark, others are codes
    if (source != kFromShortRecord && !tellsLess) delayedCode = incoming.delayedCode;
}

void CIssueRecord::MarkTrade() {
    SetTradeTime(updateTime);
    updateTimeSet = true;
    status = (status & ~kStampBits) | kDeliver | kTraded;
}

void CIssueRecord::MarkQuote() {
    updateTimeSet = true;
    status = (status & ~kStampBits) | kDeliver;
}

void CIssueRecord::StampUpdate(uint8_t statusByte, bool quote) {
    if (IsTrade(statusByte))
        MarkTrade();
    else if ((statusByte & kRealTimeBit) || (quote && source != kFromFile))
        MarkQuote();
}

void CIssueRecord::RecordTick(double oldPrice, double newPrice, bool counted, uint8_t statusByte, bool quote) {
    updateTimeSet = true;
    StampUpdate(statusByte, quote);
    if (!IsTrade(statusByte) || !counted) return;
    if (tickCount < INT32_MAX) ++tickCount;
    if (newPrice == oldPrice) return;
    std::shift_left(ticks.begin(), ticks.end(), 1);
    ticks.back() = newPrice > oldPrice ? '+' : '-';
}

void CIssueRecord::ClearTicks() {
    tickCount = 0;
    ticks.fill(' ');
}

char CIssueRecord::GetTickChar(size_t index) const { return index < ticks.size() && ticks[index] != ' ' ? ticks[index] : '_'; }

void CIssueRecord::SetTickHistory(std::string_view text) {
    for (size_t at = 0; at < std::min(text.size(), ticks.size()); ++at) ticks[at] = text[at] == '+' || text[at] == '-' ? text[at] : ' ';
}

void CIssueRecord::LoadBinary(std::span<const uint8_t> record, int offsetMinutes, BinaryLayout layout, uint32_t from) {
    const Places& at = PlacesOf(layout);
    const uint32_t first = Get32le(&record[at.flags]), second = Get32le(&record[at.flags + 4]);
    if (const int64_t time = first & kHasTradeTime ? ReadDateParts(record, at.tradeTime, at.tradeYear) : 0)
        SetTradeTime(ShiftTimeByMinutes(time, offsetMinutes));
    if (const int64_t time = second & kHasUpdateTime ? ReadDateParts(record, at.updateTime, at.updateYear) : 0)
        SetUpdateTime(ShiftTimeByMinutes(time, offsetMinutes));
    if (at.delayedCode) delayedCode = second & kHasDelayedCode ? record[at.delayedCode] : 0;

    if (from & kFromFile) return ClearTicks();
    if (!at.tickCount) return;
    if (first & kHasTickCount) tickCount = Get16le(&record[at.tickCount]);
    if (first & kHasTicks) SetTickHistory({reinterpret_cast<const char*>(&record[at.tickCount + 2]), ticks.size()});
}

void CIssueRecord::FillBinary(std::span<uint8_t> record, int offsetMinutes, BinaryLayout layout) const {
    const Places& at = PlacesOf(layout);
    uint32_t first = Get32le(&record[at.flags]), second = Get32le(&record[at.flags + 4]);
    if (tradeTimeSet) {
        WriteDateParts(record, at.tradeTime, at.tradeYear, ShiftTimeByMinutes(tradeTime, offsetMinutes));
        first |= kTradeTimeParts;
    }
    if (updateTimeSet) {
        WriteDateParts(record, at.updateTime, at.updateYear, ShiftTimeByMinutes(updateTime, offsetMinutes));
        second |= kUpdateTimeParts;
    }
    if (at.tickCount) {
        Put16le(&record[at.tickCount], uint16_t(tickCount));
        std::ranges::copy(ticks, &record[at.tickCount + 2]);
        first |= kHasTickCount | kHasTicks;
    }
    if (at.delayedCode && delayedCode) {
        record[at.delayedCode] = delayedCode;
        second |= kHasDelayedCode;
    }
    Put32le(&record[at.flags], first);
    Put32le(&record[at.flags + 4], second);
}

int64_t ReadDateParts(std::span<const uint8_t> record, size_t at, size_t yearAt) {
    const int year = Get16le(&record[yearAt]), month = record[at + 4];
    const std::tm parts{record[at], record[at + 1], record[at + 2], record[at + 3], month - 1, year - 1900};
    return IsValidDateTime(year, month, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec) ? MakeUtc(parts) : 0;
}

void WriteDateParts(std::span<uint8_t> record, size_t at, size_t yearAt, int64_t time) {
    std::tm parts;
    if (!UtcTime(time, parts)) return;
    for (const int part : {parts.tm_sec, parts.tm_min, parts.tm_hour, parts.tm_mday, parts.tm_mon + 1}) record[at++] = uint8_t(part);
    Put16le(&record[yearAt], uint16_t(parts.tm_year + 1900));
}
