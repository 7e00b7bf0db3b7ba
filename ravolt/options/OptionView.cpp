// The montage's life, the road of a change to the screen, and what the cells show.
#include "ravolt/options/OptionView.h"

#include "client/include/Formula.h"
#include "client/include/MapSymbol.h"
#include "client/include/QuoteAge.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/messages.h"
#include "ravolt/quotes/FieldCell.h"
#include "ravolt/sheet/QuoteView.h"

#include <set>

using namespace std::chrono_literals;

constexpr LayoutKind kOptionLayout{"Option Montage Layout", "opl"};
constexpr UINT kHelpContext = 45, kSecondMs = 1000, kSortMs = 2000, kRequestMs = 250;
constexpr int kTicksBetweenAnalytics = 6, kTicksBetweenRetries = 20;
constexpr auto kSlice = 4ms; // for opening rows, and again for analytics, in one turn of the loop

// The first quotes of a chain come to the screen sooner than the user's interval would bring them.
constexpr int kLoadingMs = 3000, kLoadingUpdateMs = 50;

// A new montage begins with the font and grid that any montage had last.
static struct {
    std::optional<LOGFONT> font;
    bool grid = true;
} s_lastLook;

EOptionView::EOptionView()
    : GridView(m_columns, {.helpContext = kHelpContext, .layout = &kOptionLayout}),
      m_rowCommands([this] { return m_typedOption.empty() ? SymbolAtCursor().symbol : m_typedOption; }) {
    OptionLayout layout{.font = s_lastLook.font.value_or(FactoryGridFont()), .grid = s_lastLook.grid, .settings = m_settings};
    SetGridFont(layout.font);
    layout.sets = DefaultColumnSets([this](FieldId field) { return NeededWidth(field); });
    layout.switches.leadingZeros = GetProfileIntById("Display", "LeadingZeros", 1) != 0;
    SetLayout(layout);

    for (const UINT message : {WM_QUOTE_PANE_CHANGED, WM_QUOTE_PANE_FONT}) {
        BindMessage(message, [this](WPARAM, LPARAM) {
            UpdateTitle();
            PlacePane();
            return 1;
        });
    }
    BindCommands();
}

// A new window would hide the last columns of the puts. Its caption's buttons stay within reach.
static void Widen(CChildFrame& frame, int clientWidth) {
    const CWnd* area = frame.GetParent();
    if (!area) return;
    const CSize client = frame.GetClientRect().Size();
    CPoint corner = frame.GetWindowRect().BottomRight();
    area->ScreenToClient(corner);
    const int width = std::min(clientWidth, client.cx + int(area->GetClientRect().right - corner.x));
    if (width > client.cx) frame.SizeToClient(width, client.cy);
}

bool EOptionView::Initialize(bool restoring) {
    if (GetDocument()) m_title = GetDocument()->GetTitle();
    auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame());
    if (frame) {
        auto button = std::make_unique<CBC4State>(LinkButton::Symbol);
        m_linkButton = button.get();
        frame->AddCaptionButton(std::move(button));
    }
    SetTimer(kSecondTimer, kSecondMs, [this] { OnSecond(); });
    SetTimer(kSortTimer, kSortMs, [this] {
        if (m_resortNeeded && !IsAimedAt()) MoveRows([this] { Resort(); });
    });
    m_wasReady = Frame().IsReady();
    m_chain.CreateInterestRateSet();
    PlacePane();
    if (restoring) return true;

    const auto* document = dynamic_cast<EDocument*>(GetDocument());
    std::string symbol = document ? document->GetExpression() : "";
    if (!symbol.empty()) LoadLayoutFile(PathJoin(GetLayoutsFolder(), "Option Sheet.opl")); // there need not be one, nor a default
    LoadDefaultLayout();
    if (frame) Widen(*frame, m_columns.UsedWidth() + GetSystemMetrics(SM_CXVSCROLL));
    if (symbol.empty()) Frame().GetToolbarExpression(symbol, true, false);
    ChangeUnderlying(symbol);
    return true;
}

