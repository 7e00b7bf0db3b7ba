// The whole road of a chart request: host, session, in-process server, data manager, sample market.
#include "platform/core/include/Clock.h"
#include "tests/support/ClientHost.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/SampleSuite.h"

#include <gtest/gtest.h>

namespace {

struct Sink : ITRecSetSink {
    int changes = 0;
    void OnChange(TRecordSet*, int, int32_t, int32_t) override { ++changes; }
};

int Loaded(const TRecordSet& set) {
    int32_t first = 0, last = 0;
    return set.GetRecRange(&first, &last);
}

} // namespace

TEST(LiveBars, ASymbolGetsItsBarsAndTheNewestOneMoves) {
    if (RunsInOwnProcess()) return;
    InstallSampleSuite();
    constexpr int64_t kWednesdayAtEleven = 1331136090; // 7 March 2012 in New York, within a bar
    MarketProcess market(kWednesdayAtEleven);
    ClientHost host(market.DataServer());
    ASSERT_TRUE(host.Connect());

    // In a session the newest bar is the running one.
    for (const char* expr : {"XYZ,5", "XYZ,60", "XYZ,D", "XYZ,W"}) {
        TRecordSet* set = host.CreateRecordSet(expr);
        ASSERT_TRUE(set) << expr;
        Sink sink;
        set->SetSink(&sink);
        set->Init(100, 0);
        EXPECT_TRUE(PumpFor(10000, [&] { return Loaded(*set) >= 50; })) << expr << " has " << Loaded(*set) << " records";
        int32_t first = 0, last = 0;
        set->GetRecRange(&first, &last);
        for (int32_t record = last - 49; record <= last; ++record) {
            double high = 0, low = 0, volume = 0;
            EXPECT_TRUE(set->GetRecDouble(record, set->GetFieldIx("High"), &high)) << expr << " " << record;
            EXPECT_TRUE(set->GetRecDouble(record, set->GetFieldIx("Low"), &low));
            EXPECT_TRUE(set->GetRecDouble(record, set->GetFieldIx("Volume"), &volume));
            EXPECT_GE(high, low);
            EXPECT_GT(low, 0);
        }
        const int changes = sink.changes;
        EXPECT_TRUE(PumpFor(20000, [&] { return sink.changes > changes; })) << expr << " doesn't move";
        pArkwellClient->DeleteTRecordSet(set);
    }
    EXPECT_FALSE(host.CreateRecordSet("ZZNONE,5", 1500));

    const int64_t began = ClockMs();
    host.Close();
    EXPECT_LT(ClockMs() - began, 2000);
}
