// How a table begins, what its cells show, and what it keeps.
#include "ravolt/table/BASView.h"

#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/messages.h"
#include "ravolt/quotes/FieldMenu.h"

#include <algorithm>

namespace {

constexpr LayoutKind kTapeLayout{"T&S Layout", "tsl"}, kBarLayout{"Bar Layout", "brl"};
constexpr GridHabits kTapeHabits{.cursor = false, .helpContext = 6, .layout = &kTapeLayout};
constexpr GridHabits kBarHabits{.cursor = false, .helpContext = 7, .layout = &kBarLayout};
const LayoutKind& LayoutOf(TableMode mode) { return mode == TableMode::Bars ? kBarLayout : kTapeLayout; }
constexpr int kSelectedPercent = 26;

// A new window looks like the one that was changed last.
struct LastLook {
    ColumnStrip tape = FactoryColumns(TableMode::TimeAndSales), bars = FactoryColumns(TableMode::Bars);
    LOGFONT font = FactoryGridFont();
    bool gridLines = true;
    ColumnStrip& Columns(TableMode mode) { return mode == TableMode::Bars ? bars : tape; }
};

LastLook& Last() {
    static LastLook look;
    return look;
}

} // namespace

EBASView::EBASView(ChildWindowKind kind)
    : GridView(m_strip, kind == kTimeAndSalesWindow ? kTapeHabits : kBarHabits),
      m_mode(kind == kTimeAndSalesWindow ? TableMode::TimeAndSales : TableMode::Bars), m_strip(Last().Columns(m_mode)) {
    m_strip.SetFirst(0);
    SetColors(m_tableColors);
    SetGridFont(Last().font);
    SetGridLines(Last().gridLines);
    if (IsTape()) m_link.m_nIntervalLink = kLinkNever;
    BindMessages();
    BindCommands();
}

EBASView::~EBASView() = default;

void EBASView::BindMessages() {
    OnMessage(WM_EXTENDED_CURSOR_TIME, &EBASView::OnCursorTime);
    BindMessage(WM_VIEW_COMMAND, [this](WPARAM command, LPARAM) {
        if (command == kScrollToNewest) ReturnToLiveEnd();
        return command == kScrollToNewest;
    });
}

bool EBASView::Initialize(bool restoring) {
    if (auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame())) {
        const auto add = [frame](std::unique_ptr<CaptionBarControl> button, int mode) {
            button->SetState(mode);
            CaptionBarControl* added = button.get();
            frame->AddCaptionButton(std::move(button));
            return added;
        };
        if (!IsTape()) m_intervalButton = add(std::make_unique<CBC4State>(LinkButton::Interval), m_link.m_nIntervalLink);
        m_symbolButton = add(std::make_unique<CCBNState>(LinkButton::Symbol), m_link.m_nSymbolLink);
    }
    LoadDefaultLook();
    FitRows();
    if (restoring) return true;

    const auto* document = dynamic_cast<EDocument*>(GetDocument());
    std::string expression = document ? document->GetExpression() : "";
    if (expression.empty()) Frame().GetToolbarExpression(expression, false, !IsTape());
    SetExpression(expression, true, false);
    return true;
}

bool EBASView::FollowOption(const std::string& symbol, SymbolLink side) {
    if (m_link.m_nSymbolLink != side) return false;
    SetExpression(symbol, false, true);
    return true;
}

void EBASView::FollowPair(const std::string& request) {
    if (std::string leg; BuildPairExpression(leg, request, m_tracking.pairLeg)) SetExpression(leg, true, false);
}

bool EBASView::RefreshView() {
    ShowRecords();
    Repaint();
    return true;
}

void EBASView::OnCaptionButton(CaptionBarControl& button) {
    if (&button == m_symbolButton) {
        m_link.m_nSymbolLink = int16_t(button.GetState());
        if (Frame().IsTopView(this)) Frame().EnableToolbarSymbol(!m_link.FollowsOptions());
    }
    if (&button == m_intervalButton) m_link.m_nIntervalLink = int16_t(button.GetState());
}

// ---- Records come

