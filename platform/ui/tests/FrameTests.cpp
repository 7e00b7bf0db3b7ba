// Frames with menus, bars, child frames and documents.
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/StatusBar.h"
#include "platform/ui/include/ToolBar.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/window/WindowPeer.h"
#include "tests/support/Pump.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>
#include <QRegion>
#include <QWindow>

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using namespace menu;
constexpr MenuRow kMainMenu[] = {Popup("&File"), Item(100, "&New"),    Sep(), Popup("&More"),   Item(101, "&Deep"),
                                 End(),          Item(102, "Unknown"), End(), Popup("&Window"), Item(57650, "&Cascade"),
                                 End()};
constexpr MenuRow kChartMenu[] = {Popup("&Chart"), Item(200, "&Grid"), Item(201, "<links>"), End()};
const MenuTable s_mainMenu(900, kMainMenu), s_chartMenu(901, kChartMenu);
constexpr AccelRow kChartKeys[] = {{200, 'G', kCtrl}};
constexpr AccelRow kMainKeys[] = {{100, 'N', kCtrl}};
const AccelTable s_chartKeys(901, kChartKeys), s_mainKeys(900, kMainKeys);
constexpr StringRow kTexts[] = {{900, "Suite"}, {901, "\nChart\nChart\n\n\n\n"}, {200, "Shows the grid\nGrid"}, {300, "Pane"}};
const StringTable s_texts(kTexts);

std::vector<std::string> s_log;
std::vector<std::string> TakeLog() { return std::exchange(s_log, {}); }
using Log = std::vector<std::string>;

class TestDocument : public CDocument {
public:
    ~TestDocument() override { s_log.push_back("document gone"); }
    BOOL OnOpenDocument(const std::string& text) override { return text != "refused"; }
};

class TestView : public CView {
public:
    TestView() {
        OnCommand(200, &TestView::OnGrid);
        OnUpdateCommand(200, &TestView::OnUpdateGrid);
        OnUpdateCommand(201, &TestView::OnUpdateLinks);
        OnCommandRange(210, 219, &TestView::OnLink);
    }
    void OnGrid() { s_log.push_back("grid " + GetDocument()->GetTitle()); }
    void OnUpdateGrid(CCmdUI& ui) {
        ui.SetCheck(1);
        ui.Enable(allowed);
    }
    void OnUpdateLinks(CCmdUI& ui) { // its placeholder goes, links come
        CMenu* menu = MenuOf(ui);
        if (!menu) return;
        menu->DeleteMenu(201);
        for (UINT i = 0; i < 3; ++i) menu->AppendMenu(MF_STRING, 210 + i, "link");
    }
    void OnLink(UINT id) { s_log.push_back(Format("link %d", id)); }
    void OnDraw(CDC&) override {}
    void OnLButtonDown(UINT, CPoint) override { pressed = true; }
    void OnLButtonUp(UINT, CPoint) override {
        if (std::exchange(pressed, false)) s_log.push_back("clicked " + GetDocument()->GetTitle());
    }
    void OnInitialUpdate() override {
        s_log.push_back("first update");
        CView::OnInitialUpdate();
    }
    void OnActivateView(BOOL activate, CView* a, CView* b) override {
        s_log.push_back(Format("%s %s", activate ? "active" : "idle", GetDocument() ? GetDocument()->GetTitle() : ""));
        CView::OnActivateView(activate, a, b);
    }
    BOOL allowed = TRUE;
    bool pressed = false;
};

class TestChild : public CMDIChildWnd { // with a button of its own in the caption
public:
    static constexpr COLORREF kMark = RGB(1, 2, 3);
    bool marked = false;
    void OnNcPaint() override {
        CMDIChildWnd::OnNcPaint();
        if (marked) CWindowDC(this).FillSolidRect({100, 8, 130, 20}, kMark);
    }
    void OnNcLButtonDown(UINT hit, CPoint screen) override {
        if (!marked || hit != HTCAPTION) return CMDIChildWnd::OnNcLButtonDown(hit, screen);
        s_log.push_back("caption");
        SetCapture();
    }
    void OnLButtonUp(UINT, CPoint) override {
        ReleaseCapture();
        s_log.push_back("released");
    }
};

class TestFrame : public CMDIFrameWnd {
public:
    TestFrame() { OnCommand(100, &TestFrame::OnNew); }
    void OnNew() { s_log.push_back("new"); }
    void PostNcDestroy() override {}
    int OnCreate(CREATESTRUCT& create) override {
        create.style |= WS_HSCROLL | WS_VSCROLL;
        return CMDIFrameWnd::OnCreate(create);
    }
};

