#include "daskel/feed/FeedParser.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "platform/core/include/Text.h"

namespace {

constexpr uint16_t kFirstCountedPack = 11; // lower numbers follow a start or a wrap

} // namespace

void FeedParser::CountRead(size_t bytes) {
    m_counters.bytes += bytes;
    ++m_totals.reads;
    m_totals.bytes += int64_t(bytes);
}

void FeedParser::AddData(std::span<const uint8_t> bytes) {
    CountRead(bytes.size());
    m_stream.Append(bytes);
}

void FeedParser::AddPacket(std::span<const uint8_t> packet) {
    CountRead(packet.size());
    m_stream.AppendPacket(packet);
}

std::span<const uint8_t> FeedParser::TakeRecordBlock() {
    const auto block = m_stream.Next();
    if (!block.empty()) ++m_counters.records;
    return block;
}

void FeedParser::OnRecordHead(const RecordHead& head) {
    if (m_sequence && head.sequence > uint64_t(m_sequence) + 1) {
        const uint32_t gap = head.sequence - m_sequence;
        m_counters.recordsLost += gap - 1;
        WriteLog(Format("INTERNET: Missing sequence  %u-%u=%u", head.sequence, m_sequence, gap));
    }
    m_sequence = head.sequence;
    m_time = head.time;
}

void FeedParser::OnPack(const PackHead& pack) {
    const uint16_t expected = uint16_t(m_packSequence + 1);
    if (m_counters.packs && pack.sequence != expected) {
        WriteLog(Format("Sequence missed in mrec: %u : %u", pack.sequence, pack.records));
        if (expected >= kFirstCountedPack && pack.sequence > expected) m_counters.packsLost += uint64_t(pack.sequence - expected);
    }
    m_packSequence = pack.sequence;
    ++m_counters.packs;
    m_counters.packedBytes += pack.packedSize;
    m_counters.unpackedBytes += pack.plainSize;
}

void FeedParser::OnHeader(const ConnectionHeader& header) {
    if (m_onHeader) m_onHeader(header);
}

void FeedParser::OnDropped() {
    ++m_counters.outOfSync;
    WriteLog("INTERNET: Data out of sync, but not resetting");
}
