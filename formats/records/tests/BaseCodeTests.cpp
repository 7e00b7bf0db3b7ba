#include "formats/records/BaseCode.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(BaseCode, TurnsUnitsIntoPricesAndBack) {
    const struct {
        char code;
        int32_t units;
        double price;
    } kCases[] = {
        {'A', 3, 30000},           {'e', 5, 5},
        {'M', 10155, 101.55},      {'m', -10155, -101.55},
        {'Z', 1500000000, 1.5},    {'K', 10116, 101.5},
        {'K', -10116, -101.5},     {'G', 121, 12.25},
        {'U', 101165, 101.515625}, {'U', -101167, -101.5234375},
        {'T', 1212, 12.125},       {'T', 1237, 12.375},
        {'S', 101160, 101.5},      {'V', 101001, 101 + 1 / 640.0},
        {'s', 480, 1.5},           {'h', 9, 1.125},
        {'{', 513, 1 + 1 / 512.0}, {'|', 1025, 1 + 1 / 1024.0},
        {'R', 5128, 5.5},          {'t', 77, 77},
    };
    for (const auto& c : kCases) {
        EXPECT_DOUBLE_EQ(BaseCodeToPrice(c.units, c.code), c.price) << c.code << c.units;
        EXPECT_EQ(PriceToBaseCode(c.price, c.code), c.units) << c.code << c.price;
    }
}

TEST(BaseCode, GuardsPricesThatLostALastBit) {
    EXPECT_EQ(PriceToBaseCode(4.9999995, 'E'), 5);
    EXPECT_EQ(PriceToBaseCode(-4.9999995, 'E'), -5);
    EXPECT_EQ(PriceToBaseCode(101.9999999, 'U'), 102000);
    EXPECT_EQ(PriceToBaseCode(4.9999995, 't'), 4);
    EXPECT_EQ(PriceToBaseCode(1e12, 'M'), std::numeric_limits<int32_t>::max());
    EXPECT_EQ(PriceToBaseCode(std::nan(""), 'U'), 0);
}

TEST(BaseCode, KnowsTheWorthOfOneUnit) {
    EXPECT_EQ(BaseCodeUnit('a'), 10000);
    EXPECT_EQ(BaseCodeUnit('Q'), 0.015625);
    EXPECT_EQ(BaseCodeUnit('n'), 0.001);
    EXPECT_EQ(BaseCodeUnit('M'), 0.01);
    EXPECT_FALSE(IsBaseCode(char(0x80)));
}

TEST(BaseCode, EncodesToTheNearestUnit) {
    using enum EncodedPrice::Rounding;
    const struct {
        double price;
        char code;
        int32_t units;
        EncodedPrice::Rounding rounding;
    } kCases[] = {
        {101.25, 'G', 1011, Exact},
        {101.25, 'g', 405, Exact},
        {101.55, 'M', 10155, Exact},
        {101.25, 'K', 10108, Exact},
        {101.25, 'S', 101080, Exact},
        {101.265625, 'S', 101085, Exact},
        {-101.5234375, 'U', -101167, Exact},
        {12.125, 'T', 1212, Exact},
        {101.0078125, 'V', 101005, Exact},
        {99.984375, 'K', 10000, RoundedUp},
        {1.004, 'm', 100, RoundedDown},
        {30000, 'A', 3, Exact},
        {7.5, '?', 8, RoundedUp},
        {3.0, 'Z', 0, TooLarge},
        {3e6, 'U', 0, TooLarge},
        {std::nan(""), 'M', 0, TooLarge},
    };
    for (const auto& c : kCases) {
        const EncodedPrice encoded = EncodePrice(c.price, c.code);
        EXPECT_EQ(encoded.units, c.units) << c.code << c.price;
        EXPECT_EQ(encoded.rounding, c.rounding) << c.code << c.price;
        if (encoded.IsExact()) { EXPECT_DOUBLE_EQ(BaseCodeToPrice(encoded.units, c.code), c.price) << c.code; }
    }
}

TEST(BaseCode, FindsCoarserCodes) {
    EXPECT_TRUE(IsCoarserBaseCode('f', 'j'));
    EXPECT_FALSE(IsCoarserBaseCode('j', 'f'));
    EXPECT_FALSE(IsCoarserBaseCode('F', 'j'));
    EXPECT_EQ(ReduceBaseCode('n', 12.5), 'i');
    EXPECT_EQ(ReduceBaseCode('q', 12.5), 'f');
    EXPECT_EQ(ReduceBaseCode('i', 12.55), 'i');
}