class Frames : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(frame.LoadFrame(900, WS_OVERLAPPEDWINDOW));
        app.m_pMainWnd = &frame;
        frame.MoveWindow(0, 0, 800, 600);
        frame.ShowWindow(SW_SHOW);
        PumpUntilIdle();
        charts = std::make_unique<CDocTemplate>(901, MakeDoc<TestDocument>(), MakeFrame<TestChild>(), MakeView<TestView>());
        s_log.clear();
    }
    void TearDown() override {
        charts->CloseAllDocuments();
        app.m_pMainWnd = nullptr; // its end is not the program's
        frame.DestroyWindow();
    }
    TestView* Open(const char* text, BOOL visible = TRUE) {
        CDocument* document = charts->OpenDocumentFile(text, visible);
        return document ? static_cast<TestView*>(document->Views().front()) : nullptr;
    }
    static CFrameWnd* FrameOf(const CView* view) { return view->GetParentFrame(); }

    CWinApp app{"test"};
    TestFrame frame;
    std::unique_ptr<CDocTemplate> charts;
};

void Press(QWidget* widget, QPoint at, QEvent::Type type = QEvent::MouseButtonPress) {
    QMouseEvent event(type, at, widget->mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                      type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(widget, &event);
}

// Runs the steps while a loop that a press has begun is waiting for them.
void DuringDrag(CWnd& window, QPoint from, std::vector<QPoint> to) {
    QWidget* widget = window.Peer()->Widget();
    PostFunction([=] {
        for (QPoint at : to) Press(widget, at - widget->pos(), QEvent::MouseMove);
        Press(widget, to.back() - widget->pos(), QEvent::MouseButtonRelease);
    });
    Press(widget, from - widget->pos());
}

} // namespace

TEST_F(Frames, CommandsReachTheActiveViewThenTheFrame) {
    EXPECT_FALSE(frame.OnCmdMsg(200, CN_COMMAND));
    TestView* first = Open("A");
    TestView* second = Open("B");
    TakeLog();
    frame.SendMessage(WM_COMMAND, 200);
    frame.SendMessage(WM_COMMAND, 100);
    frame.MDIActivate(FrameOf(first));
    frame.SendMessage(WM_COMMAND, 200);
    EXPECT_EQ(TakeLog(), (Log{"grid B", "new", "idle B", "active A", "grid A"}));
    first->allowed = FALSE;
    frame.SendMessage(WM_COMMAND, 200);
    EXPECT_TRUE(TakeLog().empty()) << "a greyed command does nothing";
    EXPECT_EQ(frame.MDIClient()->GetWindow(GW_CHILD), FrameOf(first));
    EXPECT_NE(frame.MDIGetActive(), FrameOf(second));
}

TEST_F(Frames, MenusAskForTheStateOfTheirItems) {
    Open("A");
    CMenu* bar = frame.GetMenu();
    ASSERT_EQ(bar->GetMenuString(0, MF_BYPOSITION), "&Chart") << "the active window's menu stands in the frame";
    CMenu& chart = *bar->GetSubMenu(0);
    frame.SendMessage(WM_INITMENUPOPUP, WPARAM(&chart));
    EXPECT_EQ(chart.GetMenuState(200), UINT(MF_CHECKED));
    EXPECT_EQ(chart.GetMenuItemCount(), 4);
    EXPECT_EQ(chart.GetMenuItemID(3), 212u);
    EXPECT_EQ(chart.GetMenuState(212), UINT(MF_ENABLED));
    EXPECT_EQ(AcceleratorText(200), "Ctrl+G");

    charts->CloseAllDocuments();
    CMenu& file = *frame.GetMenu()->GetSubMenu(0);
    frame.SendMessage(WM_INITMENUPOPUP, WPARAM(&file));
    EXPECT_EQ(file.GetMenuState(100), UINT(MF_ENABLED));
    EXPECT_EQ(file.GetMenuState(102), UINT(MF_GRAYED));
}

TEST_F(Frames, AChosenCommandComesBeforeWhatIsPostedAfterTheMenu) {
    CMenu menu;
    menu.CreatePopupMenu();
    menu.AppendMenu(MF_STRING, 100, "&New");
    const UINT timer = SetThreadTimer(20, [] {
        QWidget* popup = QApplication::activePopupWidget();
        if (!popup) return;
        for (int key : {Qt::Key_Down, Qt::Key_Return}) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
            QCoreApplication::sendEvent(popup, &event);
        }
    });
    menu.TrackPopupMenu(0, 10, 10, &frame);
    KillThreadTimer(timer);
    PostFunction([] { s_log.push_back("later"); });
    EXPECT_TRUE(TakeLog().empty());
    PumpUntilIdle();
    EXPECT_EQ(TakeLog(), (Log{"new", "later"}));
}

