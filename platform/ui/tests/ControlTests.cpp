#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/controls/RtfReader.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/window/WindowPeer.h"
#include "tests/support/Pump.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QClipboard>
#include <QCursor>
#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QTextBlock>
#include <QTextDocument>

#include <gtest/gtest.h>

namespace {

constexpr DWORD kShown = WS_VISIBLE;
using Codes = std::vector<int>;

// Notes what its controls tell it.
class Host : public CWnd {
public:
    Codes codes;
    std::function<LRESULT(NMHDR&)> answer;
    std::vector<UINT> posted;
    BOOL OnCommandNotice(UINT, int code, CWnd*) override {
        codes.push_back(code);
        return TRUE;
    }
    BOOL OnNotifyNotice(UINT, NMHDR& notice, LRESULT& result) override {
        codes.push_back(notice.code);
        if (answer) result = answer(notice);
        return TRUE;
    }
    LRESULT WindowProc(UINT message, WPARAM w, LPARAM l) override {
        if (message == WM_USER + 229) posted.push_back(message);
        return CWnd::WindowProc(message, w, l);
    }
    Codes Take() { return std::exchange(codes, {}); }
};

class Controls : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(host.Create("Test", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 400, 300}, nullptr));
        PumpUntilIdle();
    }
    // Through the toolkit, as a user would.
    static void Press(CWnd& window, CPoint client, Qt::MouseButton button = Qt::LeftButton, int times = 1,
                      Qt::KeyboardModifiers keys = Qt::NoModifier) {
        CPoint screen = client;
        window.ClientToScreen(screen);
        QWidget* around = window.Peer()->Widget();
        QWidget* widget = around->childAt(client.x, client.y);
        if (!widget) widget = around;
        const QPoint global(screen.x, screen.y), at = widget->mapFromGlobal(global);
        for (int i = 0; i < times; ++i)
            for (QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease}) {
                if (type == QEvent::MouseButtonDblClick && i != 1) continue;
                QMouseEvent event(type, at, global, button, type == QEvent::MouseButtonRelease ? Qt::NoButton : button, keys);
                event.setTimestamp(s_time += 10);
                QCoreApplication::sendEvent(widget, &event);
                if (!FromHandleStill(window)) return;
            }
        s_time += 2000;
    }
    static bool FromHandleStill(CWnd& window) { return window.m_hWnd; }
    static void Type(std::string_view keys) {
        for (char c : keys) SendKeyInput(UINT(ToUpper(c)), c >= 'A' && c <= 'Z');
        PumpUntilIdle();
    }
    static inline ulong s_time = 100000;
    Host host;
};

} // namespace

TEST_F(Controls, AFieldTellsOfEveryChangeOnce) {
    CEdit edit;
    ASSERT_TRUE(edit.Create(kShown | ES_UPPERCASE, {10, 10, 110, 36}, &host, 5));
    edit.SetWindowText("one");
    EXPECT_EQ(host.Take(), (Codes{EN_UPDATE, EN_CHANGE}));
    edit.SetWindowText("ONE");
    EXPECT_EQ(host.Take(), Codes{});
    edit.SetFocus();
    edit.SetSel(1, 2);
    host.Take();
    Type("x");
    EXPECT_EQ(edit.GetWindowText(), "OXE");
    EXPECT_EQ(host.Take(), (Codes{EN_UPDATE, EN_CHANGE}));
    edit.SetLimitText(3);
    Type("y");
    EXPECT_EQ(edit.GetWindowText(), "OXE");
    EXPECT_EQ(host.Take(), Codes{EN_MAXTEXT});
    edit.SetWindowText("LONGER");
    EXPECT_EQ(edit.GetWindowText(), "LONGER") << "only the user is limited";
    edit.SetSel(0, 4);
    edit.ReplaceSel("STRONG");
    EXPECT_EQ(edit.GetWindowText(), "STRONGER");
    edit.SetSel(0, 6);
    edit.ReplaceSel("BE");
    EXPECT_EQ(edit.GetWindowText(), "BEER");
}

TEST_F(Controls, ALetterWithAltIsNoText) {
    for (const DWORD lines : {0u, DWORD(ES_MULTILINE)}) {
        CEdit edit;
        ASSERT_TRUE(edit.Create(kShown | lines, {10, 10, 110, 36}, &host, 5));
        edit.SetFocus();
        SendKeyInput('S', false, false, true);
        Type("a");
        EXPECT_EQ(edit.GetWindowText(), "a");
    }
}

TEST_F(Controls, SeveralLinesAreCountedWithTheirEnds) {
    CEdit edit;
    ASSERT_TRUE(edit.Create(kShown | ES_MULTILINE | ES_AUTOHSCROLL, {10, 10, 210, 110}, &host, 5));
    edit.SetWindowText("ab\r\ncde\r\n\r\nf");
    EXPECT_EQ(edit.GetWindowText(), "ab\r\ncde\r\n\r\nf");
    EXPECT_EQ(edit.GetLineCount(), 4);
    edit.SetSel(4, 7);
    int start = 0, end = 0;
    edit.GetSel(start, end);
    EXPECT_EQ(start, 4);
    EXPECT_EQ(end, 7);
    edit.ReplaceSel("x\r\ny");
    EXPECT_EQ(edit.GetWindowText(), "ab\r\nx\r\ny\r\n\r\nf");
    edit.SetSel(-1, -1);
    edit.SetFocus();
    SendKeyInput(VK_RETURN);
    PumpUntilIdle();
    EXPECT_EQ(edit.GetLineCount(), 6);
}

