#include "ECommon/Currency.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "quillmod/quotes/MarketInfo.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/quotes/ExpressionQuote.h"
#include "ravolt/quotes/LabelledQuote.h"
#include "ravolt/quotes/QuoteRecord.h"
#include "ravolt/quotes/SplitSince.h"
#include "ravolt/tests/ScriptedQuotes.h"

#include <gtest/gtest.h>

namespace {

using Q = IQuote;
using Texts = std::vector<std::string>;

class Rows : public testing::Test {
protected:
    Rows() { rows.SetShownFields(std::vector<FieldId>{Snap::Last, Snap::Volume, Field::Profit, uint8_t(Field::Profit)}); }
    QuoteRecord& Add(QuoteRowKind kind) { return *owned.emplace_back(std::make_unique<QuoteRecord>(rows, kind)); }
    QuoteRecord& Add(const std::string& symbol, std::map<int32_t, double> values, const Position& position = {}) {
        QuoteRecord& row = Add(QuoteRowKind::Quote);
        EXPECT_TRUE(row.Open(symbol));
        row.SetPosition(position);
        Send(symbol, std::move(values));
        return row;
    }
    void Link() {
        std::vector<QuoteRecord*> all;
        for (const auto& row : owned) all.push_back(row.get());
        QuoteRecord::LinkTotals(all);
    }
    void Send(const std::string& symbol, std::map<int32_t, double> values, uint32_t now = 0) {
        quotes.Send(symbol, std::move(values));
        rows.Pump(now, [](LiveRow&, const FieldChangeSet&) {});
    }
    void Expire(uint32_t now) {
        rows.ExpireFlashes(now, [](LiveRow&, const FieldChangeSet&) {});
    }
    static Texts Shown(const LiveRow& row, std::initializer_list<FieldId> fields, FieldStyle style = {}) {
        Texts texts;
        for (const FieldId field : fields) texts.push_back(ScreenText(row, field, style).text);
        return texts;
    }

    // The client library reads it as it starts, and where no service tells the time it is 1969.
    const bool hasSplits = WriteWholeFile(ProgramFolder() + "CorpActs.inf", "19691231\nSPL,2/1\n");
    ScriptedQuotes quotes;
    LiveRows rows{[] {}};
    std::vector<std::unique_ptr<QuoteRecord>> owned;
};

TEST_F(Rows, ChangesBetweenTwoPumpsComeAsOne) {
    QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 10}});
    Add("BBB", {{Q::FIELD_LAST, 10}});
    Add("CCC", {{Q::FIELD_LAST, 10}});
    quotes.Send("AAA", {{Q::FIELD_LAST, 11}});
    quotes.Send("BBB", {{Q::FIELD_LAST, 11}});
    quotes.Send("AAA", {{Q::FIELD_TOTAL_VOLUME, 500}});
    int visits = 0;
    rows.Pump(0, [&](LiveRow& changed, const FieldChangeSet& fields) {
        ++visits;
        EXPECT_EQ(&changed, &row);
        EXPECT_TRUE(fields.Contains(Snap::Last) && fields.Contains(Snap::Volume) && !fields.Contains(Snap::Bid));
        owned[1].reset(); // while it waits
    });
    EXPECT_EQ(visits, 1);
    EXPECT_FALSE(rows.HasChanges());
}

TEST_F(Rows, OnlyANewlyChangedFieldMakesAFlashLongerAlsoAcrossTheWrapOfTicks) {
    const uint32_t start = UINT32_MAX - 1000;
    const std::map<int32_t, double> first{{Q::FIELD_LAST, 10}, {Q::FIELD_TOTAL_VOLUME, 50}};
    QuoteRecord &same = Add("AAA", first), &other = Add("BBB", first);
    Expire(4000);
    for (const char* symbol : {"BBB", "AAA"}) Send(symbol, {{Q::FIELD_LAST, 11}}, start);
    Expire(start + 500);
    EXPECT_TRUE(same.IsFlashing(Snap::Last));
    Send("AAA", {{Q::FIELD_LAST, 12}}, start + 2000);
    Send("BBB", {{Q::FIELD_TOTAL_VOLUME, 100}}, start + 2000);
    Expire(start + 3001);
    EXPECT_FALSE(same.IsFlashing(Snap::Last));
    EXPECT_TRUE(other.IsFlashing(Snap::Last) && other.IsFlashing(Snap::Volume));
    Expire(start + 5001);
    EXPECT_FALSE(other.IsFlashing(Snap::Last));
}

TEST_F(Rows, OnlyAnotherValueFlashes) {
    const QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 10}});
    EXPECT_FALSE(row.IsFlashing(Snap::Last)) << "the first value";
    Send("AAA", {{Q::FIELD_LAST, 10}});
    EXPECT_FALSE(row.IsFlashing(Snap::Last)) << "the same value";
    Send("AAA", {{Q::FIELD_LAST, 11}});
    EXPECT_TRUE(row.IsFlashing(Snap::Last));
}

TEST_F(Rows, APositionsFlashIsNotThatOfAServerDefinedField) {
    QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 10}}, {.shares = 1, .basis = 9});
    Send("AAA", {{Q::FIELD_LAST, 11}});
    EXPECT_TRUE(row.IsFlashing(Field::Profit));
    EXPECT_FALSE(row.IsFlashing(uint8_t(Field::Profit)));
}

