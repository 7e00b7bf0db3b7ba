// The client library's host on an open market: Wednesday, 7 March 2012, eleven o'clock in New York, within a five-minute bar.
#pragma once
#include "tests/support/ClientHost.h"
#include "tests/support/SampleRoad.h"

class LiveHost : public SampleRoad, public ClientHost { // the road is there first and goes last
public:
    explicit LiveHost(int speed = 1, int64_t time = kWednesdayAtEleven) : SampleRoad(time, speed), ClientHost(kQuoteServer) {}
};
