// What the commands of a montage do, except those for files.
#include "ravolt/options/OptionCommands.h"

#include "ECommon/GUtil.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/FrameWnd.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/OptionsPage.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/messages.h"
#include "ravolt/options/OptionDialogs.h"
#include "ravolt/options/OptionView.h"
#include "ravolt/quotes/PositionDialog.h"

#include <algorithm>

void EOptionView::BindSwitch(UINT id, std::function<bool()> isOn, std::function<void()> toggle) {
    BindUpdate(id, id, [isOn](CCmdUI& ui) { ui.SetCheck(isOn()); });
    Bind(id, [this, toggle] {
        toggle();
        Repaint();
        Frame().MarkWorkspaceDirty();
    });
}

void EOptionView::BindCommands() {
    const auto bindFlag = [this](
                              UINT id, bool& on, std::function<void()> then = [] {}) {
        BindSwitch(
            id, [&on] { return on; },
            [&on, then] {
                on = !on;
                then();
            });
    };
    // clang-format off
    bindFlag(ID_SORT_LOCKED, m_columns.sortLocked);
    bindFlag(ID_LEADING_ZEROS, m_switches.leadingZeros);
    bindFlag(ID_SHOW_UNDERLYING, m_switches.paneShown, [this] { PlacePane(); });
    bindFlag(ID_INACTIVE_OPTIONS, m_switches.showsInactive, [this] { Resort(); });
    BindSwitch(ID_ABBREVIATIONS, [this] { return m_pane->m_bAbbreviations; }, [this] { m_pane->OnCommand(CSingleQuotePane::kAbbreviations); });
    BindSwitch(ID_AS_QUOTE_SHEET, [this] { return !m_settings.IsSideBySide(); }, [this] {
        MontageSettings settings = m_settings;
        settings.style = settings.IsSideBySide() ? MontageSettings::kSingle : MontageSettings::kDouble;
        ChangeSettings(settings);
    });

    for (const UINT id : {UINT(ID_INSERT_COLUMN), UINT(ID_OPTION_HEADER_INSERT)}) Bind(id, [this] { ColumnsEdited(m_columns.Insert(m_clickedColumn)); });
    BindColumnLoss(m_clickedColumn, "Delete", &ColumnStrip::Delete, ID_DELETE_COLUMN, ID_OPTION_HEADER_DELETE);
    BindColumnLoss(m_clickedColumn, "Clear", &ColumnStrip::Clear, ID_CLEAR_COLUMN, ID_OPTION_HEADER_CLEAR);
    Bind(ID_OPTION_HEADER_PROPERTIES, [this] { ShowColumnProperties(); });
    Bind(ID_SORT_OPTIONS, [this] { OnSortOrder(); });
    Bind(ID_COLORS, [this] { OnColors(); });
    Bind(ID_EDIT_TITLE, [this] { OnTitle(); });
    Bind(ID_CHAIN_PREFERENCES, [] { Frame().PostToFrame(WM_SHOW_OPTIONS_SHEET, kOptionMontagePage); });

    // The cursor's option has no options of its own; these take the underlying from the expression bar.
    const auto isReady = [] { return Frame().IsReady(); };
    Bind(ID_SYMBOL_OPTION_CHAIN, [] { Frame().PostToFrame(WM_COMMAND, ID_NEW_OPTION_CHAIN); }, isReady);
    Bind(ID_SYMBOL_OPTION_MONTAGE, [] { Frame().PostToFrame(WM_COMMAND, ID_NEW_OPTION_MONTAGE); }, isReady);

    for (const UINT id : {ID_RECALCULATE, ID_RECALCULATE_NOW}) Bind(id, [this] { m_ticksToAnalytics = 0; });
    Bind(ID_DUMP_OPTION_ERRORS, [] { GUtil::DumpCsaToNotepadFile({"// Option.txt\n"}, "Option"); }); // nothing is entered in that log
    Bind(ID_DUMP_OPTION_ROWS, [this] { DumpRows(); });
    Bind(ID_DUMP_VOLATILITY, [this] { GUtil::DumpCsaToNotepadFile(m_chain.Volatility().Dump(), "VolatilityCalculation"); });
    Bind(ID_DUMP_OPTION_CALCS, [this] { GUtil::DumpCsaToNotepadFile(m_chain.Volatility().Dump(), "Details of Option Calcs"); });
    // clang-format on

    OnCommandRange(ID_OPTION_FIELD_FIRST, ID_OPTION_FIELD_LAST, &EOptionView::OnChooseField);
    BindCommand(CSingleQuotePane::kFirstCommand, CSingleQuotePane::kLastCommand, CN_COMMAND, [this](UINT id) {
        m_pane->OnCommand(id);
        return TRUE;
    });
    constexpr UINT kPaneZeros = CSingleQuotePane::kLeadingZeros; // the preferences ask for it
    BindUpdate(kPaneZeros, kPaneZeros, [this](CCmdUI& ui) { ui.SetCheck(m_pane->m_bLeadingZeros); });
    BindRowCommands();
    BindFileCommands();
}