TEST_F(Rows, PositionsAgreeWithACalculator) {
    const struct {
        Position position;
        Texts figures;
    } cases[] = {
        {{.shares = 100, .basis = 20.06, .stop = 19.5, .commission = 9.95},
         {"34.05", "1.69%", "25.00", "2,050.00", "2,015.95", "109.95", "5.36%"}},
        {{.shares = -100, .basis = 21, .useBidAsk = true}, {"48.00", "2.29%", "-27.00", "-2,052.00", "-2,100.00", "", ""}},
        {{.shares = 100, .basis = 21, .useBidAsk = true}, {"-52.00", "-2.48%", "23.00", "2,048.00", "2,100.00", "", ""}},
        {{.shares = 5000, .basis = 0.5, .multiplier = 100},
         {"10,000,000.00", "4000.00%", "125,000.00", "10,250,000.00", "250,000.00", "", ""}},
        {{.shares = -100, .basis = 21, .stop = 22}, {"50.00", "2.38%", "-25.00", "-2,050.00", "-2,100.00", "150.00", "7.32%"}},
        {{.shares = 20000, .basis = 13.9949}, {"130,102.00", "46.48%", "5,000.00", "410,000.00", "279,898.00", "", ""}},
        {{.shares = 100, .basis = 0}, {"2,050.00", "", "25.00", "2,050.00", "0.00", "", ""}},
        {{.shares = 100, .basis = -5}, {"2,550.00", "510.00%", "25.00", "2,050.00", "-500.00", "", ""}},
        {{.shares = 100}, {"", "", "", "", "", "", ""}},
    };
    int number = 0;
    for (const auto& [position, figures] : cases) {
        const QuoteRecord& row =
            Add("S" + std::to_string(++number),
                {{Q::FIELD_LAST, 20.5}, {Q::FIELD_BID, 20.48}, {Q::FIELD_ASK, 20.52}, {Q::FIELD_PREVIOUS_CLOSE, 20.25}}, position);
        EXPECT_EQ(Shown(row, {Field::Profit, Field::ProfitPercent, Field::ProfitToday, Field::Value, Field::Cost, Field::Risk,
                              Field::RiskPercent}),
                  figures);
    }
}

TEST_F(Rows, ProfitOfTodayIsThatOfTheSessionWhichTheQuoteShows) {
    ETime wednesday;
    wednesday.SetYMD(2012, 3, 7);
    const QuoteRecord& row =
        Add("AAA", {{Q::FIELD_LAST, 11}, {Q::FIELD_PREVIOUS_CLOSE, 10.5}}, {.shares = 10, .basis = 10, .date = wednesday, .commission = 1});
    EXPECT_EQ(Shown(row, {Field::PositionDate, Field::Profit, Field::ProfitToday}), Texts({"03/07/2012", "9.00", "9.00"}));
    Send("AAA", {{Q::FIELD_TRADING_DAY, 20120308}});
    EXPECT_EQ(Shown(row, {Field::Profit, Field::ProfitToday}), Texts({"9.00", "5.00"}));

    SetDisplayTimeZone(-480); // California
    EXPECT_EQ(Shown(row, {Field::PositionDate}), Texts({"03/07/2012"}));
    SetDisplayTimeZone(-300);
    EXPECT_EQ(Shown(Add("FUND", {{Q::FIELD_LAST, 1}}, {.shares = 10, .basis = 1}), {Field::Profit, Field::ProfitToday}),
              Texts({"0.00", ""}));
}

constexpr int kYesterday = 19691230, kToday = 19691231; // where no service tells the time

TEST_F(Rows, ADayWithoutATradeHasNoProfitFromTheDayBefore) {
    ETime yesterday;
    yesterday.SetYMDFromNumber(kYesterday);
    const QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 8}, {Q::FIELD_PREVIOUS_CLOSE, 6}, {Q::FIELD_TRADING_DAY, kYesterday}},
                                 {.shares = 10, .basis = 5, .date = yesterday});
    EXPECT_EQ(Shown(row, {Field::Profit, Field::ProfitToday}), Texts({"30.00", "30.00"}));
    Send("AAA", {{Q::FIELD_PREVIOUS_CLOSE, 8}});
    EXPECT_EQ(Shown(row, {Field::Profit, Field::ProfitToday}), Texts({"30.00", "0.00"}));
}

TEST_F(Rows, ASessionThatClosedUnchangedKeepsItsProfitUntilTheNextOne) {
    ETime yesterday;
    yesterday.SetYMDFromNumber(kYesterday);
    const QuoteRecord& row =
        Add("AAA", {{Q::FIELD_LAST, 8}, {Q::FIELD_PREVIOUS_CLOSE, 8}, {Q::FIELD_TICK_VOLUME, 3}, {Q::FIELD_TRADING_DAY, kYesterday}},
            {.shares = 10, .basis = 5, .date = yesterday});
    EXPECT_EQ(Shown(row, {Field::Profit, Field::ProfitToday}), Texts({"30.00", "30.00"}));
    Send("AAA", {{Q::FIELD_TICK_VOLUME, 0}});
    EXPECT_EQ(Shown(row, {Field::Profit, Field::ProfitToday}), Texts({"30.00", "0.00"}));
}