bool EOptionView::OnOptionSettingsChanged(bool interestSymbol) {
    if (interestSymbol) m_chain.CreateInterestRateSet();
    m_ticksToAnalytics = 0;
    return true;
}

void EOptionView::OnCaptionButton(CaptionBarControl& button) {
    if (&button != m_linkButton) return;
    const int state = button.GetState();
    m_link.m_nSymbolLink = int16_t(state <= kLinkAlways ? state : kLinkNever);
}

void EOptionView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    GridView::OnActivateView(activate, active, inactive);
    TellToolBar();
    if (!activate || !SymbolAtCursor().symbol.empty() || Frame().IsReadingWorkspace()) return;
    if (std::string typed; Frame().GetToolbarExpression(typed, false, false)) ChangeSymbol(typed);
}

BOOL EOptionView::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    return GridView::OnCmdMsg(id, code, extra, info) || m_rowCommands.OnCmdMsg(id, code, extra, info);
}

// ---- The underlying

// All options of a straddle have one.
static std::string UnderlyingOf(const std::string& typed) {
    if (!IsFormula(typed.c_str())) return UnderlyingOfOption(typed);
    std::set<std::string> underlyings;
    for (const std::string& symbol : SymbolsOf(typed)) underlyings.insert(UnderlyingOfOption(symbol));
    return underlyings.size() == 1 ? *underlyings.begin() : "";
}

void EOptionView::ChangeSymbol(const std::string& text) {
    if (Trim(SymbolPart(text)).empty()) return; // an interval alone is meant for the charts
    const MapSymbol_FindTagOrChain map(text.c_str(), Prefs().SymbolMapping());
    const std::string symbol = map ? map.getOutFront() : text, typed = Trim(SymbolPart(symbol)), underlying = UnderlyingOf(typed);
    const bool isTop = Frame().IsTopView(this);
    if (!isTop && underlying.empty() && IsFormula(typed.c_str()))
        return m_typedOption.clear(); // it has no options, and he looks at another window
    const bool isInChain = isTop && !underlying.empty() && IsSameSymbol(underlying, m_chain.Underlying().GetOpenedExpr());
    if (!isInChain && !m_link.Wants(false, false, isTop).symbol) return m_typedOption.clear(); // a locked one keeps only its underlying
    const std::string before = UnderlyingStatus() == SymbolStatus::Known ? m_chain.Underlying().GetOpenedExpr() : m_underlyingBefore;
    ChangeUnderlying(symbol);
    m_underlyingBefore = before;
}

void EOptionView::TakeBackUnknown() {
    const std::string refusal = m_chain.Underlying().GetOpenedExpr() + " not found.";
    ChangeUnderlying(std::string(m_underlyingBefore));
    if (!Frame().IsTopView(this)) return; // the one on top tells it
    KillTimer(kRequestTimer);             // it would show the stock once more, as if he had entered it
    Frame().ShowExpressionInToolbar(m_chain.Underlying().GetExpr());
    Frame().SetNote(refusal, this);
    DoubtCursor(Doubt::NotFound);
    Frame().KeepRefusal(refusal);
}

SymbolStatus EOptionView::UnderlyingStatus() const {
    const LiveRow& underlying = m_chain.Underlying();
    return underlying.GetSet() ? underlying.GetSet()->GetSymbolStatus() : SymbolStatus::LookingUp;
}

