// Quotes of a running market, all the way from the host's request to its sink.
#include "client/include/QuoteAge.h"
#include "client/session/KwoMain.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

enum Field { kOpen = 0, kLast = 3, kPreviousClose = 4, kVolume = 10, kTicks = 34, kNet = 35, kTickMagnitude = 44, kSpread = 61 };

struct QuoteSink : ISSSetSink {
    std::set<int> changed;
    std::function<void(SnapshotSet*)> then;
    void OnUpdate(SnapshotSet* set, uint8_t count, const uint8_t* ids) override {
        changed.insert(ids, ids + count);
        if (then) then(set);
    }
};

std::string Text(const SnapshotSet& set, int16_t field) {
    char text[256] = {};
    return set.FillBuff(field, text, sizeof text) ? text : "";
}
std::string Title(const SnapshotSet& set) {
    char text[256] = {};
    set.GetTitle(text, sizeof text);
    return text;
}

} // namespace

TEST(LiveQuotes, QuotesMoveWithTheMarketAndWhatFollowsFromThemToo) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());

    SnapshotSet* set = pArkwellClient->CreateSnapshotSet("XYZ");
    ASSERT_TRUE(set);
    EXPECT_EQ(Title(*set), "XYZ (Looking up..)");
    EXPECT_TRUE(set->IsRequestPending());
    QuoteSink sink;
    set->SetSink(&sink);
    set->Init();
    ASSERT_TRUE(PumpFor(20000, [&] { return sink.changed.contains(kTicks) && !Text(*set, kTicks).empty(); })) << "no trade";
    EXPECT_EQ(set->GetSymbolStatus(), SymbolStatus::Known);
    EXPECT_EQ(Title(*set), "XYZ Common Stock");
    EXPECT_NEAR(set->RetDouble(kNet), set->RetDouble(kLast) - set->RetDouble(kPreviousClose), 1e-6);
    EXPECT_GT(set->RetDouble(kSpread), 0);
    EXPECT_GT(set->RetDouble(kVolume), 0);

    // The in-process server, which serves what the data manager's own road doesn't, tells the same.
    host.globals.m_bMaintainZentrikConnection = 0;
    SnapshotSet* served = pArkwellClient->CreateSnapshotSet("XYZ");
    host.globals.m_bMaintainZentrikConnection = 1;
    ASSERT_TRUE(served);
    served->Init();
    EXPECT_TRUE(PumpFor(30000, [&] { return !Text(*served, kTicks).empty() && Text(*served, kLast) == Text(*set, kLast); }));
    for (const int16_t field : {kOpen, kPreviousClose, kVolume}) EXPECT_EQ(Text(*served, field), Text(*set, field)) << field;
    pArkwellClient->DeleteSnapshotSet(served);

    // Another set of the symbol has everything at once; a set that goes inside its own notice hears nothing more.
    SnapshotSet* second = pArkwellClient->CreateSnapshotSet("XYZ");
    EXPECT_EQ(Text(*second, kLast), Text(*set, kLast));
    QuoteSink leaving;
    leaving.then = [](SnapshotSet* gone) { pArkwellClient->DeleteSnapshotSet(gone); };
    second->SetSink(&leaving);
    second->Init();
    sink.changed.clear();
    EXPECT_TRUE(PumpFor(5000, [&] { return !leaving.changed.empty(); }));
    leaving.changed.clear();
    EXPECT_TRUE(PumpFor(20000, [&] { return sink.changed.contains(kLast); }));
    EXPECT_TRUE(leaving.changed.empty());

    // Sets that are handed out before their operators exist.
    pArkwellClient->SetParam(Param::DeferSnapshots);
    std::vector<SnapshotSet*> sets;
    for (int i = 0; i < 60; ++i) {
        sets.push_back(pArkwellClient->CreateSnapshotSet("IBM"));
        sets.back()->Init();
    }
    pArkwellClient->DeleteSnapshotSet(pArkwellClient->CreateSnapshotSet(nullptr)); // nobody's
    pArkwellClient->SetParam(Param::EndDeferral);
    int waiting = 0;
    pArkwellClient->SetParam(Param::IsDeferring, &waiting);
    EXPECT_TRUE(waiting);
    EXPECT_TRUE(PumpFor(10000, [&] { return !Text(*sets.front(), kLast).empty() && !Text(*sets.back(), kLast).empty(); }));
    for (SnapshotSet* one : sets) pArkwellClient->DeleteSnapshotSet(one);

    SnapshotSet* unknown = pArkwellClient->CreateSnapshotSet("ZZNONE JAN10C"); // whose name the service cannot convert either
    unknown->Init();
    EXPECT_TRUE(PumpFor(10000, [&] { return unknown->GetSymbolStatus() == SymbolStatus::NotFound; }));
    EXPECT_EQ(Title(*unknown), "ZZNONE JAN10C (Not Found!)");
    EXPECT_EQ(Text(*unknown, kTickMagnitude), "");

    host.Close(); // the sets outlive their operators
    EXPECT_FALSE(unknown->IsRequestPending());
    EXPECT_EQ(Text(*set, kLast), "");
    pArkwellClient->DeleteSnapshotSet(unknown);
    pArkwellClient->DeleteSnapshotSet(set);
}

