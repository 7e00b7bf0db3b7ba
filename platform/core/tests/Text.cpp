#include "platform/core/include/Text.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/TypedDate.h"
#include "platform/core/include/TypedNumber.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Geometry.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

TEST(Text, FormatsByTheArgument) {
    const std::pair<std::string, std::string> cases[] = {
        {Format("%d%%, %5d|%-5d|%05d|%+d", 7, 42, 42, -42, 3), "7%,    42|42   |-0042|+3"},
        {Format("%ld %I64d %hd %u", int64_t(-5000000000), int64_t(5000000000), 70000, -1), "-5000000000 5000000000 70000 4294967295"},
        {Format("%d %d", uint32_t(0xFFFFFFFF), uint64_t(0xFFFFFFFFFFFFFFFF)), "-1 18446744073709551615"},
        {Format("%x %#X %08x %.4d", int8_t(-1), 255, 0xBEEF, 12), "ffffffff 0XFF 0000beef 0012"},
        {Format("%c%c", 'a', 66), "aB"},
        {Format("%.2f %8.3f %-8.1f| %08.2f %e %g", 2.675, 3.14159, 1.25, -1.5, 12345.678, 0.0001),
         "2.67    3.142 1.2     | -0001.50 1.234568e+04 0.0001"},
        {Format("%f", std::numeric_limits<double>::max()).substr(0, 6), "179769"},
        {Format("%s %ls %S %.2s %-4s|%4s", std::string("one"), u"two", u"\u20ACthree", "four", "a", "b"), "one two \x80three fo a   |   b"},
        {Format("%*d|%-*d|%.*f", 4, 1, 4, 2, 1, 2.55), "   1|2   |2.5"},
        {Format("%p", reinterpret_cast<void*>(0xABCD)), "0000ABCD"},
        {Format("%d %s.%n", 1), "1 ."},
        {Format("%s and %d", 12, "text"), "12 and text"}, // the argument is believed, not the letter
        {Format("100%"), "100%"},
        {Format("%99999999d", 1).substr(0, 2), "  "},
    };
    for (const auto& [made, expected] : cases) EXPECT_EQ(made, expected);
    EXPECT_EQ(Format16(u"%s %s %5.1f", "\x80", u"\u0416", 2.0), u"\u20AC \u0416   2.0");

    char buffer[6];
    EXPECT_EQ(FormatTo(buffer, sizeof buffer, "%s", "too long"), 5);
    EXPECT_STREQ(buffer, "too l");
}

TEST(Text, ReadsNumbers) {
    EXPECT_EQ(ParseInt(" -12abc"), -12);
    EXPECT_EQ(ParseInt("+7"), 7);
    EXPECT_EQ(ParseInt("99999999999"), INT32_MAX);
    EXPECT_EQ(ParseInt64("-99999999999999999999"), INT64_MIN);
    EXPECT_EQ(ParseInt("+-5"), 0);
    EXPECT_EQ(ParseDouble(" +1.25e2x"), 125);
    EXPECT_EQ(ParseDouble("-.5"), -0.5);
    EXPECT_EQ(ParseDouble("1e999"), HUGE_VAL);
    EXPECT_EQ(ParseDouble("1e-999"), 0);
    for (const char* none : {"", "inf", "nan", "-", ".", "+", "abc"}) EXPECT_EQ(ParseDouble(none), 0) << none;
    for (const char* number : {"1", "-1.5", ".5", "2.", "1e5", "+3"}) EXPECT_TRUE(IsNumber(number)) << number;
    for (const char* other : {"", "1 ", "1,5", "0x10", "e5", "--1"}) EXPECT_FALSE(IsNumber(other)) << other;
    for (double value : {0.1, 1234567.0, 100000.0, 98.64, 1e-7, -2.5, 0.0}) EXPECT_EQ(ParseDouble(ShortestDouble(value)), value);
    EXPECT_EQ(ShortestDouble(0.1 + 0.2), "0.3");
    EXPECT_EQ(ShortestDouble(1234567), "1234567");
}

TEST(Text, ConvertsNumbersAtTheirLimits) {
    const double nan = std::nan("");
    EXPECT_EQ(ToInt32(-1.9), -1);
    EXPECT_EQ(ToInt32(2147483647.9), INT32_MAX);
    for (double outside : {nan, 2147483648.0, -2147483649.0, 1e300}) EXPECT_EQ(ToInt32(outside), INT32_MIN);
    EXPECT_EQ(ToCoord(nan), 0);
    EXPECT_EQ(ToCoord(1e12), INT32_MAX);
    EXPECT_EQ(ToCoord(-1e12), INT32_MIN);
    EXPECT_EQ(MulDiv(5, 1, 2), 3);
    EXPECT_EQ(MulDiv(-5, 1, 2), -3);
    EXPECT_EQ(MulDiv(INT32_MAX, 4, 8), 1073741824);
    EXPECT_EQ(MulDiv(INT32_MAX, 2, 1), -1);
    EXPECT_EQ(MulDiv(1, 1, 0), -1);
}

