// The preferences sheet, worked as a user would, over a main frame without a data service.
#include "ravolt/settings/MainPropertySheet.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/base/Profile.h"
#include "ravolt/depth/PenaltyBox.h"
#include "ravolt/tests/QuietFrame.h"
#include "tests/support/Pump.h"
#include "tests/support/TestMailServer.h"

#include <gmock/gmock.h>

using namespace testing;
using P = Preferences;
using G = CGlobals;

namespace {

std::vector<Preference::Value> AllValues() {
    std::vector<Preference::Value> values;
    for (const PreferenceRow& row : PreferenceRows()) values.push_back(row.Get());
    return values;
}

struct FreshProfile {
    FreshProfile() {
        CRegKey::DeleteTree(kRegUser, "Software\\Zentrik");
        Prefs() = {};
    }
};

class Sheet : public Test, FreshProfile {
protected:
    Sheet() {
        Globals().m_LogonSettings.UseZentrik = Globals().m_bEnable_ExcludeMoneyFundsFromCleardown = 1;
        Prefs().Read();
        Prefs().m_bAlertDeliveryPageVisited = 1;
        m_factory = AllValues();
    }
    ~Sheet() override {
        Forget();
        Prefs().HandOverCacheTimes();
    }

    // Opens the sheet on a page, lets `work` at it, and presses the button.
    void Visit(WPARAM page, const std::function<void(CMainPropertySheet&)>& work, UINT button = IDOK) {
        PostFunction([&] {
            auto& sheet = dynamic_cast<CMainPropertySheet&>(*drive::Find("Dialog"));
            work(sheet);
            sheet.PressButton(button);
            if (!sheet.IsWindowVisible()) return;
            ADD_FAILURE() << "the sheet stays open";
            sheet.PressButton(IDCANCEL);
        });
        quiet.frame->SendMessage(WM_SHOW_OPTIONS_SHEET, page);
    }
    void Forget() {
        for (size_t i = 0; i < m_factory.size(); ++i) PreferenceRows()[i].Set(m_factory[i]);
    }
    // As after a crash: nothing is written at the end.
    void StartAnew() {
        Forget();
        Prefs().Read();
    }
    static bool IsEnabled(CWnd& sheet, UINT control) { return sheet.GetDescendantWindow(control)->IsWindowEnabled(); }

