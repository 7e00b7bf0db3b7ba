#include "client/refdata/Symbology.h"

#include "client/refdata/MExchangeCodes.h"

#include "ECommon/Globals.h"

#include <gtest/gtest.h>

namespace {

std::string Internal(const char* user) {
    std::string internal = "refused";
    return Symbology::UserSymbolToInternalSymbol(user, internal) ? internal : "refused";
}

} // namespace

TEST(MExchangeCodes, GivesNewExchangesTheFreeCodes) {
    MExchangeCodes codes;
    EXPECT_EQ(codes.FindByName("cme")->m_wSymbolCode, 36);
    EXPECT_EQ(codes.FindByName("CME")->m_wSymbolCode, 36);
    std::string internal;
    std::vector<int> given;
    for (const char* name : {"N1", "N2", "N3", "N4", "N5", "n3"}) {
        ASSERT_TRUE(codes.UserSymbolToInternalSymbol((name + std::string(":X")).c_str(), internal));
        given.push_back(internal[0]);
    }
    EXPECT_EQ(given, (std::vector{56, 57, 59, 60, 62, 59})) << "not the codes of ':' and '='";
    EXPECT_EQ(codes.InternalSymbolToUserSymbol("\x3eX"), "N5:X");

    uint16_t last = 0;
    for (int i = 0; i < 300; ++i) last = codes.EnsureExchangePresence(("M" + std::to_string(i)).c_str(), 14, 100);
    EXPECT_EQ(last, kUnknownExchange) << "no codes left";
    EXPECT_EQ(codes.FindByName("M299"), nullptr);
    EXPECT_EQ(codes.FindByCode(253)->number2, 100);
    EXPECT_EQ(codes.FindByCode(254), nullptr);
    EXPECT_FALSE(codes.UserSymbolToInternalSymbol("M299:X", internal));
    EXPECT_EQ(codes.ExgCodeFromExgName("M299"), kUnknownExchange);
}

TEST(Symbology, ConvertsBetweenUserAndInternalForm) {
    CGlobals globals;
    for (const int zentrik : {0, 1}) {
        SCOPED_TRACE(zentrik);
        globals.m_LogonSettings.UseZentrik = zentrik;
        EXPECT_EQ(Internal("NYSE:IBM"), "\x01IBM");
        EXPECT_EQ(Internal("nyse:IBM"), "\x01IBM");
        EXPECT_EQ(Internal(":IBM"), "refused");
        EXPECT_EQ(Internal("IBM"), "refused");
        EXPECT_EQ(Symbology::InternalSymbolToUserSymbol("\x01IBM"), "NYSE:IBM");
        EXPECT_EQ(Symbology::InternalSymbolToUserSymbol("\x7fIBM"), ":IBM") << "a code that nobody has";
        EXPECT_EQ(Symbology::InternalSymbolToUserSymbol(nullptr), "");
        EXPECT_EQ(Symbology::InternalSymbolToUserSymbol(""), "");
        EXPECT_EQ(Symbology::InternalSymbolToText("\x01IBM"), "<NYSE('0x01'):>IBM");
        EXPECT_EQ(Symbology::GetRegion(12), 3);
    }
    EXPECT_EQ(Symbology::OfficialSymbolToText("=\x01IBM"), "=<NYSE('0x01'):>IBM");
    EXPECT_EQ(Symbology::OfficialSymbolToText("IBM"), "ERROR: expected '=', saw 'I'");
}

TEST(Symbology, KnowsOnlyTheBuiltInExchangesForTheArkwellService) {
    CGlobals globals;
    globals.m_LogonSettings.UseZentrik = 0;
    EXPECT_EQ(Internal("NOWHERE:IBM"), "refused");
    EXPECT_EQ(Internal("O:IBM"), "refused");
    EXPECT_EQ(Internal("NYSE"), "\x01");
    EXPECT_EQ(Symbology::ExgCodeToName(200), "NULL");
    EXPECT_EQ(Symbology::ExgCodeToAbbr(200), "");
    EXPECT_EQ(Symbology::ExgCodeFromExgName("nowhere"), 55);
    EXPECT_EQ(Symbology::ExgCodeToAbbr(126), "TILDE$$");
    EXPECT_EQ(Symbology::EnsureExchangePresence("NOWHERE", 14, 100), 55);
    const char* const plain[][2] = {{"MMABC", "ME:ABC"}, {"MAXYZ", "ASE:XYZ"}, {"EABC", ".ABC"}, {"EABCDEF", "ABCDEF"},
                                    {"AIBM", "IBM"},     {"MZABC", ""},        {"ZABC", ""}};
    for (const auto& [symbol, user] : plain) EXPECT_EQ(Symbology::InternalSymbolToUserSymbol(symbol), user) << symbol;
}

TEST(Symbology, SplitsAtTheFirstColonExceptForOptions) {
    const char* const cases[][3] = {
        {"NYSE:IBM", "NYSE", "IBM"}, {"O:IBM 05", "", "O:IBM 05"}, {":IBM", "", ":IBM"}, {"IBM", "", "IBM"}, {"A:B:C", "A", "B:C"}};
    for (const auto& [text, exchange, symbol] : cases) {
        std::string left, right;
        Symbology::SplitExchangeAndSymbol(text, left, right);
        EXPECT_EQ(left, exchange) << text;
        EXPECT_EQ(right, symbol) << text;
    }
    EXPECT_EQ(Symbology::EndsWithNoCase("SPX.x", ".X"), 3);
    EXPECT_EQ(Symbology::EndsWithNoCase("X", ".X"), -1);
}

TEST(Symbology, ASymbolTypedInFrontOfAnotherIsNoExchange) {
    const struct {
        const char *text, *exchange;
        bool isMixed;
    } cases[] = {{"IBMNYSE:MSFT", "NYSE", true},    {"ibmnyse:msft", "NYSE", true}, {"NYSE:MSFT", "NYSE", false},
                 {"NASDAQ:MSFT", "NYSE", false},    {"MSFT", "NYSE", false},        {"OTCBB:ABCD", "BB", false},
                 {"CANOTC:ABC", "OTC", false},      {"O:IBM 26K50", "OPRA", false}, {"ES H2:M2", "CME", false},
                 {"IBM - NYSE:MSFT", "NYSE", false}};
    for (const auto& row : cases) EXPECT_EQ(Symbology::HasTextBeforeExchange(row.text, row.exchange), row.isMixed) << row.text;
}
