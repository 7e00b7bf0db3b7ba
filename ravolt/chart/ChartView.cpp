// The life of a chart window, the messages that others send it, and the notices of its records.
#include "ravolt/chart/ChartView.h"

#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/BarPane.h"
#include "ravolt/quotes/SplitSince.h"

#include <algorithm>
#include <utility>

constexpr DWORD kHelpTopic = 5;
constexpr UINT kTimerUpdate = 7;

EChartView::EChartView() : m_updateTimer(*this, kTimerUpdate, [this] { FlushChanges(); }) {
    m_bLeadingZeros = Prefs().m_bLeadingZeros != 0;
    BindMessages();
}

EChartView::~EChartView() {
    m_scroll.SetTimeSync(false);
    m_pSnapshotBar.reset();
    std::exchange(m_arrPanes, {}).clear(); // as long as they can still ask for the rest
    while (!m_arrCurves.empty()) m_arrCurves.pop_back();
}

void EChartView::BindMessages() {
    OnMessage(WM_TOGGLE_MAXIMIZED, &EChartView::OnToggleMaximized);

    const auto bind = [this](UINT message, LRESULT answer, auto action) {
        BindMessage(message, [answer, action](WPARAM wParam, LPARAM lParam) {
            action(wParam, lParam);
            return answer;
        });
    };
    bind(WM_VIEW_COMMAND, 1, [this](WPARAM id, LPARAM value) { m_commands.OnBroadcastCommand(UINT(id), int(value)); });
    bind(WM_EDIT_TOGGLED_STUDY, 1, [this](WPARAM button, LPARAM) { m_studies.EditToggledStudy(UINT(button)); });
    bind(WM_GO_TO_DATE, 1, [this](WPARAM date, LPARAM position) {
        if (!m_bTickChart && m_scroll.GoToDate(uint32_t(date), ChartScroll::Position(position)))
            m_expression.AwaitAnswer(); // years of minutes take their time
    });
    bind(WM_SYNC_TIME, 1, [this](WPARAM rescales, LPARAM) {
        m_scroll.OnSyncTime(rescales != 0);
        if (!HasPrices()) m_expression.AwaitAnswer(); // another chart may have gone back further than these prices
    });
    bind(WM_CURSOR_TIME, 0, [this](WPARAM next, LPARAM time) { m_cursor.OnCursorTime(uint32_t(time), uint32_t(next)); });
    bind(WM_EXTENDED_CURSOR_TIME, 0, [this](WPARAM next, LPARAM time) { // from tables too
        if (m_bExtCursorReceive) m_cursor.OnCursorTime(uint32_t(time), uint32_t(next));
    });
    bind(WM_RETRY_EXPRESSION, 1, [this](WPARAM, LPARAM) { m_expression.Retry(); });
    bind(WM_FORGET_MENU_PANE, 1, [this](WPARAM, LPARAM) { m_menus.ForgetPane(); });
    bind(WM_REFRESH_PANES, 0, [this](WPARAM, LPARAM) { RefreshPanes(false); });
    bind(WM_RESCALE_PANES, 0, [this](WPARAM, LPARAM) { RefreshPanes(true); });
    bind(WM_REFRESH_PRICE_PANE, 0, [this](WPARAM, LPARAM) { RefreshPane(0, true); });
    bind(WM_INVALIDATE_PRICE_PANE, 0, [this](WPARAM, LPARAM) {
        if (CDataPane* pane = GetPricePane()) pane->Invalidate();
    });
}

BOOL EChartView::PreCreateWindow(CREATESTRUCT& create) {
    RegisterWindowClass("EChartView", {CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, -1, 0}); // drivers look for this name
    create.lpszClass = "EChartView";
    if (!CQView::PreCreateWindow(create)) return FALSE;
    create.dwExStyle &= ~DWORD(WS_EX_CLIENTEDGE);
    create.style |= WS_CLIPCHILDREN;
    return TRUE;
}

int EChartView::OnCreate(CREATESTRUCT& create) {
    if (CQView::OnCreate(create) == -1) return -1;
    m_dropTarget.Register(this);
    return 0;
}

void EChartView::InvalidateArea(const CRect& client) {
    if (m_hWnd) SafeInvalidateRect(client, FALSE);
}

// ---- The first steps

