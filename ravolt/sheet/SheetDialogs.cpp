#include "ravolt/sheet/SheetDialogs.h"

using namespace dlg;

static const DlgRows& ColorRows() {
    using C = GridColors;
    // clang-format off
    static const DlgRows rows = CellColorRows({.grid = true, .bands = true}) + HighlightColorRows() + SelectedRowColorRows() + DlgRows{
        Group("Special Rows"),
            Colour(1842, "Subtotals:", &C::subtotalBack).Auto(), Colour(1845, "Subtotals Empty:", &C::subtotalEmpty).Auto(),
            Colour(1843, "Totals:", &C::totalBack).Auto(), Colour(1846, "Totals Empty:", &C::totalEmpty).Auto(),
            Colour(1844, "Dividers:", &C::divider).Auto()} + OkCancelRows();
    // clang-format on
    return rows;
}

CDlgQuoteColor::CDlgQuoteColor(const GridColors& colors, CWnd* parent)
    : CDialog(1549, "Quote Sheet Colors", ColorRows(), &m_colors, parent), m_colors(colors) {}

static const DlgRows& FormatRows() {
    static const DlgRows rows = ValueRangeRows("Color Highlights", "Value", &CQsColFormat::ranges) + OkCancelRows();
    return rows;
}

CDlgQsColFormat::CDlgQsColFormat(CWnd* parent)
    : CDialog(682, "Special Formatting Options for Quote Sheet Column", FormatRows(), &m_format, parent) {}

static std::vector<SortDialog::Field> SortableFields() {
    std::vector<SortDialog::Field> fields;
    for (const QuoteField* field : QuoteFields())
        if (field->IsSortable() && !IsOptionField(field->id)) fields.push_back({field->id, field->name});
    return fields;
}

CDlgSortQuotes::CDlgSortQuotes(FieldId field, bool ascending, CWnd* parent)
    : SortDialog(174, "Sort Quotes", SortableFields(), field, ascending, parent) {}