TEST_F(Frames, AFirstLetterChoosesAnItemWithoutAnUnderlinedOne) {
    struct {
        const char* keys;
        UINT chosen;
    } const cases[] = {{"d", 1}, {"T", 2}, {"f", 4}, {"cc\r", 6}, {"ccc\r", 5}, {"g\x1b", 0}};
    frame.m_bAutoMenuEnable = FALSE; // it has no handlers for them
    for (const auto& [keys, chosen] : cases) {
        CMenu menu;
        menu.CreatePopupMenu();
        for (const char* text : {"Display", "Trigger", "Font...", "Re&fresh", "Colors...", "Clear", "Grid"})
            menu.AppendMenu(*text == 'G' ? MF_STRING | MF_GRAYED : MF_STRING, UINT(menu.GetMenuItemCount() + 1), text);
        const UINT timer = SetThreadTimer(20, [keys = std::string_view(keys)] {
            for (const char key : keys) {
                QWidget* popup = QApplication::activePopupWidget();
                if (!popup) return;
                const int code = key == '\r' ? Qt::Key_Return : key == '\x1b' ? Qt::Key_Escape : toupper(key);
                QKeyEvent event(QEvent::KeyPress, code, Qt::NoModifier, QString(QLatin1Char(key)));
                QCoreApplication::sendEvent(popup, &event);
            }
        });
        EXPECT_EQ(menu.TrackPopupMenu(TPM_RETURNCMD, 10, 10, &frame), int(chosen)) << keys;
        KillThreadTimer(timer);
    }
}

TEST_F(Frames, TextTypedBehindAClickOnAGreyItemChoosesNoOther) {
    frame.m_bAutoMenuEnable = FALSE;
    CMenu menu;
    menu.CreatePopupMenu();
    menu.AppendMenu(MF_STRING, 1, "&Symbol");
    menu.AppendMenu(MF_STRING | MF_GRAYED, 2, "&Comment");
    bool givesUp = false;
    const UINT timer = SetThreadTimer(20, [&] {
        auto* popup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!popup) return;
        const auto press = [popup](int key, const char* text) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, QString::fromLatin1(text));
            QCoreApplication::sendEvent(popup, &event);
        };
        Press(popup, popup->actionGeometry(popup->actions().back()).center());
        press(Qt::Key_S, "s");
        press(Qt::Key_Space, " ");
        press(Qt::Key_Shift, "");
        press(Qt::Key_S, "S");
        EXPECT_TRUE(popup->isVisible());
        if (givesUp) return press(Qt::Key_Return, "\r");
        press(Qt::Key_Down, "");
        press(Qt::Key_S, "s");
    });
    EXPECT_EQ(menu.TrackPopupMenu(TPM_RETURNCMD, 10, 10, &frame), 1);
    givesUp = true;
    EXPECT_EQ(menu.TrackPopupMenu(TPM_RETURNCMD, 10, 10, &frame), 0);
    KillThreadTimer(timer);
}

TEST_F(Frames, MenuItemsMayBeginColumns) {
    CMenu menu;
    menu.CreatePopupMenu();
    for (UINT i = 0; i < 30; ++i) menu.AppendMenu(i % 10 == 9 ? MF_MENUBARBREAK : MF_STRING, 100 + i, "Field");
    std::vector<int> columns;
    int looks = 0;
    const UINT timer = SetThreadTimer(20, [&] {
        auto* popup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!popup || ++looks < 3) return; // it may still be on its way to its size
        for (QAction* action : popup->actions()) {
            const QRect place = popup->actionGeometry(action);
            EXPECT_TRUE(popup->rect().contains(place));
            if (columns.empty() || columns.back() != place.left()) columns.push_back(place.left());
        }
        popup->close();
    });
    menu.TrackPopupMenu(0, 10, 10, &frame);
    KillThreadTimer(timer);
    EXPECT_EQ(columns.size(), 4u);
}

TEST_F(Frames, KeysAreTranslatedWhereTheyAreTyped) {
    TestView* view = Open("A");
    TakeLog();
    QKeyEvent event(QEvent::KeyPress, Qt::Key_G, Qt::ControlModifier, QStringLiteral("\x07"));
    QCoreApplication::sendEvent(view->Peer()->Widget(), &event);
    EXPECT_EQ(TakeLog(), Log{"grid A"});
}