bool EChartView::Initialize(bool fromWorkspace) {
    m_arrCurves.push_back(std::make_unique<TRecSetCurve>(*this));
    m_bLogScale = 0;
    AddPane(0, false);
    m_pHScale = std::make_unique<CHScalePane>(*this);
    MeasureLabels();
    ShowSnapshotBar(true);
    AddLinkButtons();
    LayoutPanes();
    if (fromWorkspace) return true; // its own state follows

    m_files.LoadDefaultLayout();                                   // first, so that the data are asked for once
    for (auto& pane : m_arrPanes) pane->Lines().ClearLineGroups(); // earlier versions kept drawings in it
    std::string expression = GetDocument() ? GetDocument()->GetExpression() : "";
    if (expression.empty()) Frame().GetToolbarExpression(expression, true, true);
    if (!expression.empty()) SetExpression(expression, true, false);
    return true;
}

void EChartView::AddLinkButtons() {
    auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame());
    if (!frame) return;
    const auto add = [&](std::unique_ptr<CaptionBarControl> button, int state) {
        CaptionBarControl* added = button.get();
        added->SetState(state);
        frame->AddCaptionButton(std::move(button));
        return added;
    };
    m_pIntervalLinkButton = add(std::make_unique<CBC4State>(LinkButton::Interval), m_link.m_nIntervalLink);
    m_pSymbolLinkButton = add(std::make_unique<CCBNState>(LinkButton::Symbol), m_link.m_nSymbolLink);
}

void EChartView::ShowLinkModes() {
    if (m_pSymbolLinkButton) m_pSymbolLinkButton->SetState(m_link.m_nSymbolLink);
    if (m_pIntervalLinkButton) m_pIntervalLinkButton->SetState(m_link.m_nIntervalLink);
}

void EChartView::OnCaptionButton(CaptionBarControl& button) {
    if (&button == m_pSymbolLinkButton) m_link.m_nSymbolLink = int16_t(button.GetState());
    if (&button == m_pIntervalLinkButton) m_link.m_nIntervalLink = int16_t(button.GetState());
}

// ---- Requests of the frame and of other windows

bool EChartView::FollowOption(const std::string& symbol, SymbolLink side) {
    if (m_link.m_nSymbolLink != side) return false;
    SetExpression(symbol, false, true);
    return true;
}

void EChartView::FollowPair(const std::string& request) {
    if (std::string expression; BuildPairExpression(expression, request, m_nPairMode)) SetExpression(expression, true, false);
}

void EChartView::SetSymbolLink(SymbolLink link) {
    m_link.m_nSymbolLink = int16_t(link);
    ShowLinkModes();
}

bool EChartView::RefreshView() {
    RefreshCursorWindow();
    if (m_pHScale) m_pHScale->SetDirty(ChartChange::kLabels);
    RefreshPanes(false);
    return true;
}

bool EChartView::OnTitleFormatChanged() {
    m_expression.UpdateCaption();
    return true;
}

void EChartView::OnChartDisplayChanged() {
    if (m_pHScale) m_pHScale->SetDirty(ChartChange::kLabels);
    if (!Prefs().m_bMouseSelectionOfOnChartStudies)
        for (auto& pane : m_arrPanes) pane->Studies().ClearSelection();
    ApplyFont();
    m_cursor.KeepVisible();
    KeepChildVisible(m_pSnapshotBar.get());
}

void EChartView::OnRightMarginChanged() {
    if (m_pHScale && m_pHScale->GetBarOffset() >= 0) m_scroll.ScrollToNewest(); // who looks at older bars stays there
}

LRESULT EChartView::OnToggleMaximized(WPARAM, LPARAM) {
    CFrameWnd* frame = GetParentFrame();
    if (!frame || frame->IsIconic()) return 0;
    frame->ShowWindow(frame->IsZoomed() ? SW_SHOWNORMAL : SW_SHOWMAXIMIZED);
    PostMessage(WM_VIEW_COMMAND, kRescaleAutoScaled); // a range set by hand stays
    return 0;
}

BOOL EChartView::OnHelpInfo(HELPINFO&) {
    WinHelp(kHelpTopic);
    return TRUE;
}

void EChartView::ReleaseSelection() {
    m_lines.ReleaseSelected();
    m_studies.ReleaseSelected();
}

void EChartView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    CQView::OnActivateView(activate, active, inactive);
    if (!activate) {
        ReleaseSelection();
        // Ctrl+Tab may bring another window under the mouse, which shows its own pointer only once it moves.
        if (IsKeyPressed(VK_CONTROL) && WindowFromPoint(GetCursorPos()) == this) SetCursor(LoadStandardCursor(IDC_ARROW));
        return;
    }
    m_expression.ShowInToolbar();
    Frame().EnableToolbarSymbol(true);
}

