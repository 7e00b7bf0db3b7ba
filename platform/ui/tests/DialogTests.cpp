#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/DialogEngine.h"
#include "platform/ui/dialogs/DialogKeys.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/dialogs/OwnerBlock.h"
#include "platform/ui/dialogs/ToolkitDialog.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Notice.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/tests/FilledButton.h"
#include "platform/ui/window/WindowPeer.h"
#include "tests/support/Pump.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QMessageBox>
#include <QWindow>

#include <gtest/gtest.h>

#include <list>

using namespace dlg;

// The toolkit's own tests press keys on the desktop's road by it.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow*, QEvent::Type, int key, Qt::KeyboardModifiers, const QString& text, bool repeats, ushort);

namespace {

struct Params {
    int32_t length = 14, upper = 70, colour = 0xFF0000, width = 1, report = 0, kind = 1, style = 0, day = 0;
    uint32_t count = 5;
    double factor = 2.5;
    char name[8] = "abc";
    std::string title = "Title";
};

const DlgRow kRows[] = {Group("Settings"),
                        Number(1108, "&Length:", &Params::length, 1, 1000).Spin(1041),
                        Colour(1101, "Color:", &Params::colour),
                        Number(1036, "Thickness:", &Params::width, 1, 100).Spin(1042),
                        PenStyle(1037, "Style:", &Params::style).If(1036, Below(2)),
                        Check(2043, "&Report", &Params::report),
                        Group("Others"),
                        Number(1117, "Upper:", &Params::upper, 0, 100).Spin(1043).If(2043).Carried(),
                        Number(1118, "Factor:", &Params::factor, -1, 10),
                        Number(1119, "Count:", &Params::count),
                        Radio(&Params::kind, DlgOption{1201, "One"}, DlgOption{1202, "Two"}, DlgOption{1203, "Three"}),
                        Text(1120, "Name:", &Params::name).Limit(7),
                        Choice(1121, "Day:", &Params::day, {"Monday", "Tuesday"}),
                        Buttons(),
                        Push(1, "OK"),
                        Push(2, "Cancel"),
                        Push(1847, "Use Default")};

class ParamDialog : public CDialog {
public:
    explicit ParamDialog(Params& params, CWnd* parent = nullptr) : CDialog(1555, "Study", kRows, &params, parent) {
        OnControlRange(1, 2000, EN_CHANGE, &ParamDialog::Note);
        OnCommand(1847, &ParamDialog::Restore);
    }
    void Note(UINT id) { changes.push_back(id); }
    void Restore() { LoadRecord(Params()); }
    BOOL OnInitDialog() override {
        CDialog::OnInitDialog();
        if (atInit) atInit(*this);
        return TRUE;
    }
    using CDialog::BindCommand;
    CEdit& Edit(UINT id) { return dynamic_cast<CEdit&>(*GetDlgItem(id)); }
    std::vector<UINT> changes;
    std::function<void(ParamDialog&)> atInit;
};

// The texts of message boxes; every one is answered at once.
struct Boxes {
    Boxes() {
        SetMessageBoxHook([this](const std::string& text, UINT, int&) {
            texts.push_back(text);
            return true;
        });
    }
    ~Boxes() { SetMessageBoxHook({}); }
    std::vector<std::string> texts;
};

void Type(const std::string& keys) {
    for (char c : keys) SendKeyInput(UINT(ToUpper(c)));
    PumpUntilIdle();
}

class Dialogs : public testing::Test {
protected:
    // Runs the dialog; `use` is called once it is shown and may end it.
    int Run(ParamDialog& dialog, std::function<void(ParamDialog&)> use) {
        UINT timer = 0;
        timer = SetThreadTimer(1, [&] {
            KillThreadTimer(timer);
            use(dialog);
            if (dialog.IsWindowVisible()) dialog.EndDialog(99);
        });
        const int code = dialog.DoModal();
        KillThreadTimer(timer);
        return code;
    }
    Params params;
    Boxes boxes;
};

} // namespace