TEST_F(Frames, OnlyDialogsThatStayOpenLeaveItTheKeysOfItsCommands) {
    CDialog list(1, "List", {}), question(2, "Question", {});
    const auto press = [](const CDialog& dialog) {
        QKeyEvent event(QEvent::KeyPress, Qt::Key_N, Qt::ControlModifier, QStringLiteral("\x0E"));
        QCoreApplication::sendEvent(dialog.Peer()->Widget(), &event);
    };
    ASSERT_TRUE(list.Create(&frame));
    press(list);
    EXPECT_EQ(TakeLog(), Log{"new"});
    PostFunction([&] {
        press(question);
        question.EndDialog(IDOK);
    });
    EXPECT_EQ(question.DoModal(), IDOK);
    EXPECT_TRUE(TakeLog().empty());
}

TEST_F(Frames, DocumentsOpenAsTheyAreTold) {
    EXPECT_EQ(Open("refused"), nullptr);
    EXPECT_EQ(TakeLog(), Log{"document gone"});
    EXPECT_TRUE(frame.MDIClient()->GetChildren().empty());

    TestView* shown = Open("XYZ,5");
    EXPECT_EQ(TakeLog(), (Log{"first update", "active XYZ,5"}));
    EXPECT_EQ(shown->GetDocument()->GetPathName(), "XYZ,5");
    EXPECT_EQ(FrameOf(shown)->GetWindowText(), "XYZ,5");
    TakeLog();
    TestView* hidden = Open(nullptr, FALSE);
    EXPECT_EQ(hidden->GetDocument()->GetTitle(), "Chart1");
    EXPECT_FALSE(FrameOf(hidden)->IsWindowVisible());
    EXPECT_TRUE(TakeLog().empty()) << "filled and placed by whoever opened it";
    EXPECT_EQ(frame.MDIGetActive(), FrameOf(shown));

    FrameOf(shown)->SendMessage(WM_CLOSE);
    EXPECT_EQ(charts->Documents().size(), 1u);
}

TEST_F(Frames, ChildFramesMaximiseMinimiseAndComeBack) {
    TestView* first = Open("A");
    const CRect before = FrameOf(first)->Peer()->Place(), area = frame.MDIClient()->GetClientRect();
    FrameOf(first)->ShowWindow(SW_SHOWMAXIMIZED);
    EXPECT_EQ(first->GetClientRect(), area);
    WINDOWPLACEMENT placement;
    FrameOf(first)->GetWindowPlacement(placement);
    EXPECT_EQ(placement.showCmd, SW_SHOWMAXIMIZED);
    EXPECT_EQ(placement.rcNormalPosition, before);

    TestView* second = Open("B"); // takes the size over
    EXPECT_TRUE(FrameOf(second)->IsZoomed());
    frame.MDIGetActive()->ShowWindow(SW_RESTORE);
    EXPECT_FALSE(FrameOf(first)->IsZoomed());
    EXPECT_EQ(FrameOf(first)->Peer()->Place(), before);

    FrameOf(second)->ShowWindow(SW_MINIMIZE);
    EXPECT_EQ(frame.MDIGetActive(), FrameOf(first));
    EXPECT_EQ(FrameOf(second)->Peer()->Place().bottom, area.bottom);
    FrameOf(second)->SendMessage(WM_SYSCOMMAND, 0xF120);
    EXPECT_EQ(frame.MDIGetActive(), FrameOf(second));
    EXPECT_FALSE(second->GetClientRect().IsRectEmpty());
}

TEST_F(Frames, MinimisedChildFramesComeBackInTheirOrder) {
    WINDOWPLACEMENT left, right;
    for (WINDOWPLACEMENT* placement : {&left, &right}) {
        CFrameWnd* child = FrameOf(Open("A"));
        child->ShowWindow(SW_MINIMIZE);
        child->GetWindowPlacement(*placement);
    }
    while (CFrameWnd* child = frame.MDIGetActive()) child->DestroyWindow();
    CFrameWnd *first = FrameOf(Open("B")), *second = FrameOf(Open("C"));
    first->SetWindowPlacement(right); // the topmost one comes first
    second->SetWindowPlacement(left);
    EXPECT_LT(second->Peer()->Place().left, first->Peer()->Place().left);
}

TEST_F(Frames, TheNextChildFrameIsNoMinimisedOneUnlessAllAre) {
    CFrameWnd *first = FrameOf(Open("A")), *minimised = FrameOf(Open("B")), *last = FrameOf(Open("C"));
    minimised->ShowWindow(SW_MINIMIZE);
    frame.MDIActivate(last);
    for (const CFrameWnd* next : {first, last, first}) {
        frame.MDINext();
        EXPECT_EQ(frame.MDIGetActive(), next);
    }
    for (CFrameWnd* child : {first, last}) child->ShowWindow(SW_MINIMIZE);
    const CFrameWnd* active = frame.MDIGetActive();
    frame.MDINext();
    EXPECT_NE(frame.MDIGetActive(), active);
}

