// The grid's geometry, scrolling and commands.
#include "ravolt/grid/GridView.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"

#include <algorithm>

constexpr int kLastOpenLine = INT16_MAX - 1; // files count lines in 16 bits

GridView::GridView(ColumnStrip& columns, const GridHabits& habits) : m_columns(columns), m_habits(habits), m_font(m_logFont) {
    if (!habits.cursor) m_cursorLine = -1;
    OnCommand(ID_FONT, &GridView::OnFont);
    BindCommand(ID_GRID, ID_GRID, CN_COMMAND, [this](UINT) {
        SetGridLines(!m_gridLines);
        Frame().MarkWorkspaceDirty();
        return TRUE;
    });
    BindUpdate(ID_GRID, ID_GRID, [this](CCmdUI& ui) { ui.SetCheck(m_gridLines); });
    BindCommand(ID_AUTO_SIZE_WIDTH, ID_AUTO_SIZE_BOTH, CN_COMMAND, [this](UINT id) {
        AutoSize(id != ID_AUTO_SIZE_HEIGHT, id != ID_AUTO_SIZE_WIDTH);
        return TRUE;
    });
    BindCommand(ID_ADD_ALERT, ID_ADD_ALERT, CN_COMMAND, [this](UINT) {
        AlarmPreset preset = IsCursorLatest() && !Frame().HasTypedSymbol() ? SymbolAtCursor() : AlarmPreset{};
        if (preset.symbol.empty()) return FALSE; // the expression bar's
        preset.field = int16_t(Prefs().m_nAlertFieldIxDefault);
        Frame().AskNewAlarm(preset);
        return TRUE;
    });
    if (habits.layout) OnCommandRange(ID_LAYOUT_SAVE, ID_LAYOUT_LOAD_DEFAULT, &GridView::OnLayoutCommand);
    BindCommand(kEditorId, kEditorId, EN_CHANGE, [this](UINT) {
        OnTyped(m_editor.GetWindowText());
        return TRUE;
    });
    BindMessage(WM_DRAW_REFRESHED, [this](WPARAM, LPARAM) {
        m_refreshPosted = false;
        DrawRefreshed();
        return 1;
    });
}

void GridView::Bind(UINT id, std::function<void()> run, std::function<bool()> enabled) {
    if (enabled) BindUpdate(id, id, [enabled](CCmdUI& ui) { ui.Enable(enabled()); });
    BindCommand(id, id, CN_COMMAND, [this, run, enabled](UINT) {
        EndEdit(); // the text would go to whichever row the command leaves under it
        if (!enabled || enabled()) run();
        return TRUE;
    });
}

BOOL GridView::PreCreateWindow(CREATESTRUCT& create) {
    create.style |= WS_VSCROLL | WS_HSCROLL;
    create.dwExStyle &= ~DWORD(WS_EX_CLIENTEDGE);
    return CQView::PreCreateWindow(create);
}

int GridView::OnCreate(CREATESTRUCT& create) {
    if (CQView::OnCreate(create) == -1) return -1;
    m_dropTarget.Register(this);
    m_wasLeft = Frame().IsReadingWorkspace(); // one that comes back minimised isn't activated before he restores it
    SetGridFont(m_logFont);
    return 0;
}

void GridView::OnSize(UINT kind, int cx, int cy) {
    CQView::OnSize(kind, cx, cy);
    FillWithLines();
    m_columns.SetFirst(std::min(m_columns.First(), LastFirst()));
    Relayout();
}

void GridView::OnSetFocus(CWnd* old) {
    CQView::OnSetFocus(old);
    RepaintFrame();
}

void GridView::OnKillFocus(CWnd* next) {
    CQView::OnKillFocus(next);
    RepaintFrame();
}

BOOL GridView::OnHelpInfo(HELPINFO&) {
    HtmlHelp(m_habits.helpContext);
    return TRUE;
}

// ---- Geometry

int GridView::LinesTop() const { return m_gridTop + TitleHeight() * (m_groupLine ? 2 : 1); }

int GridView::VisibleLines() const { return std::max(0, (GetClientRect().bottom - LinesTop()) / LineHeight()); }

int GridView::LineAt(int y) const { return y < LinesTop() ? -1 : m_topLine + (y - LinesTop()) / LineHeight(); }

CRect GridView::GridArea() const {
    CRect area = GetClientRect();
    area.top = m_gridTop;
    return area;
}

CRect GridView::CellRect(int line, int column) const {
    const int top = LinesTop() + (line - m_topLine) * LineHeight();
    return {m_columns.Left(column), top, m_columns.Right(column), top + LineHeight()};
}

