// Events of the toolkit go in, messages come out.
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/PassiveWnd.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/input/KeyCodes.h"
#include "platform/ui/window/ControlPeer.h"
#include "tests/support/Pump.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QWindow>

#include <gtest/gtest.h>

#include <optional>

namespace {

class Listener : public CWnd {
public:
    std::vector<std::string> log;
    std::vector<bool> repeats; // of each key that went down
    bool swallow = false;      // PreTranslateMessage
    LRESULT WindowProc(UINT message, WPARAM w, LPARAM l) override {
        static constexpr struct {
            UINT message;
            const char* name;
        } kNames[] = {{WM_KEYDOWN, "down"},       {WM_CHAR, "char"},       {WM_KEYUP, "up"},
                      {WM_SYSKEYDOWN, "sysdown"}, {WM_SYSCHAR, "syschar"}, {WM_COMMAND, "command"}};
        for (auto& row : kNames)
            if (row.message == message) log.push_back(Format("%s %d", row.name, int(w)));
        if (message == WM_KEYDOWN) repeats.push_back(HIWORD(uintptr_t(l)) & KF_REPEAT);
        return CWnd::WindowProc(message, w, l);
    }
    BOOL PreTranslateMessage(MSG& message) override { return swallow && message.message == WM_KEYDOWN; }
    void OnLButtonDown(UINT flags, CPoint p) override {
        log.push_back(Format("press %d %d,%d", flags, p.x, p.y));
        if (capture) SetCapture();
    }
    void OnLButtonUp(UINT flags, CPoint p) override {
        log.push_back(Format("release %d %d,%d", flags, p.x, p.y));
        ReleaseCapture();
    }
    void OnLButtonDblClk(UINT, CPoint) override { log.push_back("double"); }
    void OnMouseMove(UINT flags, CPoint p) override { log.push_back(Format("move %d %d,%d", flags, p.x, p.y)); }
    void OnContextMenu(CWnd*, CPoint) override { log.push_back("menu"); }
    bool capture = false;
};

// One that opens by itself sends on what was meant for the window below.
struct Notice : CPassiveWnd {
    BOOL PreTranslateMessage(MSG& message) override {
        if (message.message == WM_LBUTTONDOWN) ClickBehind(*this, message.pt);
        return TRUE;
    }
};

class LinePeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* parent) override {
        auto* line = new QLineEdit(parent);
        QObject::connect(line, &QLineEdit::textChanged, [this] { Notify(0x300); });
        return line;
    }
    std::string Text() const override { return FromQt(static_cast<QLineEdit*>(Widget())->text()); }
};
class Digits : public CWnd {
public:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT&) override { return std::make_unique<LinePeer>(*this); }
    void OnChar(UINT c, UINT repeat, UINT flags) override {
        if (c < 32 || (c >= '0' && c <= '9')) CWnd::OnChar(c, repeat, flags);
    }
};

void Type(QWidget* widget, int key, const char* text, Qt::KeyboardModifiers modifiers = Qt::NoModifier) {
    for (QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, modifiers, QString::fromLatin1(text));
        QCoreApplication::sendEvent(widget, &event);
    }
}
void Mouse(QWidget* widget, QEvent::Type type, QPoint at, Qt::MouseButton button = Qt::LeftButton) {
    const bool held = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    QMouseEvent event(type, at, widget->mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : button, held ? button : Qt::NoButton,
                      Qt::NoModifier);
    QCoreApplication::sendEvent(widget, &event);
}
// As the desktop brings it. The toolkit then looks for the widget that is meant, and gives it the keys.
void Click(QPoint screen, ulong time, QWindow* window = nullptr) {
    if (!window) window = QApplication::topLevelAt(screen)->windowHandle();
    for (const auto& [type, held] : {std::pair(QEvent::MouseButtonPress, Qt::LeftButton), {QEvent::MouseButtonRelease, Qt::NoButton}}) {
        const QPoint place = window->mapFromGlobal(screen);
        QMouseEvent event(type, place, place, screen, Qt::LeftButton, held, Qt::NoModifier);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(window, &event);
    }
}