TEST_F(Dialogs, ShowAndTakeValues) {
    ParamDialog dialog(params);
    const int code = Run(dialog, [&](ParamDialog& d) {
        EXPECT_TRUE(d.IsWindowVisible());
        EXPECT_EQ(d.GetDlgItemText(1108), "14");
        EXPECT_EQ(d.GetDlgItemText(1118), "2.5");
        EXPECT_EQ(d.IsDlgButtonChecked(1202), 1u);
        EXPECT_TRUE(d.changes.empty()) << "told while loading";
        d.SetDlgItemText(1108, " 1000 ");
        d.SetDlgItemText(1118, "-0.25");
        d.SetDlgItemText(1119, "4000000000");
        d.SetDlgItemText(1120, "a name");
        dynamic_cast<CButton&>(*d.GetDlgItem(1203)).Click();
        dynamic_cast<CComboBox&>(*d.GetDlgItem(1121)).SetCurSel(1);
        dynamic_cast<CColorListBox&>(*d.GetDlgItem(1101)).SelectColor(0x123456);
        SendKeyInput(VK_RETURN);
        PumpUntilIdle();
    });
    EXPECT_EQ(code, IDOK);
    EXPECT_EQ(params.length, 1000);
    EXPECT_EQ(params.factor, -0.25);
    EXPECT_EQ(params.count, 4000000000u);
    EXPECT_STREQ(params.name, "a name");
    EXPECT_EQ(params.kind, 2);
    EXPECT_EQ(params.day, 1);
    EXPECT_EQ(params.colour, 0x123456);
}

TEST_F(Dialogs, RefuseTheFirstWrongField) {
    const struct {
        UINT id;
        const char *typed, *message;
    } kCases[] = {{1108, "1001", "Enter an integer between 1 and 1000."},
                  {1108, "", "Enter an integer."},
                  {1108, "1o0", "Enter an integer."}, // what isn't taken must not go silently: 10 would be left
                  {1108, "2,5", "Enter an integer. Write it as 1234 or 1,234."},
                  {1108, "99999999999999999999", "Enter an integer between 1 and 1000."},
                  {1118, "1e", "Enter a number."},
                  {1118, "10.5", "Enter a number between -1 and 10."},
                  {1119, "-4", "Enter a positive integer."}};
    for (const auto& wrong : kCases) {
        boxes.texts.clear();
        Params fresh;
        ParamDialog dialog(fresh);
        Run(dialog, [&](ParamDialog& d) {
            d.SetDlgItemText(1036, "7");
            d.SetDlgItemText(1120, "late");
            d.SetDlgItemText(wrong.id, "");
            for (char c : std::string(wrong.typed)) d.GetDlgItem(wrong.id)->SendMessage(WM_CHAR, WPARAM(c));
            SendKeyInput(VK_RETURN);
            PumpUntilIdle();
            EXPECT_EQ(boxes.texts, std::vector<std::string>{wrong.message});
            EXPECT_EQ(CWnd::GetFocus(), d.GetDlgItem(wrong.id));
            int start = 0, end = 0;
            d.Edit(wrong.id).GetSel(start, end);
            EXPECT_EQ(end - start, int(std::string(wrong.typed).size()));
        });
        EXPECT_EQ(fresh.length, 14) << "a wrong number in the record";
        EXPECT_EQ(fresh.width, wrong.id == 1108 ? 1 : 7);
        EXPECT_STREQ(fresh.name, "abc");
    }
}

TEST_F(Dialogs, EnableAndCarry) {
    ParamDialog dialog(params);
    Run(dialog, [&](ParamDialog& d) {
        EXPECT_FALSE(d.GetDlgItem(1117)->IsWindowEnabled());
        EXPECT_TRUE(d.GetDlgItem(1037)->IsWindowEnabled());
        d.SetDlgItemText(1117, "5000"); // not looked at while it is greyed
        d.SetDlgItemText(1036, "3");
        EXPECT_FALSE(d.GetDlgItem(1037)->IsWindowEnabled());
        d.SetDlgItemText(1118, "99");
        d.GetDlgItem(1118)->EnableWindow(FALSE); // nobody could correct it
        EXPECT_TRUE(d.UpdateData());
        EXPECT_EQ(params.upper, 70);
        EXPECT_EQ(params.factor, 2.5);
        dynamic_cast<CButton&>(*d.GetDlgItem(2043)).Click();
        EXPECT_TRUE(d.GetDlgItem(1117)->IsWindowEnabled());
        EXPECT_FALSE(d.UpdateData());
        d.GetDlgItem(2043)->EnableWindow(FALSE);
        d.UpdateEnabled();
        EXPECT_FALSE(d.GetDlgItem(1117)->IsWindowEnabled()) << "its switch is checked, but greyed itself";
        dynamic_cast<CButton&>(*d.GetDlgItem(1847)).Click();
        EXPECT_EQ(d.GetDlgItemText(1036), "1");
        EXPECT_EQ(d.GetDlgItemText(1117), "70");
    });
}

