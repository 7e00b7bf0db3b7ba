// Tick series of a running market, all the way from the host's request to its sink.
#include "platform/core/include/Text.h"
#include "tests/support/ClientHost.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/SampleSuite.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

struct TickSink : ITRecSetSink {
    int slid = 0, resets = 0;
    void OnChange(TRecordSet*, int code, int32_t a, int32_t) override {
        slid += code == 0 ? a : 0;
        resets += code == 2;
    }
};

std::vector<ETrade> Ticks(const TRecordSet& set) {
    std::vector<ETrade> ticks;
    int32_t first = 0, last = 0;
    if (set.GetRecRange(&first, &last))
        for (ETrade tick; first <= last; ++first)
            if (set.GetRecTrade(first, &tick)) ticks.push_back(tick);
    return ticks;
}
int Loaded(const TRecordSet& set) { return int(Ticks(set).size()); }

bool IsSameTick(const ETrade& a, const ETrade& b) { // marks compare with the quote, which history begins without
    return a.GetETime() == b.GetETime() && a.ySeconds == b.ySeconds && a.lPrice == b.lPrice && a.dwSize == b.dwSize
           && a.dwCoExg == b.dwCoExg && (a.wFlags & kTradeKind) == (b.wFlags & kTradeKind);
}

std::string Text(const std::vector<ETrade>& ticks) {
    std::string text;
    for (const ETrade& t : ticks) text += Format("%d:%02d %d x %d %04X, ", t.dwTime % 1440, t.ySeconds, t.lPrice, t.dwSize, t.wFlags);
    return text;
}

} // namespace

TEST(LiveTicks, AChartHasTheLastTicksAndEachNewOne) {
    InstallSampleSuite();
    constexpr int64_t kWednesdayAtEleven = 1331136090; // 7 March 2012 in New York
    MarketProcess market(kWednesdayAtEleven, 10);
    ClientHost host(market.DataServer());
    ASSERT_TRUE(host.Connect());

    for (const char* expr : {"XYZ,0,&FilterTrade=1", "XYZ,T"}) {
        SCOPED_TRACE(expr);
        TRecordSet* set = host.CreateRecordSet(expr);
        ASSERT_TRUE(set);
        TickSink sink;
        set->SetSink(&sink);
        set->Init(100, 0);
        EXPECT_TRUE(set->IsRequestPending());
        ASSERT_TRUE(PumpFor(10000, [&] { return sink.resets > 0 && Loaded(*set) == 100; })) << Loaded(*set);
        EXPECT_FALSE(set->IsRequestPending());
        ASSERT_TRUE(PumpFor(20000, [&] { return sink.slid >= 5; })) << sink.slid << " live ticks";

        int32_t first = 0, last = 0;
        set->GetRecRange(&first, &last);
        uint64_t before = 0;
        for (int32_t record = first; record <= last; ++record) {
            ETrade tick;
            ASSERT_TRUE(set->GetRecTrade(record, &tick)) << record;
            const uint64_t second = tick.dwTime * uint64_t(60) + tick.ySeconds;
            EXPECT_LE(before, second);
            before = second;
            double price = 0;
            EXPECT_TRUE(set->GetRecDouble(record, set->GetFieldIx("Price"), &price));
            EXPECT_GT(price, 1);
        }
        char title[128] = "";
        EXPECT_TRUE(set->GetTitle(title, sizeof title));
        EXPECT_EQ(std::string(title), std::string("XYZ Common Stock, Time/Sales") + (std::strstr(expr, "Filter") ? " {Filtered}" : ""));

        // What came live is what the history has of that time.
        const std::vector<ETrade> live = Ticks(*set);
        TRecordSet* later = host.CreateRecordSet((std::string(expr) + (std::strchr(expr, '&') ? "" : ",") + "&FilterVolume=1").c_str());
        ASSERT_TRUE(later);
        later->Init(200, 0);
        ASSERT_TRUE(PumpFor(10000, [&] { return !later->IsRequestPending() && Loaded(*later) >= 100; }));
        const std::vector<ETrade> stored = Ticks(*later);
        pArkwellClient->DeleteTRecordSet(later);
        const auto begin = std::search(stored.begin(), stored.end(), live.begin(), live.end(), IsSameTick);
        EXPECT_NE(begin, stored.end()) << Text(live) << "\nnot in\n" << Text(stored);

        // Older ones come when they are scrolled to.
        set->Scroll(-100000, true);
        EXPECT_TRUE(PumpFor(10000, [&] { return !set->IsRequestPending(); }));
        set->scrollToData(1);
        EXPECT_EQ(Loaded(*set), 100);
        pArkwellClient->DeleteTRecordSet(set);
    }
    host.Close();
}