void EOptionView::ChangeUnderlying(const std::string& text) {
    EndEdit();
    m_underlyingBefore.clear();
    m_nextUnderlying = IsRowInUse() ? text : ""; // what he enters in a row's dialog is still to be stored there
    if (IsRowInUse()) return;
    const std::string typed = Trim(SymbolPart(text)), underlying = UnderlyingOf(typed);
    const std::string& shown = m_chain.Underlying().GetOpenedExpr();
    const bool isOption = !underlying.empty();
    const std::string symbol = !isOption ? typed : IsSameSymbol(underlying, shown) ? shown : underlying;
    m_typedOption = isOption ? typed : "";
    m_missingTold = false;
    m_storedOption.clear();
    if (isOption)
        DoubtCursor(Doubt::OtherSymbol);
    else if (Frame().IsTopView(this))
        ReleaseCursor(); // he means the stock
    m_chain.ChangeUnderlying(symbol, m_settings);
    KillTimer(kRequestTimer);
    if (m_pane->ChangeSymbol(symbol) && !isOption) { // the expression bar goes on naming the option
        SetTimer(kRequestTimer, kRequestMs, [this] {
            if (!m_pane->CheckRequestPending()) KillTimer(kRequestTimer);
        });
    }
    UpdateTitle();
    RowsChanged();
    Frame().MarkWorkspaceDirty();
}

void EOptionView::RequestChain() { m_chain.ChangeUnderlying(m_chain.Underlying().GetOpenedExpr(), m_settings); }

void EOptionView::UpdateTitle() {
    constexpr char kNotFoundText[] = "(Not Found!)";
    const LiveRow& underlying = m_chain.Underlying();
    if (!GetDocument() || underlying.GetExpr().empty()) return;
    std::string text = Frame().FormatChildWindowTitle(underlying.GetTitle(), underlying.GetExpr(), "", "");
    if (UnderlyingStatus() == SymbolStatus::NotFound && text.find(kNotFoundText) == std::string::npos)
        text += Format(" %s", kNotFoundText); // some formats leave the title out
    text += " (Calculations by Vantriq)";
    if (text != GetDocument()->GetTitle()) GetDocument()->SetTitle(text);
}

std::unique_ptr<CSingleQuotePane> EOptionView::MakePane() {
    using namespace Snap;
    constexpr int kColumns = 25;
    const std::vector<FieldId> lines[] = {{Symbol}, {Open, High, Low, Last, Net}, {TradeTime, TickHistory, Ticks, TradeSize, Volume}};
    auto pane = std::make_unique<CSingleQuotePane>(static_cast<PaneHost&>(*this));
    pane->m_bNotifyOwner = true;
    pane->m_bLayoutItems = false;
    pane->m_bAbbreviations = false;
    pane->ResizeGrid(kColumns, int(std::size(lines)));
    for (size_t row = 0; row < std::size(lines); ++row)
        for (size_t column = 0; column < lines[row].size(); ++column) pane->SetCellField(int(column), int(row), lines[row][column]);
    constexpr const char* kUsualValues[] = {"000,000,000", "++++++++++++++++++", "000,000,000", "000,000,000", "000,000,000"};
    for (int column = 0; column < std::ssize(kUsualValues); ++column) pane->FitColumn(column, kUsualValues[column]);
    return pane;
}

void EOptionView::PlacePane() {
    const CRect place{0, 0, m_hWnd ? GetClientRect().right : 0, m_switches.paneShown ? m_pane->GetHeight() : 0};
    m_pane->SetEnabled(m_switches.paneShown);
    if (place == m_pane->GetRect() && !place.IsRectEmpty()) return;
    m_pane->SetRect(place);
    SetGridTop(place.bottom);
}

void EOptionView::OnSize(UINT kind, int cx, int cy) {
    GridView::OnSize(kind, cx, cy);
    PlacePane();
}

void EOptionView::OnDraw(CDC& dc) {
    m_pane->Draw(dc);
    GridView::OnDraw(dc);
}

void EOptionView::InvalidateArea(const CRect& client) {
    if (m_hWnd) SafeInvalidateRect(client, FALSE);
}

// ---- Settings and the layout

void EOptionView::ChangeSettings(const MontageSettings& settings) {
    const MontageSettings old = m_settings;
    StoreColumnSet();
    m_settings = settings;
    m_settings.Bound();
    m_settings.KeepAsLastChosen();
    if (m_settings == old) return;
    if (SlotOf(m_settings) != SlotOf(old)) SelectColumnSet();
    if (m_settings.style == old.style) RequestChain(); // both styles show the same rows
    Frame().MarkWorkspaceDirty();
}

