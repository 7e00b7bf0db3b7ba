// Tick series of a running market, all the way from the host's request to its sink.
#include "ECommon/EPrice.h"
#include "client/bridge/MyListenerBase.h"
#include "client/bridge/MyListenerMap.h"
#include "platform/core/include/Text.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <malloc.h>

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
    for (const ETrade& t : ticks) // the type of a price may be known later than the first ticks
        text += Format("%d:%02d %g x %d %04X, ", t.dwTime % 1440, t.ySeconds, PriceToDouble(t.lPrice, t.yPriceType), t.dwSize, t.wFlags);
    return text;
}

TRecordSet* Open(ClientHost& host, const std::string& request, bool tabular, ITRecSetSink* sink = nullptr) {
    host.globals.SetRecordSetCreationFlag(tabular);
    TRecordSet* set = host.CreateRecordSet(request.c_str());
    host.globals.SetRecordSetCreationFlag(false);
    if (!set) return nullptr;
    set->SetSink(sink);
    set->Init(100, 0);
    EXPECT_TRUE(set->IsRequestPending());
    EXPECT_TRUE(PumpFor(10000, [&] { return !set->IsRequestPending() && Loaded(*set) == 100; })) << Loaded(*set);
    return set;
}

} // namespace

TEST(LiveTicks, SeriesHaveTheLastTicksAndEachNewOne) {
    if (RunsInOwnProcess()) return;
    LiveHost host(10);
    ASSERT_TRUE(host.Connect());

    constexpr struct {
        const char *request, *again; // the same ticks, but nobody has them yet
        bool tabular;
        const char *source, *title;
    } kCases[] = {
        {"XYZ,0,&FilterTrade=1", "XYZ,0,&FilterTrade=1&FilterVolume=1", false, "OpBidAskSales", "XYZ Common Stock, Time/Sales {Filtered}"},
        {"XYZ,T", "XYZ,T,&FilterVolume=1", false, "OpBidAskSales", "XYZ Common Stock, Time/Sales"},
        {"XYZ,0", "XYZ,0,&FilterVolume=1", true, "OpBidAskSales2", "XYZ Common Stock, Time/Sales"},
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(std::string(test.source) + " " + test.request);
        TickSink sink;
        TRecordSet* set = Open(host, test.request, test.tabular, &sink);
        ASSERT_TRUE(set);
        EXPECT_GT(sink.resets, 0);
        EXPECT_STREQ(set->GetOperatorClassName(), test.source);
        char title[128] = "";
        set->GetTitle(title, sizeof title);
        EXPECT_STREQ(title, test.title);
        const auto hasFive = [&] {
            pArkwellClient->SetParam(Param::CheckClearDown); // as hosts do every few seconds; it must not cost a tick
            return sink.slid >= 5;
        };
        ASSERT_TRUE(PumpFor(20000, hasFive)) << sink.slid << " live ticks";

        // What came live is what the history has of that time, as soon as both have the ticks of the seconds in which they began.
        TRecordSet* later = Open(host, test.again, test.tabular);
        ASSERT_TRUE(later);
        later->SetNRecs(2000, true);
        PumpFor(5000, [&] { return !later->IsRequestPending(); });
        const auto agree = [&] {
            const std::vector<ETrade> live = Ticks(*set), stored = Ticks(*later);
            return std::search(stored.begin(), stored.end(), live.begin(), live.end(), IsSameTick) != stored.end();
        };
        EXPECT_TRUE(PumpFor(10000, agree)) << Text(Ticks(*set)) << "\nnot in\n" << Text(Ticks(*later));
        pArkwellClient->DeleteTRecordSet(later);

        // Older ones come when somebody scrolls there.
        set->scrollToData(1);
        ETrade oldest, older;
        int32_t first = 0, last = 0;
        set->GetRecRange(&first, &last);
        ASSERT_TRUE(set->GetRecTrade(first, &oldest));
        set->Scroll(-50, true);
        EXPECT_TRUE(PumpFor(20000, [&] { return set->GetRecTrade(first - 50, &older); }));
        EXPECT_LT(older.GetETime(), oldest.GetETime());
        pArkwellClient->DeleteTRecordSet(set);
    }
    host.Close();
}

TEST(LiveTicks, TheDaysHighsStayMarkedWhenOlderTicksCome) {
    if (RunsInOwnProcess()) return;
    constexpr int64_t kBeforeTheOpen = SampleRoad::kWednesdayAtEleven - 92 * 60;
    LiveHost host(10, kBeforeTheOpen);
    ASSERT_TRUE(host.Connect());
    TRecordSet* set = Open(host, "XYZ,0,&FilterTrade=1", true);
    ASSERT_TRUE(set);

    int32_t first = 0, marked = 0;
    ETrade tick;
    const auto findHigh = [&] {
        set->GetRecRange(&first, &marked);
        while (marked >= first && !(set->GetRecTrade(marked, &tick) && (tick.wFlags & kTradeHigh))) --marked;
        return marked >= first;
    };
    ASSERT_TRUE(PumpFor(20000, findHigh));
    const ETrade high = tick;
    set->scrollToData(1);
    int32_t last = 0;
    set->GetRecRange(&first, &last);
    set->Scroll(-50, true);
    ASSERT_TRUE(PumpFor(20000, [&] { return set->GetRecTrade(first - 50, &tick); }));
    ASSERT_TRUE(set->GetRecTrade(marked, &tick));
    EXPECT_EQ(Text({tick}), Text({high}));
    pArkwellClient->DeleteTRecordSet(set);
    host.Close();
}