// ---- Rows

void EOptionView::BindRowCommands() {
    const auto single = [this] { return !m_settings.IsSideBySide(); };
    const auto hasRow = [this] { return IsRowChosen() && CursorRow(); };
    const auto hasOption = [this] { return IsRowChosen() && CursorOption(); };
    const auto clickedField = [this] { return m_columns.FieldAt(m_clickedColumn); };
    const auto commentColumn = [this] {
        if (IsCommentField(m_columns.FieldAt(m_clickedColumn))) return m_clickedColumn;
        const std::vector<FieldId> fields = m_columns.Fields();
        return int(std::ranges::find_if(fields, IsCommentField) - fields.begin());
    };
    const auto canComment = [=, this](int column) { return single() && hasRow() && IsCommentField(m_columns.FieldAt(column)); };
    // clang-format off
    Bind(ID_INSERT_ROW, [this] { InsertRow(""); }, single);
    Bind(ID_INSERT_TOTAL, [this] { InsertRow(kTotalWord); }, [=, this] { return single() && !m_chain.Records().HasTotal(); });
    Bind(ID_INSERT_SUBTOTAL, [this] { InsertRow(kSubtotalWord); }, single);
    Bind(ID_DELETE_ROW, [this] { DeleteRow(false); }, [=, this] { return single() && IsRowChosen() && LineCount() > 0; });
    Bind(ID_CLEAR_ROW, [this] { DeleteRow(true); }, hasRow);
    Bind(ID_ROW_COLORS, [this] { EditRowColors(); }, hasRow);
    Bind(ID_EDIT_SYMBOL, [this] { EditSymbol(); }, [=, this] { return !CursorRow() || hasOption(); });
    Bind(ID_EDIT_POSITION, [this] { EditPosition(Field::None); }, [=, this] { return hasOption() && IsRowMeant() && CursorOption()->MayEditPosition(); });
    Bind(ID_EDIT_COMMENT, [=, this] { EditComment(commentColumn()); }, [=, this] { return IsRowMeant() && canComment(commentColumn()); });
    Bind(ID_EDIT_CLICKED_COMMENT, [this] { EditComment(m_clickedColumn); }, [=, this] { return canComment(m_clickedColumn); });
    Bind(ID_ROW_ADD_ALERT, [=, this] { if (!TellsSlip()) AddAlertForCell(this, *CursorOption(), clickedField()); }, [=, this] { return hasOption() && IsRowMeant() && CanAddAlertForCell(CursorOption()); });
    // clang-format on
}

// A locked montage stays with its options while he types another symbol.
bool EOptionView::IsRowMeant() const {
    std::string typed;
    const bool isLatest = IsCursorLatest() && !Frame().HasTypedSymbol();
    return isLatest || !Frame().GetToolbarExpression(typed, false, false) || IsFramed(typed);
}

// The underlying, until an option is chosen.
AlarmPreset EOptionView::SymbolAtCursor() const {
    const OptionRecord* row = IsCursorPlaced() ? CursorOption() : nullptr;
    return row ? AlarmPreset{.symbol = row->GetExpr(), .lastDay = row->StoredLastDay()} : AlarmPreset{.symbol = m_pane->GetExpr()};
}

OptionRecord* EOptionView::CursorOption() const {
    OptionRecord* row = CursorRow();
    return row && row->IsQuote() ? row : nullptr;
}

void EOptionView::StopSorting() {
    m_columns.order.bSort = false;
    m_keepsOrder = true;
    Repaint();
    Frame().MarkWorkspaceDirty();
}

void EOptionView::InsertRow(const std::string& text) {
    StopSorting();
    const int line = m_hasClickedBelow ? LineCount() : CursorLine();
    if (!m_chain.Records().Insert(RowIndexOfLine(line), MakeRow(text))) return;
    RowsChanged();
    SetCursorLine(line);            // the new row is the chosen one
    if (text.empty()) EditSymbol(); // else the next symbol would turn the montage
}

void EOptionView::DeleteRow(bool keepPlace) {
    const RowHold hold(*this);
    const OptionRecord* row = CursorRow();
    const std::string symbol = CursorOption() ? row->FullName() : "", entries = row ? row->NameEntries() : "";
    if (!AgreesToDelete(symbol, entries, keepPlace ? "Clear" : "Delete") || CursorRow() != row) return;
    const int index = IndexAt(CursorLine(), m_columns.editRecordOpRecType);
    const bool wasOption = CursorOption();
    if (keepPlace) {
        StopSorting();
        m_chain.Records().Put(index, nullptr);
    } else {
        m_chain.Records().Delete(index);
    }
    RowsChanged();
    if (!wasOption && CursorOption()) DoubtCursor(Doubt::OtherKind);
    Frame().MarkWorkspaceDirty();
}

