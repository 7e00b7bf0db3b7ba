// Keys and the mouse in the grid: the header, the editor, dragging and dropping.
#include "platform/core/include/Clock.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Tip.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/grid/GridView.h"

#include <algorithm>

constexpr UINT kDropScrollTimer = 2, kDropScrollMs = 250;
constexpr int kSlip = 8;          // of a hand that has just let go of a title
constexpr uint64_t kAimMs = 1000; // between a hand's last movement and its click

// ---- Keys and the editor

void GridView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    if (IsEditing() && (key == VK_RETURN || key == VK_UP || key == VK_DOWN)) return void(StoreEdit(key));
    switch (key) {
    case VK_ESCAPE:
        if (m_headerDrag) return GiveUpHeaderDrag();
        if (!IsEditing()) return CQView::OnKeyDown(key, repeat, flags);
        m_editor.SetWindowText(m_textBeforeEdit);
        EndEdit();
        ShowColumnsAgain();
        return ScrollTo(m_topBeforeEdit);
    case VK_UP: return m_habits.cursor ? SetCursorLine(std::max(LineBeside(-1), 0)) : OnVScroll(SB_LINEUP, 0, nullptr);
    case VK_DOWN: return m_habits.cursor ? SetCursorLine(LineBeside(1)) : OnVScroll(SB_LINEDOWN, 0, nullptr);
    case VK_PRIOR: return TurnPage(SB_PAGEUP);
    case VK_NEXT: return TurnPage(SB_PAGEDOWN);
    case VK_HOME: return m_habits.cursor ? SetCursorLine(0) : OnVScroll(SB_TOP, 0, nullptr);
    case VK_END: return m_habits.cursor ? SetCursorLine(std::max(LineCount() - 1, 0)) : OnVScroll(SB_BOTTOM, 0, nullptr);
    case VK_LEFT: return OnHScroll(SB_LINEUP, 0, nullptr);
    case VK_RIGHT: return OnHScroll(SB_LINEDOWN, 0, nullptr);
    default: CQView::OnKeyDown(key, repeat, flags);
    }
}

void GridView::BeginEdit(int line, int column, const std::string& text, bool selectAll, UINT mostTyped) {
    if (IsEditing() || !m_columns.Has(column)) return;
    m_editsCursorLine = true;
    m_topBeforeEdit = m_topLine;
    SetCursorLine(line);
    const int width = GetClientRect().right;
    if (column < m_columns.First() || m_columns.Left(column) >= width) {
        if (m_firstBeforeEdit < 0) m_firstBeforeEdit = m_columns.First();
        // No further than needed: the other cells say whose text it is.
        ScrollToColumn(std::max(std::min(column, m_columns.First()), m_columns.FirstToShow(column, width)));
    }
    constexpr int kFrameRoom = 6; // the control's border must not cover its text; above and below, a click is for the next row
    CRect rect = CellRect(line, column);
    rect.InflateRect(0, 1, kFrameRoom, 1);
    rect.OffsetRect(std::clamp(width - rect.right, -rect.left, 0), 0); // of a cell that is cut off, too, all that is typed can be seen
    if (!m_editor.Create(WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL, rect, this, kEditorId)) return;
    m_editor.SetFont(&m_font);
    m_editor.SetLimitText(mostTyped);
    m_editor.SetWindowText(m_textBeforeEdit = text);
    m_editor.SetFocus();
    m_editor.SetSel(selectAll ? 0 : int(text.size()), int(text.size()));
}

bool GridView::StoreEdit(UINT key) {
    const std::string text = m_editor.GetWindowText();
    EndEdit();
    ShowColumnsAgain();
    bool isStored = false;
    MoveRows([&] { isStored = OnEdited(text, key); }, true); // the last line's entry makes room for the next
    return isStored;
}

bool GridView::KeepTyped() {
    const std::string text = m_editor.GetWindowText();
    if (!OnTyped(text)) return false;
    m_textBeforeEdit = text; // Escape doesn't take back what is saved
    return true;
}

// Behind a click elsewhere they stay as they are: it may be meant for the next comment.
void GridView::ShowColumnsAgain() {
    if (const int first = std::exchange(m_firstBeforeEdit, -1); first >= 0) ScrollToColumn(first);
}

void GridView::EndEdit() {
    if (!IsEditing()) return;
    if (GetFocus() == &m_editor) SetFocus();
    if (IsEditing()) m_editor.DestroyWindow();
    m_editsCursorLine = false;
}