// However many come, the rows are read once an interval. An empty table does not make the user wait for that.
void EBASView::OnRecordsChanged() {
    CpuThrottle& throttle = Cpu().timeAndSales;
    ++throttle.received;
    if (!m_hWnd || std::exchange(m_repaintDue, true)) return;
    SetTimer(kTimerRepaint, m_records.Row(0).exists ? UINT(std::max(throttle.DelayMs(), 1)) : 1, [this] {
        KillTimer(kTimerRepaint);
        m_repaintDue = false;
        Cpu().timeAndSales.CountAction();
        MarkCursorTimes();
        ShowRecords();
    });
}

void EBASView::ShowRecords() {
    m_records.Read();
    if (std::exchange(m_standsStill, m_records.StandsStill()) != m_standsStill) UpdateTitle();
    const std::string before = std::exchange(m_notice, EmptyReason());
    if (before.empty() && m_notice.empty()) return RefreshLines();
    UpdateTitle(); // the symbol's name may have come with the data
    Repaint();     // single cells would be drawn over the notice
}

std::string EBASView::EmptyReason() const {
    if (!m_pending.Text().empty()) return m_pending.Notice();
    if (!m_records.Set() || m_records.Row(0).exists) return "";
    if (m_records.Set()->IsRequestPending()) return "Requesting data ...";
    const std::string symbol = SymbolPart(ShownExpression());
    return IsTape() ? m_options.filter.NoTicksNotice(symbol) : Format("No bars of %s to show.", symbol);
}

void EBASView::FitRows() {
    if (!m_hWnd) return;
    if (VisibleLines() > 0) m_records.SetWholeRows(VisibleLines()); // a minimised window keeps its rows
    ShowRecords();
}

void EBASView::OnSize(UINT kind, int cx, int cy) {
    GridView::OnSize(kind, cx, cy);
    FitRows();
}

// The records have no end that a bar could show.
void EBASView::UpdateVerticalBar() { SetScrollRange(SB_VERT, 0, 0); }

// ---- Cells

std::string EBASView::ColumnTitle(int column) const {
    const int16_t field = m_strip.FieldAt(column);
    return field == GridColumn::kEmpty ? "" : ColumnKinds(m_mode)[size_t(field)].title;
}

std::string EBASView::TitleHint(int column) const {
    const int16_t field = m_strip.FieldAt(column);
    if (field == GridColumn::kEmpty) return "";
    const TableColumnKind& kind = ColumnKinds(m_mode)[size_t(field)];
    return ColumnHint(kind.title, kind.meaning);
}

bool EBASView::PrintsWhite() const { return Prefs().m_bPrintWhiteTS != 0; }

void EBASView::BeginCells() {
    const bool ownColors = Colors() == static_cast<const GridColors&>(m_tableColors);
    m_cellColors = ownColors ? m_tableColors : TableColors::TintsOf(Colors());
    m_cellColors.sizes = m_tableColors.sizes;
}

GridCell EBASView::Cell(int line, int column) const {
    const TableColors& colors = m_cellColors;
    const TableRow& row = m_records.Row(line);
    RowLook look{{colors.text, row.exists ? colors.back : colors.empty}};
    if (row.exists && IsTape()) look = LookOfTick(row.tick.wFlags, colors);
    if (m_selection.GetCount() && m_selection.Contains(row.record)) {
        look.colors.back = MixColors(look.colors.back, look.colors.text, kSelectedPercent);
        if (look.strips != kNoColor) look.strips = MixColors(look.strips, look.colors.text, kSelectedPercent);
    }
    GridCell cell{.colors = look.colors, .strips = look.strips, .strike = look.strike};
    const int16_t field = m_strip.FieldAt(column);
    if (field == GridColumn::kEmpty) return cell;

    cell.text = row.texts[size_t(field)];
    if (!row.exists) return cell;
    switch (ColumnKinds(m_mode)[size_t(field)].rule) {
    case TableColumnKind::kPrice:
        if (row.fractional && cell.text.find('\'') == std::string::npos) cell.align = CellAlign::Fraction; // 151'05 needs no room for one
        break;
    case TableColumnKind::kSize:
        if (const auto* range = row.tick.wFlags & kTradeKind ? nullptr : FindRange(colors.sizes, int32_t(row.tick.dwSize))) {
            cell.colors = Recolored(cell.colors, range->text, range->back);
            if (range->back != kNoColor) cell.strips = kNoColor;
        }
        break;
    case TableColumnKind::kTime:
        if (COLORREF unused = 0; m_highlight.Apply(row.record, unused))
            cell.colors = {ColorOr(cell.strips, cell.colors.back), cell.colors.text};
        break;
    default: break;
    }
    return cell;
}

