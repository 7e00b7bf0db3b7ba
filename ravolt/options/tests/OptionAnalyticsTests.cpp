#include "ravolt/options/OptionAnalytics.h"

#include "vantriq/include/Requests.h"

#include <gtest/gtest.h>

#include <array>

namespace {

struct Analytics : testing::Test {
    void SetUp() override { ASSERT_TRUE(Kvr_VantriqInit(7)); }
    // A year at 20 % and no interest: the textbook gives 7.9656 for both sides.
    OptionMarket market{.price = 100, .previous = 100, .volatility = 20};
    OptionQuote call{.call = true,
                     .strike = 100,
                     .daysLeft = 365,
                     .days = 365,
                     .previousDays = 366,
                     .last = 8,
                     .bestBid = 7.9656,
                     .bestAsk = 8.1,
                     .previous = 9.96};
};

} // namespace

TEST_F(Analytics, AgreeWithTheTextbook) {
    OptionQuote put = call;
    put.call = false;
    const OptionResults ofCall = ComputeOptionAnalytics(market, call), ofPut = ComputeOptionAnalytics(market, put);
    EXPECT_NEAR(ofCall.theoreticalValue.value(), 7.9656, 0.001);
    EXPECT_NEAR(ofCall.bidEdge.value(), 0, 0.001);
    EXPECT_NEAR(ofCall.askEdge.value(), -0.1344, 0.001);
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

// The results are QuantLib's (BlackCalculator), with a volatility of 25 %, a rate of 5 % and a yield of 1.5 %.
TEST_F(Analytics, AgreeWithQuantLibToTheLastHalfHour) {
    constexpr double kLastSession = 6.5 / 24, kLastHalfHour = 0.5 / 24;
    const struct {
        bool call;
        double price, strike, days, value, delta, gamma, theta, vega, rho, chance;
    } cases[] = {
        {true, 100, 100, 400.25, 12.0107, 59.9362, 1.4424, -0.0164513, 0.395425, 0.52554, 50.6266},
        {true, 40.5, 40, 10.25, 0.975698, 63.3154, 22.1757, -0.0334671, 0.0255363, 0.00692705, 61.7543},
        {false, 40.5, 40, 10.25, 0.436629, -36.6424, 22.1757, -0.029659, 0.0255363, -0.00429007, 38.2457},
        {true, 11190.62, 11200, 1, 54.3794, 47.9979, 0.272081, -29.6794, 2.33375, 0.145668, 47.4786},
        {true, 41.2, 41, kLastSession, 0.239822, 76.4779, 109.581, -0.162241, 0.00345047, 0.000232019, 76.2689},
        {true, 11257, 11250, kLastHalfHour, 12.4494, 62.9804, 1.77613, -193.376, 0.321163, 0.00403953, 62.9091},
        {false, 11257, 11250, kLastHalfHour, 5.4269, -37.0195, 1.77613, -192.298, 0.321163, -0.00238168, 37.0909},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.price << ' ' << c.days);
        const OptionResults results =
            ComputeOptionAnalytics({.price = c.price, .previous = c.price, .rate = 0.05, .volatility = 25},
                                   {.call = c.call, .strike = c.strike, .days = c.days, .previousDays = c.days + 1});
        const std::pair<OptionResults::Value, double> values[] = {{results.theoreticalValue, c.value},
                                                                  {results.delta, c.delta},
                                                                  {results.gamma, c.gamma},
                                                                  {results.theta, c.theta},
                                                                  {results.vega, c.vega},
                                                                  {results.rho, c.rho},
                                                                  {results.inTheMoneyChance, c.chance}};
        for (const auto& [value, expected] : values) EXPECT_NEAR(value.value(), expected, std::abs(expected) / 1000);
    }
}

TEST_F(Analytics, TakeLargePricesAndTheMiddleOfAnOptionWithoutTrades) {
    const OptionResults results = ComputeOptionAnalytics(
        {.price = 12345, .volatility = 20}, {.call = true, .strike = 9000.25, .days = 1, .previousDays = 2, .bid = 3340, .ask = 3360});
    EXPECT_DOUBLE_EQ(results.intrinsicValue.value(), 3344.75);
    EXPECT_DOUBLE_EQ(results.timeValue.value(), 5.25);
    EXPECT_NEAR(results.delta.value(), 100, 0.01);
    EXPECT_FALSE(results.impliedVolatility || results.bidEdge || results.askEdge || results.previousVolatility || results.volatilityChange);
}