    QuietFrame quiet;
    std::vector<Preference::Value> m_factory;
};

constexpr const char* kClick = nullptr; // "#3" chooses an item, and any other text is typed
constexpr std::array kNewAlertState{30, 7, kOpenAlertWorkspace | kOpenAlertSymbol};

struct Step {
    UINT control;
    const char* input;
    Preference::Member member;
    Preference::Value value;
};

// clang-format off
const std::map<OptionsPage, std::vector<Step>> kSteps = {
    {kAlertManagementPage, {{1073, "30", &P::m_alertState, kNewAlertState}, {1074, "7", &P::m_alertState, kNewAlertState},
                            {1075, kClick, &P::m_alertState, kNewAlertState}, {1076, kClick, &P::m_alertState, kNewAlertState},
                            {1077, kClick, &P::m_alertState, kNewAlertState}}},
    {kAlertDeliveryPage, {{1153, "/sounds/bell.wav", &P::m_strDefaultAlertSound, "/sounds/bell.wav"}, {1060, kClick, &P::m_bDoSoundAlert, 0},
                          {1682, kClick, &P::m_bDoDialogAlert, 0}, {1680, kClick, &P::m_bDoEmailAlert, 1},
                          {1335, "Call\r\nme", &P::m_strMailMemo, "Call\r\nme"}}},
    {kEmailPage, {{1759, " me@a.example ", &P::m_strMailSender, "me@a.example"}, {1760, "b@b; c@c", &P::m_strMailRecipients, "b@b; c@c"},
                  {1756, "smtp.example", &P::m_strMailServer, "smtp.example"}, {1755, "465", &P::m_nMailPort, 465},
                  {1761, "6000", &P::m_nMailTimeoutMs, 6000}, {2613, kClick, &P::m_bMailUseSsl, 1}, {2611, kClick, &P::m_bMailAuthenticate, 1},
                  {2609, "me", &P::m_strMailUser, "me"}, {2610, " sesame", &P::m_strMailPassword, " sesame"}}},
    {kBrowserPage, {{1083, "http://home.example/", &P::m_strHomePage, "http://home.example/"}}},
    {kConnectionPage, {{1085, "11", &P::m_barCacheSeconds, 11}, {1086, "12", &P::m_tickCacheSeconds, 12}, {1088, "13", &P::m_snapshotCacheSeconds, 13},
                       {1715, kClick, &P::m_cacheBars, 0}, {2600, kClick, &P::m_cacheTicks, 0}, {1716, kClick, &P::m_cacheSnapshots, 0},
                       {2506, kClick, &P::m_bCloseDmAtShutdown, 0}, {2448, kClick, &P::m_bCloseDmAtShutdownAskConfirmation, 0}}},
    {kWorkspacesPage, {{1851, "#1", &P::m_nSavePromptChoice, 1}, {1851, "#1", &P::m_bSavePrompt, 0}, {2447, "#6", &P::m_nChildWindowTitleFormat, 6},
                       {1859, kClick, &P::m_bShowFullWorkspaceOnTitleBar, 1}, {1151, "2", &P::m_nMRUMax, 2}, {1284, kClick, &P::m_bExprSend, 1},
                       {1285, kClick, &P::m_bWorkspaceSend, 1}, {1286, kClick, &P::m_bExprReceive, 1}, {1287, kClick, &P::m_bWorkspaceReceive, 1}}},
    {kDisplayPage, {{1149, kClick, &G::m_bEnableVolumeAbbreviation, 0}, {1159, kClick, &P::m_bLeadingZeros, 0},
                    {1160, kClick, &G::m_bEnableSetEquityDisplayPrecisionToTwo, 0}, {1263, "15", &P::m_nBlankBars, 15},
                    {1148, kClick, &P::m_bMinimizeVScaleWidth, 1}, {2608, kClick, &P::m_bOldStyleTimeScale, uint8_t(0)}}},
    {kWallpaperPage, {{1147, kClick, &P::m_bUseWallpaper, 0}}},
    {kChartsPage, {{1796, kClick, &P::m_bRememberVerticalScaling, 0}, {1850, kClick, &P::m_bWritePerSymbolLines, 0},
                   {1924, kClick, &P::m_bMouseSelectionOfOnChartStudies, 0}, {1325, kClick, &P::m_nAutoScaleDefaultAction, 2},
                   {2593, "7", &G::m_nCdwAndSnapPane__MinUnitsVisible, 7}, {2592, kClick, &G::m_bCdwAndSnapPane__KeepVisible, 0}}},
    {kStalingPage, {{1813, kClick, &P::m_bStaling, 1}, {1800, kClick, &P::m_bAutoStaling, 0}, {1812, kClick, &P::m_bSortStaledMMs, 0}}},
    {kCompatibilityPage, {{1848, kClick, &P::m_bWorkspaceFormat3, 1}}},
    {kTimeZonePage, {{1926, "#27", &P::m_nTimeZoneIndex, 26}}},
    {kOptionMontagePage, {{2511, "$TNX", &G::m_sInterestRateSymbol, "$TNX"}, {2512, "0.125", &G::m_dSymbolInterestRateFactor, 0.125},
                          {2513, kClick, &G::m_nHowInterestRateCalculated, 0}, {2508, "3.1234567", &G::m_dUserInterestRateYearlyPercent, 3.1234567}}},
    {kMultiMinuteBarsPage, {{2602, kClick, &G::m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly, 0}}},
    {kCleardownPage, {{271, kClick, &G::m_nPreMarketAction, 1}, {2548, kClick, &G::m_nPreMarketFrom, 0}, {2551, kClick, &G::m_nPreMarketTo, 1},
                      {2572, kClick, &G::m_bExcludeOptionsFromCleardown, 0}, {2573, kClick, &G::m_bExcludeIndicesFromCleardown, 0},
                      {2574, kClick, &G::m_bExcludeMutualFundsFromCleardown, 0}, {2575, kClick, &G::m_bExcludeMoneyFundsFromCleardown, 1}}},
    {kHotListsPage, {{1087, "9", &G::m_nHotlistItems, 9}, {1088, "45", &G::m_nZentrikHotlistRefreshInterval, 45}}},
};
// clang-format on

bool Take(const Step& step, CWnd& page) {
    if (step.input == kClick) return drive::Click(page, step.control);
    return *step.input == '#' ? drive::Select(page, step.control, step.input) : drive::Set(page, step.control, step.input);
}

void ChangeEverything(CMainPropertySheet& sheet) {
    for (const auto& [id, steps] : kSteps) {
        sheet.SelectPageById(id);
        for (const Step& step : steps) EXPECT_TRUE(Take(step, *sheet.GetActivePage())) << step.control;
    }
}

void ExpectEverythingChanged() {
    for (const auto& [id, steps] : kSteps)
        for (const Step& step : steps) EXPECT_TRUE(PreferenceRows()[PreferenceIndex(step.member)].Get() == step.value) << step.control;
}

} // namespace

