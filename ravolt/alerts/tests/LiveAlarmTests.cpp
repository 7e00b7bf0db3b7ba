// Alerts in the main frame on a running market.
#include "market/rules/Listings.h"
#include "market/rules/TradingDay.h"
#include "platform/core/include/Clock.h"
#include "platform/ui/include/MessageBoxHook.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/style/Style.h"
#include "ravolt/alerts/AlarmCheck.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmDialog.h"
#include "ravolt/alerts/AlarmFile.h"
#include "ravolt/alerts/AlarmList.h"
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/alerts/AlarmTree.h"
#include "ravolt/alerts/MailQueue.h"
#include "ravolt/alerts/tests/TestAlarms.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/commands.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/frame/AlarmDelivery.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/tests/LiveFrame.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/Pump.h"
#include "tests/support/Shell.h"
#include "tests/support/TestMailServer.h"

using namespace testing;

namespace {

using D = CDlgAlarmManual;
constexpr UINT kAlarmDialog = 596;

class LiveAlarms : public Test {
protected:
    void SetUp() override {
        if (RunsInOwnProcess()) GTEST_SKIP() << "it has run in a process of its own";
        ASSERT_TRUE(WritePrivateProfileString("open", "player", "/bin/true", "shell.ini"));
        app.emplace("test");
        ASSERT_TRUE(live.emplace().WaitUntilReady());
        ASSERT_TRUE(Wait([] { return AlarmManager(); })); // it comes a turn later
        app->m_pMainWnd = live->frame;
        live->frame->SetForegroundWindow();
    }
    void TearDown() override {
        if (!live) return;
        Frame().SetWorkspaceDirty(false);
        app->m_pMainWnd = nullptr;
        EXPECT_TRUE(live->Close());
    }
    static CAlarmManager& Manager() { return *AlarmManager(); }
    static bool Wait(const std::function<bool()>& state) { return PumpFor(kPatience, state); }
    static CAlarm Unseen(CAlarm alarm) { // by mail only, which waits for ever
        Prefs().m_strMailServer = "127.0.0.1", Prefs().m_nMailPort = 1, Prefs().m_strMailRecipients = "me@example.org";
        alarm.m_dwEvent = ALARM_EVENT_EMAIL;
        return alarm;
    }
    // Lets `begin` open the alert's dialog, and returns when `work` has ended it.
    static void InDialog(const std::function<void()>& begin, const std::function<void(CDialog&)>& work) {
        bool worked = false;
        HWND window = 0;
        drive::OnNextDialog(kAlarmDialog, [&](CDialog& dialog) {
            window = dialog.m_hWnd;
            work(dialog);
            worked = true;
        });
        begin();
        ASSERT_TRUE(Wait([&] { return worked && !IsWindow(window); }));
    }
    AlarmTree& Tree() const { return *live->frame->m_alarms->List()->Tree(); }
    std::string Outline(HTREEITEM parent = nullptr) const {
        std::string text;
        for (HTREEITEM item = Tree().GetChildItem(parent); item; item = Tree().GetNextSiblingItem(item))
            text += Tree().GetItemText(item) + (Tree().ItemHasChildren(item) ? "{" + Outline(item) + "}" : ";");
        return text;
    }

    std::optional<CWinApp> app;
    std::optional<LiveFrame> live;
};

} // namespace

TEST_F(LiveAlarms, FireAtTheMarketsOwnFirstTradeAlsoAfterAnOutage) {
    const AlarmQuote quote("BUSY");
    ASSERT_TRUE(Wait([&] { return quote.Set()->GetExactValue(Snap::Last) && quote.Set()->GetExactValue(Snap::Ticks); }));
    pArkwellClient->Invoke(kInvokeSnapshots); // of a trade that is still to be told, the alarms would hear once they are armed
    const auto tradesSoFar = size_t(*quote.Set()->GetExactValue(Snap::Ticks));
    const int64_t last = std::llround(*quote.Set()->GetExactValue(Snap::Last) * 100);
    for (int step = -3; step <= 3; ++step)
        for (const AlarmCondition condition : {kAtOrAbove, kAtOrBelow})
            Manager().AddAlarm("BUSY", Unseen(AlarmAt(condition, PriceToText64(last + step, kPriceDecimal2).c_str())));
    ASSERT_TRUE(Wait([&] { return *quote.Set()->GetExactValue(Snap::Ticks) >= double(tradesSoFar + 5); }));
    const auto tradesNow = size_t(*quote.Set()->GetExactValue(Snap::Ticks));
    pArkwellClient->Invoke(kInvokeSnapshots);

    const Listing listing = Listings(1).Find("BUSY", Now()).value();
    TradingDay day(listing, DayOfNumber(20120307));
    std::vector<int64_t> prices;
    day.Trades(day.Open(), day.Close(), false, [&](const Trade& trade) { prices.push_back(trade.price); });
    ASSERT_EQ(prices[tradesSoFar - 1], last);
    const std::span trades(prices.data() + tradesSoFar, tradesNow - tradesSoFar);
    for (const CAlarm& alarm : AllAlarms(Manager())) {
        const auto first = std::ranges::find_if(trades, [&](int64_t price) {
            return alarm.m_nCondition == kAtOrAbove ? price >= alarm.m_dwTarget : price <= alarm.m_dwTarget;
        });
        EXPECT_EQ(alarm.m_dwTriggerValue, first == trades.end() ? 0 : *first) << alarm.GetConditionText() << alarm.TargetText("");
    }

    // Yesterday's close never changes, so only the first quote after the outage can fire it.
    const AlarmId waiting = Manager().AddAlarm("BUSY", Unseen(AlarmAt(kAtOrAbove, "0", Snap::PreviousClose)));
    live->Market().Kill();
    live->Market().Start();
    EXPECT_TRUE(Wait([&] { return !Manager().Find(waiting)->IsPending(); }));
}