TEST_F(Dialogs, LeaveFieldsAloneThatShowTheirValue) {
    ParamDialog dialog(params);
    Run(dialog, [&](ParamDialog& d) {
        d.Edit(1120).SetSel(1, 2);
        d.UpdateData(FALSE);
        int start = 0, end = 0;
        d.Edit(1120).GetSel(start, end);
        EXPECT_EQ(start, 1);
        EXPECT_EQ(end, 2);
    });
}

TEST_F(Dialogs, AnswerToKeys) {
    ParamDialog dialog(params);
    const int code = Run(dialog, [&](ParamDialog& d) {
        EXPECT_EQ(CWnd::GetFocus(), d.GetDlgItem(1108));
        Type("25x");
        EXPECT_EQ(d.GetDlgItemText(1108), "25x");
        SendKeyInput(VK_UP);
        PumpUntilIdle();
        EXPECT_EQ(d.GetDlgItemText(1108), "26");
        SendKeyInput(VK_TAB);
        PumpUntilIdle();
        EXPECT_EQ(CWnd::GetFocus(), d.GetDlgItem(1101));
        SendKeyInput('R', false, false, true);
        PumpUntilIdle();
        EXPECT_EQ(d.IsDlgButtonChecked(2043), 1u);
        SendKeyInput('R'); // a check box has no use for letters
        PumpUntilIdle();
        EXPECT_EQ(d.IsDlgButtonChecked(2043), 0u);
        SendKeyInput('L', false, false, true);
        PumpUntilIdle();
        EXPECT_EQ(CWnd::GetFocus(), d.GetDlgItem(1108));
        SendKeyInput(VK_ESCAPE);
        PumpUntilIdle();
    });
    EXPECT_EQ(code, IDCANCEL);
}

TEST_F(Dialogs, FillOnlyTheButtonThatEnterPresses) {
    constexpr UINT kOk = IDOK, kName = 10, kNote = 11, kFirst = 12, kSecond = 13;
    static constexpr UINT kButtons[] = {kFirst, kSecond, kOk};
    const DlgRow rows[] = {
        Text(kName, "Name:"), Memo(kNote, "Note:").Style(ES_WANTRETURN), Push(kFirst, "First"), Push(kSecond, "Second"), Buttons(),
        Push(kOk, "OK")};
    ParamDialog dialog(params);
    dialog.SetRows(rows, &params);
    std::vector<UINT> pressed, filled;
    for (const UINT button : kButtons)
        dialog.BindCommand(button, button, CN_COMMAND, [&](UINT id) {
            pressed.push_back(id);
            return TRUE;
        });
    Run(dialog, [&](ParamDialog& d) {
        for (const UINT standard : {kOk, kFirst}) {
            d.SetDefID(standard);
            for (const UINT focus : {kName, kFirst, kSecond, kName, kNote, kOk}) {
                d.GetDlgItem(focus)->SetFocus();
                PumpUntilIdle();
                filled.clear();
                for (const UINT button : kButtons)
                    if (IsFilled(*d.GetDlgItem(button))) filled.push_back(button);
                pressed.clear();
                SendKeyInput(VK_RETURN);
                PumpUntilIdle();
                EXPECT_EQ(filled, pressed) << "with the keys in " << focus << " and the default " << standard;
            }
        }
    });
}

TEST_F(Dialogs, MarkALineThatMayBeReplacedAndNoLetter) {
    enum { kLine = 1, kLetter = 2 };
    const DlgRow rows[] = {Memo(kLine, "Line:"), Memo(kLetter, "Letter:").Style(ES_WANTRETURN)};
    ParamDialog dialog(params);
    dialog.SetRows(rows, &params);
    Run(dialog, [&](ParamDialog& d) {
        for (const UINT field : {kLine, kLetter}) d.SetDlgItemText(field, "old");
        for (int field = 0; field < 2; ++field) {
            SendKeyInput(VK_TAB);
            PumpUntilIdle();
            Type("n");
        }
        EXPECT_EQ(d.GetDlgItemText(kLine), "n");
        EXPECT_EQ(d.GetDlgItemText(kLetter).size(), 4u);
        d.EndDialog(IDCANCEL);
    });
}

