// What OK does to open windows, on a running market.
#include "platform/core/include/Text.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/panes/HScalePane.h"
#include "ravolt/settings/MainPropertySheet.h"
#include "ravolt/tests/LiveFrame.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(Preferences, ReachOpenWindows) {
    CWinApp app{"test"};
    LiveFrame live;
    app.m_pMainWnd = live.frame;
    ASSERT_TRUE(live.WaitUntilReady());
    CDocTemplate charts(kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>());
    auto& chart = dynamic_cast<EChartView&>(*charts.OpenDocumentFile("ORCL,5")->Views()[0]);
    int32_t first = 0, last = 0;
    ASSERT_TRUE(PumpFor(20000, [&] { return chart.GetMainRecordSet() && chart.GetMainRecordSet()->GetRecRange(&first, &last); }));
    const int scaleWidth = chart.m_sizeVScale.cx;
    CDocTemplate books(kMarketDepthResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CLevelIIView>());
    books.OpenDocumentFile("ORCL");
    EXPECT_EQ(drive::Update(CSingleQuotePane::kLeadingZeros), "enabled checked");

    PostFunction([] {
        auto& sheet = dynamic_cast<CMainPropertySheet&>(*drive::Find("Dialog"));
        drive::Set(sheet, 1263, "12");
        for (const UINT check : {1159, 1148}) drive::Click(sheet, check);
        sheet.SelectPageById(kWorkspacesPage);
        drive::Select(sheet, 2447, "#6");
        sheet.SelectPageById(kOptionMontagePage);
        drive::Set(sheet, 2512, "100");
        drive::Click(sheet, 2514);
        EXPECT_TRUE(PumpFor(20000, [&] { return ParseDouble(drive::Get(sheet, 2510)) > 0; }));
        drive::Set(sheet, 2511, "ZZNONE");
        drive::Click(sheet, 2514);
        EXPECT_TRUE(PumpFor(20000, [&] { return drive::Get(sheet, 2510) == "Symbol not found."; }));
        drive::Set(sheet, 2511, "$IRX"); // OK would refuse the other, and so high a rate
        drive::Set(sheet, 2512, "0.1");
        drive::Click(sheet, 2514);
        EXPECT_TRUE(PumpFor(20000, [&] { return ParseDouble(drive::Get(sheet, 2510)) > 0; }));
        sheet.PressButton(IDOK);
    });
    live.frame->SendMessage(WM_SHOW_OPTIONS_SHEET, kDisplayPage);

    EXPECT_EQ(chart.m_pHScale->GetBarOffset(), 12);
    EXPECT_EQ(chart.m_bLeadingZeros, 0);
    EXPECT_EQ(drive::Update(CSingleQuotePane::kLeadingZeros), "enabled");
    EXPECT_LT(chart.m_sizeVScale.cx, scaleWidth);
    EXPECT_EQ(chart.GetParentFrame()->GetWindowText(), "ORCL,5");
    Prefs().m_nSavePromptChoice = 1;
    app.m_pMainWnd = nullptr;
    EXPECT_TRUE(live.Close());
}
