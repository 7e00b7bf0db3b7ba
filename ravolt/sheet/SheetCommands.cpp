// What the commands of a quote sheet do, except those for files.
#include "ravolt/sheet/SheetCommands.h"

#include "ECommon/GUtil.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/export/ExportFileDialog.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/quotes/PositionDialog.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetDialogs.h"

static constexpr struct {
    UINT command;
    bool SheetSwitches::*member;
} kSwitches[] = {{ID_LEADING_ZEROS, &SheetSwitches::leadingZeros},
                 {ID_ABBREVIATIONS, &SheetSwitches::abbreviations},
                 {ID_TITLES_RIGHT, &SheetSwitches::titlesRight},
                 {ID_SORT_LOCKED, &SheetSwitches::sortLocked},
                 {ID_EXT_CURSOR_RECEIVE, &SheetSwitches::followsCursorTime}};

void EQuoteView::BindCommands() {
    const auto hasRow = [this] { return m_rows.At(CursorLine()) != nullptr; };
    const auto hasQuote = [this] { return CurrentQuote() && CurrentQuote()->GetSet(); };
    const auto meantQuote = [this] { return m_rows.QuoteAt(MeantLine()); };
    const auto clickedField = [this] { return m_strip.FieldAt(m_clickedColumn); };
    const auto takesComment = [this](int line) { return m_rows.At(line) && !m_rows.At(line)->IsSum(); };
    const auto hasClicked = [this] { return m_clickedColumn >= 0; };
    // clang-format off
    Bind(ID_INSERT_ROW, [this] { InsertRow(""); });
    Bind(ID_INSERT_TOTAL, [this] { if (!GoToTotal()) InsertRow(kTotalWord); });
    Bind(ID_INSERT_SUBTOTAL, [this] { InsertRow(kSubtotalWord); });
    Bind(ID_INSERT_DIVIDER, [this] { InsertRow(std::string(kDividerWord) + ':'); });
    Bind(ID_DELETE_ROW, [this] { DeleteRow(); });
    Bind(ID_CLEAR_ROW, [this] { ClearRow(); });
    Bind(ID_CLEAR_SHEET, [this] { OnClearSheet(); });
    for (const UINT id : {ID_INSERT_COLUMN, ID_HEADER_INSERT}) Bind(id, [this] { InsertColumn(m_clickedColumn); }, hasClicked);
    BindColumnLoss(m_clickedColumn, "Delete", &ColumnStrip::Delete, ID_DELETE_COLUMN, ID_HEADER_DELETE);
    BindColumnLoss(m_clickedColumn, "Clear", &ColumnStrip::Clear, ID_CLEAR_COLUMN, ID_HEADER_CLEAR);
    Bind(ID_HEADER_FORMAT, [this] { OnColumnFormat(); }, [=] { return clickedField() != Field::None; });
    Bind(ID_HEADER_SORT, [=, this] { EditSortOrder(clickedField()); });
    Bind(ID_SORT_ORDER, [this] { EditSortOrder(m_order.sorted ? m_order.field : FieldId(Field::None)); });

    Bind(ID_HOT_LISTS, [this] { OnHotLists(); }, [] { return Frame().IsReady(); });
    Bind(ID_OPTION_CHAINS, [this] { OnOptionChains(); }, [] { return Frame().IsReady(); });
    Bind(ID_SECTOR_LISTS, [this] { OnSectorLists(); }, [] { return Frame().IsReady(); });

    Bind(ID_EDIT_TITLE, [this] { OnTitle(); });
    Bind(ID_EDIT_SYMBOL, [this] { MeanField(Snap::Symbol); BeginCellEdit(); }, [=, this] { return !hasRow() || CurrentQuote() || m_rows.At(CursorLine())->Kind() == QuoteRowKind::Divider; });
    Bind(ID_EDIT_POSITION, [this] { EditMeantPosition(); }, [=] { return meantQuote() && meantQuote()->MayEditPosition(); });
    Bind(ID_EDIT_COMMENT, [this] { EditMeantComment(CommentColumn()); }, [=, this] { return takesComment(MeantLine()) && CommentColumn() >= 0; });
    Bind(ID_EDIT_CLICKED_COMMENT, [this] { BeginCommentEdit(m_clickedColumn); }, [=, this] { return takesComment(CursorLine()) && IsCommentField(clickedField()); });
    Bind(ID_ROW_ADD_ALERT, [=, this] { AddAlertForMeant(); }, [=, this] { return MeantLine() < 0 || CanAddAlertForCell(meantQuote()); });
    Bind(ID_COLORS, [this] { OnColors(); });
    Bind(ID_ROW_COLORS, [this] { EditRowColors(); }, hasRow);

    Bind(ID_EXPORT_DATA, [this] {
        std::string path = m_title;
        std::ranges::replace(path, ':', '-');
        ExportOptions options;
        if (!AskExportFile(this, ExportKind::Quotes, path, options)) return;
        if (ExportData(path, options.Separator(), options.decimal) && options.openInEditor) GUtil::OpenInNotepad(path);
    });
    Bind(ID_EXPORT_IMAGE, [this] { ExportViewImage(*GetParentFrame(), GridFont(), Colors().text, Colors().back); });
    Bind(ID_EXPORT_QUOTE_FILE, [this] { OnExportQuoteFile(); });
    Bind(ID_IMPORT_QUOTE_FILE, [this] { OnImportQuoteFile(); });
    Bind(ID_EXPORT_SYMBOLS, [this] { ExportSymbols(SymbolList::Symbols); });
    Bind(ID_IMPORT_SYMBOLS, [this] { ImportSymbols(SymbolList::Symbols); });
    Bind(ID_EXPORT_SYMBOLS_AND_TOTALS, [this] { ExportSymbols(SymbolList::WithTotals); });
    Bind(ID_IMPORT_SYMBOLS_AND_TOTALS, [this] { ImportSymbols(SymbolList::WithTotals); });

    Bind(ID_INTERNAL_STATISTICS, [this] { ShowInternalList(Globals().m_sStatisticsName); });
    Bind(ID_INTERNAL_SETTINGS, [this] { ShowInternalList(Globals().m_sSettingsName); });
    Bind(ID_REFRESH_SYMBOL, [this] { CurrentQuote()->Refresh(); }, hasQuote);
    Bind(ID_REPORT_ALL, [this] { ReportSymbol(true); }, hasQuote);
    Bind(ID_REPORT_SYMBOL, [this] { ReportSymbol(false); }, hasQuote);
    Bind(ID_RELEASE_QUOTES, [this] { SetQuotesReleased(!m_rows.IsReleased()); });
    // clang-format on

    for (const auto& [command, member] : kSwitches) {
        bool& value = m_switches.*member;
        BindUpdate(command, command, [&value](CCmdUI& ui) { ui.SetCheck(value); });
        Bind(command, [this, &value] {
            value = !value;
            LookEdited();
        });
    }
    OnCommandRange(ID_DECIMALS_0, ID_DECIMALS_4, &EQuoteView::OnDecimals);
    BindUpdate(ID_DECIMALS_0, ID_DECIMALS_4, [this](CCmdUI& ui) { ui.SetCheck(m_switches.decimals == int(ui.m_nID - ID_DECIMALS_0)); });
    OnCommandRange(ID_FIELD_FIRST, ID_FIELD_LAST, &EQuoteView::OnChooseField);
}

