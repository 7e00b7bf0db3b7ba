#include "ravolt/quotes/SingleQuotePane.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/messages.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/quotes/LabelledMenu.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr LayoutKind kLayout{"SingleQuote Layout", "sql"};
constexpr int32_t kVersion = 100;
constexpr FieldMenu kFieldMenu{44100, 44500};
constexpr int kNarrowest = 12, kWidest = 4000;
constexpr int kRowGap = 3;                   // beyond the height of the font
constexpr int kGripLeft = 4, kGripRight = 3; // of a column's edge
constexpr COLORREF GridColors::*kStoredColors[] = {&GridColors::text, &GridColors::back,      &GridColors::empty,
                                                   &GridColors::grid, &GridColors::change,    &GridColors::high,
                                                   &GridColors::low,  &GridColors::labelText, &GridColors::labelBack};

LOGFONT& LastChosenFont() {
    static LOGFONT font = FactoryGridFont();
    return font;
}

// The service may define its fields only after a workspace has been read.
bool CanShow(FieldId field) {
    return IsQuoteFieldAvailable(field) && (IsServerDefinedQuoteField(field) || FindQuoteField(field).id != Field::None);
}

} // namespace

CSingleQuotePane::CSingleQuotePane(PaneHost& host) : CPane(host), m_logFont(LastChosenFont()) {
    m_bLeadingZeros = Prefs().m_bLeadingZeros != 0;
    m_colors.highlightMode = HighlightMode::Text;
}

// ---- The grid

void CSingleQuotePane::ResizeGrid(int columns, int rows) {
    m_rows = rows;
    m_widths.assign(size_t(columns), StandardWidth());
    m_cells.assign(size_t(columns * rows), Field::None);
    m_quote.SetShownFields(m_cells);
    Measure();
}

void CSingleQuotePane::Measure() { m_rowHeight = FontRuler(m_logFont)->TextHeight() + kRowGap; }

int CSingleQuotePane::StandardWidth() const {
    return FontRuler(m_logFont)->Width(m_bAbbreviations ? "nnnn000000000" : "nnnnXXXXXXXXX 000000000");
}

int CSingleQuotePane::WidestLabel(const CellPainter& painter, int column) const {
    int widest = 0;
    for (int row = 0; row < m_rows; ++row)
        widest = std::max(widest, LabelledQuote::LabelWidth(painter, GetCellField(column, row), m_bAbbreviations));
    return widest;
}

void CSingleQuotePane::FitColumn(int column, const std::string& value) {
    const FontRuler ruler(m_logFont);
    m_widths[size_t(column)] = WidestLabel(*ruler, column) + ruler->Width(value) + 2 * CellPainter::kPadding;
    Invalidate();
}

void CSingleQuotePane::SetCellField(int column, int row, FieldId field) {
    if (!IsInGrid({column, row}) || !CanShow(field)) return;
    m_cells[IndexOf({column, row})] = field;
    OnLayoutChanged();
}

FieldId CSingleQuotePane::GetCellField(int column, int row) const {
    return IsInGrid({column, row}) ? m_cells[IndexOf({column, row})] : FieldId(Field::None);
}

int CSingleQuotePane::CountCells() const { return int(std::ssize(m_cells) - std::ranges::count(m_cells, Field::None)); }

std::span<FieldId> CSingleQuotePane::RestOfRow(Place from) {
    return std::span(m_cells).subspan(IndexOf(from), size_t(Columns() - from.column));
}

void CSingleQuotePane::InsertCell(Place place, FieldId field) {
    const auto rest = RestOfRow(place);
    std::shift_right(rest.begin(), rest.end(), 1);
    rest.front() = field;
}

void CSingleQuotePane::MoveCell(Place from, Place to) {
    const FieldId field = std::exchange(m_cells[IndexOf(from)], Field::None);
    if (m_cells[IndexOf(to)] == Field::None)
        m_cells[IndexOf(to)] = field;
    else
        InsertCell(to, field);
    OnLayoutChanged();
}

