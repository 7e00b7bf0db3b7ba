#include "ravolt/chart/Snapshot.h"

#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Tip.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/quotes/FieldMenu.h"
#include "ravolt/quotes/LabelledMenu.h"

#include <algorithm>

namespace {

constexpr LayoutKind kLayout{"Snapshot Layout", "ssl"};
constexpr uint8_t kVersion = 1;
constexpr FieldMenu kFieldMenu{44010, 44500};
constexpr UINT kLastCommand = 45000;
constexpr FieldId kDefaultFields[] = {Snap::Open, Snap::High, Snap::Low, Snap::Last, Snap::Net};
constexpr UINT kTimerFlashes = 1, kFlashPeriodMs = 1000;

constexpr int kBorder = 1, kLine = 1; // around the strip, and between its cells
constexpr int kRowGap = 2;            // beyond the height of the font
constexpr int kNarrowest = 12, kMostExtra = 2000, kFarthest = 30000;
constexpr int kGripLeft = 4, kGripRight = 3, kStackedGrip = 6; // of a cell's right edge
constexpr int kLinePercent = 14, kDotPercent = 45;             // of the text colour

constexpr COLORREF GridColors::*kStoredColors[] = {&GridColors::text,   &GridColors::back, &GridColors::empty, &GridColors::labelBack,
                                                   &GridColors::change, &GridColors::high, &GridColors::low,   &GridColors::labelText};

} // namespace

ESnapshot::ESnapshot() {
    OnCommandRange(kClear, kLastCommand, &ESnapshot::OnMenuCommand);
    OnCommand(ID_COLORS, &ESnapshot::OnMenuCommand);
}

bool ESnapshot::Create(CWnd& parent) {
    RegisterWindowClass("ESnapshot", {CS_HREDRAW | CS_VREDRAW, -1, 0});
    if (!CWnd::Create("ESnapshot", "", WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS, {CPoint(-kBorder, -kBorder), CSize(1, 1)}, &parent))
        return false;
    if (!LoadLayoutFile(DefaultLayoutPath(kLayout))) {
        for (size_t i = 0; i < std::size(kDefaultFields); ++i) m_cells[i].field = kDefaultFields[i];
        OnCellsChanged();
    }
    SetTimer(kTimerFlashes, kFlashPeriodMs, [this] { m_quote.ExpireFlashes(GetTickCount()); });
    return true;
}

// ---- The quote

void ESnapshot::SetSymbol(const std::string& expression) {
    const MapSymbol_FindTagOrChain map(expression.c_str(), 1);
    std::string symbol = map ? map.getOutFront() : expression;
    if (pArkwellClient->HasOwnBars(symbol)) symbol.clear();            // the market's quote has nothing to do with them
    if (Quote().GetSet() && symbol == Quote().GetOpenedExpr()) return; // another interval would make every cell flash
    m_quote.Open(symbol);
    if (m_hWnd) Invalidate(FALSE);
}

void ESnapshot::SetLeadingZeros(bool keep) {
    m_look.style.leadingZeros = keep;
    if (m_hWnd) Invalidate(FALSE);
}

void ESnapshot::OnFieldsChanged(const FieldChangeSet& changed) {
    if (!IsShown()) return;
    for (size_t i = 0; i < m_cells.size(); ++i)
        if (m_cells[i].field != Field::None && changed.Contains(m_cells[i].field)) InvalidateRect(m_rects[i], FALSE);
}

// ---- Cells

// The service may define its fields only after a workspace has been read.
static FieldId Known(FieldId field) {
    return IsServerDefinedQuoteField(field) && field <= kLastServerDefinedField ? field : FindQuoteField(field).id;
}

void ESnapshot::SetCellField(int cell, FieldId field) {
    m_cells[size_t(cell)].field = Known(field);
    OnCellsChanged();
}

void ESnapshot::InsertCell(int cell) {
    std::shift_right(m_cells.begin() + cell, m_cells.end(), 1);
    m_cells[size_t(cell)] = {};
    OnCellsChanged();
}

void ESnapshot::DeleteCell(int cell) {
    if (cell == kCells - 1) return;
    std::shift_left(m_cells.begin() + cell, m_cells.end(), 1);
    m_cells.back() = {};
    OnCellsChanged();
}