TEST_F(Controls, FieldsTakeLettersOfAnyLanguageWholeAndAsFarAsTheyFit) {
    const std::string da = FromUtf8("\u30C0"), u = FromUtf8("\u00FC"), face = FromUtf8("\U0001F600");
    for (const DWORD lines : {0u, DWORD(ES_MULTILINE)}) {
        CEdit edit;
        ASSERT_TRUE(edit.Create(kShown | lines, {10, 10, 110, 36}, &host, 5));
        edit.SetLimitText(10);
        edit.SetFocus();
        QWidget* widget = QApplication::focusWidget();
        const auto type = [&](const std::string& letter) {
            QKeyEvent event(QEvent::KeyPress, 0, Qt::NoModifier, ToQt(letter));
            QCoreApplication::sendEvent(widget, &event);
        };
        for (const std::string& letter : {da, u, da, da, u}) type(letter);
        EXPECT_EQ(edit.GetWindowText(), da + u + da + u);
        type("x");
        EXPECT_EQ(edit.GetWindowText(), da + u + da + u) << "it is full";
        edit.SetSel(4, 9);
        int start = 0, end = 0;
        edit.GetSel(start, end);
        EXPECT_EQ(std::pair(start, end), std::pair(4, 9));
        type("x");
        EXPECT_EQ(edit.GetWindowText(), da + 'x' + u);
        edit.SetWindowText("ab");
        edit.SetSel(1, 1);
        type(face);
        EXPECT_EQ(edit.GetWindowText(), 'a' + face + 'b');
    }
}

TEST_F(Controls, DecimalFieldsShowWhatIsNoNumber) {
    CFloatEdit edit;
    ASSERT_TRUE(edit.Create(kShown, {10, 10, 110, 36}, &host, 5));
    for (char c : std::string("1.23O4567-")) edit.SendMessage(WM_CHAR, WPARAM(c));
    PumpUntilIdle();
    EXPECT_EQ(edit.GetWindowText(), "1.23O4");
    EXPECT_EQ(host.posted.size(), 1u);
    edit.SetFocus();
    for (const char* key : {"Ctrl+A", "7"}) drive::Key(key);
    PumpUntilIdle();
    EXPECT_EQ(edit.GetWindowText(), "7") << "it was written behind the old number";
}

TEST_F(Controls, CapitalsAreThoseOfSymbols) {
    CEdit edit;
    ASSERT_TRUE(edit.Create(kShown | ES_UPPERCASE, {10, 10, 110, 36}, &host, 5));
    for (const char16_t letter : std::u16string(u"\u0130b\u0131\u015F")) edit.SendMessage(WM_CHAR, letter); // Turkish ones
    PumpUntilIdle();
    EXPECT_EQ(edit.GetWindowText(), "IBI" + FromUtf8("\u015E"));
}

TEST_F(Controls, ArrowsStepWhatIsTyped) {
    CEdit edit;
    CSpinButtonCtrl spin;
    ASSERT_TRUE(edit.Create(kShown, {10, 10, 110, 36}, &host, 5));
    ASSERT_TRUE(spin.Create(kShown | UDS_AUTOBUDDY | UDS_SETBUDDYINT | UDS_ARROWKEYS, {110, 10, 130, 36}, &host, 6));
    const CPoint up{5, 5}, down{5, 20};
    edit.SetWindowText("7");
    Press(spin, up);
    EXPECT_EQ(edit.GetWindowText(), "6") << "a range never set runs backwards";
    spin.SetRange(-3, 1000);
    edit.SetWindowText("5000");
    Press(spin, up);
    EXPECT_EQ(edit.GetWindowText(), "1000");
    Press(spin, down);
    EXPECT_EQ(edit.GetWindowText(), "999");
    edit.SetWindowText("-3");
    Press(spin, down);
    EXPECT_EQ(edit.GetWindowText(), "-3");
    host.answer = [](NMHDR& notice) {
        const auto& step = static_cast<NMUPDOWN&>(notice);
        EXPECT_EQ(step.iPos, -3);
        EXPECT_EQ(step.iDelta, 1);
        return 1;
    };
    Press(spin, up);
    EXPECT_EQ(edit.GetWindowText(), "-3");
}

TEST_F(Controls, RadioButtonsBelongToTheirGroup) {
    CButton buttons[4];
    for (UINT i = 0; i < 4; ++i)
        ASSERT_TRUE(buttons[i].Create("", kShown | BS_AUTORADIOBUTTON | (i == 0 || i == 3 ? DWORD(WS_GROUP) : 0),
                                      {10, int(i) * 30, 100, int(i) * 30 + 24}, &host, i + 1));
    buttons[3].SetCheck(1);
    for (int i : {1, 2, 2}) buttons[i].Click();
    EXPECT_EQ(buttons[1].GetCheck(), 0);
    EXPECT_EQ(buttons[2].GetCheck(), 1);
    EXPECT_EQ(buttons[3].GetCheck(), 1);
    buttons[2].SetFocus();
    SendKeyInput(VK_DOWN); // round the end
    PumpUntilIdle();
    EXPECT_EQ(buttons[0].GetCheck(), 1);
    EXPECT_EQ(CWnd::GetFocus(), &buttons[0]);
}

