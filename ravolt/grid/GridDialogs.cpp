#include "ravolt/grid/GridDialogs.h"

#include <algorithm>

using namespace dlg;

static const DlgRows& RowColorRows() {
    using R = RowColors;
    static const DlgRows rows = DlgRows{Group("Cells"),
                                        Colour(1107, "Text:", &R::text).Auto(),
                                        Colour(1100, "Back:", &R::back).Auto(),
                                        Colour(1099, "Empty:", &R::empty).Auto(),
                                        Group("Highlights"),
                                        Colour(1111, "Change:", &R::change).Auto(),
                                        Colour(1157, "High:", &R::high).Auto(),
                                        Colour(2359, "Low:", &R::low).Auto()}
                                + OkCancelRows();
    return rows;
}

RowColorDialog::RowColorDialog(UINT number, const std::string& caption, const RowColors& colors, CWnd* parent)
    : CDialog(number, caption, RowColorRows(), &m_colors, parent), m_colors(colors) {}

static const DlgRows& TitleRows() {
    static const DlgRows rows = DlgRows{Text(1152, "Title:", &TitleDialog::Values::title).Size(260).Limit(255).Focus()} + OkCancelRows();
    return rows;
}

TitleDialog::TitleDialog(UINT number, const std::string& caption, const std::string& title, CWnd* parent)
    : CDialog(number, caption, TitleRows(), &m_values, parent), m_values{title} {}

SortDialog::SortDialog(UINT number, const std::string& caption, std::vector<Field> fields, int16_t field, bool ascending, CWnd* parent)
    : CDialog(number, caption, {}, nullptr, parent), m_fields(std::move(fields)) {
    m_fields.insert(m_fields.begin(), {kNoField, "(None)"});
    std::vector<std::string> names;
    for (const Field& offered : m_fields) names.push_back(offered.name);
    if (const auto found = std::ranges::find(m_fields, field, &Field::id); found != m_fields.end())
        m_values.choice = int32_t(found - m_fields.begin());
    m_values.direction = ascending ? 0 : 1;
    m_rows = DlgRows{Choice(1029, "Sort By:", &Values::choice, names).Size(220).Focus(),
                     Radio(&Values::direction, {{1030, "Ascending"}, {1031, "Descending"}})}
             + OkCancelRows();
    SetRows(m_rows, &m_values);
}

int16_t SortDialog::ChosenField() const { return m_values.choice > 0 ? m_fields[size_t(m_values.choice)].id : kNoField; }