// Half an hour before the end some cost what they bring at once, and a cent more: that isn't 4,000 %. These prices come from a volatility
// of 25 % and an interest of 5 %, which the program knows only roughly: the deepest of a year would read 37 %, but a call that is held in
// place of the stock for a year reads 26 %.
TEST_F(Analytics, APriceThatHardlyDependsOnTheVolatilityTellsNone) {
    constexpr double kLastHalfHour = 0.5 / 24;
    const struct {
        bool call;
        double strike, days, bid;
        bool tells;
    } cases[] = {{true, 20, kLastHalfHour, 21.21, false},
                 {false, 45, kLastHalfHour, 3.81, false},
                 {true, 41, 1, 0.32, true},
                 {true, 30, 29, 11.31, false},
                 {true, 37.5, 29, 3.94, true},
                 {false, 37.5, 29, 0.09, true},
                 {true, 30, 64, 11.45, false},
                 {true, 20, 400, 22.25, false},
                 {true, 30, 400, 13.1, true},
                 {true, 33, 400, 10.64, true},
                 {true, 41, 400, 5.45, true}};
    for (const auto& c : cases) {
        const OptionResults results = ComputeOptionAnalytics({.price = 41.2, .rate = 0.045, .volatility = 25},
                                                             {.call = c.call, .strike = c.strike, .days = c.days, .bestBid = c.bid});
        EXPECT_EQ(results.impliedVolatility.has_value(), c.tells) << c.strike << ' ' << results.impliedVolatility.value_or(0);
        EXPECT_NEAR(results.impliedVolatility.value_or(25), 25, 3) << c.strike;
    }
    // A day before the end, the index itself moves by more than what the volatility adds to a deep one.
    const OptionMarket index{.price = 11301, .rate = 0.045, .volatility = 25};
    for (const double bid : {502.8, 503.0, 503.5})
        EXPECT_FALSE(ComputeOptionAnalytics(index, {.call = true, .strike = 10800, .days = 1.2, .bestBid = bid}).impliedVolatility) << bid;
    EXPECT_TRUE(ComputeOptionAnalytics(index, {.call = true, .strike = 11300, .days = 1.2, .bestBid = 65}).impliedVolatility);
}

TEST_F(Analytics, LeaveOutWhatTheyCannotKnow) {
    market.volatility.reset();
    const OptionResults withoutMean = ComputeOptionAnalytics(market, call);
    EXPECT_EQ(withoutMean.greeksValid, 0);
    EXPECT_FALSE(withoutMean.delta || withoutMean.theoreticalValue || withoutMean.inTheMoneyChance);
    EXPECT_TRUE(withoutMean.impliedVolatility && withoutMean.timeValue);

    market = {.price = 100.005, .volatility = 20};
    call.daysLeft = 0;
    call.days = 0; // after its last close
    const OptionResults ended = ComputeOptionAnalytics(market, call);
    EXPECT_EQ(ended.daysLeft, 0);
    EXPECT_FALSE(ended.delta || ended.impliedVolatility || ended.theoreticalValue || ended.bidEdge);
    call.daysLeft = -1;
    const OptionResults expired = ComputeOptionAnalytics(market, call);
    EXPECT_FALSE(expired.daysLeft || expired.delta);
    EXPECT_EQ(expired.intrinsicValue, 0);
}

TEST_F(Analytics, TheMeanVolatilityIsThatOfThePricesThatTellOne) {
    std::array<OptionQuote, 6> options;
    options.fill({.call = true, .strike = 100, .days = 365, .bid = 7.9, .ask = 8.0312});
    EXPECT_NEAR(MeanVolatility(market, options).value(), 20, 0.01);
    options[5] = {.call = true, .strike = 80, .days = 365, .bid = 19.98, .ask = 20}; // less than what it would bring at once
    EXPECT_NEAR(MeanVolatility(market, options).value(), 20, 0.01);
    options[4] = {.call = true, .strike = 200, .days = 30, .bid = 0, .ask = 0.02}; // the least price there is, which takes 57 %
    EXPECT_NEAR(MeanVolatility(market, options).value(), 20, 0.1);
    options.fill(options[5]);
    EXPECT_FALSE(MeanVolatility(market, options));
}

// The stock has opened four percent lower, and the option still has the quote of the evening before.
TEST_F(Analytics, AQuoteOfTheDayBeforeBelongsToThatDaysPrice) {
    market.price = 96;
    call.previousDays = 365;
    call.days = 364;
    call.isOfDayBefore = true;
    call.bid = call.ask = call.bestBid;
    EXPECT_NEAR(MeanVolatility(market, std::array{call}).value(), 20, 0.01);
    const OptionResults results = ComputeOptionAnalytics(market, call);
    EXPECT_NEAR(results.impliedVolatility.value(), 20, 0.05);
    EXPECT_FALSE(results.bidEdge || results.askEdge);
}

// A future at 84.83 in its last half hour: a cent is the least price there is, and would be 37 %. The options of the next one, at a price
// of its own, know better.
TEST_F(Analytics, PricesOfACentTellNoMeanVolatility) {
    const auto quote = [](bool call, double strike, double days, double price) {
        return OptionQuote{.call = call, .strike = strike, .days = days, .bid = price, .ask = price};
    };
    constexpr double kLastHalfHour = 0.5 / 24, kNextQuarter = 91 + kLastHalfHour;
    market = {.price = 84.83, .rate = 0.05};
    const std::array dying{quote(true, 85, kLastHalfHour, 0.01), quote(true, 80, kLastHalfHour, 4.83),
                           quote(false, 85, kLastHalfHour, 0.19)};
    EXPECT_FALSE(MeanVolatility(market, dying));
    const std::array next{quote(true, 85, kNextQuarter, 4.95), quote(false, 85, kNextQuarter, 3.56)};
    market.price = UnderlyingPrice(next, market.rate);
    EXPECT_NEAR(market.price, 85.33, 0.01);
    EXPECT_NEAR(MeanVolatility(market, next).value(), 25, 0.1);
}