TEST_F(Controls, AChoiceTellsInOrder) {
    CComboBox box;
    ASSERT_TRUE(box.Create(kShown | CBS_DROPDOWN | CBS_SORT, {10, 10, 160, 200}, &host, 5));
    EXPECT_LT(box.GetWindowRect().Height(), 40) << "the height is that of the open list";
    for (const char* text : {"beta", "Alpha", "gamma"}) box.AddString(text);
    EXPECT_EQ(box.GetLBText(0), "Alpha");
    EXPECT_EQ(box.GetCurSel(), -1);
    EXPECT_EQ(box.FindStringExact(-1, "GAMMA"), 2);
    EXPECT_EQ(box.FindStringExact(-1, "gam"), -1);
    EXPECT_EQ(box.SelectString(-1, "be"), 1);
    box.SetWindowText("typed");
    EXPECT_EQ(host.Take(), Codes{}) << "the program's own changes";

    box.SetFocus();
    PumpUntilIdle();
    host.Take();
    box.SetEditSel(0, -1);
    Type("g");
    EXPECT_EQ(host.Take(), (Codes{CBN_EDITUPDATE, CBN_EDITCHANGE}));
    EXPECT_EQ(box.GetCurSel(), -1);

    SendKeyInput(VK_F1 + 3);
    PumpUntilIdle();
    ASSERT_TRUE(box.GetDroppedState());
    auto* list = dynamic_cast<CListBox*>(box.GetListWnd());
    ASSERT_TRUE(list);
    CRect item;
    list->GetItemRect(1, item);
    Press(*list, item.CenterPoint());
    EXPECT_EQ(host.Take(), (Codes{CBN_DROPDOWN, CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE}));
    EXPECT_EQ(box.GetWindowText(), "beta");

    box.ShowDropDown();
    SendKeyInput(VK_DOWN);
    PumpUntilIdle();
    EXPECT_EQ(box.GetCurSel(), 2) << "what is marked in the open list";
    SendKeyInput(VK_ESCAPE);
    PumpUntilIdle();
    EXPECT_EQ(host.Take(), (Codes{CBN_DROPDOWN, CBN_SELENDCANCEL, CBN_CLOSEUP}));
    EXPECT_EQ(box.GetCurSel(), 1);
    box.ShowDropDown();
    Press(host, {300, 200});
    EXPECT_FALSE(box.GetDroppedState());
}

TEST_F(Controls, AWholeNameTypedInAListChoosesTheEntryThatIsCalledSo) {
    CComboBox box;
    ASSERT_TRUE(box.Create(kShown | CBS_DROPDOWNLIST, {10, 10, 160, 200}, &host, 5));
    for (const char* text : {"High", "Last", "Last/ExtHrs", "Low"}) box.AddString(text);
    box.SetCurSel(1);
    box.SetFocus();
    PumpUntilIdle();
    Type("las");
    EXPECT_EQ(box.GetCurSel(), 2);
    Type("t");
    EXPECT_EQ(box.GetCurSel(), 1);
}

TEST_F(Controls, AHeadingInAnOpenListIsNotMarkedByTheMouse) {
    CComboBoxEx box;
    ASSERT_TRUE(box.Create(kShown | CBS_DROPDOWNLIST, {10, 10, 160, 200}, &host, 5));
    for (const char* text : {"All", "Companies", "Mergers"}) box.InsertItem(-1, text, -1);
    box.SetHeading(1);
    box.ShowDropDown();
    auto& list = dynamic_cast<CListBox&>(*box.GetListWnd());
    CRect item;
    for (const auto& [row, marked] : {std::pair(2, 2), {1, 2}, {0, 0}, {1, 0}}) {
        list.GetItemRect(row, item);
        CPoint screen = item.CenterPoint();
        list.ClientToScreen(screen);
        QCursor::setPos(screen.x, screen.y);
        drive::Mouse(list, "move", item.CenterPoint());
        EXPECT_EQ(list.GetCurSel(), marked) << row;
    }
    Press(list, item.CenterPoint());
    EXPECT_EQ(list.GetCurSel(), 0);
    EXPECT_TRUE(box.GetDroppedState());
}

TEST_F(Controls, ADroppedTextReplacesThatOfAChoice) {
    CComboBox box;
    ASSERT_TRUE(box.Create(kShown | CBS_DROPDOWN, {10, 10, 160, 200}, &host, 5));
    box.SetWindowText("MSFT");
    QMimeData dropped;
    dropped.setText(QStringLiteral("IBM"));
    QDragEnterEvent enter({40, 5}, Qt::CopyAction, &dropped, Qt::LeftButton, Qt::NoModifier);
    QDropEvent drop({40, 5}, Qt::CopyAction, &dropped, Qt::LeftButton, Qt::NoModifier);
    for (QEvent* event : {static_cast<QEvent*>(&enter), static_cast<QEvent*>(&drop)})
        QCoreApplication::sendEvent(box.GetEditCtrl()->Peer()->Widget(), event);
    QKeyEvent comma(QEvent::KeyPress, Qt::Key_Comma, Qt::NoModifier, QStringLiteral(","));
    QCoreApplication::sendEvent(box.GetEditCtrl()->Peer()->Widget(), &comma);
    EXPECT_EQ(box.GetWindowText(), "IBM,") << "an interval follows";
    for (QEvent* event : {static_cast<QEvent*>(&enter), static_cast<QEvent*>(&drop)})
        QCoreApplication::sendEvent(box.GetEditCtrl()->Peer()->Widget(), event);
    Type("x");
    EXPECT_EQ(box.GetWindowText(), "x");
}

