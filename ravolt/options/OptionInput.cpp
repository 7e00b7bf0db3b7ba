// Keys and the mouse in a montage.
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/Tip.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/options/OptionCommands.h"
#include "ravolt/options/OptionView.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/quotes/PositionDialog.h"

constexpr size_t kLongestSymbol = 127;
constexpr char kElsewhere[] = "Option Montage, View As Quote Sheet writes comments.";

// ---- The cursor

void EOptionView::MoveCursor(int line, int side, bool broadcast) {
    if (line < 0 || line >= LineCount() || side == OpRectype_None) return;
    m_restoredTop = -1;
    if (std::exchange(m_columns.editRecordOpRecType, side) != side) SetCursorLine(-1); // takes the old frame away
    if (side != OpRecType_Shared) m_lastSide = side;
    SetCursorLine(line);
    if (broadcast) Broadcast();
}

// Behind a click on the strike between calls and puts he goes on with those of the side on which he was.
int EOptionView::IndexAt(int line, int side) const {
    const int index = m_lines.RowIndexAt(line, side == OpRecType_Shared ? m_lastSide : side);
    return index >= 0 ? index : m_lines.RowIndexAt(line, side);
}

// Behind that click the frame goes as far as the option that commands mean.
std::pair<int, int> EOptionView::CursorColumns() const {
    const int side = m_columns.editRecordOpRecType;
    const OptionRecord* meant = CursorRow();
    const auto [first, last] = m_columns.SpanOf(side);
    if (side != OpRecType_Shared || !meant) return {first, last};
    const auto [firstMeant, lastMeant] = m_columns.SpanOf(meant->Side());
    return {std::min(first, firstMeant), std::max(last, lastMeant)};
}

// Both options of the line go to the windows that follow calls and puts; other programs get the one under the cursor.
void EOptionView::Broadcast() {
    const OptionRecord* chosen = CursorOption();
    if (!chosen) return;
    Frame().PutToolAway(); // as in a quote sheet
    if (m_columns.editRecordOpRecType != OpRecType_Shared) Frame().BroadcastSymbol(chosen->GetExpr());
    TellLinkedWindows();
}

void EOptionView::TellLinkedWindows() {
    struct Option {
        SymbolLink side;
        std::string symbol;
        int32_t lastDay;
    };
    std::vector<Option> options;
    for (const int side : {OpRecType_Call, OpRecType_Put})
        if (const OptionRecord* row = RowAt(CursorLine(), side); row && row->Side() == side)
            options.push_back({side == OpRecType_Call ? kLinkCalls : kLinkPuts, row->GetExpr(), row->StoredLastDay()});
    for (const Option& option : options) {
        NoteLinkedContract(option.symbol, option.lastDay);
        TellViews(Frame().ChildViews(), [&](CQView& view) { view.FollowOption(option.symbol, option.side); });
    }
}

// ---- Keys

void EOptionView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kF2 = VK_F1 + 1;
    if (IsEditing()) return GridView::OnKeyDown(key, repeat, flags);
    const int line = CursorLine(), side = m_columns.editRecordOpRecType;
    const bool sideBySide = m_settings.IsSideBySide();
    switch (key) {
    case VK_RETURN: return MoveCursor(line, side, true);
    case VK_SPACE: return MoveCursor(line + (IsKeyPressed(VK_SHIFT) ? -1 : 1), side, true);
    case VK_INSERT: return ColumnsEdited(m_columns.Insert(HoveredColumn()));
    case VK_DELETE:
        if (!(flags & KF_REPEAT) && HoveredColumn() >= 0) DeleteColumn(HoveredColumn(), CursorOption() ? CursorOption()->GetExpr() : "");
        return;
    case VK_TAB: return FocusToolBar();
    case kF2: return EditClickedCell();
    case VK_LEFT:
        if (sideBySide && side != OpRecType_Call) return MoveCursor(line, OpRecType_Call, true);
        break;
    case VK_RIGHT:
        if (sideBySide && side != OpRecType_Put) return MoveCursor(line, OpRecType_Put, true);
        break;
    }
    GridView::OnKeyDown(key, repeat, flags);
}

void EOptionView::OnChar(UINT character, UINT, UINT) { Frame().ForwardKeyToToolbar(character); }

// ---- The toolbar

static CControlBar* ToolBar() {
    const CFrameWnd* frame = Frame().GetFrameWindow();
    return frame ? frame->GetControlBar(kOptionToolBarId) : nullptr;
}

// Posted, since the window that comes to the top is known only after this one has gone from there.
void EOptionView::TellToolBar() {
    if (CControlBar* bar = ToolBar()) bar->PostMessage(WM_FETCH_OPTION_SETTINGS);
}

void EOptionView::FocusToolBar() {
    const CControlBar* bar = ToolBar();
    if (CWnd* first = bar && bar->IsWindowVisible() ? bar->GetDlgItem(kExpirationPickerId) : nullptr) first->SetFocus();
}

// ---- Editing in place

