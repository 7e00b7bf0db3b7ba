#include "platform/core/include/File.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/commands.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/tests/LiveFrame.h"

#include <gtest/gtest.h>

namespace {

constexpr DWORD kPatience = 60000;

struct Welcome : testing::Test {
    void SetUp() override {
        for (const WindowKind& kind : WindowKinds()) app.RegisterWindowKind(kind);
        app.m_pMainWnd = live.frame;
        CreateUserFolders();
        live.globals.m_LogonSettings.OpenType = 0; // the last workspace
        live.frame->MoveWindow(0, 0, 1280, 740);
        ASSERT_TRUE(live.WaitUntilReady());
        ASSERT_TRUE(PumpFor(kPatience, [] { return Frame().ChildViews().size() == 3; }));
    }
    void TearDown() override {
        Frame().SetWorkspaceDirty(false); // or closing would ask
        app.m_pMainWnd = nullptr;
        EXPECT_TRUE(live.Close());
    }
    template <class View> static View* Find() {
        for (CView* view : Frame().ChildViews())
            if (auto* found = dynamic_cast<View*>(view)) return found;
        return nullptr;
    }

    RavoltApp app;
    LiveFrame live;
};

} // namespace

TEST_F(Welcome, FillsTheFrameComesAliveAndIsKeptOnceSaved) {
    const CRect area = live.frame->MDIClient()->GetClientRect();
    int covered = 0;
    for (const CView* view : Frame().ChildViews()) {
        CRect place = view->GetParentFrame()->GetWindowRect();
        live.frame->MDIClient()->ScreenToClient(place);
        EXPECT_TRUE(place.left >= 0 && place.top >= 0 && place.right <= area.right && place.bottom <= area.bottom);
        covered += place.Width() * place.Height();
    }
    EXPECT_EQ(covered, area.Width() * area.Height());

    auto* chart = Find<EChartView>();
    auto* sheet = Find<EQuoteView>();
    auto* depth = Find<CLevelIIView>();
    ASSERT_TRUE(chart && sheet && depth);
    EXPECT_EQ(Frame().GetTopView(), chart);
    ASSERT_TRUE(chart->GetPane(1) && chart->GetPane(1)->IsVolumePane());
    const CStudy* averages = chart->GetPricePane()->Studies().FindStudy(kMovingAverageStudy);
    ASSERT_TRUE(averages);
    EXPECT_TRUE(PumpFor(kPatience, [&] {
        double value;
        uint8_t priceType;
        LinearTransform transform;
        return averages->GetLastDouble(0, value, priceType, transform) && averages->GetLastDouble(1, value, priceType, transform);
    }));
    Workspace& workspace = *live.frame->m_workspace;
    EXPECT_FALSE(workspace.IsDirty());
    EXPECT_FALSE(FileExists(workspace.Path()));
    const int choice = std::exchange(Prefs().m_nSavePromptChoice, 1); // without asking
    Frame().SetWorkspaceDirty(true);
    live.frame->SendMessage(WM_COMMAND, ID_HOTKEY_WORKSPACE_FIRST);
    EXPECT_TRUE(workspace.IsDirty()) << "a key without a workspace leaves this one alone";
    Frame().SetWorkspaceDirty(false);
    Prefs().m_nSavePromptChoice = choice;
    drive::OnNextDialog(1564, [](CDialog& dialog) { drive::Click(dialog, IDCANCEL); });
    live.frame->SendMessage(WM_COMMAND, ID_NEW_HOT_LIST);
    EXPECT_FALSE(workspace.IsDirty());

    EXPECT_LE(sheet->Columns().UsedWidth() + GetSystemMetrics(SM_CXVSCROLL), sheet->GetClientRect().Width()) << "no room for a long list";
    live.frame->MDIActivate(sheet->GetParentFrame());
    sheet->SetCurrentRow(1, true);
    const auto showsIbm = [](const CView* view) { return view->GetDocument()->GetTitle().find("IBM") != std::string::npos; };
    EXPECT_TRUE(PumpFor(kPatience, [&] { return showsIbm(chart) && showsIbm(depth); }));

    depth->GetParentFrame()->SendMessage(WM_CLOSE);
    ASSERT_TRUE(workspace.Save());
    Frame().SetNote("This window keeps its symbol.");
    workspace.CloseAllChildren();
    EXPECT_EQ(live.frame->m_wndStatusBar.GetPaneText(0), "Ready");
    workspace.Forget();
    workspace.Reopen();
    EXPECT_EQ(Frame().ChildViews().size(), 2u);
    EXPECT_EQ(workspace.Name(), "Welcome To Ravolt Plus 6.0");
    EXPECT_TRUE(live.boxes.empty());
}

TEST_F(Welcome, AlertsLeadBackToItBeforeItIsSaved) {
    Workspace& workspace = *live.frame->m_workspace;
    const std::string path = workspace.Path();
    auto* chart = Find<EChartView>();
    chart->AddPane(0, true, kVolumeStudy);
    for (const UINT id : {ID_STYLE_CANDLE, ID_LAYOUT_SET_DEFAULT}) chart->SendMessage(WM_COMMAND, id);
    Frame().SetWorkspaceDirty(false);
    live.frame->SendMessage(WM_COMMAND, ID_NEW_WORKSPACE);
    ASSERT_TRUE(Frame().ChildViews().empty());
    // Not under a dialog, which may count on a window of the open workspace.
    drive::OnNextDialog(209, [&](CDialog& dialog) {
        Frame().OpenWorkspace(path);
        EXPECT_TRUE(Frame().ChildViews().empty());
        drive::Click(dialog, IDCANCEL);
    });
    live.frame->SendMessage(WM_COMMAND, ID_SETUP_HOTKEY_WORKSPACES);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return Frame().ChildViews().size() == 3; }));
    EXPECT_EQ(workspace.Path(), path);
    chart = Find<EChartView>();
    EXPECT_TRUE(chart->m_arrPanes.size() == 2 && chart->m_nChartStyle == kStyleBar) << "as delivered, whatever new charts begin with";
    EXPECT_THAT(live.boxes, testing::IsEmpty());
}