void GridView::Relayout() {
    UpdateBars();
    Repaint();
}

void GridView::SetGroupLine(bool shown) {
    m_groupLine = shown;
    Relayout();
}

void GridView::SetGridTop(int y) {
    m_gridTop = y;
    Relayout();
}

void GridView::AutoSize(bool width, bool height) {
    auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame());
    if (!frame) return;
    const CSize content{m_columns.UsedWidth(), LinesTop() + std::max(LineCount(), 1) * LineHeight()};
    CSize size = frame->GetClientRect().Size();
    if (width) size.cx = content.cx + (!height && size.cy < content.cy ? GetSystemMetrics(SM_CXVSCROLL) : 0);
    if (height) size.cy = content.cy + (!width && size.cx < content.cx ? GetSystemMetrics(SM_CYHSCROLL) : 0);
    if (!frame->SizeToClient(size.cx, size.cy)) return;

    HideBars();
    m_topLine = 0;
    ScrollToColumn(0);
    RevealCursor(m_cursorLine); // the next key means the same row
}

// ---- Scrolling and the cursor

void GridView::UpdateVerticalBar() {
    const int visible = VisibleLines();
    SetScrollInfo(SB_VERT,
                  {.nMax = std::max({LineCount(), m_cursorLine, m_topLine + visible}), .nPage = UINT(visible + 1), .nPos = m_topLine});
}

// Each bar may be needed only because the other takes room, so both go before either is asked for again.
void GridView::HideBars() {
    m_updatingBars = true;
    for (const int bar : {SB_VERT, SB_HORZ}) SetScrollRange(bar, 0, 0);
    m_updatingBars = false;
}

void GridView::UpdateBars() {
    if (!m_hWnd || m_updatingBars) return;
    const bool cursorInSight = IsCursorInSight();
    // A bar that comes or goes changes the room for the other one; two rounds settle both.
    m_updatingBars = true;
    for (int round = 0; round < 2; ++round) {
        UpdateVerticalBar();
        const int first = m_columns.First(), width = GetClientRect().right;
        const int page = std::max(1, (width >= m_columns.Left(m_columns.Count()) ? m_columns.Count() : m_columns.ColumnAt(width)) - first);
        SetScrollInfo(SB_HORZ, {.nMax = std::max(first, LastFirst()) + page - 1, .nPage = UINT(page), .nPos = first});
    }
    m_updatingBars = false;
    if (cursorInSight && m_cursorLine < LineCount()) RevealCursor(m_cursorLine); // a new bar may cover its row
}

void GridView::ScrollTo(int topLine) {
    const int visible = std::max(VisibleLines(), 1);
    topLine = std::clamp(topLine, 0, std::max(0, (m_habits.openEnded ? kLastOpenLine : LineCount()) - visible));
    if (topLine == m_topLine) return;
    EndEdit();
    m_seen.Forget();
    m_topLine = topLine;
    Relayout();
}

// All rows in sight, or the last ones with a free line below them for the next.
int GridView::LastTop() const { return LastPage() ? LastPage() + 1 : 0; }

// So it is with the columns.
int GridView::LastFirst() const {
    const int width = GetClientRect().right, last = m_columns.LastUsed();
    if (m_columns.UsedWidth() <= width) return 0;
    return std::min(m_columns.FirstToShow(m_habits.openEnded ? std::min(last + 1, m_columns.Count() - 1) : last, width), last);
}

// The least that brings the cursor into sight. Until they are typed in, the part above the window's edge will do of a line that was clicked
// there, since the next click is aimed at what stands below the mouse now, and of an empty one.
int GridView::TopForCursor() const {
    const int top = m_cursorLine - std::max(VisibleLines(), 1) + 1;
    if (m_editsCursorLine) return top;
    if (m_cursorLine == m_clickedLine && m_topLine == top - 1) return m_topLine;
    return m_cursorLine >= LineCount() ? std::max(top - 1, std::min(top, LastTop())) : top;
}

// No line stays hidden above while there is room below the last one, except for a cursor that stands there, or the one free line to which
// the wheel leads.
void GridView::FillWithLines() {
    const CSize room = GetWindowRect().Size();
    const bool needsNoBars = m_columns.First() == 0 && m_columns.UsedWidth() <= room.cx
                             && LinesTop() + std::max(LineCount(), m_cursorLine) * LineHeight() <= room.cy;
    const bool hidesBars = needsNoBars && m_topLine > 0 && !m_updatingBars && !IsEditing();
    if (hidesBars) HideBars();
    if (m_topLine > LastTop()) ScrollTo(std::min(m_topLine, std::max(LastPage(), IsCursorInSight() ? TopForCursor() : 0)));
    if (hidesBars) UpdateBars();
}

