// A fixed number of columns with their fields and widths, and where they lie while the strip is scrolled. A plain value; a class with
// rules of its own derives from it and refuses changes.
#pragma once
#include <cstdint>
#include <vector>

struct GridColumn {
    static constexpr int16_t kEmpty = -1;
    int16_t field = kEmpty; // what it means is up to the window
    int width = 0;          // 0: the standard width
    int side = 0;           // neighbours of one side share a title in the header's group line
    bool operator==(const GridColumn&) const = default;
};

class ColumnStrip {
public:
    static constexpr int kSlots = 50, kNarrowest = 12, kWidest = 4000;
    explicit ColumnStrip(int count = kSlots);
    virtual ~ColumnStrip() = default;
    ColumnStrip(const ColumnStrip&) = default;
    ColumnStrip& operator=(const ColumnStrip&) = default;

    int Count() const { return int(m_columns.size()); }
    bool Has(int column) const { return column >= 0 && column < Count(); }
    const GridColumn& operator[](int column) const { return m_columns[size_t(column)]; }
    const std::vector<GridColumn>& All() const { return m_columns; }
    int16_t FieldAt(int column) const { return Has(column) ? (*this)[column].field : GridColumn::kEmpty; }
    int Find(int16_t field) const;              // the first column with it, or -1
    int LastUsed() const { return m_lastUsed; } // -1 when all are empty
    std::vector<int16_t> Fields() const;        // up to the last used column

    // Fills the strip; the rest becomes empty. Columns may come from a file: too many are dropped and widths are bounded.
    void Assign(std::vector<GridColumn> columns);
    int StandardWidth() const { return m_standardWidth; }
    void SetStandardWidth(int width); // columns that had the old one follow

    // Edges count from the left edge of the first visible column.
    int First() const { return m_first; }
    void SetFirst(int column);                    // a used one, so that no window is left blank
    int FirstToShow(int column, int width) const; // the least that brings it into sight as a whole
    int Left(int column) const { return m_edges[size_t(column)] - m_edges[size_t(m_first)]; } // of Count(): the strip's end
    int Right(int column) const { return Left(column + 1); }
    int UsedWidth() const { return m_edges[size_t(m_lastUsed < 0 ? 1 : m_lastUsed + 1)]; }
    int ColumnAt(int x) const; // the nearest one outside the strip
    int EdgeAt(int x) const;   // the visible column whose right edge can be grabbed there, or -1
    // Where a column that is dragged to x belongs. It passes a wider one only when it would lie under the pointer afterwards.
    int DragTarget(int column, int x) const;

    // False when nothing has changed.
    bool SetField(int column, int16_t field);
    bool Insert(int column); // an empty one; the last slot is lost
    bool CanDelete(int column) const { return Has(column) && Has(column + 1) && Allows(Change::Delete, column, column); }
    bool Delete(int column);
    bool Clear(int column);
    bool Swap(int column, int other);
    bool Resize(int column, int width);

protected:
    enum class Change { SetField, Insert, Delete, Clear, Swap };
    virtual bool Allows(Change, int /*column*/, int /*swappedWith*/) const { return true; }
    virtual void OnChanged() {} // may mend the sides
    void SetSide(int column, int side) { m_columns[size_t(column)].side = side; }

private:
    void Measure();
    bool Changed();

    std::vector<GridColumn> m_columns;
    std::vector<int> m_edges; // from the left edge of column 0; one more than there are columns
    int m_standardWidth = 0, m_first = 0, m_lastUsed = -1;
};
