#include "daskel/records/FieldRows.h"

#include <algorithm>
#include <cassert>

FieldTable::FieldTable(const std::vector<FieldRow>& rows, Fidelity fidelity, fields::Id lastPrice)
    : losesNothing(fidelity == LosesNothing), last(lastPrice) {
    assert(rows.size() <= RowSet::kMostRows);
    m_rowOfId.assign(std::ranges::max(rows, {}, &FieldRow::id).id + 1u, -1);
    for (const FieldRow& given : rows) {
        const int index = Count();
        Row& row = m_rows.emplace_back(Row{given});
        if (row.cell != Cell::Echo) m_rowOfId[row.id] = int8_t(index);
        if (IsPrice(row.cell)) row.place = prices++;
        if (IsNumber(row.cell)) row.place = numbers++;
        if (IsText(row.cell)) row.place = texts++;
        if (IsPrice(row.cell)) priceRows.Add(index);
        if (row.cell < Cell::Letter) valueRows.Add(index);
        if (row.traits & FieldRow::Rare) rareRows.Add(index);
        if (row.traits & FieldRow::Extras) extrasRows.Add(index);
        if (row.traits & FieldRow::Derived) derivedRows.Add(index);
    }
    for (int index = 0; index < Count(); ++index) {
        Row& row = m_rows[size_t(index)];
        if (!row.of) continue;
        Row& owner = m_rows[size_t(Find(row.of))];
        row.place = owner.place;
        owner.parts.Add(index);
    }
}

RowSet FieldTable::Rows(std::initializer_list<fields::Id> ids) const {
    RowSet rows;
    for (const fields::Id id : ids) {
        const int row = Find(id);
        if (row < 0) continue;
        rows.Add(row);
        rows = rows | (*this)[row].parts;
    }
    return rows;
}