// One adapter serves those who want a symbol's real-time and its delayed quote.
TEST(LiveQuotes, TheDelayedQuoteGoesOnWhenNobodyWantsTheOther) {
    if (RunsInOwnProcess()) return;
    LiveHost host(10);
    ASSERT_TRUE(host.Connect());
    pArkwellClient->SetParam(Param::CacheSnapshots, 0);
    host.globals.m_bMaintainZentrikConnection = 0; // by the in-process server
    SnapshotSet* now = pArkwellClient->CreateSnapshotSet("XYZ");
    SnapshotSet* delayed = pArkwellClient->CreateSnapshotSet("XYZ{D}");
    host.globals.m_bMaintainZentrikConnection = 1;
    ASSERT_TRUE(now && delayed);
    QuoteSink sink;
    delayed->SetSink(&sink);
    now->Init();
    delayed->Init();
    KwoMain& session = KwoMain::Instance();
    const auto isWanted = [&](int list) {
        const ServerKey key = session.GetServerKey(session.GetEASymbol("XYZ", nullptr, nullptr));
        return session.Notifications(list).Get(key) != nullptr;
    };
    ASSERT_TRUE(PumpFor(20000, [&] { return isWanted(kRealTimeList) && isWanted(kDelayedList); }));
    pArkwellClient->DeleteSnapshotSet(now);
    ASSERT_TRUE(PumpFor(20000, [&] { return !isWanted(kRealTimeList); }));
    for (int trade = 0; trade < 3; ++trade) {
        sink.changed.clear();
        ASSERT_TRUE(PumpFor(20000, [&] { return sink.changed.contains(kVolume); })) << trade;
    }
    pArkwellClient->DeleteSnapshotSet(delayed);
}

TEST(LiveQuotes, AnExchangesMorningMakesItsPricesOld) {
    if (RunsInOwnProcess()) return;
    LiveHost host(1, LiveHost::kWednesdayAtEleven + (7 * 60 + 55) * 60); // five to nine on Thursday in Tokyo
    ASSERT_TRUE(host.Connect());
    for (const auto& [symbol, isOld] : {std::pair("9984-TSE", true), std::pair("XYZ", false)}) {
        const std::unique_ptr<SnapshotSet> set(pArkwellClient->CreateSnapshotSet(symbol));
        set->Init();
        ASSERT_TRUE(PumpFor(20000, [&] { return !Text(*set, kLast).empty(); })) << symbol;
        EXPECT_EQ(IsFromEarlierDay(*set, kLast), isOld) << symbol;
    }
}