void GridView::ScrollToColumn(int first) {
    EndEdit();
    m_columns.SetFirst(first);
    Relayout();
}

void GridView::PutCursor(int line) {
    line = std::clamp(line, -1, m_habits.openEnded ? kLastOpenLine : std::max(LineCount() - 1, 0));
    const int old = std::exchange(m_cursorLine, line);
    if (line == old) return;
    if (line >= 0 && line != m_clickedLine) m_clickedLine = -1;
    EndEdit(); // or its text would go to the new line
    MarkLine(old, LineState::Damaged);
    MarkLine(line, LineState::Damaged);
}

void GridView::RevealCursor(int line) {
    if (!m_habits.cursor) return;
    const int old = m_cursorLine;
    PutCursor(line);
    if (m_cursorLine != old) m_hoveredColumn = -1;
    const int top = m_cursorLine < 0 ? m_topLine : std::clamp(m_topLine, TopForCursor(), m_cursorLine);
    if (std::exchange(m_topLine, top) != top) Relayout();
}

bool GridView::AgreesToLoseColumn(int column, const char* verb, const std::string& keptRow) {
    const std::string title = ColumnTitle(column);
    return title.empty() || AgreesToLose("the column " + title + (keptRow.empty() ? "" : ", and not " + keptRow), verb);
}

void GridView::BindColumnLoss(const int& column, const char* verb, bool (ColumnStrip::*lose)(int), UINT ofMenuBar, UINT ofTitle) {
    const auto hasClicked = [&column] { return column >= 0; };
    const auto loseIt = [=, this, &column] { ColumnsEdited((m_columns.*lose)(column)); };
    const auto askFirst = [=, this, &column] {
        if (AgreesToLoseColumn(column, verb)) loseIt();
    };
    Bind(ofTitle, loseIt, hasClicked);
    Bind(ofMenuBar, askFirst, hasClicked);
}

void GridView::DeleteColumn(int column, const std::string& row) {
    const bool asks = m_rowIsLatest && !ColumnTitle(column).empty() && !row.empty() && m_columns.CanDelete(column);
    const bool deletes = !asks || AgreesToLoseColumn(column, "Delete", row);
    if (!deletes && m_habits.rowKeys) {
        m_hoveredColumn = -1; // the next key means the row, until the pointer goes to another title
        m_clickedTitle = column;
        DoubtCursor(Doubt::KeptColumn);
        return;
    }
    CPoint mouse = GetCursorPos();
    ScreenToClient(mouse);
    if (asks && GetClientRect().PtInRect(mouse)) OnMouseMove(0, mouse); // it rests there as before the question, and means the next column
    if (deletes) ColumnsEdited(m_columns.Delete(column));
}

// On the first and the last page it leads to their ends.
void GridView::TurnPage(UINT code) {
    const int before = m_topLine;
    OnVScroll(code, 0, nullptr);
    if (!m_habits.cursor) return;
    if (m_topLine == before) return SetCursorLine(code == SB_PAGEUP ? 0 : std::max({m_cursorLine, LineCount() - 1, 0}));
    SetCursorLine(std::clamp(m_cursorLine, m_topLine, m_topLine + std::max(VisibleLines(), 1) - 1));
}

void GridView::MoveCursorAlong(int line) {
    if (m_habits.cursor) PutCursor(line);
}

void GridView::ResetView() {
    m_topLine = 0;
    RevealCursor(0);
    m_cursorPlaced = false;
    ScrollToColumn(0);
    NameCursorSymbol(false);
}

void GridView::LinesChanged(bool byUser) {
    if (!byUser || m_topLine >= LineCount()) FillWithLines(); // who deletes one row after the other means those that come up from below
    UpdateBars();
    RefreshLines();
    if (byUser) NoteHand();
    NameCursorSymbol(byUser);
}

void GridView::ColumnsChanged() {
    EndEdit();
    m_rowIsLatest = false;
    OnColumnsChanged();
    MoveRows([this] { Relayout(); }, true); // a wider one may bring a bar
}

int GridView::HoveredColumn() const { return GetFocus() == this ? m_hoveredColumn : -1; }

void GridView::ColumnsEdited(bool changed) {
    if (!changed) return;
    ColumnsChanged();
    Frame().MarkWorkspaceDirty();
}

