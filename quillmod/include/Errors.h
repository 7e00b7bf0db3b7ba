// The codes that listeners get with an error.
#pragma once

enum QuillmodError {
    kErrorNoAnswer = -500,
    kErrorFeedLost = -501,
    kErrorWrongAccount = -100, // of a data server that is asked directly
    kErrorServed = -11,        // a request's answer that counts as served
    kErrorAskLater = -17,
    kErrorNoData = 0x1000,
    kErrorUnknownSymbol = 0x1001,
    kErrorNotEntitled = 0x1002,
    kErrorNotConverted = 0x10000 // an option name without a symbol of the feed
};

// The service has no quote of the symbol. After any other error one may still come.
constexpr bool EndsQuote(int code) { return (code >= kErrorNoData && code <= kErrorNotEntitled) || code == kErrorNotConverted; }