class Input : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(frame.Create("", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
        PumpUntilIdle();
        frame.log.clear();
    }
    QWidget* widget() { return frame.Peer()->Widget(); }
    Listener frame;
};

using Log = std::vector<std::string>;

} // namespace

TEST_F(Input, KeysComeAsKeyThenCharacterThenRelease) {
    const struct {
        int key;
        const char* text;
        Qt::KeyboardModifiers modifiers;
        Log expected;
    } cases[] = {{Qt::Key_A, "a", Qt::NoModifier, {"down 65", "char 97", "up 65"}},
                 {Qt::Key_C, "\x03", Qt::ControlModifier, {"down 67", "char 3", "up 67"}},
                 {Qt::Key_Return, "\r", Qt::NoModifier, {"down 13", "char 13", "up 13"}},
                 {Qt::Key_Return, "\r", Qt::ControlModifier, {"down 13", "char 10", "up 13"}},
                 {Qt::Key_Delete, "\x7f", Qt::NoModifier, {"down 46", "up 46"}},
                 {Qt::Key_F5, "", Qt::NoModifier, {"down 116", "up 116"}},
                 {Qt::Key_5, "5", Qt::KeypadModifier, {"down 101", "char 53", "up 101"}},
                 {Qt::Key_X, "x", Qt::AltModifier, {"sysdown 88", "syschar 120"}},
                 {Qt::Key_F10, "", Qt::ShiftModifier, {"menu"}}};
    for (const auto& c : cases) {
        frame.log.clear();
        Type(widget(), c.key, c.text, c.modifiers);
        EXPECT_EQ(frame.log, c.expected) << c.key;
    }
    frame.log.clear();
    frame.swallow = true;
    Type(widget(), Qt::Key_A, "a");
    EXPECT_EQ(frame.log, Log{"up 65"});
}

TEST_F(Input, AHeldKeyIsOneStrokeAlsoWhereTheToolkitTakesItForTwo) {
    const std::pair<QEvent::Type, ulong> strokes[] = {{QEvent::KeyPress, 100},   {QEvent::KeyRelease, 200}, {QEvent::KeyPress, 200},
                                                      {QEvent::KeyRelease, 300}, {QEvent::KeyPress, 401},   {QEvent::KeyRelease, 450},
                                                      {QEvent::KeyPress, 480},   {QEvent::KeyRelease, 560},  // this one bounces
                                                      {QEvent::KeyPress, 620},   {QEvent::KeyRelease, 680}}; // a double tap
    for (const auto& [type, time] : strokes) {
        QKeyEvent event(type, Qt::Key_Delete, Qt::NoModifier, 119, 0, 0);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(widget(), &event);
    }
    EXPECT_EQ(frame.repeats, (std::vector<bool>{false, true, false, true, false}));
}

TEST_F(Input, AStrokeThatBouncesDoesNotMeanWhatComesUpBehindTheClosedDialog) {
    const struct {
        int first, second;
        bool closes;
        ulong pause;
        bool arrives;
    } cases[] = {{Qt::Key_Escape, Qt::Key_Escape, true, 50, false}, {Qt::Key_Return, Qt::Key_Return, true, 40, false},
                 {Qt::Key_Escape, Qt::Key_Escape, true, 150, true}, {Qt::Key_Escape, Qt::Key_Escape, false, 50, true},
                 {Qt::Key_Escape, Qt::Key_Return, true, 50, true},  {Qt::Key_Down, Qt::Key_Down, true, 50, true}};
    ulong time = 1000;
    for (const auto& c : cases) {
        Listener dialog;
        ASSERT_TRUE(dialog.Create("", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 100, 100}, nullptr));
        const auto press = [&](const Listener& window, int key) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
            event.setTimestamp(time);
            QCoreApplication::sendEvent(window.Peer()->Widget(), &event);
        };
        press(dialog, c.first);
        if (c.closes) dialog.DestroyWindow();
        frame.log.clear();
        time += c.pause;
        press(frame, c.second);
        EXPECT_EQ(!frame.log.empty(), c.arrives) << c.first << " and " << c.second << " after " << c.pause;
        time += 1000;
    }
}