TEST_F(Rows, ABidBeforeTheFirstTradeBringsNoSecondDayIntoTodaysProfit) {
    ETime today;
    today.SetYMDFromNumber(kToday);
    const struct {
        Position position;
        const char *before, *begun;
    } cases[] = {
        {{.shares = 10, .basis = 5, .useBidAsk = true}, "20.00", "10.00"},
        {{.shares = -10, .basis = 5, .useBidAsk = true}, "-20.00", "-20.00"},
        {{.shares = 10, .basis = 8.5, .date = today, .useBidAsk = true}, "5.00", "5.00"}, // bought this morning
    };
    int number = 0;
    for (const auto& [position, before, begun] : cases) {
        const std::string symbol = "S" + std::to_string(++number);
        const QuoteRecord& row = Add(symbol,
                                     {{Q::FIELD_LAST, 8},
                                      {Q::FIELD_PREVIOUS_CLOSE, 6},
                                      {Q::FIELD_BID, 9},
                                      {Q::FIELD_ASK, 10},
                                      {Q::FIELD_TICK_VOLUME, 3},
                                      {Q::FIELD_TRADING_DAY, kYesterday}},
                                     position);
        EXPECT_EQ(Shown(row, {Field::ProfitToday}), Texts({before})) << symbol;
        Send(symbol, {{Q::FIELD_PREVIOUS_CLOSE, 8}, {Q::FIELD_TICK_VOLUME, 0}});
        EXPECT_EQ(Shown(row, {Field::ProfitToday}), Texts({begun})) << symbol;
    }
}

TEST_F(Rows, AFundsChangeIsTodaysOnlyWithAValueOfToday) {
    const QuoteRecord& fund =
        Add("FUND", {{Q::FIELD_CATEGORY, 'K'}, {Q::FIELD_LAST, 11}, {Q::FIELD_PREVIOUS_CLOSE, 10.5}, {Q::FIELD_TRADING_DAY, kYesterday}},
            {.shares = 10, .basis = 10});
    EXPECT_EQ(Shown(fund, {Field::Profit, Field::ProfitToday}), Texts({"10.00", ""}));
    Send("FUND", {{Q::FIELD_LAST, 11.5}, {Q::FIELD_PREVIOUS_CLOSE, 11}, {Q::FIELD_TRADING_DAY, kToday}});
    EXPECT_EQ(Shown(fund, {Field::Profit, Field::ProfitToday}), Texts({"15.00", "5.00"}));
}

