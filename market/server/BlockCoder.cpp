#include "market/server/BlockCoder.h"

#include "formats/records/RecordCodec.h"
#include "formats/records/RecordProtocol.h"
#include "formats/records/RecordStream.h"

#include <utility>

static constexpr size_t kMostPacked = 24000;

std::vector<std::vector<uint8_t>> BlockCoder::TakeUnits(int64_t time) {
    if (m_blocks.empty()) return {};
    std::vector<std::vector<uint8_t>> records, units;
    for (const auto& block : std::exchange(m_blocks, {})) records.push_back(MakeRecord(block, ++m_sequence, uint32_t(time)));

    // "Mixed" takes the codings in turn, so that a reader meets all of them.
    static constexpr BlockCoding kTurns[] = {BlockCoding::Plain, BlockCoding::Runs, BlockCoding::Imploded, BlockCoding::Packed};
    const BlockCoding coding = m_coding == BlockCoding::Mixed ? kTurns[m_batches++ % std::size(kTurns)] : m_coding;
    if (coding == BlockCoding::Plain) return records;
    if (coding != BlockCoding::Packed) {
        for (const auto& record : records) units.push_back(CodeBlock(record, coding == BlockCoding::Runs ? kRunLength : kImploded));
        return units;
    }
    for (size_t first = 0, last = 0; first < records.size(); first = last) {
        size_t size = 0;
        while (last < records.size() && (last == first || size + records[last].size() <= kMostPacked)) size += records[last++].size();
        units.push_back(PackRecords(std::span(records).subspan(first, last - first), ++m_packet));
    }
    return units;
}

std::string BlockCoder::TakeBytes(int64_t time) {
    std::string bytes;
    for (const auto& unit : TakeUnits(time)) bytes.append(unit.begin(), unit.end());
    return bytes;
}