TEST_F(Input, AStrokeThatBouncesChoosesNothingInTheMenuThatItHasOpened) {
    struct : QMenu {
        void keyPressEvent(QKeyEvent*) override { ++strokes; }
        int strokes = 0;
    } menus[2];
    const struct {
        int first, second;
        ulong pause;
        bool arrives;
    } cases[] = {{Qt::Key_Return, Qt::Key_Return, 50, false},
                 {Qt::Key_C, Qt::Key_C, 50, false},
                 {Qt::Key_C, Qt::Key_C, 150, true},
                 {Qt::Key_F, Qt::Key_N, 50, true},
                 {Qt::Key_Down, Qt::Key_Down, 50, true}};
    for (QMenu& menu : menus) menu.setAttribute(Qt::WA_WState_Visible); // without a loop of its own
    ulong time = 1000;
    for (const auto& c : cases) {
        menus[1].strokes = 0;
        for (const auto& [menu, key, pause] : {std::tuple(&menus[0], c.first, 1000ul), {&menus[1], c.second, c.pause}}) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
            event.setTimestamp(time += pause);
            QCoreApplication::sendEvent(menu, &event);
        }
        EXPECT_EQ(menus[1].strokes == 1, c.arrives) << c.first << " and " << c.second << " after " << c.pause;
    }
}

TEST_F(Input, ANumberIsWrittenIntoADialogsBoxAlsoWithAFingerOnCtrl) {
    QDialog dialog;
    QLineEdit box(&dialog), ofWindow;
    dialog.show();
    for (QLineEdit* line : {&box, &ofWindow})
        for (const auto& [key, text] : {std::pair(Qt::Key_4, "\x1c"), {Qt::Key_6, "\x1e"}, {Qt::Key_Period, "."}, {Qt::Key_5, "\x1d"}}) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::ControlModifier, QString::fromLatin1(text));
            QCoreApplication::sendEvent(line, &event);
        }
    EXPECT_EQ(FromQt(box.text()), "46.5");
    EXPECT_EQ(FromQt(ofWindow.text()), "") << "there it is a command";
}

TEST_F(Input, DigitsAreKnownByTheirPlace) {
    const struct {
        int key;
        quint32 place;
        UINT known;
    } cases[] = {{Qt::Key_1, 10, '1'},        {Qt::Key_Exclam, 10, '1'}, {Qt::Key_Ampersand, 10, '1'}, // the last one in France
                 {Qt::Key_Eacute, 11, '2'},   {Qt::Key_Agrave, 19, '0'}, {Qt::Key_Exclam, 61, 0},          {Qt::Key_NumberSign, 51, 0},
                 {Qt::Key_Ampersand, 0, '7'}, {Qt::Key_A, 24, 'A'},      {Qt::Key_Minus, 20, VK_OEM_MINUS}};
    for (const auto& c : cases) EXPECT_EQ(KeyFromQt(c.key, Qt::ControlModifier, c.place), c.known) << c.key << " at " << c.place;
}

TEST_F(Input, ANumberPadsCommaIsTheDecimalPointBehindANumber) {
    QLineEdit field;
    for (const auto& [before, mark] : {std::pair("20", "."), {"XYZ * 1", "."}, {"IBM", ","}, {"ES Z6", ","}, {"", ","}}) {
        field.setText(ToQt(std::string(before)));
        Type(&field, Qt::Key_Comma, ",", Qt::KeypadModifier);
        EXPECT_EQ(FromQt(field.text()), std::string(before) + mark);
    }
}

// The desktop gives them to it a little later.
TEST_F(Input, KeysMeanTheWindowThatHasAskedForThem) {
    Listener list;
    ASSERT_TRUE(list.Create("", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 100, 100}, nullptr));
    list.SetActiveWindow();
    list.SetFocus();
    PumpUntilIdle();
    ASSERT_EQ(CWnd::GetFocus(), &list);
    frame.SetFocus();
    EXPECT_EQ(CWnd::GetFocus(), &frame);
    Type(list.Peer()->Widget(), Qt::Key_A, "a");
    EXPECT_EQ(list.log, Log{});
    EXPECT_EQ(frame.log, (Log{"down 65", "char 97", "up 65"}));
}