TEST_F(Frames, AChildFrameThatCameForwardBesideADialogHasTheKeysBehindIt) {
    TestView *first = Open("A"), *second = Open("B");
    second->SetFocus();
    CDialog question(2, "Question", {});
    PostFunction([&] {
        EXPECT_TRUE(PumpFor(3000, [&] { return CWnd::GetActiveWindow() == &question; }));
        frame.MDIActivate(FrameOf(first));
        question.EndDialog(IDOK);
    });
    question.DoModal();
    EXPECT_TRUE(PumpFor(3000, [&] { return CWnd::GetActiveWindow() == &frame; }));
    EXPECT_EQ(CWnd::GetFocus(), first);
}

TEST_F(Frames, ChildFramesThatFillTheAreaGoOnFillingIt) {
    const std::vector<CFrameWnd*> children{FrameOf(Open("A")), FrameOf(Open("B")), FrameOf(Open("C"))};
    frame.MDITile();
    const auto places = [&] {
        std::vector<CRect> all;
        for (const CFrameWnd* child : children) all.push_back(child->Peer()->Place());
        return all;
    };
    const auto expectFilled = [&] {
        QRegion free(ToQt(frame.MDIClient()->GetClientRect()));
        for (const CRect& place : places()) free -= ToQt(place);
        EXPECT_TRUE(free.isEmpty());
        CRect all;
        for (const CRect& place : places()) all.UnionRect(all, place);
        EXPECT_EQ(all, frame.MDIClient()->GetClientRect());
    };
    const CRect before = frame.GetWindowRect();
    std::vector<std::vector<CRect>> rounds;
    for (int round = 0; round < 9; ++round) {
        frame.MoveWindow({before.TopLeft(), CSize{before.Width() - 37, before.Height() - 41}});
        expectFilled();
        frame.MoveWindow(before);
        expectFilled();
        rounds.push_back(places());
    }
    EXPECT_EQ(rounds.front(), rounds.back()) << "they stay even";
    for (CFrameWnd* child : children) { // as a larger frame had them
        const CRect place = child->Peer()->Place();
        child->MoveWindow({place.left, place.top * 2, place.right, place.bottom * 2});
    }
    frame.MDIFitFilled();
    expectFilled();

    const auto endAbove = [&](int edge) {
        const CSize area = frame.MDIClient()->GetClientRect().Size();
        for (CFrameWnd* child : children) {
            CRect place = child->Peer()->Place();
            if (place.bottom == area.cy) place.bottom -= edge;
            child->MoveWindow(place);
        }
    };
    endAbove(36); // where a toolbar stood
    frame.MDIFitFilled();
    expectFilled();
    endAbove(100); // more is left free on purpose
    const auto above = places();
    frame.MDIFitFilled();
    EXPECT_EQ(places(), above);

    children[0]->MoveWindow({10, 10, 100, 90}); // others stay as they are
    const auto own = places();
    frame.MoveWindow({before.TopLeft(), CSize{before.Width() - 37, before.Height() - 41}});
    EXPECT_EQ(places(), own);

    // Another one, partly outside, brings scroll bars, which go with it.
    frame.MDITile();
    const CRect whole = frame.MDIClient()->GetClientRect();
    CFrameWnd* outside = FrameOf(Open("D"));
    outside->MoveWindow({whole.CenterPoint(), whole.Size()});
    EXPECT_NE(frame.MDIClient()->GetClientRect(), whole);
    frame.MoveWindow(before);
    outside->DestroyWindow();
    expectFilled();
    for (CFrameWnd* child : children) child->MoveWindow({whole.CenterPoint(), whole.Size()});
    for (CFrameWnd* child : children) child->DestroyWindow();
    EXPECT_EQ(frame.MDIClient()->GetClientRect().Size(), frame.MDIClient()->GetWindowRect().Size());
}

// Counts what the toolkit paints of a window and its children.
class PaintCounter : public QObject {
public:
    explicit PaintCounter(CWnd& window) : m_widget(window.Peer()->Widget()) { qApp->installEventFilter(this); }
    int count = 0;

private:
    bool eventFilter(QObject* to, QEvent* event) override {
        const auto* widget = event->type() == QEvent::Paint ? qobject_cast<QWidget*>(to) : nullptr;
        count += widget && (widget == m_widget || m_widget->isAncestorOf(widget));
        return false;
    }
    QWidget* m_widget;
};