void GridView::EndUntouchedEdit() {
    if (!IsEditing() || m_editor.GetWindowText() != m_textBeforeEdit) return;
    int start = 0, end = 0;
    m_editor.GetSel(start, end);
    if (start || end != int(m_textBeforeEdit.size())) return;
    EndEdit();
    ShowColumnsAgain();
}

// ---- The mouse

void GridView::OnLButtonDown(UINT, CPoint point) {
    EndEdit();
    m_menuPlace.reset();
    m_hoveredColumn = m_clickedLine = -1;
    if (point.y >= LinesTop()) {
        if (const int line = MeantLine(point); line != LineAt(point.y)) {
            m_rowJustCome = RowInDoubt(point);
            return OnLineClick(m_clickedLine = line, m_columns.ColumnAt(point.x));
        }
        m_press = {point, LineAt(point.y)};
        SetCapture(); // a quick drag may be outside the window with its first move
    }
    if (!InHeader(point)) return;
    m_touch.Stay(*this);
    if (m_hasComeUp) DoubtCursor(Doubt::Sorted);
    const int edge = m_columns.EdgeAt(point.x), column = edge >= 0 ? edge : m_columns.ColumnAt(point.x);
    SetCapture();
    m_headerDrag = {
        .column = column, .startColumn = column, .startX = point.x, .startWidth = m_columns[column].width, .resizing = edge >= 0};
}

void GridView::OnMouseMove(UINT flags, CPoint point) {
    if (m_headerDrag) return DragHeader(point.x);
    if (point.y >= LinesTop() && std::exchange(m_pointer, point) != point) m_pointerMoved = TickCount64();
    if (m_menuPlace && point.IsNear(*m_menuPlace, {kSlip, kSlip})) return;
    m_menuPlace.reset();
    const int title = InHeader(point) ? m_columns.ColumnAt(point.x) : -1;
    const bool hasSlipped = title >= 0 && std::abs(point.x - m_titleRelease) <= kSlip; // onto the next title, behind its edge
    if (title != m_clickedTitle && !hasSlipped) m_clickedTitle = -1;
    m_hoveredColumn = m_clickedTitle < 0 ? title : -1;
    if (title >= 0) TrackMouseLeave();
    SetTip(*this, title >= 0 ? TitleHint(title) : point.y >= LinesTop() ? CellHint(LineAt(point.y), m_columns.ColumnAt(point.x)) : "");
    if (!(flags & MK_LBUTTON)) m_press.reset();
    if (m_press && m_press->at != point) DragLine();
}

bool GridView::IsAimedAt() const { return TickCount64() - m_pointerMoved < kAimMs; }

void GridView::MoveRows(const std::function<void()>& move, bool isOwn) {
    std::vector<const void*> before = RowsInSight();
    const HWND self = m_hWnd;
    move(); // may ask
    if (FromWindowHandle(self) && RowsInSight() != before) m_seen.Keep(std::move(before), isOwn);
}

std::vector<const void*> GridView::RowsInSight() const {
    std::vector<const void*> rows;
    for (int y = LinesTop(), bottom = GetClientRect().bottom; y < bottom; y += LineHeight()) rows.push_back(RowOnLine(LineAt(y)));
    return rows;
}

const void* GridView::RowSeenOn(int line, const std::vector<const void*>* seen) const {
    const auto place = size_t(line - m_topLine);
    return seen && place < seen->size() ? (*seen)[place] : nullptr;
}

int GridView::LineOf(const void* row, int otherwise) const {
    for (int line = 0; row && line < LineCount(); ++line)
        if (RowOnLine(line) == row) return line;
    return otherwise;
}

int GridView::MeantLine(CPoint point) const {
    const int line = LineAt(point.y);
    if (line == m_cursorLine && !RowOnLine(line)) return line; // he has just inserted it, or is about to fill it
    const auto* seen = m_seen.MeantByClick();
    if (const void* row = RowSeenOn(line, seen)) return LineOf(row, line);
    for (int above = line - 1; seen && above >= m_topLine; --above) // an empty one has moved with the row above it
        if (const void* row = RowSeenOn(above, seen)) return LineOf(row, above) + line - above;
    return line;
}

int GridView::LineBeside(int step) const {
    const int line = m_cursorLine + step;
    const auto* before = m_seen.MeantByKey();
    const void* chosen = RowOnLine(m_cursorLine);
    for (ptrdiff_t i = 0; before && chosen && i < std::ssize(*before); ++i)
        if ((*before)[size_t(i)] == chosen && i + step >= 0 && i + step < std::ssize(*before))
            return LineOf((*before)[size_t(i + step)], line);
    return line;
}