TEST_F(Input, KeysMeanTheOwnerOfAWindowThatNeverTakesThem) {
    CPassiveWnd buttons;
    ASSERT_TRUE(static_cast<CWnd&>(buttons).Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 100, 100}, &frame));
    frame.SetFocus();
    Type(buttons.Peer()->Widget(), Qt::Key_A, "a");
    EXPECT_EQ(frame.log, (Log{"down 65", "char 97", "up 65"}));
}

TEST_F(Input, AKeyCountsAsPressedForTheMessagesBeforeIt) {
    const uint64_t before = LastPress();
    ASSERT_TRUE(PumpFor(1000, [&] { return TickCount64() > before; }));
    std::optional<uint64_t> pressed;
    PostFunction([&] { pressed = LastPress(); }); // it might open a dialog over the hand that types
    QCoreApplication::postEvent(widget(), new QKeyEvent(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, QStringLiteral("a")),
                                Qt::HighEventPriority);
    ASSERT_TRUE(PumpFor(10000, [&] { return pressed.has_value(); }));
    EXPECT_GT(*pressed, before);
}

TEST_F(Input, AClickGoesThroughToTheWindowRightBehind) {
    frame.MoveWindow(40, 50, 300, 200);
    Listener list;
    ASSERT_TRUE(list.Create("", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {140, 50, 240, 150}, &frame));
    CWnd dialog;
    ASSERT_TRUE(dialog.Create("", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {40, 50, 400, 300}, &frame));
    PumpUntilIdle();
    frame.log.clear();
    list.log.clear();
    const auto click = [&](Listener& over, CPoint point) {
        over.ClientToScreen(point);
        ClickBehind(dialog, point);
    };
    click(frame, {7, 9});
    click(list, {5, 6});
    click(frame, {500, 9});
    EXPECT_EQ(frame.log, (Log{"press 1 7,9", "release 0 7,9"}));
    EXPECT_EQ(list.log, (Log{"press 1 5,6", "release 0 5,6"}));
}

TEST_F(Input, APullBelowADialogThatOpensGoesOnToItsEnd) {
    Notice notice;
    frame.capture = true;
    ASSERT_TRUE(static_cast<CWnd&>(notice).Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, &frame));
    PumpUntilIdle();
    frame.log.clear();
    QWidget* hit = notice.Peer()->Widget();
    const auto tell = [&](QEvent::Type type, QPoint place) { Mouse(hit, type, hit->mapFromGlobal(widget()->mapToGlobal(place))); };
    tell(QEvent::MouseButtonPress, {5, 5});
    tell(QEvent::MouseMove, {50, 60});
    tell(QEvent::MouseButtonRelease, {70, 80});
    EXPECT_EQ(frame.log, (Log{"press 1 5,5", "move 0 50,60", "release 0 70,80"}));
}

TEST_F(Input, ADoubleClickStaysOneUnderADialogThatOpens) {
    Notice notice;
    const QPoint place = widget()->mapToGlobal({5, 5});
    for (const int clicksBefore : {0, 1}) {
        Type(widget(), Qt::Key_Delete, "\x7f"); // ends the last double click
        frame.log.clear();
        for (int click = 0; click < 2; ++click) {
            if (click == clicksBefore) {
                ASSERT_TRUE(static_cast<CWnd&>(notice).Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, &frame));
                PumpUntilIdle();
            }
            QWidget* hit = click < clicksBefore ? widget() : notice.Peer()->Widget();
            Mouse(hit, QEvent::MouseButtonPress, hit->mapFromGlobal(place));
            Mouse(hit, QEvent::MouseButtonRelease, hit->mapFromGlobal(place));
        }
        EXPECT_EQ(frame.log, (Log{"press 1 5,5", "release 0 5,5", "double", "release 0 5,5"})) << clicksBefore;
        notice.DestroyWindow();
    }
}

