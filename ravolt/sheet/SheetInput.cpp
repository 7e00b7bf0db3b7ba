// Keys and the mouse in a quote sheet.
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Notice.h"
#include "ravolt/alerts/AlarmList.h"
#include "ravolt/base/AlarmPreset.h"
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetCommands.h"

#include <algorithm>

constexpr size_t kLongestSymbol = 255;
constexpr UINT kMostPasted = 1 << 20; // room for the longest list
constexpr char kNoComment[] = "A total has no comments.";

void EQuoteView::SetCurrentRow(int line, bool link) {
    SetCursorLine(std::max(line, 0));
    const QuoteRecord* row = link ? CurrentQuote() : nullptr;
    if (!row) return;
    Frame().PutToolAway(); // on the chart he looks at next he neither draws nor writes
    char text[260] = {};
    row->GetExpr().copy(text, sizeof text - 1);
    if (Globals().m_LogonSettings.UseZentrik && pArkwellClient) pArkwellClient->SetParam(Param::TranslateSymbol, text);
    Frame().ShowExpressionInToolbar(text, {.apply = true, .posted = true, .lastDay = row->StoredLastDay()});
}

// ---- Keys

// Behind the deletion of the last row he hasn't chosen the free line that comes up.
bool EQuoteView::IsFreeLineMeant() const {
    return !m_rows.At(CursorLine()) && (!HasComeUp() || m_meaning.HasTakenBack() || !m_rows.Count());
}

bool EQuoteView::IsFramedMeant() const {
    return m_rows.At(CursorLine()) ? GridView::IsFramedMeant() : IsEditing() || (GetFocus() == this && IsFreeLineMeant());
}

// Behind Show Symbol in a dialog it would take that symbol away again.
bool EQuoteView::IsMeantForDialog() const {
    const CWnd* pressed = IsCursorLatest() ? nullptr : PressedWindow();
    return pressed && pressed->GetTopLevelParent() != Frame().GetFrameWindow();
}

void EQuoteView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kF2 = VK_F1 + 1;
    if (IsEditing()) {
        GridView::OnKeyDown(key, repeat, flags);
        if (key == VK_ESCAPE) GoOn(m_nextLine);
        return;
    }
    constexpr uint64_t kLookMs = 5000, kUnseenMs = 1500; // at each row's charts; from a text's end
    m_meaning.NoteKey(key, IsKeyPressed(VK_SHIFT) || IsKeyPressed(VK_CONTROL));
    if (key == VK_SPACE || key == VK_UP || key == VK_DOWN) HoldOrder(kLookMs);
    switch (key) {
    case VK_RETURN:
    case VK_SPACE: {
        const LastTouch before = Touch();
        const bool mayBeForNotice = DoubtOfKey() == Doubt::Notice;
        const int step = key == VK_RETURN ? 0 : IsKeyPressed(VK_SHIFT) ? -1 : 1;
        if (step || !IsMeantForDialog()) SetCurrentRow(step ? LineBeside(step) : CursorLine(), true);
        if (mayBeForNotice) TakeTouchBack(before); // and the next key, too
        return;
    }
    case VK_INSERT: return HoveredColumn() >= 0 ? InsertColumn(HoveredColumn()) : InsertRow("");
    case VK_DELETE:
        if (flags & KF_REPEAT) return; // there is no way back for the next rows
        if (HoveredColumn() >= 0) return DeleteColumn(HoveredColumn(), NameAtCursor());
        DoubtCursor(m_meaning.TakeDoubtOfDelete()              ? Doubt::OtherCell
                    : HasJustClosedAlarmList()                 ? Doubt::AlertList
                    : TickCount64() < m_textClosed + kUnseenMs ? Doubt::TextClosed
                                                               : DoubtOfKey());
        return DeleteRow();
    case kF2: return EditClickedCell();
    default: {
        const bool isAtFreeLine = !m_rows.At(CursorLine());
        GridView::OnKeyDown(key, repeat, flags);
        if (key == VK_UP && isAtFreeLine && m_rows.LineOf(m_meaning.Written()) >= 0) m_meaning.NoteWayUp(m_rows.At(CursorLine()));
    }
    }
}

