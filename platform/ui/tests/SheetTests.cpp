#include "platform/core/include/Services.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/PropertySheet.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/tests/FilledButton.h"
#include "tests/support/Pump.h"

#include <gtest/gtest.h>

using namespace dlg;

namespace {

struct Values {
    int32_t length = 14, upper = 70;
};

const DlgRow kRows[] = {Group("Settings"), Number(1108, "Length:", &Values::length, 1, 1000),
                        Number(1109, "Upper:", &Values::upper, 0, 100), Push(1909, "Next")};
const DlgRow kTallRows[] = {Group("List"), List(1200).Size(600, 300)};

class Page : public CPropertyPage {
public:
    Page(UINT number, const std::string& caption, std::span<const DlgRow> rows = kRows) : CPropertyPage(number, caption, rows, &values) {
        OnCommand(1909, &Page::OpenNext);
    }
    void OpenNext() { GetSheet()->SetActivePage(GetSheet()->GetActiveIndex() + 1); }
    BOOL OnInitDialog() override {
        log += "made ";
        return CPropertyPage::OnInitDialog();
    }
    void OnSetActive() override { log += "shown "; }
    void OnOK() override { log += "ok "; }
    void OnCancel() override { log += "cancel "; }
    Values values;
    std::string log;
};

class Sheet : public CPropertySheet {
public:
    Sheet() : CPropertySheet("Preferences") {
        for (Page* page : {&first, &second, &third}) AddPage(*page);
    }
    Page first{501, "First"}, second{502, "Second"}, third{503, "Third", kTallRows};
};

int Use(Sheet& sheet, const std::function<void()>& use) {
    UINT timer = 0;
    timer = SetThreadTimer(1, [&] {
        KillThreadTimer(timer);
        use();
        if (sheet.IsWindowVisible()) sheet.EndDialog(99);
    });
    return sheet.DoModal();
}

TEST(Sheets, MakePagesWhenTheyAreOpenedAndTakeTheirValuesOver) {
    Sheet sheet;
    sheet.second.values.length = 20;
    EXPECT_EQ(Use(sheet,
                  [&] {
                      EXPECT_EQ(sheet.GetActivePage(), &sheet.first);
                      EXPECT_EQ(CWnd::GetFocus(), sheet.first.GetDlgItem(1108));
                      drive::Set(sheet.first, 1108, "30");
                      EXPECT_TRUE(drive::Select(sheet, CPropertySheet::kTabs, "Second"));
                      EXPECT_EQ(sheet.first.values.length, 30); // by leaving it
                      EXPECT_FALSE(sheet.first.IsWindowVisible());
                      EXPECT_EQ(sheet.second.GetDlgItemText(1108), "20");
                      drive::Set(sheet.second, 1109, "80");
                      sheet.PressButton(IDOK);
                  }),
              IDOK);
    EXPECT_EQ(sheet.second.values.upper, 80);
    EXPECT_EQ(sheet.first.log, "made shown ok ");
    EXPECT_EQ(sheet.second.log, "made shown ok ");
    EXPECT_EQ(sheet.third.log, "");
}

TEST(Sheets, KeepThePageThatHasSomethingToCorrect) {
    Sheet sheet;
    EXPECT_EQ(Use(sheet,
                  [&] {
                      drive::Set(sheet.first, 1108, "0");
                      std::string text;
                      for (const auto& leave : std::initializer_list<std::function<void()>>{
                               [&] { drive::Select(sheet, CPropertySheet::kTabs, "#2"); }, [&] { drive::Click(sheet.first, 1909); },
                               [&] { sheet.PressButton(IDOK); }}) {
                          drive::OnNextMessageBox(IDOK, &text);
                          leave();
                          EXPECT_EQ(std::exchange(text, ""), "Enter an integer between 1 and 1000.");
                          EXPECT_EQ(sheet.GetActivePage(), &sheet.first);
                          EXPECT_TRUE(sheet.IsWindowVisible());
                      }
                      sheet.PressButton(IDCANCEL);
                  }),
              IDCANCEL);
    EXPECT_EQ(sheet.first.values.length, 14);
    EXPECT_EQ(sheet.first.log, "made shown cancel ");
}

TEST(Sheets, AreWorkedByKeys) {
    Sheet sheet;
    EXPECT_TRUE(sheet.SetActivePage(sheet.second));
    const auto press = [](UINT key, bool shift = false, bool control = false) {
        SendKeyInput(key, shift, control);
        PumpUntilIdle();
    };
    EXPECT_EQ(Use(sheet,
                  [&] {
                      EXPECT_EQ(sheet.GetActiveIndex(), 1);
                      press(VK_NEXT, false, true);
                      EXPECT_EQ(sheet.GetActiveIndex(), 2);
                      press(VK_TAB, false, true);
                      EXPECT_EQ(sheet.GetActiveIndex(), 0); // around the end
                      std::vector<UINT> stops;              // from the page to the buttons, then the tabs
                      for (int i = 0; i < 6; ++i) {
                          stops.push_back(CWnd::GetFocus() ? CWnd::GetFocus()->GetDlgCtrlID() : 0);
                          press(VK_TAB);
                      }
                      EXPECT_EQ(stops, (std::vector<UINT>{1108, 1109, 1909, IDOK, IDCANCEL, CPropertySheet::kTabs}));
                      press(VK_TAB, true);
                      press(VK_RIGHT); // on the tabs
                      EXPECT_EQ(sheet.GetActiveIndex(), 1);
                      press(VK_TAB);
                      press(VK_RETURN); // in a field
                  }),
              IDOK);
}

TEST(Sheets, APageThatKeepsEnterLeavesItToTheSheetsOwnControls) {
    Sheet sheet;
    sheet.first.m_keepsEnter = true;
    const auto use = [&] {
        for (const UINT control : {1108, 1909}) {
            sheet.first.GetDlgItem(control)->SetFocus();
            PumpUntilIdle();
            for (const CWnd* button : {sheet.GetDlgItem(IDOK), sheet.first.GetDlgItem(1909)}) EXPECT_FALSE(IsFilled(*button)) << control;
            SendKeyInput(VK_RETURN);
            PumpUntilIdle();
            EXPECT_TRUE(sheet.IsWindowVisible());
            EXPECT_EQ(sheet.GetActiveIndex(), 0);
        }
        sheet.GetDlgItem(CPropertySheet::kTabs)->SetFocus();
        PumpUntilIdle();
        EXPECT_TRUE(IsFilled(*sheet.GetDlgItem(IDOK)));
        SendKeyInput(VK_RETURN);
        PumpUntilIdle();
    };
    EXPECT_EQ(Use(sheet, use), IDOK);
}

TEST(Sheets, ListManyPagesByTheNamesOfTheMenu) {
    CPropertySheet sheet("Many");
    std::vector<std::unique_ptr<Page>> pages;
    for (const char* item : {"&Line", "Ray", "Bollinger &Bands", "Directional Movement (&ADX)", "MACD", "Volume", "RSI", "ROC", ""})
        sheet.AddPage(*pages.emplace_back(std::make_unique<Page>(600, "Notes")), item);
    ASSERT_TRUE(sheet.Create());
    PumpUntilIdle();
    const auto& list = dynamic_cast<CListBox&>(*sheet.GetDlgItem(CPropertySheet::kTabs));
    const auto press = [](const char* key) {
        drive::Key(key);
        PumpUntilIdle();
    };
    EXPECT_EQ(list.GetText(8), "Notes");
    EXPECT_EQ(CWnd::GetFocus(), &list);
    press("Down");
    EXPECT_EQ(sheet.GetActiveIndex(), 1);
    press("A"); // of no first word
    EXPECT_EQ(list.GetText(sheet.GetActiveIndex()), "Directional Movement (ADX)");
    EXPECT_EQ(CWnd::GetFocus(), &list);

    drive::Set(*sheet.GetActivePage(), 1108, "0");
    sheet.GotoDlgCtrl(sheet.GetDlgItem(CPropertySheet::kTabs));
    drive::OnNextMessageBox(IDOK);
    press("Down");
    EXPECT_EQ(sheet.GetActiveIndex(), 3);
    EXPECT_EQ(list.GetCurSel(), 3);
    sheet.DestroyWindow();
}

TEST(Sheets, HaveRoomForTheirLargestPageAndApplyOnRequest) {
    Sheet sheet;
    sheet.m_applyButton = true;
    Use(sheet, [&] {
        EXPECT_GT(sheet.GetClientRect().Width(), 600);
        EXPECT_GT(sheet.GetClientRect().Height(), 300);
        EXPECT_FALSE(sheet.GetDlgItem(CPropertySheet::kApply)->IsWindowEnabled());
        sheet.first.SetModified();
        drive::Set(sheet.first, 1108, "44");
        drive::Click(sheet, CPropertySheet::kApply);
        EXPECT_EQ(sheet.first.values.length, 44);
        EXPECT_FALSE(sheet.GetDlgItem(CPropertySheet::kApply)->IsWindowEnabled());
        EXPECT_TRUE(sheet.IsWindowVisible());
    });
}

TEST(Sheets, ScrollPagesThatAreHigherThanTheScreen) {
    std::vector<DlgRow> rows;
    for (UINT group = 0; group < 3; ++group) {
        if (!group) rows.push_back(Column()); // one column, whatever its height
        rows.push_back(Group("Group"));
        for (UINT i = 0; i < 30; ++i) rows.push_back(Text(2000 + 100 * group + i, "Text:"));
    }
    CPropertySheet sheet("Many");
    std::vector<std::unique_ptr<CPropertyPage>> pages;
    for (const char* caption : {"Quorvel\x99 -- Wave Definition",
                                "ADX",
                                "Average True Range (ATR)",
                                "Bollinger Bands",
                                "Choppiness",
                                "Envelope",
                                "MACD",
                                "Moving Average (MAVG)",
                                "Momentum",
                                "On Balance Volume (OBV)",
                                "Overlay",
                                "Donchian Channel",
                                "Rate of Change (ROC)",
                                "RSI",
                                "Stochastic",
                                "StochRSI",
                                "Volume",
                                "Open Interest (OI)",
                                "Keltner Channel",
                                "Float Turnover Channel",
                                "Williams %R",
                                "Money Flow & Index"}) {
        pages.push_back(std::make_unique<CPropertyPage>(600, caption, rows));
        sheet.AddPage(*pages.back());
    }
    ASSERT_TRUE(sheet.Create());
    PumpUntilIdle();
    const CRect page = sheet.GetActivePage()->GetWindowRect(), button = sheet.GetDlgItem(IDOK)->GetWindowRect();
    EXPECT_LT(sheet.GetWindowRect().Height(), GetMonitorRect({}).Height());
    EXPECT_LE(page.bottom, button.top);
    EXPECT_GT(page.Height(), 200);
    sheet.DestroyWindow();
}

} // namespace
