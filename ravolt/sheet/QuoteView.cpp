// The sheet's life, the road of a change to the screen, and what the cells show.
#include "ravolt/sheet/QuoteView.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/messages.h"
#include "ravolt/grid/SortRuns.h"
#include "ravolt/quotes/FieldCell.h"
#include "ravolt/quotes/FieldMenu.h"

using namespace std::chrono_literals;

constexpr LayoutKind kSheetLayout{"Quote Sheet Layout", "qsl"};
constexpr char kFirstSteps[] = "Type a symbol and press Enter. A right click on a column's title chooses its field.";
constexpr UINT kHelpContext = 8, kSecondMs = 1000, kSortMs = 3000;
constexpr int kTicksToForcedSort = 6; // some fields change without a notice, as time passes
constexpr auto kOpenBudget = 15ms;    // of one turn of the loop

// A new sheet begins with the columns, font and grid that any sheet had last, as long as one of them shows the symbols.
static SheetLayout& LastLayout() {
    static SheetLayout last{.columns = {{Snap::Symbol},
                                        {Snap::Open},
                                        {Snap::High},
                                        {Snap::Low},
                                        {Snap::Last},
                                        {Snap::TradeSize},
                                        {Snap::Net},
                                        {Snap::BestBid},
                                        {Snap::BestBidSize},
                                        {Snap::BestAsk},
                                        {Snap::BestAskSize}}};
    return last;
}

EQuoteView::EQuoteView()
    : GridView(m_strip, {.openEnded = true, .rowKeys = true, .helpContext = kHelpContext, .layout = &kSheetLayout}),
      m_rowCommands([this] { return MeantSymbol(); }) {
    SheetLayout layout = LastLayout();
    layout.colors = GridColors::Factory();
    layout.switches.leadingZeros = Prefs().m_bLeadingZeros != 0;
    SetLayout(layout);
    OnMessage(WM_EXTENDED_CURSOR_TIME, &EQuoteView::OnCursorTime);
    BindCommands();
}

bool EQuoteView::Initialize(bool) {
    LoadDefaultLayout(); // there need not be one
    if (GetDocument()) m_title = GetDocument()->GetTitle();
    if (const auto* document = dynamic_cast<EDocument*>(GetDocument()); document && !document->GetExpression().empty()) {
        RequestSymbolList(document->GetExpression(), InsertionMode::NewSheet);
        const bool chain = !m_listRequest.m_root.empty();
        if (!LoadLayoutFile(PathJoin(GetLayoutsFolder(), "Option Chain.qsl")) && chain) ShowChainColumns();
    }
    SetTimer(kSecondTimer, kSecondMs, [this] { OnSecond(); });
    SetTimer(kSortTimer, kSortMs, [this] { OnSortTick(); });
    return true;
}

// They are this sheet's alone: the next new one begins as it would have.
void EQuoteView::ShowChainColumns() {
    const SheetLayout last = LastLayout();
    m_strip.Assign({{Snap::Symbol, ColumnWidthFor("", kUsualOptionSymbol)},
                    {Snap::Title, ColumnWidthFor("", kUsualOptionTitle)},
                    {Snap::Last},
                    {Snap::Net},
                    {Snap::BestBid},
                    {Snap::BestAsk},
                    {Snap::Volume},
                    {Snap::OpenInterest}});
    ColumnsChanged();
    LastLayout() = last;
}

bool EQuoteView::RefreshView() {
    m_hotList.Reread();
    Repaint();
    return true;
}

bool EQuoteView::SetCaption(const std::string& text) {
    if (GetDocument()) GetDocument()->SetTitle(text);
    return true;
}

LRESULT EQuoteView::OnCursorTime(WPARAM, LPARAM time) {
    if (!Prefs().m_bExtendedCursorTracking || !m_switches.followsCursorTime) return 1;
    m_cursorTime = uint32_t(time);
    RefreshLines();
    return 1;
}

BOOL EQuoteView::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    return GridView::OnCmdMsg(id, code, extra, info) || m_rowCommands.OnCmdMsg(id, code, extra, info);
}

void EQuoteView::SetSheetTitle(const std::string& title) {
    m_title = title;
    UpdateWindowTitle();
}

