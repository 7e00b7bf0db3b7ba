// Bars of a running market, followed by a host with nothing but the exported headers, against the market's own sums.
#include "market/rules/History.h"
#include "market/rules/Listings.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IBarSet.h"
#include "quillmod/tests/MarketTime.h"
#include "tests/support/SampleRoad.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

namespace {

constexpr int64_t kMorning = 1456844400; // 1 March 2016, 10:00 in New York
constexpr int64_t kClocksApart = 30;     // another process may have begun its hurried second earlier

struct Row {
    int64_t start = 0, volume = 0;
    int64_t open = 0, high = 0, low = 0, last = 0;
    bool operator==(const Row&) const = default;
};
void PrintTo(const Row& row, std::ostream* out) {
    *out << row.start << ": " << row.open << " " << row.high << " " << row.low << " " << row.last << " volume " << row.volume;
}

struct Series {
    std::vector<Row> bars;
    std::vector<std::string> ticks;
};

class BarsHost {
public:
    void Follow(int between, const std::string& series, const char* quoteServer = SampleRoad::kQuoteServer) {
        m_series = Split(series, ' ');
        m_output = "\n";
        ASSERT_TRUE(m_host.Start({.commandLine = Format("bars %s %d %s", quoteServer, between, series), .output = true}));
    }
    // Until each series has told it, or the one that is named.
    void WaitFor(const char* event, const std::string& only = "") {
        constexpr uint64_t kPatience = 40000;
        const auto hasTold = [&](const std::string& name) {
            return (!only.empty() && name != only) || m_output.find("\n" + name + "\t" + event) != m_output.npos;
        };
        const uint64_t begun = TickCount64();
        while (!std::all_of(m_series.begin(), m_series.end(), hasTold)) {
            ASSERT_LT(TickCount64() - begun, kPatience) << event << "\n" << m_output.substr(0, 10000);
            ASSERT_FALSE(m_host.Wait(20)) << m_output;
            m_output += m_host.ReadAvailable();
        }
    }
    std::map<std::string, Series> Tell() {
        std::string answer, output;
        EXPECT_TRUE(AskProgram(m_host.Id(), "bars", "tell", answer));
        while (output.find("told\n") == output.npos && !m_host.Wait(5)) output += m_host.ReadAvailable(); // events may follow it
        std::map<std::string, Series> told;
        for (const std::string& line : Split(output, '\n', false)) {
            const std::vector<std::string> words = Split(line, '\t');
            if (words.size() < 2) continue;
            if (words[1] == "bar") told[words[0]].bars.push_back(Read(words[0], words));
            if (words[1] == "trade" || words[1] == "quote") told[words[0]].ticks.push_back(line.substr(words[0].size() + 1));
        }
        return told;
    }
    void End() {
        std::string answer;
        EXPECT_TRUE(AskProgram(m_host.Id(), "bars", "end", answer));
        while (!m_host.Wait(5)) m_host.ReadAvailable();
        EXPECT_EQ(m_host.ExitCode(), 0);
    }

protected:
    Row Read(const std::string& series, const std::vector<std::string>& words) {
        const double unit = Find(series).Unit();
        const auto price = [&](size_t i) { return std::llround(ParseDouble(words[i]) / unit); };
        return {ParseInt64(words[2]), ParseInt64(words[7]), price(3), price(4), price(5), price(6)};
    }
    Listing Find(const std::string& series) const {
        std::string symbol = series.substr(0, series.rfind(':'));
        std::ranges::replace(symbol, '_', ' ');
        return *m_listings.Find(symbol, kMorning);
    }

    const Listings m_listings{1};
    std::vector<std::string> m_series;
    CProcess m_host;
    std::string m_output;
};

class LiveBars : public testing::Test, protected BarsHost {
protected:
    // Where history and live trades meet, it takes a moment until all is as it should be.
    void ExpectMarketsOwn() {
        constexpr uint64_t kPatience = 20000;
        std::vector<std::string> wrong = m_series;
        for (const uint64_t begun = TickCount64(); !wrong.empty(); Sleep(200)) {
            const bool last = TickCount64() - begun > kPatience;
            auto told = Tell();
            const int64_t end = Now() + kClocksApart; // on a busy machine the comparisons take minutes of the hurried market
            std::erase_if(wrong, [&](const std::string& name) {
                const std::string fault = name.ends_with(":0") ? FaultOfTicks(name, told[name]) : FaultOfBars(name, told[name], end);
                if (last && !fault.empty()) ADD_FAILURE() << name << ": " << fault;
                return last || fault.empty();
            });
        }
    }