void EQuoteView::LookEdited() {
    Repaint();
    Frame().MarkWorkspaceDirty();
}

// ---- Rows

void EQuoteView::StopSorting() {
    if (m_order.sorted) SetOrder({false, m_order.ascending, m_order.field});
}

void EQuoteView::InsertRow(const std::string& text) {
    StopSorting();
    const auto insert = [&] {
        if (m_rows.Insert(CursorLine(), m_rows.Make(text))) RowsChanged();
    };
    MoveRows(insert, true);
    SetCursorLine(CursorLine());
    SetFocus(); // behind a typed symbol the bar has it, and would take what he types for the new row
}

// A long sheet may have it far from where he looks for it.
bool EQuoteView::GoToTotal() {
    int line = 0;
    while (line < m_rows.Count() && !(m_rows.At(line) && m_rows.At(line)->Kind() == QuoteRowKind::Total)) ++line;
    if (line == m_rows.Count()) return false;
    SetCursorLine(line);
    SetFocus();
    Frame().SetNote("The sheet has its Total here already.", this);
    return true;
}

std::string EQuoteView::NameAtCursor() const {
    const QuoteRecord* row = m_rows.At(CursorLine());
    return !row ? "" : row->IsQuote() ? row->GetExpr() : row->Label();
}

bool EQuoteView::MayDelete(const char* verb) {
    const RowHold hold(*this);
    const QuoteRecord* row = m_rows.At(CursorLine());
    if (Frame().HasTypedSymbol()) DoubtCursor(Doubt::Typed);
    return AgreesToDelete(row ? row->FullName() : "", row ? row->NameEntries() : "", verb) && m_rows.At(CursorLine()) == row;
}