TEST_F(LiveAlarms, EveryFieldThatHasAValueFires) {
    std::map<AlarmId, FieldId> fields;
    for (const QuoteField* field : QuoteFields())
        if (field->AllowsAlerts() || field->name == std::string("Moving Average, 50 Day"))
            fields[Manager().AddAlarm(
                "BUSY",
                Unseen({.m_nField = field->id, .m_nCondition = kAtOrBelow, .m_nPriceType = kPriceWhole, .m_dwTarget = INT32_MAX}))] =
                field->id;
    EXPECT_GE(fields.size(), 78u);
    const AlarmQuote quote("BUSY");
    ASSERT_TRUE(Wait([&] { return quote.Set()->GetExactValue(Snap::Trade5).has_value(); }));
    const auto silent = [&] {
        std::vector<std::string> names;
        for (const auto& [id, field] : fields)
            if ((IsServerDefinedQuoteField(field) || quote.Set()->GetExactValue(field)) && Manager().Find(id)->IsPending())
                names.push_back(FindQuoteField(field).name);
        return names;
    };
    Wait([&] { return silent().empty(); });
    EXPECT_THAT(silent(), IsEmpty());
}

TEST_F(LiveAlarms, TheDialogKeepsBadInputAndAddsWhatIsGood) {
    const std::array<const char*, 3> bad[] = {{"", "5", "Enter a symbol."},
                                              {"IBM", "-5", "A stock's price is always above 0."},
                                              {"IBM", "+5", "Enter the price itself, without a plus."},
                                              {"ZZNONE", "5", "Symbol not found."},
                                              {"XYZ - IBM", "5", "A formula has no quote. Enter a single symbol."},
                                              {"IBM", "", "Enter a number as the target."},
                                              {"IBM", "90,5", "Enter a number as the target. Write it as 1234.5 or 1,234.5."},
                                              {"IBM", "99999999999", "The target is outside the range of this field."}};
    InDialog([] { drive::Command(ID_ADD_ALERT); },
             [&](CDialog& dialog) {
                 drive::Set(dialog, D::kComment, "kept");
                 for (const auto& [symbol, target, complaint] : bad) {
                     drive::Set(dialog, D::kSymbol, symbol), drive::Set(dialog, D::kTarget, target);
                     dialog.SendMessage(WM_COMMAND, IDOK);
                     ASSERT_TRUE(Wait([&] { return dialog.IsWindowVisible(); })); // it is gone while the symbol's quote is awaited
                     if (live->boxes.empty()) live->boxes.push_back(drive::Get(dialog, D::kComplaint));
                     EXPECT_THAT(std::exchange(live->boxes, {}), ElementsAre(complaint));
                 }
                 drive::Set(dialog, D::kSoundFile, "/no/such.wav");
                 dialog.SendMessage(WM_COMMAND, IDOK);
                 EXPECT_THAT(std::exchange(live->boxes, {}), ElementsAre("There is no such sound:\r\n/no/such.wav"));
                 drive::Set(dialog, D::kSoundFile, "SystemExclamation");
                 drive::Set(dialog, D::kSymbol, "newco"), drive::Select(dialog, D::kField, "Net"),
                     drive::Select(dialog, D::kDirection, "#1");
                 drive::Set(dialog, D::kTarget, "-99.5");
                 EXPECT_EQ(dialog.GetWindowText(), "Untriggered Alert on NEWCO");
                 dialog.SendMessage(WM_COMMAND, IDOK);
             });
    ASSERT_TRUE(Wait([] { return !Manager().Symbols().empty(); }));
    InDialog([] { drive::Command(ID_ADD_ALERT); }, [](CDialog& dialog) { dialog.SendMessage(WM_CLOSE); });
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EXPECT_THAT(Outline(), MatchesRegex("Triggered Alerts;Alerts\\{[A-Z]+:NEWCO \\(NEWCO Common Stock\\)\\{Net <= -99.50   kept;\\}\\}"));

    for (const bool dark : {true, false}) {
        UsePalette(dark);
        EXPECT_EQ(drive::Pixel(Tree(), Tree().GetClientRect().CenterPoint()), GetSysColor(COLOR_WINDOW)) << "dark: " << dark;
    }
}

