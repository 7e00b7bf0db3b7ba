// Which rows of a montage stand on which line, and the order of the rows. Lines name rows by their places, so they are built anew
// whenever those change.
#pragma once
#include "ravolt/options/OptionRecord.h"
#include "ravolt/sheet/SheetRows.h"

// All rows of a montage are OptionRecords.
inline OptionRecord* OptionAt(const SheetRows& rows, int index) { return static_cast<OptionRecord*>(rows.At(index)); }

class Rows {
public:
    // Side by side a line has the call and the put of one expiration and strike, and a row that is neither has none. Otherwise each row has
    // a line, and so has each empty place.
    void RebuildLines(const SheetRows& rows, bool sideBySide, bool withInactive);

    int Count() const { return int(m_lines.size()); }
    int RowIndexAt(int line, int side) const; // -1: none. A shared column takes the call, else the put

private:
    struct Line {
        int call = -1, put = -1;
    };
    std::vector<Line> m_lines;
    bool m_sideBySide = false;
};

struct OptionOrder {
    bool bSort = true, bSortAscending = true;
    FieldId fIxSort = Field::None; // none: by expiration and strike
    int recTypeSort = OpRecType_Shared;

    bool IsBy(FieldId field, int side) const { return bSort && field != Field::None && field == fIxSort && side == recTypeSort; }
    bool IsByContract() const { return fIxSort == Field::None || fIxSort == Field::Expiration || fIxSort == Field::Strike; }
    bool IsByFigure() const { return bSort && !IsByContract(); }
    bool operator==(const OptionOrder&) const = default;
};

// Side by side both rows of a line go where the key of the order's side puts them.
void SortOptionRows(SheetRows& rows, const OptionOrder& order, bool sideBySide);
