#include "client/operators/bars/TimeIndex.h"

#include "client/operators/bars/OpTimeBins.h"
#include "client/tests/Times.h"
#include "tests/support/ScriptedSession.h"

#include <gtest/gtest.h>

namespace {

OpRequest Request(uint32_t interval, ETime start, uint16_t sessions) {
    OpRequest request;
    request.SetInterval({interval, sessions, 1});
    request.TimeRange().SetTime0(start);
    return request;
}

} // namespace

TEST(TimeIndex, SeriesOfEqualIntervalsShareOneCalendar) {
    ScriptedSession session;
    const uint16_t hours = uint16_t(TheRefData().sessions.AddSessionText("18010101{62[9:30,16:00,1]}\n"));
    const uint16_t others = uint16_t(TheRefData().sessions.AddSessionText("18010101{62[9:00,15:00,1]}\n"));
    auto first = std::make_unique<TimeIndex>();
    TimeIndex second, third;
    ASSERT_TRUE(first->Init(Request(5 * ETime::kMinute, At(20051209, 10, 2), hours), session));
    ASSERT_TRUE(second.Init(Request(5 * ETime::kMinute, At(20060103, 12), hours), session));
    ASSERT_TRUE(third.Init(Request(5 * ETime::kMinute, At(20060103, 12), others), session));
    EXPECT_EQ(session.GetOperatorMgr().Count(), 2u);

    bool approximate = true;
    EXPECT_EQ(first->GetIndex(At(20051209, 10, 2), &approximate), 0);
    EXPECT_FALSE(approximate);
    EXPECT_EQ(second.GetIndex(At(20051212, 9, 34), &approximate), 72) << "the numbers are the calendar's own";
    EXPECT_EQ(second.GetIndex(At(20051210, 12), &approximate), 71);
    EXPECT_TRUE(approximate);
    uint32_t time = 0;
    ASSERT_TRUE(first->GetETime(72, TRecordSet::OpenTime, &time));
    EXPECT_EQ(ETime(time), At(20051212, 9, 30));
    ASSERT_TRUE(first->GetETime(72, TRecordSet::CloseTime, &time));
    EXPECT_EQ(ETime(time), At(20051212, 9, 35));
    EXPECT_TRUE(first->GetETime(first->GetIndex(ETime(5)), TRecordSet::OpenTime, &time)) << "far outside the calendar";
    EXPECT_FALSE(first->GetETime(INT32_MAX, TRecordSet::OpenTime, &time));

    first.reset();
    session.Step();
    ASSERT_TRUE(second.GetETime(0, TRecordSet::OpenTime, &time)) << "the calendar lives as long as anybody needs it";
    EXPECT_EQ(ETime(time), At(20051209, 10));
}

TEST(TimeIndex, AnswersNothingWithoutACalendar) {
    TimeIndex index;
    uint32_t time = 0;
    EXPECT_EQ(index.GetIndex(At(20051209)), 0);
    EXPECT_FALSE(index.GetETime(0, TRecordSet::OpenTime, &time));
    {
        ScriptedSession session;
        const uint16_t hours = uint16_t(TheRefData().sessions.AddSessionText("18010101{62[9:30,16:00,1]}\n"));
        ASSERT_TRUE(index.Init(Request(ETime::kDaily, At(20051209), hours), session));
    }
    EXPECT_EQ(index.GetIndex(At(20051209)), 0) << "the session has ended first";
    EXPECT_FALSE(index.GetETime(0, TRecordSet::OpenTime, &time));
}

TEST(OpTimeBins, ReadsLikeAnyOtherSeries) {
    ScriptedSession session;
    const uint16_t hours = uint16_t(TheRefData().sessions.AddSessionText("18010101{62[9:30,16:00,1]}\n"));
    OpRequest request = Request(ETime::kDaily, At(20051209, 12), hours);
    request.SetType(OP_TIMEBINS);
    const std::unique_ptr<TRecordSet> set(session.CreateTRecordSetFromExpr(request, TRecordSet::Slides));
    ASSERT_TRUE(set);
    ASSERT_TRUE(set->Init(3, 0));
    int32_t first = 0, last = 0;
    EXPECT_EQ(set->GetRecRange(&first, &last), 3);
    EXPECT_EQ(first, -2);
    const int16_t open = set->GetFieldIx("Open Time");
    uint32_t time = 0;
    ASSERT_TRUE(set->GetRecDWord(-1, open, &time));
    EXPECT_EQ(ETime(time), At(20051208, 9, 30));
    EXPECT_FALSE(set->GetRecDWord(-1, 4, &time));
    EXPECT_EQ(set->GetFieldIx("Close"), -1);
    EXPECT_STREQ(set->GetOperatorClassName(), "OpTimeBins");
}