TEST_F(Dialogs, TakeWhatIsMarkedInAnOpenListAtTab) {
    enum { kBox = 1, kNext = 2 };
    constexpr UINT kF4 = VK_F1 + 3;
    const DlgRow rows[] = {Choice(kBox, "Days:", {}, {"1", "10", "30"}).Editable(), Text(kNext, "Next:")};
    ParamDialog dialog(params);
    dialog.SetRows(rows, &params);
    Run(dialog, [&](ParamDialog& d) {
        auto& box = dynamic_cast<CComboBox&>(*d.GetDlgItem(kBox));
        const auto leave = [&](const std::string& before, const std::vector<UINT>& keysInList) {
            box.SetWindowText(before);
            box.SetFocus();
            SendKeyInput(kF4);
            PumpUntilIdle();
            EXPECT_TRUE(box.GetDroppedState());
            box.SetEditSel(0, -1);
            for (const UINT key : keysInList) SendKeyInput(key);
            SendKeyInput(VK_TAB);
            PumpUntilIdle();
            EXPECT_FALSE(box.GetDroppedState());
            EXPECT_EQ(CWnd::GetFocus(), d.GetDlgItem(kNext));
            return box.GetWindowText();
        };
        EXPECT_EQ(leave("1", {VK_DOWN}), "10");
        EXPECT_EQ(leave("3", {}), "3") << "30 is marked, but nobody has chosen it";
        EXPECT_EQ(leave("1", {'3'}), "3");
        EXPECT_EQ(leave("1", {'3', VK_UP}), "10");
        box.KeepOpen(true);
        EXPECT_EQ(leave("1", {VK_DOWN}), "1") << "several can be ticked there, and Tab ticks none";
    });
}

TEST_F(Dialogs, EndedWhileMadeAreNeverShown) {
    ParamDialog dialog(params), inner(params);
    bool shown = false;
    dialog.atInit = [&](ParamDialog& d) {
        Run(inner, [&](ParamDialog&) { shown = d.IsWindowVisible(); });
        d.EndDialog(42);
    };
    EXPECT_EQ(dialog.DoModal(), 42);
    EXPECT_FALSE(shown);
    EXPECT_FALSE(dialog.m_hWnd);
}

TEST_F(Dialogs, BlockOnlyTheirOwners) {
    CWnd frame, other, floating;
    ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    ASSERT_TRUE(other.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {300, 0, 600, 200}, nullptr));
    ASSERT_TRUE(floating.Create("Test", "", WS_POPUP | WS_VISIBLE, {0, 300, 300, 330}, &frame, 0, WS_EX_TOOLWINDOW));
    Params second;
    ParamDialog dialog(params, &frame), modeless(second);
    ASSERT_TRUE(modeless.Create(&other));
    Run(dialog, [&](ParamDialog&) {
        EXPECT_FALSE(frame.IsWindowEnabled());
        EXPECT_FALSE(floating.IsWindowEnabled()); // its buttons could close what the dialog counts on
        EXPECT_TRUE(other.IsWindowEnabled());
        EXPECT_TRUE(modeless.IsWindowEnabled());
        frame.DestroyWindow(); // takes the dialog along
    });
    EXPECT_FALSE(dialog.m_hWnd);
    modeless.EndDialog(1);
    EXPECT_FALSE(modeless.m_hWnd);
}

// The test's display gives the keys to every new window, as some desktops do.
TEST_F(Dialogs, ThatLeaveTheKeysHaveThemOnlyOnceTheyTakeThem) {
    CWnd frame;
    CEdit below;
    ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    ASSERT_TRUE(below.Create(WS_VISIBLE, {0, 0, 100, 24}, &frame, 1));
    below.SetFocus();
    ASSERT_TRUE(PumpFor(5000, [&] { return CWnd::GetActiveWindow() == &frame; }));
    ParamDialog dialog(params, &frame);
    dialog.m_takesKeys = false;
    ASSERT_TRUE(dialog.Create());
    dialog.GetDlgItem(1120)->SetFocus();
    Type("a");
    dialog.SetActiveWindow();
    Type("b");
    EXPECT_EQ(below.GetWindowText(), "ab");

    dialog.TakeKeys();
    dialog.GetDlgItem(1120)->SetFocus();
    ASSERT_TRUE(PumpFor(5000, [&] { return CWnd::GetActiveWindow() == &dialog; }));
    Type("c");
    EXPECT_EQ(below.GetWindowText(), "ab");
    dialog.EndDialog(1);
}