TEST_F(Controls, PastingAPictureKeepsWhatIsMarked) {
    CEdit edit;
    ASSERT_TRUE(edit.Create(kShown, {10, 10, 160, 40}, &host, 5));
    edit.SetWindowText("mine");
    edit.SetSel(0, -1);
    QApplication::clipboard()->setImage(QImage(2, 2, QImage::Format_RGB32));
    QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
    QCoreApplication::sendEvent(edit.Peer()->Widget(), &paste);
    EXPECT_EQ(edit.GetWindowText(), "mine");
}

TEST_F(Controls, AChoiceMayGoInItsOwnNotice) {
    struct Closing : Host {
        CComboBox box;
        BOOL OnCommandNotice(UINT, int code, CWnd*) override {
            if (code == CBN_SELENDOK) box.DestroyWindow();
            return TRUE;
        }
    } closing;
    ASSERT_TRUE(closing.Create("", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 300, 200}, nullptr));
    ASSERT_TRUE(closing.box.Create(kShown | CBS_DROPDOWNLIST, {10, 10, 160, 200}, &closing, 5));
    closing.box.AddString("one");
    closing.box.ShowDropDown();
    Press(*closing.box.GetListWnd(), {10, 10});
    EXPECT_FALSE(closing.box.m_hWnd);
    PumpUntilIdle();
}

// A list whose entries can be ticked while it stays open: its window is taken over when it first asks for its colours.
TEST_F(Controls, AnOpenListCanBeTakenOver) {
    struct Ticks : CComboBox {
        struct List : CWnd {
            int pressed = 0;
            void OnLButtonDown(UINT flags, CPoint point) override {
                ++pressed;
                CWnd::OnLButtonDown(flags, point);
            }
            void OnLButtonUp(UINT, CPoint) override {}
        } list;
        int drawn = 0;
        CBrush* OnCtlColor(CDC& dc, CWnd& control, UINT kind) override {
            if (kind == CTLCOLOR_LISTBOX && !list.m_hWnd) list.SubclassWindow(control);
            return CComboBox::OnCtlColor(dc, control, kind);
        }
        BOOL DrawItem(DRAWITEMSTRUCT& item) override {
            drawn += item.itemID >= 0;
            return TRUE;
        }
    } box;
    ASSERT_TRUE(box.Create(kShown | CBS_DROPDOWN | CBS_OWNERDRAWFIXED | CBS_HASSTRINGS, {10, 10, 160, 200}, &host, 5));
    box.AddString("one"), box.AddString("two");
    box.ShowDropDown();
    PumpUntilIdle();
    ASSERT_TRUE(box.list.m_hWnd);
    EXPECT_EQ(box.GetListWnd(), &box.list);
    EXPECT_GE(box.drawn, 2);
    Press(box.list, {10, 10});
    EXPECT_EQ(box.list.pressed, 1);
    EXPECT_TRUE(box.GetDroppedState());
}

TEST_F(Controls, ColoursAreAddedBeforeMore) {
    CColorListBox box;
    ASSERT_TRUE(box.Create(kShown, {10, 10, 160, 200}, &host, 5));
    box.AddStandardColors(TRUE);
    EXPECT_EQ(box.GetCount(), 22);
    EXPECT_EQ(box.GetItemData(0), WPARAM(kNoColor));
    EXPECT_EQ(box.GetItemData(21), 0xFF000000u);
    box.SelectColor(DefaultPaletteColor(13));
    EXPECT_EQ(box.GetCount(), 22);
    box.SelectColor(0x123456);
    EXPECT_EQ(box.GetCount(), 23);
    EXPECT_EQ(box.GetItemData(21), 0x123456u);
    EXPECT_EQ(box.GetCurSel(), 21);
    box.SetFocus();
    SendKeyInput(VK_UP);
    PumpUntilIdle();
    EXPECT_EQ(box.GetColor(), DefaultPaletteColor(19));
}