TEST(Text, EveryByteSurvivesTheWayThroughWideTextAndUtf8) {
    std::string all;
    for (int c = 0; c < 256; c++) all += char(c);
    EXPECT_EQ(From16(To16(all)), all);
    EXPECT_EQ(FromUtf8(ToUtf8(all)), all);
    EXPECT_EQ(ToUtf8("\x80\xE9"), "\u20AC\u00E9");
    EXPECT_EQ(FromUtf8("\u0152 \xFF"), "\x8C \xFF");
}

TEST(Text, LettersThatTheCodePageLacksComeBack) {
    struct Case {
        const char* utf8;
        size_t bytes; // as program text
    };
    const Case cases[] = {{"\u0130ndirilenler", 4 + 11},                   // Turkish
                          {"\u30C0\u30A6\u30F3\u30ED\u30FC\u30C9", 6 * 4}, // Japanese
                          {"\u5C71\u7530 \u592A\u90CE/x", 2 * 4 + 1 + 2 * 4 + 2},
                          {"J\u00F6rg \u20AC", 6},
                          {"o\u0308 \U0001F600\U00020BB7", 1 + 4 + 1 + 8 + 8},
                          {"\u0081\u008F\u0090\u009D", 4},
                          {"\u0080\u0099", 8}};
    for (const Case& c : cases) {
        const std::string text = FromUtf8(c.utf8);
        EXPECT_EQ(text.size(), c.bytes) << c.utf8;
        for (const std::string& same : {text, Upper(Lower(text)), From16(To16(text)), DecodeText(c.utf8), DecodeText(text)})
            EXPECT_EQ(CompareNoCase(same, text), 0) << c.utf8;
        EXPECT_EQ(ToUtf8(text), c.utf8);
        EXPECT_EQ(SafeFileName(text.substr(0, text.find('/'))), text.substr(0, text.find('/'))) << c.utf8;
    }
    EXPECT_NE(FromUtf8("\u5927\u962A"), FromUtf8("\u5C71\u7530"));
}

TEST(Text, SymbolsHaveNoForeignLetters) {
    EXPECT_EQ(WithPlainLetters(FromUtf8("\u0130BM \u0131bm \u00D6l")), "IBM ibm \xD6l");
    EXPECT_EQ(WithPlainLetters(FromUtf8("\uFF17\uFF12\uFF10\uFF13\uFF0D\uFF34\uFF33\uFF25\u3000\u30CE")), FromUtf8("7203-TSE \u30CE"));
    for (const char* letter : {"\u00F6", "\u015F", "\u30C0", "\u0130"}) EXPECT_TRUE(HasForeignLetter("l" + FromUtf8(letter))) << letter;
    for (const char* sign : {"IBM", "\u00A0", "\u200B", "\u201D"}) EXPECT_FALSE(HasForeignLetter(FromUtf8(sign))) << sign;
    EXPECT_EQ(LetterOf(0xF6), "\xF6");
    EXPECT_EQ(LetterOf(0x15F), FromUtf8("\u015F"));
}

TEST(Text, ALetterIsKeptWholeOrNotAtAll) {
    const std::string text = FromUtf8("a\u30C0\u00F6\U0001F600z"); // 1, 4, 1, 8 and 1 bytes
    const size_t kept[] = {0, 1, 1, 1, 1, 5, 6, 6, 6, 6, 6, 6, 6, 6, 14, 15, 15};
    for (size_t most = 0; most < std::size(kept); most++) {
        EXPECT_EQ(WholeLetters(text, most).size(), kept[most]) << most;
        EXPECT_EQ(Format("%.*s", int(most), text).size(), kept[most]) << most;
        char buffer[20];
        EXPECT_EQ(size_t(FormatTo(buffer, most + 1, "%s", text)), kept[most]) << most;
        EXPECT_EQ(CopyText(text, buffer, int(most) + 1), kept[most] == text.size()) << most;
        EXPECT_EQ(buffer, text.substr(0, kept[most])) << most;
    }
    EXPECT_EQ(ToUtf8(text.substr(0, 10)), "a\u30C0\u00F6\uFFFD"); // whoever cuts anyway
}