TEST_F(Frames, ACoveredChildIsNotPaintedOverTheOneAboveIt) {
    TestView* below = Open("A");
    FrameOf(below)->ShowWindow(SW_SHOWMAXIMIZED);
    TestView* above = Open("B");
    PumpUntilIdle();

    const PaintCounter covered(*FrameOf(below)), shown(*FrameOf(above));
    CRect place = below->Peer()->Place();
    place.OffsetRect(0, 20); // as for a bar above it
    below->MoveWindow(place);
    for (TestView* view : {below, above}) view->Invalidate();
    EXPECT_TRUE(PumpFor(10000, [&] { return shown.count > 0; }));
    EXPECT_EQ(covered.count, 0);
}

TEST_F(Frames, PlacementsOfAWorkspaceComeBackInAnyOrder) {
    WINDOWPLACEMENT maximized, normal;
    maximized.showCmd = SW_SHOWMAXIMIZED;
    maximized.rcNormalPosition = {10, 10, 300, 200};
    normal.rcNormalPosition = {50, 60, 400, 300};
    TestView* top = Open(nullptr, FALSE);
    FrameOf(top)->SetWindowPlacement(maximized);
    TestView* below = Open(nullptr, FALSE);
    FrameOf(below)->SetWindowPlacement(normal);
    frame.MDIActivate(FrameOf(top));
    EXPECT_TRUE(FrameOf(top)->IsZoomed());
    EXPECT_FALSE(FrameOf(below)->IsZoomed());
    EXPECT_EQ(FrameOf(below)->Peer()->Place(), normal.rcNormalPosition);
    EXPECT_TRUE(FrameOf(top)->IsWindowVisible() && FrameOf(below)->IsWindowVisible());
}

TEST_F(Frames, TilingFillsTheArea) {
    for (const char* text : {"A", "B", "C", "D", "E"}) Open(text);
    const CRect area = frame.MDIClient()->GetClientRect();
    for (int how : {0, 1}) {
        frame.MDITile(how);
        int64_t covered = 0;
        for (CWnd* child : frame.MDIClient()->GetChildren()) {
            const CRect place = child->Peer()->Place();
            CRect inside;
            inside.IntersectRect(place, area);
            EXPECT_EQ(inside, place);
            covered += int64_t(place.Width()) * place.Height();
        }
        EXPECT_EQ(covered, int64_t(area.Width()) * area.Height());
    }
}

TEST_F(Frames, TheMouseMovesAndSizesChildFrames) {
    CFrameWnd& child = *FrameOf(Open("A"));
    child.MoveWindow(100, 100, 300, 200);
    DuringDrag(child, {150, 112}, {{160, 120}, {170, 132}});
    EXPECT_EQ(child.Peer()->Place(), CRect(120, 120, 420, 320));
    DuringDrag(child, {150, 132}, {{150, -500}, {9000, 9000}});
    const CRect area = frame.MDIClient()->GetClientRect(), place = child.Peer()->Place();
    EXPECT_LT(place.left, area.right) << "the caption can be caught again";
    EXPECT_LT(place.top, area.bottom);
    child.MoveWindow(100, 100, 300, 200);
    DuringDrag(child, {399, 299}, {{409, 319}});
    EXPECT_EQ(child.Peer()->Place(), CRect(100, 100, 410, 320));
    DuringDrag(child, {100, 200}, {{1000, 200}});
    EXPECT_EQ(child.Peer()->Place().right, 410) << "the other edge stays";
    EXPECT_GT(child.Peer()->Place().Width(), 100);
}

TEST_F(Frames, HandlersDrawOnTheCaptionAndTakeItsPresses) {
    auto& child = static_cast<TestChild&>(*FrameOf(Open("A")));
    child.marked = true;
    child.SetWindowText("Another title");
    PumpUntilIdle();
    EXPECT_EQ(CWindowDC(&child).GetPixel(110, 10), TestChild::kMark);
    const CRect place = child.Peer()->Place();
    TakeLog();
    Press(child.Peer()->Widget(), {110, 10});
    Press(child.Peer()->Widget(), {300, 300}, QEvent::MouseMove);
    Press(frame.Peer()->Widget(), {5, 5}, QEvent::MouseButtonRelease);
    EXPECT_EQ(TakeLog(), (Log{"caption", "released"}));
    EXPECT_EQ(child.Peer()->Place(), place);
}

TEST_F(Frames, APressActivatesBeforeItIsDelivered) {
    TestView* first = Open("A");
    Open("B");
    TakeLog();
    Press(first->Peer()->Widget(), {5, 5});
    EXPECT_EQ(frame.MDIGetActive(), FrameOf(first));
    EXPECT_EQ(TakeLog(), (Log{"idle B", "active A"}));
}