TEST_F(Rows, APositionFollowsASplitWithTheFirstPriceOfItsDay) {
    struct Hearing : FrameCalls {
        Hearing() { SetFrame(this); }
        ~Hearing() override { SetFrame(nullptr); }
        void TellLater(const std::string& text) override { told.push_back(text); }
        Texts told;
    } frame;
    const std::initializer_list<FieldId> held = {Field::Shares, Field::Basis, Field::Stop, Field::Cost, Field::Profit};
    QuoteRecord& row = Add("SPL", {{Q::FIELD_LAST, 176}, {Q::FIELD_BASE_CODE, 'm'}, {Q::FIELD_TRADING_DAY, 19691230}},
                           {.shares = 100, .basis = 150, .stop = 135});
    Send("SPL", {{Q::FIELD_LAST, 175}});
    EXPECT_EQ(Shown(row, held), Texts({"100", "150.00", "135.00", "15,000.00", "2,500.00"}));
    for (const double price : {88, 87}) Send("SPL", {{Q::FIELD_LAST, price}, {Q::FIELD_TRADING_DAY, 19691231}});
    EXPECT_EQ(Shown(row, held), Texts({"200", "75.00", "67.50", "15,000.00", "2,400.00"}));
    EXPECT_EQ(frame.told, Texts({"SPL has been split, and your position with it.\nBefore: 100 shares at 150.00, stop 135.00\n"
                                 "Now: 200 shares at 75.00, stop 67.50"}));

    const char* option = "O:SPL 12F145";
    const ETime friday = pArkwellClient->GetServerETime().GetDate() - ETime::kDay;
    QuoteRecord& call = Add(option, {{Q::FIELD_LAST, 31}, {Q::FIELD_CATEGORY, 'G'}, {Q::FIELD_TRADING_DAY, 19691230}},
                            {.shares = 1, .basis = 31, .contract = "SPL JUN12 145 Call", .countedOn = friday});
    EXPECT_EQ(frame.told.back(), "SPL has been split, and the names of its options mean others now. Please enter your positions anew.\n"
                                 "SPL JUN12 145 Call: 1 shares at 31.00")
        << "before it is traded";
    quotes.manager.quotes.at(option).quote->texts[Q::FIELD_DESCRIPTION] = "SPL JUN12 72.5 Call";
    Send(option, {{Q::FIELD_LAST, 1}, {Q::FIELD_TRADING_DAY, 19691231}});
    EXPECT_EQ(Shown(call, {Field::Basis, Field::Profit}), Texts({"31.00", ""}));
    Send(option, {{Q::FIELD_LAST, 31}, {Q::FIELD_TRADING_DAY, 19691230}}); // that of an old share, as it stays until the open
    call.SetPosition({.shares = 1, .basis = 15});
    EXPECT_EQ(Shown(call, {Field::Profit}), Texts({"0.50"}));
    Send(option, {{Q::FIELD_LAST, 1}, {Q::FIELD_TRADING_DAY, 19691231}});
    EXPECT_EQ(Shown(call, {Field::Profit}), Texts({"-14.00"}));
    call.SetPosition({.shares = 1, .basis = 2});
    EXPECT_EQ(Shown(call, {Field::Profit}), Texts({"-1.00"}));
    EXPECT_EQ(call.GetPosition().contract, "SPL JUN12 72.5 Call") << "for the next split";

    QuoteRecord& future = Add("ES 1!", {{Q::FIELD_LAST, 80}});
    const auto contract = [&](const char* name, double last) {
        quotes.manager.quotes.at("ES 1!").quote->texts[Q::FIELD_DESCRIPTION] = name;
        Send("ES 1!", {{Q::FIELD_LAST, last}});
    };
    contract("ES DEC 1969", 81);
    future.SetPosition({.shares = 1, .basis = 79});
    contract("ES DEC 1969", 82);
    EXPECT_EQ(frame.told.size(), 2u);
    const Position inDialog = future.GetPosition();
    contract("ES MAR 1970", 83);
    EXPECT_EQ(frame.told.back(), "ES 1! means ES MAR 1970 now. Please enter your position anew.\nES DEC 1969: 1 shares at 79.00");
    future.EnterPosition(inDialog);
    EXPECT_EQ(Shown(future, {Field::Profit}), Texts({""})) << "he confirms a dialog that was open over the roll";
    contract("ES JUN 1970", 84);
    EXPECT_EQ(frame.told.back(), "ES 1! means ES JUN 1970 now. Please enter your position anew.\nES DEC 1969: 1 shares at 79.00");
    contract("ES JUN 1970", 85);
    EXPECT_EQ(frame.told.size(), 4u);
    Add("ES 1!", {{Q::FIELD_LAST, 84}}, Position(future.GetPosition())); // as the next start reads it
    EXPECT_EQ(frame.told.size(), 5u) << "he may have ended before it was shown";
    QuoteRecord& next = Add("ES 2!", {{Q::FIELD_LAST, 84}}); // typed over the other, with its position kept
    quotes.manager.quotes.at("ES 2!").quote->texts[Q::FIELD_DESCRIPTION] = "ES JUN 1970";
    next.CopyEntries(future);
    Send("ES 2!", {{Q::FIELD_LAST, 85}});
    EXPECT_EQ(frame.told.size(), 5u);

    // What is entered on that day counts the new shares already.
    row.SetPosition({.shares = 10, .basis = 80});
    Send("SPL", {{Q::FIELD_LAST, 88}});
    EXPECT_EQ(Shown(row, {Field::Shares}), Texts({"10"}));

    // So does what is bought before its first trade, but not what a dialog held that was open over it.
    ETime before, day;
    before.SetYMD(1969, 12, 30);
    day.SetYMD(1969, 12, 31);
    // Friday's purchase may be entered by either price.
    for (const auto& [date, counted, basis, shares] :
         {std::tuple(day, ETime(), 88, "10"), {before, before, 88, "20"}, {before, ETime(), 87, "10"}, {before, ETime(), 174, "20"}}) {
        Send("SPL", {{Q::FIELD_LAST, 175}, {Q::FIELD_TRADING_DAY, 19691230}});
        row.SetPosition({.shares = 10, .basis = basis, .date = date, .countedOn = counted});
        Send("SPL", {{Q::FIELD_LAST, 88}, {Q::FIELD_TRADING_DAY, 19691231}});
        EXPECT_EQ(Shown(row, {Field::Shares}), Texts({shares}));
    }
    // Nor is what he changes that morning halved at the open, however much of it he changes.
    for (const auto& [shares, basis, stop, counted] :
         {std::tuple(10, 176, 80, "20"), {20, 88, 80, "20"}, {10, 176, 160, "20"}, {30, 176, 160, "60"}, {25, 176, 170, "25"}}) {
        Send("SPL", {{Q::FIELD_LAST, 175}, {Q::FIELD_TRADING_DAY, 19691230}});
        row.SetPosition({.shares = 10, .basis = 176, .stop = 170, .countedOn = before});
        row.EnterPosition({.shares = double(shares), .basis = basis, .stop = stop, .countedOn = before});
        Send("SPL", {{Q::FIELD_LAST, 88}, {Q::FIELD_TRADING_DAY, 19691231}});
        EXPECT_EQ(Shown(row, {Field::Shares, Field::Basis, Field::Stop}), Texts({counted, "88.00", stop == 170 ? "85.00" : "80.00"}))
            << stop;
    }
    EXPECT_EQ(frame.told.back(), "SPL has been split, and what you have entered counts new shares.\nNow: 25 shares at 88.00, stop 85.00");
    // A dialog that is still open over its first trade may hold old shares or new ones.
    for (const auto& [shares, basis, stop] : {std::tuple(10, 176, 170), {20, 88, 85}, {20, 88, 170}, {10, 176, 85}}) {
        Send("SPL", {{Q::FIELD_LAST, 175}, {Q::FIELD_TRADING_DAY, 19691230}});
        row.SetPosition({.shares = 10, .basis = 176, .stop = 170, .countedOn = before});
        Send("SPL", {{Q::FIELD_LAST, 88}, {Q::FIELD_TRADING_DAY, 19691231}});
        row.EnterPosition({.shares = double(shares), .basis = basis, .stop = stop, .countedOn = before});
        EXPECT_EQ(Shown(row, {Field::Shares, Field::Basis, Field::Stop}), Texts({"20", "88.00", "85.00"})) << basis << ' ' << stop;
    }
    // Who has only looked changes nothing, also where his price is nearer to the new one.
    Send("SPL", {{Q::FIELD_LAST, 175}, {Q::FIELD_TRADING_DAY, 19691230}});
    const Position seen{.shares = 10, .basis = 120.1, .stop = 110, .countedOn = before};
    row.SetPosition(seen);
    Send("SPL", {{Q::FIELD_LAST, 88}, {Q::FIELD_TRADING_DAY, 19691231}});
    row.EnterPosition(seen);
    EXPECT_EQ(Shown(row, {Field::Shares, Field::Basis, Field::Stop}), Texts({"20", "60.05", "55.00"}));
    Send("SPL", {{Q::FIELD_LAST, 175}, {Q::FIELD_TICK_VOLUME, 900}, {Q::FIELD_TRADING_DAY, 19691230}});
    Send("SPL", {{Q::FIELD_TRADE, 88},
                 {Q::FIELD_TRADE_CHANGED, 1},
                 {Q::FIELD_TICK_VOLUME, 1},
                 {Q::FIELD_PREVIOUS_CLOSE, 87.5},
                 {Q::FIELD_TRADING_DAY, 19691231}});
    EXPECT_EQ(Shown(row, {Snap::Trade2}), Texts({"87.50"})) << "no crash";
}

