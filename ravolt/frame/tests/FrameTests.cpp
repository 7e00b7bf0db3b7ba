#include "ravolt/app/RavoltApp.h"
#include "ravolt/tests/LiveFrame.h"

#include <gtest/gtest.h>

TEST(MainFrame, ConnectsGetsReadyAndEnds) {
    LiveFrame live;
    EXPECT_EQ(RavoltApp::GetMainFrame(), live.frame);
    EXPECT_FALSE(CMainFrame::IsReady());

    EXPECT_TRUE(live.WaitUntilReady());
    PumpFor(50);
    EXPECT_EQ(live.frame->m_wndStatusBar.GetPaneText(0), "Ready");
    EXPECT_NE(live.frame->GetWindowText().find("(Feed Z)"), std::string::npos) << live.frame->GetWindowText();
    EXPECT_TRUE(live.boxes.empty()) << live.boxes[0];

    EXPECT_TRUE(live.Close());
    EXPECT_EQ(RavoltApp::GetMainFrame(), nullptr);
    EXPECT_FALSE(live.globals.m_pQuillmod);
    WINDOWPLACEMENT placement;
    EXPECT_TRUE(RavoltApp::GetProfileBinaryById("Frame", "State", &placement, sizeof placement));
}