void EQuoteView::DeleteRow() {
    if (CursorLine() >= m_rows.Count() || !MayDelete()) return;
    const bool wasStock = CurrentQuote() != nullptr;
    m_meaning.NoteDeletion(CurrentQuote());
    const auto remove = [this] {
        m_rows.Delete(CursorLine());
        RowsChanged();
    };
    MoveRows(remove, true);
    if (wasStock) NameSymbolAbove();
    if (const QuoteRecord* next = m_rows.At(CursorLine()); next && next->IsQuote() != wasStock) DoubtCursor(Doubt::OtherKind);
}

// Where no symbol has taken the place of the one that is gone, the expression bar would go on naming that, and Ctrl+A would mean it.
void EQuoteView::NameSymbolAbove() {
    if (CurrentQuote()) return;
    for (int line = CursorLine() - 1; line >= 0; --line)
        if (const QuoteRecord* row = m_rows.QuoteAt(line))
            return Frame().ShowExpressionInToolbar(row->GetExpr(), {.lastDay = row->StoredLastDay()});
}

void EQuoteView::ClearRow() {
    if (!MayDelete("Clear")) return;
    m_meaning.NoteDeletion(CurrentQuote());
    StopSorting();
    AddRowFromExpression(CursorLine(), "");
    SetCursorLine(CursorLine()); // for the next symbol
    NameSymbolAbove();
    SetFocus(); // as behind a new row
}