TEST_F(Dialogs, TakeTheKeysBackFromTheirOwners) {
    CWnd frame;
    ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    Params second;
    ParamDialog list(params, &frame), item(second, &list);
    Run(list, [&](ParamDialog&) {
        Run(item, [&](ParamDialog&) {
            for (CWnd* owner : {&frame, static_cast<CWnd*>(&list)}) {
                owner->SetActiveWindow();
                PumpUntilIdle(); // until the click on the owner has come
                EXPECT_TRUE(PumpFor(5000, [&] { return CWnd::GetActiveWindow() == &item; }));
            }
        });
    });
}

// Between two questions no window is active.
TEST_F(Dialogs, ThatBlockTheMainWindowOwnTheNextOneAndNoneBesideThem) {
    CWinApp app{"test"};
    CWnd frame;
    ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    app.m_pMainWnd = &frame;
    Params other;
    std::list<ParamDialog> beside; // the toolkit lists windows in any order
    for (int i = 0; i < 8; ++i) ASSERT_TRUE(beside.emplace_back(other, &frame).Create());
    ParamDialog dialog(params, &frame);
    Run(dialog, [&](ParamDialog&) {
        QApplication::setActiveWindow(nullptr);
        EXPECT_EQ(DefaultDialogOwner(), &dialog);
    });
    app.m_pMainWnd = nullptr;
}

// Such as a question that comes by itself while a message is open.
TEST_F(Dialogs, OneBesideAnotherBlocksTheirOwnerUntilBothHaveEnded) {
    struct Case {
        bool isOlderMessage, isOlderFirst;
    };
    for (const Case& row : {Case{false, false}, {false, true}, {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << "message below: " << row.isOlderMessage << ", ends first: " << row.isOlderFirst);
        CWnd frame;
        ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
        frame.SetActiveWindow();
        PumpUntilIdle();
        Params second;
        ParamDialog older(params, &frame), newer(second, &frame);
        QMessageBox message;
        const auto endOlder = [&] { row.isOlderMessage ? message.reject() : older.EndDialog(1); };
        const auto openNewer = [&] {
            Run(newer, [&](ParamDialog&) {
                const QWidget* left = row.isOlderFirst ? newer.Peer()->Widget() : row.isOlderMessage ? &message : older.Peer()->Widget();
                const auto hasKeys = [&] { return QApplication::activeWindow() == left; };
                row.isOlderFirst ? endOlder() : newer.EndDialog(1);
                EXPECT_FALSE(frame.IsWindowEnabled());
                EXPECT_TRUE(PumpFor(5000, hasKeys));
                frame.SetActiveWindow();
                PumpUntilIdle(); // until the click on the owner has come
                EXPECT_TRUE(PumpFor(5000, hasKeys));
                row.isOlderFirst ? newer.EndDialog(1) : endOlder();
            });
        };
        if (row.isOlderMessage) {
            PostFunction(openNewer);
            RunToolkitDialog(message, &frame);
        } else {
            Run(older, [&](ParamDialog&) { openNewer(); });
        }
        EXPECT_TRUE(frame.IsWindowEnabled());
        EXPECT_TRUE(PumpFor(5000, [&] { return CWnd::GetActiveWindow() == &frame; }));
    }
}

TEST_F(Dialogs, MessageBoxesBlockNoMore) {
    SetMessageBoxHook({});
    CWnd frame, other;
    ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    ASSERT_TRUE(other.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {300, 0, 600, 200}, nullptr));
    other.SetActiveWindow();
    PumpUntilIdle();
    UINT timer = SetThreadTimer(5, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
        if (!box) return;
        KillThreadTimer(timer);
        EXPECT_TRUE(frame.IsWindowEnabled());
        EXPECT_FALSE(other.IsWindowEnabled());
        EXPECT_EQ(QApplication::focusWidget(), box->buttons().back()); // Enter goes to it
        box->buttons().back()->click();
    });
    EXPECT_EQ(AfxMessageBox("Sure?", MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2), IDNO);
    EXPECT_TRUE(other.IsWindowEnabled());
}

