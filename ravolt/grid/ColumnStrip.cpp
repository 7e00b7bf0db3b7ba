#include "ravolt/grid/ColumnStrip.h"

#include <algorithm>
#include <cstdlib>

ColumnStrip::ColumnStrip(int count) : m_columns(size_t(std::max(count, 1))) { Measure(); }

void ColumnStrip::Measure() {
    m_edges.assign(1, 0);
    m_lastUsed = -1;
    for (int i = 0; i < Count(); ++i) {
        GridColumn& column = m_columns[size_t(i)];
        column.width = column.width > 0 ? std::clamp(column.width, kNarrowest, kWidest) : m_standardWidth;
        m_edges.push_back(m_edges.back() + column.width);
        if (column.field != GridColumn::kEmpty) m_lastUsed = i;
    }
}

bool ColumnStrip::Changed() {
    Measure();
    SetFirst(m_first);
    OnChanged();
    return true;
}

int ColumnStrip::Find(int16_t field) const {
    const auto found = std::ranges::find(m_columns, field, &GridColumn::field);
    return found == m_columns.end() ? -1 : int(found - m_columns.begin());
}

std::vector<int16_t> ColumnStrip::Fields() const {
    std::vector<int16_t> fields;
    for (int i = 0; i <= m_lastUsed; ++i) fields.push_back(FieldAt(i));
    return fields;
}

void ColumnStrip::Assign(std::vector<GridColumn> columns) {
    columns.resize(m_columns.size());
    m_columns = std::move(columns);
    Changed();
}

void ColumnStrip::SetStandardWidth(int width) {
    for (GridColumn& column : m_columns)
        if (column.width == m_standardWidth) column.width = 0;
    m_standardWidth = std::clamp(width, kNarrowest, kWidest);
    Measure();
}

void ColumnStrip::SetFirst(int column) { m_first = std::clamp(column, 0, std::max(m_lastUsed, 0)); }

int ColumnStrip::FirstToShow(int column, int width) const {
    int first = 0;
    while (first < column && Right(column) - Left(first) > width) ++first;
    return first;
}

int ColumnStrip::ColumnAt(int x) const {
    const auto behind = std::ranges::upper_bound(m_edges, x + m_edges[size_t(m_first)]);
    return std::clamp(int(behind - m_edges.begin()) - 1, 0, Count() - 1);
}

int ColumnStrip::EdgeAt(int x) const {
    constexpr int kReach = 3;
    const int column = ColumnAt(x);
    if (std::abs(x - Right(column)) <= kReach) return column;
    return column > m_first && x - Left(column) <= kReach ? column - 1 : -1;
}

int ColumnStrip::DragTarget(int column, int x) const {
    const int over = ColumnAt(x), width = (*this)[column].width;
    if (over > column && x < Right(over) - width) return over - 1;
    if (over < column && x >= Left(over) + width) return over + 1;
    return over;
}

bool ColumnStrip::SetField(int column, int16_t field) {
    if (!Has(column) || FieldAt(column) == field || !Allows(Change::SetField, column, column)) return false;
    m_columns[size_t(column)].field = field;
    return Changed();
}

bool ColumnStrip::Insert(int column) {
    if (!Has(column) || !Allows(Change::Insert, column, column)) return false;
    m_columns.insert(m_columns.begin() + column, {.width = column > 0 ? (*this)[column - 1].width : 0});
    m_columns.pop_back();
    return Changed();
}

bool ColumnStrip::Delete(int column) {
    if (!CanDelete(column)) return false;
    m_columns.erase(m_columns.begin() + column);
    m_columns.push_back({.width = m_columns.back().width});
    return Changed();
}

bool ColumnStrip::Clear(int column) {
    if (FieldAt(column) == GridColumn::kEmpty || !Allows(Change::Clear, column, column)) return false;
    m_columns[size_t(column)].field = GridColumn::kEmpty;
    return Changed();
}

bool ColumnStrip::Swap(int column, int other) {
    if (!Has(column) || !Has(other) || column == other || !Allows(Change::Swap, column, other)) return false;
    std::swap(m_columns[size_t(column)], m_columns[size_t(other)]);
    return Changed();
}

bool ColumnStrip::Resize(int column, int width) {
    width = std::clamp(width, kNarrowest, kWidest);
    if (!Has(column) || width == (*this)[column].width) return false;
    m_columns[size_t(column)].width = width;
    return Changed();
}
