// The exchanges' books from which a depth book is filled.
#pragma once
#include "outside/tolbrin/tolbrin.h"

#include <span>
#include <string_view>

struct DepthSource {
    enum Kind {
        kLevel2 = 1,
        kNasdaq = 2,
        kRegional = 3,
        kRegionalOptions = 4,
        kNyseOpen = 5,
        kArca = 6,
        kSingleBook = 7,
        kCbot = 8,
        kCme = 9,
        kTotalView = 10,
        kLse = 11,
        kOtc = 12,
        kEuronext = 13,
        kMilan = 14,
        kOslo = 15,
        kCopenhagen = 16,
        kHelsinki = 17,
        kStockholm = 18,
        kVirtX = 19,
        kTsx = 20,
        kTsxBook = 21,
        kOpenView = 22
    };
    static constexpr int kCount = 23; // kinds begin with 1

    Kind kind;
    const char* name;
    int depthType;      // whose books use it from the start; -1: none
    bool requested;     // there is something to ask for
    tolbrin::Book book; // what is asked for
    int flag = 0;       // and its variant
    bool tsxOnly = false;
};

std::span<const DepthSource> DepthSources(); // in the order of their kinds
DepthSource::Kind SourceOfExchange(std::string_view exchange);
bool IsTsxSymbol(std::string_view symbol);