void EQuoteView::UpdateWindowTitle() {
    std::string text = m_title;
    if (const char* name = FindQuoteField(m_order.field).name; m_order.sorted && *name)
        text += Format(" (Sorted by %s %s)", name, m_order.ascending ? "Ascending" : "Descending");
    if (const std::string filter = m_hotList.FilterDescription(); !filter.empty()) text += ' ' + filter;
    if (GetDocument()) GetDocument()->SetTitle(text.empty() ? " " : text); // the frame would keep its old title for an empty one
}

// ---- The layout

SheetLayout EQuoteView::GetLayout() const {
    return {GridFont(), m_strip.All(), m_strip.StandardWidth(), HasGridLines(), Colors(), m_switches};
}

void EQuoteView::SetLayout(const SheetLayout& layout) {
    m_switches = layout.switches;
    m_strip.SetStandardWidth(layout.standardWidth); // so that columns of that width follow the font as it is measured here
    m_strip.Assign(layout.columns);
    SetGridFont(layout.font);
    SetGridLines(layout.grid);
    SetColors(layout.colors);
    ColumnsChanged();
}

bool EQuoteView::AreSymbolsInSight() const {
    const auto isInSight = [this](FieldId field) {
        const int column = m_strip.Find(field);
        return column >= m_strip.First() && m_strip.Left(column) < GetClientRect().right;
    };
    return isInSight(Snap::Symbol) || isInSight(Snap::Title);
}

int EQuoteView::NamingColumn() const {
    const int column = m_strip.Find(Snap::Symbol);
    return column >= 0 ? column : m_strip.Find(Snap::Title);
}

void EQuoteView::OnColumnsChanged() {
    m_rows.Live().SetShownFields(m_strip.Fields());
    OnLookChanged();
}

void EQuoteView::OnLookChanged() {
    if (m_strip.Find(Snap::Symbol) >= 0) LastLayout() = {GridFont(), m_strip.All(), m_strip.StandardWidth(), HasGridLines()};
}

// ---- Rows

void EQuoteView::RowsChanged(bool byUser) {
    m_resortNeeded = true;
    Frame().MarkWorkspaceDirty();
    OpenWaitingRows();
    LinesChanged(byUser);
}

QuoteRecord* EQuoteView::AddRowFromExpression(int line, const std::string& text) {
    if (!m_rows.Put(line, m_rows.Make(text))) return nullptr;
    RowsChanged();
    return m_rows.At(line);
}

void EQuoteView::LoadSymbolList(std::span<const std::string> lines, const std::string& title, SymbolList kind) {
    if (lines.empty() || !RefusesImport()) LoadRows(ReadSymbolList(lines, kind, m_rows), title, kind);
}

void EQuoteView::LoadRows(std::vector<SheetRows::Row> rows, const std::string& title, SymbolList kind) {
    EndEdit();
    m_symbolSet.Close(); // a list that is still awaited would replace this one
    if (kind == SymbolList::WithTotals) m_rows.KeepPositions(rows);
    m_rows.Assign(std::move(rows));
    m_rows.NoteOrder(); // which a sort that is on doesn't have yet
    SetSheetTitle(title);
    ResetView();
    SortRows();
    RowsChanged();
}

void EQuoteView::SetOrder(const SheetOrder& order) {
    if (order.sorted && !m_order.sorted) m_rows.NoteOrder();
    m_order = order;
    m_orderHeldUntil = 0;
    UpdateWindowTitle();
    SortRows();
    if (order.sorted) ScrollTo(0); // who sorts wants to see the first
    Repaint();
    Frame().MarkWorkspaceDirty();
}

void EQuoteView::ChooseOrder(const SheetOrder& order) {
    const bool ends = m_order.sorted && !order.sorted;
    SetOrder(order);
    if (ends) Rearrange([this] { m_rows.RestoreOrder(); });
}

void EQuoteView::SortRows() {
    if (!m_order.sorted) return;
    int deferring = 0;
    if (pArkwellClient) pArkwellClient->SetParam(Param::IsDeferring, &deferring);
    // Without quotes the rows have no keys, and would lose the order that they come back in.
    m_resortNeeded = deferring || m_rows.IsReleased() || IsRowInUse();
    if (!m_resortNeeded) Rearrange([this] { m_rows.Sort(m_order.field, m_order.ascending); });
}