TEST(Text, ReadsFilesInTheCodingTheyHave) {
    EXPECT_EQ(DecodeText("\u00D6l & Gas"), "\xD6l & Gas");
    EXPECT_EQ(DecodeText("\xEF\xBB\xBF\u00D6l"), "\xD6l");
    EXPECT_EQ(DecodeText("\xD6l & \u00D6l"), "\xD6l & \u00D6l"); // 8-bit, whatever some of it looks like
}

TEST(Text, KnowsTheLettersOfTheCodePage) {
    EXPECT_EQ(Upper("stra\xDF"
                    "e \xE9\x9C\xFF\xF7"),
              "STRA\xDF"
              "E \xC9\x8C\x9F\xF7");
    EXPECT_EQ(Lower("\xC9\x9F\xD7"), "\xE9\xFF\xD7");
    EXPECT_EQ(CompareNoCase("ABC", "abc"), 0);
    EXPECT_LT(CompareNoCase("ab", "ABC"), 0);
    EXPECT_GT(CompareNoCase("b", "A"), 0);
    EXPECT_EQ(Trim(" \t x y\r\n"), "x y");
    EXPECT_EQ(Split("a,,b,", ','), (std::vector<std::string>{"a", "", "b", ""}));
    EXPECT_EQ(Split("a,,b,", ',', false), (std::vector<std::string>{"a", "b"}));
}

TEST(Text, FillsTemplatesAndAddresses) {
    EXPECT_EQ(FillTemplate("a=%s&b=%s&c=%s 5%% %d%n", {"x%s", "y"}), "a=x%s&b=y&c=%s 5% %d%n");
    EXPECT_EQ(UrlEncode("a b&c=\xE9/~"), "a%20b%26c%3D%C3%A9%2F~");
    EXPECT_EQ(UrlDecode("a+b%26%C3%A9%E9%zz%4"), "a b&\xE9\xE9%zz%4");
}

TEST(Bytes, ReadsAndWritesInsideTheirBounds) {
    ByteWriter out;
    out.U16(0x1234);
    out.Double(2.5);
    out.Text("symbol", 4);
    out.TextZ("IBM");
    out.Patch16(0, 7);
    ByteReader in(out.Bytes());
    EXPECT_EQ(in.U16(), 7);
    EXPECT_EQ(in.Double(), 2.5);
    EXPECT_EQ(in.Text(4), "sym");
    EXPECT_EQ(in.TextZ(), "IBM");
    EXPECT_FALSE(in.bad);
    EXPECT_EQ(in.U8(), 0);
    EXPECT_TRUE(in.bad);

    uint8_t small[5] = {9, 9, 9, 9, 9};
    ByteWriter fixed(small, 4);
    fixed.U32(1);
    EXPECT_FALSE(fixed.full);
    fixed.U8(1);
    fixed.Zeros(1);
    fixed.Patch32(1, 0);
    EXPECT_TRUE(fixed.full);
    EXPECT_EQ(fixed.Size(), 4u);
    EXPECT_EQ(small[4], 9);

    ByteReader unended(std::string_view("abc"));
    EXPECT_EQ(unended.TextZ(), "");
    EXPECT_TRUE(unended.bad);
    ByteReader huge(std::string_view("abc"));
    EXPECT_TRUE(huge.Take(SIZE_MAX).empty());
    EXPECT_TRUE(huge.bad);
}

TEST(Geometry, RectanglesMeetAndJoin) {
    const CRect a(0, 0, 10, 10), b(10, 0, 20, 10), inner(5, 5, 7, 30), none(3, 3, 3, 9);
    CRect r;
    EXPECT_FALSE(r.IntersectRect(a, b));
    EXPECT_EQ(r, CRect());
    EXPECT_TRUE(r.IntersectRect(a, inner));
    EXPECT_EQ(r, CRect(5, 5, 7, 10));
    EXPECT_TRUE(r.UnionRect(a, none));
    EXPECT_EQ(r, a);
    EXPECT_TRUE(r.UnionRect(r, inner));
    EXPECT_EQ(r, CRect(0, 0, 10, 30));
    EXPECT_FALSE(r.UnionRect(none, none));

    CRect far(INT32_MIN, -5, INT32_MAX, 5);
    far.InflateRect(10, 0);
    far.OffsetRect(0, INT32_MAX);
    EXPECT_EQ(far, CRect(INT32_MIN, INT32_MAX - 5, INT32_MAX, INT32_MAX));
    EXPECT_EQ(CRect(INT32_MAX - 2, 0, INT32_MAX, 4).CenterPoint(), (CPoint{INT32_MAX - 1, 2}));
}