TEST_F(LiveAlarms, CtrlAAddsOneForTheSymbolJustEntered) {
    ExpressionBar& bar = *live->frame->m_expression;
    bar.ForwardKey('I');
    for (const char* key : {"B", "M", "Return"}) drive::Key(key), EndTurn();
    InDialog([] { drive::Key("Ctrl+A"); },
             [](CDialog& dialog) {
                 EXPECT_THAT(drive::Get(dialog, D::kSymbol), EndsWith("IBM"));
                 dialog.SendMessage(WM_CLOSE);
             });
}

TEST_F(LiveAlarms, AChartAddsThemByItsMenuAndByShiftClick) {
    CDocTemplate charts(kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>());
    auto& chart = static_cast<EChartView&>(*charts.OpenDocumentFile("XYZ,5")->Views()[0]);
    ASSERT_TRUE(Wait([&] { return chart.GetCurve(0) && chart.GetCurve(0)->GetMaxDoubleInField(chart.GetCurve(0)->m_ixHigh) > 0; }));
    InDialog([&] { chart.PostMessage(WM_COMMAND, ID_CHART_ADD_ALERT); },
             [](CDialog& dialog) {
                 EXPECT_THAT(ParseDouble(drive::Get(dialog, D::kTarget)), DoubleNear(43.7, 1));
                 for (const auto& [target, proposed] : {std::pair("900", "At or Above ( >= )"), {"1", "At or Below ( <= )"}}) {
                     drive::Set(dialog, D::kTarget, target);
                     EXPECT_EQ(drive::Get(dialog, D::kDirection), proposed);
                 }
                 dialog.SendMessage(WM_COMMAND, IDOK);
             });
    InDialog([&] { chart.PostMessage(WM_COMMAND, ID_CHART_ADD_ALERT); },
             [](CDialog& dialog) {
                 drive::Select(dialog, D::kDirection, "#0");
                 drive::Set(dialog, D::kTarget, "3"); // he has chosen himself
                 dialog.SendMessage(WM_COMMAND, IDOK);
             });
    InDialog([&] { chart.PostMessage(WM_COMMAND, ID_CHART_ADD_ALERT); },
             [](CDialog& dialog) {
                 drive::Set(dialog, D::kTarget, "50");
                 drive::Set(dialog, D::kSymbol, "$INDU"); // which stands above it, and Enter follows at once
                 dialog.SendMessage(WM_COMMAND, IDOK);
             });
    InDialog([&] { chart.PostMessage(WM_COMMAND, ID_CHART_ADD_ALERT); },
             [](CDialog& dialog) {
                 const auto target = [&] { return drive::Get(dialog, D::kTarget); };
                 drive::Set(dialog, D::kSymbol, "IBM");
                 dialog.SendMessage(WM_COMMAND, IDOK); // he sees its price first
                 EXPECT_TRUE(Wait([&] { return ParseDouble(target()) > 80; })) << target();
                 drive::Select(dialog, D::kField, "Volume");
                 EXPECT_TRUE(Wait([&] { return target().find(',') != std::string::npos; })) << target();
                 drive::Set(dialog, D::kTarget, "7");
                 drive::Select(dialog, D::kField, "Last");
                 EXPECT_EQ(target(), "7");
                 dialog.SendMessage(WM_CLOSE);
             });
    const CDataPane& pane = *chart.GetPane(0);
    const CPoint point = pane.GetRect().CenterPoint();
    chart.SendMessage(WM_LBUTTONDOWN, 0, MAKELONG(WORD(point.x), WORD(point.y)));
    chart.SendMessage(WM_LBUTTONUP, MK_SHIFT, MAKELONG(WORD(point.x), WORD(point.y))); // with that of the next word: no dialog comes
    const auto shiftClick = [&] {
        for (const UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP})
            chart.SendMessage(message, MK_SHIFT, MAKELONG(WORD(point.x), WORD(point.y)));
    };
    InDialog(shiftClick, [&](CDialog& dialog) {
        EXPECT_NEAR(ParseDouble(drive::Get(dialog, D::kTarget)), pane.GetVScale()->ValueFromY(pane.ToPanePoint(point).y), 0.02);
        dialog.SendMessage(WM_CLOSE);
    });
    chart.m_cursor.SetCursorTracking(true); // with Ctrl the click selects bars, and no dialog comes
    for (const UINT message : {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP})
        chart.SendMessage(message, MK_SHIFT | MK_CONTROL, MAKELONG(WORD(point.x), WORD(point.y)));
    EXPECT_EQ(chart.m_selection.GetCount(), 1);
    for (int click = 0; click < 2; ++click) chart.GetCurve(0)->AddAlerts({2.004, 900});
    std::vector<std::string> added;
    for (const CAlarm& alarm : AllAlarms(Manager())) added.push_back(alarm.GetConditionText() + alarm.TargetText(""));
    EXPECT_THAT(added, UnorderedElementsAre("<=1.00", ">=3.00", "<=50.00", "<=2.00", ">=900.00"));
    chart.GetParentFrame()->DestroyWindow();
}

