// Runs of records, as a record set counts them.
#pragma once
#include <cstdint>
#include <optional>

class TRecordSet;

struct RecordSpan { // both ends belong to it
    int32_t first = 0, last = 0;
    bool Contains(int32_t record) const { return record >= first && record <= last; }
    bool operator==(const RecordSpan&) const = default;
};

std::optional<RecordSpan> LoadedRecords(const TRecordSet& set); // all that have come so far, wherever the set's window lies
int32_t LeadOf(const TRecordSet& set); // by how many records a value stands before the newest bar that it is made of