    // What the market itself sums up for the same bars.
    std::map<int64_t, Row> Expected(const std::string& series, int64_t from, int64_t until) const {
        const Listing listing = Find(series);
        const History history(listing, until);
        const int interval = ParseInt(series.substr(series.rfind(':') + 1));
        std::map<int64_t, Row> rows;
        const auto add = [&](int64_t start, const Bar& bar) {
            const int64_t volume = bar.volume ? bar.volume : bar.trades; // those of an index have no sizes
            rows[start] = {start, volume, bar.open, bar.high, bar.low, bar.last};
        };
        if (interval > 0) {
            HistoryOptions options = HistoryOptions::Parse("FORMT=T OPENTIME=86400");
            options.limit = 1000000;
            for (const Bar& bar : history.Bars(interval, from, until, options).rows) add(bar.start, bar);
        } else {
            HistoryOptions options;
            options.limit = 1000000;
            const auto period = interval == -1 ? Period::Day : interval == -2 ? Period::Week : Period::Month;
            for (const Bar& bar : history.Days(period, int(from / 86400), listing.exchange->DayAt(until), options).rows)
                add(int64_t(DayOfNumber(int(bar.start))) * 86400, bar);
        }
        return rows;
    }

    // Every bar counts, the one that still goes on included.
    std::string FaultOfBars(const std::string& name, const Series& told, int64_t end) const {
        if (told.bars.size() < 50) return Format("only %d bars", told.bars.size());
        const auto expected = Expected(name, told.bars.front().start, end);
        auto own = expected.begin();
        for (size_t i = 0; i + 1 < told.bars.size(); ++i, ++own) {
            if (own == expected.end()) return "too many";
            if (told.bars[i] != own->second)
                return "instead of " + testing::PrintToString(own->second) + ", " + testing::PrintToString(told.bars[i]);
        }
        const Row& newest = told.bars.back();
        for (int64_t time = end; time > end - 300; --time) {
            const auto then = Expected(name, newest.start, time);
            if (then.empty()) break;
            if (then.rbegin()->second == newest) return "";
        }
        return "it never was " + testing::PrintToString(newest) + ", now " + testing::PrintToString(expected.rbegin()->second);
    }

