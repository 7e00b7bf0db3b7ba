// Indicators over the real bar operators: their calls and texts, the history that they ask for, and their end.
#include "ECommon/EPrice.h"
#include "client/tests/BarHost.h"
#include "platform/core/include/File.h"
#include "tests/support/TestHome.h"

namespace {

using testing::ElementsAre;

struct Requests : BarHost {
    static std::vector<ScriptedBar> Minutes(int day, int count, double price = 10, uint32_t volume = 100) { // from the open, in February
        std::vector<ScriptedBar> bars;
        for (int i = 0; i < count; ++i)
            bars.emplace_back(Utc(2016, 2, day, 9, 30) + 60 * i, price + i, price + i, price + i, price + i, volume);
        return bars;
    }
    template <class... A> std::string Text(bool (TRecordSet::*get)(char*, int, A...) const, A... arguments) {
        char text[600];
        return ((*set).*get)(text, sizeof text, arguments...) ? text : "none";
    }
    std::string FieldTitle(int16_t field) {
        char text[100];
        return set->GetFieldTitle(field, text, sizeof text) ? text : "none";
    }
    std::vector<std::string> FieldTitles() {
        std::vector<std::string> titles;
        while (titles.empty() || titles.back() != "none") titles.push_back(FieldTitle(int16_t(titles.size())));
        titles.pop_back();
        return titles;
    }
    int Operators() {
        OPERATOR_STATISTICS statistics;
        session.GetOperatorMgr().GetStats(statistics);
        return statistics.nTotal;
    }
};

TEST_F(Requests, BadCallsAreRefusedAndTellWhy) {
    constexpr std::pair<const char*, const char*> kCases[] = {
        {"MA(", "MA: the symbol is missing."},
        {"MA()", "MA: the symbol is missing."},
        {"MA(XYZ)", "MA: field is missing."},
        {"MA(XYZ,Close)", "MA: length is missing."},
        {"MA(XYZ,Close,0,0)", "MA: length must be a number from 1 to 1000000, not \"0\"."},
        {"MA(XYZ,Close,abc)", "MA: length must be a number from 1 to 1000000, not \"abc\"."},
        {"MA(XYZ,Close,1000001,0)", "MA: length must be a number from 1 to 1000000, not \"1000001\"."},
        {"MA(XYZ,Close,5,-2147483648)", "MA: offset must be a number from -1000000 to 1000000, not \"-2147483648\"."},
        {"MA(NOBODY,Close,5,0)", ""}, // the session knows
        {"MA(#,Close,5,0)", "MA: the symbol is missing."},
        {"MA(XYZ,Vol,5,0)", "MA: XYZ has no \"Vol\"."},
        {"EMA(XYZ,Nonsense,5,0)", "EMA: XYZ has no \"Nonsense\"."},
        {"MOM(EMA(XYZ,Vol,5,0),Close,5)", "EMA: XYZ has no \"Vol\"."},
        {"MA(MACD(XYZ,Close,12,26,9),Signall,5)", "MA: MACD(XYZ,Close,12,26,9) has no \"Signall\"."},
        {"AMA(XYZ,Close,10,0,30)", "AMA: fast must be a number from 1 to 1000000, not \"0\"."},
        {"BB(XYZ,Close,5,1e999)", "BB: deviations must be a number, not \"1e999\"."},
        {"RSI(BB(XYZ,Close,5,2),14)", "RSI: BB(XYZ,Close,5,2) has no \"Close\"."},
        {"CCI(RSI(XYZ,14),RSI,5)", "CCI: RSI(XYZ,14) has no \"Close\"."},
        {"JMA(XYZ,Close,2,0)", "JMA: length must be a number from 3 to 1000000, not \"2\"."},
        {"JMA(XYZ,Close,7,101)", "JMA: phase must be a number from -100 to 100, not \"101\"."},
        {"DMX(XYZ,2)", "DMX: length must be a number from 3 to 1000000, not \"2\"."},
        {"FTC(XYZ,100,0,50)", "The Float Turnover Channel needs bars of days or longer."},
        {"PSAR(XYZ,Close,0.02,0.0004,0.2,2,0,0,0)", "PSAR: increment must be a number of at least 0.0005, not \"0.0004\"."},
        {"PSAR(XYZ,Close,0.02,0.02,0.2,2,0,0)", "PSAR: commission is missing."},
        {"OPTVOL(XYZ)", ""},
        {"PVT(XYZ,M,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0)", "PVT: period must be D or W."},
        {"PVT(XYZ,D,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,)", "PVT: f6 is missing."},
    };
    for (const auto& [call, why] : kCases) {
        EXPECT_FALSE(Create((call + std::string(",5")).c_str())) << call;
        EXPECT_EQ(session.GetOperatorMgr().GetRefusal(), why) << call;
    }
    session.Step();
    EXPECT_EQ(Operators(), 0);
}

TEST_F(Requests, TextsNameTheCallWithAllItsArguments) {
    const struct {
        std::string keyword, arguments, title, fieldTitle;
    } kCases[] = {
        {"MA(", ",Close,20,0", "Moving Average (NYSE:XYZ) Len:20, Off:0", "MA(20)"},
        {"Wlab(", ",Close,20,-2", "Moving Average (NYSE:XYZ) Len:20, Off:-2", "Wlab(20,-2)"},
        {"KE(", ",Close,20,0,1.5,1", "Keltner Channels (NYSE:XYZ) Len:20, MaType:Exp", "KE (20 Exp)"},
        {"MOM(", ",Close,10,1", "Rate-Of-Change (NYSE:XYZ) Len:10", "ROC(10)"},
        {"MOM(", ",Close,10,3", "Momentum (NYSE:XYZ) Len:10", "Momentum(10)"},
        {"SRSI(", ",14,9,3,2", "StochRSI (NYSE:XYZ) = RSI14 %sK9(2) %sD3", ""},
        {"JMA(", ",Close,7,-100", "Jurik JMA Moving Average (NYSE:XYZ) Len:7 Phase:-100", "JMA(Close,7,-100)"},
        {"ZIG(", ",High,Low,5,1", "Zig (NYSE:XYZ) Len:5", "Max"},
        {"PSAR(", ",Close,0.02,0.0005,0.2,2,0,1,0.5", "Parabolic SAR (NYSE:XYZ) Exclusion:2, Off:0", "PSAR(2)"},
        {"PVT(", ",W,0,1,9,30,1,16,0,1,0.382,0,0,0,0,0,0,0,0,0,0", "Daily Pivot NYSE:XYZ", "Pivot"},
        {"IDAY(", "", "Iday (NYSE:XYZ)", "IDAY(XYZ)"},
    };
    for (const auto& [keyword, arguments, title, fieldTitle] : kCases) {
        ASSERT_TRUE(Create((keyword + "XYZ" + arguments + "),5").c_str())) << keyword;
        EXPECT_EQ(Text(&TRecordSet::GetExpr, false, static_cast<uint32_t*>(nullptr)), keyword + "NYSE:XYZ" + arguments + ")");
        EXPECT_EQ(Text(&TRecordSet::GetNewExpr, "ABC,D"), keyword + "ABC" + arguments + "),D");
        EXPECT_EQ(Text(&TRecordSet::GetNewExpr, "ABC"), "none");
        EXPECT_EQ(Text(&TRecordSet::GetTitle), title);
        EXPECT_EQ(FieldTitle(0), fieldTitle);
    }
}

TEST_F(Requests, EachTitleIsThatOfItsOwnField) {
    using Titles = std::vector<std::string>;
    const std::pair<const char*, Titles> kCases[] = {
        {"MACD(XYZ,Close,12,26,9),5", {"", "", "MACD", "Signal", "Diff"}},
        {"STOC(XYZ,14,3),5", {"", "%K", "%D"}},
        {"BB(XYZ,Close,20,2),5", {"BB(20,2)", "Upper", "Lower"}},
        {"CHOP(XYZ,14),5", {"", "", "", "CHOP(14)"}},
        {"WMSR(XYZ,14),5", {"", "", "", "", "WmsR"}},
    };
    for (const auto& [request, titles] : kCases) {
        ASSERT_TRUE(Create(request)) << request;
        EXPECT_EQ(FieldTitles(), titles);
    }
}

TEST_F(Requests, AWindowSlidesWithBarsThatHaveNoValueYet) {
    ScriptedBarSet& bars = Open("MA(XYZ,Close,1000000,0),1");
    bars.BackFill(Minutes(3, 93));
    sink.Take();
    bars.Update(Minutes(3, 94).back());
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(0, 1, 0), ElementsAre(1, 1, 1)));
    bars.Update(Minutes(3, 94, 10, 500).back());
    EXPECT_THAT(sink.Take(), ElementsAre()) << "the close is the same";
}