TEST(TypedNumber, MarksMeanWhatTheyDoOnTheDesktop) {
    constexpr NumberMarks kAll[] = {NumberMarks::Point, NumberMarks::Comma, NumberMarks::Whole};
    constexpr std::optional<const char*> no;
    const struct {
        const char* typed;
        std::optional<const char*> read[std::size(kAll)];
    } cases[] = {
        {"12", {"12", "12", "12"}},
        {"1.841", {"1.841", "1.841", "1841"}},
        {"1,841", {"1841", "1.841", "1841"}},
        {"40,82", {no, "40.82", no}},
        {"-.5", {"-.5", "-.5", no}},
        {"0,125", {no, "0.125", no}},
        {"1,234.50", {"1234.50", no, no}},
        {"1.234,50", {no, no, no}},
        {"1,234,567", {"1234567", no, "1234567"}},
        {"1.234.567", {no, no, "1234567"}},
        {"1,234.567", {"1234.567", no, no}},
        {"1,234'16", {"1234'16", "1.234'16", "1234'16"}},
        {"1234,567", {no, "1234.567", no}},
        {"1,,234", {no, no, no}},
        {",", {no, ".", no}},
        {"５６．５", {"56.5", "56.5", no}},
        {"－１，２３４", {"-1234", "-1.234", "-1234"}},
    };
    for (const auto& c : cases)
        for (size_t i = 0; i < std::size(kAll); ++i)
            EXPECT_EQ(PlainNumber(FromUtf8(c.typed), kAll[i]), c.read[i]) << c.typed << " read " << i;
}

TEST(TypedNumber, APointMayPartThousandsWhereACommaIsTheDecimalSign) {
    const struct {
        const char* typed;
        bool inPrice, inCount;
    } cases[] = {{"1.250", true, true},   {"-10.020", true, true},   {"1.250.000", true, true}, {"1250", false, false},
                 {"1,250", false, true},  {"10,000", false, true},   {"1.25", false, false},    {"1,5", false, false},
                 {"0.500", false, false}, {"0,500", false, false},   {"1.2505", false, false},  {".125", false, false},
                 {"", false, false},      {"1250.125", false, false}};
    for (const auto& [typed, inPrice, inCount] : cases) {
        EXPECT_EQ(MayMeanThousands(typed, NumberMarks::Comma), inPrice) << typed;
        EXPECT_EQ(MayCountThousands(typed, NumberMarks::Comma), inCount) << typed;
        EXPECT_FALSE(MayCountThousands(typed, NumberMarks::Point)) << typed;
    }
}

TEST(TypedDate, MarksTellTheOrder) {
    using namespace std::chrono;
    const std::pair<const char*, std::optional<year_month_day>> cases[] = {{"23.12.2026", 2026y / 12 / 23},
                                                                           {"3.2.27", 2027y / 2 / 3},
                                                                           {"2026-12-23", 2026y / 12 / 23},
                                                                           {"12/23/2026", 2026y / 12 / 23},
                                                                           {" 12-23-99 ", 1999y / 12 / 23},
                                                                           {"122326", 2026y / 12 / 23},
                                                                           {"12232026", 2026y / 12 / 23},
                                                                           {"23/12/2026", {}},
                                                                           {"12.23.2026", {}},
                                                                           {"30.02.2026", {}},
                                                                           {"1.2", {}},
                                                                           {"soon", {}},
                                                                           {"", {}}};
    for (const auto& [typed, date] : cases) EXPECT_EQ(ReadDate(typed), date) << typed;
}

TEST(TypedDate, TimesAreReadWholeOrNotAtAll) {
    using namespace std::chrono;
    const std::pair<const char*, std::optional<seconds>> cases[] = {{"14:30", 14h + 30min},
                                                                    {"14.30", 14h + 30min},
                                                                    {"14h30", 14h + 30min},
                                                                    {"1430", 14h + 30min},
                                                                    {"143005", 14h + 30min + 5s},
                                                                    {"9:30:5", 9h + 30min + 5s},
                                                                    {"2:30pm", 14h + 30min},
                                                                    {" 2:30 PM ", 14h + 30min},
                                                                    {"2:30:00 pm", 14h + 30min},
                                                                    {"230pm", 14h + 30min},
                                                                    {"11am", 11h},
                                                                    {"2 Pm", 14h},
                                                                    {"12:15am", 15min},
                                                                    {"12pm", 12h},
                                                                    {"14:75", {}},
                                                                    {"25:99", {}},
                                                                    {"24:00", {}},
                                                                    {"14:30pm", {}},
                                                                    {"0am", {}},
                                                                    {"2:30p.", {}},
                                                                    {"2:30 later", {}},
                                                                    {"14", {}},
                                                                    {"abc", {}},
                                                                    {"", {}}};
    for (const auto& [typed, time] : cases) EXPECT_EQ(ReadTime(typed), time) << typed;
}