const void* GridView::RowJustCome(int line) const {
    constexpr uint64_t kDecision = 1200; // ms, up to the end of the click
    const void *before = RowSeenOn(line, m_seen.BeforeLastMove()), *now = RowOnLine(line);
    return before && before != now && m_seen.HaveJustMoved(kDecision) ? now : nullptr;
}

const void* GridView::RowInDoubt(CPoint point) const {
    const int line = LineAt(point.y), meant = MeantLine(point);
    return meant == line ? RowJustCome(line) : m_seen.HaveJustMoved() ? RowOnLine(meant) : nullptr;
}

void GridView::DragHeader(int x) {
    HeaderDrag& drag = *m_headerDrag;
    if (drag.givenUp) return;
    if (drag.resizing) return ColumnsEdited(m_columns.Resize(drag.column, drag.startWidth + x - drag.startX));
    if (!m_habits.movableColumns) return;
    const int target = std::clamp(m_columns.DragTarget(drag.column, x), m_columns.First(),
                                  m_habits.openEnded ? m_columns.Count() - 1 : std::max(m_columns.LastUsed(), drag.column));
    // Which is no click any more, wherever the column may go. Who just misses an edge doesn't mean to sort.
    drag.changed |= m_columns.ColumnAt(x) != drag.column || std::abs(x - drag.startX) > kSlip;
    MoveDraggedTo(target);
}

void GridView::MoveDraggedTo(int target) {
    HeaderDrag& drag = *m_headerDrag;
    const int before = drag.column, step = target > before ? 1 : -1;
    while (drag.column != target && m_columns.Swap(drag.column, drag.column + step)) drag.column += step;
    ColumnsEdited(drag.column != before);
}

// Over the next window, say. Only scrolling would find the column again.
bool GridView::IsDraggedOutOfSight(CPoint point) const {
    const CRect area = GridArea();
    return m_headerDrag && !m_headerDrag->resizing && point.x >= area.right && m_columns.Right(m_headerDrag->column) > area.right;
}

// The button is still down, and its release is no click.
void GridView::GiveUpHeaderDrag() {
    HeaderDrag& drag = *m_headerDrag;
    if (drag.resizing)
        DragHeader(drag.startX);
    else
        MoveDraggedTo(drag.startColumn);
    drag.changed = drag.givenUp = true;
}

void GridView::OnLButtonUp(UINT, CPoint point) {
    if (IsDraggedOutOfSight(point)) GiveUpHeaderDrag();
    if (const auto drag = std::exchange(m_headerDrag, {})) {
        ReleaseCapture();
        m_clickedTitle = InHeader(point) ? m_columns.ColumnAt(point.x) : -1;
        m_titleRelease = point.x;
        OnMouseMove(0, point); // another title may lie under the pointer now
        if (!drag->resizing && !drag->changed && InHeader(point)) OnHeaderClick(drag->column);
        return;
    }
    const auto press = std::exchange(m_press, {});
    if (GetCapture() == this) ReleaseCapture();
    m_pointerMoved = TickCount64(); // and no live sort comes between them
    if (press || m_draggedLine >= 0) EndPress(press.value_or(Press{point, LineAt(point.y)}), point);
}

void GridView::OnCaptureChanged(CWnd* next) {
    if (next == this) return;
    m_headerDrag.reset();
    m_press.reset(); // a dialog has taken the mouse
}

// In the header a quick second click counts like the first, so that two of them sort descending.
void GridView::OnLButtonDblClk(UINT flags, CPoint point) {
    if (InHeader(point)) return OnLButtonDown(flags, point);
    if (point.y < LinesTop()) return;
    m_press = {point, m_clickedLine >= 0 ? m_clickedLine : MeantLine(point), true};
    SetCapture();
}

void GridView::OnRButtonUp(UINT, CPoint point) {
    EndEdit();
    CPoint screen = point;
    ClientToScreen(screen);
    if (InHeader(point)) {
        const HWND self = m_hWnd;
        const int column = m_columns.ColumnAt(point.x), used = m_columns.LastUsed();
        const int field = m_columns[column].field;
        OnHeaderMenu(column, screen);
        if (!FromWindowHandle(self)) return;
        ScreenToClient(point = GetCursorPos());
        const int now = m_columns[column].field;
        const bool hasChanged = now != field && m_columns.LastUsed() >= used, isNew = hasChanged && now == GridColumn::kEmpty;
        m_clickedTitle = hasChanged && !isNew && InHeader(point) ? m_columns.ColumnAt(point.x) : -1;
        OnMouseMove(0, point);
        if (!isNew) return;
        m_hoveredColumn = column; // the next key means it, until the mouse goes somewhere else
        m_menuPlace = point;
    } else if (point.y >= LinesTop()) {
        m_rowJustCome = RowInDoubt(point);
        OnLineMenu(m_clickedLine = MeantLine(point), m_columns.ColumnAt(point.x), screen);
    }
}

