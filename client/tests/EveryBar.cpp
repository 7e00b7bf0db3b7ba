// Record sets against plain sums of the sample market's trades: on every kind of market, interval and day, with the settings of the
// charting program.
#include "ECommon/EPrice.h"
#include "client/refdata/MarketTime.h"
#include "market/rules/History.h"
#include "market/rules/Listings.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "tests/support/ClientHost.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/SampleRoad.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr uint64_t kSeed = 1;
constexpr int kPage = 2000;
constexpr DWORD kPatience = 40000;

int64_t At(int date, int hour, int minute, int second = 0) { // in New York
    return Exchanges()[0].TimeAt(DayOfNumber(date), (hour * 60 + minute) * 60 + second);
}

enum class Event { None, PagingBack, Outage, Correction, BarsRunOn };

struct Moment {
    const char* name;
    int64_t time;
    int seconds; // for which the series run live
    std::vector<std::string> requests;
    Event event = Event::None;
};
void PrintTo(const Moment& moment, std::ostream* out) { *out << moment.name; }

// clang-format off
const Moment kMoments[] = {
    {"BeforeTheOpen",        At(20120711, 8, 40),      20, {"XYZ,240", "XYZ,7:255", "XYZ,D:255", "ES U2,D", "ES U2,W", "$INDU,45", "ABC-LSE,60", "XYZ,T:255"}},
    {"TheFirstMinute",       At(20120711, 9, 29, 45),  35, {"XYZ,1", "XYZ,120", "XYZ,60:255", "XYZ,W", "SPL,D", "SPL=N,W", "ES U2,D", "ES U2,M", "$INDU,D", "BND U2,7", "XYZ,T"}},
    {"MondayMorning",        At(20120716, 9, 31),      10, {"XYZ,T"}},
    {"TicksAtTheOpen",       At(20120604, 9, 31),      10, {"XYZ,T", "SPL,T", "CXA,T", "$INDU,T"}},
    {"MidDay",               At(20120711, 11, 59, 45), 25, {"XYZ,240", "XYZ,45", "SPL,M", "SPL,Q", "SPL,W", "XYZ,Y", "SPL,Y", "SPL,240", "ES U2:Z2,60", "XYZ AUG55C,7", "XYZ AUG55C,D",
                                                            "EUR A0-FX,60", "EUR A0-FX,D", "BND U2,D", "BND U2,T", "SAMPX,W", "XYZ,T", "XYZ - ABC-LSE,30", "XYZ - ABC-LSE,60"}},
    {"AcrossTheClose",       At(20120711, 15, 59, 45), 40, {"XYZ,60", "XYZ,7", "XYZ,240", "XYZ,45:255", "XYZ,D", "ES U2,120", "ES U2,D", "ES U2,Q", "$INDU,1", "ABC-LSE,45", "ABC-TSE,240"}},
    {"RunOnAcrossTheClose",  At(20120711, 15, 59, 45), 40, {"XYZ,60", "XYZ,7", "ES U2,120"}, Event::BarsRunOn},
    {"AfterHours",           At(20120711, 17, 59, 45), 30, {"XYZ,1:255", "XYZ,W", "NGT U2,60", "NGT U2,D", "NGT U2,W", "EUR A0-FX,240", "EUR A0-FX,W"}},
    {"MidnightInChicago",    At(20120712, 0, 59, 45),  30, {"NGT U2,7", "NGT U2,D", "NGT U2,M", "ABC-TSE,45", "ABC-TSE,D"}},
    {"FridayEvening",        At(20120713, 17, 30),     20, {"XYZ,1:255", "XYZ,120:255", "XYZ,D:255", "EUR A0-FX,7", "NGT U2,240", "XYZ AUG55C,D", "XYZ AUG55C,W"}},
    {"SundaysCurrencyOpen",  At(20120715, 17, 59, 45), 35, {"EUR A0-FX,1", "EUR A0-FX,120", "EUR A0-FX,D", "EUR A0-FX,W", "EUR A0-FX,T", "NGT U2,45", "NGT U2,W"}},
    {"TheDayAfterAHoliday",  At(20121225, 20, 0),      20, {"EUR A0-FX,60", "EUR A0-FX,D", "ABC-TSE,7", "ABC-TSE,D", "ABC-TSE,W", "NGT H3,120", "XYZ,60:255"}},
    {"AmericasSummerBegins", At(20120313, 10, 0),      20, {"XYZ,120", "ABC-LSE,60", "ABC-LSE,D", "ABC-TSE,60", "EUR A0-FX,240", "NGT M2,240", "XYZ - ABC-LSE,30"}},
    {"EuropesSummerBegins",  At(20120327, 10, 0),      20, {"ABC-LSE,120", "ABC-LSE,45:255", "ABC-TSE,240"}},
    {"BothSummersHaveEnded", At(20121106, 10, 0),      20, {"XYZ,240", "ABC-LSE,240", "ABC-TSE,120:255", "EUR A0-FX,120", "NGT Z2,120"}},
    {"TenPagesBack",         At(20120402, 11, 0),      10, {"ABC,1", "ABC-LSE,7", "EUR A0-FX,1"}, Event::PagingBack},
    {"TenPagesOfTicksBack",  At(20120402, 11, 0),      10, {"XYZ,T", "ES M2,T", "ABC-TSE,T"}, Event::PagingBack},
    {"AfterAnOutage",        At(20120711, 11, 0),      20, {"XYZ,1", "XYZ,45", "XYZ,D", "SPL,M", "ES U2,W", "EUR A0-FX,7", "ABC-LSE,7", "ABC-LSE,D", "XYZ,T"}, Event::Outage},
    {"ACorrectedTrade",      At(20120711, 11, 0),      0,  {"CXA,1", "CXA,7", "CXA,D", "CXA,T"}, Event::Correction},
};
// clang-format on

