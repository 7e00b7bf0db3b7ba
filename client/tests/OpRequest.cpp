#include "client/operators/OpRequest.h"

#include "ECommon/Globals.h"
#include "client/include/Formula.h"

#include <gtest/gtest.h>

namespace {

ETime At(int year, int month, int day, int hours = 0, int minutes = 0) {
    ETime time;
    time.SetYMD(year, month, day);
    time.SetHMS(hours, minutes, 0);
    return time;
}

TEST(OpRequest, FindsTypeSymbolAndInterval) {
    const CGlobals globals;
    const struct {
        const char* text;
        int type; // 0: refused
        const char* symbol;
        uint32_t interval = ETime::kDaily;
        int sessions = 1;
    } cases[] = {
        {"XYZ", OP_DAILYBAR, "XYZ"},
        {"XYZ,D", OP_DAILYBAR, "XYZ"},
        {"XYZ,5", OP_BAR, "XYZ", 150},
        {"XYZ,-5", OP_BAR, "XYZ", 150},
        {"XYZ,T", OP_BASALES, "XYZ", 0},
        {"XYZ,0", OP_BASALES, "XYZ", 0},
        {"XYZ,weekly", OP_WMQYBAR, "XYZ", ETime::kWeekly},
        {"XYZ,Y", OP_WMQYBAR, "XYZ", ETime::kYearly},
        {"XYZ,2000", OP_WMQYBAR, "XYZ", 60000},
        {"XYZ,99999999999", OP_WMQYBAR, "XYZ", UINT32_MAX / 30 * 30},
        {"XYZ,D:2", OP_DAILYBAR, "XYZ", ETime::kDaily, 2},
        {"XYZ,15:259", OP_BAR, "XYZ", 450, 3},
        {"XYZ,15:", OP_BAR, "XYZ", 450},
        {"XYZ,?", OP_DAILYBAR, "XYZ"},
        {"XYZ  ,D ", OP_DAILYBAR, "XYZ "},
        {"NYSE:IBM,5", OP_BAR, "NYSE:IBM", 150},
        {"$IRX", OP_DAILYBAR, "$IRX"},
        {"XYZ / ABC,D", OP_DIV, "XYZ,ABC"},
        {"XYZ - ABC * 2,5", OP_SUB, "XYZ,ABC * 2", 150},
        {"XYZ -ABC", OP_DAILYBAR, "XYZ -ABC"},
        {"XYZ | ABC", OP_VBAR, "XYZ,ABC"},
        {"(XYZ + ABC),5", OP_GROUP, "(XYZ + ABC)", 150},
        {"(XYZ) + (ABC)", OP_ADD, "(XYZ),(ABC)"},
        {"(XYZ + IBM) / 2,D", OP_DIV, "(XYZ + IBM),2"},
        {"rsi(XYZ,14),5", 20, "rsi(XYZ,14)", 150},
        {"MA(XYZ - ABC,Close,20,0),D", OP_MA, "MA(XYZ - ABC,Close,20,0)"},
        {"FOO(XYZ),D", OP_DAILYBAR, "FOO(XYZ)"},
        {"1.5e-3", OP_CONSTANT, "1.5e-3"},
        {"5.", OP_CONSTANT, "5."},
        {"e5", OP_DAILYBAR, "e5"},
        {"1.2.3", OP_DAILYBAR, "1.2.3"},
        {"1e", OP_DAILYBAR, "1e"},
        {"", 0},
        {" XYZ", 0},
        {"-5", 0},
        {"=XYZ", 0},
    };
    for (const auto& c : cases) {
        OpRequest request;
        ASSERT_EQ(request.Parse(c.text), c.type != 0) << c.text;
        if (!c.type) continue;
        EXPECT_EQ(request.GetType(), c.type) << c.text;
        EXPECT_STREQ(request.GetSymbol(), c.symbol) << c.text;
        EXPECT_EQ(request.GetInterval().eTime, c.interval) << c.text;
        EXPECT_EQ(request.GetInterval().ySessionMap, c.sessions) << c.text;
        EXPECT_STREQ(request.GetExpression(), c.text);
    }
    OpRequest request;
    EXPECT_FALSE(request.Parse(std::string(20000, 'X').c_str()));
}

TEST(OpRequest, TellsTheBracketsThatAreMeant) {
    const struct {
        const char *formula, *counted;
    } cases[] = {
        {"IBM * 2 - XYZ", "IBM * (2 - XYZ)"},
        {"IBM - XYZ - ABC", "IBM - (XYZ - ABC)"},
        {"A / B * C + D", "A / (B * (C + D))"},
        {"(IBM - XYZ) / ABC - MA(XYZ - A - B,5)", "(IBM - XYZ) / (ABC - MA(XYZ - (A - B),5))"},
        {"(IBM - XYZ - ABC) / 2", "(IBM - (XYZ - ABC)) / 2"},
        {"2 * (A * 2 + B)", "2 * (A * (2 + B))"},
        {"(A + B) / (C", ""},
        {"A + B - C", ""},
        {"A - B * C", ""},
        {"A * B / C", ""},
        {"(A - B) - C", ""},
        {"IBM", ""},
        {"", ""},
        {"A -", ""},
    };
    for (const auto& row : cases) EXPECT_EQ(CountedAs(row.formula), row.counted) << row.formula;
}

TEST(OpRequest, NamesTheSymbolsOfAFormula) {
    using Symbols = std::vector<std::string>;
    const CGlobals globals;
    EXPECT_EQ(SymbolsOf("NYSE:XYZ,5"), Symbols({"NYSE:XYZ"}));
    EXPECT_EQ(SymbolsOf("(XYZ + 2 * (VOD-LSE - $INDU)) / 2,D"), Symbols({"XYZ", "VOD-LSE", "$INDU"}));
    EXPECT_EQ(SymbolsOf("MA(XYZ - ABC,Close,20,0),D"), Symbols({"XYZ", "ABC"}));
    EXPECT_EQ(SymbolsOf("-"), Symbols());
}

TEST(OpRequest, ASignNeedsABlankBehindItOnlyWithTheSetting) {
    CGlobals globals;
    globals.m_bAkExpr_RequireSpaAfterOps = 0;
    OpRequest request;
    ASSERT_TRUE(request.Parse("XYZ / ABC,D"));
    EXPECT_STREQ(request.GetSymbol(), "XYZ, ABC");
    ASSERT_TRUE(request.Parse("XYZ -ABC"));
    EXPECT_EQ(request.GetType(), OP_SUB);
}

TEST(OpRequest, ReadsTheTimeRange) {
    const CGlobals globals;
    const ETime now = At(2016, 2, 1, 12, 30);
    const struct {
        const char* parms;
        int type;
        ETime begin, end;
    } cases[] = {
        {"", ETimeRange::ETRT_NRECS, 10, now},
        {"&BegDate=01/02/2016&EndDate=01/31/2016", ETimeRange::ETRT_RANGE, At(2016, 1, 2) + 10, At(2016, 1, 31, 12, 30)},
        {"&BegDate=01/02/2016&BegTime=9:30&EndTime=1600", ETimeRange::ETRT_RANGE, At(2016, 1, 2, 9, 30), At(2016, 2, 1, 16)},
        {"&BegETime=3000000000&EndETime=3000000030&EndDate=01/31/2016", ETimeRange::ETRT_RANGE, 3000000000u, 3000000030u},
        {"&FilterVol=7,8&EndDate=01/31/2016", ETimeRange::ETRT_NRECS, 10, At(2016, 1, 31, 12, 30)},
    };
    for (const auto& c : cases) {
        OpRequest request(now);
        ASSERT_TRUE(request.Parse((std::string("XYZ,D,") + c.parms).c_str()));
        const ETimeRange& range = request.GetTimeRange();
        EXPECT_STREQ(request.GetParms(), c.parms);
        EXPECT_EQ(range.type, c.type) << c.parms;
        EXPECT_EQ(range.eTimeA, c.begin) << c.parms << " " << range.eTimeA.Format();
        EXPECT_EQ(range.eTimeZ, c.end) << c.parms << " " << range.eTimeZ.Format();
        EXPECT_EQ(range.eTime0, c.end) << c.parms;
    }
}

TEST(OpRequest, IntervalTextsReadBack) {
    const struct {
        const char *text, *shortForm, *longForm;
    } cases[] = {{"XYZ,D:2", "D:2", ", Daily (all sessions)"},       {"XYZ,W", "W", ", Weekly"}, {"XYZ,5", "5", ", 5 minute"},
                 {"XYZ,60:3", "60:3", ", 60 minute (all sessions)"}, {"XYZ,T", "0", ", Ticks"},  {"XYZ,Q", "Q", ", Quarterly"}};
    for (const auto& c : cases) {
        OpRequest request, again;
        ASSERT_TRUE(request.Parse(c.text));
        EXPECT_EQ(request.GetIntervalString(false), c.shortForm);
        EXPECT_EQ(request.GetIntervalString(true), c.longForm);
        ASSERT_TRUE(again.Parse((std::string("XYZ,") + c.shortForm).c_str()));
        EXPECT_EQ(again.GetInterval(), request.GetInterval());
    }
}

TEST(OpRequest, WhatAnOperandLeavesOpenComesFromTheWholeRequest) {
    const CGlobals globals;
    OpRequest request;
    ASSERT_TRUE(request.Parse("XYZ / MA(ABC,Close,20,0),15:2,&BegETime=3000000000"));
    OpRequest operand = request;
    ASSERT_TRUE(operand.Parse("XYZ"));
    EXPECT_EQ(operand.GetType(), OP_BAR);
    EXPECT_EQ(operand.GetInterval(), request.GetInterval());
    EXPECT_EQ(operand.GetTimeRange().eTimeA, 3000000000u);
    EXPECT_STREQ(operand.GetParms(), "&BegETime=3000000000");
}

} // namespace