void EBASView::OnDraw(CDC& dc) {
    GridView::OnDraw(dc);
    if (m_notice.empty()) return;
    CRect area = GetClientRect();
    area.top = LinesTop();
    CFont font(FactoryGridFont());
    const CellPainter painter(dc, font);
    DrawNotice(dc, area, m_notice);
}

// ---- Layouts and workspaces

void EBASView::OnColumnsChanged() { Last().Columns(m_mode) = m_strip; }

void EBASView::OnLookChanged() {
    if (!m_hWnd) return;
    Last().font = GridFont();
    Last().gridLines = HasGridLines();
    FitRows();
}

TableLayout EBASView::GetLayout() const {
    return {m_link, "", m_options, GridFont(), HasGridLines(), m_strip.All(), m_tableColors, m_tracking};
}

void EBASView::SetLayout(const TableLayout& layout) {
    m_link = layout.link;
    if (IsTape()) m_link.m_nIntervalLink = kLinkNever;
    if (m_symbolButton) m_symbolButton->SetState(m_link.m_nSymbolLink);
    if (m_intervalButton) m_intervalButton->SetState(m_link.m_nIntervalLink);
    m_tracking = layout.tracking;
    m_tableColors = layout.colors;
    SetColors(m_tableColors);
    SetGridFont(layout.font);
    SetGridLines(layout.gridLines);
    m_strip.Assign(layout.columns);
    m_strip.SetFirst(0);
    ColumnsChanged();
    SetOptions(layout.options);
}

void EBASView::SaveLayout(StreamData& stream) const { GetLayout().Write(stream, m_mode); }

bool EBASView::LoadLayout(StreamData& stream) {
    TableLayout layout = GetLayout();
    if (!layout.Read(stream, m_mode)) return false;
    SetLayout(layout);
    return true;
}

// The date and the filter belong to the table that was on the screen: others would stand still in the past.
bool EBASView::LoadDefaultLook() {
    StreamData stream;
    TableLayout layout = GetLayout(), defaults = layout;
    if (!stream.Open(DefaultLayoutPath(LayoutOf(m_mode)), false) || !defaults.Read(stream, m_mode)) return false;
    layout.font = defaults.font;
    layout.gridLines = defaults.gridLines;
    layout.columns = defaults.columns;
    layout.colors = defaults.colors;
    SetLayout(layout);
    return true;
}

void EBASView::OnLoadDefaultLook() {
    const HWND self = m_hWnd;
    if (!MayLoadDefaultLayout(LayoutOf(m_mode), [this](StreamData& stream) { SaveLayout(stream); }) || !CWnd::FromWindowHandle(self))
        return;
    LoadDefaultLook() ? Frame().MarkWorkspaceDirty() : TellNoDefaultLayout(LayoutOf(m_mode));
}

void EBASView::SaveState(StreamData& stream) const {
    TableLayout layout = GetLayout();
    layout.expression = KeptExpression();
    layout.lastDay = m_quote.StoredLastDay();
    layout.Write(stream, m_mode);
}

bool EBASView::LoadState(StreamData& stream) {
    TableLayout layout = GetLayout();
    if (!layout.Read(stream, m_mode)) return false;
    SetLayout(layout);
    if (layout.expression.empty()) return true;
    const std::string text = layout.expression.substr(layout.expression.starts_with('=') ? 1 : 0);
    if (!LastDay(layout.lastDay).IsOver()) ChangeExpr(text, false);
    if (!m_quote.KeepLastDay(layout.lastDay)) End(text);
    const bool isShared = IsTape() ? m_link.m_nSymbolLink == kLinkAlways : m_link.FollowsAny(); // a tape has mostly a symbol of its own
    if (isShared) ShowInToolbar(layout.expression);
    return true;
}
