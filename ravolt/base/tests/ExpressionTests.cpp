// Expressions: taking them apart, merging those of linked windows, and the filter that goes into them.
#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "ravolt/base/BASFilterDialog.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/panes/ChartPrefPool.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

TEST(Expressions, AreTakenApartOutsideBrackets) {
    const struct {
        const char *text, *symbol;
        bool ticks;
    } kCases[] = {{"XYZ,5", "XYZ", false},
                  {"XYZ", "XYZ", false},
                  {"XYZ,0", "XYZ", true},
                  {"XYZ,0:255", "XYZ", true},
                  {"XYZ,05", "XYZ", false},
                  {"XYZ,0,&FilterBid=1", "XYZ", true},
                  {"DT(XYZ,0),D", "DT(XYZ,0)", false},
                  {"", "", false},
                  {"XYZ,", "XYZ", false}};
    for (const auto& test : kCases) {
        EXPECT_EQ(SymbolPart(test.text), test.symbol) << test.text;
        EXPECT_EQ(IsTickExpression(test.text), test.ticks) << test.text;
    }
}

TEST(Expressions, MergeOneHalfIntoTheOther) {
    const struct {
        bool symbol;
        const char *text, *current, *merged;
        bool changed;
    } kCases[] = {
        {true, "IBM,D", "XYZ,5", "IBM,5", true},   {true, "XYZ,D", "XYZ,5", "XYZ,5", false},
        {true, "IBM", "", "IBM,", true},           {true, "MA(IBM,20),D", "XYZ,5", "MA(IBM,20),5", true},
        {false, "IBM,D", "XYZ,5", "XYZ,D", true},  {false, "IBM,5", "XYZ,5", "XYZ,5", false},
        {false, "IBM", "XYZ,5", "XYZ,5", false}, // no interval was asked for
        {false, "IBM,D", "XYZ", "XYZ", false},     {false, ",:255", "XYZ,5", "XYZ,5:255", true},
        {false, ",:", "XYZ,5:255", "XYZ,5", true}, {false, ",:255", "XYZ,D", "XYZ,D", false},
    };
    for (const auto& test : kCases) {
        std::string merged;
        EXPECT_EQ(MergeExprParts(test.symbol, merged, test.text, test.current), test.changed) << test.text << " " << test.current;
        EXPECT_EQ(merged, test.merged);
    }
}

TEST(Expressions, WindowsTakeWhatTheirLinksAllow) {
    const struct {
        int16_t symbolLink, intervalLink;
        bool forced, linkOnly, active;
        bool symbol, interval;
    } kCases[] = {
        {kLinkNever, 0, false, false, true, false, false},    {kLinkNever, 0, true, false, false, true, true},
        {kLinkWhenActive, 1, false, false, true, true, true}, {kLinkWhenActive, 1, false, false, false, false, false},
        {kLinkAlways, 2, false, false, false, true, true},    {kLinkAlways, 3, false, false, true, true, false},
        {kLinkCalls, 2, false, true, true, true, false},      {kLinkCalls, 2, false, false, true, false, true},
    };
    for (const auto& test : kCases) {
        const auto wanted = ExprLink{test.symbolLink, test.intervalLink}.Wants(test.forced, test.linkOnly, test.active);
        EXPECT_EQ(wanted.symbol, test.symbol) << test.symbolLink << test.forced << test.active;
        EXPECT_EQ(wanted.interval, test.interval) << test.symbolLink << test.forced << test.active;
    }
}

TEST(Expressions, PairsBecomeOneExpression) {
    const char* kRequest = " x pair IBM 1 MSFT 2 ";
    const char* kResults[] = {"", "IBM,", "MSFT,", "((IBM * 1) / (MSFT * 2)),", "((IBM * 1) - (MSFT * 2)),", ""};
    for (int mode = 0; mode < 6; ++mode) {
        std::string text = "old";
        EXPECT_EQ(BuildPairExpression(text, kRequest, mode), *kResults[mode] != 0);
        EXPECT_EQ(text, kResults[mode]);
    }
    std::string text;
    EXPECT_FALSE(BuildPairExpression(text, "x PAIR IBM 1 MSFT", 1));
    EXPECT_FALSE(BuildPairExpression(text, "x PEAR IBM 1 MSFT 2", 1));
}