int EOptionView::RowIndexOfLine(int line) const {
    return line < LineCount() ? m_lines.RowIndexAt(line, OpRecType_PutCall) : m_chain.Records().Count() + line - LineCount();
}

// A montage has no dividers.
SheetRows::Row EOptionView::MakeRow(const std::string& text) {
    SheetRows::Row row = m_chain.Records().Make(Trim(text.substr(0, std::min(text.find_first_of("\r\n"), kLongestSymbol))));
    if (row && row->Kind() == QuoteRowKind::Divider) row.reset();
    return row;
}

void EOptionView::EditSymbol() {
    const auto [first, last] = CursorColumns();
    int column = first;
    while (column <= last && m_columns.FieldAt(column) != Snap::Symbol) ++column;
    m_editedField = Snap::Symbol;
    BeginEdit(CursorLine(), column <= last ? column : first, CursorRow() ? CursorRow()->GetExpr() : "", true);
}

// As in a quote sheet.
void EOptionView::EditClickedCell() {
    const FieldId field = CursorRow() ? m_columns.FieldAt(m_clickedColumn) : FieldId(Snap::Symbol);
    if ((IsCommentField(field) || IsPositionField(field)) && TellsSlip()) return;
    if (IsCommentField(field) && m_settings.IsSideBySide()) return EditComment(m_clickedColumn); // which tells where
    SendMessage(WM_COMMAND, IsCommentField(field) ? ID_EDIT_CLICKED_COMMENT : IsPositionField(field) ? ID_EDIT_POSITION : ID_EDIT_SYMBOL);
}

void EOptionView::EditComment(int column) {
    if (IsEditing() || !CursorRow() || !IsCommentField(m_columns.FieldAt(column)) || TellsSlip()) return;
    m_editedField = m_columns.FieldAt(column);
    // Side by side the editor keeps nothing. It takes the words that he may be typing already, which would turn the montage.
    if (m_settings.IsSideBySide()) Frame().SetNote(kElsewhere, this);
    BeginEdit(CursorLine(), column, m_settings.IsSideBySide() ? kElsewhere : CursorRow()->GetComment(m_editedField), true);
}

bool EOptionView::StoreTypedSymbol(const std::string& symbol) {
    const OptionRecord* old = CursorRow();
    SheetRows::Row row = MakeRow(Frame().TranslateSymbol(symbol));
    const auto isOption = [](const QuoteRecord& record) { return !UnderlyingOfOption(record.GetExpr()).empty(); };
    if (old && isOption(*old) && row && row->IsQuote() && !isOption(*row)) { // it would stand far from there, or nowhere
        MessageBeep();
        Frame().SetNote(Format("%s is no option.", symbol), this);
        return false;
    }
    if (const std::string entries = old ? old->NameEntries() : ""; !entries.empty()) {
        const bool mayKeep = row && row->IsQuote() && old->IsQuote();
        const int answer = mayKeep ? AskToKeepEntries(*this, *old, *row) : AgreesToLose(entries) ? IDNO : IDCANCEL;
        if (answer == IDCANCEL || CursorRow() != old) return false;
        if (answer == IDYES) row->CopyEntries(*old);
    }
    const std::string replaced = old && old->IsQuote() && row && row->IsQuote() ? old->FullName() : "";
    const int index = old || !m_settings.IsSideBySide() ? IndexAt(CursorLine(), m_columns.editRecordOpRecType) : -1;
    if (!m_chain.Records().Put(index >= 0 ? index : m_chain.Records().Count(), std::move(row))) MessageBeep();
    if (!replaced.empty()) Frame().SetNote(Format("%s has taken the place of %s.", symbol, replaced), this);
    return true;
}

bool EOptionView::OnTyped(const std::string& text) {
    OptionRecord* row = CursorRow();
    if (m_editedField == Snap::Symbol || !row) return false;
    if (m_settings.IsSideBySide() || row->GetComment(m_editedField) == text) return true;
    row->SetComment(m_editedField, text);
    RefreshLine(CursorLine());
    Frame().MarkWorkspaceDirty();
    return true;
}

bool EOptionView::OnEdited(const std::string& text, UINT key) {
    const int line = CursorLine(), side = m_columns.editRecordOpRecType;
    const OptionRecord* row = CursorRow();
    const std::string symbol = Upper(Trim(text));
    const bool isNew = m_editedField == Snap::Symbol && symbol != (row ? Upper(row->GetExpr()) : "");
    if (isNew && !StoreTypedSymbol(symbol)) return false;
    if (m_editedField != Snap::Symbol && m_settings.IsSideBySide()) Frame().SetNote(kElsewhere, this);
    RowsChanged();
    Frame().MarkWorkspaceDirty();
    const bool stays = key == VK_RETURN && (m_editedField != Snap::Symbol || MeantRow(line + 1, side)); // as in a quote sheet
    MoveCursor(line + (key == VK_UP ? -1 : stays ? 0 : 1), side, false);
    if (isNew && m_settings.IsSideBySide()) m_typedOption = symbol;
    return true;
}

// ---- The mouse. The pane sees it first.

