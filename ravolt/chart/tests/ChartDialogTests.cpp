#include "platform/core/include/Services.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/chart/ChartDialogs.h"

#include <gtest/gtest.h>

TEST(CursorWindowColors, KeepAnAutomaticColorAutomatic) {
    CDlgCursorWndColor dialog(RGB(200, 30, 30), kNoColor);
    drive::OnNextDialog(dialog.Number(), [](CDialog& open) { drive::Click(open, IDOK); });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(COLORREF(dialog.m_text), RGB(200, 30, 30));
    EXPECT_EQ(COLORREF(dialog.m_back), kNoColor);
}

TEST(GoToDate, TodayIsThatOfTheShownClockAndTheLastDay) {
    ETime today; // the computer's own clock is years behind
    today.SetYMD(2060, 11, 18);
    CDlgGoToDate dialog(today);
    std::string told;
    drive::OnNextMessageBox(IDOK, &told);
    drive::OnNextDialog(dialog.Number(), [&](CDialog& open) {
        auto& field = dynamic_cast<CDateTimeCtrl&>(*open.GetDlgItem(59172));
        std::tm date{};
        ASSERT_TRUE(field.GetTime(date));
        const std::tm proposed = date;
        ++date.tm_mday;
        field.SetTime(&date);
        drive::Click(open, IDOK);
        EXPECT_TRUE(PumpFor(5000, [&] { return !told.empty(); }));
        field.SetTime(&proposed);
        drive::Click(open, IDOK);
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(told, "Date exceeds today.");
    EXPECT_EQ(dialog.GetDate(), today);
}
