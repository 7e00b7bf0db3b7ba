// Bars that hosts see are those that the sample market has.
#include "client/include/OperatorStats.h"
#include "client/refdata/MarketTime.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

struct Bar {
    double open = 0, high = 0, low = 0, close = 0, volume = 0;
    bool operator==(const Bar& other) const {
        const double a[] = {open, high, low, close, volume}, b[] = {other.open, other.high, other.low, other.close, other.volume};
        return std::equal(a, a + 5, b, [](double x, double y) { return std::abs(x - y) < 1e-6; });
    }
};
void PrintTo(const Bar& bar, std::ostream* out) { *out << Format("%g %g %g %g, %g", bar.open, bar.high, bar.low, bar.close, bar.volume); }

using Bars = std::map<int64_t, Bar>; // by time or date

// The rows of one request to the market's line server.
Bars Ask(const MarketProcess& market, const std::string& request) {
    const std::string place = market.LineServer();
    const size_t colon = place.find(':');
    CStreamSocket line;
    std::string text;
    char buffer[65536];
    if (!line.Connect(place.substr(0, colon), atoi(place.c_str() + colon + 1))) return {};
    const std::string command = "1\t" + request + "\n";
    std::ignore = line.SendAll(command.data(), int(command.size()));
    while (text.find("END") == std::string::npos && line.WaitReadable(10000)) {
        const int got = line.Receive(buffer, sizeof buffer);
        if (got <= 0) break;
        text.append(buffer, size_t(got));
    }
    Bars bars;
    for (const std::string& row : Split(text, '\n')) {
        const std::vector<std::string> fields = Split(row, '\t');
        if (fields.size() < 7) continue;
        const auto price = [&](size_t i) { return atoi(fields[i].c_str()) * 0.01; };
        bars[atoll(fields[1].c_str())] = {price(2), price(3), price(4), price(5), atof(fields[6].c_str())};
    }
    return bars;
}

bool Read(const TRecordSet& set, int32_t record, Bar& bar) {
    const auto read = [&](const char* field, double& value) { return set.GetRecDouble(record, set.GetFieldIx(field), &value); };
    return read("Open", bar.open) && read("High", bar.high) && read("Low", bar.low) && read("Close", bar.close)
           && read("Volume", bar.volume);
}

int64_t TimeOf(const TRecordSet& set, int32_t record) {
    uint32_t time = 0;
    set.GetETime(record, TRecordSet::OpenTime, &time);
    if (set.GetIntervalDWord() < ETime::kDay) return MarketToUtc(time);
    if (set.GetIntervalDWord() == ETime::kWeekly) time += ETime::kDay; // weeks begin on Sunday here, on Monday there
    int year, month, day;
    pArkwellClient->GetYMD(time, &year, &month, &day);
    return year * 10000 + month * 100 + day;
}

struct SampleBars : testing::Test {
    static constexpr int kCount = 60;
    std::unique_ptr<LiveHost> host;

    bool Start() { // false: the case has run in a process of its own
        if (RunsInOwnProcess()) return false;
        host = std::make_unique<LiveHost>();
        return true;
    }
    TRecordSet* Open(const char* request) {
        TRecordSet* set = host->CreateRecordSet(request);
        if (!set) return nullptr;
        set->Init(kCount, 0);
        int32_t first = 0, last = 0;
        Bar bar;
        EXPECT_TRUE(PumpFor(20000, [&] { return set->GetRecRange(&first, &last) && Read(*set, first, bar) && !set->IsRequestPending(); }))
            << request;
        return set;
    }
};

