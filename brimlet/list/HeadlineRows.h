// A cursor of the news library, read by row number. Without a cursor there are no rows.
#pragma once
#include "brimlet/query/ItemName.h"
#include "outside/mardrel/mardrel.h"
#include "platform/ui/include/ListCtrl.h"

class HeadlineRows {
public:
    explicit HeadlineRows(std::shared_ptr<NewsCursor> cursor = nullptr) : m_cursor(std::move(cursor)) {}

    int Count() const { return m_cursor ? m_cursor->RowCount() : 0; }

    // Null when there is no such row. The record holds until the next call; no fields means all.
    const HeadlineRecord* Read(int row, std::span<const HeadlineField> fields = {}) const;
    int32_t Number(int row, HeadlineField field) const;
    std::string Text(int row, HeadlineField field) const;
    int32_t IdAt(int row) const; // kNoHeadline when there is no such row
    std::vector<int32_t> IdsOf(const std::vector<RowRange>& ranges) const;

    int RowOf(int32_t headline) const { return m_cursor && headline != kNoHeadline ? m_cursor->FindRow(headline) : -1; }
    std::vector<RowRange> RangesOf(const std::vector<int32_t>& headlines) const; // of those that are here

private:
    std::shared_ptr<NewsCursor> m_cursor;
    mutable HeadlineRecord m_record;
};
