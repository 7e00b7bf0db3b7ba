#include "brimlet/list/HeadlineRows.h"

const HeadlineRecord* HeadlineRows::Read(int row, std::span<const HeadlineField> fields) const {
    if (row < 0 || row >= Count()) return nullptr;
    m_cursor->MoveTo(row);
    return m_cursor->ReadFields(m_record, fields) ? &m_record : nullptr;
}

int32_t HeadlineRows::Number(int row, HeadlineField field) const { return Read(row, {&field, 1}) ? m_record.Number(field) : 0; }
std::string HeadlineRows::Text(int row, HeadlineField field) const { return Read(row, {&field, 1}) ? m_record.Text(field) : ""; }

int32_t HeadlineRows::IdAt(int row) const {
    constexpr HeadlineField kId[] = {HeadlineField::Id};
    return Read(row, kId) ? m_record.Number(HeadlineField::Id) : kNoHeadline;
}

std::vector<int32_t> HeadlineRows::IdsOf(const std::vector<RowRange>& ranges) const {
    std::vector<int32_t> headlines;
    for (const RowRange& range : ranges)
        for (int row = range.first; row <= range.last; ++row)
            if (const int32_t headline = IdAt(row); headline != kNoHeadline) headlines.push_back(headline);
    return headlines;
}

// Neighbours mostly stay neighbours, so few of them have to be looked up.
std::vector<RowRange> HeadlineRows::RangesOf(const std::vector<int32_t>& headlines) const {
    std::vector<RowRange> ranges;
    for (const int32_t headline : headlines) {
        if (!ranges.empty() && IdAt(ranges.back().last + 1) == headline)
            ++ranges.back().last;
        else if (const int row = RowOf(headline); row >= 0)
            ranges.push_back({row, row});
    }
    return ranges;
}
