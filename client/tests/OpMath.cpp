#include "client/operators/bars/OpMath.h"

#include "client/tests/BarHost.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Days of XYZ and ABC up to Tuesday, 2 February 2016, record -1.
struct Arithmetic : BarHost {
    Arithmetic() { session.AddSymbol("NYSE:ABC"); }
    void Fill(size_t subscription, std::vector<ScriptedBar> bars) {
        manager.bars[subscription].set->BackFill(std::move(bars));
        manager.bars[subscription].set->BackFill({});
    }
    std::vector<double> All(int32_t record) const { return Read(record, {"Open", "High", "Low", "Close", "Volume"}); }
};

TEST_F(Arithmetic, EverySignComputesItsFields) {
    const struct {
        const char* request;
        std::vector<double> bar;
        std::vector<double> averages;
        int priceType;
    } cases[] = {
        {"XYZ + ABC,D", {15, 26, 12, 23, 400}, {19, 19, 19}, 12},
        {"XYZ - ABC,D", {5, 14, 5, 13, -200}, {9.5, 9, 9.25}, 12}, // high and low reach to the close and the open
        {"XYZ * ABC,D", {50, 120, 20, 90, 30000}, {70, 70, 70}, 12},
        {"XYZ / ABC,D", {2, 3.6, 2, 3.6, 1. / 3}, {}, 14},
        {"XYZ < ABC,D", {0, 0, 0, 0, 1}, {0, 0, 0}, 0},
        {"XYZ > ABC,D", {1, 1, 1, 1, 0}, {1, 1, 1}, 0},
        {"XYZ | ABC,D", {5, 6, 2, 5, 300}, {4, 5, 4.5}, 12},
        {"XYZ * 2,D", {20, 40, 20, 36, 200}, {30, 28, 29}, 12},
        {"2 * XYZ,D", {20, 40, 20, 36, 200}, {30, 28, 29}, 44},
        {"100 - XYZ,D", {90, 90, 80, 82, 0}, {85, 86, 85.5}, 44},
        {"( XYZ + ABC ) / 2,D", {7.5, 13, 6, 11.5, 200}, {9.5, 9.5, 9.5}, 14},
    };
    manager.quotes["XYZ"].quote = std::make_unique<FakeQuote>("XYZ");
    for (const auto& c : cases) {
        const size_t before = manager.bars.size();
        ASSERT_TRUE(Create(c.request)) << c.request;
        for (auto& [symbol, quote] : manager.quotes) {
            quote.quote->numbers[IQuote::FIELD_BASE_CODE] = 'M';
            quote.Update();
        }
        for (size_t i = before; i < manager.bars.size(); ++i) {
            const bool xyz = std::string_view(manager.bars[i].set->GetSymbol()) == "XYZ";
            Fill(i, {xyz ? ScriptedBar(Utc(2016, 2, 2), 10, 20, 10, 18, 100) : ScriptedBar(Utc(2016, 2, 2), 5, 6, 2, 5, 300)});
        }
        EXPECT_THAT(All(-1), testing::Pointwise(testing::DoubleEq(), c.bar)) << c.request;
        if (!c.averages.empty()) { EXPECT_EQ(Read(-1, {"AvgHL", "AvgOC", "AvgOHLC"}), c.averages) << c.request; }
        EXPECT_EQ(set->GetPriceType(set->GetFieldIx("Close")), c.priceType) << c.request;
        EXPECT_THAT(All(-2), IsEmpty());
        uint32_t close;
        ASSERT_TRUE(set->GetETime(-1, TRecordSet::CloseTime, &close)) << c.request;
        EXPECT_EQ(ETime(close).Format(), "02/02/2016 16:00:00");
        EXPECT_EQ(set->GetIndex(close - 1, nullptr), -1) << c.request;
        set.reset();
        session.Step();
        session.Step();
        session.Step();
        EXPECT_EQ(session.GetOperatorMgr().Count(), 0u) << c.request; // the inputs have ended too
    }
}

