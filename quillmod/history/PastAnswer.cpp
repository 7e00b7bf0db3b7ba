#include "quillmod/history/PastAnswer.h"

#include "outside/tolbrin/PastAnswers.h"
#include "platform/core/include/Bytes.h"

#include <algorithm>

using namespace tolbrin::extended_head;

static constexpr tolbrin::PastLayout kLayouts[] = {tolbrin::kShortTicksAnswer, tolbrin::kLongTicksAnswer, tolbrin::kShortBarsAnswer,
                                                   tolbrin::kTicksAnswer, tolbrin::kBarsAnswer};

std::optional<PastAnswer> PastAnswer::Read(int kind, std::span<const uint8_t> message) {
    const auto layout = std::ranges::find(kLayouts, kind, &tolbrin::PastLayout::kind);
    if (layout == std::end(kLayouts) || message.size() < layout->records) return {};
    const auto number = [&](size_t at) { return int32_t(Get32le(&message[at])); };
    PastAnswer answer;
    answer.m_symbol = ByteReader(message.subspan(layout->symbol)).Text(tolbrin::kAnswerSymbolWidth);
    answer.m_start = number(layout->start);
    answer.m_end = number(layout->end);
    answer.m_interval = layout->interval ? number(layout->interval) : 0;
    answer.m_id = number(layout->id);
    answer.m_status = number(layout->status);
    answer.m_recordSize = layout->recordSize;
    answer.m_extended = layout->extended;
    if (layout->extended) {
        const uint32_t flags = Get32le(&message[kFlags]);
        answer.m_last = flags & kEndOfBatch;
        answer.m_moreData = flags & kMoreData;
        answer.m_key = Get64le(&message[kKey]);
        if (kind == tolbrin::kTicksAnswer.kind && (flags & kRecordKind) != kLongRecords) answer.m_recordSize = CInternalTic::kShortRecord;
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