void EQuoteView::Rearrange(const std::function<void()>& move) {
    const QuoteRecord *chosen = ChosenRow(), *added = IsLineVisible(m_rows.LineOf(m_added)) ? m_added : nullptr;
    move();
    if (chosen)
        MoveCursorAlong(chosen->m_line);
    else if (IsCursorPlaced() && m_rows.At(CursorLine()))
        DoubtCursor(Doubt::RowGone); // an emptied line
    if (added) ShowAdded(added);
    if (m_added && !m_rows.IsLookingUp()) m_added = nullptr;
    RefreshLines();
    NameCursorSymbol(false);
}

// ---- Live quotes

void EQuoteView::OpenWaitingRows() {
    if (!m_rows.HasWaitingRows()) return;
    if (const std::vector<std::string> refused = m_rows.OpenWaitingRows(TopLine(), kOpenBudget); !refused.empty())
        Frame().SetNote("Not found:" + FirstNames(refused), this);
    m_resortNeeded = true;
    RefreshLines();
    if (!m_hWnd || !m_rows.HasWaitingRows() || !Frame().IsReady()) return;
    SetTimer(kOpenTimer, 1, [this] {
        KillTimer(kOpenTimer);
        OpenWaitingRows();
    });
}

void EQuoteView::SetQuotesReleased(bool released) {
    if (released)
        m_rows.Release();
    else
        m_rows.Resume();
    RunHotList();
    OpenWaitingRows();
    RefreshLines();
}

void EQuoteView::OnFrameSizeChanged(const WINDOWPOS&) {
    const bool minimized = GetParentFrame() && GetParentFrame()->IsIconic();
    if (std::exchange(m_minimized, minimized) != minimized)
        SetQuotesReleased(minimized && Globals().m_bEnable_UnsubscribeMinimizedQuoteSheets);
}

void EQuoteView::ArmUpdateTimer() {
    ++Cpu().quoteSheet.received;
    if (!m_hWnd || std::exchange(m_updateArmed, true)) return;
    SetTimer(kUpdateTimer, UINT(Cpu().quoteSheet.DelayMs()), [this] { PumpChanges(); });
}

void EQuoteView::PumpChanges() {
    KillTimer(kUpdateTimer);
    m_updateArmed = false;
    if (!m_rows.Live().HasChanges()) return;
    Cpu().quoteSheet.CountAction();
    m_rows.Live().Pump(GetTickCount(), [this](LiveRow& row, const FieldChangeSet& changed) {
        m_resortNeeded |= changed.Contains(m_order.field);
        RefreshFields(row, changed);
    });
    TakeBackUnknown();
    RefreshSums();
    if (IsCursorPlaced() || !m_rows.At(CursorLine()) || m_rows.IsLookingUp()) return;
    SortRows(); // the rows of a new list have their places now, and the cursor stays on the first of them
    HoldCursor();
}

void EQuoteView::RefreshFields(const LiveRow& row, const FieldChangeSet& fields) {
    if (!IsLineVisible(row.m_line)) return;
    const bool answered = fields.Contains(Snap::Title); // which ends the waiting notice
    if (answered || fields.Contains(Snap::ClearDown) || (m_switches.followsCursorTime && fields.Contains(Snap::TradeTime)))
        return RefreshLine(row.m_line);
    for (int column = m_strip.First(); column <= m_strip.LastUsed(); ++column)
        if (fields.Contains(m_strip.FieldAt(column))) RefreshCell(row.m_line, column);
}

void EQuoteView::RefreshSums() {
    for (int line = TopLine(); IsLineVisible(line); ++line)
        if (const QuoteRecord* row = m_rows.At(line); row && row->IsSum()) RefreshLine(line);
}

