#include "quillmod/tables/SymbolDefaults.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "quillmod/tests/TableFolder.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

constexpr char kSpecs[] = "|SpecTimezone|Eastern|New York|-300|\n"
                          "|SpecTimezone|Tokyo|Tokyo|540|\n"
                          "|SpecExchange|NYSE|New York||Eastern|Holidays|more|\n"
                          "|SpecExchange|TSE|Tokyo||Tokyo||\n"
                          "|SpecClass|Broken|x|A\\(B\\|C\\)|FL2|NYSE|||0.01||0930 1600|\n" // the bar ends the field
                          "|ChangeDelimiter|;|\n"
                          ";SpecClass;Either;Two roots;\\(AAA\\|BBB\\)-.*+;FL3;TSE;;;0;;0900 1130, 1230 1500;\n"
                          ";SpecClass;Ticks;By field 8;TICK;;NYSE;;;0.25;;;;Long\n"
                          ";SpecClass;Bare;No format;BARE;;NYSE;;;;;\n"
                          ";SpecInstrument;XYZ;The one;;32NDS;NYSE;;;0.5;;0 2400;\r\n"
                          ";SpecClass;Rest;Rest;[A-Z]+;FL2;NYSE;;;0.01;;0930 1600;\n"
                          " ;SpecClass;Indented;no;.*;FL9;TSE;\n";
constexpr char kZones[] = "<KvrExchange><Exg>NYSE</Exg><ExgTimeZone>Eastern</ExgTimeZone><ExgRules>Always</ExgRules>"
                          "<ExgStandardOffset>-300</ExgStandardOffset></KvrExchange>";
constexpr char kRules[] = "<KvrDaylightRule><Key>Always</Key><Minutes>60</Minutes><BeginRule><Type>Day</Type><Month>1</Month><Day>1</Day>"
                          "</BeginRule><EndRule><Type>Day</Type><Month>12</Month><Day>31</Day></EndRule></KvrDaylightRule>";

class Defaults : public testing::Test {
protected:
    void WriteTables() {
        m_folder.Write("PelText/Specs.tab", kSpecs);
        m_folder.Write("calendars.tab",
                       "|DATE|Early|1/1/2016|\n|STRING|SpecCalendar|Holidays|\n|DATE|New Year|1/1/2016|\n|DATE|No|1//2016|\n"
                       "|DATE|Christmas|12/25/2016|\n");
    }
    void WriteZones() {
        m_folder.Write("PelText/KvrExgMap.tab", kZones);
        m_folder.Write("PelText/KvrDaylightRules.tab", kRules);
    }
    std::string Sessions(const char* symbol, int side = 0) {
        std::string text;
        for (int i = 0; i < m_defaults.GetSessionCount(symbol); ++i) {
            int32_t hours[4];
            m_defaults.GetSpecSessionTimes(symbol, hours[0], hours[1], hours[2], hours[3], i, side);
            text += Format("%02d%02d-%02d%02d ", hours[0], hours[1], hours[2], hours[3]);
        }
        return text;
    }
    static bool Soon(const std::function<bool()>& done) { return PumpFor(20000, done); }

    const TableFolder m_folder;
    CSOLSymbolDefaultCollection m_defaults;
};

TEST_F(Defaults, NeedSpecificationsAndCalendars) {
    EXPECT_FALSE(m_defaults.Load(false, 0, false));
    m_folder.Write("PelText/Specs.tab", kSpecs);
    EXPECT_FALSE(m_defaults.Load(false, 0, false));
    EXPECT_TRUE(m_defaults.FindSpecEntry("XYZ"));
    m_folder.Write("calendars.tab", "");
    EXPECT_TRUE(m_defaults.Load(false, 0, false));
}

TEST_F(Defaults, TheInstrumentWinsThenTheFirstClass) {
    WriteTables();
    ASSERT_TRUE(m_defaults.Load(false, 0, false));
    const auto name = [&](const char* symbol) {
        const SymbolSpec* const spec = m_defaults.FindSpecEntry(symbol);
        EXPECT_EQ(spec, m_defaults.FindSpecEntry(symbol)); // the second answer is the kept one
        return spec ? spec->m_name : "";
    };
    EXPECT_EQ(name("XYZ"), "XYZ");
    EXPECT_EQ(name("AAA-X"), "Either");
    EXPECT_EQ(name("BBB-"), "");
    EXPECT_EQ(name("TICK"), "Ticks");
    EXPECT_EQ(name("AAA"), "Rest");
    EXPECT_EQ(name("AAA1"), "");
}