TEST_F(Frames, EscapeTakesTheKeysBackFromTheMenuBar) {
    TestView* view = Open("A");
    view->SetFocus();
    auto* bar = frame.Peer()->Widget()->findChild<QMenuBar*>();
    ASSERT_TRUE(bar);
    bar->setActiveAction(bar->actions().front());
    ASSERT_TRUE(PumpFor(5000, [] { return QApplication::activePopupWidget(); }));
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(QApplication::activePopupWidget(), &escape);
    EXPECT_NE(QApplication::focusWidget(), bar);
    EXPECT_EQ(CWnd::GetFocus(), view);
}

TEST_F(Frames, KeysStayInAnOpenMenuOfTheBar) {
    auto* bar = frame.Peer()->Widget()->findChild<QMenuBar*>();
    bar->setActiveAction(bar->actions().front());
    ASSERT_TRUE(PumpFor(5000, [] { return QApplication::activePopupWidget(); }));
    TakeLog();
    QWidget* menu = QApplication::activePopupWidget();
    QKeyEvent command(QEvent::KeyPress, Qt::Key_N, Qt::ControlModifier, QStringLiteral("\x0E"));
    QCoreApplication::sendEvent(menu, &command);
    EXPECT_TRUE(TakeLog().empty());
    QKeyEvent right(QEvent::KeyPress, Qt::Key_Right, Qt::NoModifier);
    QCoreApplication::sendEvent(menu, &right);
    EXPECT_TRUE(PumpFor(5000, [menu] { return QApplication::activePopupWidget() && QApplication::activePopupWidget() != menu; }));
    QApplication::activePopupWidget()->close();
    PumpUntilIdle();
}

TEST_F(Frames, AClickBesideAMenuClosesItAndCounts) {
    TestView* first = Open("A");
    Open("B");
    frame.MDITile();
    PumpUntilIdle();
    QWidget* view = first->Peer()->Widget();
    auto* bar = frame.Peer()->Widget()->findChild<QMenuBar*>();
    CEdit field;
    ASSERT_TRUE(field.Create("", "", WS_CHILD | WS_VISIBLE, {5, 5, 60, 25}, first, 77));
    const auto clickBesideMenu = [&](const QWidget* target, QPoint at, bool ofText = false) {
        QContextMenuEvent open(QContextMenuEvent::Keyboard, {});
        if (ofText)
            QCoreApplication::sendEvent(field.Peer()->Widget(), &open);
        else
            bar->setActiveAction(bar->actions().front());
        ASSERT_TRUE(PumpFor(5000, [] { return QApplication::activePopupWidget(); }));
        TakeLog();
        QWidget* menu = QApplication::activePopupWidget();
        const QPoint screen = target->mapToGlobal(at);
        Press(menu, menu->mapFromGlobal(screen));
        QMouseEvent release(QEvent::MouseButtonRelease, menu->mapFromGlobal(screen), screen, Qt::LeftButton, Qt::NoButton, Qt::NoModifier);
        QCoreApplication::sendEvent(menu->windowHandle(), &release); // before the program has got to the press
        PumpUntilIdle();
        EXPECT_FALSE(QApplication::activePopupWidget());
    };
    clickBesideMenu(view, view->rect().bottomRight() - QPoint(5, 5));
    EXPECT_EQ(TakeLog(), (Log{"idle B", "active A", "clicked A"}));
    clickBesideMenu(view, view->rect().bottomRight() - QPoint(50, 50), true);
    EXPECT_EQ(std::ranges::count(TakeLog(), "clicked A"), 1);
    clickBesideMenu(bar, bar->actionGeometry(bar->actions().front()).center()); // it doesn't open again
}