TEST_F(Controls, AListAnswersWhereItsEntriesAre) {
    struct Drawn : CListBox {
        std::vector<std::tuple<int, UINT, UINT>> states;
        BOOL DrawItem(DRAWITEMSTRUCT& item) override {
            states.emplace_back(item.itemID, item.itemAction, item.itemState);
            return TRUE;
        }
        BOOL MeasureItem(MEASUREITEMSTRUCT& item) override {
            item.itemHeight = 17;
            return TRUE;
        }
    } box;
    ASSERT_TRUE(box.Create(kShown | LBS_NOTIFY | LBS_OWNERDRAWFIXED | LBS_HASSTRINGS, {10, 10, 160, 110}, &host, 5));
    for (int i = 0; i < 3; ++i) box.SetItemData(box.AddString(Format("%d", i)), WPARAM(100 + i));
    PumpUntilIdle();
    bool outside = false;
    EXPECT_EQ(box.ItemFromPoint({5, 20}, outside), 1);
    EXPECT_FALSE(outside);
    EXPECT_EQ(box.ItemFromPoint({5, 90}, outside), 2);
    EXPECT_TRUE(outside);
    box.SetCurSel(0);
    EXPECT_EQ(host.Take(), Codes{});
    Press(box, {5, 20});
    EXPECT_EQ(box.GetCurSel(), 1);
    host.codes.erase(std::remove(host.codes.begin(), host.codes.end(), LBN_SETFOCUS), host.codes.end());
    EXPECT_EQ(host.Take(), Codes{LBN_SELCHANGE});
    Press(box, {5, 20}, Qt::LeftButton, 2);
    EXPECT_EQ(host.Take(), Codes{LBN_DBLCLK});
    box.SetFocus();
    PumpUntilIdle();
    box.states.clear();
    box.Peer()->Widget()->grab();
    const UINT both = ODS_SELECTED | ODS_FOCUS;
    EXPECT_EQ(box.states, (std::vector<std::tuple<int, UINT, UINT>>{
                              {0, ODA_DRAWENTIRE, 0}, {1, ODA_DRAWENTIRE, both}, {1, ODA_FOCUS, both}, {2, ODA_DRAWENTIRE, 0}}));
    box.ReplaceString(1, "new");
    EXPECT_EQ(box.GetCurSel(), 1);
    box.DeleteString(1);
    EXPECT_EQ(box.GetCurSel(), -1);
    EXPECT_EQ(box.GetItemData(1), 102u);
}

TEST_F(Controls, OnlyTheListWithTheKeysMarksItsChoiceInFull) {
    CListBox box;
    CTreeCtrl tree;
    CListCtrl table;
    ASSERT_TRUE(box.Create(kShown | LBS_NOTIFY | LBS_HASSTRINGS, {0, 0, 100, 100}, &host, 5));
    ASSERT_TRUE(tree.Create(kShown, {100, 0, 200, 100}, &host, 6));
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT, {200, 0, 300, 100}, &host, 7));
    table.InsertColumn(0, "Name", LVCFMT_LEFT, 100);
    box.SetCurSel(box.AddString("entry"));
    tree.SelectItem(tree.InsertItem("entry"));
    table.SetItemState(table.InsertItem(0, "entry"), LVIS_SELECTED, LVIS_SELECTED);
    CWnd* const lists[] = {&box, &tree, &table};
    for (CWnd* focused : lists) {
        focused->SetFocus();
        PumpUntilIdle();
        for (CWnd* list : lists) {
            const QImage picture = list->Peer()->Widget()->grab().toImage();
            const QColor accent = QApplication::palette().color(QPalette::Highlight);
            int marked = 0;
            for (int x = 2; x < picture.width() - 2; ++x)
                for (int y = 2; y < picture.height() - 2; ++y) marked += picture.pixelColor(x, y) == accent;
            EXPECT_EQ(marked > 500, list == focused) << list->GetDlgCtrlID() << ' ' << focused->GetDlgCtrlID();
        }
    }
}

TEST_F(Controls, DownBeginsAtTheFirstLine) {
    CListBox box;
    CListCtrl table;
    ASSERT_TRUE(box.Create(kShown | LBS_NOTIFY | LBS_HASSTRINGS, {10, 10, 160, 110}, &host, 5));
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT, {170, 10, 310, 210}, &host, 6));
    table.InsertColumn(0, "Name", LVCFMT_LEFT, 100);
    for (int i = 0; i < 3; ++i) box.AddString("entry"), table.InsertItem(i, "row");
    for (CWnd* list : {static_cast<CWnd*>(&box), static_cast<CWnd*>(&table)}) {
        list->SetFocus();
        SendKeyInput(VK_DOWN);
        PumpUntilIdle();
    }
    EXPECT_EQ(box.GetCurSel(), 0);
    EXPECT_EQ(table.GetNextItem(-1, LVNI_SELECTED), 0);
}

TEST_F(Controls, TablesKeepTheirSelectionWhenSorted) {
    CListCtrl table;
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT, {10, 10, 310, 210}, &host, 5));
    table.SetExtendedStyle(LVS_EX_FULLROWSELECT | LVS_EX_CHECKBOXES);
    table.InsertColumn(0, "Name", LVCFMT_LEFT, 100);
    table.InsertColumn(1, "Size", LVCFMT_RIGHT, 80);
    for (int i = 0; i < 5; ++i) {
        table.InsertItem(i, Format("row %d", i));
        table.SetItemText(i, 1, Format("%d", i * i));
        table.SetItemData(i, i);
    }
    EXPECT_EQ(host.Take(), Codes{});
    table.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
    table.SetItemState(3, LVIS_SELECTED, LVIS_SELECTED);
    EXPECT_EQ(host.Take(), (Codes{LVN_ITEMCHANGED, LVN_ITEMCHANGED}));
    table.SetCheck(4);
    table.SortItems([](LPARAM a, LPARAM b) { return int(b - a); });
    EXPECT_EQ(table.GetItemText(0, 1), "16");
    EXPECT_TRUE(table.GetCheck(0));
    EXPECT_EQ(table.GetNextItem(-1, LVNI_SELECTED), 1);
    EXPECT_EQ(table.GetNextItem(1, LVNI_SELECTED), 3);
    EXPECT_EQ(table.GetNextItem(3, LVNI_SELECTED), -1);
    host.Take();
    CHeaderCtrl* header = table.GetHeaderCtrl();
    ASSERT_TRUE(header);
    Press(*header, {150, 10});
    EXPECT_EQ(host.Take(), (Codes{LVN_COLUMNCLICK, HDN_ITEMCLICK}));
    CRect cell;
    table.GetSubItemRect(2, 1, cell);
    int column = 0;
    EXPECT_EQ(table.HitTest(cell.CenterPoint(), &column), 2);
    EXPECT_EQ(column, 1);
}

