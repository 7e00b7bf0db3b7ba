#include "ECommon/EPrice.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/ExactPrice.h"
#include "ECommon/Globals.h"

#include <gtest/gtest.h>

TEST(EPrice, WritesPricesInTheNotationOfTheirType) {
    CGlobals globals;
    const struct {
        int64_t price;
        int type;
        const char* text;
    } cases[] = {
        {-7, 0, "-7"},
        {7, 255, "7"},
        {100, 5, "3'04"},
        {96, 5, "3'0"},
        {4, 5, " 0'04"},
        {-4, 5, "-0'04"},
        {0, 5, "0'0"},
        {-100, 5, "-3'04"},
        {1, 10, " 0'0001"},
        {3, 3, " 0'3"},
        {25, 4, "1'09"},
        {129, 7, "1'001"},
        {776, 31, "3 ^04"},
        {8, 31, " ^4"},
        {-8, 31, "- ^4"},
        {808, 32, "3'050"},
        {812, 32, "3'055"},
        {-4, 32, "-0'005"},
        {4, 32, "0'005"},
        {810, 33, "3'052"},
        {812, 33, "3'055"},
        {814, 33, "3'057"},
        {808, 33, "3'050"},
        {800, 36, "3 \"08"},
        {32, 36, " \"8"},
        {808, 37, "3 '05"},
        {-40, 37, "- '5"},
        {12345, 12, "123.45"},
        {1234500, 14, "123.45"},
        {1234560, 14, "123.456"},
        {120, 11, "12.0"},
        {-5, 12, "-0.05"},
        {0, 14, "0.00"},
        {7, 23, "7000"},
        {0, 23, "0"},
        {-3, 21, "-30"},
        {640, 8, "2'128"},
        {640, 34, "2.50"},
        {32, 35, "0.12"},
        {96, 43, "0.38"},
        {-640, 200, "-2.50"},
        {999, 42, "999"},
        {1050000, 42, "1.05M"},
        {-2500000, 42, "-2.50M"},
        {1234567, 42, "1.23M"},
        {3000000000, 42, "3.00B"},
        {1000, 42, "1.00K"},
        {5500000, 44, "5.50"},
        {12, 44, "0.00001"},
        {0, 44, "0.00"},
        {INT64_MIN, 12, "-92233720368547758.08"},
    };
    for (const auto& c : cases) EXPECT_EQ(PriceToText64(c.price, uint8_t(c.type)), c.text) << c.price << " type " << c.type;
    globals.m_bEnableVolumeAbbreviation = 0;
    for (const auto& [price, text] : {std::pair(1234567, "1,234,567"), {-5, "-5"}, {-123456, "-123,456"}, {1000, "1,000"}})
        EXPECT_EQ(PriceToText(price, 42), text);
}

TEST(EPrice, ShowsDatesAndTimesInTheDisplayZone) {
    const int32_t time = int32_t(3234316500u); // 25 December 2005 10:30
    EXPECT_EQ(PriceToText(time, 40), "12/25/05");
    EXPECT_EQ(PriceToText(time, 41), "10:30:00");
    SetDisplayTimeZone(9 * 60);
    EXPECT_EQ(PriceToText(time, 40), "12/26/05");
    EXPECT_EQ(PriceToText(time, 41), "00:30:00");
    SetDisplayTimeZone(-300);
}

TEST(DisplayTime, FollowsTheClocksOfBothPlaces) {
    const struct {
        const char* zone;
        int year, month, day, hours, shift;
    } cases[] = {
        {"Australia/Sydney", 2026, 1, 15, 10, 16 * 60}, {"Australia/Sydney", 2026, 3, 20, 10, 15 * 60},
        {"Australia/Sydney", 2026, 7, 15, 10, 14 * 60}, {"Europe/Berlin", 2026, 3, 6, 10, 6 * 60},
        {"Europe/Berlin", 2026, 3, 9, 10, 5 * 60},      {"Europe/Berlin", 2026, 3, 30, 10, 6 * 60},
        {"Asia/Kolkata", 2026, 12, 1, 10, 630},         {"America/New_York", 2026, 7, 1, 10, 0},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(SetDisplayTimeZone(c.zone));
        ETime time;
        time.SetYMD(c.year, c.month, c.day);
        time.SetHMS(c.hours, 0, 0);
        EXPECT_EQ(GetTimeZoneShift(time), c.shift) << c.zone << ' ' << time.Format();
        for (int hour = 0; hour < 24 * 365; ++hour, time += ETime::kHour) {
            const ETime shown = ToDisplayTime(time);
            ASSERT_EQ(ToDisplayTime(FromDisplayTime(shown)), shown) << c.zone << ' ' << time.Format();
        }
    }
    EXPECT_FALSE(SetDisplayTimeZone("Nowhere/Atlantis"));
    SetDisplayTimeZone(-300);
}

