// The client library has one session for the life of a process, so all benchmarks that need quotes share one host and its market.
#pragma once
#include "ravolt/base/SessionState.h"
#include "tests/support/LiveHost.h"

class SharedMarket {
public:
    static void Open() {
        if (s_host) return;
        s_host = std::make_unique<LiveHost>();
        Session().programReady = s_host->Connect();
    }
    static void Close() { s_host.reset(); } // while the application and its suite folder are still there

private:
    static inline std::unique_ptr<LiveHost> s_host;
};
