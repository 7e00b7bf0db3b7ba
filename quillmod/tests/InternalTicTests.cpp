#include "quillmod/history/InternalTic.h"

#include "platform/core/include/Bytes.h"
#include "quillmod/quotes/CIDEvent.h"
#include "quillmod/tests/FakeQuote.h"

#include <gtest/gtest.h>

namespace {

using Quote = IQuote;

std::string Text(const CInternalTic& tic, void (CInternalTic::*get)(char*, int) const, int length = 10) {
    char text[10] = "old";
    (tic.*get)(text, length);
    return text;
}

CInternalTic FromQuote(const FakeQuote& quote, bool made = true) {
    CInternalTic tic;
    EXPECT_EQ(tic.BuildFromQuote(&quote), made);
    return tic;
}

TEST(Tic, ReadsRecordsOfBothWidths) {
    ByteWriter out;
    out.I32(1000);
    out.U32(1 | 2);
    out.I32(77); // number d
    out.U32(5);  // c
    out.U16(3);  // a
    out.U8(1);   // b
    out.Zeros(5);
    out.Double(43.5);
    out.I32(200);
    out.I32(9000);
    out.Write("NYSE", 4);
    out.Zeros(96 - out.Size());
    const CInternalTic wide(out.Bytes().first<96>());
    EXPECT_TRUE(wide.IsTrade() && wide.IsFormT() && !wide.IsQuote());
    EXPECT_EQ(wide.GetTime(), 1000);
    EXPECT_EQ(wide.GetIdentity(), (CID::Id{3, 1, 0, 5, 77}));
    EXPECT_EQ(wide.GetPrice(), 43.5);
    EXPECT_EQ(wide.GetTradeSize(), 200);
    EXPECT_EQ(wide.GetTotalVolume(), 9000);
    EXPECT_EQ(Text(wide, &CInternalTic::GetTradeExchg), "NYSE");
    EXPECT_EQ(Text(wide, &CInternalTic::GetTradeExchg, 3), "NY");
    EXPECT_EQ(Text(wide, &CInternalTic::GetTradeExchg, 0), "old");

    ByteWriter narrow;
    narrow.I32(1000);
    narrow.U32(0);
    narrow.Double(43.5);
    narrow.Double(43.75);
    narrow.I32(3);
    narrow.I32(4);
    narrow.Write("ABC\0DEFG", 8);
    const CInternalTic quote(narrow.Bytes().first<40>());
    EXPECT_EQ(quote.GetAsk(), 43.75);
    EXPECT_EQ(quote.GetAskSize(), 4);
    EXPECT_EQ(Text(quote, &CInternalTic::GetBidExchg), "ABC");
    EXPECT_EQ(Text(quote, &CInternalTic::GetAskExchg), "DEFG");
    EXPECT_EQ(quote.GetIdTime(), 0);
}

TEST(Tic, TakesTheTradeThatTheQuoteTells) {
    FakeQuote quote("XYZ");
    quote.numbers = {{Quote::FIELD_SECOND_TIME, 1000}, {Quote::FIELD_TRADE_CHANGED, 1}, {Quote::FIELD_TRADE, 10},
                     {Quote::FIELD_TRADE_SIZE, 100},   {Quote::FIELD_FORMT_TRADE, 11},  {Quote::FIELD_SPECIAL_TRADE, 12},
                     {Quote::FIELD_LAST_TIME, 998}};
    quote.ids[Quote::FIELD_LAST_CID] = {3, 1, 0, 5, 0};
    quote.texts[Quote::FIELD_LAST_EXCHANGE] = "NASDAQ";
    const CInternalTic regular = FromQuote(quote);
    EXPECT_EQ(regular.GetPrice(), 10);
    EXPECT_EQ(regular.GetTradeSize(), 100);
    EXPECT_EQ(regular.GetTime(), 1000);
    EXPECT_EQ(regular.GetIdentity(), (CID::Id{3, 1, 0, 5, 998}));
    EXPECT_EQ(Text(regular, &CInternalTic::GetTradeExchg), "NASD");

    quote.numbers[Quote::FIELD_FORMT] = 1;
    EXPECT_EQ(FromQuote(quote).GetPrice(), 11);
    quote.numbers[Quote::FIELD_SPECIAL_TRADE_CHANGED] = 1; // it wins
    EXPECT_EQ(FromQuote(quote).GetPrice(), 12);
    EXPECT_TRUE(FromQuote(quote).IsFormT());
    quote.numbers.erase(Quote::FIELD_SPECIAL_TRADE);
    FromQuote(quote, false);
    quote.numbers[Quote::FIELD_SECOND_TIME] = -1;
    FromQuote(quote, false);
}

TEST(Tic, TakesTheSidesThatChanged) {
    FakeQuote quote("XYZ");
    quote.numbers = {{Quote::FIELD_SECOND_TIME, 1000}, {Quote::FIELD_IS_QUOTE_UPDATE, 1}, {Quote::FIELD_BID, 10},
                     {Quote::FIELD_ASK, 11},           {Quote::FIELD_BID_TIME, 998},      {Quote::FIELD_ASK_TIME, 999},
                     {Quote::FIELD_ASK_SIZE, 5},       {Quote::FIELD_MARKET_BIT_14, 1}};
    FromQuote(quote, false); // the first image brings neither
    quote.numbers[Quote::FIELD_BID_CHANGED] = 1;
    const CInternalTic bid = FromQuote(quote);
    EXPECT_EQ(bid.GetTime(), 998);
    EXPECT_EQ(bid.GetIdTime(), 998);
    EXPECT_EQ(bid.GetAsk(), 0);
    EXPECT_TRUE(bid.TestFlag24() && !bid.TestFlag12());
    quote.numbers[Quote::FIELD_ASK_CHANGED] = 1;
    const CInternalTic both = FromQuote(quote);
    EXPECT_EQ(both.GetTime(), 999);
    EXPECT_EQ(both.GetBid(), 10);
    EXPECT_EQ(both.GetAskSize(), 5);
}

CIDEvent Event(int type, double price = 0) {
    FieldStore values;
    values.SetInt(Quote::FIELD_CID_TYPE, type);
    values.SetId(Quote::FIELD_TARGET_CIDID, {1, 0, 0, 2, 3});
    values.SetId(Quote::FIELD_NEW_CIDID, {1, 0, 0, 4, 5});
    if (price) values.SetDouble(Quote::FIELD_LAST, price);
    return CIDEvent(values);
}

TEST(Tic, IsCorrectedInsertedAndDeleted) {
    CInternalTic tic;
    tic.ApplyCID(nullptr);
    CIDEvent event = Event(CID::kCorrection | CID::kManual, 12);
    tic.ApplyCID(&event);
    EXPECT_TRUE(tic.IsTrade()); // it has a trade's price now
    EXPECT_EQ(tic.GetPrice(), 12);
    EXPECT_EQ(tic.GetCIDType(), 0x22);
    EXPECT_EQ(tic.GetIdentity().c, 4u);
    event = Event(CID::kDelete, 99);
    tic.ApplyCID(&event);
    EXPECT_EQ(tic.GetPrice(), 12);
    EXPECT_EQ(tic.GetCIDType(), 0x24);
    EXPECT_EQ(CInternalTic(Event(CID::kInsert | CID::kManual, 13)).GetCIDType(), CID::kInsert);
}

TEST(Tic, TakesAllThatACorrectionTells) {
    FieldStore values;
    values.SetInt(Quote::FIELD_CID_TYPE, CID::kInsert);
    values.SetDouble(Quote::FIELD_LAST, 12);
    values.SetDouble(Quote::FIELD_LAST_SIZE, 300);
    values.SetInt(Quote::FIELD_LAST_TIME, 1000);
    values.SetText(Quote::FIELD_LAST_EXCHANGE, "NYSE");
    CInternalTic trade{CIDEvent(values)};
    EXPECT_EQ(trade.GetTime(), 1000);
    EXPECT_EQ(trade.GetTradeSize(), 300);
    EXPECT_EQ(Text(trade, &CInternalTic::GetTradeExchg), "NYSE");
    values.SetInt(Quote::FIELD_CID_TYPE, CID::kCorrection);
    values.SetInt(Quote::FIELD_LAST_SIZE, 0); // it has none
    const CIDEvent event(values);
    trade.ApplyCID(&event);
    EXPECT_EQ(trade.GetTradeSize(), 300);

    FieldStore bid;
    bid.SetInt(Quote::FIELD_CID_TYPE, CID::kCorrection);
    bid.SetDouble(Quote::FIELD_BID, 11);
    const CIDEvent newBid(bid);
    CInternalTic quote;
    quote.ApplyCID(&newBid);
    EXPECT_EQ(quote.GetBid(), 11);
    EXPECT_TRUE(quote.IsQuote());
}

TEST(Tic, IdentitiesCompareByNumberOrTime) {
    const CID::Id numbered{1, 1, 0, 5, 100}, later{1, 1, 0, 6, 90}, timed{1, 1, 0, 0, 100}, otherDay{2, 1, 0, 5, 100};
    EXPECT_TRUE(CIDMatches(numbered, numbered) && CIDMatches(numbered, timed));
    EXPECT_FALSE(CIDMatches(numbered, later) || CIDMatches(numbered, otherDay));
    EXPECT_TRUE(CIDPrecedes(numbered, later) && CIDPrecedes(later, timed));
    EXPECT_FALSE(CIDPrecedes(later, numbered) || CIDPrecedes(numbered, otherDay));
}

} // namespace
