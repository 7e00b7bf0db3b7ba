#include "quillmod/tables/PriceFormat.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

namespace {

constexpr PriceFormatOptions kMarked{0, 0, 0}, kPlain{1, 0, 0}, kExtra{0, 1, 0}, kReduced{0, 0, 1};

std::string Write(std::string_view format, double price, int letter, const PriceFormatOptions& options) {
    PriceFormat chosen;
    SetPriceFormat(chosen, format);
    return chosen.formatter(price, letter, options);
}

TEST(PriceFormat, WritesEveryNotation) {
    const struct {
        const char* format;
        double price;
        int letter;
        PriceFormatOptions options;
        const char* text;
    } kCases[] = {
        {"32NDS", 101.5, 0, kMarked, "101'16"},
        {"32NDS", -0.25, 0, kMarked, "-0'08"},
        {"32NDS", 101.5, 0, kPlain, "10116"},
        {"32NDS", -0.25, 0, kPlain, "-8"},
        {"32NDS", 101.5, 'L', kMarked, "101'32"},
        {"32NDS", 101.99, 0, kMarked, "102'00"}, // the rounded part reaches a whole one
        {"32NDS", 0, 0, kMarked, "0"},
        {"GRAIN", 3.375, 0, kMarked, "3'3"},
        {"GRAIN", -0.125, 0, kMarked, "-0'1"},
        {"GRAIN", 3.96, 0, kMarked, "4'0"},
        {"TNOTE", 99.515625, 0, kMarked, "99 16+"},
        {"TNOTE", 0.5, 0, kMarked, " 0 16 "},
        {"TNOTE", 99.999, 0, kMarked, "100 00 "},
        {"TBILL", 97.125, 0, kMarked, "9712+"},
        {"TBILL", 0.005, 0, kMarked, " +"},
        {"NOTEFUT", 110.5078125, 'U', kMarked, "110'162"},
        {"NOTEFUT", 110 + 16.5 / 32, 'U', kMarked, "110'165"},
        {"NOTEFUT", 110 + 16.75 / 32, 'q', kMarked, "110'167"},
        {"NOTEFUT", 1.5, 'S', kMarked, "1'160"},
        {"NOTEFUT", -0.5, 'V', kMarked, "-0'320"},
        {"NOTEFUT", 1234.5, 'S', kPlain, "1234K"},
        {"NOTEFUT", 12.5, 'S', kPlain, "12160"},
        {"NOTEFUT", 101.5, 'x', kMarked, "101'16"},
        {"FRACTION", 2.75, 0, kReduced, "2 3/4"},
        {"FRACTION", 0.5, 0, kReduced, "1/2"},
        {"FRACTION", 3, 0, kReduced, "3"},
        {"FRACTION", -2.75, 'k', kMarked, "-2'6"},
        {"STOCKOPTION", 2.0625, 'k', kMarked, "2'01"},
        {"FRACTION", 2.00390625, 'k', kMarked, "2'001"},
        {"FRACTION", 2.5, 'A', kMarked, "2.500000"},
        {"FL1", 1.25, 0, kMarked, " 1.2"},
        {"FL2", 1.2345, 0, kExtra, "1.2345"},
        {"FL2", 1.2, 0, kExtra, " 1.20"},
        {"FL9", 1, 0, kMarked, "1.000000000"},
        {"FLBASE", 1500000, 'A', kMarked, "1500K"},
        {"FLBASE", 7, 'A', kMarked, "  7"},
        {"FLBASEBB", 1.5, 'n', kMarked, " 1.5"},
        {"FLBASEBB", 2, 'n', kMarked, " 2.0"},
        {"FLBASEBB", 1234, 'A', kMarked, "1234"},
        {"STOCK", 12.25, 'm', kMarked, "12.25"},
        {"STOCK", 12.25, 'f', kMarked, "12'2"},
        {"IBASE", 12.25, 'm', kPlain, "1225"},
        {"IBASE", 12.25, '(', kPlain, "12.25"},
        {"I2", 1.23, 0, kPlain, "123"},
        {"I2", 1.23, 0, kMarked, "1.23"},
        {"I0", -1.5, 0, kMarked, "-1"},
        {"I8", 1, 0, kMarked, "100000000"},
        {"I9", 2.5, 0, kMarked, "2500000000"},
        {"FR2", 3, 0, kMarked, " 3.00"},
        {"0.25", 1.5, 0, kMarked, "1.5"},
    };
    for (const auto& c : kCases) EXPECT_EQ(Write(c.format, c.price, c.letter, c.options), c.text) << c.format << " " << c.price;
}

TEST(PriceFormat, BearsEveryPrice) {
    for (const char* format : {"FL9", "I9", "32NDS", "NOTEFUT", "FRACTION", "TBILL", "STOCK", "IBASE", "FLBASEBB"})
        for (const double price : {1e300, -1e18, 9e14, 1e-300, double(INFINITY), double(NAN)})
            for (const int letter : {0, int('S'), int('a'), int('n'), int('k'), 255, -1})
                for (const auto& options : {kMarked, kPlain, kExtra, kReduced})
                    EXPECT_NE(Write(format, price, letter, options), "") << format << " " << price << " " << letter;
}

TEST(PriceFormat, KnowsTheUnitsOfAWhole) {
    const struct {
        const char* text;
        int32_t denominator;
        int index;
    } kCases[] = {{"", 0, -1},        {"1.0", 1, -1},   {"0.25", 4, -1},          {"0.00001", 100000, -1}, {"FL2", 100, 14},
                  {"fl2", 1, -1},     {"I0", 10, 1},    {"32ND", 1, 25},          {"32NDS", 32, 25},       {"GENERAL", 1, 0},
                  {"TNOTE", 320, 30}, {"FR2", 320, -1}, {"STOCKOPTION", 1000, -1}};
    for (const auto& c : kCases) {
        PriceFormat format;
        SetPriceFormat(format, c.text);
        EXPECT_EQ(format.denominator, c.denominator) << c.text;
        EXPECT_EQ(GetPriceFormatIndex(c.text), c.index) << c.text;
    }
}

} // namespace
