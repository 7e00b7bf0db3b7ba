// An answer of a tick feed: ticks or minute bars, in the short or the long form. Records are newest first.
#pragma once
#include "quillmod/history/TicRequest.h"

#include <optional>
#include <span>
#include <string>

class PastAnswer : public ITicResponse {
public:
    // Nothing when the message is too short for its kind, or of a kind that is no such answer.
    static std::optional<PastAnswer> Read(int kind, std::span<const uint8_t> message);

    int IsExtendedRecord() const override { return m_recordSize == CInternalTic::kLongRecord; }
    const char* GetSymbol() const override { return m_symbol.c_str(); }
    int GetStatus() const override { return m_status; }
    int32_t GetRangeStart() const override { return m_start; }
    int32_t GetRangeEnd() const override { return m_end; }
    int GetCount() const override { return int(m_records.size() / m_recordSize); }
    CInternalTic GetTic(int index) const override;
    int32_t GetTurnaround() const override { return m_id; }
    int IsExtendedAnswer() const override { return m_extended; }
    int HasMoreData() const override { return m_moreData; }

    bool IsLast() const { return m_last; } // of the parts that come by themselves
    int GetInterval() const { return m_interval; }
    uint64_t GetKey() const { return m_key; }
    std::span<const uint8_t> GetRecord(int index) const { return m_records.subspan(size_t(index) * m_recordSize, m_recordSize); }
    void SetSplits(const ISymbolSplitContainer* splits) { m_splits = splits; }

private:
    std::string m_symbol;
    int m_status = 0, m_interval = 0;
    int32_t m_start = 0, m_end = 0, m_id = 0;
    uint64_t m_key = 0;
    bool m_extended = false, m_last = false, m_moreData = false;
    size_t m_recordSize = 1;
    std::span<const uint8_t> m_records;
    const ISymbolSplitContainer* m_splits = nullptr;
};