TEST_F(Arithmetic, MissingValuesAndZerosLeaveTheirFieldsAlone) {
    ASSERT_TRUE(Create("XYZ / ABC,D"));
    Fill(0, {{Utc(2016, 2, 1), 10, 20, 10, 18, 100}, {Utc(2016, 2, 2), 10, 20, 10, 18, 100}});
    EXPECT_THAT(All(-1), IsEmpty());
    EXPECT_TRUE(set->IsRequestPending()); // of the other one
    Fill(1, {{Utc(2016, 2, 2), 5, 5, 5, 0, 100}});
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_EQ(sink.Take().back()[0], 2); // hosts look again when they are told so
    EXPECT_THAT(Read(-1, {"Close", "AvgOC", "AvgHLC", "AvgOHLC"}), IsEmpty());
    EXPECT_THAT(Read(-1, {"Open", "High", "Low", "AvgHL"}), ElementsAre(2, 4, 2, 3));
    EXPECT_THAT(All(-2), IsEmpty());

    ASSERT_TRUE(Create("XYZ | ABC,D"));
    manager.bars[1].set->Update({Utc(2016, 2, 3), 7, 8, 6, 7, 30});
    EXPECT_THAT(All(0), ElementsAre(7, 8, 6, 7, 30)); // ABC alone
    sink.Take();
    manager.bars[0].set->Update({Utc(2016, 2, 3), 1, 1, 1, 1, 30});
    EXPECT_THAT(All(0), ElementsAre(7, 8, 6, 7, 30)); // equal volumes: the second one
    manager.bars[0].set->Update({Utc(2016, 2, 3), 1, 1, 1, 1, 31});
    EXPECT_THAT(All(0), ElementsAre(1, 1, 1, 1, 31));
}

TEST_F(Arithmetic, ValuesBeyondThe32BitsOfAPriceAreWrittenAsTheyAre) {
    for (const char* request : {"XYZ * 1000000 * 100,D", "MA(XYZ * 1000000 * 100,Close,1),D"}) {
        ASSERT_TRUE(Create(request));
        Fill(manager.bars.size() - 1, {{Utc(2016, 2, 2), 1.25, 1.25, 1.25, 1.25, 100}});
        char text[40] = "";
        EXPECT_TRUE(set->GetRecString(-1, request[0] == 'X' ? set->GetFieldIx("Close") : 0, text, sizeof text));
        EXPECT_THAT(text, testing::StartsWith("125000000")) << request;
    }
}

TEST_F(Arithmetic, HalfACentIsRoundedUpWhateverTheLastBitsAre) {
    ASSERT_TRUE(Create("XYZ - ABC,D"));
    manager.quotes["XYZ"].quote->numbers[IQuote::FIELD_BASE_CODE] = 'M';
    manager.quotes["XYZ"].Update();
    Fill(0, {{Utc(2016, 2, 2), 40.01, 40.01, 39.93, 39.93, 100}});
    Fill(1, {{Utc(2016, 2, 2), 10.09, 10.09, 10.06, 10.06, 100}});
    char text[40] = "";
    EXPECT_TRUE(set->GetRecString(-1, set->GetFieldIx("AvgHL"), text, sizeof text));
    EXPECT_STREQ(text, "29.90");
}

TEST_F(Arithmetic, SignsWithABlankAlsoServeHostsThatNeedNone) {
    session.globals.m_bAkExpr_RequireSpaAfterOps = 0;
    EXPECT_TRUE(Create("((XYZ * 1) / (ABC * 2)),D"));
    EXPECT_TRUE(Create("((XYZ *1) /(ABC *2)),D"));
}

// Two symbols whose markets are open at other hours have other numbers of bars a day.
TEST_F(Arithmetic, BarsOfTheSameTimeMeetWhateverTheTradingHours) {
    session.AddSymbol("CME:FUT").sessions = "18010101{62[-18:00,17:00,1]}\n";
    for (const char* request : {"XYZ - FUT,30", "FUT - XYZ,30"}) {
        ASSERT_TRUE(Create(request));
        const int sign = request[0] == 'X' ? 1 : -1;
        const size_t xyz = sign > 0 ? manager.bars.size() - 2 : manager.bars.size() - 1, fut = 2 * manager.bars.size() - 3 - xyz;
        std::vector<ScriptedBar> future, stock;
        for (int half = 0; half < 2 * 24 * 2; ++half) // from Monday evening on
            future.emplace_back(Utc(2016, 2, 1, 18) + half * 1800, half, half, half, half, 1);
        for (int half = 0; half < 13; ++half) stock.emplace_back(Utc(2016, 2, 2, 9, 30) + half * 1800, 1000, 1000, 1000, 1000, 1);
        Fill(xyz, stock);
        Fill(fut, future);
        uint32_t time = UtcToMarket(Utc(2016, 2, 2, 15, 30)).GetValue();
        const int32_t record = set->GetIndex(time, nullptr);
        EXPECT_THAT(Read(record, {"Close"}), ElementsAre(sign * (1000 - 43))) << request;
        time = UtcToMarket(Utc(2016, 2, 2, 18, 30)).GetValue();
        if (sign < 0) { EXPECT_THAT(Read(set->GetIndex(time, nullptr), {"Close"}), IsEmpty()); }
    }
}