TEST_F(Frames, BarsDockBesideEachOtherAndComeBackFromTheProfile) {
    CToolBar first, second, third;
    CStatusBar status;
    constexpr UINT kIds[] = {100, 0, 200}, kPanes[] = {0, 300};
    frame.EnableDocking(CBRS_ALIGN_ANY);
    UINT id = 500;
    for (CToolBar* bar : {&first, &second, &third}) {
        ASSERT_TRUE(bar->Create(&frame, WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_SIZE_DYNAMIC, id++));
        bar->SetButtons(kIds);
        bar->EnableDocking(CBRS_ALIGN_ANY);
        frame.DockControlBar(bar);
    }
    ASSERT_TRUE(status.Create(&frame));
    status.SetIndicators(kPanes);
    frame.RecalcLayout();
    const CRect client = frame.GetClientRect();
    EXPECT_EQ(first.Peer()->Place().top, 0);
    EXPECT_EQ(second.Peer()->Place().top, first.Peer()->Place().bottom) << "a row of its own";
    EXPECT_EQ(status.Peer()->Place().bottom, client.bottom);
    EXPECT_EQ(frame.MDIClient()->Peer()->Place(), CRect(0, third.Peer()->Place().bottom, client.right, status.Peer()->Place().top));

    CRect beside = first.GetWindowRect();
    beside.OffsetRect(1, 0);
    frame.DockControlBar(&second, CBRS_ALIGN_TOP, &beside);
    EXPECT_EQ(second.Peer()->Place().TopLeft(), (CPoint{first.Peer()->Place().right, 0}));
    frame.DockControlBar(&third, CBRS_ALIGN_LEFT);
    EXPECT_GT(third.Peer()->Place().Height(), third.Peer()->Place().Width());
    const CRect places[] = {first.Peer()->Place(), second.Peer()->Place(), third.Peer()->Place()};
    frame.ShowControlBar(&second, FALSE);
    app.SetRegistryKey("Test");
    frame.SaveBarState("eBar\\conf");

    frame.ShowControlBar(&second, TRUE);
    frame.FloatControlBar(&first, {300, 300});
    EXPECT_TRUE(first.IsFloating());
    frame.DockControlBar(&third, CBRS_ALIGN_BOTTOM);
    frame.LoadBarState("eBar\\conf");
    EXPECT_FALSE(first.IsFloating());
    EXPECT_FALSE(second.GetStyle() & WS_VISIBLE);
    frame.ShowControlBar(&second, TRUE);
    EXPECT_EQ(first.Peer()->Place(), places[0]);
    EXPECT_EQ(second.Peer()->Place(), places[1]);
    EXPECT_EQ(third.Peer()->Place(), places[2]);

    frame.FloatControlBar(&first, {300, 300});
    app.WriteProfileInt("eBar\\conf-Bar0", "Floating", 1); // stored on a larger desktop
    for (const char* place : {"XPos", "YPos"}) app.WriteProfileInt("eBar\\conf-Bar0", place, 5000);
    frame.LoadBarState("eBar\\conf");
    const CRect floating = first.GetParent()->GetWindowRect(), screen = GetMonitorRect({});
    EXPECT_EQ((CPoint{floating.right, floating.bottom}), (CPoint{screen.right, screen.bottom}));
    for (const bool shown : {false, true}) { // a hidden one can still be typed into, within the main window
        frame.ShowControlBar(&first, shown);
        EXPECT_EQ(first.GetParent() != &frame, shown);
    }
}

TEST_F(Frames, ToolButtonsShowAndSendTheirCommands) {
    CToolBar bar;
    constexpr UINT kIds[] = {100, 0, 200, 102};
    ASSERT_TRUE(bar.Create(&frame));
    bar.SetButtons(kIds);
    frame.RecalcLayout();
    bar.OnUpdateCmdUI(&frame, TRUE);
    const auto state = [&](int index) {
        TBBUTTON b;
        bar.GetButton(index, b);
        return int(b.fsState);
    };
    EXPECT_EQ(state(0), TBSTATE_ENABLED);
    EXPECT_EQ(state(2), 0) << "nobody handles it yet";
    Open("A");
    bar.OnUpdateCmdUI(&frame, TRUE);
    EXPECT_EQ(state(2), TBSTATE_ENABLED | TBSTATE_CHECKED);
    EXPECT_EQ(state(3), 0);
    TakeLog();
    CRect button;
    ASSERT_TRUE(bar.GetItemRect(2, button));
    const QPoint at(bar.Peer()->ClientArea().x() + button.CenterPoint().x, bar.Peer()->ClientArea().y() + button.CenterPoint().y);
    Press(bar.Peer()->Widget(), at);
    Press(bar.Peer()->Widget(), at, QEvent::MouseButtonRelease);
    EXPECT_EQ(TakeLog(), Log{"grid A"});
    Press(bar.Peer()->Widget(), at);
    Press(bar.Peer()->Widget(), at, QEvent::MouseButtonRelease);
    EXPECT_EQ(TakeLog(), Log{"grid A"}) << "a double click is two clicks";
    EXPECT_EQ(bar.WrapToWidth(0), 3);
    EXPECT_EQ(bar.WrapToWidth(32767), 1);
}

TEST_F(Frames, TwoCopiesOfAProgramKeepEachOthersRecentFiles) {
    CRecentFileList first(3, "Recent"), second(3, "Recent");
    const auto names = [&] { return Log{second[0], second[1], second[2]}; };
    for (const char* name : {"old", "gone", "first's"}) first.Add(name);
    second.Add("second's");
    EXPECT_EQ(names(), (Log{"second's", "first's", "gone"}));
    first.Remove(1);
    second.Add("FIRST'S");
    EXPECT_EQ(names(), (Log{"FIRST'S", "second's", ""}));
}
