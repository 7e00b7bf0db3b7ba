#include "market/rules/HotLists.h"

#include "market/rules/Company.h"
#include "market/rules/Sectors.h"

#include <algorithm>

namespace {

double Points(const StockSession& s) { return double(s.bar.last - s.previousClose) * s.stock.Unit(); }
double Percent(const StockSession& s) { return 100.0 * double(s.bar.last - s.previousClose) / double(s.previousClose); }
double Volume(const StockSession& s) { return double(s.bar.volume); }
double Trades(const StockSession& s) { return s.bar.trades; }
double Range(const StockSession& s) { return double(s.bar.high - s.bar.low) * s.stock.Unit(); }
double UnusualVolume(const StockSession& s) { return 100.0 * double(s.bar.volume) / double(s.averageVolume); }

constexpr HotList kLists[] = {
    {1, "Point Gainers", "Change", Points},  {2, "Point Losers", "Change", Points, HotList::Lowest},
    {3, "Pct Gainers", "% Change", Percent}, {4, "Pct Losers", "% Change", Percent, HotList::Lowest},
    {5, "Volume", "Volume", Volume},         {6, "Trades", "Trades", Trades},
    {7, "Largest Range", "Range", Range},    {8, "Unusual Volume", "% of Average", UnusualVolume},
};

constexpr HotListDataset kDatasets[] = {
    {1, "US Stocks:", [](std::string_view) { return true; }},
    {2, "NYSE Stocks:", [](std::string_view symbol) { return symbol.size() <= 3; }}, // by that exchange's old custom
};

} // namespace

std::span<const HotListDataset> HotLists::Datasets() { return kDatasets; }
std::span<const HotList> HotLists::Lists() { return kLists; }

void HotLists::Begin(int day, int64_t now) {
    m_sessions.clear();
    for (const std::string& symbol : RankedStocks()) {
        const Listing stock = *m_listings.Find(symbol, now);
        const int64_t close = TradingDay(stock, TradingDayBefore(day)).ClosingPrice();
        m_sessions.push_back({stock, {}, PreviousClose(stock, day, close), Company(stock, day).averageVolume});
    }
    m_day = day;
    m_time = 0;
}

void HotLists::Advance(int64_t now) {
    const int day = History(*m_listings.Find(RankedStocks().front(), now), now).ShownDay();
    if (day != m_day) Begin(day, now);
    if (now <= m_time) return;
    for (StockSession& session : m_sessions)
        TradingDay(session.stock, day).Trades(m_time + 1, now + 1, false, [&](const Trade& trade) {
            session.bar.Add(trade.price, trade.size);
        });
    m_time = now;
}

std::vector<HotLists::Item> HotLists::Rank(const HotListDataset& dataset, const HotList& list, size_t count, int64_t now) {
    const std::lock_guard lock(m_lock);
    Advance(now);
    // A gainer has gained and a loser has lost, even when that leaves the list short.
    const double sign = list.first == HotList::Highest ? 1 : -1;
    std::vector<Item> items;
    for (const StockSession& session : m_sessions)
        if (session.bar.trades && dataset.holds(session.stock.symbol) && sign * list.value(session) > 0)
            items.push_back({session.stock.symbol, list.value(session)});
    std::ranges::stable_sort(items, std::greater(), [&](const Item& item) { return sign * item.value; });
    items.resize(std::min(count, items.size()));
    return items;
}