// The menu key means the line under the cursor, whose menu opens below it.
void GridView::OnContextMenu(CWnd* window, CPoint screen) {
    if (screen != CPoint(-1, -1)) return CQView::OnContextMenu(window, screen);
    EndEdit();
    if (m_cursorLine >= 0) RevealCursor(m_cursorLine);
    const int line = std::max(m_cursorLine, m_topLine), column = std::max(CursorColumns().first, m_columns.First());
    const CRect cell = CellRect(line, column);
    ClientToScreen(screen = {cell.left, cell.bottom});
    OnLineMenu(line, column, screen);
}

void GridView::OnInitMenuPopup(CMenu& menu, UINT, BOOL) {
    Frame().PruneFeatureMenu(menu);
    UpdateMenu(menu, *this);
}

BOOL GridView::OnSetCursor(CWnd* window, UINT hit, UINT message) {
    CPoint point = GetCursorPos();
    ScreenToClient(point);
    if (window != this || hit != HTCLIENT || !InHeader(point)) return CQView::OnSetCursor(window, hit, message);
    const UINT overTitle = m_habits.movableColumns ? IDC_HAND : IDC_ARROW;
    SetCursor(LoadStandardCursor(m_columns.EdgeAt(point.x) >= 0 ? IDC_SIZEWE : overTitle));
    return TRUE;
}

// ---- Dragging and dropping

void GridView::DragLine() {
    const Press press = *m_press;
    const std::string text = DragText(press.line);
    if (text.empty()) return;
    const HWND self = m_hWnd;
    m_press.reset();
    m_draggedLine = press.line;
    if (const int32_t lastDay = LastDayOfDragged(press.line)) NoteLinkedContract(text, lastDay); // the window that takes it shows that one
    const bool taken = DoDragDrop(text, this) != DROPEFFECT_NONE;
    if (!FromWindowHandle(self)) return;
    m_draggedLine = -1;
    CPoint end = GetCursorPos();
    ScreenToClient(end);
    if (!EndPress(press, end) && !taken) OnLinePulled(m_clickedLine = press.line, m_columns.ColumnAt(press.at.x)); // the next key means it
}

// A hasty click ends a little further on in its line.
bool GridView::EndPress(const Press& press, CPoint end) {
    if (press.isSecond && end.IsNear(press.at, {kSlip, kSlip})) {
        OnLineDoubleClick(press.line, m_columns.ColumnAt(press.at.x));
        return true;
    }
    if (end.y < LinesTop() || !GetClientRect().PtInRect(end) || LineAt(end.y) != press.line) return false;
    m_rowJustCome = RowJustCome(press.line);
    OnLineClick(m_clickedLine = press.line, m_columns.ColumnAt(end.x));
    return true;
}

void GridView::SetDropLine(int line) {
    if (line == m_dropLine) return;
    MarkLine(std::exchange(m_dropLine, line), LineState::Damaged);
    if (line < 0) return void(KillTimer(kDropScrollTimer));
    MarkLine(line, LineState::Damaged);
    SetTimer(kDropScrollTimer, kDropScrollMs, [this] { ScrollUnderDrop(); });
}

// Something that rests on the first or last line brings more lines into view.
void GridView::ScrollUnderDrop() {
    const int before = m_topLine;
    if (m_dropLine <= m_topLine)
        ScrollTo(m_topLine - 1);
    else if (m_dropLine >= m_topLine + VisibleLines() - 1 && m_dropLine < LineCount())
        ScrollTo(m_topLine + 1);
    m_dropLine += m_topLine - before;
}

DROPEFFECT GridView::OnDragOver(CDataObject& data, DWORD, CPoint point) {
    SetDropLine(AcceptsDrops() && data.IsDataAvailable(CF_TEXT) ? LineAt(point.y) : -1);
    return m_dropLine < 0 ? DROPEFFECT_NONE : DROPEFFECT_COPY;
}

BOOL GridView::OnDrop(CDataObject& data, DROPEFFECT, CPoint point) {
    SetDropLine(-1);
    return AcceptsDrops() && data.IsDataAvailable(CF_TEXT) && point.y >= LinesTop() && OnDropText(LineAt(point.y), data.GetData(CF_TEXT));
}
