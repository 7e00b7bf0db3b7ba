// Bars, panes, captions and titles of the frame and its windows.
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/frame/FrameCommands.h"
#include "ravolt/frame/StatusPanes.h"
#include "ravolt/tests/QuietFrame.h"
#include "tests/support/Pump.h"

#include <gtest/gtest.h>

TEST(FrameBars, AllCanBeDockedAgain) {
    QuietFrame quiet;
    FrameBars& bars = *quiet.frame->m_toolbars;
    CControlBar& expression = quiet.frame->m_expression->Bar();
    const auto expectInPlace = [&] {
        const CRect first = expression.GetWindowRect(), main = bars.m_wndMainToolBar.GetWindowRect();
        EXPECT_GE(main.left, first.right);
        EXPECT_LT(main.top, first.bottom); // in one row
        EXPECT_TRUE(bars.m_wndChartToolBar.GetBarStyle() & CBRS_ALIGN_LEFT);
    };
    expectInPlace();
    quiet.frame->DockControlBar(&expression, CBRS_ALIGN_BOTTOM);
    quiet.frame->FloatControlBar(&bars.m_wndChartToolBar, {300, 300});
    quiet.Command(ID_DOCK_ALL);
    expectInPlace();

    EXPECT_FALSE(bars.m_wndDrawToolBar.IsWindowVisible());
    quiet.Command(ID_VIEW_DRAWING_BAR);
    EXPECT_TRUE(bars.m_wndDrawToolBar.IsWindowVisible());
    EXPECT_EQ(drive::Update(ID_VIEW_DRAWING_BAR), "enabled checked");

    const COptionToolBar& options = bars.m_wndOptionToolBar;
    for (const bool shown : {true, false}) {
        quiet.Command(ID_VIEW_OPTIONS_BAR);
        PumpUntilIdle();
        EXPECT_EQ(options.IsWindowVisible(), shown);
        EXPECT_EQ(options.GetHabit(), shown ? COptionToolBar::Habit::Always : COptionToolBar::Habit::WithMontages);
    }
}

TEST(StatusPanes, FollowTheServicesInUse) {
    static constexpr struct {
        bool zentrik, arkwell, zentrikFirst;
        std::vector<UINT> (*panes)();
    } kCases[] = {
        {true, false, true,
         [] {
             return std::vector<UINT>{kPaneText,  kPaneMemory,   kPaneDomesticTicks, kPaneForeignTicks, kPaneHistory,
                                      kPaneDepth, kPanePassword, kPaneDataManager,   kPaneClock};
         }},
        {false, true, false,
         [] { return std::vector<UINT>{kPaneText, kPaneServer, kPaneRate, kPaneBytes, kPaneQueue, kPaneDelay, kPaneClock}; }},
    };
    QuietFrame quiet;
    for (const auto& row : kCases) {
        Globals().m_bMaintainZentrikConnection = row.zentrik;
        Globals().m_bMaintainArkwellConnection = row.arkwell;
        Globals().m_LogonSettings.UseZentrik = row.zentrikFirst;
        CStatusBar& bar = quiet.frame->m_wndStatusBar;
        quiet.frame->m_panes->Create(bar, true);
        std::vector<UINT> panes;
        for (int i = 0; i < bar.GetCount(); ++i) panes.push_back(bar.GetItemID(i));
        EXPECT_EQ(panes, row.panes());
    }
    Globals().m_bMaintainArkwellConnection = Globals().m_bMaintainZentrikConnection = 0;
}

TEST(WindowTitle, HasTheChosenFormat) {
    static constexpr struct {
        int format;
        const char *expression, *interval, *text;
    } kCases[] = {{1, "NYSE:XYZ", "5", "XYZ Common,5"},
                  {2, "NYSE:XYZ", "5", "NYSE:XYZ!"},
                  {3, "NYSE:XYZ", "5", "NYSE:XYZ,5 -- XYZ Common"},
                  {3, "NYSE:XYZ", "5:255", "NYSE:XYZ,5 (all sessions) -- XYZ Common"},
                  {3, "xyz common", "", "xyz common"},
                  {4, "NYSE:XYZ", "5", "XYZ,5 -- XYZ Common"},
                  {4, "NYSE:XYZ Common", "D", "XYZ Common,D"},
                  {5, "NYSE:XYZ", "0", "NYSE:XYZ,T"},
                  {6, "NYSE:XYZ", "5", "XYZ,5"},
                  {6, "NYSE:IBM - NYSE:XYZ", "D", "NYSE:IBM - NYSE:XYZ,D"},
                  {6, "RSI(NYSE:XYZ,14)", "D", "RSI(NYSE:XYZ,14),D"},
                  {6, "CME:ES H2", "D", "ES H2,D"},
                  {0, "NYSE:XYZ", "5", "XYZ Common!"}};
    for (const auto& row : kCases) EXPECT_EQ(FormatWindowTitle(row.format, "XYZ Common", row.expression, "!", row.interval), row.text);
    EXPECT_EQ(FormatWindowTitle(3, std::string(300, 'a'), "XYZ", "", "5").size(), 259u);
}