TEST_F(Controls, VirtualTablesAskOnlyForWhatIsSeen) {
    CListCtrl table;
    int asked = 0;
    host.answer = [&](NMHDR& notice) {
        if (notice.code == LVN_GETDISPINFO) {
            auto& info = static_cast<NMLVDISPINFO&>(notice);
            info.text = Format("%d/%d", info.iItem, info.iSubItem);
            ++asked;
        }
        return 0;
    };
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT | LVS_OWNERDATA, {10, 10, 310, 210}, &host, 5));
    table.InsertColumn(0, "Headline", LVCFMT_LEFT, 200);
    table.SetItemCount(1000000);
    table.EnsureVisible(999999);
    PumpUntilIdle();
    EXPECT_EQ(table.GetItemText(7), "7/0");
    EXPECT_GT(asked, 5);
    EXPECT_LT(asked, 500);
}

TEST_F(Controls, ASelectionIsReplacedWithoutNoticeOrScrolling) {
    CListCtrl table;
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT | LVS_OWNERDATA, {10, 10, 310, 210}, &host, 5));
    table.InsertColumn(0, "Headline", LVCFMT_LEFT, 200);
    table.SetItemCount(1000);
    table.SetTopIndex(500);
    host.Take();
    table.SetSelection({{3, 4}, {5, 7}, {900, 900}}, 900);
    EXPECT_EQ(std::ranges::count(host.Take(), LVN_ITEMCHANGED), 0);
    EXPECT_EQ(table.GetSelection(), (std::vector<RowRange>{{3, 7}, {900, 900}}));
    EXPECT_EQ(table.GetNextItem(-1, LVNI_FOCUSED), 900);
    EXPECT_EQ(table.GetTopIndex(), 500);
    table.SetSelection({}, -1);
    EXPECT_EQ(table.GetSelectedCount(), 0);
    EXPECT_EQ(table.GetNextItem(-1, LVNI_FOCUSED), -1);

    table.SetFocus();
    SendKeyInput(VK_END);
    PumpUntilIdle();
    EXPECT_EQ(table.GetNextItem(-1, LVNI_FOCUSED), 999);
}

TEST_F(Controls, ARangeReplacesTheRowsChosenBeforeUnlessCtrlAddsIt) {
    CListCtrl table;
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT | LVS_OWNERDATA, {10, 10, 310, 290}, &host, 5));
    table.InsertColumn(0, "Headline", LVCFMT_LEFT, 200);
    table.SetItemCount(9);
    PumpUntilIdle();
    const auto click = [&](int item, Qt::KeyboardModifiers keys) {
        CRect row;
        EXPECT_TRUE(table.GetItemRect(item, row));
        Press(table, {20, row.CenterPoint().y}, Qt::LeftButton, 1, keys);
    };
    const struct {
        int item;
        Qt::KeyboardModifiers keys;
        std::vector<RowRange> chosen;
    } clicks[] = {{1, Qt::NoModifier, {{1, 1}}},
                  {3, Qt::ControlModifier, {{1, 1}, {3, 3}}},
                  {5, Qt::ControlModifier, {{1, 1}, {3, 3}, {5, 5}}},
                  {7, Qt::ShiftModifier, {{5, 7}}},
                  {4, Qt::ShiftModifier, {{4, 5}}},
                  {0, Qt::ControlModifier, {{0, 0}, {4, 5}}},
                  {2, Qt::ControlModifier | Qt::ShiftModifier, {{0, 2}, {4, 5}}}};
    for (const auto& c : clicks) {
        click(c.item, c.keys);
        EXPECT_EQ(table.GetSelection(), c.chosen) << c.item;
    }
    table.SetSelection({{1, 1}, {3, 3}}, 3); // as when a new headline comes
    table.SetFocus();
    SendKeyInput(VK_DOWN, true);
    PumpUntilIdle();
    EXPECT_EQ(table.GetSelection(), (std::vector<RowRange>{{3, 4}}));
}

TEST_F(Controls, KeepTheirOwnPointerWhenThatOfTheWindowAroundHasChanged) {
    CListCtrl table;
    CEdit edit;
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT, {10, 10, 310, 210}, &host, 5));
    ASSERT_TRUE(edit.Create(kShown, {10, 220, 110, 246}, &host, 6));
    host.Peer()->Widget()->setCursor(Qt::SizeVerCursor); // over a bar between them
    EXPECT_EQ(dynamic_cast<QAbstractScrollArea&>(*table.Peer()->Widget()).viewport()->cursor().shape(), Qt::ArrowCursor);
    EXPECT_EQ(edit.Peer()->Widget()->cursor().shape(), Qt::IBeamCursor);
}

TEST_F(Controls, AWindowHasNoPointerOfATaskThatEndedWhileTheMouseWasElsewhere) {
    QWidget& window = *host.Peer()->Widget();
    window.setCursor(Qt::CrossCursor);
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(&window, &leave);
    EXPECT_EQ(window.cursor().shape(), Qt::ArrowCursor); // when a list above it closes
}