static void PressKey(int keyWithModifiers) {
    const int key = keyWithModifiers & ~int(Qt::KeyboardModifierMask);
    QKeyEvent event(QEvent::KeyPress, key, Qt::KeyboardModifiers(keyWithModifiers - key), QString(QChar(key)));
    QApplication::sendEvent(QApplication::focusWidget(), &event);
}

// They open under fingers that are typing the next symbol, and a bare letter presses a button.
TEST_F(Dialogs, MessageBoxesTakeNoKeysThatWereTypedBeforeTheyWereSeen) {
    SetMessageBoxHook({});
    int typed = 0;
    UINT timer = SetThreadTimer(5, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
        if (!box) return;
        if (typed++ < 4) return PressKey("NVDA"[typed - 1]);
        KillThreadTimer(timer);
        PumpFor(2000, [] { return false; });
        for (const char* word : {"YUM", "UNH"}) { // nor any from a word, however long it has been read
            for (const char* letter = word; *letter; ++letter) PressKey(*letter);
            PressKey(Qt::Key_Return);
            PumpFor(600, [] { return false; });
        }
        PressKey('Y');
        bool lingers = false; // pressed, while the next letters come
        PumpFor(2000, [&] {
            lingers |= std::ranges::any_of(box->buttons(), &QAbstractButton::isDown);
            return lingers || !box->isVisible();
        });
        EXPECT_FALSE(lingers);
    });
    EXPECT_EQ(AfxMessageBox("Save it?", MB_YESNOCANCEL), IDYES);
    EXPECT_EQ(typed, 5);
}

// In a sheet they lead to another row.
TEST_F(Dialogs, UpAndDownLeaveAQuestionsAnswerToEnter) {
    SetMessageBoxHook({});
    UINT timer = SetThreadTimer(5, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
        if (!box) return;
        KillThreadTimer(timer);
        PumpFor(1500, [] { return false; }); // until it has been read
        for (const int arrow : {Qt::Key_Up, Qt::Key_Down}) {
            PressKey(arrow);
            EXPECT_EQ(QApplication::focusWidget(), box->buttons().back());
        }
        PressKey(Qt::Key_Return);
    });
    EXPECT_EQ(AfxMessageBox("Delete IBM?", MB_YESNO | MB_DEFBUTTON2), IDNO);
}

// He waits for it, but may also be typing the next entry.
TEST_F(Dialogs, ARefusedEntrysMessageIsClosedByALoneEnterSoon) {
    SetMessageBoxHook({});
    for (const bool isAlone : {true, false}) {
        UINT timer = SetThreadTimer(5, [&] {
            auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
            if (!box) return;
            KillThreadTimer(timer);
            const auto closes = [&] {
                PressKey(Qt::Key_Return);
                return PumpFor(200, [&] { return !box->isVisible(); });
            };
            EXPECT_FALSE(closes()) << "nobody has seen it yet";
            PumpFor(400, [] { return false; });
            if (!isAlone) PressKey('6');
            EXPECT_EQ(closes(), isAlone);
            if (box->isVisible()) box->buttons().back()->click();
        });
        ShowRefusal("Enter an integer between 1 and 12.");
    }
}

TEST_F(Dialogs, AnUnknownEntrysMessageTakesTheNextOne) {
    SetMessageBoxHook({});
    struct {
        bool hasRead;
        std::vector<int> keys;
        std::string typed;
        bool isEntered;
    } const cases[] = {{true, {'I', 'X', Qt::Key_Backspace, Qt::CTRL | Qt::Key_1, 'B', 'M', Qt::Key_Return}, "IBM", true},
                       {false, {Qt::Key_Return, 'I', 'B', 'M', Qt::Key_Tab, '5', Qt::Key_Return}, "IBM,5", true}, // the first one bounces
                       {false, {'I', 'B'}, "IB", false},
                       {false, {'I', 'B', Qt::Key_Escape}, "", false}};
    for (const auto& row : cases) {
        UINT timer = SetThreadTimer(5, [&] {
            auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
            if (!box) return;
            KillThreadTimer(timer);
            if (row.hasRead) PumpFor(1500, [] { return false; });
            for (const int key : row.keys) {
                EXPECT_TRUE(box->isVisible());
                PressKey(key);
            }
            EXPECT_EQ(box->isVisible(), !row.isEntered);
            if (box->isVisible()) box->buttons().back()->click();
        });
        const TypedEntry next = ShowUnknownEntry("IBN not found.");
        EXPECT_EQ(next.text, row.typed);
        EXPECT_EQ(next.isEntered, row.isEntered);
    }
}