TEST_F(LiveAlarms, AreShownMailedAndListedOnce) {
    TestMailServer server;
    CAlarm alarm = Unseen(AlarmAt(kAtOrAbove, "1"));
    Prefs().m_nMailPort = server.Port();
    alarm.SetDelivery(ALARM_EVENT_DIALOG, true);
    alarm.m_strComment = "Sell two thirds of this at once, the fund needs the money before noon; ask Tom in Boston first";
    AlarmId id = 0;
    InDialog([&] { id = Manager().AddAlarm("BUSY", alarm); },
             [&](CDialog& dialog) {
                 EXPECT_EQ(drive::Get(dialog, D::kLongComment), alarm.m_strComment);
                 EXPECT_EQ(dialog.GetWindowText(), "Triggered Alert on BUSY");
                 EXPECT_EQ(drive::Get(dialog, D::kTriggerValue), Manager().Find(id)->TriggerValueText(""));
                 EXPECT_THAT(drive::Get(dialog, D::kHeadline), HasSubstr(", at or above 1.00, "));
                 EXPECT_THAT(drive::Get(dialog, D::kTriggerTime), StartsWith("11:0"));
                 drive::Set(dialog, D::kTarget, "9000");
                 EXPECT_EQ(dialog.GetDefID(), D::IDREARM);
                 drive::Click(dialog, D::IDREARM);
                 EXPECT_TRUE(Manager().Find(id)->IsPending()); // before its loop has ended
             });
    EXPECT_EQ(Manager().Find(id)->Target(), 9000);

    // It fires while it is being edited, and Esc does not rearm it.
    InDialog([&] { ShowAlarm(id, kOpenAlertDialog); },
             [&](CDialog& dialog) {
                 ASSERT_TRUE(Wait([&] { return Manager().Trigger(id), !Manager().Find(id)->IsPending(); }));
                 drive::Set(dialog, D::kComment, "edited");
                 dialog.SendMessage(WM_COMMAND, IDOK);
             });
    InDialog([&] { live->frame->SetForegroundWindow(); },
             [](CDialog& dialog) {
                 EXPECT_THAT(drive::Get(dialog, D::kHeadline), HasSubstr(", only a trial, "));
                 dialog.SendMessage(WM_COMMAND, IDCANCEL);
             });
    ASSERT_TRUE(Wait([&] { return Manager().Find(id)->m_state == AlarmState::kSeen; }));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EXPECT_THAT(Outline(),
                MatchesRegex("Triggered Alerts\\{BUSY \\(.*\\)\\{Last >= 9000.00 \\(only a trial, 11:0.:..\\)  edited;\\}\\}Alerts;"));
    ASSERT_TRUE(Wait([&] { return server.Mails().size() == 2; }));
    EXPECT_THAT(server.Mails()[0], ContainsRegex("\nLink: https?://127.0.0.1:[0-9]+/quote.symbols=BUSY\n"));

    // It is deleted in the list under its own dialog, which makes it anew.
    InDialog([&] { ShowAlarm(id, kOpenAlertDialog); },
             [&](CDialog& dialog) {
                 Tree().SelectItem(Tree().GetParentItem(Tree().ItemOf(id)));
                 Tree().NoteTouch();
                 Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
                 EXPECT_EQ(Outline(), "Triggered Alerts;Alerts;");
                 drive::Click(dialog, D::IDREARM);
             });
    EXPECT_EQ(Outline(), "Triggered Alerts;Alerts{BUSY (BUSY Common Stock){Last >= 9000.00  edited;}}");
    EXPECT_THAT(live->boxes, IsEmpty());
}

TEST_F(LiveAlarms, ThoseOfTodayAreToldBeforeThoseOfYesterday) {
    const ETime now = pArkwellClient->GetServerETime();
    CAlarmSymbol stored{"XYZ"};
    for (const auto& [target, fired] : {std::pair("1", ETime(now - ETime::kDay)), {"2", now}}) {
        CAlarm alarm = AlarmAt(kAtOrAbove, target);
        alarm.m_state = AlarmState::kFired;
        alarm.m_tTriggered = fired;
        stored.m_alarms.emplace(AlarmId(stored.m_alarms.size()), alarm);
    }
    ASSERT_TRUE(WriteAlarmFile(Manager().Path(), std::vector<const CAlarmSymbol*>{&stored}));
    InDialog([] { EXPECT_TRUE(Manager().Load()); },
             [](CDialog& dialog) {
                 EXPECT_EQ(dialog.GetDlgItemText(D::kTarget), "2.00");
                 Manager().DeleteAlarms(Manager().Select(false));
             });
}

