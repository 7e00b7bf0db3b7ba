// Keys and the mouse in a quote sheet.
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetCommands.h"
#include "ravolt/sheet/SheetFiles.h"

constexpr size_t kLongestSymbol = 255;
constexpr UINT kMostPasted = 1 << 20; // room for the longest list

void EQuoteView::SetCurrentRow(int line, bool link) {
    SetCursorLine(std::max(line, 0));
    if (link && CurrentQuote()) LinkSymbol(CurrentQuote()->GetExpr());
}

void EQuoteView::LinkSymbol(const std::string& symbol) {
    char text[260] = {};
    symbol.copy(text, sizeof text - 1);
    if (Globals().m_LogonSettings.UseZentrik && pArkwellClient) pArkwellClient->SetParam(Param::TranslateSymbol, text);
    Frame().ShowExpressionInToolbar(text, {.apply = true, .posted = true});
}

// ---- Keys

void EQuoteView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kF2 = VK_F1 + 1;
    if (IsEditing()) return GridView::OnKeyDown(key, repeat, flags);
    switch (key) {
    case VK_RETURN: return SetCurrentRow(CursorLine(), true);
    case VK_SPACE: return SetCurrentRow(CursorLine() + (IsKeyPressed(VK_SHIFT) ? -1 : 1), true);
    case VK_INSERT: return HoveredColumn() >= 0 ? ColumnsEdited(m_strip.Insert(HoveredColumn())) : InsertRow("");
    case VK_DELETE: return HoveredColumn() >= 0 ? ColumnsEdited(m_strip.Delete(HoveredColumn())) : DeleteRow();
    case kF2: return BeginCellEdit(0);
    default: GridView::OnKeyDown(key, repeat, flags);
    }
}

void EQuoteView::OnChar(UINT character, UINT repeat, UINT flags) {
    if (character == '#') {
        StopSorting();
        if (const QuoteRecord* row = m_rows.At(CursorLine()); row && row->Kind() != QuoteRowKind::Divider) InsertRow("");
        BeginCellEdit('#');
    } else if (CurrentQuote())
        Frame().ForwardKeyToToolbar(character);
    else if (character >= '$' && character <= 'z')
        BeginCellEdit(char(character));
    else
        GridView::OnChar(character, repeat, flags);
}

// ---- Editing in place

void EQuoteView::BeginCellEdit(char first) {
    if (IsEditing()) return;
    const QuoteRecord* row = m_rows.At(CursorLine());
    const std::string old = !row ? "" : row->IsQuote() ? row->GetExpr() : row->Label();
    const int column = m_strip.Find(Snap::Symbol);
    m_editedField = Snap::Symbol;
    BeginEdit(CursorLine(), column >= 0 ? column : m_strip.First(), first ? std::string(1, first) : old, !first, kMostPasted);
}

void EQuoteView::BeginCommentEdit(int column) {
    const QuoteRecord* row = m_rows.At(CursorLine());
    if (IsEditing() || !row || !IsCommentField(m_strip.FieldAt(column))) return;
    m_editedField = m_strip.FieldAt(column);
    BeginEdit(CursorLine(), column, row->GetComment(m_editedField), true);
}

void EQuoteView::StoreTypedSymbol(const std::string& typed) {
    const int line = CursorLine();
    const QuoteRecord* old = m_rows.At(line);
    if (typed.starts_with('#') || (old && old->Kind() == QuoteRowKind::Divider)) {
        SheetRows::Row divider = m_rows.MakeDivider(typed.starts_with('#') ? typed : '#' + typed);
        if (old && old->Kind() == QuoteRowKind::Divider) divider->m_colors = old->m_colors;
        if (m_rows.Put(line, std::move(divider))) RowsChanged();
        return;
    }
    std::string text = Upper(Trim(typed));
    if (text == Upper(m_rows.Label(line))) return; // the row keeps its position and comments
    if (text == Upper(kTotalWord))
        text = kTotalWord;
    else if (text == Upper(kSubtotalWord))
        text = kSubtotalWord;
    else
        text = Upper(Trim(Frame().TranslateSymbol(text)));
    if (AddRowFromExpression(line, text))
        SetCurrentRow(line, true);
    else if (!text.empty())
        MessageBeep();
}

// A list that was copied in another program fills the lines below too. Answers how many.
int EQuoteView::StoreTypedLines(const std::string& text) {
    std::vector<std::string> lines = SplitListLines(text).value_or(std::vector{text});
    for (std::string& line : lines) line = line.substr(0, kMostTyped);
    StoreTypedSymbol(lines.empty() ? "" : lines.front());
    if (lines.size() < 2) return 0;
    std::vector<SheetRows::Row> rows;
    for (const std::string& line : std::span(lines).subspan(1))
        rows.push_back(line.starts_with('#') ? m_rows.MakeDivider(Trim(line)) : m_rows.Make(Upper(Trim(line))));
    m_rows.Insert(CursorLine() + 1, std::move(rows));
    RowsChanged();
    SortRows();
    return int(lines.size()) - 1;
}

