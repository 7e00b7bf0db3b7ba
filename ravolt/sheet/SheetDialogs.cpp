#include "ravolt/sheet/SheetDialogs.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/TypedAhead.h"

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

namespace {

class InsertionDialog : public CDialog {
public:
    enum : UINT { kReplace = 1245, kInsert = 1246 };
    InsertionDialog(const std::string& question, bool canInsert, CWnd* parent)
        : CDialog(1763, "Quote Sheet", {}, nullptr, parent), m_own{Label(1142, question), Buttons(DlgRow::kBottom),
                                                                   Push(IDOK, Text(InsertionMode::NewSheet)), Push(IDCANCEL, "Cancel"),
                                                                   Push(kReplace, Text(InsertionMode::Replace))} {
        if (canInsert) m_own.push_back(Push(kInsert, Text(InsertionMode::Insert)));
        SetRows(m_own, nullptr);
        OnCommandRange(kReplace, kInsert, &InsertionDialog::Answer);
    }

private:
    BOOL OnInitDialog() override {
        m_typedAhead.Begin(); // behind another dialog's OK he may be typing already
        return CDialog::OnInitDialog();
    }
    BOOL PreTranslateMessage(MSG& message) override { return m_typedAhead.Takes(message) || CDialog::PreTranslateMessage(message); }
    static const char* Text(InsertionMode mode) { return kInsertionTexts[int(mode)]; }
    void Answer(UINT button) { EndDialog(int(button)); }
    TypedAhead m_typedAhead;
    DlgRows m_own;
};

} // namespace

std::optional<InsertionMode> AskInsertionMode(const std::string& question, bool canInsert, CWnd* parent) {
    switch (InsertionDialog(question, canInsert, parent).DoModal()) {
    case IDOK: return InsertionMode::NewSheet;
    case InsertionDialog::kInsert: return InsertionMode::Insert;
    case InsertionDialog::kReplace: return InsertionMode::Replace;
    default: return std::nullopt;
    }
}
