#include "platform/core/include/Services.h"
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