TEST_F(SampleBars, AreTheMarketsOwn) {
    if (!Start()) return;
    ASSERT_TRUE(host->Connect());
    const std::string now = std::to_string(Now());
    const struct {
        const char* request;
        std::string question;
    } kCases[] = {{"XYZ,5", "BARS\tXYZ\t5\t0\t" + now + "\tNBARS=100"},
                  {"XYZ,60", "BARS\tXYZ\t60\t0\t" + now + "\tNBARS=100"},
                  {"XYZ,D", "DAYS\tXYZ\t0\t100\t0"},
                  {"XYZ,W", "DAYS\tXYZ\t1\t100\t0"}};
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.request);
        TRecordSet* set = Open(test.request);
        ASSERT_TRUE(set);
        const Bars bars = Ask(host->market, test.question);
        ASSERT_GE(bars.size(), size_t(kCount));
        int32_t first = 0, last = 0;
        set->GetRecRange(&first, &last);
        for (int32_t record = last - kCount + 1; record < last; ++record) { // the newest one moves
            Bar bar;
            ASSERT_TRUE(Read(*set, record, bar)) << record;
            const auto found = bars.find(TimeOf(*set, record));
            ASSERT_NE(found, bars.end()) << record << " at " << TimeOf(*set, record);
            EXPECT_EQ(bar, found->second) << record << " at " << TimeOf(*set, record);
        }
        pArkwellClient->DeleteTRecordSet(set);
    }

    TRecordSet* mean = Open("(XYZ + IBM) / 2,D");
    ASSERT_TRUE(mean);
    const Bars xyz = Ask(host->market, "DAYS\tXYZ\t0\t100\t0"), ibm = Ask(host->market, "DAYS\tIBM\t0\t100\t0");
    int32_t first = 0, last = 0;
    mean->GetRecRange(&first, &last);
    Bar bar;
    ASSERT_TRUE(Read(*mean, last - 5, bar));
    const int64_t day = TimeOf(*mean, last - 5);
    EXPECT_NEAR(bar.close, (xyz.at(day).close + ibm.at(day).close) / 2, 0.01);
    EXPECT_NEAR(bar.open, (xyz.at(day).open + ibm.at(day).open) / 2, 0.01);
    pArkwellClient->DeleteTRecordSet(mean);
}

TEST_F(SampleBars, WholeAlsoWhereARequestEndsWithinOne) {
    if (!Start()) return;
    ASSERT_TRUE(host->Connect());
    for (const char* request : {"XYZ,1", "XYZ,5", "XYZ,60", "XYZ,D", "XYZ,W", "XYZ,M", "XYZ,Q"}) {
        SCOPED_TRACE(request);
        TRecordSet* live = Open(request);
        ASSERT_TRUE(live);
        int32_t first = 0, last = 0;
        uint32_t open = 0, close = 0;
        ASSERT_TRUE(live->GetRecRange(&first, &last));
        const int32_t record = last - 7;
        ASSERT_TRUE(live->GetETime(record, TRecordSet::OpenTime, &open) && live->GetETime(record, TRecordSet::CloseTime, &close));
        TRecordSet* past = Open(Format("%s,&EndETime=%u", request, open + (close - open) / 2).c_str());
        ASSERT_TRUE(past);
        Bar whole, ending;
        ASSERT_TRUE(Read(*live, record, whole) && past->GetRecRange(&first, &last) && Read(*past, last, ending));
        EXPECT_EQ(TimeOf(*past, last), TimeOf(*live, record));
        EXPECT_EQ(ending, whole);
        pArkwellClient->DeleteTRecordSet(live);
        pArkwellClient->DeleteTRecordSet(past);
    }
}

TEST_F(SampleBars, OlderOnesComeByScrollingAndEqualRequestsShareThem) {
    if (!Start()) return;
    ASSERT_TRUE(host->Connect());
    TRecordSet* set = Open("XYZ,5");
    ASSERT_TRUE(set);
    OPERATOR_STATISTICS before, after;
    GetOperatorStats(&before);
    TRecordSet* second = pArkwellClient->CreateTRecordSet("xyz,5");
    ASSERT_TRUE(second);
    GetOperatorStats(&after);
    EXPECT_EQ(after.nTotal, before.nTotal);

    set->Scroll(-2000, true);
    int32_t first = 0, last = 0;
    set->GetRecRange(&first, &last);
    Bar oldest;
    EXPECT_TRUE(PumpFor(20000, [&] { return Read(*set, first, oldest); }));
    Bar same;
    EXPECT_TRUE(Read(*second, second->GetIndex(set->GetETime0(), nullptr) - (set->GetIndex(set->GetETime0(), nullptr) - first), same));
    EXPECT_EQ(oldest, same);
    pArkwellClient->DeleteTRecordSet(second);
    pArkwellClient->DeleteTRecordSet(set);
}

TEST_F(SampleBars, StandInAWindow) {
    if (!Start()) return;
    const std::string picture = SuiteFolder() + "bars.png";
    CProcess view;
    ASSERT_TRUE(view.Start({.commandLine = std::string("barview XYZ,5 ") + SampleRoad::kQuoteServer + " " + picture}));
    EXPECT_TRUE(view.Wait(60000));
    EXPECT_EQ(view.ExitCode(), 0);
    EXPECT_TRUE(FileExists(picture));
}

} // namespace