TEST_F(Defaults, TellHowASymbolTradesAndLooks) {
    WriteTables();
    ASSERT_TRUE(m_defaults.Load(false, 0, false));
    EXPECT_EQ(Sessions("AAA-X"), "0900-1130 1230-1500 ");
    EXPECT_EQ(Sessions("AAA-X", 1), "0000-0230 0330-0600 ");
    EXPECT_EQ(Sessions("XYZ", 1), "0500-0500 ");
    EXPECT_EQ(Sessions("TICK"), "");
    EXPECT_EQ(Sessions("?"), "0930-1600 ");
    int32_t hour, minute, end, endMinute, length;
    DaySet days;
    for (const int session : {-1, 4}) {
        m_defaults.GetSpecSessionDetails("AAA-X", hour, minute, end, endMinute, length, days, session, 0);
        EXPECT_EQ(length, 390);
        EXPECT_EQ(days, 62);
    }
    const struct {
        const char* symbol;
        double tick, stored;
        const char *format, *price;
        int index;
    } kCases[] = {{"ABC", 0.01, 0.01, "FL2", " 1.50", 14},  {"AAA-X", 0.001, 0, "FL3", " 1.500", 15},
                  {"XYZ", 1 / 32.0, 0, "32NDS", "116", 25}, {"TICK", 0.25, 0.25, "FL2", "1.5", -1},
                  {"BARE", 0.01, 0, "FL2", "1.5", -1},      {"?", 0.01, 0, "FL2", "1.5", -1}};
    for (const auto& c : kCases) {
        EXPECT_DOUBLE_EQ(m_defaults.GetMinimumTick(c.symbol), c.tick) << c.symbol;
        EXPECT_DOUBLE_EQ(m_defaults.GetMinimumTickValue(c.symbol), c.stored) << c.symbol;
        EXPECT_EQ(m_defaults.GetPriceFormatText(c.symbol), c.format) << c.symbol;
        EXPECT_EQ(m_defaults.FormatSymbolPrice(c.symbol, 1.5, 0, {}), c.price) << c.symbol;
        EXPECT_EQ(m_defaults.GetSymbolPriceFormatIndex(c.symbol), c.index) << c.symbol;
    }
    EXPECT_EQ(m_defaults.GetSpecDescription("XYZ"), "The one");

    const ICalendar* const calendar = m_defaults.GetSymbolCalendar("XYZ");
    ASSERT_TRUE(calendar && calendar->GetDateCount() == 2);
    int32_t year, month, day;
    EXPECT_STREQ(calendar->GetDate(1, year, month, day), "Christmas");
    EXPECT_EQ(year * 10000 + month * 100 + day, 20161225);
    EXPECT_EQ(calendar->GetDate(2, year, month, day), nullptr);
    EXPECT_EQ(m_defaults.GetSymbolCalendar("AAA-X"), m_defaults.GetCalendar("")); // dates before any name
    EXPECT_EQ(m_defaults.GetSymbolCalendar("?"), nullptr);
}

TEST_F(Defaults, ListExchangesWithWhatOtherTablesAdd) {
    WriteTables();
    m_folder.Write("DelayPeriod.tab",
                   "<ListExchg>NYSE</ListExchg><DelayPeriod>20</DelayPeriod><ListExchg>NEW</ListExchg><DelayPeriod>5</DelayPeriod>");
    m_folder.WriteImploded("dksvcice.tab", "|STRING|Title|Kvr SERVICE Table|\n|ACODE|x|NYSE|From the services|1|1|\n");
    ASSERT_TRUE(m_defaults.Load(false, 0, false));
    ASSERT_EQ(m_defaults.GetExchangeCount(), 3);
    const int nyse = m_defaults.GetExchangeIndex("NYSE"), other = m_defaults.GetExchangeIndex("NEW");
    EXPECT_STREQ(m_defaults.GetExchangeName(nyse, true), "NYSE");
    EXPECT_STREQ(m_defaults.GetExchangeDescription(nyse), "From the services");
    EXPECT_STREQ(m_defaults.GetExchangeTimeZoneName(nyse), "Eastern");
    EXPECT_STREQ(m_defaults.GetExchangeCalendarName(nyse), "Holidays");
    EXPECT_STREQ(m_defaults.GetExchangeExtra(nyse), "more");
    EXPECT_EQ(m_defaults.GetExchangeDelay(nyse), 20);
    EXPECT_EQ(m_defaults.GetExchangeDelay(m_defaults.GetExchangeIndex("TSE")), -1);
    EXPECT_STREQ(m_defaults.GetExchangeName(other, true), "");
    EXPECT_STREQ(m_defaults.GetExchangeName(other, false), "NEW");
    EXPECT_STREQ(m_defaults.GetExchangeName(-1, false), "");
    EXPECT_EQ(m_defaults.GetExchangeName(3, false), nullptr);
    EXPECT_EQ(m_defaults.GetExchangeDelay(-1), -1);
    EXPECT_EQ(m_defaults.GetExchangeDelay(3), 0);
    int32_t offset = 7, summer = 7;
    m_defaults.GetExchangeZone(3, offset, summer);
    EXPECT_EQ(offset + summer, 14);
    m_defaults.GetExchangeZone(nyse, offset, summer);
    EXPECT_EQ(offset, -300);
    EXPECT_EQ(summer, 1);
}