struct Values {
    double open = 0, high = 0, low = 0, close = 0, volume = 0, interest = 0;

    void Add(const Bar& bar, double unit, double split) {
        const auto price = [&](int64_t units) { return double(units) * unit / split; };
        if (!begun) open = price(bar.open), high = price(bar.high), low = price(bar.low);
        begun = true;
        high = std::max(high, price(bar.high));
        low = std::min(low, price(bar.low));
        close = price(bar.last);
        volume += double(bar.volume) * split;
        interest = bar.interest;
    }
    std::string Text() const { return Format("%.5f %.5f %.5f %.5f, %.0f, %.0f", open, high, low, close, volume, interest); }
    bool begun = false;
};
using Sums = std::map<int64_t, Values>; // by their start: a time in UTC, or for days and longer a day since 1970

// One request, and what the market says of it.
class Series {
public:
    Series(ClientHost& host, const std::string& request, bool runsOn) : m_request(request), m_runsOn(runsOn) {
        const size_t comma = request.find(','), minus = request.find(" - ");
        m_interval = request[comma + 1];
        m_minutes = atoi(request.c_str() + comma + 1);
        m_allSessions = request.ends_with(":255");
        m_listing = Listings(kSeed).Find(request.substr(0, std::min(comma, minus)), Now()).value();
        if (minus != request.npos) m_subtracted = Listings(kSeed).Find(request.substr(minus + 3, comma - minus - 3), Now()).value();
        m_set = host.CreateRecordSet((IsTicks() ? request + ",&FilterTrade=1" : request).c_str(), kPatience);
    }
    ~Series() { pArkwellClient->DeleteTRecordSet(m_set); }
    Series(const Series&) = delete;
    Series& operator=(const Series&) = delete;

    const std::string& Request() const { return m_request; }
    TRecordSet* Set() const { return m_set; }
    int Records() const {
        return m_interval == 'Q' || m_interval == 'Y' ? 5 : m_interval == 'M' ? 8 : m_minutes == 1 ? 700 : IsTicks() ? 300 : 40;
    }
    void PageBack() { m_set->Scroll(-kPage, true); }
    bool IsLoaded() const { return !m_set->IsRequestPending(); }
    std::string Fault(int64_t now) const { return IsTicks() ? FaultOfTicks(now) : FaultOfBars(now); } // "": there is none

private:
    bool IsTicks() const { return m_interval == 'T'; }
    static double Split(const Listing& listing, int day) { return day < listing.price.splitDay ? 2 : 1; }

    int PeriodOf(int day) const {
        const Date date = DateOfDay(day);
        switch (m_interval) {
        case 'W': return day - WeekdayOf(day);
        case 'M': return DayOfDate(date.year, date.month, 1);
        case 'Q': return DayOfDate(date.year, (date.month - 1) / 3 * 3 + 1, 1);
        case 'Y': return DayOfDate(date.year, 1, 1);
        default: return day;
        }
    }