TEST_F(LiveAlarms, StandInTheOrderOfTheirTargets) {
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    AlarmId last = 0;
    for (const char* target : {"2000", "999", "1000", "10000.25"}) last = Manager().AddAlarm("BUSY", AlarmAt(kAtOrAbove, target));
    Manager().AddAlarm("BUSY", AlarmAt(kAtOrBelow, "1"));
    const auto listed = [&] { return Outline(Tree().GetParentItem(Tree().ItemOf(last))); };
    EXPECT_EQ(listed(), "Last <= 1.00  ;Last >= 999.00  ;Last >= 1000.00  ;Last >= 2000.00  ;Last >= 10000.25  ;");
    CAlarm changed = *Manager().Find(last);
    ASSERT_TRUE(changed.SetTarget("1500"));
    Manager().Rearm(changed);
    EXPECT_EQ(listed(), "Last <= 1.00  ;Last >= 999.00  ;Last >= 1000.00  ;Last >= 1500.00  ;Last >= 2000.00  ;");
}

TEST_F(LiveAlarms, DeleteGoesOnBesideTheOneThatHasGone) {
    std::vector<AlarmId> waiting;
    for (const auto& [symbol, target] : {std::pair("BUSY", "1"), {"IBM", "2"}, {"IBM", "3"}, {"XYZ", "4"}})
        waiting.push_back(Manager().AddAlarm(symbol, AlarmAt(kAtOrBelow, target)));
    const AlarmId fired = Manager().AddAlarm("ABC", AlarmAt(kAtOrAbove, "1"));
    ASSERT_TRUE(Wait([&] { return !Manager().Find(fired)->IsPending(); }));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    const auto deleteFrom = [&](AlarmId id, int times) {
        std::vector<std::string> chosen;
        for (Tree().SelectItem(Tree().ItemOf(id)); times > 0; --times) {
            chosen.push_back(Trim(Tree().GetItemText(Tree().GetSelectedItem())));
            Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
            EndTurn();
        }
        return chosen;
    };
    std::string question;
    drive::OnNextMessageBox(IDYES, &question);
    EXPECT_THAT(deleteFrom(fired, 2), ElementsAre(StartsWith("Last >= 1.00"), "Triggered Alerts")); // and not one that waits
    EXPECT_THAT(question, AllOf(HasSubstr("you haven't seen it yet"), HasSubstr("ABC"), HasSubstr("Last >= 1.00")));
    EXPECT_EQ(AllAlarms(Manager()).size(), 4u);

    std::vector<std::string> questions; // where the next one is another symbol's
    int given = IDNO;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) { return questions.push_back(text), answer = given, true; });
    EXPECT_THAT(deleteFrom(waiting[2], 3), ElementsAre("Last <= 3.00", "Last <= 2.00", "Last <= 4.00"));
    EXPECT_THAT(questions, ElementsAre(HasSubstr("XYZ")));
    EXPECT_EQ(AllAlarms(Manager()).size(), 2u);
    given = IDYES;
    EXPECT_THAT(deleteFrom(waiting[3], 2), ElementsAre("Last <= 4.00", "Last <= 1.00"));
    EXPECT_THAT(questions, ElementsAre(HasSubstr("XYZ"), HasSubstr("XYZ"), HasSubstr("BUSY")));
    EXPECT_TRUE(AllAlarms(Manager()).empty());

    const AlarmId first = Manager().AddAlarm("IBM", AlarmAt(kAtOrBelow, "1"));
    CAlarm commented = AlarmAt(kAtOrBelow, "2");
    commented.m_strComment = "mine";
    const AlarmId last = Manager().AddAlarm("IBM", commented);
    EndTurn();
    questions.clear();
    given = IDNO;
    Tree().NoteTouch();
    deleteFrom(first, 2);
    Tree().SendMessage(WM_KEYDOWN, VK_DOWN); // which leads to no other
    Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
    EXPECT_THAT(questions, ElementsAre(HasSubstr("mine"), HasSubstr("mine")));
    Manager().DeleteAlarms({last});
    EndTurn();
    SetMessageBoxHook({});

    const AlarmId late = Manager().AddAlarm("IBM", AlarmAt(kAtOrBelow, "1"));
    EndTurn();
    Tree().SelectItem(Tree().GetRootItem());
    Manager().Trigger(late);
    ASSERT_TRUE(Wait([&] { return !Manager().Find(late)->IsPending(); }));
    EndTurn();
    EXPECT_EQ(Tree().GetItemText(Tree().GetSelectedItem()), "Triggered Alerts") << "and not the one that has just fired";

    std::vector<AlarmId> ofOneSymbol;
    for (int target = 1; target <= 25; ++target)
        ofOneSymbol.push_back(Manager().AddAlarm("IBM", AlarmAt(kAtOrBelow, Format("%d", target).c_str())));
    const AlarmId below = Manager().AddAlarm("XYZ", AlarmAt(kAtOrBelow, "4"));
    EndTurn();
    Tree().SelectItem(Tree().GetParentItem(Tree().ItemOf(ofOneSymbol[0])));
    Manager().DeleteAlarms(ofOneSymbol);
    EndTurn();
    EXPECT_EQ(Tree().GetSelectedItem(), Tree().ItemOf(below));
}