void EOptionView::OnLButtonDown(UINT flags, CPoint point) {
    m_clickedColumn = m_columns.ColumnAt(point.x);
    if (!m_pane->HandleLButtonDown(flags, point)) GridView::OnLButtonDown(flags, point);
}

std::string EOptionView::TitleHint(int column) const { return FieldHint(m_columns.FieldAt(column)); }

void EOptionView::OnMouseMove(UINT flags, CPoint point) {
    if (GetCapture() != this || m_pane->HasCapture()) m_pane->HandleMouseMove(flags, point);
    if (!m_pane->HasCapture()) GridView::OnMouseMove(flags, point);
    if (m_pane->ContainsPoint(point)) SetTip(*this, m_pane->HintAt(point));
}

void EOptionView::OnLButtonUp(UINT flags, CPoint point) {
    if (m_pane->HasCapture())
        m_pane->HandleLButtonUp(flags, point);
    else
        GridView::OnLButtonUp(flags, point);
}

void EOptionView::OnRButtonUp(UINT flags, CPoint point) {
    if (m_pane->ContainsPoint(point))
        m_pane->ShowContextMenu(point);
    else
        GridView::OnRButtonUp(flags, point);
}

void EOptionView::OnHeaderClick(int column) {
    const FieldId field = m_columns.FieldAt(column);
    OptionOrder order = m_columns.order;
    if (m_columns.sortLocked || !FindQuoteField(field).IsSortable()) return;
    if (!IsSortedBy(column))
        order = {.fIxSort = field, .recTypeSort = m_columns.SideAt(column)};
    else if (order.bSortAscending)
        order.bSortAscending = false;
    else
        order = {.bSort = false, .fIxSort = field, .recTypeSort = order.recTypeSort};
    SetOrder(order);
}

void EOptionView::OnLineClick(int line, int column) {
    m_hasClickedBelow = line >= LineCount();
    MoveCursor(line, m_columns.SideAt(column), true);
}

void EOptionView::OnLineDoubleClick(int line, int column) {
    const FieldId field = m_columns.FieldAt(column);
    const OptionRecord* row = MeantRow(line, m_columns.SideAt(column));
    if (!row || field == Field::None) return;
    m_clickedColumn = column;
    MoveCursor(line, m_columns.SideAt(column), row != CursorRow());
    if (IsCommentField(field))
        EditComment(column);
    else if (!IsPositionField(field))
        AddAlertByDoubleClick(*this);
    else if (row->MayEditPosition())
        EditPosition(field);
}

void EOptionView::OnLineMenu(int line, int column, CPoint screen) {
    const RowHold hold(*this);
    m_hasClickedBelow = line >= LineCount();
    MoveCursor(line, m_columns.SideAt(column), false);
    m_clickedColumn = column;
    if (CMenu menu; menu.LoadMenu(kOptionRowMenu)) menu.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
}

void EOptionView::OnHeaderMenu(int column, CPoint screen) {
    m_clickedColumn = column;
    int fields = FieldMenu::kOptionFields;
    if (m_columns.SideAt(column) != OpRecType_Shared) fields |= FieldMenu::kQuoteFields;
    if (!m_settings.IsSideBySide()) fields |= FieldMenu::kPositionFields;

    CMenu menu;
    menu.CreatePopupMenu();
    menu.AppendMenu(MF_STRING, ID_OPTION_HEADER_INSERT, "Insert");
    menu.AppendMenu(MF_STRING, ID_OPTION_HEADER_DELETE, "Delete");
    menu.AppendMenu(MF_STRING, ID_OPTION_HEADER_CLEAR, "Clear");
    menu.AppendMenu(MF_STRING, ID_OPTION_HEADER_PROPERTIES, "Properties...");
    AppendFieldsAndLayouts(menu, kOptionFields, fields, m_columns.FieldAt(column));
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
}

// ---- Dragging and dropping

std::string EOptionView::DragText(int line) const { return m_chain.Records().Label(IndexAt(line, m_columns.SideAt(m_clickedColumn))); }

int32_t EOptionView::LastDayOfDragged(int line) const {
    const OptionRecord* row = MeantRow(line, m_columns.SideAt(m_clickedColumn));
    return row ? row->StoredLastDay() : 0;
}

bool EOptionView::OnDropText(int line, const std::string& text) {
    SheetRows& rows = m_chain.Records();
    const int index = RowIndexOfLine(line);
    if (DraggedLine() == line) return true;
    if (DraggedLine() >= 0) {
        StopSorting(); // or the row would go back
        rows.Move(RowIndexOfLine(DraggedLine()), index);
    } else if (SheetRows::Row row = MakeRow(text);
               !row || !(rows.At(index) ? rows.Insert(index, std::move(row)) : rows.Put(index, std::move(row)))) {
        return false;
    }
    RowsChanged();
    MoveCursor(std::min(line, LineCount() - 1), OpRecType_PutCall, false);
    Resort();
    SetCursorLine(CursorLine());
    Frame().MarkWorkspaceDirty();
    return true;
}