void CSingleQuotePane::OnLayoutChanged() {
    m_quote.SetShownFields(m_cells);
    Frame().MarkWorkspaceDirty();
    Invalidate();
}

CRect CSingleQuotePane::CellRect(int column, int row) const {
    const int left = std::accumulate(m_widths.begin(), m_widths.begin() + column, m_rect.left);
    return {CPoint(left, m_rect.top + row * m_rowHeight), CSize(m_widths[size_t(column)], m_rowHeight)};
}

bool CSingleQuotePane::CellAt(CPoint point, int& column, int& row) const {
    if (!ContainsPoint(point) || point.y - m_rect.top >= GetHeight()) return false;
    for (int i = 0, right = m_rect.left; i < Columns(); ++i) {
        right += m_widths[size_t(i)];
        if (right <= point.x) continue;
        column = i;
        row = (point.y - m_rect.top) / m_rowHeight;
        return true;
    }
    return false;
}

std::string CSingleQuotePane::HintAt(CPoint point) const {
    Place place;
    return CellAt(point, place.column, place.row) ? FieldHint(GetCellField(place.column, place.row)) : "";
}

// ---- The quote

bool CSingleQuotePane::ChangeSymbol(const std::string& expression, int32_t storedLastDay) {
    m_bRequestPending = m_quote.Open(expression, storedLastDay);
    Invalidate();
    return m_bRequestPending;
}

std::string CSingleQuotePane::GetTitle() const { return m_quote.Row().GetTitle(); }
std::string CSingleQuotePane::GetExpr(bool full) const { return m_quote.Row().GetExpr(full); }

bool CSingleQuotePane::CheckRequestPending() {
    if (!GetSet()) return false;
    m_bRequestPending = m_bRequestPending && GetSet()->IsRequestPending();
    // A window in the background leaves the bar alone, where the user may be typing.
    if (!m_bRequestPending && Frame().IsTopView(m_parent.GetWnd())) Frame().ShowExpressionInToolbar(GetExpr());
    return m_bRequestPending;
}

void CSingleQuotePane::ExpireFlashes() { m_quote.ExpireFlashes(GetTickCount()); }

void CSingleQuotePane::OnFieldsChanged(const FieldChangeSet& changed) {
    if (m_bNotifyOwner && changed.Contains(Snap::Title)) TellHost(WM_QUOTE_PANE_CHANGED);
    if (!m_bEnabled) return;
    for (int i = 0; i < int(m_cells.size()); ++i) {
        const FieldId field = m_cells[size_t(i)];
        if (field != Field::None && changed.Contains(field)) InvalidateRect(CellRect(i % Columns(), i / Columns()));
    }
}

void CSingleQuotePane::TellHost(UINT message) {
    if (CWnd* host = m_parent.GetWnd()) host->PostMessage(message);
}

// ---- Painting

void CSingleQuotePane::Draw(CDC& dc) {
    if (!m_bEnabled) return;
    const COLORREF before = dc.SetBkColor((dc.IsPrinting() ? m_colors.ForPaper(false) : m_colors).empty);
    CPane::Draw(dc);
    dc.SetBkColor(before);
}

void CSingleQuotePane::DrawContents(CDC& dc) {
    const LabelledLook look{
        dc.IsPrinting() ? m_colors.ForPaper(false) : m_colors, {QuoteWindow::SingleQuote, m_bLeadingZeros}, m_bAbbreviations};
    CFont font(m_logFont);
    CellPainter painter(dc, font);
    if (m_bGrid) DrawGrid(dc, look.colors.grid);
    for (int column = 0; column < Columns(); ++column) {
        const CRect top = CellRect(column, 0);
        if (top.right <= m_rectData.left || top.left >= m_rectData.right) continue;
        const int labels = WidestLabel(painter, column);
        for (int row = 0; row < m_rows; ++row) {
            const FieldId field = GetCellField(column, row);
            CRect rect = CellRect(column, row);
            if (field == Field::None || !dc.RectVisible(rect)) continue;
            rect.right -= m_bGrid;
            rect.bottom -= m_bGrid;
            m_quote.Draw(painter, rect, field, look, labels);
        }
    }
    if (m_drag == Drag::Cell && HasCapture()) {
        const COLORREF accent = GridChrome::OfDesktop().accent;
        dc.Draw3dRect(CellRect(m_clicked.column, m_clicked.row), accent, accent);
    }
}

