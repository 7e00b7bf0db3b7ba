#include "platform/core/include/Text.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/window/WindowPeer.h"
#include "tests/support/Pump.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QEvent>
#include <QScrollBar>

#include <gtest/gtest.h>

#include <cstring>
#include <optional>

namespace {

constexpr DWORD kDesktop = WS_POPUP | WS_CAPTION | WS_VISIBLE, kChild = WS_CHILD | WS_VISIBLE;

// Notes what happens to it.
class Noted : public CWnd {
public:
    std::vector<std::string> log;
    std::vector<CRect> boxes;
    std::function<void(CDC&)> draw;

    void OnPaint() override {
        CPaintDC dc(this);
        boxes.push_back(dc.m_rcPaint);
        if (draw) draw(dc);
    }
    void OnWindowPosChanging(WINDOWPOS& pos) override {
        log.push_back("changing");
        CWnd::OnWindowPosChanging(pos);
    }
    void OnWindowPosChanged(WINDOWPOS& pos) override {
        log.push_back("changed");
        CWnd::OnWindowPosChanged(pos);
    }
    void OnMove(int x, int y) override { log.push_back(Format("move %d %d", x, y)); }
    void OnSize(UINT, int cx, int cy) override { log.push_back(Format("size %d %d", cx, cy)); }
    void OnDestroy() override { log.push_back("destroy"); }
    void PostNcDestroy() override { log.push_back("gone"); }
};

class Windows : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(frame.Create("Test", "Window", kDesktop, {100, 100, 500, 400}, nullptr));
        PumpUntilIdle();
    }
    CRect client() { return frame.GetClientRect(); }
    Noted frame;
};

} // namespace

TEST_F(Windows, PaintOnceATurnExactlyWhatWasGathered) {
    ASSERT_EQ(frame.boxes.size(), 1u);
    EXPECT_EQ(frame.boxes[0], client());

    frame.boxes.clear();
    frame.InvalidateRect({10, 10, 20, 20});
    frame.InvalidateRect({50, 30, 60, 40});
    bool again = true;
    frame.draw = [&](CDC&) {
        if (std::exchange(again, false)) frame.InvalidateRect({200, 200, 210, 210});
    };
    PumpUntilIdle();
    EXPECT_EQ(frame.boxes, (std::vector<CRect>{{10, 10, 60, 40}, {200, 200, 210, 210}}));
}

TEST_F(Windows, GoOnPaintingUnderADialogThatAPostedMessageOpens) {
    frame.boxes.clear();
    frame.Invalidate();
    std::optional<bool> painted;
    PostFunction([&] { painted = PumpFor(5000, [&] { return !frame.boxes.empty(); }); });
    ASSERT_TRUE(PumpFor(10000, [&] { return painted.has_value(); }));
    EXPECT_TRUE(*painted);
}

TEST_F(Windows, AreActivatedWithoutMessagesInBetween) {
    bool isActivating = false;
    std::optional<bool> cameInBetween;
    QObject toolkit; // which activates windows outside any event
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &toolkit, [&, done = false]() mutable {
        if (std::exchange(done, true)) return;
        PostFunction([&] { cameInBetween = isActivating; });
        isActivating = true;
        QEvent activate(QEvent::WindowActivate);
        QCoreApplication::sendEvent(frame.Peer()->Widget(), &activate);
        isActivating = false;
    });
    ASSERT_TRUE(PumpFor(10000, [&] { return cameInBetween.has_value(); }));
    EXPECT_FALSE(*cameInBetween) << "it may open a dialog and delete the window";
}

TEST_F(Windows, KeepTheirPixelsAndPaintOnlyNewStrips) {
    Noted child;
    ASSERT_TRUE(child.Create("", "", kChild, {10, 10, 60, 60}, &frame));
    PumpUntilIdle();
    CClientDC(&child).SetPixel(3, 3, 0x0000FF);
    child.ShowWindow(SW_HIDE);
    child.ShowWindow(SW_SHOW);
    child.boxes.clear();
    child.SetWindowPos(nullptr, 0, 0, 70, 50, SWP_NOMOVE | SWP_NOZORDER);
    PumpUntilIdle();
    EXPECT_EQ(CClientDC(&child).GetPixel(3, 3), 0x0000FFu);
    EXPECT_EQ(child.boxes, (std::vector<CRect>{{50, 0, 70, 50}}));
}