TEST_F(Requests, TotalsGoBeyond32BitsAndCorrectionsTakeValuesAway) {
    ScriptedBarSet& bars = Open("OBV(XYZ),1");
    bars.BackFill(Minutes(3, 93, 10, 4'000'000'000));
    EXPECT_THAT(Read(0, {"OBV"}), ElementsAre(92 * 4e9));
    uint32_t low = 0;
    EXPECT_TRUE(set->GetRecDWord(0, 0, &low));
    EXPECT_EQ(low, uint32_t(92 * 4'000'000'000));
    bars.bars = {bars.bars.back()}; // a single bar has no close before it
    bars.Tell([&](IBarListener& listener) { listener.OnCIDApplied(&bars); });
    EXPECT_THAT(Read(0, {"OBV"}), ElementsAre());
}

TEST_F(Requests, ThePriceTypeFollowsTheSource) {
    Open("MA(XYZ,Volume,2,0),1").BackFill(Minutes(3, 93));
    EXPECT_EQ(set->GetPriceType(0), kPriceCommas);
    ASSERT_TRUE(Create("MA(XYZ,Close,8,0),1"));
    EXPECT_EQ(set->GetPriceType(0), kPriceDecimal2);
    uint32_t units = 0;
    EXPECT_TRUE(set->GetRecDWord(0, set->GetFieldIx("close"), &units));
    EXPECT_EQ(units, 9850u);

    auto& quote = manager.quotes["XYZ"];
    quote.quote->numbers[IQuote::FIELD_BASE_CODE] = 'h';
    for (const auto& [request, type] : {std::pair("MA(XYZ,Close,1,0),1", 3), {"MA(XYZ,Close,2,0),1", 16}, {"MA(XYZ,AvgHL,1,0),1", 16}}) {
        Open(request).BackFill(Minutes(3, 93));
        quote.Update();
        EXPECT_EQ(set->GetPriceType(0), type) << request;
    }
}

TEST_F(Requests, AnAverageOfRareTradesAsksForAsManyValues) {
    const auto everyThird = [](int day, int count) {
        std::vector<ScriptedBar> bars = Minutes(day, count);
        std::erase_if(bars, [i = 0](const ScriptedBar&) mutable { return i++ % 3 != 0; });
        return bars;
    };
    ScriptedBarSet& bars = Open("MA(XYZ,Close,60,0),1", 10);
    bars.BackFill(everyThird(3, 93)); // more than 60 records, but only 31 values
    EXPECT_EQ(bars.askedFor.size(), 1u);
    bars.BackFill(everyThird(2, 390));
    EXPECT_EQ(bars.askedFor.size(), 1u);
    EXPECT_EQ(Read(-8, {"MA"}).size(), 1u);
}

TEST_F(Requests, PivotsAskBackToTheStartOfTheSecondPeriodBefore) {
    ScriptedBarSet& bars = Open("PVT(XYZ,W,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0),1", 10);
    bars.BackFill(Minutes(3, 93));
    EXPECT_THAT(bars.askedFor, ElementsAre(12 * 390)); // from Monday, 18 January
}

TEST_F(Requests, TheFloatChannelAsksOnUntilHistoryEnds) {
    session.globals.m_LogonSettings.UseZentrik = 1;
    ScriptedBarSet& bars = Open("FTC(XYZ,100,0,50),D", 1);
    const auto days = [](int from, int to) { // before today
        std::vector<ScriptedBar> list;
        for (int day = from; day >= to; --day) list.emplace_back(Utc(2016, 2, 3) - day * 86400, 10, 11, 9, 10, 1000);
        return list;
    };
    bars.BackFill(days(299, 0));
    ScriptedQuillmod::Quote& source = manager.quotes.begin()->second;
    source.quote->numbers = {{IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_BASE_CODE, 'N'}, {60015, 2'000'000}};
    source.Update();
    session.GetOperatorMgr().PumpSnapshotOperators();
    EXPECT_EQ(bars.askedFor.size(), 1u);
    bars.BackFill(days(699, 300));
    EXPECT_EQ(bars.askedFor.size(), 2u);
    bars.Complete();
    EXPECT_EQ(bars.askedFor.size(), 2u);
    EXPECT_FALSE(set->IsRequestPending());
}

TEST_F(Requests, AHostMayLeaveWhileItIsToldAndNoOperatorStays) {
    struct Leaver : ITRecSetSink {
        std::unique_ptr<TRecordSet>* set;
        void OnChange(TRecordSet*, int, int32_t, int32_t) override { set->reset(); }
    } leaver;
    leaver.set = &set;
    for (const char* request : {"JMA(RSI(XYZ,3),RSI,7,0),1", "IDAY(XYZ),1", "IDAY(5) + XYZ,1"}) {
        ScriptedBarSet& bars = Open(request);
        set->SetSink(&leaver);
        bars.BackFill(Minutes(3, 93));
        EXPECT_FALSE(set);
        session.Step();
        EXPECT_EQ(Operators(), 0) << request;
    }
}

TEST_F(Requests, ALineOverAnotherSymbolHasTheRecordsOfItsHours) {
    session.AddSymbol("CME:FUT").sessions = "18010101{62[-18:00,17:00,1]}\n";
    session.AddSymbol("TSE:NIGHT").sessions = "18010101{62[-19:00,1:00,1]}\n";
    const auto halfHours = [](int day, int hour, int count) {
        std::vector<ScriptedBar> bars;
        for (int i = 0; i < count; ++i) bars.emplace_back(Utc(2016, 2, day, hour) + 1800 * i, i, i, i, i, 1);
        return bars;
    };
    constexpr int kRecords = 5; // from yesterday's last half hour to the present one
    for (const char* request : {"MA(FUT,Close,1,0),30,&Hours=XYZ", "MA(FUT,Close,1,0),30,&Hours=2 * MA(XYZ,Close,5,0)"}) {
        Open(request, kRecords).BackFill(halfHours(1, 18, 83));
        EXPECT_THAT(Read(-4, {"MA"}), ElementsAre(43)) << request;
        EXPECT_THAT(Read(-3, {"MA"}), ElementsAre(79)) << request;
    }

    EXPECT_FALSE(Create("MA(FUT,Close,1,0),30,&Hours=SOON")) << "they are looked up first";

    ScriptedBarSet& night = Open("MA(NIGHT,Close,1,0),30,&Hours=XYZ", kRecords);
    night.BackFill(halfHours(1, 19, 12));
    EXPECT_THAT(night.askedFor, ElementsAre()) << "older nights are no better";
    EXPECT_FALSE(set->IsRequestPending());
}

TEST_F(Requests, ALineOverAnotherSymbolLeavesOutTradesAfterItsOwnClose) {
    session.AddSymbol("LSE:EARLY").sessions = "18010101{62[3:00,11:30,1][11:30,17:00,2]}\n";
    std::vector<ScriptedBar> quarters;
    for (int i = 0; i < 12; ++i) quarters.emplace_back(Utc(2016, 2, 2, 9, 30) + 900 * i, i, i, i, i, 1);
    for (const auto& [request, last] : {std::pair("MA(EARLY,Close,1,0),45,&Hours=XYZ", 7), {"MA(EARLY,Close,1,0),45:255,&Hours=XYZ", 8}}) {
        Open(request).BackFill(quarters);
        const uint32_t eleven = UtcToMarket(Utc(2016, 2, 2, 11)).GetValue();
        EXPECT_THAT(Read(set->GetIndex(eleven, nullptr), {"MA"}), ElementsAre(last)) << request;
    }
}

TEST_F(Requests, TheDateFilterPassesOnlyItsWindow) {
    session.globals.m_bEnableCompSymsForZentrik = session.globals.m_bEnableCompSymsForArkwell = 1;
    Open("DT(XYZ,02/03/2016 10:50|02/03/2016 11:00),1").BackFill(Minutes(3, 93));
    EXPECT_THAT(Read(-13, {"Close"}), ElementsAre());
    EXPECT_THAT(Read(-12, {"Close", "Volume"}), ElementsAre(90, 100));
    EXPECT_THAT(Read(-2, {"AvgOC"}), ElementsAre(100));
    EXPECT_THAT(Read(-1, {"Close"}), ElementsAre());
    EXPECT_EQ(Text(&TRecordSet::GetTitle), "DT(Xyz Corp.,02/03/2016 10:50,02/03/2016 11:00)");
}

TEST_F(Requests, OptionVolumeAddsTheSeriesOfAListByTime) {
    const std::string list = TestHome::Folder() + "calls, puts";
    session.AddSymbol("OPRA:PUT");
    session.AddSymbol("OPRA:EARLY").sessions = "18010101{62[9:00,11:00,1]}\n";
    ASSERT_TRUE(WriteWholeFile(list + ".txt", "PUT\n") && WriteWholeFile(list + ".SYM", "XYZ\n"));
    ASSERT_TRUE(WriteWholeFile(list + ".syn", "early,extra\r\n\r\nLATE\r\nNOBODY\r\n#puts\r\n PUT \r\n"));
    EXPECT_FALSE(Create(("OPTVOL(XYZ," + list + ".txt),1").c_str()));
    ASSERT_TRUE(Create(("OPTVOL(XYZ," + list + ".SYM),1").c_str()));
    ASSERT_EQ(manager.bars.size(), 2u);
    manager.bars[0].set->BackFill(Minutes(3, 93, 1, 7));
    manager.bars[1].set->BackFill(Minutes(3, 90, 1, 20));
    session.AddSymbol("OPRA:LATE");
    session.AnswerLookup("LATE");
    session.Step();
    EXPECT_THAT(Read(-3, {"VolDailyPuts", "VolDailyCalls"}), ElementsAre(7, 20));
    EXPECT_THAT(Read(-2, {"VolDailyPuts", "VolDailyCalls"}), ElementsAre(7, 0));

    ASSERT_EQ(manager.bars.size(), 3u);
    manager.LastSet().BackFill(Minutes(3, 93, 1, 300));
    session.Step();
    EXPECT_THAT(Read(-3, {"VolDailyCalls"}), ElementsAre(320));
    sink.Take();
    session.Step();
    EXPECT_THAT(sink.Take(), ElementsAre());
}

// Each part would move all values, and have them computed anew.
TEST_F(Requests, HistoryInManyPartsIsComputedWhenTheLastOneHasCome) {
    ASSERT_TRUE(Create("MA(XYZ,Close,2),1"));
    manager.LastSet().BackFill(Minutes(3, 90));
    const std::vector<double> newest = Read(-4, {"MA"});
    EXPECT_EQ(newest.size(), 1u);
    set->SetNRecs(60'000, true);
    manager.LastSet().BackFill(Minutes(2, 390));
    ASSERT_TRUE(set->IsRequestPending());
    EXPECT_THAT(Read(-200, {"MA"}), ElementsAre());
    manager.LastSet().Update({manager.LastSet().GetLastBarTime() + 60, 0, 0, 0, 200, 1});
    EXPECT_THAT(Read(-2, {"MA"}), ElementsAre((99 + 200) / 2.0));

    manager.LastSet().Complete(); // nothing older
    ASSERT_FALSE(set->IsRequestPending());
    EXPECT_EQ(Read(-200, {"MA"}).size(), 1u);
    EXPECT_EQ(Read(-4, {"MA"}), newest);
    EXPECT_THAT(Read(-2, {"MA"}), ElementsAre((99 + 200) / 2.0));
}

TEST_F(Requests, AnExponentialAverageWaitsForTheBarsThatItFollowsFrom) {
    for (const char* request : {"EMA(XYZ,Close,50),1", "EMA(XYZ,Close,50),3"}) {
        ScriptedBarSet& bars = Open(request);
        bars.BackFill(Minutes(3, 93));
        ASSERT_TRUE(set->IsRequestPending()) << request;
        EXPECT_THAT(Read(-2, {"EMA"}), ElementsAre()) << request;
        if (set->GetIntervalDWord() == ETime::kMinute) bars.BackFill(Minutes(2, 390));
        bars.Complete(); // nothing older
        EXPECT_EQ(Read(-2, {"EMA"}).size(), 1u) << request;
    }
}

TEST_F(Requests, AColumnHoldsWhatItsRecordsDo) {
    for (const char* request : {"XYZ,1", "(XYZ),1", "MA(XYZ,Close,3,2),1", "5,1"}) {
        ASSERT_TRUE(Create(request));
        std::vector<ScriptedBar> bars = Minutes(3, 99);
        bars.erase(bars.begin() + 90);
        if (manager.LastSet().bars.empty()) manager.LastSet().BackFill(bars);
        for (const auto& [first, count] : {std::pair{-200, 400}, {-5, 3}, {2, 3}, {-900, 2}, {900, 2}, {0, 0}}) {
            std::vector<double> column(count, 1234);
            set->ReadColumn(first, set->GetFieldIx("Close"), column);
            for (int i = 0; i < count; ++i)
                EXPECT_EQ(std::isnan(column[i]) ? std::vector<double>() : std::vector{column[i]}, Read(first + i, {"Close"})) << request;
        }
    }
}

} // namespace