TEST_F(Defaults, OffsetsComeFromTheExchangeMapElseFromTheSpecifications) {
    WriteTables();
    ASSERT_TRUE(m_defaults.Load(false, 0, false));
    EXPECT_EQ(m_defaults.GetExchangeOffset("TSE"), 540);
    EXPECT_EQ(m_defaults.GetExchangeOffsetAt(0, "TSE"), -1);
    EXPECT_TRUE(m_defaults.HasNoSummerTimeRule("TSE"));
    EXPECT_FALSE(m_defaults.HasNoSummerTimeRule("NYSE") || m_defaults.HasNoSummerTimeRule("?"));

    WriteZones();
    CSOLSymbolDefaultCollection mapped;
    SetTestClock(1458000000);
    ASSERT_TRUE(mapped.Load(false, 0, false));
    EXPECT_EQ(mapped.GetExchangeOffset("NYSE"), -240);
    EXPECT_EQ(mapped.GetExchangeOffset("TSE"), 0); // not on the map
    EXPECT_EQ(mapped.GetTimeZone("Eastern")->m_offset, -240);
    EXPECT_EQ(mapped.GetSymbolExchangeOffsetAt(1458000000, "XYZ"), -240);
    EXPECT_EQ(mapped.GetSymbolExchangeOffsetAt(1458000000, "AAA-X"), -1);
    EXPECT_EQ(mapped.GetSymbolExchangeOffsetAt(1458000000, "?"), 0);
    EXPECT_TRUE(mapped.IsSummerTimeForSymbol(1458000000, "XYZ"));
    EXPECT_FALSE(mapped.IsSummerTimeForSymbol(1458000000, "AAA-X"));
    ClearTestClock();
}

TEST_F(Defaults, SessionGroupsReplaceASpecificationsOwnHours) {
    WriteTables();
    m_folder.Write("Sessions.tab", "<SessionGroup name='Long'>\n<Session start='2000' end='0400' days='M'/>\n</SessionGroup>");
    ASSERT_TRUE(m_defaults.Load(false, 0, false));
    EXPECT_EQ(Sessions("TICK"), "2000-0400 ");
    EXPECT_EQ(Sessions("TICK", 1), "0100-0900 ");
    CSOLSymbolDefaultCollection without;
    ASSERT_TRUE(without.Load(false, 0, true));
    EXPECT_EQ(without.GetSessionCount("TICK"), 0);
}

TEST_F(Defaults, TakeOverTablesThatChangeAndKeepWhatIsOut) {
    WriteTables();
    m_folder.Write("PelText/DelayPeriod.tab", "<ListExchg>NYSE</ListExchg><DelayPeriod>20</DelayPeriod>");
    ASSERT_TRUE(m_defaults.Load(true, 0, false));
    const SymbolSpec* const old = m_defaults.FindSpecEntry("XYZ");
    const ICalendar* const calendar = m_defaults.GetCalendar("Holidays");
    EXPECT_FALSE(m_defaults.FindSpecEntry("AAA1"));

    m_folder.Write("PelText/Specs.tab", "|SpecExchange|NYSE|New York|\n|SpecClass|All|All|.*|FL1|NYSE|\n");
    EXPECT_TRUE(Soon([&] { return m_defaults.FindSpecEntry("XYZ")->m_name == "All"; }));
    EXPECT_EQ(old->m_description, "The one");
    EXPECT_TRUE(Soon([&] { return m_defaults.GetExchangeDelay(m_defaults.GetExchangeIndex("NYSE")) == 20; }));
    EXPECT_FALSE(m_defaults.FindSpecEntry("AAA1")); // what matched nothing once stays so

    m_folder.Write("calendars.tab", "|STRING|SpecCalendar|Holidays|\n");
    EXPECT_TRUE(Soon([&] { return m_defaults.GetCalendar("Holidays")->GetDateCount() == 0; }));
    EXPECT_EQ(calendar->GetDateCount(), 2);

    EXPECT_EQ(m_defaults.CreateSplitContainer("XYZ")->GetSplitCount(), 0);
    m_folder.Write("corpacts.tab", "20050307\nSTK:XYZ,1/2\n"); // was not there before
    EXPECT_TRUE(Soon([&] { return m_defaults.CreateSplitContainer("XYZ")->GetSplitCount() == 1; }));
    m_folder.Write("PelText/tsxbrokernames.tab", "<tsxbrokerid>1</tsxbrokerid><tsxbrokerdesc>One</tsxbrokerdesc>");
    std::string name;
    EXPECT_TRUE(Soon([&] { return m_defaults.GetTsxBrokerName(1, name); }));
    m_folder.Write("PelText/tsxbrokernames.tab", "torn <");
    m_folder.Write("rtdelcode.tab", "|RTDELCODE|NYSE|x|1|2|3|\n");
    EXPECT_TRUE(Soon([&] { return m_defaults.GetRtDelCodeSecond("NYSE") == 2; }));
    EXPECT_TRUE(m_defaults.GetTsxBrokerName(1, name));
}

} // namespace
