// The pages that any symbol has.
#include "market/pages/SymbolPages.h"

#include "market/rules/History.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint64_t kBoardDraws = 90;

constexpr const char* kPosters[] = {"tapereader", "longview", "gap_filler", "dividend_dan", "quietbull", "shortfuse", "pivotpoint"};
constexpr const char* kPosts[] = {"Bought some more at %s. Holding for the quarter.",
                                  "Out at %s. I may be early, but a profit is a profit.",
                                  "Does anybody know who keeps selling around %s?",
                                  "If %s holds until the close I am in.",
                                  "Moved my stop to just below %s.",
                                  "%s looks cheap beside the rest of its group.",
                                  "Thin volume at %s. I'd wait for the next report."};

} // namespace

std::string Subject::Price(int64_t units) const {
    const int decimals = std::clamp(int(std::ceil(-std::log10(listing.Unit()) - 1e-9)), 2, 6);
    return Format(Format("%%.%df", listing.in32nds ? 5 : decimals).c_str(), double(units) * listing.Unit());
}

void WriteHeadlineTable(Page& page, const Headlines& news, const HeadlineFilter& filter, int64_t now, size_t most) {
    std::vector<Row> rows;
    for (const Headline& headline : news.Find(filter, 0, now, most))
        rows.push_back({TimeText(headline.time), {headline.text, "/story/" + headline.Key()}, headline.service});
    page.Table("qlq", {"New York", "Headline", "Source"}, rows, "There are none from the last 60 days.");
}

void WriteQuote(Page& page, const Subject& any) {
    constexpr int kSessions = 5, kHeadlines = 5;
    const History history(any.listing, any.now);
    const Bar today = history.DayBar(any.day);
    const int64_t previous = PreviousClose(any.listing, any.day, history.DayBar(TradingDayBefore(any.day)).last);
    if (today.trades) {
        const double change = double(today.last - previous);
        page.Facts({{"Last", any.Price(today.last)},
                    {"Change", Cell::Signed(change * any.listing.Unit(), any.listing.Unit() < 0.01 ? "%.4f" : "%.2f")},
                    {"Change in percent", previous > 0 ? Cell::Signed(100 * change / double(previous), "%.2f%%") : ""},
                    {"Previous close", any.Price(previous)},
                    {"Open", any.Price(today.open)},
                    {"High", any.Price(today.high)},
                    {"Low", any.Price(today.low)},
                    {"Volume", CountText(today.volume)}});
    }
    page.Paragraph(Format("As of %s in New York.", TimeText(any.now))); // the page stands still
    std::vector<Row> rows;
    for (const Bar& bar : history.Days(Period::Day, history.FirstOf(Period::Day, kSessions, any.day), any.day, {}).rows)
        rows.insert(rows.begin(), {DayText(DayOfNumber(int(bar.start))), any.Price(bar.open), any.Price(bar.high), any.Price(bar.low),
                                   any.Price(bar.last), CountText(bar.volume)});
    page.Heading("Recent sessions");
    page.Table("qrrrrr", {"Day", "Open", "High", "Low", "Close", "Volume"}, rows, "It has not been traded lately.");
    page.Heading("Headlines");
    WriteHeadlineTable(page, any.news, {.symbols = {any.listing.root}}, any.now, kHeadlines);
}

void WriteHeadlines(Page& page, const Subject& any) {
    WriteHeadlineTable(page, any.news, {.symbols = {any.listing.root}}, any.now);
    page.RenewItself();
}

// In each half hour of a session somebody may write.
void WriteMessageBoard(Page& page, const Subject& any) {
    constexpr int kTurnSeconds = 30 * 60, kSessions = 3;
    std::vector<Row> rows;
    for (int i = 0, day = any.day; i < kSessions; ++i, day = TradingDayBefore(day)) {
        TradingDay session(any.listing, day);
        for (int64_t turn = session.Close() - kTurnSeconds; session.IsOpen() && turn >= session.Open(); turn -= kTurnSeconds) {
            const uint64_t r = any.listing.trades(kBoardDraws, uint64_t(turn));
            const int64_t time = turn + int64_t(r / 2 % kTurnSeconds);
            if (r % 2 || time > any.now) continue;
            rows.push_back({TimeText(time), kPosters[(r >> 20) % std::size(kPosters)],
                            Format(kPosts[(r >> 40) % std::size(kPosts)], any.Price(session.PriceAt(time)))});
        }
    }
    page.Table("qll", {"New York", "From", "Message"}, rows, "Nobody has written lately.");
}