void EChartView::OnFrameSizeChanged(const WINDOWPOS&) {
    const CFrameWnd* frame = GetParentFrame();
    if (!frame) return;
    if (!frame->IsIconic() && m_bWasMinimized) PostMessage(WM_VIEW_COMMAND, kRefreshAfterShow);
    m_bWasMinimized = frame->IsIconic();
}

BOOL EChartView::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    for (ChartPart* part : std::initializer_list<ChartPart*>{&m_menus, &m_lines, &m_studies, &m_commands, &m_files})
        if (part->OnCmdMsg(id, code, extra, info)) return TRUE;
    return CQView::OnCmdMsg(id, code, extra, info);
}

// ---- Notices

void EChartView::OnExpressionChanged(const std::string& expression, const std::string& symbol, bool ticks) {
    m_bTickChart = ticks;
    m_studies.ReleaseSelected(); // as the lines: what he clicked before the next symbol isn't what he deletes
    for (auto& pane : m_arrPanes) pane->ChangeExpr(expression, 0, ticks);
    RefreshCursorWindow();
    if (m_pSnapshotBar) m_pSnapshotBar->SetSymbol(symbol);
    m_expression.UpdateCaption();
    m_scroll.FollowSoon();
}

void EChartView::RecordsChanged(TRecSetCurve&, int32_t first, int32_t last) {
    m_change.Merge(ChartChange::Records(first, last));
    ++Cpu().chartData.received;
    FlushSoon();
}

// Shown together with the bars' changes, so that a trade costs one paint.
void EChartView::StudyChanged(CDataPane& pane, int32_t first, int32_t last) {
    pane.AddChange(ChartChange::Records(first, last));
    FlushSoon();
}

void EChartView::FlushSoon() {
    constexpr int kUpdateDelay = 250; // ms
    m_updateTimer.Start(std::max(kUpdateDelay, Cpu().chartData.DelayMs()));
}

void EChartView::FlushChanges() {
    m_updateTimer.Stop();
    const ChartChange change = std::exchange(m_change, {});
    Cpu().chartData.CountAction();
    if (TRecSetCurve* curve = GetCurve(); curve && change.HasRecords()) ChartHost::RecordsChanged(*curve, change.first, change.last);
    if (m_pHScale) m_cursor.UpdateCursorWindow(DataWindowRecord());
    for (auto& pane : m_arrPanes) pane->CheckRescale(); // also when only studies have changed
    m_expression.OnPrices();
}

// Bars count today's shares, and trades those of their own day.
bool EChartView::HasSplitSince(ETime day) const {
    ETime shown = pArkwellClient->GetServerETime();
    const TRecordSet* set = m_bTickChart ? GetMainRecordSet() : nullptr;
    int32_t first = 0, last = 0;
    uint32_t oldest = 0;
    if (set && set->GetRecRange(&first, &last) && set->GetETime(first, TRecordSet::OpenTime, &oldest)) shown = ETime(oldest);
    shown = shown.GetDate();
    return day < shown && std::ranges::any_of(SymbolsOf(m_expression.Applied()), [&](const std::string& symbol) {
               return SplitSince(symbol, day, shown).shares != 1;
           });
}

void EChartView::RecordsReset(TRecSetCurve& curve) {
    ChartHost::RecordsReset(curve);
    if (m_pHScale) {
        m_pHScale->SetDirty(ChartChange::kLabels);
        m_mouse.TrackAnew();
        m_cursor.ReturnToLock();
        m_cursor.UpdateCursorWindow(DataWindowRecord());
    }
    m_scroll.FollowSoon();        // without data it could not find the time of the others
    m_expression.UpdateCaption(); // the symbol's name may have come with the data
    if (m_hWnd) SafeInvalidate(FALSE);
}

int32_t EChartView::DataWindowRecord() const {
    const CDataPane* price = GetPricePane();
    const bool hasCursor = m_bCursorTracking && price && price->GetCursorRecord() != kNoRecord;
    return hasCursor ? m_nCursorRecord : m_pHScale->GetNewestIndex();
}

void EChartView::SetCursorRecordAll(int32_t record) {
    ChartHost::SetCursorRecordAll(record);
    if (!m_bCursorTracking) m_cursor.UpdateCursorWindow(record); // else it has been told of a new record
}

void EChartView::OnCursorRecordChanged(int32_t record) {
    if (!m_bCursorTracking) return;
    if (CDataPane* price = GetPricePane()) price->OnCursorRecordChanged(record);
    m_cursor.UpdateCursorWindow(record);
}
