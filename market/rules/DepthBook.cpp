#include "market/rules/DepthBook.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::string_view kBooksOfLevels[] = {"nyse", "cbot", "cme", "tsx"}; // one row a price
constexpr uint64_t kAbsentOneIn = 8, kLaggingOneIn = 16;                      // of a maker's turns
enum Stream { kBookStream = 50, kPhaseStream, kTurnStream };

std::string MakerName(int maker) {
    constexpr const char* kStems[] = {"HRP", "CST", "LND", "NGT", "OKA", "SLV", "TMR", "VST", "WXC", "ARD", "BRK", "CLN", "DRW",
                                      "ELM", "FNC", "GLD", "HZL", "IVR", "JNP", "KST", "MRL", "PNT", "QRT", "RDG", "UMB"};
    constexpr std::string_view kEndings = "LMQC";
    const size_t stem = size_t(maker) % std::size(kStems), round = size_t(maker) / std::size(kStems);
    return std::string(kStems[stem]) + kEndings[(stem + round) % kEndings.size()];
}

} // namespace

DepthBook::Shape DepthBook::ShapeOf(const Listing& listing, std::string_view book) {
    if (std::ranges::count(kBooksOfLevels, book)) return {.levels = 10, .makersPerLevel = 1, .turnSeconds = 10};
    if (listing.IsBusy()) return {.levels = 25, .makersPerLevel = 4, .turnSeconds = 5};
    return {.levels = 8, .makersPerLevel = 3, .turnSeconds = 30};
}

DepthBook::DepthBook(const Listing& listing, std::string_view book)
    : m_listing(listing), m_book(book), m_draws(HashText(book) ^ listing.trades(kBookStream, 0)), m_shape(ShapeOf(listing, book)),
      m_rows(size_t(2 * Makers())) {}

// The quote that stands in each second of one turn, the last being now, with that second as its time. After the day's last quote the book
// stands still. Empty for what has no quotes, or no longer trades.
std::vector<Quote> DepthBook::RecentQuotes(int64_t now) const {
    if (m_listing.HasEnded(now)) return {};
    int date = m_listing.exchange->DayAt(now);
    if (TradingDay today(m_listing, date); !today.QuoteAt(now)) date = TradingDayBefore(date);
    TradingDay day(m_listing, date);
    const int64_t end = std::min(now + 1, day.Last());
    std::vector<Quote> recent;
    for (int64_t second = end - m_shape.turnSeconds; second < end; ++second) {
        if (std::optional<Quote> quote = day.QuoteAt(second)) {
            quote->time = second;
            recent.push_back(*quote);
        }
    }
    return recent;
}

DepthRow DepthBook::RowOf(int index, std::span<const Quote> recent) const {
    if (recent.empty()) return {};
    const bool bid = index < Makers();
    const int maker = index % Makers(), rung = maker / m_shape.makersPerLevel;
    const bool leads = maker % m_shape.makersPerLevel == 0; // one maker of each price is always there, and never lags
    const int64_t now = recent.back().time;
    const int64_t turnAge = FloorMod(now - int64_t(m_draws(kPhaseStream, uint64_t(index)) >> 32), m_shape.turnSeconds);
    const uint64_t r = m_draws(kTurnStream, uint64_t(now - turnAge) * m_rows.size() + uint64_t(index));
    if (!leads && !m_listing.IsBusy() && r % kAbsentOneIn == 0) return {};

    std::span<const Quote> followed = recent.last(std::min(size_t(turnAge + 1), recent.size()));
    if (!leads && m_listing.IsBusy() && r % kLaggingOneIn == 0) followed = followed.first(1);

    DepthRow row{.present = true, .side = bid ? 'B' : 'A', .name = MakerName(maker), .orders = int(1 + r / 4096 % 9)};
    for (const Quote& quote : followed) {
        const int64_t behind = FloorMod(bid ? quote.bid - rung : rung - quote.ask, m_shape.levels);
        const int64_t price = bid ? quote.bid - behind : quote.ask + behind;
        const int32_t ownSize = int32_t(100 * (1 + r / 16 % 30)), size = !leads || behind ? ownSize : bid ? quote.bidSize : quote.askSize;
        if (price != row.price || size != row.size) row.time = quote.time;
        row.price = price;
        row.size = size;
        row.level = 1 + (m_shape.makersPerLevel == 1 ? int(behind) : maker);
    }
    return row.price > 0 || m_listing.kind == Kind::Spread ? row : DepthRow{};
}

// Deletions come first: many books know a row by its price or its level, which another row may take over in the same second.
std::vector<DepthChange> DepthBook::Advance(int64_t now) {
    const std::vector<Quote> recent = RecentQuotes(now);
    std::vector<DepthChange> changes;
    for (size_t i = 0; i < m_rows.size(); ++i) {
        const DepthRow after = RowOf(int(i), recent), before = std::exchange(m_rows[i], after);
        if (before == after) continue;
        const bool stays = before.present && after.present && before.price == after.price && before.level == after.level;
        if (before.present && !stays) changes.push_back({'D', before});
        if (after.present) changes.push_back({stays ? 'U' : 'A', after});
    }
    std::ranges::stable_partition(changes, [](const DepthChange& change) { return change.action == 'D'; });
    return changes;
}

std::vector<DepthChange> DepthBook::Follow(const Listing& next, int64_t now) {
    std::vector<DepthChange> changes;
    for (const DepthRow& row : m_rows)
        if (row.present) changes.push_back({'D', row});
    *this = DepthBook(next, std::string(m_book));
    std::ranges::copy(Advance(now), std::back_inserter(changes));
    return changes;
}