TEST_F(LiveAlarms, AClickBesideTheRowsChoosesNone) {
    const AlarmId id = Manager().AddAlarm("IBM", AlarmAt(kAtOrBelow, "1"));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EndTurn();
    Tree().SelectItem(Tree().ItemOf(id));
    Tree().NoteTouch();
    drive::Mouse(Tree(), "click", {Tree().GetClientRect().right / 2, Tree().GetClientRect().bottom - 5});
    Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
    EndTurn();
    EXPECT_THAT(live->boxes, ElementsAre(StartsWith("Delete this alert?")));
    EXPECT_TRUE(Manager().Find(id));
}

TEST_F(LiveAlarms, OneThatFiresUnderTheQuestionIsNotDeletedWithTheOthers) {
    const AlarmQuote quote("IBM");
    ASSERT_TRUE(Wait([&] { return quote.Set()->GetExactValue(Snap::Last).has_value(); })); // so that it fires at once
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    for (const bool byMenu : {false, true}) {
        Manager().DeleteAlarms(Manager().Select(false));
        const AlarmId fires = Manager().AddAlarm("IBM", Unseen(AlarmAt(kAtOrBelow, "1")));
        for (const char* target : {"2", "3"}) Manager().AddAlarm("IBM", Unseen(AlarmAt(kAtOrBelow, target)));
        EndTurn();
        Tree().SelectItem(Tree().GetParentItem(Tree().ItemOf(fires)));
        SetMessageBoxHook([&](const std::string&, UINT, int& answer) { return Manager().Trigger(fires), answer = IDYES, true; });
        byMenu ? live->frame->SendMessage(WM_COMMAND, ID_DELETE_ALL_ALERTS) : Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
        SetMessageBoxHook({});
        EXPECT_THAT(AllAlarms(Manager()), ElementsAre(testing::Field(&CAlarm::m_id, fires))) << byMenu;
    }
}

