// What every plug-in has to bear: bad symbols, listeners that leave at any moment, and a manager that stops.
#include "platform/core/include/Sockets.h"
#include "quillmod/plugins/tests/MarketHost.h"
#include "quillmod/tests/MarketTime.h"

namespace {

// One series of each plug-in.
struct Everything {
    Everything(Quillmod& manager, const std::string& stock, const std::string& root, bool withOptionSets = true) {
        for (const std::string& symbol : {root + " 1!", '%' + root + ";5e", '#' + root + " H6", stock + " APR100C"})
            all.push_back({symbol, &quotes.emplace_back(manager, symbol)});
        const std::pair<std::string, int> barSeries[] = {{root + " 1!", 5},
                                                         {root + " 1!", IBar::kWeekly},
                                                         {stock + ",10,T,false", IBar::kTicks},
                                                         {stock + " DT", IBar::kDaily},
                                                         {"O:" + stock + " 16D100", 5}};
        for (const auto& [symbol, interval] : barSeries)
            if (withOptionSets || !IsOption(symbol)) all.push_back({symbol, &bars.emplace_back(manager, symbol, interval, Count(10))});
        for (const std::string& symbol : {root + " 1!", stock + "{0000-0000}", "O:" + stock + " 16D100"})
            if (withOptionSets || !IsOption(symbol)) all.push_back({symbol, &ticks.emplace_back(manager, symbol)});
    }
    static bool IsOption(const std::string& symbol) { return symbol.starts_with("O:") || symbol.ends_with(" DT"); }
    template <class Call> void ForEach(Call call) {
        for (Watch& each : quotes) call(each);
        for (Bars& each : bars) call(each);
        for (Ticks& each : ticks) call(each);
    }
    std::string Those(const std::function<bool(const Follower&)>& are) const {
        std::string names;
        for (const auto& [symbol, series] : all)
            if (are(*series))
                names += symbol.substr(symbol.size() - std::min<size_t>(symbol.size(), 20)) + testing::PrintToString(series->events);
        return names;
    }

