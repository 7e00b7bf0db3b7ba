// Which quote fields the service in use supplies.
#pragma once
#include <cstdint>

class MySnapshotFieldFilter {
public:
    bool IsQuoteFieldAvailable(uint8_t field) const;
};
