#include "market/rules/History.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Threads.h"

#include <algorithm>
#include <atomic>
#include <charconv>

namespace {

constexpr int64_t kPiece = 1800; // seconds of quotes worked out at once

// A part ends at a time, and carries on how many rows are still wanted (0: all).
uint64_t MakeKey(int64_t end, size_t left) { return uint64_t(left) << 32 | uint32_t(end); }

int64_t Number(std::string_view text) {
    int64_t value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return std::max<int64_t>(value, 0);
}

// How far a request still reaches, from its options and the key of the part before.
struct Reach {
    int64_t end;
    size_t wanted;
    Reach(int64_t asked, int64_t now, const HistoryOptions& options) : end(std::min(asked, now)), wanted(size_t(options.count)) {
        if (!options.key) return;
        end = std::min(end, int64_t(uint32_t(options.key)));
        wanted = size_t(options.key >> 32);
    }
};

} // namespace

void Bar::Add(const Bar& later) {
    if (!later.trades) return;
    if (!trades) open = later.open, high = later.high, low = later.low;
    high = std::max(high, later.high);
    low = std::min(low, later.low);
    last = later.last;
    volume += later.volume;
    trades += later.trades;
    interest = later.interest;
}

HistoryOptions HistoryOptions::Parse(std::string_view words) {
    HistoryOptions options;
    while (!words.empty()) {
        const std::string_view word = words.substr(0, words.find(' '));
        words.remove_prefix(std::min(words.size(), word.size() + 1));
        const size_t equals = word.find('=');
        if (equals == std::string_view::npos) continue;
        const std::string_view name = word.substr(0, equals), value = word.substr(equals + 1);
        if (name == "FORMT")
            options.formT = value == "T";
        else if (name == "TRADESONLY")
            options.quotes = value != "T";
        else if (name == "QUOTESONLY")
            options.trades = value != "T";
        else if (name == "NTICS" || name == "NBARS")
            options.count = int(std::min<int64_t>(Number(value), 10000000));
        else if (name == "OPENTIME")
            options.openTime = Number(value);
        else if (name == "MAX")
            options.limit = int(std::clamp<int64_t>(Number(value), 1, 1000));
        else if (name == "KEY")
            std::from_chars(value.data(), value.data() + value.size(), options.key);
    }
    return options;
}

template <class Take> void History::Trades(TradingDay& day, int64_t from, int64_t to, bool formT, Take&& take) const {
    const int64_t settled = m_now - 60;
    day.Trades(from, std::min(to, m_now + 1), formT, [&](Trade trade) {
        trade.corrected = trade.corrected && trade.time <= settled;
        trade.price -= trade.corrected;
        take(trade);
    });
}

Part<Tick> History::Ticks(int64_t start, int64_t end, const HistoryOptions& options) const {
    Part<Tick> part;
    Reach reach(end, m_now, options);
    const size_t limit = size_t(options.limit);
    const size_t enough = reach.wanted ? std::min(reach.wanted, limit + 1) : limit + 1;

    const int first = std::max(FirstDay(), m_listing.exchange->DayAt(std::max<int64_t>(start, 0)));
    std::vector<Trade> trades;
    trades.reserve(6000);
    for (int d = std::min(LastDay(), m_listing.exchange->DayAt(reach.end)); d >= first && part.rows.size() < enough; --d) {
        TradingDay day(m_listing, d);
        if (!day.IsOpen()) continue;
        trades.clear();
        int64_t volume = 0; // up to the trade that comes next, which is numbered trades.size()
        if (options.trades)
            Trades(day, day.First(), reach.end + 1, true, [&](const Trade& trade) {
                if (!trade.formT) volume += trade.size;
                trades.push_back(trade);
            });
        // In one second the quote comes before the trade.
        const auto takeTrades = [&](int64_t from) {
            for (; !trades.empty() && trades.back().time >= std::max(from, start); trades.pop_back()) {
                const Trade& trade = trades.back();
                if (!trade.formT || options.formT)
                    part.rows.push_back({.isTrade = true, .trade = trade, .volume = volume, .number = int(trades.size())});
                if (!trade.formT) volume -= trade.size;
            }
        };
        if (options.quotes) {
            std::vector<Quote> quotes;
            const int64_t from = std::max(start, day.First());
            for (int64_t to = std::min(reach.end + 1, day.Last()); to > from && part.rows.size() < enough; to -= kPiece) {
                quotes.clear();
                day.Quotes(std::max(from, to - kPiece), to, [&](const Quote& quote) { quotes.push_back(quote); });
                for (auto quote = quotes.rbegin(); quote != quotes.rend(); ++quote) {
                    takeTrades(quote->time);
                    part.rows.push_back({.quote = *quote});
                }
                takeTrades(to - kPiece);
            }
        } else {
            takeTrades(start);
        }
    }

    if (reach.wanted && part.rows.size() > reach.wanted) part.rows.resize(reach.wanted);
    if (part.rows.size() > limit) {
        // Cut between two seconds; a single second is never longer than a trade and a quote.
        size_t keep = limit;
        while (keep && part.rows[keep - 1].Time() == part.rows[keep].Time()) --keep;
        if (!keep) keep = std::min<size_t>(2, part.rows.size());
        const size_t left = reach.wanted ? reach.wanted - keep : 0;
        if (left || !reach.wanted) part.key = MakeKey(part.rows[keep - 1].Time() - 1, left);
        part.rows.resize(keep);
    }
    return part;
}