ColumnSet EOptionView::CurrentColumnSet() const {
    ColumnSet set = m_columns;
    set.cursorLine = CursorLine();
    set.cursorRow = m_lines.RowIndexAt(CursorLine(), set.editRecordOpRecType);
    return set;
}

// The cursor stays on its option, wherever the set had it before.
void EOptionView::SelectColumnSet() {
    EndEdit();
    const OptionRecord* cursorRow = IsCursorPlaced() ? CursorRow() : nullptr;
    const int standardWidth = m_columns.StandardWidth();
    m_columns = m_sets[SlotOf(m_settings)];
    m_columns.SetStandardWidth(standardWidth);
    m_columns.editRecordOpRecType = OpRecType_PutCall;
    if (m_settings.IsSideBySide()) {
        m_columns.editRecordOpRecType = cursorRow && cursorRow->Side() == OpRecType_Put ? OpRecType_Put : OpRecType_Call;
        SortOptionRows(m_chain.Records(), {}, true); // the order of lines that the set's own leaves open
    }
    SetGroupLine(m_settings.IsSideBySide());
    SortRows();
    ShowLines(cursorRow);
    ColumnsChanged();
    if (cursorRow) RevealCursor(CursorLine());
    TellToolBar();
}

OptionLayout EOptionView::GetLayout() const {
    OptionLayout layout{GridFont(), m_sets, m_columns.StandardWidth(), HasGridLines(), Colors(), m_settings, m_switches};
    layout.sets[SlotOf(m_settings)] = CurrentColumnSet();
    for (ColumnSet& set : layout.sets) set.SetStandardWidth(layout.standardWidth);
    return layout;
}

void EOptionView::SetLayout(const OptionLayout& layout) {
    m_sets = layout.sets;
    m_settings = layout.settings;
    m_switches = layout.switches;
    // So that columns of that width follow the font as it is measured here.
    if (layout.standardWidth > 0)
        for (ColumnSet& set : m_sets) set.AdoptStandardWidth(layout.standardWidth);
    SetGridFont(layout.font);
    SetGridLines(layout.grid);
    SetColors(layout.colors);
    PlacePane();
    SelectColumnSet();
}

int EOptionView::NeededWidth(FieldId field) const { return ColumnWidthFor(FindQuoteField(field).name, UsualOptionText(field)); }

void EOptionView::OnColumnsChanged() { m_chain.Records().Live().SetShownFields(m_columns.Fields()); }

void EOptionView::OnLookChanged() { s_lastLook = {GridFont(), HasGridLines()}; }

// ---- Rows and lines

void EOptionView::RowsChanged() {
    m_resortNeeded = true;
    ShowLines(nullptr);
    RefreshLines();
    Wake();
}

void EOptionView::SetOrder(const OptionOrder& order) {
    const bool wasByFigure = m_columns.order.IsByFigure();
    if (order.IsByFigure() && !wasByFigure) m_chain.Records().NoteOrder();
    m_columns.order = order;
    m_keepsOrder = !order.bSort;
    if (!order.bSort && wasByFigure) {
        const OptionRecord* cursorRow = IsCursorPlaced() ? CursorRow() : nullptr;
        m_chain.Records().RestoreOrder();
        ShowLines(cursorRow);
    }
    Resort();
    if (order.bSort) ScrollTo(0); // who sorts wants to see the first
    Repaint();
    Frame().MarkWorkspaceDirty();
}

// Where nothing sorts, a new chain still gets its order, as its quotes tell which options they are.
void EOptionView::SortRows() {
    const OptionOrder& order = m_columns.order;
    SortOptionRows(m_chain.Records(), order.bSort || m_keepsOrder ? order : OptionOrder(), m_settings.IsSideBySide());
}

