#include "ravolt/options/OptionDialogs.h"

static const DlgRows& ColorRows() {
    static const DlgRows rows =
        CellColorRows({.grid = true, .bands = true}) + HighlightColorRows() + SelectedRowColorRows() + OkCancelRows();
    return rows;
}

CDlgOptionColor::CDlgOptionColor(const GridColors& colors, CWnd* parent)
    : CDialog(1582, "Option Chain Colors", ColorRows(), &m_colors, parent), m_colors(colors) {}

static std::vector<SortDialog::Field> SortableFields() {
    std::vector<SortDialog::Field> fields;
    for (const QuoteField* field : QuoteFields())
        if (field->IsSortable() && field->id != Field::AllOptionFields) fields.push_back({field->id, field->name});
    return fields;
}

CDlgSortOptions::CDlgSortOptions(FieldId field, bool ascending, CWnd* parent)
    : SortDialog(1581, "Sort Options", SortableFields(), field, ascending, parent) {}