// As long as the desktop hasn't given the keys to the message.
TEST_F(Dialogs, AnUnknownEntrysMessageTakesLettersThatComeToTheWindowBelow) {
    SetMessageBoxHook({});
    CWnd frame;
    ASSERT_TRUE(frame.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    frame.SetActiveWindow();
    PumpUntilIdle();
    PostFunction([&] {
        QWindow* below = frame.Peer()->Widget()->windowHandle();
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(below, type, Qt::Key_F, Qt::NoModifier, QStringLiteral("f"), false, 1);
        CancelTopDialog();
    });
    EXPECT_EQ(ShowUnknownEntry("IBN not found.").text, "f");
}

TEST_F(Dialogs, MessageBoxesKeepTheLinesOfTheirText) {
    SetMessageBoxHook({});
    const std::string line = "terminate abnormally, including: Option Montage windows, StochRSI";
    UINT timer = SetThreadTimer(5, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
        if (!box) return;
        KillThreadTimer(timer);
        const auto* label = box->findChild<QLabel*>(QStringLiteral("qt_msgbox_label"));
        ASSERT_TRUE(label);
        EXPECT_LT(label->heightForWidth(label->width()), 4 * label->fontMetrics().lineSpacing());
        box->buttons().back()->click();
    });
    AfxMessageBox("A short one\r\n" + line + "\r\nstudy.", MB_OK | MB_ICONEXCLAMATION);
}

TEST_F(Dialogs, MessageBoxesBreakLongLines) {
    SetMessageBoxHook({});
    const std::string line = "Other programs get their quotes from here, and " + std::string(60, 'x') + " as well as their prices.";
    for (const std::string& text : {line + "\n\nEnd it?", line + "\n" + line, line}) {
        UINT timer = SetThreadTimer(5, [&] {
            auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
            if (!box) return;
            KillThreadTimer(timer);
            const auto* label = box->findChild<QLabel*>(QStringLiteral("qt_msgbox_label"));
            ASSERT_TRUE(label);
            EXPECT_TRUE(label->wordWrap());
            EXPECT_GE(label->width(), 450);
            EXPECT_GE(label->height(), label->heightForWidth(label->width()));
            box->buttons().back()->click();
        });
        AfxMessageBox(text, MB_YESNO);
    }
}

TEST_F(Dialogs, MessageBoxesOfEndlessTextsKeepTheirButtonsOnTheScreen) {
    SetMessageBoxHook({});
    std::string text;
    for (int i = 0; i < 5000; ++i) text += "(XYZ +";
    UINT timer = SetThreadTimer(5, [&] {
        auto* box = qobject_cast<QMessageBox*>(QApplication::activeWindow());
        if (!box) return;
        KillThreadTimer(timer);
        EXPECT_LT(box->height(), GetMonitorRect({}).Height());
        EXPECT_TRUE(box->text().endsWith(QLatin1String("not found.")));
        box->buttons().back()->click();
    });
    AfxMessageBox(text + " not found.");
}

TEST_F(Dialogs, StayHiddenUntilTheLoopHasNothingToDo) {
    ParamDialog dialog(params);
    dialog.m_hidden = true;
    bool early = true;
    dialog.atInit = [&](ParamDialog& d) { PostFunction([&] { early = d.IsWindowVisible(); }); };
    Run(dialog, [&](ParamDialog& d) {
        PumpFor(200, [&] { return d.IsWindowVisible(); });
        EXPECT_TRUE(d.IsWindowVisible());
    });
    EXPECT_FALSE(early);
}

TEST_F(Dialogs, ExchangeInTheStatedOrder) {
    const DlgRow rows[] = {Number(1, "", &Params::length, 1, 10), Number(2, "", &Params::width, 1, 10),
                           Number(3, "", &Params::upper, 1, 10).Order(1)};
    CDialog dialog(7, "", rows, &params);
    ASSERT_TRUE(dialog.Create());
    for (const auto& [id, text] : {std::pair(1, "0"), std::pair(2, "5"), std::pair(3, "6")}) dialog.SetDlgItemText(UINT(id), text);
    EXPECT_FALSE(dialog.UpdateData());
    EXPECT_EQ(params.upper, 6) << "comes first, though it stands last";
    EXPECT_EQ(params.width, 1);
}