void GridView::OnVScroll(UINT code, UINT position, CWnd*) {
    m_touch.Stay(*this);
    switch (code) {
    case SB_LINEUP: return ScrollTo(m_topLine - 1);
    case SB_LINEDOWN: return ScrollTo(std::min(m_topLine + 1, std::max(m_topLine, LastTop())));
    case SB_PAGEUP: return ScrollTo(m_topLine - VisibleLines());
    case SB_PAGEDOWN: return ScrollTo(std::min(m_topLine + VisibleLines(), std::max(m_topLine, LastPage())));
    case SB_TOP: return ScrollTo(0);
    case SB_BOTTOM: return ScrollTo(LastPage());
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: return ScrollTo(int(position));
    }
}

void GridView::OnHScroll(UINT code, UINT position, CWnd*) {
    m_touch.Stay(*this);
    m_firstBeforeEdit = -1;
    switch (code) {
    case SB_LINEUP:
    case SB_PAGEUP: return ScrollToColumn(m_columns.First() - 1);
    case SB_LINEDOWN:
    case SB_PAGEDOWN: return ScrollToColumn(std::min(m_columns.First() + 1, std::max(m_columns.First(), LastFirst())));
    case SB_TOP: return ScrollToColumn(0);
    case SB_BOTTOM: return ScrollToColumn(LastFirst());
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: return ScrollToColumn(int(position));
    }
}

// Goes through OnVScroll, which a window with a scrolling of its own overrides.
BOOL GridView::OnMouseWheel(UINT, short delta, CPoint) {
    constexpr int kNotch = 120;   // touch pads send less
    if (IsEditing()) return TRUE; // it would end, and the rest of what he writes would be a symbol for the chart
    for (m_wheelRest += delta; m_wheelRest >= kNotch; m_wheelRest -= kNotch) OnVScroll(SB_LINEUP, 0, nullptr);
    for (; m_wheelRest <= -kNotch; m_wheelRest += kNotch) OnVScroll(SB_LINEDOWN, 0, nullptr);
    return TRUE;
}

// ---- The look

void GridView::SetColors(const GridColors& colors) {
    m_colors = colors;
    Repaint();
}

void GridView::SetGridFont(const LOGFONT& font) {
    EndEdit();
    m_logFont = SafeFont(font);
    m_logFont.lfEscapement = m_logFont.lfOrientation = 0;
    m_font.CreateFontIndirect(m_logFont);
    CDC dc;
    dc.CreateCompatibleDC();
    m_textHeight = std::max(CellPainter(dc, m_font).TextHeight(), 1);
    m_columns.SetStandardWidth(ColumnWidthFor("", "000000000"));
    OnLookChanged();
    FillWithLines();
    Relayout();
}

void GridView::SetGridLines(bool on) {
    m_gridLines = on;
    OnLookChanged();
    Repaint();
}

void GridView::OnFont() {
    LOGFONT font = m_logFont;
    if (CFontDialog(font, FALSE, this).DoModal() != IDOK) return;
    SetGridFont(font);
    SetCursorLine(m_cursorLine);
    Frame().MarkWorkspaceDirty();
}

// ---- Layout files

bool GridView::LoadLayoutFile(const std::string& path) {
    StreamData stream;
    return stream.Open(path, false) && LoadLayout(stream);
}

bool GridView::LoadDefaultLayout() { return m_habits.layout && LoadLayoutFile(DefaultLayoutPath(*m_habits.layout)); }

void GridView::OnLayoutCommand(UINT id) {
    const bool save = id == ID_LAYOUT_SAVE || id == ID_LAYOUT_SET_DEFAULT, named = id == ID_LAYOUT_SAVE || id == ID_LAYOUT_LOAD;
    if (named && !AskLayoutFile(this, *m_habits.layout, save, m_layoutPath)) return;
    const std::string path = named ? m_layoutPath : DefaultLayoutPath(*m_habits.layout);
    const auto write = [this](StreamData& stream) { SaveLayout(stream); };
    if (save) {
        if (named ? ConfirmFileNotReadOnly(path) : MayReplaceDefaultLayout(*m_habits.layout)) WriteLayoutFile(path, write);
        return;
    }
    const HWND self = m_hWnd;
    if (!named && (!MayLoadDefaultLayout(*m_habits.layout, write) || !CWnd::FromWindowHandle(self))) return;
    if (LoadLayoutFile(path))
        Frame().MarkWorkspaceDirty();
    else if (named)
        TellUnreadableLayout(path);
    else
        TellNoDefaultLayout(*m_habits.layout);
}