TEST_F(Arithmetic, BeforeTheOtherMarketOpensItGoesBackToTheLastCommonBars) {
    session.AddSymbol("XETRA:DBK").sessions = "18010101{62[3:00,11:30,1]}\n";
    session.serverTime = UtcToMarket(Utc(2016, 2, 3, 8));
    ASSERT_TRUE(Create("DBK / XYZ,5", 20));
    std::vector<ScriptedBar> morning;
    for (int32_t time = Utc(2016, 2, 3, 3); time < Utc(2016, 2, 3, 8); time += 300) morning.emplace_back(time, 10, 10, 10, 10, 1);
    ScriptedBarSet& stock = *manager.bars[0].set;
    ASSERT_STREQ(stock.GetSymbol(), "DBK");
    stock.BackFill(morning);
    EXPECT_THAT(stock.askedFor, ElementsAre(testing::Gt(60)));
}

// A European stock's last hour ends after half of it, a currency's goes on.
TEST_F(Arithmetic, TheLastHourIsMadeOfWhatBothHaveOfIt) {
    session.AddSymbol("XETRA:DBK").sessions = "18010101{62[3:00,11:30,1]}\n";
    session.AddSymbol("FX:EUR").sessions = "18010101{62[-17:00,17:00,1]}\n";
    for (const char* request : {"DBK * EUR,60", "EUR * DBK,60"}) {
        const size_t before = manager.bars.size();
        ASSERT_TRUE(Create(request));
        for (size_t i = before; i < manager.bars.size(); ++i) { // the second request finds them
            const bool isStock = std::string_view(manager.bars[i].set->GetSymbol()) == "DBK", isFiner = i == 2;
            std::vector<ScriptedBar> bars; // of the stock until 11:30
            for (int32_t time = Utc(2016, 2, 2, 9); time < Utc(2016, 2, 2, isStock ? 12 : 13); time += isFiner ? 1800 : 3600) {
                const double price = isStock ? 10 : isFiner ? 3 : 2;
                bars.emplace_back(time, price, price, price, price, 1);
            }
            Fill(i, bars);
        }
        const auto closeAt = [&](int hour) {
            return Read(set->GetIndex(UtcToMarket(Utc(2016, 2, 2, hour)).GetValue(), nullptr), {"Close"});
        };
        EXPECT_THAT(closeAt(10), ElementsAre(20)) << request;
        EXPECT_THAT(closeAt(11), ElementsAre(30)) << request;
        if (request[0] == 'E') { EXPECT_THAT(closeAt(12), IsEmpty()) << request; } // the stock has no bar then
    }
}

TEST_F(Arithmetic, ThePriceTypeMayComeAfterTheBars) {
    ASSERT_TRUE(Create("XYZ - 1,D"));
    manager.bars[0].set->BackFill({{Utc(2016, 2, 2), 10, 20, 10, 18, 100}}); // older ones are asked for
    ScriptedQuillmod::Quote& quote = manager.quotes["XYZ"];
    quote.quote->numbers[IQuote::FIELD_BASE_CODE] = 'M';
    quote.Update();
    manager.bars[0].set->BackFill({});
    EXPECT_EQ(set->GetPriceType(set->GetFieldIx("Close")), 12);
}

TEST_F(Arithmetic, ATimeInThePastIsAskedOfTheInputs) {
    ASSERT_TRUE(Create("XYZ / 2,D"));
    Fill(0, {{Utc(2016, 2, 2), 10, 20, 10, 18, 100}});
    const size_t asked = manager.bars[0].set->askedFor.size();
    set->RqDataAtTime(UtcToMarket(Utc(2010, 2, 2)).GetValue(), 0);
    manager.bars[0].set->BackFill({{Utc(2010, 2, 2), 4, 6, 4, 5, 100}});
    EXPECT_EQ(manager.bars[0].set->askedFor.size(), asked + 1);
    EXPECT_THAT(All(set->GetOperator()->GetDataFirst() - set->GetOffset()), ElementsAre(2, 3, 2, 2.5, 50));
}

