#include "platform/core/include/Clock.h"
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/history/BarSet.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/plugins/continuous/RollPreferences.h"
#include "quillmod/tests/BarLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(ManagerSettings, AreKeptExceptThoseWithARoleOfTheirOwn) {
    CInternalManager manager;
    const struct {
        int key;
        int32_t set;
        bool found;
        int32_t got;
    } kCases[] = {
        {kSettingTableReloadDelay, 9, true, 0},
        {kSettingOmitSeparator, 5, false, 0},
        {kSettingExtraDecimals, 5, false, 0},
        {kSettingMessageCount, 7, true, 7},
        {kSettingShareBarSets, -1, true, -1},
        {kSettingBarSetCache, 0, true, 0},
        {1000, 3, true, 3},
        {-1, 4, true, 4},
    };
    for (const auto& c : kCases) {
        manager.SetIntSetting(c.key, c.set);
        int32_t value = 99;
        EXPECT_EQ(manager.GetIntSetting(c.key, &value), c.found) << c.key;
        EXPECT_EQ(value, c.got) << c.key;
    }
    EXPECT_EQ(manager.GetPriceFormatOptions().m_omitSeparator, 5);
    EXPECT_EQ(manager.GetPriceFormatOptions().m_extraDecimals, 5);

    int32_t value = 99;
    EXPECT_TRUE(manager.GetIntSetting(kSettingBuildDate, &value));
    EXPECT_GT(value, 20200101);
    EXPECT_FALSE(manager.GetIntSetting(kSettingBarSetSeconds, &value));
    EXPECT_EQ(value, 0);
    EXPECT_TRUE(manager.GetIntSetting(kSettingFeedMask, &value));
    EXPECT_EQ(value, -1);
}

TEST(ManagerSettings, TextsAreCutAndEmptyOnesRemoved) {
    CInternalManager manager;
    char buffer[4] = "old";
    EXPECT_FALSE(manager.GetStringSetting(1, buffer, 4));
    EXPECT_STREQ(buffer, "old");
    manager.SetStringSetting(1, "abcdef");
    EXPECT_TRUE(manager.GetStringSetting(1, buffer, 4));
    EXPECT_STREQ(buffer, "abc");
    manager.SetStringSetting(1, "");
    EXPECT_FALSE(manager.GetStringSetting(1, buffer, 4));
    manager.SetStringSetting(kTextRollPreferences, "C:\\Roll");
    EXPECT_FALSE(manager.GetStringSetting(kTextRollPreferences, buffer, 4));
    EXPECT_EQ(RollPreferencesFolder(), "C:\\Roll");
}

struct StatusListener : IStatusListener {
    explicit StatusListener(std::vector<std::string>& log, std::string name = "") : log(log), name(std::move(name)) {}
    void OnFeedRetry(IFeed*, int code) override { Add("retry", code); }
    void OnFeedConnected(IFeed*, int code) override { Add("connected", code); }
    void OnFeedDisconnected(IFeed*, int code) override { Add("disconnected", code); }
    void Add(const char* what, int code) {
        log.push_back(name + what + std::to_string(code));
        if (then) then();
    }
    std::vector<std::string>& log;
    std::string name;
    std::function<void()> then;
};

TEST(ManagerListeners, HearOfFeedsInTheirOrderUntilTheyLeave) {
    CInternalManager manager;
    std::vector<std::string> log;
    StatusListener a(log, "a "), b(log, "b "), c(log, "c ");
    for (StatusListener* listener : {&a, &b, &c, &a}) manager.AddStatusListener(listener, false);
    a.then = [&] { manager.RemoveStatusListener(&b); };
    manager.NotifyFeedConnected(nullptr, 1);
    manager.NotifyFeedRetry(nullptr, 2);
    manager.NotifyFeedDisconnected(nullptr, 3);
    EXPECT_THAT(log, ElementsAre("a connected1", "c connected1", "a retry2", "c retry2", "a disconnected3", "c disconnected3"));
}

struct PingHandler : IPingHandler {
    std::string got;
    void OnPing(const char* text) override { got = text; }
};

