// What every connection of a running market shares. Constant while it runs, but for the hot lists and the end.
#pragma once
#include "market/rules/Headlines.h"
#include "market/rules/HotLists.h"
#include "market/rules/Listings.h"
#include "platform/core/include/Threads.h"

enum class BlockCoding { Plain, Runs, Imploded, Packed, Mixed }; // of the records that the data server sends

struct Market {
    explicit Market(uint64_t seed) : listings(seed), news(seed) {}

    Listings listings;
    Headlines news;
    HotLists hotLists{listings};
    BlockCoding coding = BlockCoding::Mixed;
    bool broadcast = false; // updates go by UDP to a client that asks for that
    bool lasting = false;   // it runs on without connections
    int linePort = 0, dataPort = 0, webPort = 0;
    CEvent end{true}; // set: all connections close
};