// Without a connection over the open the row still shows the price of an old share, whatever the clock says.
TEST_F(Rows, APositionAwaitsTheQuoteThatTellsOfTheOpenOnASplitsDay) {
    static struct : CInternalMarketInfo {
        int GetSessionCount(const char*) override { return 1; }
        void GetSessionDetails(const char*, int, int32_t& hour, int32_t& minute, int32_t&, int32_t&, int32_t&, int32_t&, int) override {
            hour = 9, minute = 30;
        }
    } market;
    quotes.manager.marketInfo = &market;
    const std::initializer_list<FieldId> held = {Field::Shares, Field::Basis, Field::Profit};
    QuoteRecord& row =
        Add("SPL", {{Q::FIELD_LAST, 176}, {Q::FIELD_TICK_VOLUME, 900}, {Q::FIELD_BASE_CODE, 'm'}, {Q::FIELD_TRADING_DAY, 19691230}});
    row.SetPosition({.shares = 100, .basis = 150, .countedOn = pArkwellClient->GetServerETime().GetDate() - ETime::kDay});
    EXPECT_EQ(Shown(row, held), Texts({"100", "150.00", "2,600.00"}));
    Send("SPL", {{Q::FIELD_LAST, 88}, {Q::FIELD_TICK_VOLUME, 0}}); // as the market tells it anew, before the first trade
    EXPECT_EQ(Shown(row, held), Texts({"200", "75.00", "2,600.00"}));
}

TEST_F(Rows, APositionTakenOverInTheEveningIsDatedByTheOtherSymbolsSession) {
    constexpr int kTomorrow = 19700101; // the futures' session
    struct Taken {
        const char *from, *to;
        int date, dateThere;
    };
    std::map<std::string, QuoteRecord*> held;
    for (const auto& [symbol, session] : {std::pair("AAA", kToday), {"ES H70", kTomorrow}, {"NQ H70", kTomorrow}, {"CC H70", kToday}})
        held[symbol] = &Add(symbol, {{Q::FIELD_LAST, 11}, {Q::FIELD_TRADING_DAY, session}});
    for (const auto& [from, to, date, dateThere] : {Taken{"AAA", "ES H70", kToday, kTomorrow},
                                                    {"AAA", "ES H70", kYesterday, kYesterday},
                                                    {"ES H70", "AAA", kTomorrow, kToday},
                                                    {"ES H70", "AAA", kToday, kToday},
                                                    {"ES H70", "NQ H70", kToday, kToday},
                                                    {"CC H70", "ES H70", kToday, kToday}}) { // whose next session hasn't had a trade yet
        Position position{.shares = 1, .basis = 10};
        position.date.SetYMDFromNumber(date);
        held[from]->SetPosition(position);
        held[to]->CopyEntries(*held[from]);
        position.date.SetYMDFromNumber(dateThere);
        EXPECT_EQ(held[to]->GetPosition().date, position.date) << from << " to " << to << ' ' << date;
    }
}

TEST_F(Rows, AContractThatIsOverHasNoPriceAndNoPartInTheSums) {
    const QuoteRecord& future = Add("AAA 30F10", {{Q::FIELD_LAST, 2}, {Q::FIELD_EXPIRATION_DATE, 20990115}}, {.shares = 1, .basis = 1});
    const QuoteRecord& past = Add("O:AAA 12C10", {{Q::FIELD_LAST, 2}, {Q::FIELD_EXPIRATION_DATE, 19690117}}, {.shares = 1, .basis = 1});
    const QuoteRecord& total = Add(QuoteRowKind::Total);
    Link();
    EXPECT_FALSE(future.HasExpired());
    EXPECT_TRUE(past.HasExpired());
    EXPECT_EQ(Shown(past, {Field::Value, Field::Profit, Field::ProfitToday}), Texts({"", "", ""}));
    EXPECT_EQ(Shown(total, {Field::Value, Field::Shares}), Texts({"2.00", "1"}));

    Send("O:AAA 12C10", {{Q::FIELD_EXPIRATION_DATE, 20990115}}); // by now the name means the next one
    QuoteRecord& listedAgain = Add(QuoteRowKind::Quote);
    listedAgain.KeepPosition(past);
    EXPECT_TRUE(listedAgain.Open("O:AAA 12C10"));
    EXPECT_TRUE(listedAgain.HasExpired());
}

TEST_F(Rows, EnteredPricesAreWrittenAlikeWhenTheContractIsOver) {
    QuoteRecord& bond = Add("AAA 12F10", {{Q::FIELD_LAST, 130}, {Q::FIELD_BASE_CODE, 'K'}, {Q::FIELD_EXPIRATION_DATE, 19690117}},
                            {.shares = 1, .basis = 131.96875});
    const std::string basis = ScreenText(bond, Field::Basis, {}).text;
    EXPECT_EQ(basis, "131'31");
    EXPECT_TRUE(bond.FollowDay());
    EXPECT_EQ(ScreenText(bond, Field::Basis, {}).text, basis);
}

