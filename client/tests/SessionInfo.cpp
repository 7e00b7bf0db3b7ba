#include "client/refdata/SessionInfo.h"

#include "client/tests/Times.h"

#include <gtest/gtest.h>

namespace {

std::string Describe(const SessionInfo& sessions) { return sessions.GetOpen().FormatShort() + " " + sessions.GetClose().FormatShort(); }

struct Hours : SessionInfo {
    explicit Hours(const std::string& text, uint8_t kinds = 1) { createSessions(text, kinds); }
    std::string Find(ETime time, bool forward) {
        Seek(time, forward);
        return Describe(*this);
    }
};

} // namespace

TEST(SessionInfo, FindsTheSessionAroundATime) {
    Hours hours(SessionInfo::kDefaultSessions); // 9 December 2005 is a Friday
    EXPECT_EQ(hours.Find(At(20051210, 12), true), "12/12/05,09:30 12/12/05,16:00");
    EXPECT_EQ(hours.Find(At(20051210, 12), false), "12/09/05,09:30 12/09/05,16:00");
    EXPECT_EQ(hours.Find(At(20051208, 16), true), "12/08/05,09:30 12/08/05,16:00") << "just at the close";
    EXPECT_EQ(hours.Find(At(20051208, 16), false), "12/07/05,09:30 12/07/05,16:00");
    EXPECT_EQ(hours.Find(At(20051212, 8), false), "12/09/05,09:30 12/09/05,16:00") << "the week before";
    hours.StepForward();
    EXPECT_EQ(Describe(hours), "12/12/05,09:30 12/12/05,16:00");
    EXPECT_EQ(hours.GetNextOpen(), At(20051213, 9, 30));
    hours.StepBack();
    EXPECT_EQ(Describe(hours), "12/09/05,09:30 12/09/05,16:00");
    EXPECT_EQ(hours.GetNextOpen(), ETime());
    EXPECT_EQ(hours.Find(At(19961225, 12), true), "12/26/96,09:30 12/26/96,16:00") << "a holiday";
    EXPECT_TRUE(hours.AllLengthsDivisibleBy(30));
    EXPECT_FALSE(hours.AllLengthsDivisibleBy(60));
    EXPECT_FALSE(hours.AllLengthsDivisibleBy(0));
    EXPECT_EQ(hours.GetRegularSession().start, 570);
}

TEST(SessionInfo, KnowsSessionsThatPassMidnight) {
    Hours futures("18010101{62[-17:00,16:00,1]}\n20051204H\n");
    EXPECT_EQ(futures.Find(At(20051206, 20), true), "12/06/05,17:00 12/07/05,16:00");
    EXPECT_EQ(futures.Find(At(20051205, 12), true), "12/05/05,17:00 12/06/05,16:00") << "Monday's session would open on a holiday";
    Hours night("18010101{62[16:00,09:00,2]}\n", 2);
    EXPECT_EQ(night.Find(At(20051206, 20), true), "12/06/05,16:00 12/07/05,09:00");
    EXPECT_EQ(Hours("18010101{62[16:00,09:00,2]}\n", 1).Find(At(20051206, 20), true), "12/11/05,00:00 12/11/05,00:00")
        << "a week without sessions of that kind";
}

TEST(SessionInfo, OneDayDefinitionsHoldForTheirDayOnly) {
    Hours hours("18010101{62[9:30,16:00,1]}\n20051125P{2[9:30,13:00,1]}\n20051223P\n20060102{62[8:00,15:00,1]}\n");
    EXPECT_EQ(hours.Find(At(20051124, 12), true), "11/24/05,09:30 11/24/05,16:00");
    EXPECT_EQ(hours.Find(At(20051125, 12), true), "11/25/05,09:30 11/25/05,13:00");
    EXPECT_EQ(hours.Find(At(20051128, 12), true), "11/28/05,09:30 11/28/05,16:00");
    EXPECT_EQ(hours.Find(At(20051223, 12), true), "12/23/05,09:30 12/23/05,13:00") << "repeats the last one-day definition";
    EXPECT_EQ(hours.Find(At(20060103, 12), true), "01/03/06,08:00 01/03/06,15:00");
}

TEST(SessionInfo, BearsDamagedTexts) {
    for (const char* text :
         {"", "\n\n", "x", "18010101", "18010101{", "18010101{62[", "18010101{62[9:30", "18010101}{62[,]}", "18010101{62{62[9:30,16:00,1]}",
          "99999999{127[99999999999:99,-99999999999:99,1]}", "18010101[9:30,16:00,1]"}) {
        Hours hours(text);
        hours.Seek(At(20051206, 20), true);
        for (int i = 0; i < 20; ++i) hours.StepForward();
        for (int i = 0; i < 40; ++i) hours.StepBack();
        EXPECT_LE(hours.GetOpen(), hours.GetClose()) << text;
        EXPECT_LT(hours.GetOpen(), At(20051206)) << text;
    }
    EXPECT_EQ(SessionInfo().GetOpen(), ETime());
}
