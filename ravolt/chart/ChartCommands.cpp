// The commands of a chart. What one chart can take over from another stands in a table.
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/OptionsPage.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartDialogs.h"
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/export/DataExport.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>

// With Shift a command goes to all charts, with the state that it gives this one.
struct ChartCommand {
    UINT id;
    void (*apply)(EChartView& view, int on);
    bool (*checked)(const EChartView& view); // null: an action without a state
};

template <auto Member, int Value = 1> static bool Is(const EChartView& view) { return view.*Member == Value; }
template <auto Setter> static void Set(EChartView& view, int on) { (view.*Setter)(on); }
template <int Style> static void SetStyle(EChartView& view, int) { view.SetChartStyle(Style); }
template <auto Change> static void Bars(EChartView& view, int) { view.ChangeBars(Change); }

using S = ChartSettings;
using V = EChartView;
// clang-format off
static constexpr ChartCommand kCommands[] = {
    {ID_STYLE_BAR,          SetStyle<kStyleBar>,              Is<&S::m_nChartStyle, kStyleBar>},
    {ID_STYLE_CANDLE,       SetStyle<kStyleCandle>,           Is<&S::m_nChartStyle, kStyleCandle>},
    {ID_STYLE_LINE,         SetStyle<kStyleLine>,             Is<&S::m_nChartStyle, kStyleLine>},
    {ID_STYLE_HISTOGRAM,    SetStyle<kStyleHistogram>,        Is<&S::m_nChartStyle, kStyleHistogram>},
    {ID_LOG_SCALE,          Set<&V::SetLogScale>,             Is<&S::m_bLogScale>},
    {ID_AUTO_SCALE_ALL,     Set<&V::SetAutoScale>,            Is<&S::m_nAutoScale, 1>},
    {ID_AUTO_SCALE_PRICE,   Set<&V::SetAutoScalePrice>,       Is<&S::m_nAutoScale, 2>},
    {ID_GRID,               Set<&V::SetGrid>,                 Is<&S::m_bGrid>},
    {ID_LEADING_ZEROS,      Set<&V::SetLeadingZeros>,         Is<&S::m_bLeadingZeros>},
    {ID_PRICE_LABEL,        Set<&V::SetShowPriceLabel>,       Is<&S::m_bShowPriceLabel>},
    {ID_STUDY_LABELS,       Set<&V::SetShowStudyLabels>,      Is<&S::m_bShowStudyLabels>},
    {ID_CURSOR_PRICE_LABEL, Set<&V::SetShowCursorPriceLabel>, Is<&S::m_bShowCursorPriceLabel>},
    {ID_CLICK_PRICE_LABEL,  Set<&V::SetShowClickPriceLabel>,  Is<&S::m_bShowClickPriceLabel>},
    {ID_REMEMBER_VSCALE,    Set<&V::SetRememberVScale>,       Is<&S::m_bRememberVScale>},
    {ID_CURSOR_TRACKING,    Set<&V::SetCursorTracking>,       Is<&S::m_bCursorTracking>},
    {ID_DATA_WINDOW,        Set<&V::ShowDataWindow>,          [](const V& view) { return view.IsDataWindowVisible(); }},
    {ID_SNAPSHOT_BAR,       Set<&V::ShowSnapshotBar>,         [](const V& view) { return view.IsSnapshotBarShown(); }},
    {ID_EXT_CURSOR_SEND,    Set<&V::SetExtCursorSend>,        Is<&S::m_bExtCursorSend>},
    {ID_EXT_CURSOR_RECEIVE, Set<&V::SetExtCursorReceive>,     Is<&S::m_bExtCursorReceive>},
    {ID_SPACING_MORE,       Bars<&CHScalePane::IncreaseSpacing>, nullptr},
    {ID_SPACING_LESS,       Bars<&CHScalePane::DecreaseSpacing>, nullptr},
    {ID_SPACING_RESET,      [](V& view, int) { view.ResetSpacing(); }, nullptr},
    {ID_WIDTH_MORE,         Bars<&CHScalePane::IncreaseWidth>, nullptr},
    {ID_WIDTH_LESS,         Bars<&CHScalePane::DecreaseWidth>, nullptr},
};
// clang-format on

static void Run(const ChartCommand& command, EChartView& view) {
    const int on = command.checked && !command.checked(view);
    if (IsKeyPressed(VK_SHIFT))
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, command.id, on);
    else
        command.apply(view, on);
}