TEST_F(Rows, ALabelledQuoteEndsWithItsContractToo) {
    LabelledQuote quote([](const FieldChangeSet&) {});
    for (const auto& [symbol, expiry, ended] : {std::tuple("O:AAA 12C10", 19690117, true), {"O:AAA 12C20", 20990115, false}}) {
        EXPECT_TRUE(quote.Open(symbol));
        quotes.Send(symbol, {{Q::FIELD_LAST, 2}, {Q::FIELD_EXPIRATION_DATE, expiry}});
        quote.ExpireFlashes(0);
        EXPECT_EQ(quote.ValueCell(Snap::Last, {}).text.empty(), ended);
        EXPECT_EQ(quote.Row().GetTitle() == "Expired 01/17/1969", ended) << quote.Row().GetTitle();
    }
    quote.Open("O:AAA 12C20", 19690117); // stored with the window, when the name meant another one
    EXPECT_EQ(quote.Row().GetTitle(), "Expired 01/17/1969");
    EXPECT_FALSE(quote.Row().GetSet());
}

TEST_F(Rows, AWindowThatFollowsARowMeansItsContract) {
    const char* option = "O:AAA 12C10";
    const auto chart = [&] {
        int ends = 0;
        ExpressionQuote quote([&] { ++ends; });
        quote.Open(option);
        quotes.Send(option, {{Q::FIELD_CATEGORY, 'G'}, {Q::FIELD_EXPIRATION_DATE, 20990115}});
        PumpFor(20000, [&] { return ends || quote.StoredLastDay() == 20990115; });
        return ends;
    };
    NoteLinkedContract(option, 19690117);
    EXPECT_EQ(chart(), 1);
    NoteLinkedContract("", 0); // he has typed it
    EXPECT_EQ(chart(), 0);
    NoteLinkedContract(option, 0); // a click before the quote has told the day
    EXPECT_EQ(chart(), 0);
    EXPECT_EQ(LastDayOfLinked(option), 20990115);
}

TEST_F(Rows, OneNameMeansTheContractThatWasClickedOrElseTheNextOne) {
    const char* option = "O:AAA 12C10";
    constexpr int32_t kExpired = 19690117, kNext = 20990115, kTyped = 0;
    struct Case {
        int32_t clicked, row;
        bool isMeant;
    };
    for (const auto& [clicked, row, isMeant] : {Case{kTyped, kExpired, false},
                                                {kTyped, kNext, true},
                                                {kExpired, kExpired, true},
                                                {kExpired, kNext, false},
                                                {kNext, kExpired, false},
                                                {kNext, kNext, true}}) {
        NoteLinkedContract("", 0);
        if (clicked) NoteLinkedContract(option, clicked);
        EXPECT_EQ(LastDay(row).IsOver() == MeansExpired(option), isMeant) << clicked << " " << row;
    }
}

TEST(Totals, MoneyOfSeveralCurrenciesHasNoSum) {
    Totals total, dollars, francs;
    dollars.value = francs.value = dollars.shares = francs.shares = 5'000'000;
    dollars.rowsIn[CurrencyCode("USD")] = francs.rowsIn[CurrencyCode("CHF")] = 1;
    total.Add(dollars);
    EXPECT_EQ(total.Get(Field::Value), 5.0);
    total.Add(francs);
    EXPECT_EQ(total.Get(Field::Value), std::nullopt);
    EXPECT_EQ(total.Get(Field::Shares), 10.0);
    EXPECT_EQ(total.CurrenciesText(), "$US + CHF");
    total.Add(dollars, -1);
    EXPECT_EQ(total.Get(Field::Value), 5.0);

    Totals other;
    other.rowsIn[kNoCurrency] = 1;
    total.Add(other);
    EXPECT_EQ(total.CurrenciesText(), "none + CHF") << "it may be in any";
}

TEST(Totals, RiskIsHeldAgainstAllPositionsAlsoShortOnes) {
    Totals total;
    total.Add(PositionFigures({.shares = 100, .basis = 10, .stop = 9}, 10, {}, false).amounts);
    total.Add(PositionFigures({.shares = -90, .basis = 10, .stop = 11}, 10, {}, false).amounts);
    EXPECT_EQ(total.Get(Field::RiskPercent), 10);
}

TEST_F(Rows, SumsFollowTradesAndRowsWithoutDrifting) {
    Add("AAA", {{Q::FIELD_LAST, 10.07}, {Q::FIELD_TOTAL_VOLUME, 2e9}}, {.shares = 100, .basis = 10, .commission = 0.07});
    Add(QuoteRowKind::Divider);
    Add("BBB", {{Q::FIELD_LAST, 19}, {Q::FIELD_TOTAL_VOLUME, 2e9}}, {.shares = -100, .basis = 20});
    const QuoteRecord& first = Add(QuoteRowKind::Subtotal);
    QuoteRecord& third = Add("CCC", {{Q::FIELD_LAST, 1}, {Q::FIELD_TOTAL_VOLUME, 2e9}}, {.shares = 0.333, .basis = 1});
    const QuoteRecord &second = Add(QuoteRowKind::Subtotal), &total = Add(QuoteRowKind::Total);
    Link();
    const auto sums = [](const QuoteRecord& row) {
        return Shown(row, {Snap::Symbol, Field::Profit, Field::ProfitPercent, Snap::Volume, Snap::Last});
    };
    EXPECT_EQ(sums(first), Texts({"Subtotal", "106.93", "3.56%", "4.00B", ""}));

    for (int trade = 1; trade <= 1000; ++trade) Send("CCC", {{Q::FIELD_LAST, 1 + trade * 0.0371}});
    EXPECT_EQ(ScreenText(second, Field::Profit, {}).text, "12.35");
    EXPECT_EQ(sums(total), Texts({"Total", "119.28", "3.98%", "6.00B", ""}));

    quotes.globals.m_bEnable_TurnCleardownFilterOn = quotes.globals.m_abClearField[Snap::Volume] = 1;
    Send("CCC", {{Q::FIELD_LAST, 38.1}});
    EXPECT_EQ(Shown(third, {Snap::Volume}), Texts({""}));
    EXPECT_EQ(Shown(total, {Snap::Volume}), Texts({"4.00B"})) << "as its rows";
    quotes.globals.m_bEnable_TurnCleardownFilterOn = 0;
    Send("CCC", {{Q::FIELD_LAST, 38.1}});
    EXPECT_EQ(Shown(total, {Snap::Volume}), Texts({"6.00B"}));

    third.Release();
    EXPECT_EQ(second.OwnNumber(Field::Value), 0.0);
    owned[0].reset();
    EXPECT_EQ(sums(total), Texts({"Total", "100.00", "5.00%", "2.00B", ""}));
    EXPECT_EQ(Shown(total, {Field::Risk, Field::RiskPercent}), Texts({"", ""})) << "no position has a stop";
}

