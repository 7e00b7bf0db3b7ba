#include "quillmod/include/ParsedSymbol.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>

namespace {

std::string Show(const PlainParts& p) { return p.qualifier + "|" + p.exchange; }
std::string Show(const OptionParts& p) { return Format("%d|%d|%d|%g|%d", p.month, p.side, p.strikeLetter, p.strike, p.year); }
std::string Show(const ChainParts& p) { return p.name + "|" + p.exchange + "|" + p.suffix; }
std::string Show(const ForexParts& p) { return p.first + p.second + "|" + p.source + "|" + Format("%c%d", p.letter, p.number); }
std::string Show(const CodeParts& p) { return p.middle; }
std::string Show(const ContinuousParts& p) { return Format("%c%d", p.letter, p.number); }
std::string Show(const FuturesParts& p) {
    std::string text = Format("%d/%d/%d|%s|%d|%g", p.year, p.month, p.day, p.suffix, p.side, p.strike);
    for (const std::string& leg : p.legs) text += ":" + leg;
    return text;
}
std::string Show(std::string_view text, int form = 0) {
    const auto symbol = ParseSymbol(text, form);
    if (!symbol) return "";
    EXPECT_EQ(symbol->text, text);
    return Format("%d %s %s ", symbol->kind, symbol->root, symbol->second)
           + std::visit([](const auto& parts) { return Show(parts); }, symbol->parts);
}

TEST(ParsedSymbol, KnowsEveryForm) {
    const std::pair<const char*, const char*> kCases[] = {
        {"$SPX", "1 $SPX  |"},
        {"$TICK.NY", "1 $TICK  .NY|"},
        {"IBM", "2 IBM  |"},
        {"IBM-NYSE", "2 IBM NYSE |NYSE"},
        {"IBM.TO-X", "2 IBM X .TO|X"},
        {"IBM/A", "2 IBM  /A|"},
        {"IBM ", "2 IBM  |"}, // one stray character is passed over
        {"O:IBM 08A100.5 X", "3 IBM  1|2|0|100.5|8"},
        {"IBM AB", "4 IBM  1|2|66|0|0"},
        {"IBM JAN100C", "4 IBM  1|2|0|100|0"},
        {"IBM JAN100P", "4 IBM  1|1|0|100|0"},
        {"O:$INDU 27A11300", "3 $INDU  1|2|0|11300|27"},
        {"IBM JAN87.5C", "4 IBM  1|2|0|87.5|0"},
        {"GC *F", "5 GC  F||"},
        {"GC *FO-CME=2", "5 GC CME FO|CME|2"},
        {"GC 5!", "6 GC  5||"},
        {"GC #NAME", "7 GC  NAME||"},
        {"EUR A0-FX", "8 EUR FX EURUSD||A0"},
        {"JPY A0-FX", "8 JPY FX USDJPY||A0"},
        {"USDCHF A0-FX", "8 USDCHF FX USDCHF||A0"},
        {"EURGBP@LDN M1-PM", "8 EURGBP PM EURGBP|LDN|M1"},
        {"ROOT TEXT-PX", "9 ROOT PX TEXT"},
        {"GC Z8", "10 GC  8/12/0||0|0"},
        {"GC 8Z15", "10 GC  8/12/15||0|0"},
        {"GC Z2008-CME=1", "10 GC CME 2008/12/0|1|0|0"},
        {"GC M1-XYZ", "10 GC XYZ 1/6/0||0|0"},
        {"GC Z8:H9:M9", "11 GC  8/12/0||0|0:H9:M9"},
        {"GC Z8BF:H9-CME", "11 GC CME 8/12/0||0|0:H9"},
        {"GC Z8C1200", "12 GC  8/12/0||2|1200"},
        {"GC 08Z15P12.5=A", "12 GC  8/12/15|A|1|12.5"},
        {"GC C1", "13 GC  C1"},
        {"GC M1-LME", "13 GC LME M1"},
        {"GC C1-CME", ""},
        {"", ""},
        {"-", ""},
        {"A B C", ""},
        {"GC Z123456789", ""},
    };
    for (const auto& [text, parts] : kCases) EXPECT_EQ(Show(text), parts) << text;
    EXPECT_EQ(Show(std::string(127, 'X')).size(), 132u);
    EXPECT_EQ(Show(std::string(128, 'X')), "");
}

TEST(ParsedSymbol, OneFormCanBeAskedFor) {
    EXPECT_EQ(Show("IBM", 1), "");
    EXPECT_EQ(Show("EUR M3-MM"), "9 EUR MM M3");
    EXPECT_EQ(Show("EUR M3-MM", 5), "13 EUR MM M3");
    EXPECT_EQ(Show("IBM JAN100C", 4), Show("IBM JAN100C"));
}

TEST(ParsedSymbol, ShortYearsAreNearToday) {
    SetTestClock(1458000000); // 15 March 2016
    const struct {
        int month, year, full;
    } kCases[] = {{2, 6, 2026}, {3, 6, 2016}, {4, 6, 2016}, {4, 5, 2025}, {1, 17, 2017}, {1, 15, 2015}, {1, 2017, 2017}, {13, 5, 5}};
    for (const auto& c : kCases) EXPECT_EQ(ResolveYear(c.month, c.year), c.full) << c.year;
    EXPECT_EQ(ParseSymbol("GC Z08")->GetFuturesParts()->GetYear(), 2008);
    EXPECT_EQ(ParseSymbol("GC Z8")->GetFuturesParts()->GetYear(), 2018);
    EXPECT_EQ(ParseSymbol("GC Z8C1200")->GetFuturesParts(), nullptr);

    const std::pair<const char*, bool> kExpired[] = {
        {"GC G16", true}, {"GC H16", false}, {"GC 16H15", true}, {"GC 16H16", false}, {"IBM", false}};
    for (const auto& [symbol, expired] : kExpired) EXPECT_EQ(IsFuturesSymbolExpired(symbol), expired) << symbol;
    SetTestClock(1459382400); // the first second of 31 March
    EXPECT_TRUE(IsFuturesSymbolExpired("GC H16"));
    ClearTestClock();
}

TEST(ParsedSymbol, TellsOptions) {
    EXPECT_TRUE(IsParsedOptionSymbol("O:IBM 08A100") && IsParsedOptionSymbol("GC Z8C1200"));
    EXPECT_FALSE(IsParsedOptionSymbol("IBM AB") || IsParsedOptionSymbol("GC Z8"));
    EXPECT_TRUE(IsOptionName("X JAN100C") && IsOptionName("X DEC.5P"));
    for (const char* text : {"", "X", "X ", "X JANC", "X JAN1.0.0C", "X JAN0C", "X ANF100C", "X JAN100X", "JAN100C"})
        EXPECT_FALSE(IsOptionName(text)) << text;
    constexpr std::pair<const char*, const char*> kStocks[] = {{"IBM AB", "IBM"},
                                                               {"IBM JAN87.5C", "IBM"},
                                                               {"O:IBM 08A100", "IBM"},
                                                               {"IBM_18 JAN100C", "IBM"},
                                                               {"IBM_18_30 JAN91C", "IBM"},
                                                               {"A_B JAN100C", "A_B"},
                                                               {"$INDU_12 JUN12300C", "$INDU"},
                                                               {"IBM", ""},
                                                               {"GC Z8", ""},
                                                               {"GC Z8C1200", ""}};
    for (const auto& [option, stock] : kStocks) EXPECT_EQ(StockOfOption(option), stock) << option;
    EXPECT_EQ(OptionSideOf('L'), 'C');
    EXPECT_EQ(OptionSideOf('M'), 'P');
    EXPECT_EQ(OptionSideOf('Y'), '\0');
}

TEST(ParsedSymbol, AnOptionsNamesGiveOneContract) {
    const struct {
        int64_t now;
        const char *name, *dated;
    } kCases[] = {
        {1795017600, "IBM JAN100C", "O:IBM 27A100"}, // 18 November 2026
        {1795017600, "IBM NOV100P", "O:IBM 26W100"},
        {1795017600, "IBM JAN107C", "O:IBM 27A107.5"},
        {1795017600, "IBM JAN102.5C", "O:IBM 27A102.5"},
        {1795017600, "IBM JAN100.5C", "O:IBM 27A100.5"},
        {1795017600, "IBM JAN91.3C", "O:IBM 27A91.3"},
        {1795017600, "IBM_28 JAN102P", "O:IBM 28M102.5"},
        {1795017600, "IBM_28_00 JAN102P", "O:IBM 28M102"},
        {1795017600, "IBM_28_30 JAN91C", "O:IBM 28A91.3"},
        {1795017600, "IBM_28_30 JAN91.3C", "O:IBM 28A91.3"},
        {1795017600, "$INDU_27 JAN12300C", "O:$INDU 27A12300"},
        {1800061200, "IBM JAN100C", "O:IBM 27A100"}, // 15 January 2027, a third Friday, 20:00 in New York
        {1800079200, "IBM JAN100C", "O:IBM 28A100"}, // and the day after it
        {1795017600, "O:IBM 27A102", "O:IBM 27A102"},
        {1795017600, "IBM AT", "IBM AT"},
        {1795017600, "IBM", "IBM"},
        {1795017600, "GC Z8C1200", "GC Z8C1200"},
    };
    for (const auto& c : kCases) {
        SetTestClock(c.now);
        EXPECT_EQ(DatedOptionOf(c.name), c.dated) << c.name;
    }
    ClearTestClock();
}

} // namespace