// A click that is on its way would hit another one.
TEST_F(LiveAlarms, ThoseInViewStayThereWhileOthersFire) {
    std::vector<AlarmId> alarms;
    for (int target = 1; target <= 40; ++target)
        alarms.push_back(Manager().AddAlarm(target % 2 ? "IBM" : "XYZ", Unseen(AlarmAt(kAtOrBelow, Format("%d", target).c_str()))));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EndTurn();
    const HTREEITEM seen = Tree().ItemOf(alarms.back());
    Tree().SelectItem(seen);
    Tree().EnsureVisible(seen);
    CRect before, after;
    ASSERT_TRUE(Tree().GetItemRect(seen, before, FALSE));
    for (const AlarmId id : {alarms[0], alarms[2], alarms[4]}) Manager().Trigger(id);
    ASSERT_TRUE(Wait([&] { return Manager().Fired().size() == 3; }));
    EndTurn();
    EXPECT_TRUE(Tree().GetItemRect(seen, after, FALSE));
    EXPECT_EQ(after.top, before.top);

    Tree().SelectItem(Tree().ItemOf(alarms[6])); // nor does the list follow the one that is chosen
    Tree().EnsureVisible(seen);
    EXPECT_TRUE(Tree().GetItemRect(seen, before, FALSE));
    Manager().Trigger(alarms[6]);
    ASSERT_TRUE(Wait([&] { return Manager().Fired().size() == 4; }));
    EndTurn();
    EXPECT_TRUE(Tree().GetItemRect(seen, after, FALSE));
    EXPECT_EQ(after.top, before.top);

    const CPoint mouse = GetCursorPos(); // now above the list, as in the main window
    Tree().GetParent()->SetWindowPos(nullptr, mouse.x - 100, mouse.y + 200, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    Manager().Trigger(alarms[8]);
    ASSERT_TRUE(Wait([&] { return Manager().Fired().size() == 5; }));
    EndTurn();
    EXPECT_TRUE(Tree().GetItemRect(seen, after, FALSE));
    EXPECT_EQ(after.top, before.top);
}

TEST_F(LiveAlarms, AClickBehindTheWheelMeansWhatStandsThereNow) {
    std::vector<AlarmId> alarms;
    for (int target = 1; target <= 40; ++target)
        alarms.push_back(Manager().AddAlarm("IBM", Unseen(AlarmAt(kAtOrBelow, Format("%d", target).c_str()))));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EndTurn();
    Manager().Trigger(alarms[0]);
    ASSERT_TRUE(Wait([&] { return Manager().Fired().size() == 1; }));
    Tree().SendMessage(WM_MOUSEWHEEL, MAKELONG(0, WORD(-120)), 0);
    const HTREEITEM seen = Tree().ItemOf(alarms.back());
    Tree().EnsureVisible(seen);
    CRect row;
    ASSERT_TRUE(Tree().GetItemRect(seen, row, FALSE));
    EXPECT_EQ(Tree().MeantBy(row.CenterPoint()), seen);
}

TEST_F(LiveAlarms, AClickOnItsWayMeansWhatStoodThereUnlessHeHasMovedItHimself) {
    const AlarmQuote quote("IBM");
    ASSERT_TRUE(Wait([&] { return quote.Set()->GetExactValue(Snap::Last).has_value(); })); // so that they fire at once
    std::vector<AlarmId> alarms;
    for (int target = 1; target <= 30; ++target) alarms.push_back(Manager().AddAlarm("IBM", Unseen(AlarmAt(kAtOrBelow, "1"))));
    const AlarmId other = Manager().AddAlarm("ABC", Unseen(AlarmAt(kAtOrBelow, "1")));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EndTurn();
    const HTREEITEM title = Tree().GetParentItem(Tree().ItemOf(other));
    const auto placeOf = [&](HTREEITEM item) {
        CRect row;
        EXPECT_TRUE(Tree().GetItemRect(item, row, FALSE));
        return row.CenterPoint();
    };
    const CPoint aimed = placeOf(title);
    for (const AlarmId id : {alarms[0], alarms[1]}) {
        Manager().Trigger(id);
        EndTurn();
        ASSERT_NE(Tree().HitTest(aimed), title);
        EXPECT_EQ(Tree().MeantBy(aimed), title);
    }
    Tree().SendMessage(WM_LBUTTONDOWN, 0, MAKELONG(WORD(aimed.x), WORD(aimed.y)));
    EXPECT_EQ(Tree().GetSelectedItem(), title);

    std::string asked; // he may have meant what had come there
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) { return asked = text, answer = IDYES, true; });
    Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
    SetMessageBoxHook({});
    EXPECT_THAT(asked, testing::HasSubstr("ABC"));
    EndTurn();
    EXPECT_EQ(Manager().Find(other), nullptr);
    EXPECT_EQ(Tree().MeantBy(aimed), Tree().HitTest(aimed));

    const CPoint last = placeOf(Tree().ItemOf(alarms[3]));
    for (size_t i = 4; i < alarms.size(); ++i) Manager().Trigger(alarms[i]); // so many that the list is filled anew
    EndTurn();
    EXPECT_EQ(Tree().MeantBy(last), Tree().ItemOf(alarms[3]));
}

TEST_F(LiveAlarms, WhoDeletesOneAfterTheOtherIsAskedWhereThoseAboveComeDown) {
    std::vector<AlarmId> alarms;
    for (int target = 900; target < 940; ++target) // none fires
        alarms.push_back(Manager().AddAlarm("IBM", Unseen(AlarmAt(kAtOrAbove, Format("%d", target).c_str()))));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EndTurn();
    std::string asked;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) { return asked = text, answer = IDYES, true; });
    for (const auto& [last, next, question] : {std::tuple(20, 19, ""), {39, 36, "Last >= 936.00"}}) {
        Tree().EnsureVisible(Tree().ItemOf(alarms[size_t(last)]));
        CRect row;
        ASSERT_TRUE(Tree().GetItemRect(Tree().ItemOf(alarms[size_t(last) - 2]), row, FALSE));
        for (int i = 0; i < 2; ++i) {
            drive::Mouse(Tree(), "click", row.CenterPoint());
            EXPECT_EQ(asked, "");
            Tree().SendMessage(WM_KEYDOWN, VK_DELETE);
            EndTurn();
        }
        EXPECT_EQ(Manager().Find(alarms[size_t(next)]), nullptr);
        EXPECT_THAT(asked, HasSubstr(question));
    }
    SetMessageBoxHook({});
}

TEST_F(LiveAlarms, TheSecondOfTwoClicksOpensTheOneThatTheFirstHasChosen) {
    std::vector<AlarmId> alarms;
    for (int target = 1; target <= 40; ++target)
        alarms.push_back(Manager().AddAlarm("IBM", AlarmAt(kAtOrBelow, Format("%d", target).c_str())));
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    EndTurn();
    CRect row;
    ASSERT_TRUE(Tree().GetItemRect(Tree().ItemOf(alarms[2]), row, FALSE));
    const LPARAM place = MAKELONG(WORD(row.CenterPoint().x), WORD(row.CenterPoint().y));
    InDialog(
        [&] {
            Tree().SendMessage(WM_LBUTTONDOWN, 0, place);
            Tree().EnsureVisible(Tree().ItemOf(alarms.back())); // as when others fire
            ASSERT_NE(Tree().AlarmOf(Tree().HitTest(row.CenterPoint())), alarms[2]);
            Tree().SendMessage(WM_LBUTTONDBLCLK, 0, place);
        },
        [&](CDialog& dialog) {
            EXPECT_EQ(dialog.GetDlgItemText(D::kTarget), "3.00");
            dialog.SendMessage(WM_COMMAND, IDCANCEL);
        });
}