TEST_F(Rows, AFieldWithoutARuleOfItsOwnIsShownAsANumber) {
    const QuoteRecord& row = Add("AAA", {{Q::FIELD_BID, 10.25}, {Q::FIELD_ASK, 10.75}, {Q::FIELD_HIGH, 12}, {Q::FIELD_LOW, 10}});
    EXPECT_EQ(Shown(row, {Snap::Spread, Snap::Range}), Texts({"0.50", "2.00"}));
    EXPECT_EQ(Shown(row, {Snap::Spread, Snap::Range}, {.leadingZeros = false}), Texts({".50", "2.00"}));
    EXPECT_EQ(ExportText(row, Snap::Spread, {}), "0.50");
}

TEST_F(Rows, ARecordComesBackFromAFile) {
    QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 11}}, {.shares = -2.5, .basis = 10.0049, .stop = 0, .commission = 1, .multiplier = 10});
    row.SetComment(Field::Comment3, "the\r\nthird");
    row.m_colors.high = RGB(1, 2, 3);
    Add(QuoteRowKind::Divider).SetComment(Field::Comment, "Banks");
    const std::string path = TempFolder() + "rows";
    StreamData out, in;
    ASSERT_TRUE(out.Open(path, true));
    for (const auto& saved : owned) {
        const StreamBlock block(out);
        saved->Save(out);
    }
    ASSERT_TRUE(out.Commit() && in.Open(path, false));

    QuoteRecord &symbol = Add(QuoteRowKind::Quote), &divider = Add(QuoteRowKind::Subtotal);
    symbol.Open("AAA");
    for (QuoteRecord* loaded : {&symbol, &divider}) {
        const StreamBlock block(in);
        loaded->Load(in);
    }
    EXPECT_EQ(Shown(symbol, {Field::Shares, Field::Basis, Field::Stop, Field::Profit, Field::Comment, Field::Comment3}),
              Texts({"-2.5", "10.0049", "0.00", "-25.88", "", "the third"}));
    EXPECT_EQ(symbol.m_colors, row.m_colors);
    EXPECT_EQ(divider.Label(), "#Banks");
}

TEST_F(Rows, CommentsAreSplitAndJoined) {
    QuoteRecord& row = Add(QuoteRowKind::Quote);
    row.SplitComments("one, two ,,four", ',', true);
    EXPECT_EQ(row.GetComment(Field::Comment3), "four");
    EXPECT_EQ(row.JoinComments(',', true), "one,two,four");
    row.SplitComments(",two", ',', false);
    EXPECT_EQ(row.JoinComments('|', false), "|two");
}

// Texts

TEST_F(Rows, TextsFollowTheWindowsSwitches) {
    const QuoteRecord& row = Add("AAA", {{Q::FIELD_OPEN, 10},
                                         {Q::FIELD_HIGH, 12},
                                         {Q::FIELD_LOW, 9},
                                         {Q::FIELD_LAST, 11},
                                         {Q::FIELD_PREVIOUS_CLOSE, 10.95},
                                         {Q::FIELD_BASE_CODE, 'm'}});
    const auto fields = {FieldId(Snap::Last), FieldId(Snap::Net), FieldId(Snap::NetPercent), FieldId(Field::Kod), FieldId(Field::Tkod)};
    EXPECT_EQ(Shown(row, fields), Texts({"11.00", "+0.05", "0.45", "0.67", "10.67"}));
    EXPECT_EQ(Shown(row, fields, {.decimals = 3}), Texts({"11.000", "+0.050", "0.45", "0.67", "10.67"}));
    EXPECT_EQ(Shown(row, {Snap::Net, Snap::NetPercent}, {.leadingZeros = false}), Texts({"+.05", "0.45"}));

    EXPECT_EQ(ScreenText(row, Snap::Net, {}).AccentOf(Snap::Net, false), Accent::High);
    EXPECT_EQ(ScreenText(row, Snap::Low, {}).AccentOf(Snap::Low, true), Accent::Low);
    EXPECT_EQ(ScreenText(row, Snap::Bid, {}).AccentOf(Snap::Bid, true), Accent::None); // empty
    Send("AAA", {{Q::FIELD_LAST, 10}});
    EXPECT_EQ(ScreenText(row, Snap::NetPercent, {}).AccentOf(Snap::NetPercent, true), Accent::Low);
    EXPECT_EQ(ScreenText(row, Field::Tkod, {}).sign, Accent::None); // its parts disagree
}