    // The rule: from the session's open in whole intervals. The main session's last bar ends at its close, unless bars are to run on.
    std::optional<int64_t> BarOf(const TradingDay& day, int64_t time) const {
        const int64_t length = m_minutes * 60, close = day.Close();
        int64_t open = day.Open();
        if (m_allSessions) open = time < open ? day.First() : time < close ? open : close;
        const int64_t start = open + (time - open) / length * length;
        if (m_allSessions) return start;
        return time >= open && (m_runsOn ? start : time) < close ? std::optional(start) : std::nullopt;
    }

    Sums Sum(const Listing& listing, int64_t from, int64_t now) const {
        Sums sums;
        const History history(listing, now);
        const int today = listing.exchange->DayAt(now);
        for (int d = m_minutes ? listing.exchange->DayAt(from) : int(from); d <= today; ++d) {
            if (!m_minutes) {
                if (const Bar bar = history.DayBar(d); bar.trades) sums[PeriodOf(d)].Add(bar, listing.Unit(), Split(listing, d));
                continue;
            }
            const TradingDay day(listing, d);
            if (!day.IsOpen()) continue;
            HistoryOptions options = HistoryOptions::Parse("FORMT=T");
            options.limit = kMinutesPerDay;
            const std::vector<Bar> minutes = history.Bars(1, day.First(), day.Last() - 1, options).rows;
            for (auto bar = minutes.rbegin(); bar != minutes.rend(); ++bar)
                if (const auto start = BarOf(day, bar->start); start && *start >= from)
                    sums[*start].Add(*bar, listing.Unit(), Split(listing, d));
        }
        return sums;
    }

    // Of a formula only the closes are plain differences.
    Sums Expected(int64_t from, int64_t now) const {
        Sums sums = Sum(m_listing, from, now);
        if (!m_subtracted) return sums;
        Sums differences;
        for (const auto& [start, other] : Sum(*m_subtracted, from, now))
            if (sums.contains(start)) differences[start].close = sums[start].close - other.close;
        return differences;
    }

    int64_t StartOf(int32_t record) const {
        uint32_t time = 0;
        m_set->GetETime(record, m_minutes ? TRecordSet::OpenTime : TRecordSet::CloseTime, &time);
        if (m_minutes) return MarketToUtc(time);
        return PeriodOf(int(MarketDateToUtc(time) / kSecondsPerDay));
    }

    std::optional<Values> Read(int32_t record) const {
        Values values;
        const auto read = [&](const char* field, double& value) { return m_set->GetRecDouble(record, m_set->GetFieldIx(field), &value); };
        if (!read("Close", values.close)) return {};
        if (m_subtracted) return values;
        read("Open", values.open), read("High", values.high), read("Low", values.low), read("OpenInt", values.interest);
        read("Volume", values.volume);
        return values;
    }

    std::string FaultOfBars(int64_t now) const {
        int32_t first = 1 - Records(), last = 0;
        m_set->GetRecRange(&first, &last);
        last = std::max(last, m_set->GetIndex(UtcToMarket(now).GetValue(), nullptr));
        Sums expected = Expected(StartOf(first), now);
        if (expected.empty() && !m_subtracted) return "the market has no such bars";
        for (int32_t record = last; record >= first; --record) {
            std::optional<Values> ours = Read(record);
            auto theirs = expected.extract(StartOf(record));
            if (ours && theirs && m_listing.ValueStep()) ours->volume = 0; // values without sizes are counted while they come live
            const std::string has = ours ? ours->Text() : "nothing", wanted = theirs ? theirs.mapped().Text() : "nothing";
            if (has != wanted) return Format("record %d at %d has %s, the market %s", record, StartOf(record), has, wanted);
        }
        return expected.empty() ? "" : Format("no record for the bar at %d", expected.begin()->first);
    }

    std::string FaultOfTicks(int64_t now) const {
        int32_t first = 0, last = 0;
        if (!m_set->GetRecRange(&first, &last)) return "no ticks";
        for (ETrade newer; m_set->GetRecTrade(last + 1, &newer);) ++last; // the window may have been moved
        const std::string fault = FaultOfTicks(now, last, Records());
        return fault.empty() && last - first >= Records() ? FaultOfTicks(now, last, last - first + 1) : fault;
    }
    std::string FaultOfTicks(int64_t now, int32_t record, int count) const {
        const HistoryOptions options{.formT = m_allSessions, .quotes = false, .count = count, .limit = count};
        for (const Tick& tick : History(m_listing, now).Ticks(0, now, options).rows) {
            ETrade ours;
            if (!m_set->GetRecTrade(record, &ours)) return Format("no tick %d", record);
            const auto text = [](int64_t time, double price, int64_t size) { return Format("%.5f x %d at %d", price, size, time); };
            const std::string has =
                text(MarketToUtc(ours.GetETime()) + ours.ySeconds % 2, PriceToDouble(ours.lPrice, ours.yPriceType), ours.dwSize);
            const std::string wanted = text(tick.trade.time, double(tick.trade.price) * m_listing.Unit(), tick.trade.size);
            if (has != wanted) return Format("tick %d is %s, the market's %s", record, has, wanted);
            --record;
        }
        return "";
    }