TEST(Symbols, OnlySharesAreWrittenInCents) {
    for (const char* share : {"XYZ", "NYSE:XYZ", "NYSE:BRK.A"}) EXPECT_TRUE(IsShareSymbol(share)) << share;
    for (const char* other : {"1 / XYZ", "1 / NYSE:XYZ", "NYSE:XYZ / 3", "O:XYZ", "INDEX:SPX", "$SPX", "ES H2", ""})
        EXPECT_FALSE(IsShareSymbol(other)) << other;
}

TEST(TickFilter, GoesIntoRequestsTitlesAndFiles) {
    DlgBASFilter filter;
    std::string expression = "XYZ,0";
    filter.AppendRequestParameters(expression);
    EXPECT_EQ(expression, "XYZ,0");
    EXPECT_EQ(filter.GetDescription(), "");

    auto& options = filter.m_options;
    options.m_bFilterByType = 1; // of no kind: nothing is asked for
    options.m_bFilterByVolume = 1;
    options.m_dwVolume = 3'000'000'000;
    filter.AppendRequestParameters(expression);
    EXPECT_EQ(expression, "XYZ,0,&FilterVolume=3000000000");
    EXPECT_EQ(filter.GetDescription(), " ( Vol>=3000000000)");

    options.m_bTrades = options.m_bFilterByPrice = options.m_bFilterByExchange = 1;
    options.m_fMinPrice = 1.5;
    options.m_fMaxPrice = 9999;
    options.m_strExchanges = "NYSE BOS";
    expression.clear();
    filter.AppendRequestParameters(expression);
    EXPECT_EQ(expression, ",&FilterBid=0&FilterAsk=0&FilterTrade=1&FilterInfo=0&FilterVolume=3000000000"
                          "&FilterMinPrice=1.500000&FilterMaxPrice=9999.000000&FilterExg=NYSE,BOS");

    const std::string path = TestHome::Folder() + "filter";
    StreamData out, in;
    ASSERT_TRUE(out.Open(path, true));
    filter.Save(out);
    ASSERT_TRUE(out.Commit() && in.Open(path, false));
    DlgBASFilter other;
    other.Load(in);
    EXPECT_EQ(other.m_options, options);
}

TEST(TickFilter, ALowestPriceAloneLeavesAnIndex) {
    for (const float highest : {0.f, 9999.f}) { // of a new window, and of one that an older file opens
        DlgBASFilter filter;
        filter.m_options = BidAskSalesFilteringOptions::OfNewWindow();
        if (highest != 0) {
            filter.m_options.m_fMaxPrice = highest;
            const std::string path = TestHome::Folder() + "filter";
            StreamData out, in;
            ASSERT_TRUE(out.Open(path, true));
            filter.Save(out);
            ASSERT_TRUE(out.Commit() && in.Open(path, false));
            filter.Load(in);
        }
        filter.m_options.m_bFilterByPrice = 1;
        filter.m_options.m_fMinPrice = 11000;
        EXPECT_EQ(filter.GetDescription(), " (Bids=N Asks=N Trades=Y Info=N MinPrice=11000 MaxPrice=9999999)");
    }
}

TEST(RememberedScales, ComeBackFromTheirFile) {
    CChartPrefPool pool, other;
    const VScaleState state{0.5, 2, 1.5, {50, 100, 50, 16, 8, 12}, 0};
    pool.Store("XYZ,5", {});
    pool.Store("XYZ,5", state);
    pool.Store("IBM,D", {});
    const std::string path = TestHome::Folder() + "scales";
    StreamData out, in;
    ASSERT_TRUE(out.Open(path, true));
    pool.Save(out);
    ASSERT_TRUE(out.Commit() && in.Open(path, false));
    other.Store("gone", {});
    other.Load(in);
    EXPECT_EQ(other.GetCount(), 2);
    EXPECT_EQ(other.Lookup("gone"), nullptr);
    const VScaleState* found = other.Lookup("XYZ,5");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->info, state.info);
    EXPECT_EQ(found->info.dRange, 50);
    EXPECT_EQ(found->logRange, 1.5);
    EXPECT_EQ(found->autoscale, 0);
}