void EQuoteView::OnEdited(const std::string& text, UINT key) {
    int line = CursorLine();
    if (m_editedField == Snap::Symbol)
        line += StoreTypedLines(text);
    else if (QuoteRecord* row = m_rows.At(line)) {
        row->SetComment(m_editedField, text);
        Frame().MarkWorkspaceDirty();
        RefreshLine(line);
        if (m_order.field == m_editedField) SortRows();
    }
    SetCurrentRow(line + (key == VK_UP ? -1 : 1), false);
}

// ---- The mouse

void EQuoteView::OnHeaderClick(int column) {
    const FieldId field = m_strip.FieldAt(column);
    m_clickedColumn = column;
    if (m_switches.sortLocked || !FindQuoteField(field).IsSortable()) return;
    if (!m_order.sorted || m_order.field != field)
        SetOrder({.sorted = true, .ascending = true, .field = field});
    else
        SetOrder({.sorted = m_order.ascending, .ascending = false, .field = field});
}

void EQuoteView::OnLineClick(int line, int column) {
    m_clickedColumn = column;
    SetCurrentRow(line, true);
}

void EQuoteView::OnLineDoubleClick(int line, int column) {
    const QuoteRecord* row = m_rows.At(line);
    const FieldId field = m_strip.FieldAt(column);
    if (!row) return;
    SetCursorLine(line);
    m_clickedColumn = column;
    if (IsCommentField(field) && row->Kind() != QuoteRowKind::Divider) return BeginCommentEdit(column);
    // A divider such as "# PAIR IBM 1 XYZ 2" fills the windows that show the legs of a pair, or their ratio.
    if (!row->IsQuote()) return Frame().SendMessageToAllViews(WM_PAIR_REQUEST, WPARAM(m_rows.Label(line).c_str()));
    if (column == 0) return BeginCellEdit(0);
    const bool alertAtPrice = (field == Field::Basis || field == Field::Stop) && IsKeyPressed(VK_SHIFT);
    if (IsPositionField(field) && !alertAtPrice) return EditPosition(field);
    PostMessage(WM_COMMAND, ID_ROW_ADD_ALERT);
}

void EQuoteView::RunMenu(CMenu& menu, CPoint screen) {
    const SortHold hold(*this);
    const HWND self = m_hWnd;
    if (const int command = menu.TrackPopupMenu(TPM_RIGHTBUTTON | TPM_RETURNCMD, screen.x, screen.y, this))
        ::SendMessage(self, WM_COMMAND, WPARAM(command));
}

void EQuoteView::OnLineMenu(int line, int column, CPoint screen) {
    SetCursorLine(line);
    m_clickedColumn = column;
    if (CMenu menu; menu.LoadMenu(kSheetRowMenu)) RunMenu(*menu.GetSubMenu(0), screen);
}

static void AppendItems(CMenu& menu, std::initializer_list<std::pair<UINT, const char*>> items) {
    for (const auto& [id, text] : items) menu.AppendMenu(id ? MF_STRING : MF_SEPARATOR, id, text);
}

void AppendFieldsAndLayouts(CMenu& menu, const FieldMenu& commands, int fields, FieldId checked) {
    AppendItems(menu, {{0, ""}, {ID_HEADER_FIELDS, "Fields:"}});
    commands.AppendTo(menu, fields, checked);
    AppendItems(menu, {{0, ""},
                       {ID_LAYOUT_LOAD, "Load Layout..."},
                       {ID_LAYOUT_SAVE, "Save Layout..."},
                       {ID_LAYOUT_LOAD_DEFAULT, "Load Default Layout"},
                       {ID_LAYOUT_SET_DEFAULT, "Set Layout As Default"}});
}

void EQuoteView::OnHeaderMenu(int column, CPoint screen) {
    m_clickedColumn = column;
    CMenu menu;
    menu.CreatePopupMenu();
    AppendItems(menu, {{ID_HEADER_INSERT, "Insert"},
                       {ID_HEADER_DELETE, "Delete"},
                       {ID_HEADER_CLEAR, "Clear"},
                       {ID_HEADER_SORT, "Sort..."},
                       {ID_HEADER_FORMAT, "Format..."}});
    AppendFieldsAndLayouts(menu, kSheetFields, FieldMenu::kQuoteFields | FieldMenu::kPositionFields, m_strip.FieldAt(column));
    RunMenu(menu, screen);
}

bool EQuoteView::OnDropText(int line, const std::string& text) {
    if (DraggedLine() >= 0)
        m_rows.Move(DraggedLine(), line);
    else {
        // Other programs may send a paragraph.
        SheetRows::Row row = m_rows.Make(Trim(text.substr(0, std::min(text.find_first_of("\r\n"), kLongestSymbol))));
        if (!row || !(m_rows.At(line) ? m_rows.Insert(line, std::move(row)) : m_rows.Put(line, std::move(row)))) return false;
    }
    SetCursorLine(line);
    RowsChanged();
    SortRows();
    return true;
}