void EOptionView::Resort() {
    m_resortNeeded = IsRowInUse();
    if (m_resortNeeded) return;
    const OptionRecord* cursorRow = IsCursorPlaced() ? CursorRow() : nullptr;
    // Later, prices would pull the window along.
    const bool follows = cursorRow && IsCursorInSight() && (m_loadingSince || m_columns.order.IsByContract());
    SortRows();
    ShowLines(cursorRow);
    if (follows) Reveal(CursorLine());
}

// The line of an option that comes back with its workspace changes until the quotes have told all strikes. Unless he has scrolled or chosen
// another meanwhile, the window stands no further down than the last one needs.
void EOptionView::Reveal(int line) {
    const bool isRestoring = TopLine() == m_restoredTop;
    if (isRestoring) ScrollTo(0);
    RevealCursor(line);
    if (isRestoring) m_restoredTop = TopLine();
}

// The grid draws only those cells again that differ.
void EOptionView::ShowLines(const OptionRecord* cursorRow) {
    m_lines.RebuildLines(m_chain.Records(), m_settings.IsSideBySide(), m_switches.showsInactive);
    if (!m_hWnd) return;
    MoveCursorAlong(cursorRow && cursorRow->m_shownLine >= 0 ? cursorRow->m_shownLine : CursorLine());
    if (const OptionRecord* stored = FindShown(m_storedOption, LastDay(m_lastDayOfStored).IsOver())) {
        m_storedOption.clear();
        m_columns.editRecordOpRecType = FrameSideOf(*stored);
        HoldCursor();
        m_restoredTop = TopLine();
        Reveal(stored->m_shownLine);
        KillTimer(kRequestTimer); // the expression bar names the option from now on
    }
    LinesChanged();
    if (const OptionRecord* typed = FindTyped(); typed && typed->Side() != OpRectype_None) {
        MoveCursor(typed->m_shownLine, FrameSideOf(*typed), false);
        TellLinkedWindows(); // other programs have it from the expression bar
    }
}

// An option has a line once its strike is known.
const OptionRecord* EOptionView::FindShown(const std::string& symbol, bool isOver) const {
    for (int index = 0; !symbol.empty() && index < m_chain.Records().Count(); ++index)
        if (const OptionRecord* row = m_chain.At(index);
            row && row->m_shownLine >= 0 && row->IsNamed(symbol) && row->QuoteRecord::HasExpired() == isOver)
            return row;
    return nullptr;
}

// A long chain names its options by year and strike, which the letters of "WIDE MS" don't tell, but its quote does.
const OptionRecord* EOptionView::FindTyped() const {
    const OptionRecord* row = FindShown(m_typedOption, MeansExpired(m_typedOption));
    if (row || m_typedOption.empty() || IsFormula(m_typedOption.c_str())) return row;
    LiveRows quotes([] {});
    LiveRow quote(quotes);
    quote.Open(m_typedOption);
    const OptionContract option = ParseOptionTitle(quote.GetTitle());
    return option.IsKnown() ? FindShown(DatedOption(option), false) : nullptr;
}

// ---- Live quotes

void EOptionView::Wake() {
    if (m_hWnd && !std::exchange(m_workArmed, true)) SetTimer(kWorkTimer, 1, [this] { Work(); });
}

void EOptionView::Work() {
    KillTimer(kWorkTimer);
    m_workArmed = false;
    const OptionRecord* chosen = IsCursorPlaced() ? CursorRow() : nullptr;
    if (!IsRowInUse())
        MoveRows([&] {
            if (m_chain.Work(chosen)) OnNewChain(chosen);
        });
    if (const std::string notice = m_chain.Notice(); std::exchange(m_notice, notice) != notice) RefreshLines();
    if (SheetRows& rows = m_chain.Records(); rows.HasWaitingRows() && Frame().IsReady()) {
        rows.OpenWaitingRows(m_lines.RowIndexAt(TopLine(), OpRecType_Shared), kSlice);
        if (rows.HasWaitingRows()) Wake();
    }
    RunAnalytics();
}

