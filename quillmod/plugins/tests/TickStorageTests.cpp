#include "quillmod/plugins/ticks/TickStorage.h"

#include <gtest/gtest.h>

namespace {

constexpr int32_t At(int day, int hour, int minute = 0) { return day * kSecondsPerDay + hour * kSecondsPerHour + minute * 60; }

TEST(SessionWindow, KnowsItsHoursAlsoAcrossMidnight) {
    const SessionWindow day(930, 1600), night(1800, 600);
    EXPECT_TRUE(day.IsInSession(At(9, 9, 30)) && night.IsInSession(At(9, 6) - 1) && SessionWindow(0, 2359).IsInSession(At(9, 24) - 1));
    EXPECT_FALSE(day.IsInSession(At(9, 16)) || night.IsInSession(At(9, 12)));
    EXPECT_EQ(day.LastSessionBefore(At(9, 9, 30)), (TimeSpan{At(8, 9, 30), At(8, 16)}));
    EXPECT_EQ(day.LastSessionBefore(At(9, 12)), (TimeSpan{At(9, 9, 30), At(9, 12)}));
    EXPECT_EQ(night.LastSessionBefore(At(9, 12)), (TimeSpan{At(8, 18), At(9, 6)}));

    for (const char* text : {"XYZ{0930-1600", "XYZ{0000-2400}"}) EXPECT_EQ(ParseSessionSymbol(text)->base, "XYZ") << text;
    for (const char* text : {"XYZ{2500-2600}", "XYZ{0930-1060}", "XYZ{930-1600}", "XYZ{09300-1600}", "{0930-1600}", "XYZ{0930", "XYZ",
                             "ABCDEFGHIJKLMNOPQRSTUVWX{0930-1600}"})
        EXPECT_FALSE(ParseSessionSymbol(text)) << text;
}

TEST(RequestBuilders, AskForWhatLiesBeforeTheAnchor) {
    const SessionWindow window(930, 1600);
    const DateRangeRequestBuilder range(window, At(8, 12));
    EXPECT_EQ(range.NextRequest(At(9, 9, 30)), (TickRequest{{At(8, 12), At(8, 16)}}));
    EXPECT_FALSE(range.NextRequest(At(8, 12)));

    const TickBackToDateRangeRequestBuilder hours(window, 1);
    EXPECT_EQ(hours.NextRequest(At(9, 20)), (TickRequest{{At(9, 12), At(9, 16)}}));
    EXPECT_EQ(hours.NextRequest(At(9, 12)), (TickRequest{{At(9, 9, 30), At(9, 12)}}));

    TickBackRequestBuilder count(window, 2500);
    EXPECT_EQ(count.NextRequest(At(9, 20)), (TickRequest{{0, At(9, 16)}, 2000}));
    count.AddToRemaining(-2000);
    EXPECT_EQ(count.NextRequest(At(9, 10)), (TickRequest{{0, At(9, 10)}, 500}));
}

// Three trades a second, numbered by their size, of which a request gets its part.
class Server : public ITicSet {
public:
    Server(int32_t first, const TickRequest& request) : ITicSet(1) {
        for (int32_t time = std::max(first, request.span.from); time < request.span.to; ++time)
            for (int i = 0; i < 3; ++i) m_ticks.emplace_back(time, 1, time * 3 + i);
        while (request.count > 0 && GetCount() > request.count) m_ticks.pop_front();
    }
    const char* GetSymbol() const override { return ""; }
    int GetCount() const override { return int(m_ticks.size()); }
    ITic* GetTic(int index) const override { return &m_ticks[size_t(index)]; }
    int RequestTicsBefore(int32_t, int) override { return 0; }
    int RequestTicsFrom(int32_t) override { return 0; }
    int IsMoreAvailable() const override { return 0; }
    void ShrinkToTime(int32_t, bool) override {}
    void ShrinkToCount(uint32_t, bool) override {}
    int32_t GetLastTime() const override { return m_ticks.back().GetTime(); }
    int32_t GetFirstTime() const override { return m_ticks.front().GetTime(); }
    int IsComplete() const override { return 1; }
    int GetLastError() const override { return 0; }

private:
    mutable std::deque<LiteTick> m_ticks;
};

TEST(TickStorage, NoSecondIsSplitByCountsOrByShrinking) {
    constexpr int32_t kFirst = 100, kEnd = 2000;
    TicSubscriptionOptions options;
    options.SetTicCount(2003).SetEndTime(kEnd);
    TickStorage storage({0, 0}, options, false);
    const auto load = [&] {
        while (const auto request = storage.NextRequest()) {
            const Server answer(kFirst, *request);
            storage.BeginAnswer(answer);
            storage.AddHistory(answer);
        }
        int number = kEnd * 3 - int(storage.GetTicks().size());
        EXPECT_TRUE(std::ranges::all_of(storage.GetTicks(), [&](const LiteTick& tick) { return tick.GetTradeSize() == number++; }));
        return storage.GetTicks().size();
    };
    EXPECT_EQ(load(), 2004u);
    storage.ShrinkToCount(10);
    ASSERT_TRUE(storage.RequestTicksBack(storage.GetTicks().front().GetTime(), 1));
    EXPECT_EQ(load(), 12u);
    ASSERT_TRUE(storage.RequestTicksBack(storage.GetTicks().front().GetTime(), 100000));
    EXPECT_EQ(load(), size_t(kEnd - kFirst) * 3);
    EXPECT_TRUE(storage.IsAtEnd());
}

} // namespace