void CSingleQuotePane::DrawGrid(CDC& dc, COLORREF color) const {
    const int bottom = m_rect.top + GetHeight();
    int right = m_rect.left;
    for (const int width : m_widths) {
        right += width;
        dc.FillSolidRect({right - 1, m_rect.top, right, bottom}, color);
    }
    for (int y = m_rect.top + m_rowHeight; y <= bottom; y += m_rowHeight) dc.FillSolidRect({m_rect.left, y - 1, right, y}, color);
}

// ---- The mouse

int CSingleQuotePane::EdgeAt(int x) const {
    for (int column = 0, right = m_rect.left; column < Columns(); ++column) {
        right += m_widths[size_t(column)];
        if (x >= right - kGripLeft && x <= right + (column + 1 < Columns() ? kGripRight : -1)) return column;
    }
    return -1;
}

void CSingleQuotePane::OnLButtonDown(UINT, CPoint point) {
    if (!m_bEnabled || !CellAt(point, m_clicked.column, m_clicked.row)) return;
    if (const int edge = EdgeAt(point.x); edge >= 0) {
        m_drag = Drag::Edge;
        m_clicked.column = edge;
    } else if (m_cells[IndexOf(m_clicked)] != Field::None) {
        m_drag = Drag::Cell;
        m_moved = m_clicked;
        InvalidateRect(CellRect(m_clicked.column, m_clicked.row));
    } else {
        return;
    }
    SetCursor(LoadStandardCursor(m_drag == Drag::Edge ? IDC_SIZEWE : IDC_SIZEALL));
    m_tracker.Begin(point);
    CaptureMouse();
}

void CSingleQuotePane::OnMouseMove(UINT, CPoint point) {
    if (!m_bEnabled) return;
    if (!HasCapture()) {
        if (EdgeAt(point.x) >= 0) SetCursor(LoadStandardCursor(IDC_SIZEWE));
        return;
    }
    SetCursor(LoadStandardCursor(m_drag == Drag::Edge ? IDC_SIZEWE : IDC_SIZEALL));
    if (!m_tracker.HasMoved(point)) return;
    if (m_drag == Drag::Edge) {
        const int width = point.x - CellRect(m_clicked.column, 0).left;
        if (width >= kNarrowest && std::exchange(m_widths[size_t(m_clicked.column)], width) != width) OnLayoutChanged();
    } else if (Place target; CellAt(point, target.column, target.row) && target != m_clicked) {
        InvalidateRect(CellRect(m_clicked.column, m_clicked.row));
        InvalidateRect(CellRect(target.column, target.row));
        m_clicked = target;
    }
}

void CSingleQuotePane::OnLButtonUp(UINT, CPoint) {
    const bool dropped = HasCapture() && m_drag == Drag::Cell;
    ReleaseMouse();
    m_tracker.End();
    if (std::exchange(m_drag, Drag::None) == Drag::Cell) Invalidate();
    if (dropped && m_moved != m_clicked) MoveCell(m_moved, m_clicked);
}

// ---- Commands