TEST(LiveTicks, HighsAndLowsFromBeforeTheTapeAreMarkedToo) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    TRecordSet* set = Open(host, "XYZ,0,&FilterTrade=1", true);
    ASSERT_TRUE(set);
    int32_t first = 0, last = 0;
    set->GetRecRange(&first, &last);
    ETrade tick;
    const ETime open = pArkwellClient->GetServerETime().GetDate() + (9 * 60 + 30) * ETime::kMinute;
    std::vector<ETrade> today;
    while (set->GetRecTrade(last--, &tick) && tick.GetETime() >= open) today.push_back(tick);
    ASSERT_GT(today.size(), 1000u);
    EXPECT_FALSE(tick.wFlags & (kTradeHigh | kTradeLow)) << "before the open";
    int32_t high = today.back().lPrice, low = high;
    for (size_t i = today.size(); i-- > 0;) {
        const ETrade& trade = today[i];
        const int marks = (trade.lPrice >= high ? kTradeHigh : 0) | (trade.lPrice <= low ? kTradeLow : 0);
        ASSERT_EQ(trade.wFlags & (kTradeHigh | kTradeLow), marks) << Text({trade});
        high = std::max(high, trade.lPrice);
        low = std::min(low, trade.lPrice);
    }
    pArkwellClient->DeleteTRecordSet(set);
    host.Close();
}

TEST(LiveTicks, SeriesThatGotNoAnswerAreAskedForAgain) {
    if (RunsInOwnProcess()) return;
    constexpr int kSpeed = 60; // the data manager gives a request up after some minutes
    LiveHost host(kSpeed);
    ASSERT_TRUE(host.Connect());
    pArkwellClient->DeleteTRecordSet(host.CreateRecordSet("XYZ,5")); // from here on the symbol is known
    host.market.Freeze();
    TickSink sinks[2];
    TRecordSet* sets[2];
    for (const bool tabular : {false, true}) {
        host.globals.SetRecordSetCreationFlag(tabular);
        TRecordSet*& set = sets[tabular] = pArkwellClient->CreateTRecordSet("XYZ,0");
        ASSERT_TRUE(set);
        set->SetSink(&sinks[tabular]);
        set->Init(100, 0);
    }
    EXPECT_TRUE(PumpFor(20000, [&] { return sinks[true].resets > 0; }));
    host.market.Thaw();
    for (TRecordSet* set : sets) {
        EXPECT_TRUE(PumpFor(20000, [&] { return Loaded(*set) >= 100; })) << set->GetOperatorClassName() << " " << Loaded(*set);
        pArkwellClient->DeleteTRecordSet(set);
    }
    host.Close();
}

// An adapter of ticks that is refreshed makes its charts fetch all of them again, and hosts check the clear-down every few seconds.
TEST(LiveTicks, TheClearDownConcernsOnlyTheAdaptersOfQuotes) {
    if (RunsInOwnProcess()) return;
    struct Adapter : MyListener {
        using MyListener::MyListener;
        void Subscribe() override {}
        void Unsubscribe() override {}
        bool IsSubscribed() const override { return true; }
        void Refresh() override { ++refreshes; }
        int refreshes = 0;
    };
    LiveHost host(10);
    ASSERT_TRUE(host.Connect());
    ListenerMap others("Others", false);
    others.Add("XYZ", std::make_unique<Adapter>("XYZ", 0, 0, ""));
    for (const Param id : {Param::CheckClearDown, Param::SendQuotesAnew, Param::RefreshAdapters}) pArkwellClient->SetParam(id);
    EXPECT_EQ(static_cast<Adapter*>(others.Find("XYZ"))->refreshes, 1);
}

// What a filter leaves of many days comes in several answers. Nothing may be missing where they meet, and the rest isn't kept.
TEST(LiveTicks, AFilterFindsItsTicksOnEarlierDays) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    const std::string request = "XYZ,0,&FilterTrade=1&FilterVolume=10000";
    constexpr int kCount = 40;
    constexpr size_t kMostKept = 20'000'000; // all ticks of those days are three times as much
    const auto open = [&](const std::string& text) {
        host.globals.SetRecordSetCreationFlag(true);
        TRecordSet* set = host.CreateRecordSet(text.c_str());
        host.globals.SetRecordSetCreationFlag(false);
        set->Init(kCount, 0);
        EXPECT_TRUE(PumpFor(60000, [&] { return !set->IsRequestPending() && Loaded(*set) == kCount; })) << text;
        return set;
    };
    const size_t before = mallinfo2().uordblks;
    TRecordSet* const set = open(request);
    const std::vector<ETrade> found = Ticks(*set);
    EXPECT_LT(mallinfo2().uordblks, before + kMostKept);
    ASSERT_FALSE(found.empty());
    const uint32_t from = found.front().GetETime().GetValue(), to = found.back().GetETime().GetValue() + 1;
    TRecordSet* const atOnce = open(request + Format(",&EndETime2=%u,&StartETime2=%u", to, from));
    const std::vector<ETrade> all = Ticks(*atOnce);
    EXPECT_TRUE(std::ranges::equal(found, all, IsSameTick)) << Text(found) << "\nbut\n" << Text(all);
    pArkwellClient->DeleteTRecordSet(atOnce);
    pArkwellClient->DeleteTRecordSet(set);
    host.Close();
}