TEST_F(Input, ADoubleClickIsNoneUnderTheButtonThatItMayMean) {
    Notice notice;
    CButton ok;
    ASSERT_TRUE(static_cast<CWnd&>(notice).Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, &frame));
    ASSERT_TRUE(ok.Create("OK", WS_CHILD | WS_VISIBLE, {0, 0, 50, 30}, &notice, 1));
    PumpUntilIdle();
    Type(widget(), Qt::Key_Delete, "\x7f"); // ends the last double click
    frame.log.clear();
    QWidget* hit = ok.Peer()->Widget();
    for (int click = 0; click < 2; ++click) {
        Mouse(hit, QEvent::MouseButtonPress, hit->mapFromGlobal(widget()->mapToGlobal({5, 5})));
        Mouse(hit, QEvent::MouseButtonRelease, hit->mapFromGlobal(widget()->mapToGlobal({5, 5})));
    }
    EXPECT_EQ(frame.log, (Log{"press 1 5,5", "release 0 5,5"}));
}

TEST_F(Input, ADragLastsUntilItsButtonIsLetGo) {
    Mouse(widget(), QEvent::MouseButtonPress, {5, 5});
    const uint64_t pressed = LastPress();
    ASSERT_TRUE(PumpFor(5000, [&] { return TickCount64() > pressed; }));
    Mouse(widget(), QEvent::MouseButtonRelease, {50, 5});
    EXPECT_GT(LastPress(), pressed);
}

TEST_F(Input, AHandThatSlipsHasClickedWhereItBegan) {
    const struct {
        const char* what;
        int slip;
        ulong held;
        Log expected;
    } cases[] = {{"a slow click", 3, 400, {"press 1 40,20", "release 0 40,20"}},
                 {"a quick click", 10, 100, {"press 1 40,20", "release 0 40,20"}},
                 {"a small pull", 5, 400, {"press 1 40,20", "move 1 45,20", "release 0 45,20"}},
                 {"a quick pull", 11, 100, {"press 1 40,20", "move 1 51,20", "release 0 51,20"}}};
    for (const auto& c : cases) {
        frame.log.clear();
        ulong time = 1000;
        const auto tell = [&](QEvent::Type type, int x, Qt::MouseButton button, Qt::MouseButtons held) {
            const QPoint at = widget()->mapTo(widget()->window(), widget()->rect().topLeft()) + QPoint(x, 20);
            QMouseEvent event(type, at, widget()->window()->mapToGlobal(at), button, held, Qt::NoModifier);
            event.setTimestamp(time);
            QCoreApplication::sendEvent(widget()->window()->windowHandle(), &event);
        };
        tell(QEvent::MouseButtonPress, 40, Qt::LeftButton, Qt::LeftButton);
        time += c.held;
        tell(QEvent::MouseMove, 40 + c.slip, Qt::NoButton, Qt::LeftButton);
        tell(QEvent::MouseButtonRelease, 40 + c.slip, Qt::LeftButton, Qt::NoButton);
        EXPECT_EQ(frame.log, c.expected) << c.what;
        Type(widget(), Qt::Key_Shift, ""); // the next press is no second click
    }
}

TEST_F(Input, TheCaptureBringsMovesAndReleaseFromAnywhere) {
    Listener child;
    ASSERT_TRUE(child.Create("", "", WS_CHILD | WS_VISIBLE, {50, 50, 100, 100}, &frame));
    child.capture = true;
    Mouse(child.Peer()->Widget(), QEvent::MouseButtonPress, {5, 5});
    EXPECT_EQ(CWnd::GetCapture(), &child);
    Mouse(widget(), QEvent::MouseMove, {10, 20});
    Mouse(widget(), QEvent::MouseButtonRelease, {1, 1});
    EXPECT_EQ(child.log, (Log{"press 1 5,5", "move 0 -40,-30", "release 0 -49,-49"}));
    EXPECT_TRUE(frame.log.empty());
    child.SetCapture();
    child.DestroyWindow();
    EXPECT_EQ(CWnd::GetCapture(), nullptr);
}