    std::deque<Watch> quotes;
    std::deque<Bars> bars;
    std::deque<Ticks> ticks;
    std::vector<std::pair<std::string, Follower*>> all;
};

bool Waits(const Follower& each) { return !each.Heard("complete") && !each.Heard("update"); }

bool IsHeld(const Watch& each) { return each.quote; }
bool IsHeld(const Bars& each) { return each.set; }
bool IsHeld(const Ticks& each) { return each.set; }

// With the library's own rolls and with those of the service, on the test's thread and on the manager's own ones.
class BuiltIn : public MarketHost, public testing::WithParamInterface<std::tuple<int, bool>> {
protected:
    BuiltIn() {
        const auto [rolls, withThreads] = GetParam();
        m_withThreads = withThreads;
        Start(kMorning, 30, {rolls, kSettingHashQuotes, kSettingServerContinuousContracts});
    }
    void ExpectNone(const Everything& series, const std::function<bool(const Follower&)>& are) {
        EXPECT_TRUE(WaitUntil([&] { return series.Those(are).empty(); })) << series.Those(are);
    }
};
INSTANTIATE_TEST_SUITE_P(Settings, BuiltIn,
                         testing::Combine(testing::Values(kSettingContinuousContracts, kSettingForwards), testing::Bool()));

TEST_P(BuiltIn, UnknownAndEndlessSymbolsAreRefusedOrFail) {
    for (const std::string& name : {std::string("ZZZ"), std::string(10000, 'A'), std::string("A,1)")}) {
        std::deque<Everything> hosts;
        while (hosts.size() < 2) { // the second one comes when the first has been refused and still holds on
            Everything& series = hosts.emplace_back(Manager(), name, name);
            series.ForEach([](auto& each) { each.error = IsHeld(each) ? 0 : -1; });
            ExpectNone(series, [](const Follower& each) { return !each.IsDone(); });
            series.ForEach([](auto& each) { EXPECT_EQ(each.Heard("update"), 0); });
        }
    }
}

TEST_P(BuiltIn, ListenersLeaveInsideAnyCall) {
    for (const char* event : {"fill", "complete", "update", "error"}) {
        const bool fails = event == std::string("error");
        Everything series(Manager(), fails ? "ZZZ" : "IBM", fails ? "ZZZ" : "ES", event != std::string("update")); // options seldom trade
        series.ForEach([&](auto& each) {
            const bool isQuote = std::is_same_v<decltype(each), Watch&>;
            each.then = [&each, awaited = isQuote && !fails ? "update" : event] {
                EXPECT_TRUE(IsHeld(each)) << "it hears of " << each.events.back() << " after it has left";
                if (each.events.back() != awaited) return;
                each.Leave();
                each.events.push_back("left");
            };
        });
        ExpectNone(series, [](const Follower& each) { return !each.Heard("left"); });
    }
}

TEST_P(BuiltIn, TheManagerStopsAndStartsAgainWithSetsStillOut) {
    Everything before(Manager(), "IBM", "ES");
    ExpectNone(before, Waits);
    Everything loading(Manager(), "MSFT", "CL");
    bool stopped = false;
    before.bars.front().then = [&] { // inside a call that comes through three sets
        Manager().Stop();
        stopped = true;
    };
    ASSERT_TRUE(WaitUntil([&] { return stopped; }));
    for (Everything* series : {&before, &loading}) series->ForEach([](auto& each) { each.events.clear(); });
    for (const Bars& each : before.bars) {
        each.Read();
        each.set->Refresh();
        EXPECT_FALSE(each.set->RequestMoreBars(1));
    }
    for (const Ticks& each : before.ticks) EXPECT_FALSE(each.set->RequestTicsBefore(kMorning, 1));
    loading.ForEach([](auto& each) { each.Leave(); });

    StartManager();
    const Everything after(Manager(), "IBM", "ES");
    ExpectNone(after, Waits);
    EXPECT_EQ(before.Those([](const Follower& each) { return !each.events.empty(); }), "");
}

TEST_P(BuiltIn, AMarketThatDiesMeanwhileLeavesNobodyWaiting) {
    const Watch first(Manager(), "XYZ");
    ASSERT_TRUE(Hears(first, "update"));
    const Everything series(Manager(), "IBM", "ES");
    m_market->Kill();
    m_market->Start();
    ExpectNone(series, [](const Follower& each) { return Waits(each) && !each.error; });
}

TEST_P(BuiltIn, UnsubscribingBySymbolEndsTheListenersOwnQuote) {
    Watch first(Manager(), "#ES H6"), second(Manager(), "#ES H6");
    Manager().UnsubscribeQuote("#ES H6", &second);
    second.quote = nullptr;
    EXPECT_TRUE(Hears(first, "update", 2));
    EXPECT_THAT(second.events, testing::IsEmpty());
}

class CallingBack : public MarketHost {
protected:
    CallingBack() {
        m_withThreads = true;
        m_startFlags |= kStartCallbacks;
        Start(kMorning, 30);
    }
};

// The test holds the lock for which the service's thread waits inside its call. Nothing that a host does then may wait for the service.
TEST_F(CallingBack, TheHostAsksWhileTheServiceCalls) {
    const Watch first(Manager(), "IBM");
    EXPECT_TRUE(Hears(first, "update"));
    LetPass(9); // trades come meanwhile
    const Bars bars(Manager(), "XYZ", 5);
    EXPECT_TRUE(Loads(bars));
    LetPass(9);
    Quillmod* const other = Quillmod::CreateInstance("other");
    other->SetStringSetting(kTextQuoteServer, kDataServerPattern);
    other->Start("", "", 0, 0);
    {
        const Watch second(*other, "MSFT");
        EXPECT_TRUE(Hears(second, "update"));
        LetPass(9);
    }
    Quillmod::DestroyInstance(other);
    EXPECT_TRUE(Hears(first, "update"));
}

} // namespace