TEST_F(Windows, HearOfChangesOfPlaceInOrder) {
    Noted child;
    ASSERT_TRUE(child.Create("", "", kChild, {10, 10, 60, 60}, &frame));
    child.log.clear();
    child.MoveWindow(5, 6, 30, 40);
    EXPECT_EQ(child.log, (std::vector<std::string>{"changing", "changed", "move 5 6", "size 30 40"}));
    child.log.clear();
    child.MoveWindow(7, 6, 30, 40);
    EXPECT_EQ(child.log, (std::vector<std::string>{"changing", "changed", "move 7 6"}));
}

TEST_F(Windows, ListTheirChildrenTopmostFirst) {
    Noted a, b, c;
    for (Noted* child : {&a, &b, &c}) ASSERT_TRUE(child->Create("", "", kChild, {0, 0, 10, 10}, &frame));
    EXPECT_EQ(frame.GetChildren(), (std::vector<CWnd*>{&c, &b, &a}));
    a.BringWindowToTop();
    b.SetWindowPos(&a, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    EXPECT_EQ(frame.GetChildren(), (std::vector<CWnd*>{&a, &b, &c}));
    EXPECT_EQ(frame.GetWindow(GW_CHILD), &a);
    EXPECT_EQ(a.GetWindow(GW_HWNDNEXT), &b);
    EXPECT_EQ(frame.ChildWindowFromPoint({5, 5}), &a);
    EXPECT_EQ(frame.ChildWindowFromPoint({50, 50}), &frame);
}

TEST_F(Windows, MayEndInsideTheirOwnNotices) {
    struct Short : Noted {
        UINT last;
        explicit Short(UINT message) : last(message) {}
        LRESULT WindowProc(UINT message, WPARAM w, LPARAM l) override {
            if (message == last) {
                last = 0;
                DestroyWindow();
                return 0;
            }
            return CWnd::WindowProc(message, w, l);
        }
    };
    for (UINT message : {WM_CREATE, WM_SIZE, WM_PAINT, WM_WINDOWPOSCHANGING, WM_SHOWWINDOW, WM_NCCALCSIZE, WM_SETTEXT, WM_ENABLE}) {
        Short child(message);
        child.Create("", "", kChild, {10, 10, 60, 60}, &frame);
        PumpUntilIdle();
        child.MoveWindow(1, 1, 20, 20);
        child.SetWindowText("x");
        child.EnableWindow(FALSE);
        EXPECT_FALSE(child.m_hWnd) << message;
        EXPECT_TRUE(frame.GetChildren().empty()) << message;
    }
}

TEST_F(Windows, GoWithTheirParentAndHearOfItAfterIt) {
    Noted child;
    ASSERT_TRUE(child.Create("", "", kChild, {10, 10, 60, 60}, &frame));
    frame.log.clear(), child.log.clear();
    frame.DestroyWindow();
    EXPECT_EQ(child.log, (std::vector<std::string>{"destroy", "gone"}));
    EXPECT_EQ(frame.log, (std::vector<std::string>{"destroy", "gone"}));
    EXPECT_FALSE(child.m_hWnd);
}

TEST_F(Windows, GiveTheirPlacementBackAsItWasSet) {
    WINDOWPLACEMENT placement;
    placement.flags = 2;
    placement.ptMinPosition = {7, 8};
    placement.rcNormalPosition = {150, 160, 450, 360};
    ASSERT_TRUE(frame.SetWindowPlacement(placement));
    WINDOWPLACEMENT back;
    ASSERT_TRUE(frame.GetWindowPlacement(back));
    EXPECT_EQ(std::memcmp(&back, &placement, sizeof back), 0);
    placement.length = 0;
    EXPECT_FALSE(frame.SetWindowPlacement(placement));
}

TEST_F(Windows, RememberWhenMinimisedWhetherTheyWereMaximised) {
    for (const int before : {SW_SHOWMAXIMIZED, SW_SHOWNORMAL}) {
        frame.ShowWindow(before);
        frame.ShowWindow(SW_MINIMIZE);
        WINDOWPLACEMENT placement;
        ASSERT_TRUE(PumpFor(10000, [&] { return frame.GetWindowPlacement(placement) && placement.showCmd == SW_SHOWMINIMIZED; }));
        EXPECT_EQ(placement.flags, before == SW_SHOWMAXIMIZED ? WPF_RESTORETOMAXIMIZED : 0);
    }
}

TEST_F(Windows, SubclassingObjectSeesMessagesFirst) {
    struct Ground : CWnd {
        int erased = 0;
        BOOL OnEraseBkgnd(CDC& dc) override {
            ++erased;
            return CWnd::OnEraseBkgnd(dc);
        }
    } ground;
    Noted child;
    ASSERT_TRUE(child.Create("", "", kChild, {10, 10, 60, 60}, &frame));
    ASSERT_TRUE(ground.SubclassWindow(child));
    EXPECT_EQ(frame.GetWindow(GW_CHILD), &ground);
    PumpUntilIdle();
    EXPECT_EQ(ground.erased, 1);
    EXPECT_EQ(child.boxes.size(), 1u);
    child.DestroyWindow();
    EXPECT_FALSE(ground.m_hWnd);
}

TEST_F(Windows, ScrollByTheirBars) {
    Noted child;
    ASSERT_TRUE(child.Create("", "", kChild | WS_VSCROLL, {0, 0, 100, 100}, &frame));
    SCROLLINFO info;
    info.nMin = -5, info.nMax = 94, info.nPage = 10, info.nPos = 200;
    child.SetScrollInfo(SB_VERT, info);
    EXPECT_EQ(child.GetScrollPos(SB_VERT), 85);
    EXPECT_EQ(child.GetScrollLimit(SB_VERT), 85);
    EXPECT_EQ(child.GetClientRect(), CRect(0, 0, 86, 100));
    info.nPage = 100;
    child.SetScrollInfo(SB_VERT, info);
    EXPECT_EQ(child.GetClientRect(), CRect(0, 0, 100, 100));
}

TEST_F(Windows, ScrollBarsStayAboveAChildThatComesToTheTop) {
    CWnd area, inner;
    ASSERT_TRUE(area.Create("", "", kChild | WS_VSCROLL | WS_HSCROLL, {0, 0, 100, 100}, &frame));
    ASSERT_TRUE(inner.Create("", "", kChild, {50, 50, 200, 200}, &area));
    inner.BringWindowToTop();
    for (const QPoint at : {QPoint(95, 70), QPoint(70, 95), QPoint(95, 95)})
        EXPECT_TRUE(qobject_cast<QScrollBar*>(area.Peer()->Widget()->childAt(at))) << at.x() << ", " << at.y();
}

TEST_F(Windows, ScrollBarsTellTheUsualCodesAndStandWhereTheProgramPutsThem) {
    struct Scrolled : CWnd {
        std::vector<int> codes;
        void OnVScroll(UINT code, UINT, CWnd* bar) override {
            EXPECT_EQ(bar, nullptr);
            codes.push_back(int(code));
            if (code == SB_PAGEDOWN) SetScrollInfo(SB_VERT, {.fMask = SIF_POS, .nPos = 30});
        }
    } child;
    ASSERT_TRUE(child.Create("", "", kChild | WS_VSCROLL, {0, 0, 100, 100}, &frame));
    auto* bar = child.Peer()->Widget()->findChild<QScrollBar*>();
    ASSERT_TRUE(bar);
    bar->triggerAction(QAbstractSlider::SliderSingleStepAdd);
    EXPECT_EQ(bar->value(), 0); // nobody moved it
    bar->triggerAction(QAbstractSlider::SliderPageStepAdd);
    EXPECT_EQ(bar->value(), 30);
    EXPECT_EQ(child.codes, (std::vector<int>{SB_LINEDOWN, SB_ENDSCROLL, SB_PAGEDOWN, SB_ENDSCROLL}));
}
