// The whole road of a quote in this test's suite folder: tables, the market and the data-manager program. Hosts take kQuoteServer.
#pragma once
#include "tests/support/DaskelProcess.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/SampleSuite.h"

class SampleRoad {
    struct Suite {
        Suite() { InstallSampleSuite(); }
    } m_suite; // before the programs

public:
    static constexpr int64_t kWednesdayAtEleven = 1331136090; // 7 March 2012 in New York, within a five-minute bar
    static constexpr const char* kQuoteServer = DaskelProcess::kServer;

    explicit SampleRoad(int64_t time = kWednesdayAtEleven, int speed = 1) : market(time, speed) {}

    MarketProcess market;
    DaskelProcess daskel;
};