TEST_F(Sheet, EveryControlIsInForceAfterOKAndAfterANewStart) {
    Visit(kFirstPage, ChangeEverything);
    ExpectEverythingChanged();
    EXPECT_EQ(pArkwellClient->GetParam(Param::TickCacheSeconds), 12u);
    EXPECT_EQ(pArkwellClient->GetParam(Param::CacheSnapshots), 0u);
    EXPECT_EQ(Prefs().m_nGmtOffsetMinutes, 60);
    EXPECT_FALSE(quiet.frame->m_wallpaper.IsOn());
    EXPECT_THAT(quiet.boxes, Contains(StartsWith("Email settings were changed")));
    StartAnew();
    ExpectEverythingChanged();
}

TEST_F(Sheet, CancelAndAnIdleVisitChangeNothing) {
    Visit(kFirstPage, ChangeEverything, IDCANCEL);
    EXPECT_TRUE(AllValues() == m_factory);
    EXPECT_TRUE(quiet.frame->m_wallpaper.IsOn());

    quiet.boxes.clear();
    Prefs().m_nTimeZoneIndex = 999; // of a later version
    const auto before = AllValues();
    Visit(kFirstPage, [](CMainPropertySheet& sheet) {
        for (int page = 0; page < sheet.GetPageCount(); ++page) EXPECT_TRUE(sheet.SetActivePage(page));
    });
    EXPECT_TRUE(AllValues() == before);
    EXPECT_THAT(quiet.boxes, IsEmpty());
    StartAnew();
    EXPECT_TRUE(AllValues() == m_factory);
}

TEST_F(Sheet, OpensOnThePageAskedForWhenThereIsOne) {
    const auto opened = [this](WPARAM page) {
        std::string seen;
        Visit(page, [&](CMainPropertySheet& sheet) { seen = Format("%s of %d", sheet.GetActivePage()->Title(), sheet.GetPageCount()); });
        return seen;
    };
    EXPECT_EQ(opened(kOptionMontagePage), "Option Montage of 16");
    EXPECT_EQ(opened(8), "Alert Management of 16");
    Globals().m_LogonSettings.UseZentrik = 0;
    EXPECT_EQ(opened(kOptionMontagePage), "Alert Management of 12");
    EXPECT_EQ(opened(kStalingPage), "Level II Staling of 12");
}

TEST_F(Sheet, ValueOutOfRangeKeepsItsPageOpen) {
    const auto work = [](CMainPropertySheet& sheet) {
        drive::Set(sheet, 2593, "4");
        sheet.PressButton(IDOK);
        sheet.SelectPageById(kDisplayPage);
        EXPECT_EQ(sheet.GetActivePage()->Title(), "Charts");
    };
    Visit(kChartsPage, work, IDCANCEL);
    EXPECT_THAT(quiet.boxes, AllOf(SizeIs(2), Each("Enter an integer between 5 and 30.")));
}

TEST_F(Sheet, EnterBehindTheRatesFactorLeavesItOpen) {
    const auto work = [](CMainPropertySheet& sheet) {
        sheet.GetDescendantWindow(2512)->SetFocus();
        drive::Key("Enter");
        PumpUntilIdle();
        EXPECT_TRUE(sheet.IsWindowVisible());
    };
    Visit(kOptionMontagePage, work, IDCANCEL);
}

