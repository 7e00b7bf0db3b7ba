#include "platform/ui/include/TestDriver.h"
#include "ravolt/frame/WindowSequencer.h"
#include "ravolt/frame/WorkspaceDialogs.h"
#include "ravolt/tests/QuietFrame.h"

#include <gtest/gtest.h>

#include <array>

constexpr UINT kToLeftToRight = 1323, kToRightEdges = 9, kToLastWindow = 12;
using Places = std::array<CRect, 3>;

TEST(WindowSequencer, ArrangesWindowsInTheOrderOfTheirClicks) {
    QuietFrame quiet;
    const Places places{CRect(600, 10, 800, 210), CRect(300, 20, 550, 320), CRect(0, 30, 250, 230)};
    std::array<CFrameWnd*, 3> windows;
    for (CFrameWnd*& window : windows) window = quiet.Open().GetParentFrame();
    const auto arranged = [&](UINT button) {
        for (size_t i = 0; i < windows.size(); ++i) windows[i]->MoveWindow(places[i]);
        for (CFrameWnd* window : windows) WindowSequencer().AddWindow(*window);
        int questions = 0;
        drive::OnNextDialog(660, [&](CDialog& dialog) {
            ++questions;
            EXPECT_TRUE(drive::Click(dialog, button));
        });
        WindowSequencer().Resequence();
        EXPECT_EQ(questions, 1);
        Places now;
        for (size_t i = 0; i < windows.size(); ++i) {
            now[i] = windows[i]->GetWindowRect();
            quiet.frame->MDIClient()->ScreenToClient(now[i]);
        }
        return now;
    };
    EXPECT_EQ(arranged(kToLeftToRight), (Places{places[2], places[1], places[0]}));
    EXPECT_EQ(arranged(kToRightEdges), (Places{places[0], CRect(550, 20, 800, 320), CRect(550, 30, 800, 230)}));
    EXPECT_EQ(arranged(kToLastWindow), (Places{CRect(600, 10, 850, 210), CRect(300, 20, 550, 220), places[2]}));
    EXPECT_EQ(arranged(IDCANCEL), places);

    WindowSequencer().AddWindow(*windows[0]); // alone, as the cancelled clicks are forgotten: nobody would answer a question
    WindowSequencer().Resequence();
}