void EQuoteView::OnClearSheet() {
    if (MessageBox("Are you sure you want to delete everything on the quote sheet?", "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION)
        != IDYES)
        return;
    const CWaitCursor wait;
    StopSorting();
    LoadSymbolList({}, m_title);
    SetFocus();
}

std::string EQuoteView::MeantSymbol() const {
    std::string typed;
    if (!IsRowMeant() && Frame().GetToolbarExpression(typed, false, false)) return Upper(typed);
    return CurrentQuote() ? CurrentQuote()->GetExpr() : "";
}

// A symbol that he has typed or clicked elsewhere no longer means the row that he has just written.
bool EQuoteView::FollowExpression(const std::string& expression) {
    if (!SymbolPart(expression).empty() && !IsEditing() && GetFocus() != this) m_meaning.NoteOtherSymbol();
    return GridView::FollowExpression(expression);
}

// Where a stock stands twice, the chosen row, or the one that he has just written, or else the one with a position.
int EQuoteView::LineOfSymbol(const std::string& symbol) const {
    const bool meansExpired = MeansExpired(symbol); // else next year's option of that name
    const auto isIt = [&](const QuoteRecord* row) {
        return row && row->HasExpired() == meansExpired && (IsSameSymbol(row->GetExpr(), symbol) || row->IsOption(symbol));
    };
    if (isIt(CurrentQuote())) return CursorLine();
    if (isIt(m_rows.QuoteAt(WrittenLine()))) return WrittenLine();
    int found = -1;
    for (int line = 0; line < m_rows.Count(); ++line) {
        const QuoteRecord* row = m_rows.QuoteAt(line);
        if (isIt(row) && (found < 0 || (row->GetPosition().IsHeld() && !m_rows.At(found)->GetPosition().IsHeld()))) found = line;
    }
    return found;
}

// The menu bar's commands mean the symbol that he has typed since he chose a row, or for which the frame has gone on to a free line.
bool EQuoteView::IsRowMeant() const { return IsCursorLatest() && CursorLine() != m_nextLine && !Frame().HasTypedSymbol(); }
int EQuoteView::MeantLine() const { return IsRowMeant() ? CursorLine() : LineOfSymbol(MeantSymbol()); }
int EQuoteView::WrittenLine() const { return CursorLine() == m_nextLine ? m_rows.LineOf(m_meaning.Written()) : -1; }

// Who has typed the symbol only to look it up may mean the framed row.
bool EQuoteView::MayMeanFramed() const { return CurrentQuote() && MeantLine() != CursorLine(); }

// Who enters one stock with its position and comment after the other goes on at the free line from which he comes. -1: he does not.
int EQuoteView::ChooseMeant() {
    const int meant = MeantLine(), free = meant == WrittenLine() ? m_nextLine : -1;
    if (!IsRowMeant()) SetCursorLine(meant);
    SetFocus(); // as behind a new row
    return free;
}

void EQuoteView::GoOn(int line) {
    if (line < 0) return;
    SetCursorLine(line);
    m_nextLine = line;
}

void EQuoteView::EditMeantPosition() {
    if (TellsSlip()) return;
    const bool asks = MayMeanFramed();
    const int next = ChooseMeant();
    EditPosition(Field::None, asks);
    GoOn(next);
}

// It may be none of the rows, or one that he has only begun to type.
void EQuoteView::AddAlertForMeant() {
    if (MeantLine() < 0 || Frame().HasTypedSymbol()) return void(Frame().GetFrameWindow()->SendMessage(WM_COMMAND, ID_ADD_ALERT));
    if (TellsSlip()) return;
    ChooseMeant();
    AddAlertForCell(this, *CurrentQuote(), m_strip.FieldAt(m_clickedColumn));
}

void EQuoteView::EditMeantComment(int column) {
    if (TellsSlip()) return;
    const RowHold hold(*this);
    const QuoteRecord* meant = m_rows.At(MeantLine());
    if (const std::string old = meant->GetComment(m_strip.FieldAt(column)); MayMeanFramed() && !old.empty()) {
        const std::string question = Format("%s has the comment \"%s\". Change it?", meant->GetExpr(), old);
        if (MessageBox(question, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return;
    }
    const int next = ChooseMeant();
    BeginCommentEdit(column);
    m_nextLine = next;
}

void EQuoteView::EditPosition(FieldId focus, bool asksToReplace) {
    const RowHold hold(*this);
    QuoteRecord* row = CurrentQuote();
    if (!row || !row->MayEditPosition()) return;
    CDlgPosition dialog(*row, row->GetPosition(), focus, this);
    if (asksToReplace && row->GetPosition().IsHeld())
        dialog.m_replaceQuestion = Format("%s has a position of %s. Replace it?", row->GetExpr(), row->PositionText());
    const bool isEntered = dialog.DoModal() == IDOK;
    if (CurrentQuote() != row) return;
    SetCursorLine(CursorLine()); // the dialog has named it: the next key means it, too
    if (!isEntered) return;
    row->EnterPosition(dialog.GetPosition());
    HoldOrder(kNextEntryMs);
    RowsChanged();
    if (row->GetPosition().IsHeld() && std::ranges::none_of(m_strip.Fields(), IsPositionField))
        Frame().SetNote(Format("Your position in %s is entered. To see it, right-click a title and insert the column %s.", row->GetExpr(),
                               FindQuoteField(Field::Shares).name),
                        this);
}

void EQuoteView::EditRowColors() {
    const RowHold hold(*this);
    QuoteRecord* row = m_rows.At(CursorLine());
    CDlgQuoteRowColor dialog(row->m_colors, this);
    if (dialog.DoModal() != IDOK || m_rows.At(CursorLine()) != row) return;
    row->m_colors = dialog.m_colors;
    RowsChanged();
}

void EQuoteView::ReportSymbol(bool all) {
    if (all) TellViews(Frame().ChildViews(), &CQView::RefreshView);
    if (const ServerKey key = CurrentQuote()->GetSet()->GetEaServerSymbol())
        pArkwellClient->SetParam(all ? Param::ReportAll : Param::ReportSymbol, uintptr_t(key));
}

// ---- Columns

void EQuoteView::InsertColumn(int column) {
    ColumnsEdited(m_strip.Insert(column));
    DoubtCursor(Doubt::NewColumn);
}

int EQuoteView::CommentColumn() const {
    if (const int clicked = IsCommentField(m_editedField) ? m_strip.Find(m_editedField) : -1; clicked >= 0) return clicked;
    for (int column = 0; column <= m_strip.LastUsed(); ++column)
        if (IsCommentField(m_strip.FieldAt(column))) return column;
    return -1;
}

// A text as long as the field's usually are, where the standard width is too small for that.
static const char* UsualText(FieldId field) {
    if (field == Snap::Title || IsCommentField(field)) return "International Business Machines";
    if (const std::string_view name = FindQuoteField(field).name; name == "Industry" || name == "Sector") return "Hotels & Restaurants ";
    const bool money =
        field == Field::Profit || field == Field::ProfitToday || field == Field::Value || field == Field::Cost || field == Field::Risk;
    return money ? "-00,000,000.00" : field == Field::PositionDate ? "00/00/0000" : "";
}

void EQuoteView::OnChooseField(UINT id) {
    const FieldId field = kSheetFields.FieldOf(id);
    if (field == Field::None || !m_strip.SetField(m_clickedColumn, field)) return;
    const int needed = ColumnWidthFor(ColumnTitle(m_clickedColumn), UsualText(field));
    m_strip.Resize(m_clickedColumn, std::max(needed, m_strip[m_clickedColumn].width));
    ColumnsEdited(true);
}

// Who enters "Value >= 100" and leaves the 0 behind "and <" means all above.
static void OpenUntouchedEnds(ValueRanges<double>& ranges) {
    constexpr double kBeyondAll = 1e12;
    for (ValueRange<double>& range : ranges) {
        if (range.low > 0 && range.high == 0) range.high = kBeyondAll;
        if (range.high < 0 && range.low == 0) range.low = -kBeyondAll;
    }
}

void EQuoteView::OnColumnFormat() {
    const FieldId field = m_strip.FieldAt(m_clickedColumn);
    CDlgQsColFormat dialog(this);
    if (const auto old = m_switches.formats.find(field); old != m_switches.formats.end()) dialog.SetFormat(old->second);
    if (dialog.DoModal() != IDOK) return;
    CQsColFormat format = dialog.GetFormat();
    OpenUntouchedEnds(format.ranges);
    PutEndsInOrder(format.ranges);
    if (format.IsOn())
        m_switches.formats[field] = format;
    else
        m_switches.formats.erase(field);
    LookEdited();
}

void EQuoteView::EditSortOrder(FieldId field) {
    CDlgSortQuotes dialog(field, m_order.ascending, this);
    if (dialog.DoModal() == IDOK) ChooseOrder({dialog.ChosenField() != Field::None, dialog.IsAscending(), dialog.ChosenField()});
}

// ---- The look

void EQuoteView::OnDecimals(UINT id) {
    const int chosen = int(id - ID_DECIMALS_0);
    m_switches.decimals = chosen == m_switches.decimals ? -1 : chosen;
    LookEdited();
}

void EQuoteView::OnColors() {
    CDlgQuoteColor dialog(Colors(), this);
    if (dialog.DoModal() != IDOK) return;
    SetColors(dialog.m_colors);
    LookEdited();
}

void EQuoteView::OnTitle() {
    CDlgQuoteTitle dialog(m_title, this);
    if (dialog.DoModal() != IDOK) return;
    SetSheetTitle(dialog.m_values.title);
    Frame().MarkWorkspaceDirty();
}