TEST_F(Input, ASecondPressIsADoubleClick) {
    for (int i = 0; i < 3; ++i) {
        Mouse(widget(), i == 1 ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, {5, 5}); // as the toolkit tells it
        Mouse(widget(), QEvent::MouseButtonRelease, {5, 5});
    }
    EXPECT_EQ(frame.log, (Log{"press 1 5,5", "release 0 5,5", "double", "release 0 5,5", "press 1 5,5", "release 0 5,5"}));
    frame.log.clear();
    Type(widget(), Qt::Key_Delete, "\x7f"); // between two clicks
    Mouse(widget(), QEvent::MouseButtonDblClick, {5, 5});
    Mouse(widget(), QEvent::MouseButtonRelease, {5, 5});
    EXPECT_EQ(frame.log, (Log{"down 46", "up 46", "press 1 5,5", "release 0 5,5"}));
    frame.log.clear();
    Mouse(widget(), QEvent::MouseButtonPress, {5, 5}, Qt::RightButton);
    Mouse(widget(), QEvent::MouseButtonRelease, {5, 5}, Qt::RightButton);
    EXPECT_EQ(frame.log, Log{"menu"});
}

TEST_F(Input, AThirdQuickClickLeavesTheTextMarkedThatTheDoubleClickHasOpened) {
    struct Cells : Listener {
        CEdit cell;
        void OnLButtonDblClk(UINT, CPoint) override {
            cell.Create(WS_CHILD | WS_VISIBLE, {0, 0, 100, 30}, this, 77);
            cell.SetWindowText("NYSE:IBM");
            cell.SetFocus();
            cell.SetSel(0, -1);
        }
    } cells;
    ASSERT_TRUE(cells.Create("", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 100}, &frame));
    frame.SetActiveWindow();
    PumpUntilIdle();
    const QPoint place = cells.Peer()->Widget()->mapToGlobal({20, 15});
    const std::pair<ulong, int> clicks[] = {{1000, 0}, {1100, 8}, {1200, 8}, {1300, 8}, {3000, 0}};
    for (const auto& [time, length] : clicks) {
        Click(place, time);
        int start = 0, end = 0;
        if (cells.cell.m_hWnd) cells.cell.GetSel(start, end);
        EXPECT_EQ(end - start, length) << time;
    }
}

TEST_F(Input, AThirdQuickClickLeavesTheKeysToTheFieldThatTheDoubleClickHasOpened) {
    struct Row : Listener {
        CWnd dialog;
        CEdit shares, price;
        void OnLButtonDblClk(UINT, CPoint) override {
            dialog.Create("", "", WS_POPUP | WS_VISIBLE, GetWindowRect(), this);
            shares.Create(WS_CHILD | WS_VISIBLE, {0, 50, 200, 90}, &dialog, 77);
            price.Create(WS_CHILD | WS_VISIBLE, {0, 0, 200, 40}, &dialog, 78);
            dialog.SetActiveWindow();
            shares.SetFocus();
            PumpUntilIdle();
        }
    } row;
    ASSERT_TRUE(row.Create("", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 100}, &frame));
    const QPoint place = row.Peer()->Widget()->mapToGlobal({20, 15});
    for (const ulong time : {1000, 1100, 1200, 1300}) Click(place, time);
    EXPECT_EQ(CWnd::GetFocus(), &row.shares);
    Click(place, 3000);
    EXPECT_EQ(CWnd::GetFocus(), &row.price);
}

TEST_F(Input, AListsTextFieldHasTheKeysAlsoUntilItsWindowGetsThem) {
    CWnd dialog;
    CComboBox symbols;
    ASSERT_TRUE(dialog.Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 200, 100}, &frame));
    ASSERT_TRUE(symbols.Create(WS_CHILD | WS_VISIBLE | CBS_DROPDOWN, {0, 0, 200, 30}, &dialog, 77));
    symbols.SetFocus();
    EXPECT_EQ(CWnd::GetFocus(), symbols.GetEditCtrl());
    PumpUntilIdle();
    EXPECT_EQ(CWnd::GetFocus(), symbols.GetEditCtrl());
}

