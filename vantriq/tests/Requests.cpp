#include "vantriq/include/Requests.h"

#include "vantriq/include/Vantriq.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <random>
#include <string>

namespace {

class Requests : public testing::Test {
protected:
    void SetUp() override { EXPECT_TRUE(Kvr_VantriqInit(7)); }
    void TearDown() override { Kvr_VantriqExit(); }

    double Ask(int request, bool good = true) {
        double out = 0;
        EXPECT_EQ(Kvr_VantriqRequestAnalytics(request, &data, &out), good) << request;
        EXPECT_EQ(out == kPricingError, !good) << request;
        return out;
    }
    VantriqData data = {.underlyingBid = 99,
                        .underlyingAsk = 101,
                        .underlyingLast = 103,
                        .optionBid = 10,
                        .optionAsk = 11,
                        .rate = 0.05,
                        .carry = 0.05,
                        .strike = 100,
                        .volatility = 20,
                        .daysToExpiration = 365,
                        .type = 'C',
                        .validFlags = 3};
};

std::string Version(unsigned size) {
    std::string buffer(200, '#');
    Kvr_VantriqGetVersion(buffer.data(), size);
    return buffer.substr(0, buffer.find('\0'));
}

} // namespace

TEST_F(Requests, NeedAnInitialisedLibraryOfTheRightAge) {
    Kvr_VantriqExit();
    Ask(kTheoreticalPrice, false);
    EXPECT_EQ(Version(200), "Kvr_Vantriq Not Initialized.");
    EXPECT_FALSE(Kvr_VantriqInit(3));
    Ask(kTheoreticalPrice, false);
    EXPECT_TRUE(Kvr_VantriqInit(4));
    EXPECT_TRUE(Kvr_VantriqInit(7));
    Ask(kTheoreticalPrice);
    const std::string version = "Zentrik Vantriq DLL  Build 7, Created on 05/07/2001.";
    EXPECT_EQ(Version(unsigned(version.size() + 1)), version);
    EXPECT_EQ(Version(unsigned(version.size())), "");
    EXPECT_EQ(Version(0)[0], '#');
}

TEST_F(Requests, AnswerInTheUnitsOfTheirCallers) {
    EXPECT_NEAR(Ask(kTheoreticalPrice), 10.4506, 0.0001); // at the middle of bid and ask
    EXPECT_NEAR(Ask(kDelta), 63.683, 0.001);
    EXPECT_NEAR(Ask(kGamma), 1.876, 0.001);
    EXPECT_NEAR(Ask(kTheta), -0.01757, 0.00001);
    EXPECT_NEAR(Ask(kVega), 0.3752, 0.0001);
    EXPECT_NEAR(Ask(kRho), 0.5323, 0.0001);
    EXPECT_EQ(Ask(kIntrinsicValue), 3); // of the last trade
    EXPECT_EQ(Ask(kPremium), 7.5);
    EXPECT_NEAR(Ask(kEdge), 10 - 10.4506, 0.0001);
    data.validFlags = 2;
    EXPECT_NEAR(Ask(kEdge), 10.4506 - 11, 0.0001);
    data.carry = 0.2;
    data.underlyingBid = data.underlyingAsk = 1000;
    EXPECT_EQ(Ask(kDelta), 100); // more than a whole share before it is cut
    data.underlyingLast = 0;
    data.type = 'p';
    EXPECT_EQ(Ask(kIntrinsicValue), 100);
}

// The numbers of the option before are kept, and whatever changes must count.
TEST_F(Requests, EachChangeOfTheTermsChangesThePrice) {
    data.carry = 0.03;
    double before = Ask(kTheoreticalPrice);
    const auto check = [&](const char* what) {
        const double T = data.daysToExpiration / 365.0, v = data.volatility / 100, price = Ask(kTheoreticalPrice);
        EXPECT_NE(price, before) << what;
        EXPECT_NEAR(price, CVantriq().GBlackScholes('c', data.underlyingBid / 2 + 50.5, data.strike, T, data.rate, data.carry, v), 1e-9)
            << what;
        before = price;
    };
    data.underlyingBid = 98, check("underlying");
    data.strike = 101, check("strike");
    data.daysToExpiration = 364, check("time");
    data.rate = 0.04, check("rate");
    data.carry = 0.02, check("carry");
    data.volatility = 21, check("volatility");
}