void EQuoteView::OnChar(UINT character, UINT repeat, UINT flags) {
    if (character == kCtrlV) return Paste();
    if (character == kCtrlX) return Frame().SetNote("A row can't be cut. Ctrl+C copies it, and Delete removes it.", this);
    // Else a symbol for the chart would take a row's place or a divider's text, or be added out of sight.
    const bool isFree = IsFreeLineMeant() || (m_rows.At(CursorLine()) && m_rows.At(CursorLine())->Label() == "#");
    if (character == '#') {
        StopSorting();
        if (!isFree) InsertRow("");
        BeginCellEdit("#");
    } else if (!isFree || (m_hasScrolled && !IsCursorInSight()))
        Frame().ForwardKeyToToolbar(character);
    else if (BeginsSymbol(character))
        BeginCellEdit(LetterOf(character));
    else
        GridView::OnChar(character, repeat, flags);
}

// ---- Editing in place

void EQuoteView::BeginCellEdit(const std::string& first) {
    if (IsEditing()) return;
    KillTimer(kLookTimer);
    const std::string old = NameAtCursor();
    const int column = m_strip.Find(Snap::Symbol);
    m_editedField = Snap::Symbol;
    BeginEdit(CursorLine(), column >= 0 ? column : m_strip.First(), first.empty() ? old : first, first.empty(), kMostPasted);
}

// In other programs a double click opens the stock. Who then looks at its charts types the next one for them, and not in its place.
void EQuoteView::EditClickedSymbol() {
    constexpr UINT kLookMs = 2500;
    BeginCellEdit();
    SetTimer(kLookTimer, kLookMs, [this] {
        KillTimer(kLookTimer);
        if (m_editedField != Snap::Symbol || IsMenuOpen()) return; // a comment's has come since
        EndUntouchedEdit();
        m_textClosed = TickCount64();
    });
}

void EQuoteView::BeginCommentEdit(int column) {
    const QuoteRecord* row = m_rows.At(CursorLine());
    if (IsEditing() || !row || row->IsSum()) return; // which shows none
    if (!IsCommentField(m_strip.FieldAt(column))) return;
    MeanField(m_strip.FieldAt(column));
    BeginEdit(CursorLine(), column, row->GetComment(m_editedField), !m_meaning.AddsToComment(row));
}

// Also one below it, where the arrows have gone since.
bool EQuoteView::IsCommentClicked() const {
    const QuoteRecord* row = m_rows.At(CursorLine());
    return row && row->IsQuote() && IsCommentField(m_editedField) && m_strip.Find(m_editedField) >= 0;
}

// This editor keeps nothing. It takes the words that he may be typing already, which would go to the charts as a symbol.
void EQuoteView::RefuseComment(FieldId field) {
    Frame().SetNote(kNoComment, this);
    MeanField(field);
    BeginEdit(CursorLine(), m_strip.Find(field), kNoComment, true);
}

void EQuoteView::MeanField(FieldId field) {
    m_editedField = m_clickedField = field;
    RepaintFrame();
}

int EQuoteView::EntryColumn() const {
    const QuoteRecord* row = m_rows.At(CursorLine());
    const bool isEntry =
        row && (IsCommentField(m_clickedField) ? row->IsQuote() : IsPositionField(m_clickedField) && row->MayEditPosition());
    return isEntry ? m_strip.Find(m_clickedField) : -1;
}

// What can't be written there leads to the symbol. Comments and positions are those of the stock that the menu's commands mean.
void EQuoteView::EditClickedCell() {
    if (TellsSlip()) return;
    const int entry = EntryColumn();
    const bool isLeft = entry < 0 && MayMeanFramed(); // the row: he has typed another symbol since
    if (m_meaning.TakeDoubtOfF2() || isLeft) {
        if (isLeft) SetCursorLine(CursorLine());
        const std::string meant = entry < 0 ? "the symbol " + NameAtCursor() : ColumnTitle(entry);
        return Frame().SetNote(Format("F2 changes %s here. Press it again for that, or click another cell first.", meant), this);
    }
    m_editedField = m_clickedField; // also behind a new symbol or a heading that he has edited on his way down the comments
    const bool isPosition = IsPositionField(m_editedField) && m_strip.Find(m_editedField) >= 0; // also of a line that can have none
    const bool meansOther = !IsCursorLatest() && MeantLine() != CursorLine();
    if ((entry >= 0 || isPosition) && meansOther && MeantLine() < 0) return ShowNotice(MeantSymbol() + " isn't in this quote sheet.");
    if (entry >= 0 && isPosition) return meansOther ? EditMeantPosition() : EditPosition(m_editedField, !IsCursorLatest());
    if (entry >= 0) return meansOther ? EditMeantComment(entry) : BeginCommentEdit(entry);
    const QuoteRecord* row = m_rows.At(CursorLine());
    if (row && row->IsSum() && IsCommentField(m_editedField)) return RefuseComment(m_editedField); // it would go itself
    BeginCellEdit();
}