// As a maximized sheet's titles come up where its title bar was.
TEST_F(Input, AThirdQuickClickIsNotForWhatTheDoubleClickHasBroughtThere) {
    struct Bar : Listener {
        Listener titles;
        void OnLButtonDblClk(UINT, CPoint) override { titles.Create("", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 50}, this); }
    } bar;
    ASSERT_TRUE(bar.Create("", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 100}, &frame));
    const QPoint place = bar.Peer()->Widget()->mapToGlobal({20, 15});
    for (const ulong time : {1000, 1100, 1200, 1300}) Click(place, time);
    EXPECT_EQ(bar.titles.log, Log{});
    Click(place, 3000);
    EXPECT_EQ(bar.titles.log, (Log{"press 1 20,15", "release 0 20,15"}));
}

TEST_F(Input, ASecondQuickClickIsNotForWhatTheFirstHasMovedThere) {
    struct More : Listener {
        void OnLButtonUp(UINT, CPoint) override { MoveWindow({0, 50, 200, 100}); }
    } more;
    Listener goThere;
    ASSERT_TRUE(goThere.Create("", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 50}, &frame));
    ASSERT_TRUE(more.Create("", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 50}, &frame));
    const QPoint place = more.Peer()->Widget()->mapToGlobal({20, 15});
    for (const ulong time : {1000, 1100, 1200}) Click(place, time);
    EXPECT_EQ(goThere.log, Log{});
    Click(place, 3000);
    EXPECT_EQ(goThere.log, (Log{"press 1 20,15", "release 0 20,15"}));
}

// On a busy machine the mouse is there before the first click is handled, and the desktop may take the menu for open.
TEST_F(Input, AClickElsewhereCountsRightBehindOneInAMenu) {
    const QPoint elsewhere = widget()->mapToGlobal({20, 150});
    QMenu menu(widget());
    QAction* item = menu.addAction(QStringLiteral("Workspace"));
    QAction* other = nullptr;
    for (const char* name : {"Chart", "Quote Sheet", "Tabular Bar"}) other = menu.addAction(QLatin1String(name));
    ulong time = 1000;
    for (QWidget* receiver : {widget(), static_cast<QWidget*>(&menu)}) {
        menu.popup(widget()->mapToGlobal({100, 20}));
        QCursor::setPos(elsewhere);
        PumpUntilIdle();
        Click(menu.mapToGlobal(menu.actionGeometry(item).center()), time += 2000);
        ASSERT_FALSE(menu.isVisible());
        frame.log.clear();
        Click(elsewhere, time += 100, receiver->windowHandle());
        PumpUntilIdle();
        EXPECT_EQ(frame.log, (Log{"press 1 20,150", "release 0 20,150"})) << "by way of " << receiver->metaObject()->className();
    }
    frame.log.clear();
    Click(menu.mapToGlobal(menu.actionGeometry(other).center()), time + 100, menu.windowHandle()); // not meant for what lies below
    PumpUntilIdle();
    EXPECT_EQ(frame.log, Log());
}

TEST_F(Input, ADoubleClicksSecondPressMaySlip) {
    for (const int x : {12, 40}) {
        Type(widget(), Qt::Key_Delete, "\x7f"); // ends the last double click
        frame.log.clear();
        for (const QPoint at : {QPoint(5, 5), QPoint(x, 5)}) {
            Mouse(widget(), QEvent::MouseButtonPress, at);
            Mouse(widget(), QEvent::MouseButtonRelease, at);
        }
        EXPECT_EQ(std::ranges::count(frame.log, "double"), x == 12) << x;
    }
}