TEST(EPrice, ReadsBackWhatItWrites) {
    for (int type : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 21, 31, 36, 37, 42}) {
        for (int32_t price : {0, 1, -1, 3, 100, -100, 255, 256, 999, -1001, 123456}) {
            CGlobals globals;
            globals.m_bEnableVolumeAbbreviation = 0;
            if (type > 30 && type < 40) price &= ~7; // coarser than a unit
            const std::string text = PriceToText(price, uint8_t(type));
            EXPECT_EQ(BuffToPriceEx(text.c_str(), uint8_t(type)), price) << text << " type " << type;
            EXPECT_EQ(ReadPrice(text, uint8_t(type)), price) << text << " type " << type;
            if (price > 0) { // also as windows without leading zeros show it
                std::string stripped = text;
                if (stripped[0] == ' ') stripped.erase(0, 1);
                if (stripped.find('\'') != std::string::npos) StripLeadingZeros(stripped);
                EXPECT_EQ(BuffToPriceEx(stripped.c_str(), uint8_t(type)), price) << stripped << " type " << type;
            }
        }
    }
}

TEST(EPrice, ReadsWhatTradersType) {
    const struct {
        const char* text;
        int type;
        int32_t price;
    } cases[] = {
        {"101'16", 5, 3248},
        {"101 16", 5, 3248},
        {"101 1/2", 5, 3248},
        {"101.5", 5, 3248},
        {"-0'16", 5, -16},
        {"1/2", 5, 16},
        {"3 4", 3, 28},
        {"3 4", 2, 14},
        {"-1.26", 12, -126},
        {"1/2", 12, 50},
        {"12 1/2", 12, 1250},
        {"-12 1/2", 12, -1250},
        {"3/10", 12, 30},
        {"0.29", 12, 29},
        {" 12.5 ", 12, 1250},
        {"1,234", 42, 1234},
        {"3'055", 32, 812},
        {"3'05", 32, 808},
        {"3'057", 33, 814},
        {"101", 32, 25856},
        {"101.5", 32, 25984},
        {"1,234.50", 12, 123450},
        {"", 12, 0},
        {"abc", 5, 0},
        {"5 1/0", 5, 160},
        {"1/0", 12, 0},
        {"99999999999", 12, INT32_MAX},
        {"-99999999999", 5, INT32_MIN},
    };
    for (const auto& c : cases) EXPECT_EQ(BuffToPriceEx(c.text, uint8_t(c.type)), c.price) << c.text << " type " << c.type;
    EXPECT_EQ(BuffToPrice("12.5", 12), 1250);
    EXPECT_EQ(BuffToPrice("12 1/2", 12), 1200);
    EXPECT_EQ(BuffToPrice("2.5", 34), 0);
}

TEST(EPrice, ReadsAPriceAsTypedOrRefusesIt) {
    const struct {
        const char* text;
        uint8_t type;
        std::optional<int32_t> price;
    } cases[] = {
        {"101.5", 32, 25984},   {"101 1/2", 32, 25984},   {"101'165", 32, 25988}, {"101 16", 5, 3248},
        {"-0'16", 5, -16},      {"1,234.50", 12, 123450}, {"1,234'16", 5, 39504}, {" +.5", 12, 50},
        {"-12 1/2", 12, -1250}, {"1,234", 42, 1234},      {"1,5", 12, {}},        {"0,125", 13, {}},
        {"12.5x", 12, {}},      {"1.2.3", 12, {}},        {"", 12, {}},           {"-", 5, {}},
        {"1/0", 12, {}},        {"101'40", 5, {}},        {"101'16", 12, {}},     {"99999999999", 12, {}},
        {"1", kPriceDate, {}},  {"77/50", 12, {}},        {"38/50", 12, {}},      {"9/8", 5, {}},
        {"3/4", 12, 75},
    };
    for (const auto& c : cases) EXPECT_EQ(ReadPrice(c.text, c.type), c.price) << c.text << " type " << int(c.type);
}