TEST_F(Sheet, CleardownDefaultsActAtOnceAndAreTakenBack) {
    Globals().m_tPreMarketFromTime = 17 * ETime::kHour;
    const auto work = [](CMainPropertySheet& sheet) {
        EXPECT_FALSE(IsEnabled(sheet, 2468));
        drive::Click(sheet, 587);
        EXPECT_TRUE(IsEnabled(sheet, 2468) && IsEnabled(sheet, 2551));
        EXPECT_EQ(Globals().m_tPreMarketFromTime, ETime());
        drive::Click(sheet, 2563);
        EXPECT_EQ(Globals().m_nPreMarketAction, 0);
        drive::Click(sheet, 587);
        EXPECT_EQ(Globals().m_nPreMarketAction, 1);
    };
    Visit(kCleardownPage, work, IDCANCEL);
    StartAnew();
    EXPECT_EQ(Globals().m_nPreMarketAction, 0);
    EXPECT_EQ(Globals().m_tPreMarketFromTime, 17 * ETime::kHour);

    Visit(kCleardownPage, [](CMainPropertySheet& sheet) {
        drive::Click(sheet, 271);
        const std::tm evening{.tm_sec = 4, .tm_min = 30, .tm_hour = 20, .tm_mday = 1, .tm_year = 100};
        static_cast<CDateTimeCtrl*>(sheet.GetDescendantWindow(2468))->SetTime(&evening);
    });
    StartAnew();
    EXPECT_EQ(Globals().m_tPreMarketFromTime, 20 * ETime::kHour + 30 * ETime::kMinute + 2);
}

TEST_F(Sheet, WallpaperIsTriedOutAndKeptOnlyWithOK) {
    const std::string picture = TempFolder() + "own.bmp", before = Prefs().m_strWallpaperPath;
    ASSERT_TRUE(SavePicture(*LoadBitmap("ravolt"), picture, "bmp"));
    const auto tryOut = [&](CMainPropertySheet& sheet) {
        drive::Set(sheet, 1715, "/no/such.bmp");
        drive::Click(sheet, 1717);
        EXPECT_FALSE(quiet.frame->m_wallpaper.IsOn());
        EXPECT_THAT(quiet.boxes, Contains(HasSubstr("/no/such.bmp")));
        drive::Set(sheet, 1715, picture);
        drive::Click(sheet, 1717);
        EXPECT_TRUE(quiet.frame->m_wallpaper.IsOn());
    };
    Visit(kWallpaperPage, tryOut, IDCANCEL);
    EXPECT_EQ(Prefs().m_strWallpaperPath, before);
    Visit(kWallpaperPage, tryOut);
    Prefs() = {};
    Prefs().Read();
    EXPECT_EQ(Prefs().m_strWallpaperPath, picture);
}

TEST_F(Sheet, StalingThatIsTurnedOffForgetsItsEntries) {
    const auto left = [this](UINT control, UINT button) {
        Prefs().m_bStaling = Prefs().m_bAutoStaling = 1;
        PenaltyBox().Stale({.maker = "HAND"}, Staleness::Manual);
        for (const char* maker : {"ONE", "TWO"}) PenaltyBox().Stale({.maker = maker}, Staleness::Automatic);
        const auto click = [=](CMainPropertySheet& sheet) { drive::Click(sheet, control); };
        Visit(kStalingPage, click, button);
        return PenaltyBox().Count();
    };
    EXPECT_EQ(left(1813, IDCANCEL), 3u);
    EXPECT_EQ(left(1803, IDCANCEL), 2u);
    EXPECT_EQ(left(1805, IDCANCEL), 1u);
    EXPECT_EQ(left(1800, IDOK), 1u);
    EXPECT_EQ(left(1813, IDOK), 0u);
}

TEST_F(Sheet, EmailPageBearsHalfTypedNumbersAndKnowsWhatChanged) {
    Visit(kEmailPage, [](CMainPropertySheet& sheet) {
        EXPECT_FALSE(IsEnabled(sheet, 1157));
        drive::Set(sheet, 1761, "6");
        EXPECT_TRUE(IsEnabled(sheet, 1157));
        drive::Set(sheet, 1761, "30000");
        EXPECT_FALSE(IsEnabled(sheet, 1157));
        drive::Click(sheet, 2613);
        drive::Set(sheet, 1756, "elsewhere");
        drive::Click(sheet, 1157);
        EXPECT_EQ(drive::Get(sheet, 1756), "");
    });
    EXPECT_THAT(quiet.boxes, IsEmpty());
    EXPECT_TRUE(AllValues() == m_factory);
}