// ---- The mouse

void EQuoteView::OnHeaderClick(int column) {
    m_meaning.NoteTitleClick();
    const FieldId field = m_strip.FieldAt(column);
    m_clickedColumn = column;
    if (m_switches.sortLocked || !FindQuoteField(field).IsSortable()) return;
    if (!m_order.sorted || m_order.field != field)
        ChooseOrder({.sorted = true, .ascending = true, .field = field});
    else
        ChooseOrder({.sorted = m_order.ascending, .ascending = false, .field = field});
}

void EQuoteView::OnLineClick(int line, int column) {
    m_clickedColumn = column;
    m_meaning.NoteRowClick();
    MeanField(m_strip.FieldAt(column));
    SetCurrentRow(line, true);
}

void EQuoteView::OnLineDoubleClick(int line, int column) {
    if (IsCursorPlaced()) line = CursorLine(); // a live sort may have moved the row since the first click
    const QuoteRecord* row = m_rows.At(line);
    const FieldId field = m_strip.FieldAt(column);
    if (!row) return;
    SetCursorLine(line);
    m_clickedColumn = column;
    if (IsCommentField(field) && row->IsQuote()) return BeginCommentEdit(column);
    if (IsCommentField(field) && row->IsSum()) return RefuseComment(field);
    // A divider such as "# PAIR IBM 1 XYZ 2" fills the windows that show the legs of a pair, or their ratio.
    if (!row->IsQuote()) return TellViews(Frame().ChildViews(), [request = m_rows.Label(line)](CQView& view) { view.FollowPair(request); });
    const bool isFigure = IsPositionField(field) || FindQuoteField(field).AllowsAlerts(); // a number typed there is no symbol
    if (field == Snap::Symbol || (column == 0 && !isFigure)) return EditClickedSymbol();
    const bool alertAtPrice = (field == Field::Basis || field == Field::Stop) && IsKeyPressed(VK_SHIFT);
    if (IsPositionField(field) && !alertAtPrice) return EditPosition(field);
    AddAlertByDoubleClick(*this);
}

// The column commands mean what he sees himself click, and not what he clicked before he turned to another window.
void EQuoteView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    GridView::OnActivateView(activate, active, inactive);
    if (!activate) m_clickedColumn = -1;
}

// The menu bar's command leads to the total that exists. A row's menu is about that row.
void EQuoteView::OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) {
    GridView::OnInitMenuPopup(menu, index, systemMenu);
    if (m_rows.HasTotal()) menu.EnableMenuItem(ID_INSERT_TOTAL, MF_GRAYED);
}

void EQuoteView::RunMenu(CMenu& menu, CPoint screen) {
    const RowHold hold(*this);
    const HWND self = m_hWnd;
    if (const int command = menu.TrackPopupMenu(TPM_RIGHTBUTTON | TPM_RETURNCMD, screen.x, screen.y, this))
        ::SendMessage(self, WM_COMMAND, WPARAM(command));
}

void EQuoteView::OnLineMenu(int line, int column, CPoint screen) {
    SetCursorLine(line);
    m_clickedColumn = column;
    MeanField(m_strip.FieldAt(column));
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
        const std::string symbol = Trim(text.substr(0, std::min(text.find_first_of("\r\n"), kLongestSymbol)));
        SheetRows::Row row = IsSentence(symbol) ? nullptr : m_rows.Make(symbol);
        if (!row || !(m_rows.At(line) ? m_rows.Insert(line, std::move(row)) : m_rows.Put(line, std::move(row)))) return false;
    }
    SetCursorLine(line);
    RowsChanged();
    SortRows();
    ShowAdded(m_rows.At(CursorLine()));
    return true;
}