TEST_F(Controls, AChangedSelectionIsPaintedBeyondTheLastColumn) {
    struct PaintedArea : QObject {
        QRegion region;
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::Paint) region |= static_cast<QPaintEvent*>(event)->region();
            return false;
        }
    } painted;
    CListCtrl table;
    ASSERT_TRUE(table.Create(kShown | LVS_REPORT | LVS_OWNERDATA | LVS_OWNERDRAWFIXED, {10, 10, 310, 210}, &host, 5));
    table.InsertColumn(0, "Headline", LVCFMT_LEFT, 100);
    table.SetItemCount(5);
    PumpUntilIdle();
    CRect row;
    ASSERT_TRUE(table.GetItemRect(2, row));
    QWidget* rows = dynamic_cast<QAbstractScrollArea&>(*table.Peer()->Widget()).viewport();
    rows->installEventFilter(&painted);
    table.SetItemState(2, LVIS_SELECTED, LVIS_SELECTED);
    PumpUntilIdle();
    EXPECT_TRUE(painted.region.contains(QPoint(rows->width() - 1, row.CenterPoint().y - rows->y())));
}

TEST_F(Controls, TreesInsertInOrderAndLeaveHandledDoubleClicksAlone) {
    CTreeCtrl tree;
    ASSERT_TRUE(tree.Create(kShown | TVS_HASBUTTONS | TVS_LINESATROOT, {10, 10, 310, 210}, &host, 5));
    HTREEITEM root = tree.InsertItem("root"), b = tree.InsertItem("b", root, true), a = tree.InsertItem("A", root, true);
    tree.InsertItem("other");
    tree.SetItemData(a, 77);
    EXPECT_EQ(tree.GetChildItem(root), a);
    EXPECT_EQ(tree.GetNextSiblingItem(a), b);
    EXPECT_EQ(tree.GetParentItem(b), root);
    EXPECT_EQ(host.Take(), Codes{});
    CRect rect;
    EXPECT_FALSE(tree.GetItemRect(a, rect, TRUE));
    ASSERT_TRUE(tree.GetItemRect(root, rect, TRUE));
    const CPoint at{rect.left + 20, rect.CenterPoint().y};
    EXPECT_EQ(tree.HitTest(at), root);
    bool handled = true;
    host.answer = [&](NMHDR& notice) { return notice.code == NM_DBLCLK && handled; };
    Press(tree, at, Qt::LeftButton, 2);
    EXPECT_FALSE(tree.IsExpanded(root));
    EXPECT_EQ(tree.GetSelectedItem(), root);
    handled = false;
    Press(tree, at, Qt::LeftButton, 2);
    EXPECT_TRUE(tree.IsExpanded(root));
    tree.EnsureVisible(a);
    tree.SelectItem(a);
    host.Take();
    tree.DeleteItem(a);
    EXPECT_EQ(tree.GetChildItem(root), b);
    EXPECT_EQ(tree.GetCount(), 3);
}

TEST_F(Controls, DatesAndSlidersGiveBackWhatTheyWereSet) {
    CDateTimeCtrl date;
    ASSERT_TRUE(date.Create(kShown | DTS_SHOWNONE, {10, 10, 200, 36}, &host, 5));
    std::tm tm{}, back{};
    tm.tm_year = 112, tm.tm_mon = 5, tm.tm_mday = 4, tm.tm_hour = 13;
    date.SetTime(&tm);
    ASSERT_TRUE(date.GetTime(back));
    EXPECT_EQ(back.tm_year * 10000 + back.tm_mon * 100 + back.tm_mday, 1120504);
    EXPECT_EQ(back.tm_hour, 13);
    date.SetTime(nullptr);
    EXPECT_FALSE(date.GetTime(back));
    CSliderCtrl slider;
    ASSERT_TRUE(slider.Create(kShown, {10, 50, 200, 76}, &host, 6));
    slider.SetRange(1, 100);
    slider.SetPos(75);
    EXPECT_EQ(slider.GetPos(), 75);
    EXPECT_EQ(host.Take(), Codes{});
}

TEST_F(Controls, ADateSectionIsReplacedOnceItWasClicked) {
    CDateTimeCtrl date;
    ASSERT_TRUE(date.Create(kShown, {10, 10, 200, 36}, &host, 5));
    std::tm tm{};
    tm.tm_year = 126, tm.tm_mon = 11, tm.tm_mday = 24;
    date.SetTime(&tm);
    date.SetFocus();
    Press(date, {15, 13}); // in the middle of the month
    for (const char* digit : {"0", "6"}) drive::Key(digit);
    PumpUntilIdle();
    ASSERT_TRUE(date.GetTime(tm));
    EXPECT_EQ(tm.tm_mon, 5);
    EXPECT_EQ(tm.tm_mday, 24);
    for (const char* key : {"Ctrl+A", "0", "3", "1", "7"}) drive::Key(key); // a new date over the old one
    PumpUntilIdle();
    ASSERT_TRUE(date.GetTime(tm));
    EXPECT_EQ(tm.tm_mon, 2);
    EXPECT_EQ(tm.tm_mday, 17);
}