TEST_F(LiveAlarms, TheirDialogWaitsForAPauseInTypingAndTakesNoneOfIt) {
    CDocTemplate charts(kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>());
    CWnd* chart = charts.OpenDocumentFile("XYZ,5")->Views()[0]->GetParentFrame();
    ExpressionBar& bar = *live->frame->m_expression;
    bar.ForwardKey('I');
    CAlarm alarm = AlarmAt(kAtOrAbove, "1");
    alarm.SetDelivery(ALARM_EVENT_DIALOG, true);
    uint64_t typed = 0, opened = 0;
    InDialog(
        [&] {
            Manager().AddAlarm("BUSY", alarm);
            ASSERT_TRUE(Wait([&] {
                drive::Key("I");
                typed = TickCount64();
                return !Manager().Fired().empty();
            }));
        },
        [&](CDialog& dialog) {
            opened = TickCount64();
            const std::string target = dialog.GetDlgItemText(D::kTarget);
            ASSERT_TRUE(Wait([&] { return dialog.IsWindowVisible(); }));
            drive::Key("7"); // he had just begun again
            PumpUntilIdle();
            EXPECT_EQ(dialog.GetDlgItemText(D::kTarget), target);
            EXPECT_TRUE(dialog.IsWindowVisible());
            dialog.SendMessage(WM_COMMAND, IDCANCEL);
        });
    EXPECT_GE(opened, typed + 1500);
    EXPECT_TRUE(Wait([&] { return bar.SymbolBox()->IsChild(CWnd::GetFocus()); }));
    PumpUntilIdle();
    EXPECT_THAT(Upper(bar.SymbolBox()->GetWindowText()), MatchesRegex("II+7"));
    chart->DestroyWindow();
}

TEST_F(LiveAlarms, OneThatFiresUnderItsOwnDialogSounds) {
    const std::string player = TempFile("player"), heard = player + ".heard";
    ASSERT_TRUE(WriteWholeFile(player, "#!/bin/sh\ntouch \"$0.heard\"\n"));
    Shell("chmod +x " + Quoted(player));
    ASSERT_TRUE(WritePrivateProfileString("open", "player", player, "shell.ini"));
    CAlarm alarm = AlarmAt(kAtOrAbove, "9000");
    alarm.SetDelivery(ALARM_EVENT_SOUND, true);
    alarm.m_strSound = player;
    const AlarmId id = Manager().AddAlarm("BUSY", alarm);
    live->frame->SendMessage(WM_COMMAND, ID_VIEW_ALERTS);
    InDialog([&] { ShowAlarm(id, kOpenAlertDialog); },
             [&](CDialog& dialog) {
                 EXPECT_TRUE(live->frame->m_alarms->List()->IsWindowEnabled());
                 Manager().Trigger(id);
                 EXPECT_TRUE(Wait([&] { return FileExists(heard); }));
                 Manager().DeleteAlarms(Manager().Select(false));
                 dialog.SendMessage(WM_CLOSE);
             });
}

TEST_F(LiveAlarms, WhatCannotBeSavedIsNotLostWithoutAWord) {
    AlarmDelivery& delivery = *live->frame->m_alarms;
    const std::string queue = delivery.Mails()->Path();
    ASSERT_TRUE(CreateFolders(queue + "/in the way"));
    const AlarmId id = Manager().AddAlarm("BUSY", Unseen(AlarmAt(kAtOrAbove, "1")));
    ASSERT_TRUE(Wait([&] { return !live->boxes.empty(); }));
    EXPECT_THAT(Manager().OwingMail(), ElementsAre(id));

    Manager().AddAlarm("BUSY", Unseen(AlarmAt(kAtOrAbove, "2")));
    ASSERT_TRUE(Wait([&] { return delivery.Mails()->Size() > 1; }));
    delivery.MayClose();
    EXPECT_THAT(live->boxes, ElementsAre(StartsWith("The waiting alert emails could not"), EndsWith("anyway, and lose them?")));

    Shell("rm -r " + Quoted(queue));
    EXPECT_TRUE(Wait([&] { return Manager().OwingMail().empty(); }));
    EXPECT_EQ(delivery.Mails()->Size(), 2u);
    EXPECT_TRUE(delivery.MayClose());
    EXPECT_EQ(live->boxes.size(), 2u);
}
