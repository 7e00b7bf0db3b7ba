#include "quillmod/ticks/PastAnswer.h"

#include "platform/core/include/Bytes.h"
#include "quillmod/bars/Bar.h"

#include <algorithm>

namespace {

struct Layout {
    int kind;
    bool extended;
    size_t symbol, start, end, interval, id, status, count, records, recordSize;
    size_t last; // the short form's; the long one has flags
};
constexpr Layout kLayouts[] = {
    {6, false, 4, 36, 40, 0, 300, 304, 312, 324, CInternalTic::kShortRecord, 308},
    {76, false, 4, 36, 40, 0, 300, 304, 312, 324, CInternalTic::kLongRecord, 308},
    {7, false, 4, 36, 40, 44, 304, 308, 316, 328, CTolbrinBar::kRecordSize, 312},
    {82, true, 32, 12, 16, 20, 24, 64, 68, 348, CInternalTic::kLongRecord, 0},
    {83, true, 32, 12, 16, 20, 24, 64, 68, 348, CTolbrinBar::kRecordSize, 0},
};
constexpr int kExtendedTicks = 82;
constexpr size_t kFlagsAt = 8, kKeyAt = 76, kSymbolWidth = 32;
constexpr uint32_t kEndOfBatch = 0x10000000, kMoreData = 0x20000000, kRecordKind = 0xFF, kLongRecords = 4;

} // namespace

std::optional<PastAnswer> PastAnswer::Read(int kind, std::span<const uint8_t> message) {
    const auto layout = std::find_if(std::begin(kLayouts), std::end(kLayouts), [&](const Layout& row) { return row.kind == kind; });
    if (layout == std::end(kLayouts) || message.size() < layout->records) return {};
    const auto number = [&](size_t at) { return int32_t(Get32le(&message[at])); };
    PastAnswer answer;
    answer.m_symbol = ByteReader(message.subspan(layout->symbol)).Text(kSymbolWidth);
    answer.m_start = number(layout->start);
    answer.m_end = number(layout->end);
    answer.m_interval = layout->interval ? number(layout->interval) : 0;
    answer.m_id = number(layout->id);
    answer.m_status = number(layout->status);
    answer.m_recordSize = layout->recordSize;
    answer.m_extended = layout->extended;
    if (layout->extended) {
        const uint32_t flags = Get32le(&message[kFlagsAt]);
        answer.m_last = flags & kEndOfBatch;
        answer.m_moreData = flags & kMoreData;
        answer.m_key = Get64le(&message[kKeyAt]);
        if (kind == kExtendedTicks && (flags & kRecordKind) != kLongRecords) answer.m_recordSize = CInternalTic::kShortRecord;
    } else {
        answer.m_last = number(layout->last);
    }
    const size_t count = std::min(size_t(std::max(number(layout->count), 0)), (message.size() - layout->records) / answer.m_recordSize);
    answer.m_records = message.subspan(layout->records, count * answer.m_recordSize);
    return answer;
}

CInternalTic PastAnswer::GetTic(int index) const {
    const std::span<const uint8_t> record = GetRecord(index);
    CInternalTic tic = IsExtendedRecord() ? CInternalTic(record.first<CInternalTic::kLongRecord>())
                                          : CInternalTic(record.first<CInternalTic::kShortRecord>());
    if (m_splits) tic.ApplySplits(*m_splits);
    return tic;
}