TEST(ManagerListeners, TheFirstHandlerStaysUntilCleared) {
    CInternalManager manager;
    PingHandler first, second;
    manager.SetPingHandler(&first);
    manager.SetPingHandler(&second);
    manager.DeliverPing("one");
    manager.ClearPingHandler();
    manager.DeliverPing("nobody");
    manager.SetPingHandler(&second);
    manager.DeliverPing("two");
    EXPECT_EQ(first.got, "one");
    EXPECT_EQ(second.got, "two");
}

// Takes the symbols that begin with its letter; its objects are made of nothing but their address.
struct Plugin : IQuotePlugin, ITicSetPlugin {
    explicit Plugin(char letter) : letter(letter) {}
    int CanHandleSymbol(const char* symbol) override { return symbol[0] == letter; }
    IQuote* SubscribeQuote(const char*, IQuoteListener*, int flags) override { return Made(flags); }
    IQuote* SnapQuote(const char*, IQuoteListener*, int flags) override { return Made(flags + 1); }
    int UnsubscribeQuote(const char*, IQuoteListener*) override { return ++released, owns; }
    int UnsubscribeQuote(IQuote*, IQuoteListener*) override { return ++released, owns; }
    ITicSet* SubscribeTics(const char*, ITicListener*, ITicSubscriptionOptions*) override { return nullptr; }
    int UnsubscribeTics(ITicSet*, ITicListener*) override { return ++released, owns; }
    static IQuote* Made(int number) { return reinterpret_cast<IQuote*>(uintptr_t(number) * 16); }
    char letter;
    int owns = 1, released = 0;
};

TEST(ManagerPlugins, TheFirstThatTakesASymbolServesIt) {
    CInternalManager manager;
    Plugin x('X'), otherX('X'), y('Y');
    for (Plugin* plugin : {&y, &x, &otherX}) manager.AddQuotePlugin(plugin);
    EXPECT_EQ(manager.FindQuotePlugin("XYZ"), &x);
    EXPECT_EQ(manager.FindQuotePlugin("IBM"), nullptr);
    EXPECT_TRUE(manager.IsSymbolServed("XYZ"));
    EXPECT_FALSE(manager.IsSymbolServed("IBM"));
    EXPECT_EQ(manager.SubscribeQuote("XYZ", nullptr, 3), Plugin::Made(3));
    EXPECT_EQ(manager.SnapQuote("XYZ", nullptr, 3), Plugin::Made(4));
    EXPECT_EQ(manager.SubscribeQuote("IBM", nullptr, 3), nullptr);

    manager.UnsubscribeQuote("XYZ", nullptr);
    x.owns = 0; // not its quote: the next one is asked
    manager.UnsubscribeQuote("XYZ", nullptr);
    EXPECT_THAT((std::vector{x.released, otherX.released, y.released}), ElementsAre(2, 1, 0));
    manager.RemoveQuotePlugin(&x);
    EXPECT_EQ(manager.FindQuotePlugin("XYZ"), &otherX);
}

TEST(ManagerPlugins, AreNeverAskedWithoutASymbol) {
    struct BarPlugin : IBarSetPlugin {
        int CanHandleSymbol(const char* symbol, IBar::EINTERVAL) override { return symbol[0] == 'X'; }
        IBarSet* SubscribeBars(const char*, IBar::EINTERVAL, IBarListener*, IBarSubscriptionOptions*) override { return nullptr; }
        int UnsubscribeBars(IBarSet*, IBarListener*) override { return 0; }
    } bars;
    CInternalManager manager;
    Plugin x('X');
    manager.AddQuotePlugin(&x);
    manager.AddTicSetPlugin(&x);
    manager.AddBarSetPlugin(&bars);
    EXPECT_FALSE(manager.FindTicSetPlugin(nullptr));
    EXPECT_FALSE(manager.FindBarSetPlugin(nullptr, IBar::kDaily));
    EXPECT_FALSE(manager.IsSymbolServed(nullptr));
    EXPECT_FALSE(manager.SubscribeQuote(nullptr, nullptr, 0));
    EXPECT_FALSE(manager.SnapQuote(nullptr, nullptr, 0));
    manager.UnsubscribeQuote(static_cast<const char*>(nullptr), nullptr);
    EXPECT_EQ(x.released, 0);
}