// The last sign is computed first, so that two numbers side by side are a formula of their own.
TEST_F(Arithmetic, NumbersSideBySideServeEveryBarThatComes) {
    const struct {
        const char* request;
        std::vector<double> close;
    } cases[] = {{"XYZ * 3 / 8,D", {6}},        {"XYZ - 2 - 3 - 4,D", {13}},  {"XYZ * (3 / 8),D", {6}}, {"XYZ + (3),D", {19}},
                 {"3 / 8 * XYZ,D", {3. / 128}}, {"3 / 8 - XYZ,D", {-3. / 8}}, {"XYZ * 3 / 0,D", {}}};
    for (const auto& c : cases) {
        ScriptedBarSet& bars = Open(c.request, 1);
        bars.BackFill({{Utc(2016, 2, 3), 16, 16, 16, 16, 100}});
        bars.Update({Utc(2016, 2, 4), 16, 16, 16, 16, 100});
        set->RqDataAtTime(UtcToMarket(Utc(2010, 2, 2)).GetValue(), 0);
        bars.BackFill({{Utc(2010, 2, 2), 16, 16, 16, 16, 100}});
        for (const int32_t record : {0, 1, set->GetIndex(UtcToMarket(Utc(2010, 2, 2, 12)).GetValue(), nullptr)})
            EXPECT_EQ(Read(record, {"Close"}), c.close) << c.request << " " << record;
    }
}

TEST_F(Arithmetic, BarsThatACorrectionTakesAwayGoHereToo) {
    const auto day = [](int d) { return ScriptedBar(Utc(2016, 1, d), 10, 20, 10, 18, 100); };
    for (const char* request : {"XYZ * 2,D", "(XYZ),D"}) {
        ScriptedBarSet& bars = Open(request);
        bars.BackFill({day(25), day(26), day(27), day(28)});
        bars.BackFill({});
        bars.bars = {day(26), day(28)};
        bars.Tell([&](IBarListener& listener) { listener.OnCIDApplied(&bars); });
        std::vector<size_t> fields;
        for (int32_t record = -8; record <= -3; ++record) fields.push_back(All(record).size());
        EXPECT_THAT(fields, ElementsAre(0, 0, 5, 0, 5, 0)) << request;
        EXPECT_EQ(set->GetOperator()->GetDataFirst() - set->GetOffset(), -6) << request;
    }
}

TEST_F(Arithmetic, TextsReadBackAsTheyWereWritten) {
    char text[200];
    for (const char* request : {"NYSE:XYZ - NYSE:ABC", "(NYSE:XYZ + NYSE:ABC) / 2", "2 * NYSE:XYZ"}) {
        ASSERT_TRUE(Create((std::string(request) + ",D").c_str()));
        EXPECT_TRUE(set->GetExpr(text, sizeof text, false, nullptr));
        EXPECT_STREQ(text, request);
    }
    // The commas of a study on the left are its own.
    ASSERT_TRUE(Create("RSI(XYZ,20) - NYSE:XYZ,D"));
    EXPECT_TRUE(set->GetExpr(text, sizeof text, false, nullptr));
    EXPECT_STREQ(text, "RSI(NYSE:XYZ,20) - NYSE:XYZ");

    ASSERT_TRUE(Create("XYZ - ABC,D"));
    EXPECT_TRUE(set->GetTitle(text, sizeof text));
    EXPECT_STREQ(text, "Xyz Corp. - NYSE:ABC");
    EXPECT_FALSE(set->GetTitle(text, 12));
    EXPECT_STREQ(text, "");
}

TEST_F(Arithmetic, RefusesWhatItCannotServe) {
    std::string deep, nested(5000, '(');
    for (int i = 0; i < 3000; ++i) deep += "2 + ";
    for (const std::string& request :
         {std::string("XYZ - ABC,T"), std::string("XYZ - NOBODY,D"), std::string("XYZ - -5,D"), std::string("XYZ - ,D"),
          std::string("(),D"), deep + "XYZ,D", nested + "XYZ" + std::string(5000, ')')})
        EXPECT_FALSE(Create(request.c_str())) << request.substr(0, 20);
    session.Step();
    session.Step();
    EXPECT_EQ(session.GetOperatorMgr().Count(), 0u);
}

TEST_F(Arithmetic, ANumberIsASeriesWithEveryRecord) {
    ASSERT_TRUE(Create("5,D"));
    uint32_t value;
    EXPECT_TRUE(set->GetRecDWord(-700, set->GetFieldIx("Close"), &value));
    EXPECT_EQ(value, 5000000u);
    EXPECT_TRUE(set->GetRecDWord(3, set->GetFieldIx("Volume"), &value));
    EXPECT_EQ(value, 5u);
    EXPECT_FALSE(Create("5,T"));
}

} // namespace