void EQuoteView::OnSecond() {
    RunHotList();
    if (m_rows.FollowDay()) RefreshLines();
    m_chains.FollowDay(m_rows);
    OpenWaitingRows();
    m_rows.Live().ExpireFlashes(GetTickCount(), [this](LiveRow& row, const FieldChangeSet& ended) { RefreshFields(row, ended); });
    if (m_shownReady != Frame().IsReady()) RefreshLines();
    if (const int column = m_strip.Find(Snap::SinceTrade); column >= 0) // it grows without a notice
        for (int line = TopLine(); IsLineVisible(line); ++line) RefreshCell(line, column);
}

void EQuoteView::HoldOrder(uint64_t ms) { m_orderHeldUntil = std::max(m_orderHeldUntil, TickCount64() + ms); }
bool EQuoteView::IsOrderHeld() const { return IsAimedAt() || TickCount64() < m_orderHeldUntil; }

void EQuoteView::OnSortTick() {
    if (IsOrderHeld()) return;
    if (++m_sortTicks == kTicksToForcedSort) {
        m_sortTicks = 0;
        m_resortNeeded = true;
    }
    if (m_resortNeeded) MoveRows([this] { SortRows(); });
}

// ---- Cells

std::string EQuoteView::ColumnTitle(int column) const { return FindQuoteField(m_strip.FieldAt(column)).Title(m_switches.abbreviations); }

SortMark EQuoteView::ColumnSortMark(int column) const {
    if (!m_order.sorted || m_strip.FieldAt(column) != m_order.field) return SortMark::None;
    return m_order.ascending ? SortMark::Ascending : SortMark::Descending;
}

void EQuoteView::BeginCells() {
    // All lines show one state of the service, also when only a few of them were to be drawn.
    if (std::exchange(m_shownReady, Frame().IsReady()) != m_shownReady) RefreshLines();
    m_showsCursor = IsCursorShown();
}

RowColors EQuoteView::LineColors(int line, const QuoteRecord* row) const {
    const GridColors& sheet = Colors();
    RowColors own = row ? row->m_colors : RowColors{.empty = sheet.empty};
    const auto useGrounds = [&](COLORREF back, COLORREF empty) {
        own.back = ColorOr(own.back, ColorOr(back, sheet.back));
        own.empty = ColorOr(own.empty, empty);
    };
    switch (row ? row->Kind() : QuoteRowKind::Quote) {
    case QuoteRowKind::Subtotal: useGrounds(sheet.subtotalBack, sheet.subtotalEmpty); break;
    case QuoteRowKind::Total: useGrounds(sheet.totalBack, sheet.totalEmpty); break;
    case QuoteRowKind::Divider: useGrounds(sheet.divider, sheet.divider); break;
    case QuoteRowKind::Quote: break;
    }
    const RowColors colors = sheet.OfLine(line, own);
    return m_showsCursor && line == CursorLine() ? sheet.AsSelected(colors) : colors;
}

CellColors EQuoteView::PlainColors(const QuoteRecord& row, FieldId field, CellColors ofLine) const {
    const auto format = m_switches.formats.find(field);
    if (format == m_switches.formats.end()) return ofLine;
    const SortKey key = FieldSortKey(row, field);
    const double* value = std::get_if<double>(&key);
    const ValueRange<double>* range = value ? FindRange(format->second.ranges, *value) : nullptr;
    return range ? Recolored(ofLine, range->text, range->back) : ofLine;
}

bool EQuoteView::TradedAfterCursor(const QuoteRecord& row) const {
    uint32_t time = 0;
    return m_switches.followsCursorTime && Prefs().m_bExtendedCursorTracking && m_cursorTime != ETime() && row.GetSet()
           && row.GetSet()->GetDWord(Snap::TradeTime, &time) && ETime(time) > m_cursorTime;
}

// The first that is preferred. A sheet of positions may have none of these: then the first that the row leaves empty, at last the free one
// behind all others.
int EQuoteView::NoticeColumn(const QuoteRecord& row, const std::function<bool(FieldId)>& isPreferred) const {
    const std::vector<FieldId> fields = m_strip.Fields();
    auto found = std::ranges::find_if(fields, isPreferred);
    if (found == fields.end())
        found = std::ranges::find_if(fields, [&](FieldId field) { return !IsCommentField(field) && ExportText(row, field, {}).empty(); });
    return int(found - fields.begin());
}