void CSingleQuotePane::ShowContextMenu(CPoint point) {
    CWnd* host = m_parent.GetWnd();
    if (!host || !m_bEnabled || !CellAt(point, m_clicked.column, m_clicked.row)) return;
    CMenu menu;
    menu.CreatePopupMenu();
    const auto add = [&](UINT id, const char* text, bool checked = false) {
        menu.AppendMenu(checked ? MF_CHECKED : MF_UNCHECKED, id, text);
    };
    add(kInsert, "Insert");
    add(kDelete, "Delete");
    add(kClear, "Clear");
    add(kClearAll, "Clear All");
    menu.AppendMenu(MF_SEPARATOR);
    add(kFont, "Font...");
    add(kColors, "Colors...");
    add(kGrid, "Grid", m_bGrid);
    add(kLeadingZeros, "Leading Zeros", m_bLeadingZeros);
    add(kAbbreviations, "Abbreviations", m_bAbbreviations);
    if (m_bLayoutItems) {
        menu.AppendMenu(MF_SEPARATOR);
        add(kLoadLayout, "Load Layout...");
        add(kSaveLayout, "Save Layout...");
        add(kLoadDefaultLayout, "Load Default Layout");
        add(kSaveDefaultLayout, "Set Layout As Default");
    }
    AppendFieldColumn(menu, kFieldMenu, m_cells[IndexOf(m_clicked)]);
    host->ClientToScreen(point);
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, host);
}

void CSingleQuotePane::OnCommand(UINT id) {
    if (!IsInGrid(m_clicked)) return;
    switch (id) {
    case kClear: m_cells[IndexOf(m_clicked)] = Field::None; break;
    case kInsert: InsertCell(m_clicked, Field::None); break;
    case kDelete: {
        const auto rest = RestOfRow(m_clicked);
        std::shift_left(rest.begin(), rest.end(), 1);
        rest.back() = Field::None;
        break;
    }
    case kGrid: m_bGrid = !m_bGrid; break;
    case kLeadingZeros: m_bLeadingZeros = !m_bLeadingZeros; break;
    case kAbbreviations: m_bAbbreviations = !m_bAbbreviations; break;
    case kColors:
        if (!EditLabelledColors(kSingleQuoteColorDialog, m_colors, m_parent.GetWnd())) return;
        break;
    case kFont: return ChooseFont();
    case kClearAll: return ClearAll();
    case kLoadLayout: return LoadLayoutFile();
    case kSaveLayout:
        if (AskLayoutFile(m_parent.GetWnd(), kLayout, true, m_layoutPath)) SaveFile(m_layoutPath);
        return;
    case kLoadDefaultLayout:
        if (!LoadDefaultLayout()) TellNoDefaultLayout(kLayout);
        return;
    case kSaveDefaultLayout:
        if (MayReplaceDefaultLayout(kLayout)) SaveFile(DefaultLayoutPath(kLayout));
        return;
    default: return SetCellField(m_clicked.column, m_clicked.row, kFieldMenu.FieldOf(id));
    }
    OnLayoutChanged();
}

void CSingleQuotePane::ChooseFont() {
    if (CFontDialog(m_logFont, FALSE, m_parent.GetWnd()).DoModal() != IDOK) return;
    LastChosenFont() = m_logFont;
    Measure();
    OnLayoutChanged();
    TellHost(WM_QUOTE_PANE_FONT);
}

void CSingleQuotePane::ClearAll() {
    if (AfxMessageBox("This command will remove everything\r\nfrom the single quote pane. Are you sure?",
                      MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION, "Clear Single Quote Pane")
        != IDYES)
        return;
    std::ranges::fill(m_cells, Field::None);
    OnLayoutChanged();
}

// ---- Layouts

