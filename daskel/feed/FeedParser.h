// A data server's record stream, whichever way it comes, with its counters and log lines. Each input owns one.
#pragma once
#include "formats/records/RecordStream.h"

#include <functional>

class CRecDiag;

struct FeedCounters {
    uint64_t bytes = 0, records = 0, recordsLost = 0, outOfSync = 0;
    uint64_t packs = 0, packsLost = 0, packedBytes = 0, unpackedBytes = 0;
};

class FeedParser : private RecordStream::Listener {
public:
    using HeaderHandler = std::function<void(const ConnectionHeader&)>;
    explicit FeedParser(CRecDiag& totals, HeaderHandler onHeader = {}) : m_totals(totals), m_onHeader(std::move(onHeader)) {}

    void AddData(std::span<const uint8_t> bytes);
    void AddPacket(std::span<const uint8_t> packet); // what it leaves unfinished is dropped
    void DropUnfinished() { m_stream.AppendPacket({}); }
    std::span<const uint8_t> TakeRecordBlock();    // good until the next call; empty when more bytes are needed
    uint32_t RecordTime() const { return m_time; } // of the latest head

    const FeedCounters& Counters() const { return m_counters; }
    void ResetStatistics() { m_counters = {}; }

private:
    void OnRecordHead(const RecordHead& head) override;
    void OnPack(const PackHead& pack) override;
    void OnHeader(const ConnectionHeader& header) override;
    void OnDropped() override;

    void CountRead(size_t bytes);

    RecordStream m_stream{this};
    CRecDiag& m_totals; // of all inputs
    HeaderHandler m_onHeader;
    FeedCounters m_counters;
    uint32_t m_sequence = 0, m_time = 0;
    uint16_t m_packSequence = 0;
};