static const ChartCommand* FindCommand(WPARAM id) {
    const auto found = std::find_if(std::begin(kCommands), std::end(kCommands), [&](const ChartCommand& row) { return row.id == id; });
    return found != std::end(kCommands) ? found : nullptr;
}

// Windows for the chart's symbol; those with an interval take the toolbar's.
static constexpr struct {
    UINT id;
    ChildWindowKind kind;
    bool interval;
    bool mapped; // the name that the service knows
} kSymbolWindows[] = {
    {ID_SYMBOL_CHART, kChartWindow, true, false},
    {ID_SYMBOL_BAR_DATA, kBarDataWindow, true, false},
    {ID_SYMBOL_TIME_AND_SALES, kTimeAndSalesWindow, false, false},
    {ID_SYMBOL_SINGLE_QUOTE, kSingleQuoteWindow, false, true},
    {ID_SYMBOL_DEPTH, kMarketDepthWindow, false, true},
    {ID_SYMBOL_REGIONALS, kRegionalsWindow, false, true},
    {ID_SYMBOL_OPTION_CHAIN, kQuoteWindow, false, true},
    {ID_SYMBOL_OPTION_MONTAGE, kOptionMontageWindow, false, true},
};

void EChartView::BindCommands() {
    for (const ChartCommand& row : kCommands) {
        BindCommand(row.id, row.id, CN_COMMAND, [this, &row](UINT) {
            Run(row, *this);
            return TRUE;
        });
        if (row.checked) BindUpdate(row.id, row.id, [this, &row](CCmdUI& ui) { ui.SetCheck(row.checked(*this)); });
    }
    for (const auto& row : kSymbolWindows) {
        OnCommand(row.id, &EChartView::OnSymbolWindow);
        BindUpdate(row.id, row.id, [&row](CCmdUI& ui) { ui.Enable(Frame().IsReady() && OpenedKind(row.kind) != kNoWindow); });
    }
    const auto check = [this](UINT id, auto state) { BindUpdate(id, id, [state](CCmdUI& ui) { ui.SetCheck(state()); }); };
    const auto notForTicks = [this](CCmdUI& ui) { ui.Enable(!m_bTickChart); };

    OnCommand(ID_REMEMBER_VSCALE, &EChartView::OnRememberVScale); // in place of the table's
    BindCommand(ID_CHART_ADD_ALERT, ID_CHART_ADD_ALERT, CN_COMMAND, [this](UINT) {
        if (const TRecSetCurve* curve = GetCurve(0)) curve->AddAlert(std::nullopt);
        return TRUE;
    });
    OnCommand(ID_FONT, &EChartView::OnFont);
    BindCommand(ID_EXPORT_DATA, ID_EXPORT_DATA, CN_COMMAND, [this](UINT) {
        const TRecordSet* set = GetMainRecordSet();
        if (!set) return TRUE;
        ShownPart shown{.until = ShownUntil(*set)};
        if (m_bTickChart) {
            m_tickFilter.AppendRequestParameters(shown.parameters);
            shown.filter = m_tickFilter.GetDescription();
        }
        ExportRecordSet(ShownExpression(), m_bTickChart, shown);
        return TRUE;
    });
    BindCommand(ID_EXPORT_IMAGE, ID_EXPORT_IMAGE, CN_COMMAND, [this](UINT) {
        ExportViewImage(*GetParentFrame(), m_lfChart, TextColor(), m_crBack);
        return TRUE;
    });
    BindCommand(ID_SCALE_DEBUG, ID_SCALE_DEBUG, CN_COMMAND, [this](UINT) {
        if (const CDataPane* pane = GetPane(0)) AfxMessageBox(pane->GetVScale()->DumpScaleInfo(), MB_OK, "Vertical Scale Info");
        return TRUE;
    });
    OnCommand(ID_COLORS, &EChartView::OnColors);
    OnCommand(ID_FILTER, &EChartView::OnFilter);
    OnCommand(ID_EMIT_TICK, &EChartView::OnEmitTick);
    BindLineCommands();
    BindCommand(ID_STUDY_PANE_REMOVE, ID_STUDY_PANE_REMOVE, CN_COMMAND, [this](UINT) {
        RemovePaneAt(m_nActivePane);
        Frame().MarkWorkspaceDirty();
        return TRUE;
    });
    OnCommand(ID_LOCK_CURSOR, &EChartView::OnLockCursor);
    check(ID_LOCK_CURSOR, [this] { return m_bCursorLocked; });
    OnCommand(ID_GO_TO_DATE, &EChartView::OnGoToDateCommand);
    BindUpdate(ID_GO_TO_DATE, ID_GO_TO_DATE, notForTicks);
    OnCommand(ID_TIME_SYNC, &EChartView::OnTimeSync);
    BindUpdate(ID_TIME_SYNC, ID_TIME_SYNC, [this, notForTicks](CCmdUI& ui) {
        notForTicks(ui);
        ui.SetCheck(m_bTimeSync);
    });
    OnCommand(ID_LAYOUT_SAVE, &EChartView::OnLayoutSave);
    OnCommand(ID_LAYOUT_LOAD, &EChartView::OnLayoutLoad);
    OnCommand(ID_LAYOUT_SET_DEFAULT, &EChartView::OnLayoutSetDefault);
    OnCommand(ID_LAYOUT_LOAD_DEFAULT, &EChartView::OnLayoutLoadDefault);
    BindUpdate(ID_CHART_URLS_PLACEHOLDER, ID_CHART_URLS_PLACEHOLDER, InsertChartLinks);
    OnCommandRange(ID_CHART_URL_FIRST, ID_CHART_URL_LAST, &EChartView::OnChartURL);
    BindUpdate(ID_CHART_URL_FIRST, ID_CHART_URL_LAST, [](CCmdUI& ui) { ui.Enable(OpenedKind(kBrowserWindow) != kNoWindow); });
}

