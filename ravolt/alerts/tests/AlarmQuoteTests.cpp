// From which value a new alert counts, over the whole road from the market.
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/alerts/tests/TestAlarms.h"
#include "ravolt/quotes/SplitSince.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

using namespace testing;

namespace {

struct Moment {
    const char* name;
    int hours; // from Wednesday at eleven
    bool isOpen = false;
};

struct HostAt : SampleRoad, ClientHost {
    explicit HostAt(int hours) : SampleRoad(kWednesdayAtEleven + hours * 3600), ClientHost(kQuoteServer) {}
};

class AlarmQuotes : public TestWithParam<Moment> {};
class SplitMornings : public TestWithParam<Moment> {};

} // namespace

TEST_P(AlarmQuotes, CountFromWhereTheNextSessionBegins) {
    if (RunsInOwnProcess()) return;
    HostAt host(GetParam().hours);
    ASSERT_TRUE(host.Connect());
    const AlarmQuote quote("BUSY");
    const SnapshotSet& set = *quote.Set();
    const auto shown = [&](int16_t field) {
        double value = NAN; // also while it is cleared down
        set.GetDouble(field, &value);
        return value;
    };
    ASSERT_TRUE(PumpFor(kPatience, [&] { return quote.IsKnown() && shown(Snap::Last) > 0 && shown(Snap::Bid) > 0; }));
    std::ranges::fill(host.globals.m_abClearField, 1);
    host.globals.m_nPreMarketFrom = 0, host.globals.m_nPreMarketTo = 1; // from the close to the open
    for (const bool clears : {false, true}) {
        host.globals.m_nPreMarketAction = clears;
        pArkwellClient->SetParam(Param::CheckClearDown);
        ASSERT_TRUE(PumpFor(kPatience, [&] { return set.IsClearedDown(Snap::Last) == (clears && !GetParam().isOpen); }));
        const double last = shown(Snap::Last), price = *quote.Present(Snap::Last), net = price - last;
        EXPECT_GE(price, shown(Snap::Bid) - 0.05);
        EXPECT_LE(price, shown(Snap::Ask) + 0.05);
        const struct {
            int16_t field;
            double between;
        } cases[] = {{Snap::Last, price},
                     {Snap::High, price},
                     {Snap::Net, net},
                     {Snap::NetPercent, net / last * 100},
                     {Snap::Volume, 0},
                     {Snap::NetSinceOpen, 0},
                     {Snap::PreviousClose, clears ? last : shown(Snap::PreviousClose)},
                     {Snap::Bid, shown(Snap::Bid)}};
        for (const auto& [field, between] : cases)
            EXPECT_NEAR(*quote.Present(field), GetParam().isOpen ? shown(field) : between, 0.011) << field << " cleared: " << clears;
    }
}

INSTANTIATE_TEST_SUITE_P(Moments, AlarmQuotes,
                         Values(Moment{"Evening", 7}, Moment{"Night", 14}, Moment{"BeforeTheOpen", 21}, Moment{"Open", 0, true},
                                Moment{"Weekend", 72}),
                         [](const auto& test) { return std::string(test.param.name); });

// SPL closed near 176 on Friday. On Monday it is split at midnight, has trades from 04:01 on, and opens at 09:30.
TEST_P(SplitMornings, EachPriceCountsTheSharesOfItsOwnTime) {
    if (RunsInOwnProcess()) return;
    HostAt host(GetParam().hours);
    ASSERT_TRUE(host.Connect());
    const AlarmQuote quote("SPL");
    const SnapshotSet& set = *quote.Set();
    for (const int16_t field :
         {Snap::ExtendedLast, Snap::Last, Snap::Open, Snap::High, Snap::Low, Snap::AverageHL, Snap::PreviousClose, Snap::Bid, Snap::Ask}) {
        ASSERT_TRUE(PumpFor(kPatience, [&] { return quote.IsKnown() && set.GetExactValue(field); })) << field;
        EXPECT_NEAR(*ValueInNewShares("SPL", set, field), 88, 2) << field; // as alerts read it
        EXPECT_NEAR(*quote.Present(field), 88, 2) << field;
    }
}

INSTANTIATE_TEST_SUITE_P(Moments, SplitMornings, Values(Moment{"Midnight", 2124}, Moment{"EarlyTrades", 2132}, Moment{"Open", 2134}),
                         [](const auto& test) { return std::string(test.param.name); });
