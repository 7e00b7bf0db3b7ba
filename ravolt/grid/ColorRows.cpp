#include "ravolt/grid/ColorRows.h"

#include "platform/core/include/Services.h"

using namespace dlg;
using C = GridColors;

DlgRows operator+(DlgRows a, const DlgRows& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

DlgRows CellColorRows(CellColorChoice offered) {
    DlgRows rows{Group("Cells"), Colour(1107, "Text:", &C::text), Colour(1100, "Back:", &C::back)};
    if (offered.empty) rows.push_back(Colour(1099, "Empty:", &C::empty));
    if (offered.grid) rows.push_back(Colour(1109, "Grid:", &C::grid));
    if (offered.bands) {
        rows.push_back(Colour(1114, "Alternate Back:", &C::alternate));
        rows.push_back(Number(1262, "Every N Rows:", &C::alternateEvery, 0, C::kMostBandLines).Spin(1041));
    }
    return rows;
}

DlgRows HighlightColorRows() {
    return {Group("Highlights"), Colour(1111, "Change:", &C::change), Colour(1157, "High:", &C::high), Colour(2359, "Low:", &C::low),
            Radio(&C::highlightMode, {{1698, "Highlight Background"}, {1699, "Highlight Text"}})};
}

DlgRows SelectedRowColorRows() {
    constexpr UINT kSwitch = 1280;
    return {Group("Selected Row"), Check(kSwitch, "Color Selected Row", &C::colorSelected),
            Colour(1116, "Text:", &C::selectedText).Auto().If(kSwitch), Colour(1117, "Back:", &C::selectedBack).Auto().If(kSwitch),
            Colour(1118, "Empty:", &C::selectedEmpty).Auto().If(kSwitch)};
}

DlgRows LabelColorRows() { return {Group("Labels"), Colour(1117, "Text:", &C::labelText), Colour(1118, "Back:", &C::labelBack)}; }

DlgRows OkCancelRows() { return {Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel")}; }
