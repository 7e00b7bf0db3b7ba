// Indicators on the sample market, with nothing set up.
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

namespace {

struct Sink : ITRecSetSink {
    int changes = 0;
    void OnChange(TRecordSet*, int code, int32_t, int32_t) override { changes += code == 1; }
};

std::vector<double> Window(const TRecordSet& set, const char* field) {
    int32_t first = 0, last = 0;
    std::vector<double> values(set.GetRecRange(&first, &last));
    set.ReadColumn(first, set.GetFieldIx(field), values);
    return values;
}

} // namespace

TEST(Live, LinesReachBothEdgesAndEqualAFreshRequestAfterTrades) {
    if (RunsInOwnProcess()) return;
    LiveHost host(20);
    ASSERT_TRUE(host.Connect());
    constexpr struct {
        const char *request, *field;
    } kCases[] = {{"MA(RSI(XYZ,14),RSI,200,0),D", "MA"},
                  {"BB(XYZ - IBM,Close,200,2),5", "Upper"},
                  {"PVT(XYZ,W,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,),1", "R40"},
                  {"VWAP(XYZ),1", "Close"},
                  {"FTC(XYZ,100,0,50),D", "Upper100"},
                  {"JMA(XYZ,Close,7,0,0),5", "MA"},
                  {"MA(XYZ,Price,10,0),T", "MA"}};
    for (const auto& [request, field] : kCases) {
        SCOPED_TRACE(request);
        TRecordSet* live = host.CreateRecordSet(request);
        ASSERT_TRUE(live);
        Sink sink;
        live->SetSink(&sink);
        live->Init(300, 0);
        const char* name = field;
        EXPECT_TRUE(PumpFor(20000, [&] { // the newest bar may still wait for its first trade
            return !live->IsRequestPending()
                   && std::ranges::count_if(Window(*live, name), [](double value) { return value == value; }) >= 299;
        }));
        sink.changes = 0;
        EXPECT_TRUE(PumpFor(20000, [&] { return sink.changes >= 3; }));

        TRecordSet* fresh = pArkwellClient->CreateTRecordSet(request);
        fresh->SetAutoUpdate(TRecordSet::WholeSeries);
        int32_t first = 0, last = 0;
        live->GetRecRange(&first, &last);
        fresh->OnSize(first + live->GetOffset(), last + live->GetOffset());
        for (int32_t record = first; record <= last; ++record) {
            double a = 0, b = 0;
            ASSERT_EQ(live->GetRecDouble(record, live->GetFieldIx(field), &a),
                      fresh->GetRecDouble(record + live->GetOffset(), fresh->GetFieldIx(field), &b));
            ASSERT_NEAR(a, b, 1e-9 * std::max(std::abs(a), 1.0));
        }
        pArkwellClient->DeleteTRecordSet(fresh);
        pArkwellClient->DeleteTRecordSet(live);
    }
    host.Close();
}

TEST(Live, PivotsFollowFromTheLastDailyBarAtEveryInterval) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    const auto open = [&](const std::string& request, const char* field) { // its last two values are there
        TRecordSet* set = host.CreateRecordSet(request.c_str());
        if (set) set->Init(20, 0);
        const auto has = [](double value) { return value == value; };
        EXPECT_TRUE(set
                    && PumpFor(20000,
                               [&] {
                                   const std::vector<double> values = Window(*set, field);
                                   return !set->IsRequestPending() && values.size() > 1 && has(values.back()) && has(values.end()[-2]);
                               }))
            << request;
        return set;
    };
    for (const std::string symbol : {"XYZ", "ABC-TSE", "EUR A0-FX", "NGT M2"}) { // the last two trade at midnight
        TRecordSet* days = open(symbol + ",D", "Close");
        ASSERT_TRUE(days);
        const auto yesterday = [&](const char* field) { return Window(*days, field).end()[-2]; };
        const double high = yesterday("High"), low = yesterday("Low"), close = yesterday("Close");
        for (const char* interval : {"5", "15", "60", "30:255"}) {
            if (symbol == "ABC-TSE" && std::string_view(interval).ends_with("255")) continue; // its next day has begun, without trades
            SCOPED_TRACE(symbol + "," + interval);
            TRecordSet* pivots = open("PVT(" + symbol + ",D,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,)," + interval, "Pivot");
            ASSERT_TRUE(pivots);
            EXPECT_DOUBLE_EQ(Window(*pivots, "YestHigh").back(), high);
            EXPECT_DOUBLE_EQ(Window(*pivots, "YestLow").back(), low);
            EXPECT_DOUBLE_EQ(Window(*pivots, "YestClose").back(), close);
            EXPECT_DOUBLE_EQ(Window(*pivots, "Pivot").back(), (high + low + close) / 3);
            pArkwellClient->DeleteTRecordSet(pivots);
        }
        pArkwellClient->DeleteTRecordSet(days);
    }
    host.Close();
}
