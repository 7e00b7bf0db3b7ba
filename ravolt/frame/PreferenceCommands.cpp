#include "ravolt/frame/PreferenceCommands.h"

#include "ECommon/TimeZones.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/SuiteTime.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/depth/PenaltyBox.h"
#include "ravolt/frame/AlarmDelivery.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/quotes/SingleQuotePane.h"
#include "ravolt/settings/MainPropertySheet.h"

namespace {

// Every window has its own switch, and a command that turns it over; so has the quote pane within some.
void SetLeadingZeros(CMainFrame& frame) {
    struct State : CCmdUI {
        void SetCheck(int state) override { checked = state != 0; }
        std::optional<bool> checked;
    };
    for (CView* view : frame.ChildViews()) {
        for (const UINT command : {UINT(ID_LEADING_ZEROS), UINT(CSingleQuotePane::kLeadingZeros)}) {
            State state;
            state.m_nID = command;
            view->OnCmdMsg(command, CN_UPDATE_COMMAND_UI, &state);
            if (state.checked == !Prefs().m_bLeadingZeros) view->OnCmdMsg(command, CN_COMMAND);
        }
    }
}

void RestaleDepth(CMainFrame& frame) {
    if (!Prefs().m_bStaling) PenaltyBox().ClearManual();
    if (!Prefs().m_bStaling || !Prefs().m_bAutoStaling) PenaltyBox().ClearAuto();
    frame.PostMessage(WM_REFRESH_DEPTH_WINDOWS);
}

void SetTimeZone(CMainFrame& frame) {
    Prefs().m_nGmtOffsetMinutes = TimeZoneOffset(Prefs().m_nTimeZoneIndex);
    ShowTimesInZone();
    frame.m_alarms->RefreshList();
    frame.PostMessage(WM_REFRESH_ALL_WINDOWS);
}

void CheckCleardown(CMainFrame&) {
    pArkwellClient->SetParam(Param::CheckClearDown);
    pArkwellClient->SetParam(Param::SendQuotesAnew);
}

void LimitHotLists(CMainFrame& frame) {
    pArkwellClient->SetParam(Param::HotlistItems, uintptr_t(Globals().m_nHotlistItems));
    frame.PostMessage(WM_REFRESH_ALL_WINDOWS);
}

template <auto notice> void Tell(CMainFrame& frame) { TellViews(frame.ChildViews(), notice); }
template <bool interestSymbol> void TellOptions(CMainFrame& frame) {
    TellViews(frame.ChildViews(), [](CQView& view) { view.OnOptionSettingsChanged(interestSymbol); });
}

constexpr struct {
    PreferenceEffect effect;
    void (*run)(CMainFrame& frame);
} kEffects[] = {
    {kSetCaches, [](CMainFrame&) { Prefs().HandOverCacheTimes(); }},
    {kRetitleFrame, [](CMainFrame& frame) { frame.UpdateTitle(); }},
    {kRetitleWindows, Tell<&CQView::OnTitleFormatChanged>},
    {kTrimRecentSymbols, [](CMainFrame& frame) { frame.m_expression->TrimRecentSymbols(Prefs().m_nMRUMax); }},
    {kRefreshWindows, [](CMainFrame& frame) { frame.PostMessage(WM_REFRESH_ALL_WINDOWS); }},
    {kSetLeadingZeros, SetLeadingZeros},
    {kRelayoutCharts, [](CMainFrame& frame) { frame.SendMessage(WM_RELAYOUT_CHARTS); }},
    {kSetRightMargin, Tell<&CQView::OnRightMarginChanged>},
    {kSetWallpaper, [](CMainFrame& frame) { frame.m_wallpaper.Set(Prefs().m_bUseWallpaper, std::string(Prefs().m_strWallpaperPath)); }},
    {kRestaleDepth, RestaleDepth},
    {kSetTimeZone, SetTimeZone},
    {kAskInterestRate, TellOptions<true>},
    {kRepriceOptions, TellOptions<false>},
    {kCheckCleardown, CheckCleardown},
    {kLimitHotLists, LimitHotLists},
};

bool AskToTestEmail() {
    return AfxMessageBox("Email settings were changed, but not tested\r\nand shown to be correct. We recommend you return\r\nto the Email "
                         "Preferences page and test email now,\r\nbefore using the alert-email delivery feature.\r\n\r\nGo there now?",
                         MB_YESNO, "New Email Settings Not Tested Yet")
           == IDYES;
}

struct Opener {
    UINT id;
    OptionsPage page;
};
constexpr Opener kCommands[] = {
    {ID_PREFERENCES, kFirstPage}, {ID_ALERT_PREFERENCES, kAlertManagementPage}, {ID_EMAIL_PREFERENCES, kEmailPage}};
constexpr Opener kMessages[] = {{WM_SHOW_EMAIL_OPTIONS, kEmailPage}, {WM_SHOW_DELIVERY_OPTIONS, kAlertDeliveryPage}};

} // namespace

PreferenceCommands::PreferenceCommands(CMainFrame& frame) : FramePart(frame) {
    const auto show = [this](WPARAM page) {
        ShowOptionsSheet(page);
        return TRUE;
    };
    for (const Opener& row : kCommands) BindCommand(row.id, row.id, CN_COMMAND, [=](UINT) { return show(row.page); });
    for (const Opener& row : kMessages) BindMessage(row.id, [=](WPARAM, LPARAM) { return show(row.page); });
    BindMessage(WM_SHOW_OPTIONS_SHEET, [=](WPARAM page, LPARAM) { return show(page); });
    BindMessage(WM_RELAYOUT_CHARTS, [this](WPARAM, LPARAM) {
        TellViews(m_frame.ChildViews(), &CQView::OnChartDisplayChanged);
        return TRUE;
    });
    OnMessage(WM_PREFERENCES_CHANGED, &PreferenceCommands::OnChanged);
}

void PreferenceCommands::ShowOptionsSheet(WPARAM page) {
    if (m_sheet) return m_sheet->SelectPageById(page);
    CMainPropertySheet sheet(&m_frame);
    sheet.SelectPageById(page);
    m_sheet = &sheet;
    const int answer = sheet.DoModal();
    m_sheet = nullptr;
    if (answer != IDOK) return;
    CGlobalsHelper::SetQuillmodCacheSettings(Globals().m_nCacheTimeoutSecs, Globals().m_nCacheSizeMB);
    if (sheet.NeedsEmailTest() && AskToTestEmail()) m_frame.PostMessage(WM_SHOW_EMAIL_OPTIONS);
}

LRESULT PreferenceCommands::OnChanged(WPARAM effects, LPARAM) {
    for (const auto& row : kEffects)
        if (effects & row.effect) row.run(m_frame);
    return TRUE;
}
