// The whole road of a chart request: host, session, in-process server, data manager, sample market.
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

struct Sink : ITRecSetSink {
    int changes = 0;
    void OnChange(TRecordSet*, int, int32_t, int32_t) override { ++changes; }
};

int Loaded(const TRecordSet& set) {
    int32_t first = 0, last = 0;
    return set.GetRecRange(&first, &last);
}

std::string Text(const TRecordSet& set) {
    std::string text;
    int32_t first = 0, last = 0;
    if (!set.GetRecRange(&first, &last)) return "nothing";
    for (int32_t record = last - 5; record <= last; ++record) {
        text += std::to_string(record) + ":";
        for (const char* field : {"Open", "High", "Low", "Close", "Volume"}) {
            double value = 0;
            set.GetRecDouble(record, set.GetFieldIx(field), &value);
            text += Format(" %g", value);
        }
        text += ", ";
    }
    return text;
}

} // namespace

TEST(LiveBars, ASymbolGetsItsBarsAndTheNewestOneMoves) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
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

// Symbols of the Arkwell servers, and regional ones, come in messages. Made so, the bars are the same.
TEST(LiveBars, BarsOverMessagesAreTheSame) {
    if (RunsInOwnProcess()) return;
    LiveHost host(10);
    ASSERT_TRUE(host.Connect());

    constexpr struct { const char *request, *source; } kCases[] = {{"XYZ,5", "OpBar"}, {"XYZ,60", "OpBar"}, {"XYZ,D", "OpDailyBar"}};
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.request);
        TRecordSet* direct = host.CreateRecordSet(test.request);
        ASSERT_TRUE(direct);
        host.globals.m_bMaintainZentrikConnection = 0;
        TRecordSet* served = pArkwellClient->CreateTRecordSet(test.request);
        host.globals.m_bMaintainZentrikConnection = 1;
        ASSERT_TRUE(served);
        EXPECT_STREQ(direct->GetOperatorClassName(), "OpBar2");
        EXPECT_STREQ(served->GetOperatorClassName(), test.source);
        Sink sink;
        served->SetSink(&sink);
        direct->Init(40, 0);
        served->Init(40, direct->GetETime0());
        const auto agree = [&] { // also in the newest bar, whose trades come live
            int32_t first = 0, last = 0;
            if (!direct->GetRecRange(&first, &last) || !served->GetRecRange(&first, &last)) return false;
            for (const char* field : {"Open", "High", "Low", "Close", "Volume"})
                for (int32_t record = last - 30; record <= last; ++record) {
                    double a = 0, b = 0;
                    if (!direct->GetRecDouble(record, direct->GetFieldIx(field), &a)) return false;
                    if (!served->GetRecDouble(record, served->GetFieldIx(field), &b) || std::abs(a - b) > 1e-6) return false;
                }
            return true;
        };
        EXPECT_TRUE(PumpFor(20000, agree)) << Text(*direct) << "\n" << Text(*served);
        const int changes = sink.changes;
        EXPECT_TRUE(PumpFor(10000, [&] { return sink.changes > changes + 3 && agree(); })) << Text(*direct) << "\n" << Text(*served);
        pArkwellClient->DeleteTRecordSet(served);
        pArkwellClient->DeleteTRecordSet(direct);
    }
    host.Close();
}