Part<Bar> History::Bars(int minutes, int64_t start, int64_t end, const HistoryOptions& options) const {
    Part<Bar> part;
    Reach reach(end, m_now, options);
    const size_t limit = size_t(options.limit);
    // One bar more than asked: only an older one shows that a bar is whole, since those of a day and night market may span two days.
    const size_t enough = 1 + (reach.wanted ? std::min(reach.wanted, limit) : limit);
    const int64_t length = int64_t(std::clamp(minutes, 1, kMinutesPerDay)) * 60;

    const int first = std::max(FirstDay(), m_listing.exchange->DayAt(std::max<int64_t>(start, 0)));
    std::vector<Bar> bars;
    for (int d = std::min(LastDay(), m_listing.exchange->DayAt(reach.end) + 1); d >= first && part.rows.size() < enough; --d) {
        TradingDay day(m_listing, d);
        if (!day.IsOpen()) continue;
        bars.clear();
        int64_t next = INT64_MIN; // where the present bar ends
        Trades(day, day.First(), day.Last(), options.formT, [&](const Trade& trade) {
            if (trade.time >= next) {
                int64_t origin = day.Open();
                if (options.openTime) {
                    origin = FloorDiv(trade.time, kSecondsPerDay) * kSecondsPerDay + options.openTime % kSecondsPerDay;
                    if (trade.time < origin) origin -= kSecondsPerDay;
                }
                const int64_t begin = origin + FloorDiv(trade.time - origin, length) * length;
                next = begin + length;
                if (options.openTime) next = std::min(next, origin + kSecondsPerDay); // the next day is counted anew
                bars.push_back({.start = begin});
            }
            bars.back().Add(trade.price, trade.size);
        });
        for (auto bar = bars.rbegin(); bar != bars.rend(); ++bar) {
            if (bar->start > reach.end || bar->start < start) continue;
            if (!part.rows.empty() && part.rows.back().start == bar->start) {
                bar->Add(part.rows.back());
                part.rows.back() = *bar;
            } else {
                part.rows.push_back(*bar);
            }
        }
    }

    if (reach.wanted && part.rows.size() > reach.wanted) part.rows.resize(reach.wanted);
    if (part.rows.size() > limit) {
        part.rows.resize(limit);
        part.key = MakeKey(part.rows.back().start - 1, reach.wanted ? reach.wanted - limit : 0);
    }
    return part;
}

Bar History::DayBar(int day) const {
    Bar bar{.start = NumberOfDay(day), .interest = OpenInterest(m_listing, day)};
    if (day < FirstDay() || day > LastDay()) return bar;
    TradingDay trading(m_listing, day);
    Trades(trading, trading.Open(), trading.Close(), false, [&](const Trade& trade) { bar.Add(trade.price, trade.size); });
    return bar;
}

std::optional<Trade> History::LastTrade(int day) const {
    if (day < FirstDay() || day > LastDay()) return {};
    TradingDay trading(m_listing, day);
    std::optional<Trade> last;
    for (const int64_t from : {trading.Close() - 1, trading.Open()}) // not everything has a closing trade
        if (!last) Trades(trading, from, trading.Close(), false, [&](const Trade& trade) { last = trade; });
    return last;
}

int History::ShownDay() const {
    const int day = LastDay();
    return IsTradingDay(day) && m_now >= m_listing.exchange->TimeAt(day, m_listing.exchange->open) ? day : TradingDayBefore(day);
}

static int BeginOf(Period period, int day) {
    if (period == Period::Week) return day - WeekdayOf(day);
    if (period == Period::Month) return day - DateOfDay(day).day + 1;
    return day;
}

int History::FirstOf(Period period, int count, int to) const {
    const int today = LastDay();
    if (to >= today && !LastTrade(today)) to = TradingDayBefore(today); // it has no bar yet
    int day = BeginOf(period, std::min(to, today));
    for (; day > FirstDay(); day = BeginOf(period, day - 1))
        if ((period != Period::Day || IsTradingDay(day)) && --count <= 0) break;
    return std::max(day, FirstDay());
}

Part<Bar> History::Days(Period period, int from, int to, const HistoryOptions& options) const {
    Part<Bar> part;
    to = std::min(to, LastDay());
    std::vector<int> days;
    int begins = 0, begin = 0;
    for (int day = std::max({from, FirstDay(), int(options.key)}); day <= to; ++day) {
        if (!IsTradingDay(day)) continue;
        if (BeginOf(period, day) != begin && begins++ == options.limit) {
            part.key = uint64_t(day);
            break;
        }
        begin = BeginOf(period, day);
        days.push_back(day);
    }

    // A chart of months sums thousands of days, so they are worked out side by side.
    std::vector<Bar> bars(days.size());
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i; (i = next++) < days.size();) bars[i] = DayBar(days[i]);
        return 0;
    };
    {
        CThread helpers[3];
        if (days.size() > 50)
            for (CThread& helper : helpers) helper.Start(work);
        work();
    }

    for (size_t i = 0; i < bars.size(); ++i) {
        if (!bars[i].trades) continue;
        bars[i].start = NumberOfDay(BeginOf(period, days[i]));
        if (!part.rows.empty() && part.rows.back().start == bars[i].start)
            part.rows.back().Add(bars[i]);
        else
            part.rows.push_back(bars[i]);
    }
    return part;
}