TEST(EPrice, APointMayPartThousandsWhereACommaIsTheDecimalSign) {
    const auto may = [](const char* typed, uint8_t type) { return MayMeanThousands(typed, type, NumberMarks::Comma); };
    for (const char* typed : {"1.130", " 11.850 "}) EXPECT_TRUE(may(typed, kPriceDecimal2)) << typed;
    for (const char* typed : {"1130", "1,130", "1.13", "0.500", "1.1305", ""}) EXPECT_FALSE(may(typed, kPriceDecimal2)) << typed;
    for (const uint8_t type : {kPriceDecimal3, kPriceDecimal4, kPriceWhole}) EXPECT_FALSE(may("1.130", type)) << int(type);
    EXPECT_FALSE(MayMeanThousands("1.130", kPriceDecimal2, NumberMarks::Point));
}

TEST(EPrice, ConvertsBetweenTypes) {
    const struct {
        int from, to;
        int32_t price;
        bool rounding;
        int answer;
        int32_t result;
    } cases[] = {
        {3, 12, -28, false, 1, -350},    {11, 1, -23, false, 1, -5},
        {12, 12, 5, false, 1, 5},        {12, 255, 5, false, 1, 5},
        {12, 14, 150, false, -1, 15000}, {14, 12, 15099, false, 1, 150},
        {14, 12, 15099, true, 1, 151},   {12, 0, 1999, false, 1, 19},
        {0, 12, 7, false, -1, 700},      {3, 5, 7, false, -1, 28},
        {5, 3, -7, false, 1, -2},        {12, 21, 7, false, 0, 7},
        {22, 12, 7, false, 0, 7},        {255, 12, 7, false, 1, 7},
        {42, 12, 256, false, 1, 100},    {0, 14, 2000000000, false, -1, INT32_MAX},
    };
    for (const auto& c : cases) {
        int32_t price = c.price;
        EXPECT_EQ(ConvertPrice(uint8_t(c.from), uint8_t(c.to), price, c.rounding), c.answer) << c.from << " to " << c.to;
        EXPECT_EQ(price, c.result) << c.from << " to " << c.to;
    }
}

TEST(EPrice, KnowsItsUnits) {
    EXPECT_EQ(PriceTypeFactor(8), 0.00390625);
    EXPECT_EQ(PriceTypeFactor(31), 0.00390625);
    EXPECT_EQ(PriceTypeFactor(42), 1);
    EXPECT_EQ(PriceTypeFactor(44), 1e-6);
    EXPECT_EQ(PriceTypeFactor(30), 1e10);
    EXPECT_DOUBLE_EQ(PriceToDouble(12345, 12), 123.45);
    EXPECT_EQ(PriceToDouble(-3, 1), -1.5);
    EXPECT_EQ(UPriceToDouble(4000000000u, 0), 4e9);
    EXPECT_DOUBLE_EQ(Int64PriceToDouble(500000000000, 12), 5e9);
    EXPECT_EQ(PriceToUnits(20.06, 12), 2006);
    EXPECT_EQ(PriceToUnits(-20.06, 12), -2006);
    EXPECT_EQ(PriceToUnits(20.069, 12), 2006);
    EXPECT_EQ(PriceDoubleToText(20.066, 12), "20.07");
    EXPECT_EQ(PriceTypeToText(12), "Decimal2(12)");
    EXPECT_EQ(PriceTypeToText(34), "Unknown(34)");
    EXPECT_TRUE(IsFractionalPriceType(33));
    EXPECT_FALSE(IsFractionalPriceType(38) || IsFractionalPriceType(0) || IsFractionalPriceType(255));
}

TEST(EPrice, TidiesTextsForDisplay) {
    for (const auto& [text, result] :
         {std::pair("1.005", "1.01"), {"1.994", "1.99"}, {"9.996", "10.00"}, {"-1.996", "-2.00"}, {"1.5", "1.5"}, {"7", "7"}}) {
        std::string s = text;
        RoundPriceTextTo2Places(s);
        EXPECT_EQ(s, result) << text;
    }
    for (const auto& [text, result] :
         {std::pair("0.05", ".05"), {"-0.50", "-.50"}, {"0'04", "'04"}, {"10.5", "10.5"}, {"0.00", ".00"}, {"0", "0"}}) {
        std::string s = text;
        StripLeadingZeros(s);
        EXPECT_EQ(s, result) << text;
    }
}