// Another symbol may take the row away while a dialog is open.
void EOptionView::EditPosition(FieldId focus) {
    if (TellsSlip()) return;
    const RowHold hold(*this);
    SetCursorLine(CursorLine());
    OptionRecord* row = CursorOption();
    CDlgPosition dialog(*row, row->GetPosition(), focus, this);
    if (dialog.DoModal() != IDOK || CursorRow() != row) return;
    row->EnterPosition(dialog.GetPosition());
    if (m_settings.IsSideBySide()) Frame().SetNote("The position is kept. Option Montage, View As Quote Sheet has columns for it.", this);
    RowsChanged();
    Frame().MarkWorkspaceDirty();
}

void EOptionView::EditRowColors() {
    const RowHold hold(*this);
    SetCursorLine(CursorLine());
    OptionRecord* row = CursorRow();
    CDlgOptionRowColor dialog(row->m_colors, this);
    if (dialog.DoModal() != IDOK || CursorRow() != row) return;
    row->m_colors = dialog.m_colors;
    RefreshLines();
    Frame().MarkWorkspaceDirty();
}

// ---- Columns

void EOptionView::SetColumnField(int column, FieldId field) {
    if (m_columns.SetField(column, field)) m_columns.Resize(column, std::max(NeededWidth(field), m_columns[column].width));
}

void EOptionView::OnChooseField(UINT id) {
    const FieldId field = kOptionFields.FieldOf(id);
    if (field == Field::None) return;
    if (field != Field::AllOptionFields) SetColumnField(m_clickedColumn, field);
    for (int next = Field::PreviousVolatility, column = m_clickedColumn; field == Field::AllOptionFields && next <= Field::BidEdge;
         ++next) {
        if (FindQuoteField(FieldId(next)).id == Field::None || !m_columns.Insert(column)) continue;
        m_columns.Resize(column, ColumnStrip::kNarrowest); // not as wide as its neighbour
        SetColumnField(column++, FieldId(next));
    }
    ColumnsEdited(true);
}

void EOptionView::OnSortOrder() {
    const OptionOrder& order = m_columns.order;
    CDlgSortOptions dialog(order.bSort ? order.fIxSort : FieldId(Field::None), order.bSortAscending, this);
    if (dialog.DoModal() != IDOK) return;
    const FieldId field = dialog.ChosenField();
    // The side stays where it shows that field; else it is that of the field's first column.
    int side = order.recTypeSort;
    const auto showsIt = [&](const GridColumn& column) { return column.field == field && column.side == side; };
    if (field != Field::None && m_columns.Find(field) >= 0 && std::ranges::none_of(m_columns.All(), showsIt))
        side = m_columns.SideAt(m_columns.Find(field));
    SetOrder({field != Field::None, dialog.IsAscending(), field, side});
}

// ---- The look

void EOptionView::OnColors() {
    CDlgOptionColor dialog(Colors(), this);
    if (dialog.DoModal() != IDOK) return;
    SetColors(dialog.m_colors);
    Frame().MarkWorkspaceDirty();
}

void EOptionView::OnTitle() {
    CDlgOptionTitle dialog(m_title, this);
    if (dialog.DoModal() != IDOK) return;
    m_title = dialog.m_values.title;
    Frame().MarkWorkspaceDirty();
}

// ---- Diagnostics

void EOptionView::ShowColumnProperties() {
    const OptionOrder& order = m_columns.order;
    std::string text = Format("bSort %d\nbSortAscending %d\nfIxSort %d\neditRecordOpRecType %d\nrecTypeSort %d\nm_OptionDetail: %d\n"
                              "m_OptionStyle: %d\n",
                              int(order.bSort), int(order.bSortAscending), order.fIxSort, m_columns.editRecordOpRecType, order.recTypeSort,
                              m_settings.detail, m_settings.style);
    for (int column = 0; column <= m_columns.LastUsed(); ++column)
        text += Format("%d left=%d %s %s width=%d\n", column, m_columns.Left(column), OpRecTypeName(m_columns.SideAt(column)),
                       ColumnTitle(column), m_columns[column].width);
    MessageBox(text, "Option Column Properties", MB_OK);
}

void EOptionView::DumpRows() const {
    std::vector<std::string> texts{Format("Option Months: %s\n", m_settings.months.GetCode())};
    for (int index = 0; index < m_chain.Records().Count(); ++index) {
        const OptionRecord* row = m_chain.At(index);
        texts.push_back(Format("%d %s\n", index, row && row->GetSet() ? row->GetExpr() : "--none--"));
    }
    GUtil::DumpCsaToNotepadFile(texts, "Option Montage");
}