void ESnapshot::OnCellsChanged(bool layout) {
    std::array<FieldId, kCells> fields;
    std::ranges::transform(m_cells, fields.begin(), &Cell::field);
    m_quote.SetShownFields(fields);
    Frame().MarkWorkspaceDirty();
    if (!m_hWnd) return;
    if (layout) RecalcLayout();
    Invalidate(FALSE);
}

int ESnapshot::UsedCells() const {
    int count = kCells;
    while (count > 1 && GetCellField(count - 1) == Field::None) --count;
    return count;
}

void ESnapshot::RecalcLayout() {
    const FontRuler ruler(m_logFont);
    const int height = ruler->TextHeight() + kRowGap, grip = kBorder + height / 2;
    m_valueWidth = ruler->Width("000000000");
    const auto labelWidth = [&](const Cell& cell) { return LabelledQuote::LabelWidth(*ruler, cell.field, m_look.abbreviations); };
    const auto valueWidth = [&](int extra) { return std::max(m_valueWidth + extra, kNarrowest); };
    m_widestLabel = 0;
    for (const Cell& cell : m_cells) m_widestLabel = std::max(m_widestLabel, labelWidth(cell));

    CPoint at = m_vertical ? CPoint(kBorder, grip) : CPoint(grip, kBorder);
    for (size_t i = 0; i < m_cells.size(); ++i) {
        const int width =
            m_vertical ? valueWidth(m_extraWidth) + m_widestLabel : valueWidth(m_cells[i].extraWidth) + labelWidth(m_cells[i]);
        m_rects[i] = {at, CSize(width, height)};
        if (m_vertical)
            at.y += height + kLine;
        else
            at.x += width + kLine;
    }
    const CRect last = GetCellRect(UsedCells() - 1);
    SetWindowPos(nullptr, 0, 0, last.right + kBorder, last.bottom + kBorder, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    m_look.alignFractions = m_vertical;
}

// ---- Painting

void ESnapshot::OnPaint() {
    CPaintDC dc(this);
    const GridColors& colors = m_look.colors;
    dc.FillSolidRect(dc.m_rcPaint, MixColors(colors.back, colors.text, kLinePercent));
    DrawGrip(dc, MixColors(colors.labelBack, colors.labelText, kDotPercent));
    CFont font(m_logFont);
    CellPainter painter(dc, font);
    for (size_t i = 0; i < m_cells.size(); ++i)
        if (dc.RectVisible(m_rects[i])) m_quote.Draw(painter, m_rects[i], m_cells[i].field, m_look, m_vertical ? m_widestLabel : 0);
}

// The strip before the first cell, by which the bar is dragged.
void ESnapshot::DrawGrip(CDC& dc, COLORREF dots) const {
    constexpr int kDotStep = 4, kDotSize = 2;
    const CRect first = m_rects.front();
    const CRect grip =
        m_vertical ? CRect(first.left, kBorder, first.right, first.top) : CRect(kBorder, first.top, first.left, first.bottom);
    dc.FillSolidRect(grip, m_look.colors.labelBack);
    for (const int offset : {-kDotStep, 0, kDotStep}) {
        const CPoint corner(grip.CenterPoint().x - 1 + (m_vertical ? offset : 0), grip.CenterPoint().y - 1 + (m_vertical ? 0 : offset));
        dc.FillSolidRect({corner, CSize(kDotSize, kDotSize)}, dots);
    }
}

// ---- The mouse

UINT ESnapshot::OnNcHitTest(CPoint screen) {
    CPoint point = screen;
    ScreenToClient(point);
    const bool onGrip = m_vertical ? point.y < m_rects.front().top : point.x < m_rects.front().left;
    return onGrip ? UINT(HTCAPTION) : CWnd::OnNcHitTest(screen);
}

void ESnapshot::OnMove(int x, int y) {
    CWnd::OnMove(x, y);
    GetParent()->PostMessage(WM_REFRESH_PANES); // the prices keep its height free
    Frame().MarkWorkspaceDirty();
}

int ESnapshot::CellFromPoint(CPoint point) const {
    const auto found =
        std::ranges::find_if(m_rects, [&](const CRect& rect) { return m_vertical ? rect.bottom >= point.y : rect.right >= point.x; });
    return found == m_rects.end() ? -1 : int(found - m_rects.begin());
}

int ESnapshot::EdgeAt(CPoint point) const {
    if (m_vertical) return point.x >= m_rects.front().right - kStackedGrip ? 0 : -1;
    const int cell = CellFromPoint(point);
    if (cell < 0) return -1;
    if (point.x <= GetCellRect(cell).left + kGripRight) return cell - 1;
    return point.x >= GetCellRect(cell).right - kGripLeft ? cell : -1;
}

BOOL ESnapshot::OnSetCursor(CWnd*, UINT hit, UINT) {
    CPoint point = GetCursorPos();
    ScreenToClient(point);
    const bool sizing = GetCapture() == this ? m_sizedCell >= 0 : EdgeAt(point) >= 0;
    SetCursor(LoadStandardCursor(hit != HTCLIENT ? IDC_SIZEALL : CurrentTool() ? IDC_ARROW : sizing ? IDC_SIZEWE : IDC_HAND));
    return TRUE;
}

void ESnapshot::OnLButtonDown(UINT, CPoint point) {
    if (CurrentTool()) return; // who draws has only met the bar
    m_sizedCell = EdgeAt(point);
    m_movedCell = m_sizedCell < 0 ? CellFromPoint(point) : -1;
    m_tracker.Begin(point);
    SetCapture();
}

void ESnapshot::OnMouseMove(UINT, CPoint point) {
    const int cell = CellFromPoint(point);
    SetTip(*this, cell < 0 ? "" : FieldHint(m_cells[size_t(cell)].field));
    if (GetCapture() != this || !m_tracker.HasMoved(point)) return;
    if (m_sizedCell >= 0)
        DragEdge(point.x - m_tracker.m_ptStart.x);
    else if (m_movedCell >= 0)
        DragCell(point);
    m_tracker.Begin(point);
}

void ESnapshot::OnLButtonUp(UINT, CPoint) {
    if (GetCapture() == this) ReleaseCapture();
    m_tracker.End();
}

void ESnapshot::DragEdge(int dx) {
    int16_t& extra = m_vertical ? m_extraWidth : m_cells[size_t(m_sizedCell)].extraWidth;
    extra = int16_t(std::clamp(extra + dx, std::min(kNarrowest - m_valueWidth, 0), kMostExtra));
    OnCellsChanged();
}

void ESnapshot::DragCell(CPoint point) {
    const int target = CellFromPoint(point);
    if (target < 0 || target == m_movedCell) return;
    // Cells of unlike widths change places only when the pointer stays on the moved one, else they would swap back and forth.
    const int width = GetCellRect(m_movedCell).Width();
    const CRect there = GetCellRect(target);
    if (!m_vertical && (target < m_movedCell ? point.x > there.left + width : point.x < there.right - width)) return;
    std::swap(m_cells[size_t(target)], m_cells[size_t(m_movedCell)]);
    m_movedCell = target;
    OnCellsChanged();
}

// ---- The menu

void ESnapshot::OnRButtonUp(UINT, CPoint point) {
    const int cell = CellFromPoint(point);
    if (cell < 0) return;
    m_menuCell = cell;
    CMenu menu;
    menu.CreatePopupMenu();
    const auto add = [&](UINT id, const char* text, bool checked = false) {
        menu.AppendMenu(checked ? MF_CHECKED : MF_UNCHECKED, id, text);
    };
    add(kClear, "Clear");
    add(kDelete, "Delete");
    add(kInsert, "Insert");
    menu.AppendMenu(MF_SEPARATOR);
    add(kVertical, "Vertical", m_vertical);
    add(kAbbreviations, "Abbreviations", m_look.abbreviations);
    add(kFont, "Font...");
    add(ID_COLORS, "Colors...");
    menu.AppendMenu(MF_SEPARATOR);
    add(kLoadLayout, "Load Layout...");
    add(kSaveLayout, "Save Layout...");
    add(kSetDefault, "Set As Default");
    add(kRestoreDefault, "Restore From Default");
    AppendFieldColumn(menu, kFieldMenu, GetCellField(cell));
    ClientToScreen(point);
    menu.TrackPopupMenu(TPM_CENTERALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

void ESnapshot::OnMenuCommand(UINT id) {
    switch (id) {
    case kClear: // keeps its place, so that another field can be chosen for it
        m_cells[size_t(m_menuCell)] = {};
        return OnCellsChanged(false);
    case kDelete: return DeleteCell(m_menuCell);
    case kInsert: return InsertCell(m_menuCell);
    case kVertical: m_vertical = !m_vertical; break;
    case kAbbreviations: m_look.abbreviations = !m_look.abbreviations; break;
    case kFont:
        if (CFontDialog(m_logFont, FALSE, this).DoModal() != IDOK) return;
        break;
    case ID_COLORS:
        if (!EditLabelledColors(kSnapshotColorDialog, m_look.colors, this)) return;
        break;
    case kLoadLayout:
        if (std::string path = m_layoutFile; AskLayoutFile(this, kLayout, false, path)) {
            if (!LoadLayoutFile(path)) return TellUnreadableLayout(path);
            m_layoutFile = path;
        }
        return;
    case kSaveLayout:
        if (AskLayoutFile(this, kLayout, true, m_layoutFile)) SaveLayoutFile(m_layoutFile);
        return;
    case kSetDefault:
        if (MayReplaceDefaultLayout(kLayout)) SaveLayoutFile(DefaultLayoutPath(kLayout));
        return;
    case kRestoreDefault:
        if (!LoadLayoutFile(DefaultLayoutPath(kLayout))) TellNoDefaultLayout(kLayout);
        return;
    default:
        if (const FieldId field = kFieldMenu.FieldOf(id); field != Field::None) SetCellField(m_menuCell, field);
        return;
    }
    OnCellsChanged();
}

// ---- Layouts

void ESnapshot::SaveState(StreamData& stream) const {
    const StreamBlock state(stream);
    stream.PutByte(kVersion);
    stream.PutString(m_layoutFile);
    stream.PutChar(reinterpret_cast<const char*>(&m_logFont), sizeof m_logFont);
    stream.PutShort(kCells);
    for (const Cell& cell : m_cells) {
        stream.PutShort(cell.extraWidth);
        stream.PutShort(cell.field);
    }
    for (const bool on : {m_look.style.leadingZeros, m_vertical, m_look.abbreviations}) stream.PutChar(&on);
    stream.PutShort(m_extraWidth);
    CRect rect;
    if (m_hWnd) {
        rect = GetWindowRect();
        GetParent()->ScreenToClient(rect);
    }
    stream.PutInt(&rect.left);
    stream.PutInt(&rect.top);
    for (const auto color : kStoredColors) stream.PutDWord(m_look.colors.*color);
    stream.PutLong(int32_t(m_look.colors.highlightMode));
}

bool ESnapshot::LoadState(StreamData& stream) {
    const StreamBlock state(stream);
    if (!state || stream.IsCut()) return false;
    stream.GetByte();
    const std::string layoutFile = stream.GetString();
    LOGFONT font;
    stream.GetChar(reinterpret_cast<char*>(&font), sizeof font);
    const int count = stream.GetShort();
    if (count <= 0 || !stream.BytesLeft()) return false;

    m_layoutFile = layoutFile;
    m_logFont = SafeFont(font);
    const auto extra = [&] { return std::clamp<int16_t>(stream.GetShort(), -kMostExtra, kMostExtra); };
    m_cells = {};
    for (int i = 0; i < count && stream.BytesLeft(); ++i) {
        const int16_t extraWidth = extra();
        const FieldId field = Known(FieldOfStoredId(stream.GetShort(Field::None)));
        if (i < kCells) m_cells[size_t(i)] = {field, extraWidth};
    }
    for (bool* on : {&m_look.style.leadingZeros, &m_vertical, &m_look.abbreviations}) stream.GetChar(on);
    m_extraWidth = extra();
    const int left = std::clamp(stream.GetLong(), -kFarthest, kFarthest), top = std::clamp(stream.GetLong(), -kFarthest, kFarthest);
    GridColors& colors = m_look.colors = GridColors::Factory();
    for (const auto color : kStoredColors)
        colors.*color = stream.GetDWord(color == &GridColors::labelText ? colors.text : colors.*color); // older records lack the last one
    FollowDesktop(colors, kStoredColors);
    colors.highlightMode = stream.GetLong() ? HighlightMode::Text : HighlightMode::Background;
    OnCellsChanged();
    if (m_hWnd) SetWindowPos(nullptr, left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    return true;
}

void ESnapshot::SaveLayoutFile(const std::string& path) const {
    WriteLayoutFile(path, [this](StreamData& stream) {
        { const StreamBlock empty(stream); }
        const StreamBlock layout(stream);
        SaveState(stream);
    });
}

bool ESnapshot::LoadLayoutFile(const std::string& path) {
    StreamData stream;
    if (!stream.Open(path, false)) return false;
    {
        const StreamBlock empty(stream);
        if (!empty || stream.BytesLeft()) return false; // layouts of other windows begin with their content
    }
    const StreamBlock layout(stream);
    return layout && LoadState(stream);
}
