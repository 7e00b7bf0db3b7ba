// The life of a chart window and the messages that others send it.
#include "ravolt/chart/ChartView.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LinkNotice.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/BarPane.h"

#include <utility>

constexpr DWORD kHelpTopic = 5;

EChartView::EChartView() {
    BidAskSalesFilteringOptions& filter = m_tickFilter.m_options;
    filter.m_bFilterByType = filter.m_bTrades = 1;
    filter.m_dwVolume = 10000;
    filter.m_fMaxPrice = 9999;
    m_bLeadingZeros = Prefs().m_bLeadingZeros != 0;
    BindMessages();
    BindCommands();
    BindStudyCommands();
}

EChartView::~EChartView() {
    SetTimeSync(false);
    m_pCursorWnd.reset();
    m_pSnapshotBar.reset();
    std::exchange(m_arrPanes, {}).clear(); // as long as they can still ask for the rest
    while (!m_arrCurves.empty()) m_arrCurves.pop_back();
    pArkwellClient->DeleteSnapshotSet(m_pSnapshotSet);
}

void EChartView::BindMessages() {
    OnMessage(WM_INITIALIZE_VIEW, &EChartView::OnInitialize);
    OnMessage(WM_CHILDWINDOW_COMMAND, &EChartView::OnWindowRequest);
    OnMessage(WM_VIEW_COMMAND, &EChartView::OnBroadcastCommand);
    OnMessage(WM_VIEW_NOTICE, &EChartView::OnViewNotice);
    OnMessage(WM_CAPTION_BUTTON, &EChartView::OnCaptionButton);
    OnMessage(WM_TOGGLE_MAXIMIZED, &EChartView::OnToggleMaximized);
    OnMessage(WM_SET_EXPRESSION_TEXT, &EChartView::OnSetExpressionText);
    OnMessage(WM_PAIR_REQUEST, &EChartView::OnPairRequest);
    OnMessage(WM_GO_TO_DATE, &EChartView::OnGoToDate);
    OnMessage(WM_CURSOR_TIME, &EChartView::OnCursorTime);
    OnMessage(WM_SYNC_TIME, &EChartView::OnSyncTime);
    BindMessage(WM_EXTENDED_CURSOR_TIME, [this](WPARAM next, LPARAM time) { // from tables too
        return m_bExtCursorReceive ? OnCursorTime(next, time) : 0;
    });

    const auto bind = [this](UINT message, LRESULT answer, auto action) {
        BindMessage(message, [answer, action](WPARAM, LPARAM) {
            action();
            return answer;
        });
    };
    bind(WM_RETRY_EXPRESSION, 1, [this] { Retry(); });
    bind(WM_FORGET_MENU_PANE, 1, [this] { m_nMenuPane = 0; });
    bind(WM_REFRESH_PANES, 0, [this] { RefreshPanes(false); });
    bind(WM_RESCALE_PANES, 0, [this] { RefreshPanes(true); });
    bind(WM_REFRESH_PRICE_PANE, 0, [this] { RefreshPane(0, true); });
    bind(WM_INVALIDATE_PRICE_PANE, 0, [this] {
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

LRESULT EChartView::OnInitialize(WPARAM wanted, LPARAM fromWorkspace) {
    if (wanted == 1) Initialize(fromWorkspace != 0);
    return 1;
}

void EChartView::Initialize(bool fromWorkspace) {
    m_arrCurves.push_back(std::make_unique<TRecSetCurve>(*this));
    m_bLogScale = 0;
    AddPane(0, false);
    m_pHScale = std::make_unique<CHScalePane>(*this);
    MeasureLabels();
    ShowSnapshotBar(true);
    AddLinkButtons();
    LayoutPanes();
    if (fromWorkspace) return; // its own state follows

    LoadDefaultLayout();                                           // first, so that the data are asked for once
    for (auto& pane : m_arrPanes) pane->Lines().ClearLineGroups(); // earlier versions kept drawings in it
    std::string expression = GetDocument() ? GetDocument()->GetExpression() : "";
    if (expression.empty()) Frame().GetToolbarExpression(expression, true, true);
    if (!expression.empty()) SetExpression(expression, true, false);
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

LRESULT EChartView::OnCaptionButton(WPARAM clicked, LPARAM button) {
    if (clicked != 1 || !button) return 0;
    if (button == LPARAM(m_pSymbolLinkButton)) m_link.m_nSymbolLink = int16_t(m_pSymbolLinkButton->GetState());
    if (button == LPARAM(m_pIntervalLinkButton)) m_link.m_nIntervalLink = int16_t(m_pIntervalLinkButton->GetState());
    return 1;
}

// ---- Requests of the frame and of other windows

LRESULT EChartView::OnWindowRequest(WPARAM code, LPARAM lParam) {
    const auto follow = [&](int link) {
        if (m_link.m_nSymbolLink == link) SetExpression(reinterpret_cast<const char*>(lParam), false, true);
    };
    switch (code) {
    case kReportKind: break;
    case kChangeExpression: SetExpression(reinterpret_cast<const char*>(lParam), false, false); break;
    case kLoadState: LoadState(*reinterpret_cast<StreamData*>(lParam)); break;
    case kSaveState: SaveState(*reinterpret_cast<StreamData*>(lParam)); break;
    case kFollowCall: follow(kLinkCalls); break;
    case kFollowPut: follow(kLinkPuts); break;
    case kRefreshView:
        RefreshCursorWindow();
        if (m_pHScale) m_pHScale->SetDirty(ChartChange::kLabels);
        RefreshPanes(false);
        break;
    default: return 0;
    }
    return 1;
}

LRESULT EChartView::OnViewNotice(WPARAM what, LPARAM link) {
    switch (what) {
    case kSetSymbolLink:
        m_link.m_nSymbolLink = int16_t(link);
        ShowLinkModes();
        break;
    case kTitleFormatChanged: UpdateCaption(); break;
    case kChartDisplayChanged:
        if (m_pHScale) m_pHScale->SetDirty(ChartChange::kLabels);
        if (!Prefs().m_bMouseSelectionOfOnChartStudies)
            for (auto& pane : m_arrPanes) pane->Studies().ClearSelection();
        ApplyFont();
        KeepChildVisible(m_pCursorWnd.get());
        KeepChildVisible(m_pSnapshotBar.get());
        break;
    case kRightMarginChanged:
        if (m_pHScale && m_pHScale->GetBarOffset() >= 0) ScrollToNewest(); // who looks at older bars stays there
        break;
    default: return 0;
    }
    return 1;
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

void EChartView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    CQView::OnActivateView(activate, active, inactive);
    if (!activate) {
        ReleaseSelectedLines();
        return;
    }
    ShowInToolbar();
    Frame().EnableToolbarSymbol(true);
}

void EChartView::OnFrameSizeChanged(const WINDOWPOS&) {
    const CFrameWnd* frame = GetParentFrame();
    if (!frame) return;
    if (!frame->IsIconic() && m_bWasMinimized) PostMessage(WM_VIEW_COMMAND, kRefreshAfterShow);
    m_bWasMinimized = frame->IsIconic();
}

// ---- Timers

void EChartView::StartTimer(Timer id, int ms, void (EChartView::*tick)()) {
    if (m_timers.insert(id).second) SetTimer(id, UINT(ms), [this, tick] { (this->*tick)(); });
}

bool EChartView::StopTimer(Timer id) {
    if (!m_timers.erase(id)) return false;
    KillTimer(id);
    return true;
}
