// Fields of a quote that no service sends: they follow from the summary and from the course of its trades. They are computed when
// somebody reads them; a change of one of their inputs marks them.
#pragma once
#include "client/operators/QuoteValues.h"
#include "client/operators/quotes/ESummary.h"
#include "client/operators/quotes/SnapshotFields.h"

#include <optional>

struct QuoteState {
    ESummary summary;
    uint32_t tickHistory = 0; // two bits a trade, the newest lowest: 1 down, 2 unchanged, 3 up
    int32_t tickMagnitude = 0;
    std::optional<int32_t> bidTick, askTick; // steps of the best quotes
    QuoteTime trade, bid, ask;               // of the last ones
    QuoteTime last;                          // of the last price, if the newest trade may be another one, outside the session
    bool countsSides = true;                 // the primary service tells what traded at bid and ask
};

struct ComputedField {
    using Value = std::optional<int64_t>;
    uint8_t id;
    uint8_t inputs[5]; // places of the summary; kNoIndex fills up
    Value (*compute)(const QuoteState&);
};
const ComputedField* FindComputedField(int16_t id);   // null for other fields
const FieldSet& ComputedFieldsOfIndex(uint8_t index); // that follow from this place of the summary