// The strikes near the money change with the price, often under somebody's hands.
void EOptionView::OnNewChain(const OptionRecord* chosen) {
    EndEdit();
    m_loadingSince = GetTickCount();
    const SheetRows& rows = m_chain.Records();
    int line = 0;
    while (chosen && line < rows.Count() && rows.At(line) != chosen) ++line;
    const bool isOther = m_lines.Count() == 0, hasLeft = chosen && line == rows.Count();
    m_lines = {};
    if (isOther || hasLeft) ResetView();
    m_keepsOrder = false;
    SortRows();
    ShowLines(hasLeft ? nullptr : chosen);
}

void EOptionView::RunAnalytics() {
    std::vector<int> visible;
    for (int line = TopLine(); IsLineVisible(line); ++line)
        for (const int side : {OpRecType_Call, OpRecType_Put}) visible.push_back(m_lines.RowIndexAt(line, side));
    if (!m_chain.RunAnalytics(visible, kSlice)) Wake();
}

void EOptionView::ArmUpdateTimer() {
    ++Cpu().quoteSheet.received;
    if (!m_hWnd || std::exchange(m_updateArmed, true)) return;
    if (m_loadingSince && TickDiff(GetTickCount(), *m_loadingSince) > kLoadingMs) {
        m_loadingSince.reset();
        m_restoredTop = -1;
    }
    const int delay = Cpu().quoteSheet.DelayMs();
    SetTimer(kUpdateTimer, UINT(m_loadingSince ? std::min(delay, kLoadingUpdateMs) : delay), [this] { PumpChanges(); });
}

void EOptionView::PumpChanges() {
    KillTimer(kUpdateTimer);
    m_updateArmed = false;
    LiveRows& live = m_chain.Records().Live();
    if (!live.HasChanges()) return;
    Cpu().quoteSheet.CountAction();
    bool linesChange = false;
    live.Pump(GetTickCount(), [&, this](LiveRow& row, const FieldChangeSet& changed) {
        linesChange |= changed.Contains(Field::OptionLine);
        m_resortNeeded |= m_columns.order.bSort && changed.Contains(m_columns.order.fIxSort);
        RefreshFields(row, changed);
    });
    for (int line = TopLine(); !m_settings.IsSideBySide() && IsLineVisible(line); ++line)
        if (const OptionRecord* row = RowAt(line, OpRecType_PutCall); row && !row->IsQuote()) RefreshLine(line);
    if (!linesChange) return;
    Resort();
    Wake(); // first quotes wait for their analytics
}

void EOptionView::RefreshFields(const LiveRow& row, const FieldChangeSet& fields) {
    const auto& option = static_cast<const OptionRecord&>(row);
    const int line = option.m_shownLine;
    if (!IsLineVisible(line)) return;
    if (fields.Contains(Snap::ClearDown)) return RefreshLine(line);
    for (int column = m_columns.First(); column <= m_columns.LastUsed(); ++column)
        if (fields.Contains(m_columns.FieldAt(column)) && RowAt(line, m_columns.SideAt(column)) == &option) RefreshCell(line, column);
}

void EOptionView::TellMissingOption() {
    if (m_typedOption.empty() || m_missingTold || !Frame().IsTopView(this) || IsFormula(m_typedOption.c_str())) return;
    m_missingTold = m_chain.Lacks(m_typedOption);
    if (m_missingTold)
        Frame().SetNote(Format("%s isn't shown: the options toolbar asks for other months, strikes or types.", m_typedOption), this);
}