TEST_F(Sheet, TestMailCountsUntilTheNextChange) {
    const TestMailServer server;
    const auto boxesAfter = [&](const char* sender, bool changeAgain) {
        quiet.boxes.clear();
        Visit(kEmailPage, [&](CMainPropertySheet& sheet) {
            drive::Set(sheet, 1759, sender);
            drive::Set(sheet, 1760, "you@b.example");
            drive::Set(sheet, 1756, "127.0.0.1");
            drive::Set(sheet, 1755, std::to_string(server.Port()));
            drive::Click(sheet, 1757);
            EXPECT_TRUE(PumpFor(60000, [&] { return !quiet.boxes.empty(); }));
            if (changeAgain) drive::Click(sheet, 2613);
        });
        return quiet.boxes;
    };
    EXPECT_THAT(boxesAfter("me@a.example", false), ElementsAre("Message sent successfully"));
    EXPECT_THAT(server.Mails(), ElementsAre(HasSubstr("Test message from Ravolt")));

    const auto boxesAfterClickOnSendEmail = [&] {
        StartAnew();
        quiet.boxes.clear();
        Visit(kAlertDeliveryPage, [](CMainPropertySheet& sheet) { drive::Click(sheet, 1680); });
        return quiet.boxes;
    };
    EXPECT_THAT(boxesAfterClickOnSendEmail(), ElementsAre(StartsWith("Be sure to configure")));
    EXPECT_THAT(boxesAfter("other@a.example", true), ElementsAre(_, StartsWith("Email settings were changed")));
    EXPECT_THAT(boxesAfterClickOnSendEmail(), IsEmpty()) << "it goes off";
    EXPECT_THAT(boxesAfterClickOnSendEmail(), ElementsAre(_, StartsWith("Email settings were changed")));
}

TEST_F(Sheet, AMissingSoundIsToldByPreviewAndOk) {
    const auto name = [](CMainPropertySheet& sheet) {
        drive::Set(sheet, 1153, "/no/such.wav");
        drive::Click(sheet, 1156);
        sheet.PressButton(IDOK);
        EXPECT_TRUE(sheet.IsWindowVisible());
    };
    Visit(kAlertDeliveryPage, name, IDCANCEL);
    EXPECT_THAT(quiet.boxes, ElementsAre(HasSubstr("/no/such.wav"), "There is no such sound:\r\n/no/such.wav"));
}

TEST_F(Sheet, FirstVisitOffersTheDeliveriesToExistingAlerts) {
    CAlarmManager alerts(TempFolder() + "Alerts.dat");
    CAlarm silent;
    silent.m_dwEvent = ALARM_EVENT_DIALOG;
    alerts.AddAlarm("XYZ", silent);
    Prefs().m_bAlertDeliveryPageVisited = 0;
    std::string question;
    drive::OnNextMessageBox(IDYES, &question);
    const auto wait = [&](CMainPropertySheet&) { EXPECT_TRUE(PumpFor(20000, [&] { return !question.empty(); })); };
    Visit(kAlertDeliveryPage, wait, IDCANCEL);
    EXPECT_THAT(question, StartsWith("Delivery of alerts by sound"));
    EXPECT_TRUE(alerts.AllDeliverBy(ALARM_EVENT_SOUND));
    EXPECT_EQ(GetProfileIntById("Alerts", "Alert Delivery Page Visited Once", 0), 1);
}

TEST_F(Sheet, PasswordFoundInTheClearIsProtectedAtOnce) {
    WriteProfileStringById("Alerts", "Password", "sesame");
    for (int start = 0; start < 2; ++start) {
        StartAnew();
        EXPECT_EQ(Prefs().m_strMailPassword, "sesame");
        std::string stored;
        EXPECT_TRUE(GetProfileStringById("Alerts", "Password", stored));
        EXPECT_THAT(stored, Not(HasSubstr("sesame")));
    }
    WriteProfileStringById("Alerts", "Password", "protected:AAAA");
    StartAnew();
    EXPECT_EQ(Prefs().m_strMailPassword, "");
}
