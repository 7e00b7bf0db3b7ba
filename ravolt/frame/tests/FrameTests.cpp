#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/tests/LiveFrame.h"

#include <gtest/gtest.h>

TEST(MainFrame, ConnectsGetsReadyAndEnds) {
    LiveFrame live;
    EXPECT_EQ(GetMainFrame(), live.frame);
    EXPECT_FALSE(Frame().IsReady());

    EXPECT_TRUE(live.WaitUntilReady());
    PumpFor(50);
    EXPECT_EQ(live.frame->m_wndStatusBar.GetPaneText(0), "Ready");
    EXPECT_NE(live.frame->GetWindowText().find("(Feed Z)"), std::string::npos) << live.frame->GetWindowText();
    EXPECT_TRUE(live.boxes.empty()) << live.boxes[0];

    EXPECT_TRUE(live.Close());
    EXPECT_EQ(GetMainFrame(), nullptr);
    EXPECT_FALSE(live.globals.m_pQuillmod);
    WINDOWPLACEMENT placement;
    EXPECT_TRUE(GetProfileBinaryById("Frame", "State", &placement, sizeof placement));
}