// Commands from other charts, which say the state, and some that only travel this way.
LRESULT EChartView::OnBroadcastCommand(WPARAM id, LPARAM argument) {
    const int value = int(argument);
    if (const ChartCommand* command = FindCommand(id)) {
        command->apply(*this, value);
        return 1;
    }
    const CDataPane* price = GetPricePane();
    switch (id) {
    case kLoadDefaultLayout: LoadDefaultLayout(); break;
    case kCursorWindowToCorner: ResetCursorWindow(); break;
    case kRescaleAutoScaled:
        if (price && price->IsBarPane() && m_nAutoScale) RefreshPanes(true);
        break;
    case kRescaleViews:
    case kRefreshAfterShow: RefreshPanes(true); break;
    case kScrollToNewest: ScrollToNewest(); break;
    case kScrollPriceSteps: ScrollPrice(value * 5); break;
    case kScrollPricePages: ScrollPrice(value * 25); break;
    case kScrollRecords:
        if (!m_bTimeSync) ScrollAndRefresh(value);
        break;
    case kScrollPages:
        if (!m_bTimeSync && m_pHScale) ScrollAndRefresh(value * (m_pHScale->ComputeNRecs() / 4 * 3));
        break;
    }
    return 1;
}

// ---- Setters

void EChartView::SetChartStyle(int style) {
    if (m_nChartStyle == style) return;
    m_nChartStyle = AllCharts().m_nLastStyle = style;
    Frame().MarkWorkspaceDirty();
    ApplyScaleModes(false, false); // a line has another range than bars
}

void EChartView::ApplyScaleModes(bool log, bool autoScale) {
    for (auto& pane : m_arrPanes) {
        if (!pane->IsBarPane()) continue;
        CVScalePane& scale = *pane->GetVScale();
        if (log) scale.SetLog(m_bLogScale != 0);
        if (autoScale) scale.SetAutoScale(m_nAutoScale != 0);
        scale.Refresh(false);
        scale.Invalidate();
        pane->Invalidate();
    }
}

void EChartView::SetLogScale(int on) {
    m_bLogScale = on;
    ApplyScaleModes(true, false);
    Frame().MarkWorkspaceDirty();
}
void EChartView::SetAutoScale(int on) {
    m_nAutoScale = on ? 1 : 0;
    ApplyScaleModes(false, true);
    Frame().MarkWorkspaceDirty();
}
void EChartView::SetAutoScalePrice(int on) {
    m_nAutoScale = on ? 2 : 0;
    ApplyScaleModes(false, true);
    Frame().MarkWorkspaceDirty();
}

void EChartView::SetGrid(int on) { ChangeDisplay(m_bGrid, on); }
void EChartView::SetShowPriceLabel(int on) { ChangeDisplay(m_bShowPriceLabel, on); }
void EChartView::SetShowStudyLabels(int on) { ChangeDisplay(m_bShowStudyLabels, on); }
void EChartView::SetShowCursorPriceLabel(int on) {
    if (on) m_bCursorTracking = 1;
    ChangeDisplay(m_bShowCursorPriceLabel, on);
}
void EChartView::SetShowClickPriceLabel(int on) {
    if (on) m_bCursorTracking = 1;
    ChangeDisplay(m_bShowClickPriceLabel, on);
}
void EChartView::SetLeadingZeros(int on) {
    ChangeDisplay(m_bLeadingZeros, on);
    if (m_pSnapshotBar) m_pSnapshotBar->SetLeadingZeros(on == 1);
    RefreshCursorWindow();
    RefreshPanes(true);
}
void EChartView::SetRememberVScale(int on) { ChangeDisplay(m_bRememberVScale, on); }

