// The client library's host on an open market: Wednesday, 7 March 2012, eleven o'clock in New York, within a five-minute bar.
#pragma once
#include "tests/support/ClientHost.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/SampleSuite.h"

struct OpenMarket {
    OpenMarket() { InstallSampleSuite(); }
    static constexpr int64_t kWednesdayAtEleven = 1331136090;
    MarketProcess market{kWednesdayAtEleven};
};

class LiveHost : private OpenMarket, public ClientHost { // the market is there first and goes last
public:
    LiveHost() : ClientHost(market.DataServer()) {}
};
