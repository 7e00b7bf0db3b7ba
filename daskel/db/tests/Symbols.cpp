#include "daskel/base/Symbols.h"

#include "daskel/base/TypedText.h"
#include "daskel/db/KeyIndex.h"
#include "daskel/records/ChainFilter.h"

#include <gtest/gtest.h>

TEST(Symbols, TheirFormTellsTheirKind) {
    // clang-format off
    const std::pair<const char*, SymbolKind> kCases[] = {
        {"IBM", kStock}, {"ABC=Q", kStock}, {"ABC-TSX", kStock}, {"IBM JAN100C", kStock}, {"ABC-CANX", kMutualFund}, {"FUNDX", kMutualFund},
        {"ABCD12", kMutualFund}, {"MONXX", kMoneyFund}, {"$INDU", kIndex}, {"$AGX", kIndex}, {"$AG1", kGainer}, {"$DKCIDR_", kCorrection},
        {"GC Z8", kFuture}, {"GC 08Z", kFuture}, {"GC 2008Z", kFuture}, {"ES #F", kFuture}, {"EUR A0-FX", kFuture}, {"GC 1!", kForward},
        {"GC Z8C1200", kFutureOption}, {"ES Z6:ES H7", kSpread}, {"IBM AT", kStockOption}, {"IBM AT=C", kStockOption},
        {"O:IBM 08A100", kOtherOption}, {"O:DAX 08A100-EUX", kIndexOption}, {"GC *FO", kWildcardChain}, {"IBM *(VOL>5)", kFilteredChain},
        {"LIST_IBM *", kListRequest}, {"ALL_STOCK", kAllList}, {"101,59,MESSAGE_STATUS,", kMessageName}, {"101,13,X,", kCommandWord},
        {"", kNoSymbol}, {"A\tB", kNoSymbol}};
    // clang-format on
    for (const auto& [text, kind] : kCases) EXPECT_EQ(GetSymbolKind(text), kind) << text;
}

TEST(Symbols, HavePartsAndWildcards) {
    EXPECT_EQ(NormalizeSymbol("  gc \t z8 "), "GC Z8");
    EXPECT_EQ(NormalizeSymbol("$"), "");
    EXPECT_EQ(MaskStrikeCode("IBM AT=C"), "IBM A@");
    EXPECT_EQ(MaskStrikeCode("GC Z8"), "GC Z8");
    EXPECT_EQ(MakeRootSymbol("GC Z8-CME=N"), "GC *Z8");
    EXPECT_EQ(MakeSuffixedChainWildcard("GC Z8-CME", kFutureList), "GC *F-CME");
    EXPECT_EQ(MakeSuffixedChainWildcard("IBM-TSE=N", kStockList), "IBM=*-TSE");
    for (const char* classShare : {"BRK-B", "BRK-B=N"}) EXPECT_EQ(MakeSuffixedChainWildcard(classShare, kStockList), "BRK-B=*");
    EXPECT_EQ(MakeChainWildcard("O:IBM 08A100", kOtherOptionList, 2), "IBM *");
    EXPECT_EQ(MakeChainListSymbol('M', "GC Z8-CME", kFutureList), "*F-CME");
    EXPECT_EQ(RequestableFileRule("/files/Specs.tab"), "Specs.tab");
    EXPECT_EQ(RequestableFileRule("a..tab"), "");
}

TEST(TypedText, KeepsItsPairsInStep) {
    CLastRecType record = TextToLrt("101,59,VESKCOMMAND_INFO,999,unknown,7,19,448,,1,Z");
    record.AddStringField(58, "A, B");
    record.AddPriceField(19, 10155, 'M');
    EXPECT_EQ(LrtToText(record), "101,59,VESKCOMMAND_INFO,7,19,1,Z,58,A  B,19,101.55,");
}

TEST(ChainFilter, TakesWhatMeetsAllCriteria) {
    const ChainValues call{.volume = 600, .openInterest = 10, .strike = 60, .expiry = 20070119, .monthCode = 'A'};
    ChainValues put = call, regional = call, unknown{.monthCode = 'A'}, partial{.monthCode = 'A', .partial = true};
    put.monthCode = 'M';
    regional.exchange = 'C';
    const struct {
        const char* filter;
        const ChainValues& values;
        bool taken;
    } kCases[] = {{"(JAN2007 STRIKE>:40 STRANGE<:60)", call, true},
                  {"(JAN2007 STRIKE>:40 STRANGE<60)", call, false},
                  {"(JAN2007)", put, true},
                  {"(JAN2008)", call, false},
                  {"(FEB)", call, false},
                  {"(VOL>500)", regional, false},
                  {"(VOL>500 EXCHG:C)", regional, true},
                  {"(JAN VOL<>1)", call, false},
                  {"(JAN STRIKE>:40)", unknown, false},
                  {"(JAN STRIKE>:40)", partial, true}};
    for (const auto& c : kCases) {
        CContMonths filters;
        const int added = filters.AddFilter(c.filter);
        EXPECT_EQ(filters.MatchRecord(c.values) == CContMonths::kTaken, c.taken) << c.filter;
        EXPECT_EQ(filters.RemoveFilter(c.filter), added);
        EXPECT_EQ(filters.GetCount(), 0);
    }
}

TEST(KeyIndex, AWalkBearsEntriesThatComeAndGo) {
    KeyIndex<int> index;
    for (const char* key : {"AAB", "AB", "AB C", "AB D", "ABC", "B"}) index.Insert(key, std::make_unique<int>());
    EXPECT_EQ(index.Insert("AB", std::make_unique<int>()), nullptr);
    std::vector<std::string> met;
    for (KeyCursor cursor; index.Next(cursor, "AB");) {
        met.push_back(cursor.key);
        index.Remove(cursor.key);
        index.Insert("AA", std::make_unique<int>());
    }
    EXPECT_EQ(met, (std::vector<std::string>{"AB", "AB C", "AB D", "ABC"}));
    EXPECT_EQ(index.GetCount(), 3u);
}