void EOptionView::OnSecond() {
    if (!m_nextUnderlying.empty()) ChangeUnderlying(std::string(m_nextUnderlying));
    if (const SymbolStatus status = UnderlyingStatus(); status == SymbolStatus::Known)
        m_underlyingBefore.clear();
    else if (status == SymbolStatus::NotFound && !m_underlyingBefore.empty())
        TakeBackUnknown();
    UpdateTitle();
    TellMissingOption();
    if (m_chain.Records().FollowDay()) RefreshLines();
    m_pane->ExpireFlashes();
    m_chain.Records().Live().ExpireFlashes(GetTickCount(),
                                           [this](LiveRow& row, const FieldChangeSet& ended) { RefreshFields(row, ended); });
    const bool ready = Frame().IsReady(), changed = std::exchange(m_wasReady, ready) != ready;
    if (changed) RefreshLines();
    if (ready && (changed || ++m_ticks % kTicksBetweenRetries == 0)) {
        m_chain.Reconnect();
        if (!m_pane->GetSet()) m_pane->ChangeSymbol(m_chain.Underlying().GetOpenedExpr());
    }
    if (--m_ticksToAnalytics > 0) return;
    m_ticksToAnalytics = kTicksBetweenAnalytics;
    m_chain.MarkAnalyticsDue();
    if (ready && !IsAimedAt()) m_chain.RenewOutdated();
    Wake();
}

// ---- Cells

std::string EOptionView::GroupTitle(int side) const {
    constexpr const char* kTitles[] = {"", "Calls", "Puts", "", "Shared"};
    return kTitles[side];
}

bool EOptionView::IsSortedBy(int column) const {
    const OptionOrder& order = m_columns.order;
    return order.IsBy(m_columns.FieldAt(column), m_settings.IsSideBySide() ? m_columns.SideAt(column) : order.recTypeSort);
}

SortMark EOptionView::ColumnSortMark(int column) const {
    if (!IsSortedBy(column)) return SortMark::None;
    return m_columns.order.bSortAscending ? SortMark::Ascending : SortMark::Descending;
}

void EOptionView::BeginCells() {
    // All lines show one state of the service, also when only a few of them were to be drawn.
    if (std::exchange(m_shownReady, Frame().IsReady()) != m_shownReady) RefreshLines();
    m_showsCursor = IsCursorShown();
}

RowColors EOptionView::LineColors(int line, const OptionRecord* row) const {
    const RowColors colors = Colors().OfLine(line, row ? row->m_colors : RowColors{.empty = Colors().empty});
    return m_showsCursor && line == CursorLine() ? Colors().AsSelected(colors) : colors;
}

GridCell EOptionView::Cell(int line, int column) const {
    const FieldId field = m_columns.FieldAt(column);
    const int side = m_columns.SideAt(column);
    const OptionRecord* row = RowAt(line, side);
    const RowColors colors = LineColors(line, row ? row : RowAt(line, OpRecType_Shared));
    GridCell cell{.colors = {colors.text, colors.empty}};
    if (line == 0 && !m_notice.empty())
        return {.text = m_notice, .colors = NotReady(cell.colors), .align = CellAlign::Left, .spansLine = true};
    if (!row || field == Field::None) return cell;

    FieldText shown = ScreenText(*row, field, {QuoteWindow::OptionView, m_switches.leadingZeros}, line);
    if (!shown.text.empty()) {
        const CellColors plain{colors.text, colors.back};
        const Accent accent = shown.AccentOf(field, row->IsFlashing(field));
        const bool isLive = m_shownReady && IsFollowed(row->GetSet());
        cell = FieldCell(std::move(shown), isLive ? Accented(Colors(), colors, plain, accent) : NotReady(plain));
    } else if (field == Snap::Last && row->QuoteRecord::HasExpired()) {
        cell = {.text = EQuoteView::kExpiredNotice, .colors = NotReady({colors.text, colors.back}), .align = CellAlign::Left};
    }
    if (side == OpRecType_Shared || !row->IsQuote()) cell.colors.back = Tinted(cell.colors, Tint::SharedColumn);
    if (IsSortedBy(column)) cell.colors.back = Tinted(cell.colors, Tint::SortedColumn);
    return cell;
}