TEST_F(Requests, TheVolatilityIsThatOfTheValidQuotes) {
    const double S[] = {0, 10, 11, 10.5}; // the price that the flags choose
    for (uint32_t flags : {1, 2, 3}) {
        data.validFlags = flags;
        const double percent = Ask(kImpliedVolatility);
        EXPECT_NEAR(CVantriq().GBlackScholes('c', 100, 100, 1, 0.05, 0.05, percent / 100), S[flags], 1e-5);
        double last = 0;
        EXPECT_TRUE(Kvr_VantriqRequestAnalytics2(kImpliedVolatility, &data, &last));
        EXPECT_NEAR(CVantriq().GBlackScholes('c', 103, 100, 1, 0.05, 0.05, last / 100), S[flags], 1e-5);
    }
    double out = 0;
    EXPECT_FALSE(Kvr_VantriqRequestAnalytics2(kTheoreticalPrice, &data, &out));
    EXPECT_EQ(out, kPricingError);
    data.optionBid = data.optionAsk = 1;
    EXPECT_EQ(Ask(kImpliedVolatility), 0); // below what any volatility gives
    data.optionBid = data.optionAsk = 150;
    Ask(kImpliedVolatility, false);
}

TEST_F(Requests, FailForWhatCannotBePriced) {
    data.validFlags = 0;
    Ask(kImpliedVolatility, false);
    Ask(kEdge, false);
    Ask(0, false);
    Ask(11, false);
    data.volatility = 0;
    Ask(kIntrinsicValue);
    data.volatility = -1;
    Ask(kIntrinsicValue, false);
    data.volatility = 20;
    data.type = 'x';
    for (int request = 0; request <= 11; ++request) Ask(request, false);
}

TEST_F(Requests, TheMeanVolatilityIsThatOfSixOptions) {
    VolatilityData six = {.underlyingBid = 99, .underlyingAsk = 101, .rate = 0.05, .daysToExpiration = 73, .options = {}};
    for (int i = 0; i < 6; ++i) {
        const char type = i % 2 ? 'P' : 'c';
        const double strike = 90 + 4 * i, price = CVantriq().GBlackScholes(i % 2 ? 'p' : 'c', 100, strike, 0.2, 0.05, 0.05, 0.2 + 0.01 * i);
        six.options[i] = {type, price - 0.05, price + 0.05, strike};
    }
    double out = 0;
    EXPECT_TRUE(Kvr_VantriqRequestVolatility(&six, &out));
    EXPECT_NEAR(out, 22.5, 0.001);
    six.options[5].type = 0;
    EXPECT_FALSE(Kvr_VantriqRequestVolatility(&six, &out));
    EXPECT_EQ(out, kPricingError);
}

TEST_F(Requests, SurviveAnyRecord) {
    std::mt19937_64 random(7);
    const auto number = [&] { return random() % 3 ? double(int(random() % 400)) - 50 : std::bit_cast<double>(random()); };
    for (int i = 0; i < 20000; ++i) {
        for (double* field : {&data.underlyingBid, &data.underlyingAsk, &data.underlyingLast, &data.optionBid, &data.optionAsk, &data.rate,
                              &data.carry, &data.strike, &data.volatility})
            *field = number();
        data.daysToExpiration = int32_t(random());
        data.type = i % 2 ? 'c' : 'P';
        data.validFlags = uint32_t(random());
        double out = 0;
        for (int request = 1; request <= 10; ++request) {
            const bool good = Kvr_VantriqRequestAnalytics(request, &data, &out);
            EXPECT_EQ(good, out != kPricingError);
        }
    }
    double out = 0;
    EXPECT_FALSE(Kvr_VantriqRequestAnalytics(1, nullptr, &out));
    EXPECT_FALSE(Kvr_VantriqRequestAnalytics(1, &data, nullptr));
    EXPECT_FALSE(Kvr_VantriqRequestVolatility(nullptr, &out));
}