void EChartView::ChangeDisplay(int& setting, int on) {
    setting = on;
    Frame().MarkWorkspaceDirty();
    SafeInvalidate();
}

// ---- Bars

void EChartView::ChangeBars(bool (CHScalePane::*change)()) {
    if (!m_pHScale || !(m_pHScale.get()->*change)()) return;
    SetNRecsAll();
    RefreshPanes(false);
    m_pHScale->Invalidate();
    Frame().MarkWorkspaceDirty();
}

void EChartView::ResetSpacing() {
    if (!m_pHScale) return;
    m_pHScale->ResetSpacing();
    SetNRecsAll();
    RefreshPanes(true);
    m_pHScale->Invalidate();
    Frame().MarkWorkspaceDirty();
}

// ---- Commands of this chart alone

void EChartView::OnRememberVScale() {
    if (m_bRememberVScale || Prefs().m_bRememberVerticalScaling) return Run(*FindCommand(ID_REMEMBER_VSCALE), *this);
    const int answer =
        AfxMessageBox("Before this feature can be used, it must be enabled\r\nby visiting the main Preferences dialog, Charts "
                      "tab.\r\nOn the main menu, click View | Preferences.\r\n\r\nGo there now?",
                      MB_YESNO | MB_ICONQUESTION, "Auto-Score and -Recall of Vertical Scaling Preferences");
    if (CWnd* frame = Frame().GetFrameWindow(); frame && answer == IDYES) frame->SendMessage(WM_SHOW_OPTIONS_SHEET, kChartsPage);
}

void EChartView::OnColors() {
    static constexpr COLORREF ChartSettings::*kMembers[] = {&S::m_crCandleUp, &S::m_crCandleDown,    &S::m_crUp,
                                                            &S::m_crDown,     &S::m_crFilteredTicks, &S::m_crText,
                                                            &S::m_crBack,     &S::m_crGrid,          &S::m_crCursor};
    static constexpr int32_t ChartColors::*kColors[] = {&ChartColors::candleUp, &ChartColors::candleDown,    &ChartColors::up,
                                                        &ChartColors::down,     &ChartColors::filteredTicks, &ChartColors::text,
                                                        &ChartColors::back,     &ChartColors::grid,          &ChartColors::cursor};
    static_assert(std::size(kMembers) == std::size(kColors));
    ChartColors colors;
    for (size_t i = 0; i < std::size(kMembers); ++i) colors.*kColors[i] = int32_t(this->*kMembers[i]);
    CDlgChartColor dialog(colors, this);
    if (dialog.DoModal() != IDOK) return;
    for (size_t i = 0; i < std::size(kMembers); ++i) this->*kMembers[i] = COLORREF(dialog.m_colors.*kColors[i]);
    FitColorsToGround();
    Frame().MarkWorkspaceDirty();
    RefreshCursorWindow();
    SafeInvalidate();
}

void EChartView::OnLockCursor() { m_bCursorLocked = !m_bCursorLocked; }

void EChartView::OnTimeSync() {
    SetTimeSync(!m_bTimeSync);
    Frame().MarkWorkspaceDirty();
}

void EChartView::OnSymbolWindow(UINT id) {
    const auto row = std::find_if(std::begin(kSymbolWindows), std::end(kSymbolWindows), [&](const auto& r) { return r.id == id; });
    std::string text;
    if (!GetCurve() || !GetCurve()->GetExpr(text, false)) return;
    if (row->mapped && m_pSymbolMap) text = m_pSymbolMap->getOutFront();
    if (row->interval) {
        std::string interval;
        if (!Frame().GetToolbarInterval(interval)) interval = "D";
        text += "," + interval;
    }
    if (id == ID_SYMBOL_OPTION_CHAIN)
        OpenStockOptionsWindow(text);
    else
        OpenWindowOfKind(row->kind, text.c_str());
}

// A large trade of the extended hours, for tests of the display.
void EChartView::OnEmitTick() {
    std::string symbol;
    if (!GetCurveExpr(0, symbol)) return;
    symbol.erase(0, symbol.find(':') + 1);
    pArkwellClient->SetParam(Param::TestTrade, symbol.substr(0, symbol.find(',')).c_str());
}