TEST_F(Dialogs, CutNothingOffAndCoverNothing) {
    std::vector<DlgRow> grid{Group("Grid"), Grid({"Show", "Width", "Color"})};
    for (UINT i = 0; i < 12; ++i)
        for (DlgRow& row :
             std::vector<DlgRow>{Line("Line"), Check(100 + i * 10, "", &Params::report),
                                 Number(101 + i * 10, "", &Params::width).Spin(102 + i * 10), Colour(103 + i * 10, "", &Params::colour)})
            grid.push_back(std::move(row));
    const DlgRow list[] = {
        Label(5,
              "A text that is so long that it has to be broken into several lines, since no dialog should be as wide as a whole sentence."),
        List(1),
        Push(2, "One"),
        Push(3, "Two"),
        Group("Right"),
        Memo(4, "Text:"),
        Text(6, "Name:"),
        Buttons(),
        Push(7, "OK"),
        Push(8, "A long text on a button")};
    for (std::span<const DlgRow> rows : {std::span<const DlgRow>(kRows), std::span<const DlgRow>(grid), std::span<const DlgRow>(list)}) {
        CDialog dialog(7, "", rows, &params);
        ASSERT_TRUE(dialog.Create());
        PumpUntilIdle();
        const std::vector<CWnd*> controls = dialog.GetChildren();
        for (const CWnd* control : controls) {
            CRect rect = control->GetWindowRect(), common;
            dialog.ScreenToClient(rect);
            EXPECT_GE(rect.Width(), 10) << control->GetDlgCtrlID();
            EXPECT_GE(rect.Height(), 10) << control->GetDlgCtrlID();
            common.UnionRect(rect, dialog.GetClientRect());
            EXPECT_EQ(common, dialog.GetClientRect()) << control->GetDlgCtrlID();
            for (const CWnd* other : controls)
                EXPECT_TRUE(other == control || !common.IntersectRect(control->GetWindowRect(), other->GetWindowRect()))
                    << control->GetDlgCtrlID() << " " << other->GetDlgCtrlID();
        }
    }
}

// What a window with tabs does with its pages.
TEST_F(Dialogs, OpenAsPagesOfAnotherWindow) {
    CWnd sheet;
    CButton ok;
    ASSERT_TRUE(sheet.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 700, 500}, nullptr));
    const std::vector<DlgRow> rows = PageRows(kRows);
    const CSize size = DialogEngine::Measure(sheet, rows);
    EXPECT_GT(size.cy, 100);
    EXPECT_TRUE(sheet.GetChildren().empty());
    ParamDialog page(params);
    page.SetRows(rows, &params);
    ASSERT_TRUE(DialogEngine::Open(page, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT, &sheet));
    page.MoveWindow({CPoint{0, 0}, size});
    ASSERT_TRUE(ok.Create("&OK", WS_VISIBLE | WS_TABSTOP, {600, 400, 680, 426}, &sheet, 1));
    EXPECT_FALSE(page.GetDlgItem(1));
    EXPECT_EQ(page.GetDlgItemText(1108), "14");
    EXPECT_GT(page.GetDlgItem(1108)->GetWindowRect().Width(), 50);
    EXPECT_EQ(NextTabStop(sheet, &ok, false), page.GetDlgItem(1108));
    EXPECT_EQ(NextTabStop(sheet, page.GetDlgItem(1108), true), &ok);
    page.SetDlgItemText(1108, "0");
    EXPECT_FALSE(page.UpdateData());
    EXPECT_EQ(boxes.texts.size(), 1u);
}

TEST(PageRows, KeepOneButton) {
    const DlgRow rows[] = {Group("A"),
                           Number(5, "", &Params::length),
                           Buttons(),
                           Push(1909, "Use Factory Default"),
                           Push(1, "OK"),
                           Push(2, "Cancel"),
                           Push(1847, "Use Default"),
                           Push(1910, "Save As Default"),
                           Push(7, "More")};
    const std::vector<DlgRow> page = PageRows(rows);
    ASSERT_EQ(page.size(), 5u);
    EXPECT_EQ(page[3].id, 7u);
    EXPECT_EQ(page[4].id, 1909u);
}
