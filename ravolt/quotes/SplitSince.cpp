#include "ravolt/quotes/SplitSince.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/QuoteAge.h"
#include "client/include/SnapshotSet.h"
#include "client/include/SplitShares.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/include/Quillmod.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>
#include <cmath>

bool SplitSince::IsOption(const std::string& symbol) { return !StockOfOption(GetSymbolWithoutPrefix(symbol)).empty(); }

SplitSince::SplitSince(const std::string& symbol, ETime before, ETime day) {
    const std::string stock = StockOfOption(GetSymbolWithoutPrefix(symbol));
    shares = SharesForOne(stock.empty() ? symbol : stock, before, day);
    if (shares != 1) optionOf = stock;
}

// On Sunday evening it is Monday already.
std::optional<ETime> ShownDay(const SnapshotSet& set) {
    uint32_t day;
    if (!set.GetDWord(Snap::CurrentDay, &day) || !day) return {};
    ETime date;
    date.SetYMDFromNumber(int(day));
    return date;
}

bool HasNoTrades(const SnapshotSet& set) {
    uint32_t count;
    return !set.GetDWord(Snap::Ticks, &count) || count == 0;
}

static bool HasOpened(const std::string& symbol, ETime now) {
    IMarketInfo* market = Globals().m_pQuillmod ? Globals().m_pQuillmod->GetMarketInfo() : nullptr;
    const std::string name = GetSymbolWithoutPrefix(symbol);
    if (!market || market->GetSessionCount(name.c_str()) <= 0) return false;
    int32_t hour = 0, minute = 0, unused;
    market->GetSessionDetails(name.c_str(), 0, hour, minute, unused, unused, unused, unused, 0);
    return now >= now.GetDate() + uint32_t(hour * 60 + minute) * ETime::kMinute;
}

std::optional<ETime> DayOfShares(const std::string& symbol, const SnapshotSet& set, FieldId field) {
    static constexpr FieldId kQuoted[] = {Snap::Bid, Snap::Ask, Snap::BestBid, Snap::BestAsk};
    const auto shown = ShownDay(set);
    if (!shown || !pArkwellClient) return shown;
    const ETime now = pArkwellClient->GetServerETime(), today = now.GetDate();
    const bool isQuoted = std::ranges::find(kQuoted, field) != std::end(kQuoted);
    const bool isOfToday = (isQuoted || field == Snap::ExtendedLast) && !IsFromEarlierDay(set, field);
    // Without a connection over the open the quote still is that of the day before, with its trades.
    const bool tellsOfToday = *shown == today || (*shown < today && HasNoTrades(set));
    if (isOfToday || (tellsOfToday && HasOpened(symbol, now))) return std::max(*shown, today);
    return isQuoted ? std::min(*shown, ETime(today - ETime::kDay)) : shown;
}

// For one of the value's, in those of a day. Usually 1.
static double SharesFor(const std::string& symbol, const SnapshotSet& set, FieldId field, ETime day) {
    const auto from = DayOfShares(symbol, set, field);
    if (!from || *from == day || day == ETime()) return 1;
    return *from < day ? SplitSince(symbol, *from, day).shares : 1 / SplitSince(symbol, day, *from).shares;
}

std::optional<double> PriceInSharesOf(ETime day, const std::string& symbol, const SnapshotSet& set, FieldId field) {
    uint32_t units;
    if (!set.GetDWord(field, &units)) return {};
    return ExactPrice(int32_t(std::lround(int32_t(units) / SharesFor(symbol, set, field, day))), set.GetPriceType(field));
}

bool FollowsSplits(FieldId field) {
    static constexpr FieldId kPrices[] = {Snap::Last,          Snap::ExtendedLast, Snap::Open,          Snap::High,     Snap::Low,
                                          Snap::Bid,           Snap::Ask,          Snap::BestBid,       Snap::BestAsk,  Snap::AverageHL,
                                          Snap::AverageHLC,    Snap::AverageOHLC,  Snap::AverageOC,     Snap::Vwap,     Snap::Net,
                                          Snap::NetSinceOpen,  Snap::FiveDayNet,   Snap::TwentyDayNet,  Snap::YearNet,  Snap::ContractHigh,
                                          Snap::ContractLow,   Snap::FiveDaysAgo,  Snap::TwentyDaysAgo, Snap::YearHigh, Snap::YearLow,
                                          Snap::PreviousClose, Snap::LastYear,     Snap::Trade2,        Snap::Trade3,   Snap::Trade4,
                                          Snap::Trade5,        Snap::Gap,          Snap::Range,         Snap::TrueRange};
    return std::ranges::find(kPrices, field) != std::end(kPrices);
}

double InNewShares(double value, const std::string& symbol, const SnapshotSet& set, FieldId field) {
    if (!pArkwellClient || !FollowsSplits(field)) return value;
    return value / SharesFor(symbol, set, field, pArkwellClient->GetServerETime().GetDate());
}

std::optional<double> ValueInNewShares(const std::string& symbol, const SnapshotSet& set, FieldId field) {
    const auto value = set.GetExactValue(field);
    return value ? std::optional(InNewShares(*value, symbol, set, field)) : value;
}