    std::string FaultOfTicks(const std::string& name, const Series& told) const {
        if (told.ticks.size() < 300) return Format("only %d ticks", told.ticks.size());
        const Listing listing = Find(name);
        const auto time = [](const std::string& tick) { return ParseInt64(std::string_view(tick).substr(6)); };
        HistoryOptions options;
        options.limit = 1000000;
        const int64_t first = time(told.ticks.front()) + 1, last = time(told.ticks.back()) - 1; // both seconds may be cut
        const auto rows = History(listing, last + 1).Ticks(first, last, options).rows;
        auto tick = std::ranges::find_if(told.ticks, [&](const std::string& each) { return time(each) >= first; });
        for (auto row = rows.rbegin(); row != rows.rend(); ++row, ++tick) {
            const auto price = [&](int64_t units) { return double(units) * listing.Unit(); };
            const std::string expected = row->isTrade
                                             ? Format("trade\t%d\t%.6f\t%d", row->Time(), price(row->trade.price), row->trade.size)
                                             : Format("quote\t%d\t%.6f\t%.6f", row->Time(), price(row->quote.bid), price(row->quote.ask));
            if (*tick != expected) return "instead of " + expected + " " + *tick;
        }
        return time(*tick) > last ? "" : "too many, like " + *tick;
    }
};

// Each starts in another second, so whatever second the history ends in, one of them meets it.
TEST_F(LiveBars, JoinHistoryWithoutAGapOrADouble) {
    const SampleRoad road(kMorning, 20);
    Follow(120, "XYZ:1 IBM:1 XYZ:5 SPL:2 MSFT:3 $INDU:1 XYZ:60 QQQQ:1 IBM:5 XYZ:2 XYZ:0 IBM:0 MSFT:0 QQQQ:0 "
                "XYZ:-1 XYZ:-2 XYZ:-3 $INDU:-1 $INDU:-2 SPL:-3");
    WaitFor("complete");
    LetPass(40);
    ExpectMarketsOwn();
    End();
}

enum class Outage { MarketOnTheDirectRoad, Market, DataManager };
void PrintTo(Outage outage, std::ostream* out) {
    constexpr const char* kNames[] = {"MarketOnTheDirectRoad", "Market", "DataManager"};
    *out << kNames[int(outage)];
}
class LiveBarsInAnOutage : public LiveBars, public testing::WithParamInterface<Outage> {};

TEST_P(LiveBarsInAnOutage, LeaveNoHole) {
    SampleRoad road(kMorning, 20);
    const auto interrupt = [](auto& program) {
        program.Kill();
        LetPass(30); // whose trades are missed
        program.Start();
    };
    Follow(0, "XYZ:1 IBM:1 XYZ:5 XYZ:0 MSFT:60 XYZ:-1 ABC-LSE:1 ABC-LSE:-1 IBM:-2",
           GetParam() == Outage::MarketOnTheDirectRoad ? kDataServerPattern : road.kQuoteServer);
    WaitFor("update");
    if (GetParam() == Outage::DataManager)
        interrupt(road.daskel);
    else
        interrupt(road.market);
    WaitFor("corrected", "IBM:-2");
    LetPass(10);
    ExpectMarketsOwn();
    End();
}
INSTANTIATE_TEST_SUITE_P(Of, LiveBarsInAnOutage, testing::Values(Outage::MarketOnTheDirectRoad, Outage::Market, Outage::DataManager));

// The feeds are connected, and nothing comes.
TEST_F(LiveBars, AMuteMarketIsAskedAgainWhenItSpeaks) {
    InstallSampleSuite();
    MarketProcess market(kMorning, 100);
    auto mute = std::make_unique<CStreamListener>();
    ASSERT_TRUE(mute->Listen(0));
    const std::string place = RunFolder() + "market";
    std::string truePorts;
    ASSERT_TRUE(ReadWholeFile(place, truePorts));
    for (const char* port : {"line", "data"}) EXPECT_TRUE(WritePrivateProfileString("market", port, std::to_string(mute->Port()), place));
    Follow(0, "XYZ:0 XYZ:5", kDataServerPattern);
    WaitFor("error -500", "XYZ:0");
    EXPECT_EQ(m_output.find("XYZ:5"), m_output.npos);

    ASSERT_TRUE(WriteWholeFile(place, truePorts));
    mute.reset();
    WaitFor("complete", "XYZ:5");
    EXPECT_GT(Tell().at("XYZ:5").bars.size(), 200u);
    End();
}

// What both hosts have closed since `from` must be the same; the newest bar and second may still go on in one of them.
std::string DifferenceSince(int64_t from, const Series& direct, const Series& other) {
    constexpr size_t kFewest = 2;
    const auto closed = [from](const Series& series) {
        std::map<int64_t, std::string> byTime;
        for (const Row& bar : series.bars) byTime[bar.start] = testing::PrintToString(bar);
        for (const std::string& tick : series.ticks) byTime[ParseInt64(Split(tick, '\t')[1])] += tick + "; ";
        if (!byTime.empty()) byTime.erase(std::prev(byTime.end()));
        byTime.erase(byTime.begin(), byTime.lower_bound(from));
        return byTime;
    };
    auto own = closed(direct), others = closed(other);
    if (!own.empty() && !others.empty()) { // where history ends, each host drops the ticks outside the session up to its own moment
        const int64_t first = std::max(own.begin()->first, others.begin()->first);
        for (auto* each : {&own, &others}) each->erase(each->begin(), each->lower_bound(first));
    }
    if (std::min(own.size(), others.size()) < kFewest) return Format("only %d and %d", own.size(), others.size());
    const auto [a, b] = std::ranges::mismatch(own, others);
    return a == own.end() || b == others.end() ? "" : "instead of " + a->second + " " + b->second;
}

struct Moment {
    const char* name;
    int64_t time;
    const char* series;
};
void PrintTo(const Moment& moment, std::ostream* out) { *out << moment.name; }
class BothRoads : public testing::TestWithParam<Moment> {};

TEST_P(BothRoads, GiveTheSameBarsAndTicks) {
    constexpr uint64_t kPatience = 60000;
    const SampleRoad road(GetParam().time, 100);
    BarsHost direct, other;
    direct.Follow(0, GetParam().series, kDataServerPattern);
    other.Follow(0, GetParam().series);
    for (BarsHost* host : {&direct, &other}) {
        host->WaitFor("complete");
        host->WaitFor("update");
    }
    const int64_t live = Now();
    std::map<std::string, std::string> differences;
    for (const uint64_t begun = TickCount64(); TickCount64() - begun < kPatience; Sleep(300)) {
        auto own = direct.Tell(), others = other.Tell();
        differences.clear();
        for (const auto& [name, series] : own)
            if (const std::string difference = DifferenceSince(live, series, others[name]); !difference.empty())
                differences[name] = difference;
        ASSERT_EQ(own.size(), Split(GetParam().series, ' ').size());
        if (differences.empty()) break;
    }
    EXPECT_EQ(differences, (std::map<std::string, std::string>()));
    direct.End();
    other.End();
}
INSTANTIATE_TEST_SUITE_P(At, BothRoads,
                         testing::Values(Moment{"InTheSession", kMorning,
                                                "XYZ:1 XYZ:0 CXA:1 CXA:0 XYZ=N:1 XYZ=N:0 $INDU:1 $INDU:0 EUR_A0-FX:1 EUR_A0-FX:0 "
                                                "ES_M6:1 ES_M6:0 ES_M6:U6:1 ES_M6:U6:0 IBM_DT:0"},
                                         Moment{"AfterIt", kMorning + 6 * 3600, "XYZ:1 XYZ:0 CXA:0 XYZ=N:0 ES_M6:1 ES_M6:0"}));

} // namespace
