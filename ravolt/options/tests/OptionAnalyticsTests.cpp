#include "ravolt/options/OptionAnalytics.h"

#include "vantriq/include/Requests.h"

#include <gtest/gtest.h>

namespace {

struct Analytics : testing::Test {
    void SetUp() override { ASSERT_TRUE(Kvr_VantriqInit(7)); }
    // A year at 20 % and no interest: the textbook gives 7.9656 for both sides.
    OptionMarket market{.bid = 99.9, .ask = 100.1, .last = 90, .previous = 100, .volatility = 20};
    OptionQuote call{.call = true, .strike = 100, .daysLeft = 364, .last = 8, .bestBid = 7.9656, .bestAsk = 8.1, .previous = 9.96};
};

} // namespace

TEST_F(Analytics, AgreeWithTheTextbook) {
    OptionQuote put = call;
    put.call = false;
    const OptionResults ofCall = ComputeOptionAnalytics(market, call), ofPut = ComputeOptionAnalytics(market, put);
    EXPECT_NEAR(ofCall.theoreticalValue.value(), 7.9656, 0.001);
    EXPECT_NEAR(ofCall.impliedVolatility.value(), 20, 0.05);
    EXPECT_NEAR(ofCall.previousVolatility.value(), 25, 0.05);
    EXPECT_NEAR(ofCall.volatilityChange.value(), -20, 0.3);
    EXPECT_NEAR(ofCall.delta.value(), 53.98, 0.01);
    EXPECT_NEAR(ofPut.delta.value(), -46.02, 0.01);
    EXPECT_NEAR(ofCall.inTheMoneyChance.value(), 46.02, 0.01);
    EXPECT_NEAR(ofPut.inTheMoneyChance.value(), 53.98, 0.01);
    EXPECT_EQ(ofCall.timeValue, 8);
    EXPECT_NEAR(ofCall.rho.value(), 0.4602, 0.0001);
    EXPECT_NEAR(ofPut.rho.value(), -0.5398, 0.0001);
}

TEST_F(Analytics, TakeTheLastPriceOfAnIndexAndKeepLargeValues) {
    const OptionResults results =
        ComputeOptionAnalytics({.last = 12345, .volatility = 20}, {.call = true, .strike = 9000.25, .bid = 3340, .ask = 3360});
    EXPECT_DOUBLE_EQ(results.intrinsicValue.value(), 3344.75);
    EXPECT_DOUBLE_EQ(results.timeValue.value(), 5.25);
    EXPECT_NEAR(results.delta.value(), 100, 0.01); // also on its last day
    EXPECT_FALSE(results.impliedVolatility || results.bidEdge || results.askEdge || results.previousVolatility || results.volatilityChange);
}

TEST_F(Analytics, LeaveOutWhatTheyCannotKnow) {
    market.volatility.reset();
    const OptionResults withoutMean = ComputeOptionAnalytics(market, call);
    EXPECT_EQ(withoutMean.greeksValid, 0);
    EXPECT_FALSE(withoutMean.delta || withoutMean.theoreticalValue || withoutMean.inTheMoneyChance);
    EXPECT_TRUE(withoutMean.impliedVolatility && withoutMean.timeValue);

    call.daysLeft = -1;
    const OptionResults expired = ComputeOptionAnalytics({.last = 100.005, .volatility = 20}, call);
    EXPECT_FALSE(expired.daysLeft || expired.delta || expired.impliedVolatility);
    EXPECT_EQ(expired.intrinsicValue, 0);
}

TEST_F(Analytics, TheMeanVolatilityIsThatOfThePricesThatOneExplains) {
    VolatilityData data{.underlyingBid = 100, .underlyingAsk = 100, .rate = 0, .daysToExpiration = 365, .options = {}};
    for (auto& option : data.options) option = {'C', 7.9, 8.0312, 100};
    EXPECT_NEAR(MeanVolatility(data).value(), 20, 0.01);
    data.options[5] = {'C', 19.98, 20, 80}; // less than what it would bring at once
    EXPECT_NEAR(MeanVolatility(data).value(), 20, 0.01);
    for (auto& option : data.options) option = data.options[5];
    EXPECT_FALSE(MeanVolatility(data));
    data.options[0].type = 'x';
    EXPECT_FALSE(MeanVolatility(data));
}