void CSingleQuotePane::Save(StreamData& stream, bool toFile) const {
    const StreamBlock layout(stream);
    stream.PutLong(kVersion);
    {
        const StreamBlock settings(stream);
        if (!toFile) stream.PutString(m_layoutPath);
        stream.PutChar(reinterpret_cast<const char*>(&m_logFont), sizeof m_logFont);
        for (const auto color : kStoredColors) stream.PutDWord(m_colors.*color);
        for (const bool on : {m_bGrid, m_bLeadingZeros, m_bAbbreviations, m_colors.highlightMode == HighlightMode::Text})
            stream.PutLong(on);
    }
    {
        const StreamBlock columns(stream);
        stream.PutLong(Columns());
        int edge = 0;
        for (const int width : m_widths) {
            stream.PutLong(edge);
            stream.PutLong(edge += width);
        }
    }
    const StreamBlock cells(stream);
    stream.PutLong(CountCells());
    for (int i = 0; i < int(m_cells.size()); ++i) {
        if (m_cells[size_t(i)] == Field::None) continue;
        const StreamBlock cell(stream);
        stream.PutLong(i % Columns());
        stream.PutLong(i / Columns());
        stream.PutShort(m_cells[size_t(i)]);
    }
}

bool CSingleQuotePane::Load(StreamData& stream, bool fromFile) {
    const StreamBlock layout(stream);
    if (!layout || stream.GetLong() != kVersion || stream.IsCut()) return false;
    {
        const StreamBlock settings(stream);
        if (!settings) return false;
        if (!fromFile) m_layoutPath = stream.GetString();
        stream.GetChar(reinterpret_cast<char*>(&m_logFont), sizeof m_logFont);
        m_logFont = SafeFont(m_logFont);
        for (const auto color : kStoredColors) m_colors.*color = stream.GetDWord(m_colors.*color);
        FollowDesktop(m_colors, kStoredColors);
        for (bool* on : {&m_bGrid, &m_bLeadingZeros, &m_bAbbreviations}) *on = stream.GetLong(*on) != 0;
        m_colors.highlightMode = stream.GetLong() ? HighlightMode::Text : HighlightMode::Background;
    }
    {
        const StreamBlock columns(stream);
        const std::vector<int> standard(m_widths.size(), StandardWidth());
        m_widths = standard;
        bool sound = true;
        for (int i = 0, count = std::min(stream.GetLong(), Columns()); i < count && sound; ++i) {
            const int32_t left = stream.GetLong(), right = stream.GetLong();
            sound = left >= 0 && left < right;
            if (sound) m_widths[size_t(i)] = std::clamp(right - left, kNarrowest, kWidest);
        }
        if (!sound) m_widths = standard;
    }
    std::ranges::fill(m_cells, Field::None);
    const StreamBlock cells(stream);
    for (int32_t left = stream.GetLong(); left > 0; --left) {
        const StreamBlock cell(stream);
        if (!cell) break;
        const Place place{stream.GetLong(), stream.GetLong()};
        if (const FieldId field = stream.GetShort(Field::None); IsInGrid(place) && CanShow(field)) m_cells[IndexOf(place)] = field;
    }
    const int rowHeight = m_rowHeight;
    Measure();
    if (m_rowHeight != rowHeight) TellHost(WM_QUOTE_PANE_FONT);
    OnLayoutChanged();
    return true;
}

bool CSingleQuotePane::LoadFile(const std::string& path) {
    StreamData stream;
    if (!stream.Open(path, false) || !Load(stream, true)) return false;
    if (m_bNotifyOwner) TellHost(WM_QUOTE_PANE_CHANGED);
    return true;
}

bool CSingleQuotePane::LoadDefaultLayout() {
    if (!LoadFile(DefaultLayoutPath(kLayout))) return false;
    m_layoutPath.clear();
    return true;
}

void CSingleQuotePane::LoadLayoutFile() {
    std::string path = m_layoutPath;
    if (!AskLayoutFile(m_parent.GetWnd(), kLayout, false, path)) return;
    if (!LoadFile(path)) return TellUnreadableLayout(path);
    m_layoutPath = path;
}

void CSingleQuotePane::SaveFile(const std::string& path) const {
    WriteLayoutFile(path, [this](StreamData& stream) { Save(stream, true); });
}
