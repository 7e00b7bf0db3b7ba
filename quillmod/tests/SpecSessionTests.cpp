#include "quillmod/tables/SessionManager.h"
#include "quillmod/tables/SymbolSpec.h"

#include "platform/core/include/Services.h"

#include <gtest/gtest.h>

namespace {

constexpr int kTable = CSpecSession::kTableSide, kUtc = CSpecSession::kShiftedSide;
int s_failures;

std::string Show(const CSpecSession& session, int side) {
    return Format("%02d%02d-%02d%02d %d/%d", session.getStartHour(side), session.getStartMinute(side), session.getEndHour(side),
                  session.getEndMinute(side), session.getLength(), session.getDays(side));
}
std::string Show(const std::vector<CSpecSession>& sessions) {
    std::string text;
    for (const CSpecSession& session : sessions) text += Show(session, kTable) + ";";
    return text;
}

class Sessions : public testing::Test {
protected:
    Sessions() { s_failures = 0; }
    ~Sessions() override { SetCheckHook(m_old); }
    const CheckHook m_old = SetCheckHook([](const char*, int, const char*, const char*) { ++s_failures; });
};

TEST_F(Sessions, DaySetsAreWords) {
    EXPECT_EQ(CSpecSession::parse("M T W Th F"), 62);
    EXPECT_EQ(CSpecSession::parse(" su  S"), 65);
    EXPECT_EQ(CSpecSession::parse("TH"), 16);
    EXPECT_EQ(CSpecSession::parse(""), 0);
    EXPECT_EQ(s_failures, 0);
    EXPECT_EQ(CSpecSession::parse("m x f"), 34);
    EXPECT_EQ(s_failures, 1);
}

TEST_F(Sessions, KnowTheirEndAndTheirHoursInUtc) {
    CSpecSession session;
    EXPECT_EQ(Show(session, kTable), "0000-2400 1440/62");
    session.setByLength(1380, 120, 2, kTable);
    EXPECT_EQ(Show(session, kTable), "2300-0100 120/2");
    EXPECT_TRUE(session.wrapsMidnight());
    const struct {
        int start, end, days, offset;
        const char* utc;
    } kCases[] = {{570, 960, 62, -300, "1430-2100 390/62"}, {1080, 60, 62, 0, "1800-0100 420/62"},
                  {600, 600, 62, 0, "1000-1000 1440/62"},   {60, 120, 2, 120, "2300-2400 60/1"},
                  {1200, 1260, 66, -600, "0600-0700 60/5"}, {0, 1440, 62, 120, "2200-2200 1440/31"}};
    for (const auto& c : kCases) {
        session.setByEnd(c.start, c.end);
        session.setDays(c.days);
        session.shiftSide(c.offset);
        EXPECT_EQ(Show(session, kUtc), c.utc);
    }
    EXPECT_EQ(CSpecSession::minutesFromHhmm("0930"), 570);
    EXPECT_EQ(CSpecSession::minutesFromHhmm("2147483647"), 99 * 60 + 99);
    EXPECT_EQ(CSpecSession::minutesFromHhmmShifted("0100", 120), 1380);
    EXPECT_EQ(CSpecSession::minutesFromHhmmShifted("2330", -120), 90);
}

TEST_F(Sessions, OfASpecificationAreOneToFour) {
    const struct {
        const char* text;
        int count;
        const char* last;
    } kCases[] = {{"0930 1600", 1, "0930-1600 390/62"},
                  {"0 2400 and more", 1, "0000-2400 1440/62"},
                  {"0830 1130,,1300", 2, "1300-2400 660/62"},
                  {"1 2,2 3,3 4,4 5,5 6", 4, "0004-0005 1/62"},
                  {"", 0, ""}};
    for (const auto& c : kCases) {
        SymbolSpec spec;
        spec.ParseSessionText(c.text, 0);
        EXPECT_EQ(spec.m_sessionCount, c.count) << c.text;
        EXPECT_EQ(c.count ? Show(spec.m_sessions[c.count - 1], kTable) : "", c.last);
    }
}

TEST_F(Sessions, ComeInNamedGroups) {
    SessionManager manager("<Sessions><SessionGroup name='Day'><Session start=0930 end=1700 length=390 days='M F'/>"
                           "<Session start=2200 end=0200/></SessionGroup>"
                           "<SessionGroup name='Day'><Session start=1 end=2/></SessionGroup>"
                           "<sessiongroup NAME='day'><session START=0930 END=0930/></sessiongroup><SessionGroup name='open'></Sessions>");
    EXPECT_TRUE(manager.Parse());
    EXPECT_EQ(Show(manager.getSessions("Day")), "0930-1600 390/34;2200-0200 240/62;");
    EXPECT_EQ(Show(manager.getSessions("day")), "0930-0930 1440/62;");
    EXPECT_TRUE(manager.getSessions("open").empty() && manager.getSessions("other").empty());
    EXPECT_EQ(s_failures, 0);
}

TEST_F(Sessions, ReportWhatIsMissingAndGoOn) {
    SessionManager manager("<SessionGroup name=A><Session end=1/><Session start=1/><Session start=1 length=0/><Session start=0 length=5/>"
                           "</SessionGroup></SessionGroup><SessionGroup><SessionGroup name=B></SessionGroup>");
    EXPECT_TRUE(manager.Parse());
    EXPECT_EQ(Show(manager.getSessions("A")), "0000-0005 5/62;");
    EXPECT_EQ(s_failures, 5);
}

} // namespace