TEST_F(Rows, CurrenciesKeepTheirDecimals) {
    for (const auto& [symbol, last] : {std::pair("EUR A0-FX", "1.7890"), {"AAA", "1.789"}})
        EXPECT_EQ(Shown(Add(symbol, {{Q::FIELD_LAST, 1.789}, {Q::FIELD_BASE_CODE, 'O'}}), {Snap::Last}), Texts({last}));
}

TEST_F(Rows, ExportsHaveAllDigitsAndNoSeparators) {
    const QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 12345.6789}, {Q::FIELD_TOTAL_VOLUME, 1234567}}, {.shares = 1000, .basis = 1});
    EXPECT_EQ(ExportText(row, Snap::Last, {.decimal = true}), "12345.6789");
    EXPECT_EQ(ExportText(row, Snap::Last, {.window = QuoteWindow::OptionView}), "12345.68");
    EXPECT_EQ(ExportText(row, Snap::Volume, {}), "1234567");
    EXPECT_EQ(ExportText(row, Field::Value, {}), "12345678.90");
    EXPECT_EQ(ExportText(row, Snap::Bid, {.decimal = true}), "");
}

TEST_F(Rows, KeysAreTheValuesThatAreShown) {
    const QuoteRecord& cents = Add("AAA", {{Q::FIELD_LAST, 30}, {Q::FIELD_BASE_CODE, 'm'}}, {.shares = 1, .basis = 10, .commission = 2});
    const QuoteRecord& finer = Add("BBB", {{Q::FIELD_LAST, 20}}, {.shares = 1, .basis = 10, .commission = 1});
    for (const FieldId field : std::initializer_list<FieldId>{Snap::Last, Field::Profit, Field::Value, Field::Commission})
        EXPECT_LT(FieldSortKey(finer, field), FieldSortKey(cents, field)) << field;
    for (const FieldId field : std::initializer_list<FieldId>{Snap::Bid, Field::Risk, Field::Comment, Snap::HotlistRank, Snap::Category})
        EXPECT_EQ(FieldSortKey(cents, field), SortKey()) << field;
    EXPECT_EQ(FieldSortKey(cents, Snap::Symbol), SortKey("AAA"));
}

TEST_F(Rows, ATradeOfThisMorningIsNewerThanOneOfLastEvening) {
    constexpr double kEvening = 1'798'000'000, kMorning = kEvening + 12 * 60 * 60; // since 1970
    const QuoteRecord &evening = Add("AAA", {{Q::FIELD_TRADE_TIME, kEvening}}), &morning = Add("BBB", {{Q::FIELD_TRADE_TIME, kMorning}});
    EXPECT_GT(Shown(evening, {Snap::TradeTime}), Shown(morning, {Snap::TradeTime}));
    EXPECT_LT(FieldSortKey(evening, Snap::TradeTime), FieldSortKey(morning, Snap::TradeTime));
    EXPECT_EQ(FieldSortKey(Add("CCC", {{Q::FIELD_LAST, 1}}), Snap::TradeTime), SortKey());
}

TEST_F(Rows, TheDaysValueIsThatOfTheWholeDayOrNothing) {
    const QuoteRecord& row = Add("AAA", {{Q::FIELD_LAST, 20}, {Q::FIELD_TOTAL_VOLUME, 1000000}});
    Send("AAA", {{Q::FIELD_TRADE_CHANGED, 1}, {Q::FIELD_TRADE, 20}, {Q::FIELD_TRADE_SIZE, 5000}});
    EXPECT_EQ(ScreenText(row, Snap::DayValue, {}).text, "");
    Send("AAA", {{Q::FIELD_VWAP, 19.5}});
    EXPECT_EQ(ScreenText(row, Snap::DayValue, {}).text, "19.50M");
    EXPECT_EQ(ExportText(row, Snap::DayValue, {}), "19500000");
    quotes.globals.m_bEnableVolumeAbbreviation = 0;
    EXPECT_EQ(ScreenText(row, Snap::DayValue, {}).text, "19,500k");
}

TEST(OptionFields, AreWrittenFromTheRowsNumbers) {
    struct Option : LiveRow {
        using LiveRow::LiveRow;
        std::optional<double> OwnNumber(FieldId) const override { return value; }
        std::optional<double> value;
    };
    LiveRows rows([] {});
    Option row(rows);
    const struct {
        FieldId field;
        std::optional<double> value;
        const char* text;
    } cases[] = {
        {Field::Delta, -0.25, "-0.2500"}, {Field::Delta, -0.00001, "0.0000"},          {Field::Gamma, 1e6, "High"}, {Field::Vega, {}, ""},
        {Field::Strike, 87.5, "87.50"},   {Field::InTheMoneyChance, 41.256, "41.26%"}, {Field::DaysLeft, 12, "12"}};
    for (const auto& [field, value, text] : cases) {
        row.value = value;
        EXPECT_EQ(ScreenText(row, field, {QuoteWindow::OptionView}).text, text);
    }
}

} // namespace

TEST(SplitSince, KnowsEveryNameOfAnOption) {
    for (const char* option : {"SPL FI", "SPL JUN172C", "SPL JUN172.5C", "O:SPL 12F172.5"})
        EXPECT_TRUE(SplitSince::IsOption(option)) << option;
    for (const char* other : {"SPL", "ES Z6", "EUR A0-FX", "XYZ / IBM"}) EXPECT_FALSE(SplitSince::IsOption(other)) << other;
}