// How many positions a sum lacks, since their rows may be far out of sight.
std::string EQuoteView::SumNotice(const QuoteRecord& sum, int column) const {
    const auto isEmptyQuote = [&](FieldId field) { return field >= 0 && ExportText(sum, field, {}).empty(); };
    const int lacking = NoticeColumn(sum, isEmptyQuote) == column ? m_rows.CountUnknownPositions(sum) : 0;
    return lacking ? Format("%d not found", lacking) : "";
}

// A row without a quote says why in the first of its quote's columns.
std::string EQuoteView::Notice(const QuoteRecord& row, int column) const {
    if (!row.IsQuote()) return SumNotice(row, column);
    const bool expired = row.HasExpired();
    const SymbolStatus status = row.GetSet()              ? row.GetSet()->GetSymbolStatus()
                                : m_rows.HasWaitingRows() ? SymbolStatus::LookingUp
                                                          : SymbolStatus::Known;
    if (!expired && status == SymbolStatus::Known) return "";
    const auto followsQuote = [&](FieldId field) {
        return (field >= 0 && field != Snap::Symbol && !(expired && field == Snap::Title))
               || (expired && (field == Field::Value || field == Field::ProfitToday));
    };
    return NoticeColumn(row, followsQuote) != column ? ""
           : expired                                 ? kExpiredNotice
           : status == SymbolStatus::LookingUp       ? kWaitingNotice
                                                     : kUnknownNotice;
}

std::string EQuoteView::TitleHint(int column) const { return FieldHint(m_strip.FieldAt(column)); }

std::string EQuoteView::CellHint(int line, int column) const {
    const QuoteRecord* row = m_rows.At(line);
    const std::string currencies =
        row && !row->IsQuote() && IsMoneyField(m_strip.FieldAt(column)) ? row->OwnText(m_strip.FieldAt(column)) : "";
    if (!currencies.empty()) return Format("These positions are in %s: money of several currencies has no sum.", currencies);
    const QuoteRecord* unfollowed = row ? m_rows.FindUnfollowed(*row, m_strip.FieldAt(column)) : nullptr;
    if (!unfollowed) return "";
    return Format("The data server has no prices of %s now. %s", GetSymbolWithoutPrefix(unfollowed->GetExpr()),
                  unfollowed == row ? "These are its last ones." : "The sum counts its last one.");
}

GridCell EQuoteView::Cell(int line, int column) const {
    const QuoteRecord* row = m_rows.At(line);
    const FieldId field = m_strip.FieldAt(column);
    const RowColors colors = LineColors(line, row);
    if (row && row->Kind() == QuoteRowKind::Divider)
        return {.text = row->Label(), .colors = {colors.text, colors.back}, .align = CellAlign::Left, .spansLine = true};
    GridCell cell{.colors = {colors.text, colors.empty}};
    if (line == 1 && !m_rows.Count() && !m_hotList.IsOn())
        return {.text = kFirstSteps, .colors = NotReady(cell.colors), .align = CellAlign::Left, .spansLine = true};
    if (!row || (field == Field::None && Notice(*row, column).empty())) return cell;

    const FieldStyle style{.leadingZeros = m_switches.leadingZeros, .decimals = m_switches.decimals, .titleRight = m_switches.titlesRight};
    FieldText shown = ScreenText(*row, field, style, line);
    if (!shown.text.empty()) {
        const CellColors plain = PlainColors(*row, field, {colors.text, colors.back});
        const Accent accent = shown.AccentOf(field, row->IsFlashing(field));
        const bool isLive = m_shownReady && row->IsFollowed(field);
        cell = FieldCell(std::move(shown), isLive ? Accented(Colors(), colors, plain, accent) : NotReady(plain));
    } else if (const std::string notice = Notice(*row, column); !notice.empty())
        cell = {.text = notice, .colors = NotReady({colors.text, colors.back}), .align = CellAlign::Left};
    if (m_order.sorted && field == m_order.field) cell.colors.back = Tinted(cell.colors, Tint::SortedColumn);
    if (TradedAfterCursor(*row)) cell.colors.back = Tinted(cell.colors, Tint::Marked);
    return cell;
}