TEST(CaptionButtons, GoThroughTheirStates) {
    CBC4State four(LinkButton::Symbol);
    for (const int next : {2, 0, 1}) {
        four.Advance();
        EXPECT_EQ(four.GetState(), next);
    }
    four.SetState(7); // out of a damaged file
    EXPECT_EQ(four.GetState(), 1);

    CCBNState symbol(LinkButton::Symbol);
    EXPECT_EQ(symbol.GetState(), 1);
    symbol.SetState(0);
    for (const int next : {4, 5, 1, 2, 0}) {
        symbol.Advance();
        EXPECT_EQ(symbol.GetState(), next);
        ASSERT_TRUE(symbol.GetBitmap(false));
        EXPECT_EQ(symbol.GetBitmap(false)->Size().cx, symbol.GetWidth());
    }
    symbol.SetState(99);
    EXPECT_EQ(symbol.GetState(), 0);
}

TEST(ChildFrame, ButtonsInItsCaptionTellTheView) {
    QuietFrame quiet;
    class ClickedView : public ListeningView {
    public:
        void OnCaptionButton(CaptionBarControl& button) override { clicked = &button; }
        CaptionBarControl* clicked = nullptr;
    };
    quiet.app.RegisterWindowKind({kChartWindow, kChartResource, MakeDoc<CDocument>(), MakeView<ClickedView>()});
    auto& view = static_cast<ClickedView&>(quiet.Open());
    auto& window = static_cast<CChildFrame&>(*view.GetParentFrame());
    auto* first = new CCBNState(LinkButton::Symbol);
    auto* second = new CBC4State(LinkButton::Interval);
    for (CaptionBarControl* button : {static_cast<CaptionBarControl*>(first), static_cast<CaptionBarControl*>(second)})
        window.SendMessage(WM_CAPTION_BUTTON, 0, LPARAM(button));
    EXPECT_GT(first->GetLeft(), second->GetLeft());
    window.MoveWindow(0, 0, 250, 200);
    EXPECT_LT(second->GetLeft(), 0); // leaves its room to the title
    window.MoveWindow(0, 0, 500, 300);

    Frame().SetWorkspaceDirty(false);
    const CPoint at = window.GetWindowRect().TopLeft() + CPoint{second->GetLeft() + 5, 10};
    window.SendMessage(WM_NCLBUTTONDOWN, HTCAPTION, MAKELONG(WORD(at.x), WORD(at.y)));
    EXPECT_EQ(CWnd::GetCapture(), &window);
    window.SendMessage(WM_LBUTTONUP, 0, 0);
    EXPECT_EQ(view.clicked, second);
    EXPECT_EQ(second->GetState(), 2);
    EXPECT_EQ(CWnd::GetCapture(), nullptr);
    window.SendMessage(WM_NCLBUTTONDBLCLK, HTCAPTION, MAKELONG(WORD(at.x), WORD(at.y)));
    window.SendMessage(WM_LBUTTONUP, 0, 0);
    EXPECT_EQ(second->GetState(), 0);
    EXPECT_FALSE(window.IsZoomed());

    EXPECT_TRUE(window.SizeToClient(300, 200));
    EXPECT_EQ(view.GetClientRect().Size(), (CSize{300, 200}));
    const int room = quiet.frame->MDIClient()->GetClientRect().Height();
    EXPECT_TRUE(window.SizeToClient(300, 5000)); // with a scroll bar then
    EXPECT_EQ(window.GetWindowRect().Height(), room);
    EXPECT_EQ(window.GetWindowRect().top, quiet.frame->MDIClient()->GetWindowRect().top) << "not below the main window";
    EXPECT_EQ(view.GetClientRect().Width(), 300 + GetSystemMetrics(SM_CXVSCROLL));
    window.ShowWindow(SW_SHOWMAXIMIZED);
    EXPECT_FALSE(window.SizeToClient(300, 200));

    // It has no caption now: they stand in the menu bar, before the three buttons of every window.
    constexpr int kThreeButtons = 96, kMenuBar = 30; // the width with the bar's margin
    const int end = quiet.frame->GetClientRect().Width() - kThreeButtons;
    for (CaptionBarControl* button : {static_cast<CaptionBarControl*>(first), static_cast<CaptionBarControl*>(second)}) {
        const CPoint lamp{end - (first->GetLeft() + first->GetWidth() - button->GetLeft()) + 10, kMenuBar / 2};
        const int state = button->GetState();
        const COLORREF color = drive::Pixel(*quiet.frame, lamp);
        drive::Mouse(*quiet.frame, "click", lamp - CPoint{0, kMenuBar});
        EXPECT_EQ(view.clicked, button);
        EXPECT_NE(button->GetState(), state);
        EXPECT_NE(drive::Pixel(*quiet.frame, lamp), color);
    }
}
