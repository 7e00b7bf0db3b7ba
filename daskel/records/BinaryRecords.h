// The binary records of fixed size, as rows: one routine reads them all, one writes them.
#pragma once
#include "daskel/records/QuoteRecord.h"
#include "formats/records/IssueLayout.h"

struct BinaryRow {
    enum Wire : uint8_t { Units, Real, Count, Whole, Word, Byte, FourCharacters, TwoCharacters, Eighths, Thousandths, DateParts };
    fields::Id id;
    uint16_t at;
    Wire wire;
    uint64_t flag; // of both flag words, the second in the upper half; 0: there when it is not zero
};
constexpr uint64_t SecondWord(uint32_t flag) { return uint64_t(flag) << 32; }
constexpr BinaryRow At(fields::Id id, FixedPlace place, BinaryRow::Wire wire) {
    return {id, place.offset, wire, place.presence == FixedPlace::kAlways ? 0 : uint64_t(1) << place.presence};
}

// Rows that lie behind the end of a shorter record are passed over.
struct BinaryFormat {
    std::vector<BinaryRow> rows;
    uint16_t baseCodeAt, letterAt, statusAt;
    uint16_t subTypeAt = 0;
    uint16_t flagsAt = 0;
};
constexpr size_t kIssueLetterAt = issue_layout::kLetter.offset, kFundLetterAt = 70;

const BinaryFormat& IssueFormat(); // of stocks, options, futures and spreads

void ReadBinaryRecord(CQuoteRecord& record, std::span<const uint8_t> bytes, const BinaryFormat& format, BinaryLayout layout);

struct BinaryOutput {
    uint16_t recordType;
    BinaryLayout layout;
    uint32_t outputFlags;
    char letter;
    int offsetMinutes;
    char baseCode = 0; // 0: the record's own
    size_t size = 0;   // 0: that of the record type
};
// Writes a flat block of the one record, and answers the record's place in it; empty when the block doesn't fit.
std::span<uint8_t> WriteBinaryRecord(const CQuoteRecord& record, std::span<uint8_t> buffer, const BinaryFormat& format,
                                     const BinaryOutput& output);
void WriteBinaryValue(std::span<uint8_t> bytes, const BinaryRow& row, double value, char baseCode); // and its flag
void WriteBinaryText(std::span<uint8_t> bytes, const BinaryRow& row, std::string_view text);        // an empty one takes the flag away
void ClearBinaryValue(std::span<uint8_t> bytes, const BinaryRow& row);
