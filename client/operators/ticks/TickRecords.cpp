#include "client/operators/ticks/TickRecords.h"

#include "ECommon/EPrice.h"
#include "client/operators/ticks/ConditionNames.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <iterator>

namespace {

uint32_t Code(const ETrade& tick) {
    const uint32_t best = tick.wFlags & kTradeBest ? 1 : 0;
    switch (tick.wFlags & kTradeKind) {
    case kTradeBid: return 1 + best;
    case kTradeAsk: return 3 + best;
    default: return 0;
    }
}

struct FieldRow {
    const char* name;
    uint32_t (*value)(const ETrade&);
};
constexpr FieldRow kFields[] = {
    {"Time", [](const ETrade& t) { return t.GetETime().GetValue(); }},
    {"Seconds", [](const ETrade& t) { return uint32_t(t.ySeconds); }},
    {"Flags", [](const ETrade& t) { return uint32_t(t.wFlags); }},
    {"BASCodes", Code},
    {"Indicator", [](const ETrade& t) { return uint32_t(t.GetIndc()); }},
    {"Price Type", [](const ETrade& t) { return uint32_t(t.yPriceType); }},
    {"Exchange", [](const ETrade& t) { return t.dwCoExg; }},
    {"Price", [](const ETrade& t) { return uint32_t(t.lPrice); }},
    {"Size", [](const ETrade& t) { return t.dwSize; }},
    {"ETrade", nullptr},
};
static_assert(std::size(kFields) == kTickFieldCount);

constexpr const char* kCodeNames[] = {"Trade", "Bid", "BBid", "Ask", "BAsk"};

std::string FlagNames(uint16_t flags) {
    constexpr struct {
        uint16_t flag;
        const char* name;
    } kNames[] = {{kTradeLast, "Last"},   {kTradeHigh, "High"},     {kTradeLow, "Low"},       {kTradeAtBid, "AtBid"},
                  {kTradeAtAsk, "AtAsk"}, {kTradeCancel, "Cancel"}, {kTradeInsert, "Insert"}, {kTradeFiltered, "Filtered"}};
    std::string text;
    for (const auto& row : kNames)
        if (flags & row.flag) text.append(text.empty() ? "" : ",").append(row.name);
    return text;
}

std::string TimeText(const ETrade& tick) {
    int hours, minutes, seconds;
    ToDisplayTime(tick.GetETime()).GetHMS(hours, minutes, seconds);
    return Format("%02d:%02d:%02d", hours, minutes, int(tick.ySeconds));
}

} // namespace

const ETrade* TickRecords::Find(int32_t record) const {
    const int64_t i = int64_t(record) - m_first;
    return i >= 0 && i < int64_t(m_ticks.size()) ? &m_ticks[size_t(i)] : nullptr;
}

void TickRecords::Replace(size_t kept, const std::vector<ETrade>& ticks) {
    // The ticks keep their numbers. More may have come within the newest one's unit of time.
    const bool wasEmpty = m_ticks.empty();
    const ETime newest = wasEmpty ? ETime() : m_ticks.back().GetETime();
    const auto countFrom = [this](ETime time) {
        const auto isEarlier = [time](const ETrade& tick) { return tick.GetETime() < time; };
        return int32_t(std::find_if(m_ticks.rbegin(), m_ticks.rend(), isEarlier) - m_ticks.rbegin());
    };
    const int32_t oldLast = GetLast(), oldCount = countFrom(newest);
    m_ticks.resize(std::min(kept, m_ticks.size()));
    m_ticks.insert(m_ticks.end(), ticks.begin(), ticks.end());
    const int32_t last = wasEmpty ? 0 : oldLast + std::max(countFrom(newest) - oldCount, countFrom(newest + 1));
    m_first = last + 1 - int32_t(m_ticks.size());
}

int32_t TickRecords::GetIndex(ETime time, bool* approximate) const {
    const auto next =
        std::upper_bound(m_ticks.begin(), m_ticks.end(), time, [](ETime t, const ETrade& tick) { return t < tick.GetETime(); });
    const bool outside = next == m_ticks.begin();
    if (approximate) *approximate = outside || std::prev(next)->GetETime() != time;
    return outside ? m_first : m_first + int32_t(next - m_ticks.begin()) - 1;
}

const char* TickRecords::GetFieldName(int16_t field) { return field >= 0 && field < kTickFieldCount ? kFields[field].name : ""; }

int16_t TickRecords::FindField(const char* name) {
    for (int16_t field = 0; field < kTickFieldCount; ++field)
        if (std::string_view(kFields[field].name) == name) return field;
    return -1;
}

bool TickRecords::GetDWord(int32_t record, int16_t field, uint32_t* out) const {
    const ETrade* tick = Find(record);
    if (!tick || field < 0 || field >= kTickTrade) return false;
    *out = kFields[field].value(*tick);
    return true;
}

bool TickRecords::GetDouble(int32_t record, int16_t field, double* out) const {
    const ETrade* tick = Find(record);
    uint32_t value;
    if (!tick || !GetDWord(record, field, &value)) return false;
    *out = field == kTickPrice ? PriceToDouble(tick->lPrice, tick->yPriceType) : value;
    return true;
}

std::optional<std::string> TickRecords::GetText(int32_t record, int16_t field) const {
    const ETrade* tick = Find(record);
    uint32_t value;
    if (!tick || !GetDWord(record, field, &value)) return std::nullopt;
    switch (field) {
    case kTickTime: return TimeText(*tick);
    case kTickFlags: return FlagNames(tick->wFlags);
    case kTickCodes: return kCodeNames[value];
    case kTickIndicator: return Code(*tick) ? QuoteConditionName(value) : TradeConditionName(value);
    case kTickExchange: return value ? Symbology::ExgCodeToAbbr(uint16_t(value)) : ""; // an index has none
    case kTickPrice: return PriceToText(tick->lPrice, tick->yPriceType);
    case kTickSize: return PriceToText(int32_t(value), kPriceCommas);
    default: return std::to_string(value);
    }
}