TEST_F(Input, AClickTooManyIsNotForTheWindowThatTheOthersHaveOpened) {
    Mouse(widget(), QEvent::MouseButtonPress, {5, 5});
    Mouse(widget(), QEvent::MouseButtonRelease, {5, 5});
    Listener opened;
    ASSERT_TRUE(opened.Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    QWidget* over = opened.Peer()->Widget();
    const QPoint place = over->mapFromGlobal(widget()->mapToGlobal({5, 5}));
    opened.log.clear();
    Mouse(over, QEvent::MouseButtonDblClick, place);
    EXPECT_EQ(opened.log, Log{});
    Mouse(over, QEvent::MouseButtonPress, place);
    EXPECT_EQ(opened.log, Log{Format("press 1 %d,%d", place.x(), place.y())});
}

TEST_F(Input, QuickClicksOnADialogThatGoesAreNotForTheWindowBehind) {
    CWinApp app{"test"};
    app.m_pMainWnd = &frame;
    auto dialog = std::make_unique<Listener>();
    ASSERT_TRUE(dialog->Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, &frame));
    QWidget* over = dialog->Peer()->Widget();
    const QPoint place = over->mapFromGlobal(widget()->mapToGlobal({5, 5}));
    Mouse(over, QEvent::MouseButtonPress, place);
    Mouse(over, QEvent::MouseButtonRelease, place);
    dialog->DestroyWindow();
    frame.log.clear();
    for (int click = 0; click < 3; ++click) Mouse(widget(), QEvent::MouseButtonPress, {5, 5});
    EXPECT_EQ(frame.log, Log{});
    app.m_pMainWnd = nullptr;
}

// The class of the window is one without double clicks.
TEST_F(Input, AFrameKnowsDoubleClicksOfEveryWindow) {
    struct Handle : Listener {
        UINT OnNcHitTest(CPoint) override { return HTCAPTION; }
        void OnNcLButtonDown(UINT, CPoint) override { log.push_back("press"); }
        void OnNcLButtonDblClk(UINT, CPoint) override { log.push_back("double"); }
    } handle;
    RegisterWindowClass("Handle", {.style = CS_VREDRAW | CS_HREDRAW});
    ASSERT_TRUE(handle.Create("Handle", "", WS_CHILD | WS_VISIBLE, {50, 50, 100, 100}, &frame));
    for (const QEvent::Type press : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick}) {
        Mouse(handle.Peer()->Widget(), press, {5, 5});
        Mouse(handle.Peer()->Widget(), QEvent::MouseButtonRelease, {5, 5});
    }
    EXPECT_EQ(handle.log, (Log{"press", "double"}));
}

TEST_F(Input, AControlGetsOnlyWhatItsClassLetsThrough) {
    Digits edit;
    ASSERT_TRUE(edit.Create("", "", WS_CHILD | WS_VISIBLE, {10, 10, 100, 36}, &frame, 77));
    QWidget* line = edit.Peer()->Widget();
    for (char c : {'1', 'x', '2'}) Type(line, c, std::string(1, c).c_str());
    EXPECT_EQ(edit.GetWindowText(), "12");
    EXPECT_EQ(frame.log, (Log{Format("command %d", 77 + (0x300 << 16)), Format("command %d", 77 + (0x300 << 16))}));
    Type(line, Qt::Key_Backspace, "\b");
    EXPECT_EQ(edit.GetWindowText(), "1");
    edit.SendMessage(WM_CHAR, '7');
    EXPECT_EQ(edit.GetWindowText(), "17");
    frame.EnableWindow(FALSE);
    Type(line, '3', "3");
    EXPECT_EQ(edit.GetWindowText(), "17");
}

TEST_F(Input, AFieldKeepsItsSelectionWhileTheMenuBarHasTheKeys) {
    Digits edit;
    ASSERT_TRUE(edit.Create("", "", WS_CHILD | WS_VISIBLE, {10, 10, 100, 36}, &frame, 77));
    auto* line = static_cast<QLineEdit*>(edit.Peer()->Widget());
    line->setText(ToQt(std::string("12")));
    line->selectAll();
    for (QEvent::Type type : {QEvent::FocusOut, QEvent::FocusIn}) {
        QFocusEvent event(type, Qt::MenuBarFocusReason);
        QCoreApplication::sendEvent(line, &event);
    }
    Type(line, '3', "3");
    EXPECT_EQ(edit.GetWindowText(), "3");
}
