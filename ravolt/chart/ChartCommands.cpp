#include "ravolt/chart/ChartCommands.h"

#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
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

// What one chart can take over from another: with Shift a command goes to all charts, with the state that it gives this one.
struct ChartCommand {
    UINT id;
    void (*apply)(EChartView& view, int on);
    bool (*checked)(const EChartView& view); // null: an action without a state
};

template <auto Member, int Value = 1> static bool Is(const EChartView& view) { return view.*Member == Value; }
template <auto Setter> static void Set(EChartView& view, int on) { (view.m_commands.*Setter)(on); }
template <auto Setter> static void SetCursor(EChartView& view, int on) { (view.m_cursor.*Setter)(on); }
template <int Style> static void SetStyle(EChartView& view, int) { view.m_commands.SetChartStyle(Style); }
template <auto Change> static void Bars(EChartView& view, int) { view.m_commands.ChangeBars(Change); }

using S = ChartSettings;
using C = ChartCommands;
using V = EChartView;
// clang-format off
static constexpr ChartCommand kCommands[] = {
    {ID_STYLE_BAR,          SetStyle<kStyleBar>,              Is<&S::m_nChartStyle, kStyleBar>},
    {ID_STYLE_CANDLE,       SetStyle<kStyleCandle>,           Is<&S::m_nChartStyle, kStyleCandle>},
    {ID_STYLE_LINE,         SetStyle<kStyleLine>,             Is<&S::m_nChartStyle, kStyleLine>},
    {ID_STYLE_HISTOGRAM,    SetStyle<kStyleHistogram>,        Is<&S::m_nChartStyle, kStyleHistogram>},
    {ID_LOG_SCALE,          Set<&C::SetLogScale>,             Is<&S::m_bLogScale>},
    {ID_AUTO_SCALE_ALL,     Set<&C::SetAutoScale>,            Is<&S::m_nAutoScale, 1>},
    {ID_AUTO_SCALE_PRICE,   Set<&C::SetAutoScalePrice>,       Is<&S::m_nAutoScale, 2>},
    {ID_GRID,               Set<&C::SetGrid>,                 Is<&S::m_bGrid>},
    {ID_LEADING_ZEROS,      Set<&C::SetLeadingZeros>,         Is<&S::m_bLeadingZeros>},
    {ID_PRICE_LABEL,        Set<&C::SetShowPriceLabel>,       Is<&S::m_bShowPriceLabel>},
    {ID_STUDY_LABELS,       Set<&C::SetShowStudyLabels>,      Is<&S::m_bShowStudyLabels>},
    {ID_CURSOR_PRICE_LABEL, Set<&C::SetShowCursorPriceLabel>, Is<&S::m_bShowCursorPriceLabel>},
    {ID_CLICK_PRICE_LABEL,  Set<&C::SetShowClickPriceLabel>,  Is<&S::m_bShowClickPriceLabel>},
    {ID_REMEMBER_VSCALE,    Set<&C::SetRememberVScale>,       Is<&S::m_bRememberVScale>},
    {ID_CURSOR_TRACKING,    SetCursor<&ChartCursor::SetCursorTracking>, Is<&S::m_bCursorTracking>},
    {ID_DATA_WINDOW,        SetCursor<&ChartCursor::ShowDataWindow>,    [](const V& view) { return view.m_cursor.IsDataWindowVisible(); }},
    {ID_SNAPSHOT_BAR,       [](V& view, int on) { view.ShowSnapshotBar(on); }, [](const V& view) { return view.IsSnapshotBarShown(); }},
    {ID_EXT_CURSOR_SEND,    Set<&C::SetExtCursorSend>,        Is<&S::m_bExtCursorSend>},
    {ID_EXT_CURSOR_RECEIVE, Set<&C::SetExtCursorReceive>,     Is<&S::m_bExtCursorReceive>},
    {ID_SPACING_MORE,       Bars<&CHScalePane::IncreaseSpacing>, nullptr},
    {ID_SPACING_LESS,       Bars<&CHScalePane::DecreaseSpacing>, nullptr},
    {ID_SPACING_RESET,      [](V& view, int) { view.m_commands.ResetSpacing(); }, nullptr},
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

ChartCommands::ChartCommands(EChartView& view) : ChartPart(view) {
    for (const ChartCommand& row : kCommands) {
        Bind(row.id, [this, &row] { Run(row, m_view); });
        if (row.checked) BindCheck(row.id, [this, &row] { return row.checked(m_view); });
    }
    for (const auto& row : kSymbolWindows) {
        OnCommand(row.id, &ChartCommands::OnSymbolWindow);
        BindUpdate(row.id, row.id, [&row](CCmdUI& ui) { ui.Enable(Frame().IsReady() && OpenedKind(row.kind) != kNoWindow); });
    }
    const auto notForTicks = [this](CCmdUI& ui) { ui.Enable(!m_view.m_bTickChart); };

    OnCommand(ID_REMEMBER_VSCALE, &ChartCommands::OnRememberVScale); // in place of the table's
    Bind(ID_CHART_ADD_ALERT, [this] {
        const bool isForNext = m_view.m_expression.IsPending() || Frame().HasTypedSymbol();
        const TRecSetCurve* curve = isForNext ? nullptr : m_view.GetCurve(0);
        if (!curve || !curve->AddAlert(std::nullopt))
            Frame().PostToFrame(WM_COMMAND, ID_ADD_ALERT); // whose bars are on their way, if he has entered it
    });
    Bind(ID_EXPORT_DATA, [this] {
        ShownPart shown{.set = m_view.GetMainRecordSet()};
        if (m_view.m_bTickChart) {
            m_view.m_expression.TickFilter().AppendRequestParameters(shown.parameters);
            shown.filter = m_view.m_expression.TickFilter().GetDescription();
        }
        ExportRecordSet(m_view.m_expression.Shown(), m_view.m_bTickChart, shown);
    });
    Bind(ID_EXPORT_IMAGE, [this] { ExportViewImage(*m_view.GetParentFrame(), m_view.m_lfChart, m_view.TextColor(), m_view.m_crBack); });
    Bind(ID_SCALE_DEBUG, [this] {
        if (const CDataPane* pane = m_view.GetPane(0)) AfxMessageBox(pane->GetVScale()->DumpScaleInfo(), MB_OK, "Vertical Scale Info");
    });
    OnCommand(ID_FONT, &ChartCommands::OnFont);
    OnCommand(ID_COLORS, &ChartCommands::OnColors);
    Bind(ID_FILTER, [this] { m_view.m_expression.OnFilter(); });
    BindCheck(ID_FILTER, [this] { return m_view.m_expression.LeavesOutTrades(); });
    OnCommand(ID_EMIT_TICK, &ChartCommands::OnEmitTick);
    Bind(ID_LOCK_CURSOR, [this] { m_view.m_cursor.ToggleLock(); });
    BindCheck(ID_LOCK_CURSOR, [this] { return m_view.m_bCursorLocked; });
    OnCommand(ID_GO_TO_DATE, &ChartCommands::OnGoToDate);
    BindUpdate(ID_GO_TO_DATE, ID_GO_TO_DATE, notForTicks);
    Bind(ID_TIME_SYNC, [this] {
        m_view.m_scroll.SetTimeSync(!m_view.m_scroll.IsTimeSync());
        Frame().MarkWorkspaceDirty();
    });
    BindUpdate(ID_TIME_SYNC, ID_TIME_SYNC, [this, notForTicks](CCmdUI& ui) {
        notForTicks(ui);
        ui.SetCheck(m_view.m_scroll.IsTimeSync());
    });
}

// Some commands only travel this way.
void ChartCommands::OnBroadcastCommand(UINT id, int value) {
    if (const ChartCommand* command = FindCommand(id)) return command->apply(m_view, value);
    ChartScroll& scroll = m_view.m_scroll;
    switch (id) {
    case kLoadDefaultLayout: m_view.m_files.LoadDefaultLayout(); break;
    case kCursorWindowToCorner: m_view.m_cursor.ResetCursorWindow(); break;
    case kRescaleAutoScaled:
        if (m_view.m_nAutoScale) m_view.RefreshPanes(true);
        break;
    case kRescaleViews:
    case kRefreshAfterShow: m_view.RefreshPanes(true); break;
    case kScrollToNewest: scroll.ScrollToNewest(); break;
    case kScrollPriceSteps: scroll.ScrollPrice(value * 5); break;
    case kScrollPricePages: scroll.ScrollPrice(value * 25); break;
    case kScrollRecords: scroll.ScrollAlone(value); break;
    case kScrollPages: scroll.ScrollAlone(value * scroll.RecordsOfPage()); break;
    }
}

// ---- Setters

void ChartCommands::SetChartStyle(int style) {
    if (m_view.m_nChartStyle == style) return;
    m_view.m_nChartStyle = AllCharts().m_nLastStyle = style;
    Frame().MarkWorkspaceDirty();
    m_view.ApplyScaleModes(false, false); // a line has another range than bars
}

void ChartCommands::SetLogScale(int on) {
    m_view.m_bLogScale = on;
    m_view.ApplyScaleModes(true, false);
    Frame().MarkWorkspaceDirty();
}
void ChartCommands::SetAutoScale(int on) {
    m_view.m_nAutoScale = on ? 1 : 0;
    m_view.ApplyScaleModes(false, true);
    Frame().MarkWorkspaceDirty();
}
void ChartCommands::SetAutoScalePrice(int on) {
    m_view.m_nAutoScale = on ? 2 : 0;
    m_view.ApplyScaleModes(false, true);
    Frame().MarkWorkspaceDirty();
}

void ChartCommands::SetGrid(int on) { ChangeDisplay(m_view.m_bGrid, on); }
void ChartCommands::SetShowPriceLabel(int on) { ChangeDisplay(m_view.m_bShowPriceLabel, on); }
void ChartCommands::SetShowStudyLabels(int on) { ChangeDisplay(m_view.m_bShowStudyLabels, on); }
void ChartCommands::SetShowCursorPriceLabel(int on) {
    if (on) m_view.m_bCursorTracking = 1;
    ChangeDisplay(m_view.m_bShowCursorPriceLabel, on);
}
void ChartCommands::SetShowClickPriceLabel(int on) {
    if (on) m_view.m_bCursorTracking = 1;
    ChangeDisplay(m_view.m_bShowClickPriceLabel, on);
}
void ChartCommands::SetLeadingZeros(int on) {
    ChangeDisplay(m_view.m_bLeadingZeros, on);
    if (ESnapshot* bar = m_view.GetSnapshotBar()) bar->SetLeadingZeros(on == 1);
    m_view.RefreshCursorWindow();
    m_view.RefreshPanes(true);
}
void ChartCommands::SetRememberVScale(int on) { ChangeDisplay(m_view.m_bRememberVScale, on); }

void ChartCommands::ChangeDisplay(int& setting, int on) {
    setting = on;
    Frame().MarkWorkspaceDirty();
    m_view.SafeInvalidate();
}

void ChartCommands::SetExtCursorSend(int on) {
    m_view.m_bExtCursorSend = on;
    Frame().MarkWorkspaceDirty();
}
void ChartCommands::SetExtCursorReceive(int on) {
    m_view.m_bExtCursorReceive = on;
    Frame().MarkWorkspaceDirty();
}

// ---- Bars

void ChartCommands::ChangeBars(bool (CHScalePane::*change)()) {
    if (!m_view.m_pHScale || !(m_view.m_pHScale.get()->*change)()) return;
    m_view.OnSpacingChanged();
    m_view.RefreshPanes(false);
    m_view.m_pHScale->Invalidate();
    Frame().MarkWorkspaceDirty();
}

void ChartCommands::ResetSpacing() {
    if (!m_view.m_pHScale) return;
    m_view.m_pHScale->ResetSpacing();
    m_view.OnSpacingChanged();
    m_view.RefreshPanes(true);
    m_view.m_pHScale->Invalidate();
    Frame().MarkWorkspaceDirty();
}

// ---- Commands of this chart alone

void ChartCommands::OnRememberVScale() {
    if (m_view.m_bRememberVScale || Prefs().m_bRememberVerticalScaling) return Run(*FindCommand(ID_REMEMBER_VSCALE), m_view);
    const int answer =
        AfxMessageBox("Before this feature can be used, it must be enabled\r\nby visiting the main Preferences dialog, Charts "
                      "tab.\r\nOn the main menu, click View | Preferences.\r\n\r\nGo there now?",
                      MB_YESNO | MB_ICONQUESTION, "Auto-Score and -Recall of Vertical Scaling Preferences");
    if (CWnd* frame = Frame().GetFrameWindow(); frame && answer == IDYES) frame->SendMessage(WM_SHOW_OPTIONS_SHEET, kChartsPage);
}

void ChartCommands::OnFont() {
    CFontDialog dialog(m_view.m_lfChart, FALSE, &m_view);
    if (dialog.DoModal() != IDOK) return;
    Frame().MarkWorkspaceDirty();
    m_view.DeriveSymbolFont();
    m_view.ApplyFont();
}

void ChartCommands::OnColors() {
    static constexpr COLORREF ChartSettings::*kMembers[] = {&S::m_crCandleUp, &S::m_crCandleDown,    &S::m_crUp,
                                                            &S::m_crDown,     &S::m_crFilteredTicks, &S::m_crText,
                                                            &S::m_crBack,     &S::m_crGrid,          &S::m_crCursor};
    static constexpr int32_t ChartColors::*kColors[] = {&ChartColors::candleUp, &ChartColors::candleDown,    &ChartColors::up,
                                                        &ChartColors::down,     &ChartColors::filteredTicks, &ChartColors::text,
                                                        &ChartColors::back,     &ChartColors::grid,          &ChartColors::cursor};
    static_assert(std::size(kMembers) == std::size(kColors));
    ChartColors colors;
    for (size_t i = 0; i < std::size(kMembers); ++i) colors.*kColors[i] = int32_t(m_view.*kMembers[i]);
    CDlgChartColor dialog(colors, &m_view);
    if (dialog.DoModal() != IDOK) return;
    for (size_t i = 0; i < std::size(kMembers); ++i) m_view.*kMembers[i] = COLORREF(dialog.m_colors.*kColors[i]);
    m_view.m_files.FitColorsToGround();
    Frame().MarkWorkspaceDirty();
    m_view.RefreshCursorWindow();
    m_view.SafeInvalidate();
}

void ChartCommands::OnSymbolWindow(UINT id) {
    const auto row = std::find_if(std::begin(kSymbolWindows), std::end(kSymbolWindows), [&](const auto& r) { return r.id == id; });
    std::string text = m_view.m_expression.Symbol(row->mapped);
    if (text.empty()) return;
    if (row->interval) {
        std::string interval;
        text += Frame().GetToolbarInterval(interval) ? "," + interval : ",D";
    }
    if (id == ID_SYMBOL_OPTION_CHAIN)
        OpenStockOptionsWindow(text);
    else
        OpenWindowOfKind(row->kind, text.c_str());
}

void ChartCommands::OnGoToDate() {
    CDlgGoToDate dialog(ToDisplayTime(pArkwellClient->GetServerETime()), &m_view);
    static int s_position = dialog.m_position; // as he chose it last
    dialog.m_position = s_position;
    if (dialog.DoModal() != IDOK) return;
    s_position = dialog.m_position;
    const WPARAM date = dialog.GetDate().GetValue();
    if (m_view.m_scroll.IsTimeSync())
        Frame().SendMessageToAllViews(WM_GO_TO_DATE, date, dialog.m_position);
    else
        m_view.SendMessage(WM_GO_TO_DATE, date, dialog.m_position);
}

// A large trade of the extended hours, for tests of the display.
void ChartCommands::OnEmitTick() {
    std::string symbol;
    if (!m_view.GetCurveExpr(0, symbol)) return;
    symbol.erase(0, symbol.find(':') + 1);
    pArkwellClient->SetParam(Param::TestTrade, symbol.substr(0, symbol.find(',')).c_str());
}