TEST_F(Controls, ATypedDateIsReadInTheOrderThatItsMarksTell) {
    CDateTimeCtrl date;
    ASSERT_TRUE(date.Create(kShown, {10, 10, 200, 36}, &host, 5));
    date.SetFocus();
    const std::pair<std::string, int> cases[] = {{"23.12.2026", 20261223}, {"3.2.27", 20270203},     {"2026-12-24", 20261224},
                                                 {"2026/12/25", 20261225}, {"12/25/2026", 20261225}, {"11302025", 20251130},
                                                 {"7.4.", 20250407}};
    for (const auto& [typed, read] : cases) {
        drive::Key("Ctrl+A");
        for (const char c : typed) drive::Key(std::string(1, c));
        PumpUntilIdle();
        std::tm tm{};
        ASSERT_TRUE(date.GetTime(tm));
        EXPECT_EQ((tm.tm_year + 1900) * 10000 + (tm.tm_mon + 1) * 100 + tm.tm_mday, read) << typed;
    }
}

TEST_F(Controls, WhatIsNoDateStaysAsTypedAndIsRefused) {
    CDateTimeCtrl date;
    ASSERT_TRUE(date.Create(kShown, {10, 10, 200, 36}, &host, 5));
    date.SetFocus();
    std::tm tm{};
    tm.tm_year = 126, tm.tm_mon = 10, tm.tm_mday = 18;
    for (const std::string typed : {"13/01/2026", "23/12/2025", "31.02.2026", "2026-13-01", "13", "02302026", "12/24/2", "5 Nov 2025",
                                    "Mar 3", "11Nov", "10/5/2026 10:30"}) {
        date.SetTime(&tm);
        drive::Key("Ctrl+A");
        for (const char c : typed) drive::Key(std::string(1, c));
        PumpUntilIdle();
        EXPECT_EQ(date.GetRefusedText(), typed);
        host.SetFocus(); // as for the message
        date.SetFocus();
        EXPECT_EQ(date.GetRefusedText(), typed);
        ASSERT_TRUE(date.GetTime(tm));
        EXPECT_EQ(tm.tm_mon * 100 + tm.tm_mday, 1018) << typed;
    }
    for (const char* key : {"Ctrl+A", "m", "Backspace"}) drive::Key(key);
    PumpUntilIdle();
    EXPECT_EQ(date.GetRefusedText(), "");
    EXPECT_EQ(date.GetWindowText(), "11/18/2026");
    date.SetTime(&tm);
    drive::Key("Ctrl+A");
    drive::Key("1");
    PumpUntilIdle();
    ASSERT_TRUE(date.GetTime(tm));
    EXPECT_EQ(tm.tm_mon * 100 + tm.tm_mday, 18) << "January";
    drive::Key("Ctrl+A");
    for (const char c : std::string("7/4")) drive::Key(std::string(1, c)); // the year stays
    PumpUntilIdle();
    EXPECT_EQ(date.GetRefusedText(), "");
    ASSERT_TRUE(date.GetTime(tm));
    EXPECT_EQ(tm.tm_mon * 100 + tm.tm_mday, 604);
    EXPECT_EQ(tm.tm_year, 126);
}

TEST_F(Controls, ATimeTakesItsHalfOfTheDay) {
    CDateTimeCtrl time;
    ASSERT_TRUE(time.Create(kShown | DTS_TIMEFORMAT, {10, 10, 200, 36}, &host, 5));
    time.SetFocus();
    const std::pair<std::string, int> cases[] = {{"2:30pm", 1430},  {"11:15 AM", 1115}, {"12:05am", 5},
                                                 {"12:10PM", 1210}, {"2pm", 1400},      {"14:20", 1420}};
    for (const auto& [typed, read] : cases) {
        drive::Key("Ctrl+A");
        for (const char c : typed) drive::Key(std::string(1, c));
        PumpUntilIdle();
        std::tm tm{};
        ASSERT_TRUE(time.GetTime(tm));
        EXPECT_EQ(tm.tm_hour * 100 + tm.tm_min, read) << typed;
    }
    for (const char* key : {"Home", "1", "8", ":", "0", "5", "End", "4", "2"}) drive::Key(key);
    PumpUntilIdle();
    std::tm tm{};
    ASSERT_TRUE(time.GetTime(tm));
    EXPECT_EQ(std::tuple(tm.tm_hour, tm.tm_min, tm.tm_sec), std::tuple(18, 5, 42));
}

TEST(RichText, IsReadWithoutWhatNobodyKnows) {
    QTextDocument document;
    ReadRtf("{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0\\fnil\\fcharset0 Times New Roman;}}\\viewkind4{\\*\\generator "
            "x;}\\pard\\b\\f0\\li150\\fs40 Tip\\b0\\fs24 \\par \\pard a \\{b\\} "
            "\\'e9\\nocwrap  c\\par }",
            document);
    EXPECT_EQ(document.toPlainText(), QString::fromLatin1("Tip\na {b} \xe9 c\n"));
    const QTextBlock first = document.begin();
    EXPECT_TRUE(first.begin().fragment().charFormat().font().bold());
    EXPECT_EQ(first.begin().fragment().charFormat().font().pixelSize(), 26);
    EXPECT_EQ(first.blockFormat().leftMargin(), 10);
    for (const char* broken : {"", "{\\rtf1", "{\\rtf1\\", "{\\rtf1 }}}}\\'", "{\\rtf1\\fs99999999999\\li-5 x"}) ReadRtf(broken, document);
}