TEST(ManagerTimes, AreWrittenInTheZoneOfTheSetting) {
    CInternalManager manager;
    const auto format = [&](int zone, int32_t time, int length = 32) {
        manager.SetIntSetting(kSettingTimeZone, zone);
        char buffer[32] = "old";
        manager.FormatTime(time, "%Y-%m-%d %H:%M", "", buffer, length);
        return std::string(buffer);
    };
    std::tm local;
    LocalTime(1234567890, local);
    EXPECT_EQ(format(1, 1234567890), "2009-02-13 23:31");
    EXPECT_EQ(format(1, 1234567890, 5), "2009");
    EXPECT_EQ(format(0, 1234567890), FormatTime("%Y-%m-%d %H:%M", local));
    EXPECT_EQ(format(2, 1234567890), format(0, 1234567890)); // no exchange is named
    EXPECT_EQ(format(7, 1234567890), "");
    EXPECT_EQ(format(1, 0), "");
    char none[8] = "old";
    manager.FormatTime(1234567890, nullptr, "", none, sizeof none);
    EXPECT_STREQ(none, "");
}

struct LiveSet : ILiveSet {
    explicit LiveSet(CInternalManager& manager) : manager(manager) { manager.AddLiveSet(this); }
    ~LiveSet() { manager.RemoveLiveSet(this); }
    void Close() override {
        ++closes;
        inner.reset();
    }
    CInternalManager& manager;
    std::unique_ptr<LiveSet> inner;
    int closes = 0;
};

TEST(Manager, StopClosesEverySetAndTheManagerStartsAgain) {
    CInternalManager manager;
    manager.SetIntSetting(kSettingFeedMask, 0);
    for (int run = 0; run < 2; ++run) {
        manager.Start("user", "secret", 1, 0);
        ITimerHeap* const timers = manager.GetTimerHeap();
        manager.Start("user", "secret", 1, 0); // does nothing
        EXPECT_EQ(manager.GetTimerHeap(), timers);
        LiveSet wrapper(manager), other(manager);
        wrapper.inner = std::make_unique<LiveSet>(manager);
        manager.Stop();
        manager.Stop();
        EXPECT_EQ(wrapper.closes, 1);
        EXPECT_EQ(wrapper.inner, nullptr);
        EXPECT_EQ(other.closes, 1);
        EXPECT_EQ(manager.GetTimerHeap(), nullptr);
    }
}

TEST(Manager, FreesALongBarSetInParts) {
    struct Years : BarSet {
        explicit Years(CInternalManager& manager, int& left, bool canShrink)
            : BarSet(&manager, "XYZ", IBar::EINTERVAL(1), false, 0, 0), m_left(left), m_canShrink(canShrink) {
            CGenericBar bar;
            for (m_left = 0; m_left < 250'000; ++m_left) {
                bar.SetStartTime(60 * (m_left + 1));
                AddBar(bar);
            }
        }
        ~Years() override { m_left = -GetCount(); }
        void ShrinkToCount(uint32_t count, int compact) override {
            if (m_canShrink) BarSet::ShrinkToCount(count, compact);
            m_left = GetCount();
        }
        int& m_left;
        const bool m_canShrink;
    };
    CInternalManager manager;
    manager.SetIntSetting(kSettingFeedMask, 0);
    manager.Start("", "", 1, 0);
    for (const bool canShrink : {true, false}) {
        int left = 0;
        std::vector<std::string> log;
        BarLog listener(log);
        manager.UnsubscribeBars(new Years(manager, left, canShrink), &listener);
        EXPECT_EQ(left, 250'000);
        for (const int next : canShrink ? std::vector{150'000, 50'000, -50'000} : std::vector{-250'000})
            EXPECT_TRUE(PumpFor(10'000, [&] { return left == next; })) << left;
    }
}

TEST(Manager, LocksOnlyWhereSeveralThreadsCall) {
    const struct { int windowMode, setting, singleThreaded; } kCases[] = {{1, 0, 1}, {1, 1, 0}, {0, 0, 0}};
    for (const auto& c : kCases) {
        CInternalManager manager;
        manager.SetIntSetting(kSettingFeedMask, 0);
        manager.SetIntSetting(kSettingLockInWindowMode, c.setting);
        manager.Start("", "", c.windowMode, 0);
        EXPECT_EQ(manager.IsSingleThreaded(), c.singleThreaded);
    }
}

} // namespace