    const std::string m_request;
    const bool m_runsOn;
    char m_interval;
    int m_minutes; // 0: no bars of minutes
    bool m_allSessions;
    Listing m_listing;
    std::optional<Listing> m_subtracted;
    TRecordSet* m_set;
};

// The first trade after a time whose correction changes the close of its minute.
int64_t CorrectedTradeAfter(int64_t time) {
    const Listing listing = Listings(kSeed).Find("CXA", time).value();
    for (int d = listing.exchange->DayAt(time);; ++d) {
        TradingDay day(listing, d);
        std::vector<Trade> trades;
        day.Trades(time, day.Close() - kSecondsPerHour, false, [&](const Trade& trade) { trades.push_back(trade); });
        for (size_t i = 0; i + 1 < trades.size(); ++i)
            if (trades[i].corrected && trades[i].time / 60 != trades[i + 1].time / 60) return trades[i].time;
    }
}

struct EveryBar : testing::TestWithParam<Moment> {};

TEST_P(EveryBar, IsTheSumOfTheMarketsTrades) {
    if (RunsInOwnProcess()) return;
    Moment moment = GetParam();
    int speed = 20;
    if (moment.event == Event::Correction) { // it comes a minute after the trade, and is heeded up to three minutes later
        moment.time = CorrectedTradeAfter(moment.time) + 10;
        moment.seconds = 55;
        speed = 30;
    }
    SampleRoad road(moment.time, speed);
    ASSERT_EQ(CopyFile(ProgramFolder() + "sample/CorpActs.inf", ProgramFolder() + "CorpActs.inf"), kFileOk); // the splits, as at setup
    ClientHost host(SampleRoad::kQuoteServer);
    if (moment.event == Event::BarsRunOn) host.globals.m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly = 0;
    ASSERT_TRUE(host.Connect());

    std::deque<Series> all;
    for (const std::string& request : moment.requests) {
        Series& series = all.emplace_back(host, request, moment.event == Event::BarsRunOn);
        ASSERT_TRUE(series.Set()) << request;
        series.Set()->Init(moment.event == Event::PagingBack ? kPage : series.Records(), 0);
    }
    const auto load = [&] {
        for (const Series& series : all) EXPECT_TRUE(PumpFor(kPatience, [&] { return series.IsLoaded(); })) << series.Request();
    };
    load();
    for (int page = 0; moment.event == Event::PagingBack && page < 10; ++page) {
        for (Series& series : all) series.PageBack();
        load();
    }
    if (moment.event == Event::Outage) {
        road.market.Kill();
        const int64_t end = Now() + 70; // more than a bar
        ASSERT_TRUE(PumpFor(kPatience, [&] { return Now() >= end; }));
        road.market.Start();
    }
    const int64_t end = std::max(moment.time + moment.seconds, Now() + moment.seconds / 2);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return Now() >= end; }));

    // The market stands still until the trades on their way have arrived, but not while series are compared: on a busy machine that takes
    // so long that its clients would give it up.
    std::vector<const Series*> open;
    for (const Series& series : all) open.push_back(&series);
    const auto pump = [](DWORD ms) { PumpFor(ms, [] { return false; }); };
    std::string fault;
    for (DWORD patience = 500; !open.empty() && patience <= kPatience / 4; patience *= 2) {
        const int64_t now = Now();
        road.market.Freeze();
        pump(patience);
        road.market.Thaw();
        std::erase_if(open, [&](const Series* series) {
            for (int lag = 0; lag <= speed; ++lag) // what it had sent is up to a second old in real time
                if (series->Fault(now - lag).empty()) return true;
            return false;
        });
        if (open.empty()) break;
        fault = open.front()->Request() + ": " + open.front()->Fault(now);
        pump(patience); // some may wait for an answer
    }
    EXPECT_TRUE(open.empty()) << fault;
}

INSTANTIATE_TEST_SUITE_P(, EveryBar, testing::ValuesIn(kMoments), [](const auto& test) { return test.param.name; });

} // namespace
