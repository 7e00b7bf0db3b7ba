#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Notice.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/tests/QuietFrame.h"
#include "tests/support/Pump.h"
#include "tests/support/TestHome.h"

#include <QApplication>
#include <QClipboard>
#include <gtest/gtest.h>

constexpr UINT kSymbol = 1005, kInterval = 1008, kWholeDay = 1011;

namespace {
struct BarFrame : QuietFrame {
    ExpressionBar& bar = *frame->m_expression;
    BarFrame() { bar.FillIntervals(); }
    void Type(UINT box, const std::string& text) {
        drive::Set(bar.Bar(), box, text);
        Changed(box);
    }
    void Changed(UINT box) { frame->SendMessage(WM_COMMAND, MAKELONG(box, CBN_EDITCHANGE), LPARAM(bar.Bar().GetDlgItem(box)->m_hWnd)); }
    std::string Text(UINT box) { return bar.Bar().GetDlgItemText(box); }
    bool IsChecked() { return bar.Bar().IsDlgButtonChecked(kWholeDay); }
};
} // namespace

TEST(SymbolMap, TakesAnOptionsTitle) {
    constexpr std::pair<const char*, const char*> kCases[] = {{"IBM DEC26 105 Call", "O:IBM 26L105"},
                                                              {"wide jan27 182.5 put", "O:WIDE 27M182.5"},
                                                              {"$INDU 18Dec26 11800 Call", "O:$INDU 26L11800"},
                                                              {"IBM 105 26 Call", "IBM 105 26 Call"},
                                                              {"IBM DEC26 Call", "IBM DEC26 Call"}};
    for (const auto& [typed, symbol] : kCases) EXPECT_EQ(CSymbolMap().Translate(typed), symbol);
}

TEST(ExpressionBar, ReadsWhatIsTyped) {
    BarFrame frame;
    static constexpr struct {
        const char *symbol, *interval;
        bool wholeDay;
        const char* expression; // null: refused
    } kCases[] = {{"IBM", "5", false, "IBM,5"},       {" IBM ", "5", true, "IBM,5:255"},
                  {"IBM", "1440", false, "IBM,1440"}, {"IBM", "1441", false, nullptr},
                  {"IBM", "Tick", false, "IBM,0"},    {"IBM", "t", true, "IBM,0"},
                  {"IBM", "W", false, "IBM,W"},       {"IBM", "60:", false, "IBM,60"},
                  {"", "5", false, nullptr},          {"(A + B) / 2", "D", false, "(A + B) / 2,D"}};
    for (const auto& row : kCases) {
        frame.bar.SymbolBox()->SetWindowText(row.symbol);
        frame.Type(kInterval, row.interval);
        frame.bar.Bar().CheckDlgButton(kWholeDay, row.wholeDay);
        std::string text;
        EXPECT_EQ(frame.bar.GetExpression(text, false, true), row.expression != nullptr) << row.interval;
        if (row.expression) { EXPECT_EQ(text, row.expression); }
    }
}

TEST(ExpressionBar, HiddenTellsInTheStatusLineWhatIsTyped) {
    BarFrame frame;
    frame.Open();
    const auto shown = [&] { return frame.frame->m_wndStatusBar.GetPaneText(0); };
    frame.Type(kSymbol, "IB");
    EXPECT_FALSE(shown().starts_with("Typed"));
    frame.Command(ID_VIEW_EXPRESSION_BAR);
    frame.bar.ForwardKey('k');
    EXPECT_EQ(shown(), "Typed: k");
    frame.Type(kSymbol, "kox");
    frame.Type(kSymbol, "kox,");
    frame.Type(kInterval, "15");
    EXPECT_EQ(shown(), "Typed: kox,15");
    frame.frame->SetNote("Something else");
    frame.frame->SetNote("");
    EXPECT_EQ(shown(), "Typed: kox,15") << "it waits for the next letters";
    for (const char* letter : {"k", "o"}) {
        frame.bar.ForwardKey(UINT(*letter));
        EXPECT_TRUE(shown().starts_with("Typed"));
        *letter == 'k' ? frame.bar.Apply() : frame.bar.DropTyped();
        EXPECT_FALSE(shown().starts_with("Typed"));
    }
}

TEST(ExpressionBar, TellsThatDailyBarsNeedNoCommand) {
    BarFrame frame;
    frame.Type(kSymbol, "IBM");
    frame.Command(ID_ADD_DAILY_BAR);
    EXPECT_EQ(frame.frame->m_wndStatusBar.GetPaneText(0), "There is nothing to add: each day's bar begins by itself.");
}

TEST(ExpressionBar, LeavesF1ToTheWindowOnTop) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    frame.bar.IntervalBox()->SetFocus();
    drive::Key("F1");
    EXPECT_TRUE(PumpFor(5000, [&] { return view.helpCalls == 1; }));
    view.GetParentFrame()->ShowWindow(SW_MINIMIZE);
    view.GetParentFrame()->SetFocus();
    drive::Key("F1");
    EXPECT_TRUE(PumpFor(5000, [&] { return view.helpCalls == 2; }));
}

TEST(ExpressionBar, TakesTheNextSymbolAfterAllSessions) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    frame.bar.Show("IBM,5", {});
    frame.bar.Bar().GetDlgItem(kWholeDay)->SetFocus();
    drive::Click(frame.bar.Bar(), kWholeDay);
    EXPECT_TRUE(frame.IsChecked());
    EXPECT_EQ(view.expression, ",:255") << "each window has its own interval";
    frame.frame->SendMessage(WM_COMMAND, IDOK); // Enter, once more
    EXPECT_EQ(view.expression, ",:255");
    drive::Key("X");
    EXPECT_TRUE(PumpFor(5000, [&] { return frame.Text(kSymbol) == "X"; })) << frame.Text(kSymbol) << "," << frame.Text(kInterval);
}

TEST(ExpressionBar, AllSessionsOutlastIntervalsWithoutThem) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    const auto ask = [&](const char* interval) {
        frame.Type(kInterval, interval);
        frame.bar.Apply();
        return view.expression;
    };
    frame.bar.Show("XYZ,15:255", {.apply = true});
    EXPECT_EQ(ask("D"), ",D");
    EXPECT_FALSE(frame.IsChecked());
    EXPECT_EQ(ask("5"), ",5:255");
    ask("W");
    frame.bar.Show("XYZ,W:255", {}); // as a chart tells it when it is on top again
    EXPECT_FALSE(frame.IsChecked());
    EXPECT_EQ(ask("60"), ",60:255");
    frame.bar.Show("IBM,D", {});
    EXPECT_EQ(ask("5"), ",5");
}

TEST(ExpressionBar, LeadsTypingToTheRightBox) {
    BarFrame frame;
    std::string text;
    frame.Type(kSymbol, "IBM,");
    EXPECT_EQ(frame.Text(kSymbol), "IBM");
    frame.Type(kInterval, "5");
    ASSERT_TRUE(frame.bar.GetExpression(text, false, true));
    frame.bar.Apply();
    frame.Type(kInterval, "x"); // no interval begins so
    EXPECT_EQ(frame.Text(kSymbol), "x");
    EXPECT_EQ(frame.Text(kInterval), "5");

    for (const auto& [typed, symbol, interval] :
         {std::tuple("mo", "MO", "5"), {"M", "IBM", "M"}, {"month", "IBM", "month"}, {"0", "IBM", "Tick"}}) {
        frame.bar.Show("IBM,5", {.apply = true});
        frame.Type(kInterval, typed);
        frame.frame->SendMessage(WM_COMMAND, IDOK); // Enter
        EXPECT_EQ(frame.Text(kSymbol), symbol);
        EXPECT_EQ(frame.Text(kInterval), interval);
    }

    frame.bar.Show("IBM,5", {.apply = true});
    frame.bar.IntervalBox()->SetWindowText("5x"); // an arrow key had taken the selection away
    frame.bar.IntervalBox()->SetEditSel(2, 2);
    frame.Changed(kInterval);
    EXPECT_EQ(frame.Text(kSymbol), "x");
    EXPECT_EQ(frame.Text(kInterval), "5");

    for (const char* typed : {"120:", "120:2", "120:25", "120:255"}) frame.Type(kInterval, typed); // as expressions are written
    EXPECT_EQ(frame.Text(kSymbol), "x");
    EXPECT_EQ(frame.Text(kInterval), "120");
    EXPECT_TRUE(frame.IsChecked());
    frame.bar.Show("IBM,5:255", {.apply = true});
    for (const char* typed : {"m", "ms"}) frame.Type(kInterval, typed); // months, until the symbol shows
    EXPECT_EQ(frame.Text(kSymbol), "ms");
    EXPECT_TRUE(frame.IsChecked());

    frame.Type(kSymbol, "IBM,15"); // pasted
    EXPECT_TRUE(frame.bar.GetExpression(text, false, true));
    EXPECT_EQ(text, "IBM,15:255");
    EXPECT_EQ(frame.Text(kInterval), "15");

    frame.bar.ForwardKey('5'); // as there is a symbol
    EXPECT_EQ(frame.Text(kInterval), "5");
    frame.bar.ForwardKey('a');
    EXPECT_EQ(frame.Text(kSymbol), "a");
    frame.bar.SymbolBox()->SetWindowText("");
    frame.bar.ForwardKey('5');
    EXPECT_EQ(frame.Text(kSymbol), "5");
}

TEST(ExpressionBar, WindowsKeepTheirStockBehindASlip) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    frame.bar.Show("XYZ,5", {.apply = true});
    const std::string before = view.expression;
    for (const char* typed : {"--ibm", "-5"}) {
        frame.Type(kSymbol, typed);
        frame.bar.Apply();
        EXPECT_EQ(view.expression, before);
        EXPECT_EQ(frame.frame->m_wndStatusBar.GetPaneText(0), std::string(typed) + " is no symbol.");
    }
}

TEST(ExpressionBar, TakesWhatWasTypedOverAMessage) {
    BarFrame frame;
    for (const auto& [typed, symbol, interval] : {std::tuple("d", "D", "5"),
                                                  {",d", "IBM", "D"},
                                                  {"60", "IBM", "60"},
                                                  {"1440", "IBM", "D"},
                                                  {"xyz,15", "XYZ", "15"},
                                                  {"6758-TSE", "6758-TSE", "5"}}) {
        frame.bar.Show("IBM,5", {.apply = true});
        frame.bar.TakeEntry({typed, true});
        EXPECT_EQ(frame.Text(kSymbol) + "," + frame.Text(kInterval), std::string(symbol) + "," + interval);
    }
    for (const auto& [begun, symbol, interval] : {std::tuple("IB", "IBM", "5"), {"1", "XYZ", "1M"}, {"ibm,1", "ibm", "1M"}}) {
        frame.bar.Show("XYZ,5", {.apply = true});
        frame.bar.TakeEntry({begun});
        drive::Key("M");
        EXPECT_TRUE(PumpFor(5000, [&] { return frame.Text(kSymbol) == symbol && frame.Text(kInterval) == interval; }))
            << frame.Text(kSymbol) << "," << frame.Text(kInterval);
    }
}

TEST(ExpressionBar, AnArrowBehindHalfASymbolLoadsNoOtherOne) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    for (const char* symbol : {"NYSE:AAA", "NYSE:IBM", "MSFT"}) frame.bar.SymbolBox()->AddString(symbol);
    frame.bar.Show("XYZ,5", {.apply = true});
    const std::string before = view.expression;
    const auto press = [&](const char* key) {
        drive::Key(key);
        PumpUntilIdle();
    };
    frame.bar.SymbolBox()->SetFocus();
    frame.Type(kSymbol, "IB");
    press("Down");
    EXPECT_EQ(view.expression, before);
    press("Escape");
    EXPECT_EQ(view.expression + "|" + frame.Text(kSymbol), before + "|IB");
    press("Down");
    press("Return");
    EXPECT_TRUE(PumpFor(5000, [&] { return view.expression == "NYSE:IBM"; })) << view.expression;
    frame.bar.SymbolBox()->SetFocus();
    frame.Type(kSymbol, "m");
    press("Down");
    press("Tab");
    EXPECT_EQ(frame.Text(kSymbol), "MSFT");
    frame.bar.SymbolBox()->SetFocus();
    frame.Type(kSymbol, "GE"); // which isn't in the list
    press("Down");
    press("Return");
    EXPECT_TRUE(PumpFor(5000, [&] { return view.expression == "GE"; })) << view.expression;

    // An interval that is left by Tab would stand there as if it were in force.
    frame.bar.IntervalBox()->SetFocus();
    frame.Type(kInterval, "1");
    for (const char* key : {"Down", "Down", "Tab"}) press(key);
    EXPECT_NE(frame.Text(kInterval), "1");
    EXPECT_EQ(view.expression, "," + frame.Text(kInterval));
}

TEST(ExpressionBar, ForeignLettersAreNeverDroppedFromASymbol) {
    BarFrame frame;
    frame.bar.Show("XYZ,5", {.apply = true});
    const std::pair<std::string, std::string> cases[] = {
        {FromUtf8("\u0130"), "I"}, {"\xF6", "\xF6"}, {FromUtf8("\u015F"), FromUtf8("\u015F")}};
    for (const auto& [typed, begun] : cases) {
        frame.Type(kInterval, typed);
        EXPECT_EQ(frame.Text(kSymbol), begun);
        EXPECT_EQ(frame.Text(kInterval), "5");
    }
    for (const auto& [character, begun] : {std::pair(0x130u, std::string("I")), std::pair(0xF6u, std::string("\xF6"))}) {
        frame.bar.ForwardKey(character);
        EXPECT_EQ(frame.Text(kSymbol), begun);
    }
    frame.Type(kSymbol, "IBM\xA0"); // copied from a page
    EXPECT_EQ(frame.Text(kSymbol), "IBM");
}

TEST(ExpressionBar, AnIntervalWithItsUnitIsNoSymbol) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    frame.bar.Show("MSFT,5", {.apply = true});
    for (const char* typed : {"1", "10", "10m"}) frame.Type(kInterval, typed);
    frame.bar.Apply();
    EXPECT_EQ(view.expression + " " + frame.Text(kSymbol), "MSFT,5 MSFT");
    for (const char* typed : {"1", "1M", "1MC"}) frame.Type(kInterval, typed);
    EXPECT_EQ(frame.Text(kSymbol), "1MC");
}

TEST(ExpressionBar, ASlipBehindACommaCostsNothing) {
    BarFrame frame;
    const ListeningView& view = frame.Open();
    frame.bar.Show("XYZ,5", {.apply = true});
    const auto type = [&](const char* symbol, std::initializer_list<const char*> interval) {
        frame.Type(kSymbol, symbol);
        for (const char* typed : interval) frame.Type(kInterval, typed);
        frame.bar.Apply();
        return view.expression;
    };
    EXPECT_EQ(type("IBM,", {" ", " 1"}), "IBM,1");
    frame.Type(kSymbol, "IBM,");
    for (const char* slip : {"30,", "30 "}) {
        frame.Type(kInterval, slip);
        EXPECT_EQ(frame.Text(kInterval), slip) << "Backspace would cost a digit";
    }
    EXPECT_EQ(type("MSFT,", {"1", "1h"}), "IBM,1");
    EXPECT_EQ(frame.Text(kSymbol), "MSFT");
    EXPECT_TRUE(frame.frame->m_wndStatusBar.GetPaneText(0).starts_with("1h is no interval.")) << frame.frame->m_wndStatusBar.GetPaneText(0);
    EXPECT_EQ(type("MSFT,", {"99999"}), "IBM,1");
    frame.Type(kInterval, "60");
    frame.bar.Apply();
    EXPECT_EQ(view.expression, "MSFT,60");
    EXPECT_FALSE(frame.frame->m_wndStatusBar.GetPaneText(0).starts_with("99999"));
    const std::string before = view.expression;
    EXPECT_EQ(type("106.7", {}), before) << "a price meant for a dialog";
    EXPECT_EQ(frame.Text(kSymbol), "MSFT") << "which the next Ctrl+A means";
    const std::pair<std::string, std::string> slips[] = {{"3,0", "30"}, {"3 0", "30"}, {"1,5", "15"}, {"1, 5", "15"}, {"5,15", ""},
                                                         {"5 15", ""},  {"1,51", ""},  {"5x", ""},    {"00", ""}}; // empty: refused
    for (const auto& [text, interval] : slips) {
        frame.bar.Show("XYZ,2", {.apply = true});
        frame.Type(kSymbol, "IBM,");
        for (size_t length = 1; length <= text.size(); ++length) frame.Type(kInterval, text.substr(0, length));
        frame.bar.Apply();
        if (interval.empty()) frame.bar.Apply(); // Enter once more
        EXPECT_EQ(view.expression, interval.empty() ? "XYZ,2" : "IBM," + interval) << text;
        if (!interval.empty()) continue;
        EXPECT_EQ(frame.Text(kSymbol) + "|" + frame.Text(kInterval), "IBM|" + text) << "beside the old interval IBM would seem to be shown";
        EXPECT_TRUE(frame.frame->m_wndStatusBar.GetPaneText(0).starts_with(text + " is no interval."));
        frame.Type(kInterval, "G"); // the next symbol
        EXPECT_EQ(frame.Text(kSymbol) + "|" + frame.Text(kInterval), "G|2");
    }
    for (const char* typed : {"5", "5,", "5, ", "5, G"}) frame.Type(kInterval, typed);
    EXPECT_EQ(frame.Text(kInterval), "5");
    EXPECT_EQ(type("GE", {}), "GE,5") << "the interval was typed first";
}

TEST(ExpressionBar, AnotherEnterAppliesTheSameAgain) {
    BarFrame frame;
    ListeningView& view = frame.Open();
    frame.bar.Show("XYZ,5", {.apply = true});
    for (const auto& [box, typed, expression] : {std::tuple(kSymbol, "IBM", "IBM"), {kInterval, "15", ",15"}}) {
        frame.Type(box, typed);
        for (int press = 0; press < 2; ++press) {
            view.expression.clear();
            frame.Command(IDOK);
            EXPECT_EQ(view.expression, expression);
        }
    }
}

TEST(ExpressionBar, OnlyACopiedListIsPastedIntoTheWindow) {
    BarFrame frame;
    ListeningView& view = frame.Open();
    frame.bar.Show("XYZ,5", {.apply = true});
    const auto paste = [&](const char* text) {
        QApplication::clipboard()->setText(QString::fromLatin1(text));
        frame.Command(IDOK); // behind which the keys are in the interval's box
        drive::Key("Ctrl+V");
        PumpUntilIdle();
    };
    paste("IBM");
    EXPECT_EQ(frame.Text(kSymbol), "IBM");
    paste("GE\nORCL\n");
    EXPECT_EQ(CWnd::GetFocus(), &view);
    EXPECT_EQ(frame.Text(kSymbol) + "," + frame.Text(kInterval), "IBM,5");
    for (const auto& [text, expression] : {std::pair("NYSE:GE\n", "NYSE:GE"), {"GE - ORCL", ""}}) { // the second stands in the box
        QApplication::clipboard()->setText(QString::fromLatin1(text));
        view.SetFocus();
        view.expression.clear();
        view.SendMessage(WM_CHAR, kCtrlV, 1);
        EXPECT_EQ(view.expression, expression);
        EXPECT_EQ(frame.Text(kSymbol), Trim(text));
    }
    frame.bar.DropTyped();

    view.kind = kQuoteWindow;
    const std::pair<const char*, bool> kLines[] = {{"GE ORCL XYZ", true}, {"GE\tORCL\r\n", true}, {"GE, ORCL, XYZ", true}, {"GE,D", false},
                                                   {"GE,15", false},      {"GE - ORCL", false},   {"%ES;5e", false}};
    for (const auto& [line, isList] : kLines) {
        paste(line);
        EXPECT_EQ(CWnd::GetFocus() == &view, isList) << line;
    }
}

TEST(ExpressionBar, ShowsWhatAWindowShows) {
    BarFrame frame;
    static constexpr struct {
        const char* expression;
        bool tickWord;
        const char *symbol, *interval;
        bool wholeDay;
    } kCases[] = {{"IBM,5:255", false, "IBM", "5", true}, {"XYZ", false, "XYZ", "5", true}, // without an interval the old one stays
                  {"XYZ,D", false, "XYZ", "D", false},    {"XYZ,0", false, "XYZ", "D", false},
                  {"XYZ,0", true, "XYZ", "Tick", false},  {"(A,2),10", false, "(A,2)", "10", false}};
    for (const auto& row : kCases) {
        frame.bar.Show(row.expression, {.tickWord = row.tickWord});
        EXPECT_EQ(frame.Text(kSymbol), row.symbol);
        EXPECT_EQ(frame.Text(kInterval), row.interval) << row.expression;
        EXPECT_EQ(frame.IsChecked(), row.wholeDay) << row.expression;
    }
}

TEST(ExpressionBar, LeavesTheIntervalOfAClosedChart) {
    BarFrame frame;
    frame.Open().expression = "IBM,5:255";
    ListeningView& other = frame.Open();
    other.expression = "ABC,15";
    other.link = {kLinkWhenActive, kLinkWhenActive};
    frame.Open(); // a sheet
    ListeningView& closed = frame.Open();
    closed.expression = "XYZ,D";
    frame.bar.Show("XYZ,D", {});
    closed.GetParentFrame()->DestroyWindow();
    PumpUntilIdle();
    EXPECT_EQ(frame.Text(kInterval), "5") << "the next symbol turns that chart";
    std::string interval;
    EXPECT_TRUE(frame.bar.GetInterval(interval));
    EXPECT_EQ(interval, "5");
}

TEST(ExpressionBar, TellsTheWindows) {
    BarFrame frame;
    ListeningView &below = frame.Open(), &top = frame.Open();
    frame.bar.Show("ibm,5", {.apply = true});
    EXPECT_EQ(below.expression, "IBM,5");
    EXPECT_EQ(top.expression, "IBM,5");
    frame.bar.Show("abc,5", {.apply = true, .topViewOnly = true});
    EXPECT_EQ(below.expression, "IBM,5");
    EXPECT_EQ(top.expression, "ABC,5");

    // What is typed alone changes only that, unless its interval was typed as well, be it the present one. All windows take it once the one
    // that took it alone is no longer on top.
    top.GetParentFrame()->DestroyWindow();
    const auto type = [&](const char* symbol, const char* interval) {
        frame.Type(kSymbol, symbol);
        if (*interval) frame.Type(kInterval, interval);
        frame.bar.Apply();
        return below.expression;
    };
    EXPECT_EQ(type("ge", ""), "GE");
    EXPECT_EQ(type("ko", "5"), "KO,5");
    EXPECT_EQ(type("ko,", ""), "KO,5");
    EXPECT_EQ(type("ge", "30,"), "GE,30");
    EXPECT_EQ(frame.Text(kInterval), "30");

    ListeningView& next = frame.Open();
    frame.bar.Request("xyz,1", {.apply = true});
    EXPECT_EQ(next.expression, ""); // soon
    PumpUntilIdle();
    EXPECT_EQ(next.expression, "XYZ,1");

    next.kind = kHeadlinesWindow;
    frame.bar.Show("dj:100,1", {.apply = true});
    EXPECT_EQ(next.expression, "DJ:100,1");
    EXPECT_EQ(below.expression, "XYZ,1") << "it would show an invented stock";
}

TEST(ExpressionBar, TellsWhatNoWindowFollows) {
    BarFrame frame;
    ListeningView& view = frame.Open();
    frame.bar.Show("XYZ,5", {.apply = true});
    const auto type = [&](UINT box, const char* text) {
        frame.Type(box, text);
        frame.bar.Apply();
        return frame.Text(kSymbol) + "," + frame.Text(kInterval);
    };
    const auto says = [&](const char* text) { return frame.frame->m_wndStatusBar.GetPaneText(0).starts_with(text); };
    view.link = {kLinkAlways, kLinkNever};
    EXPECT_EQ(type(kInterval, "15"), "XYZ,5");
    EXPECT_TRUE(says("No window follows the interval now."));
    EXPECT_EQ(type(kSymbol, "IBM"), "IBM,5");
    EXPECT_FALSE(says("No window"));
    view.link = {kLinkNever, kLinkAlways};
    EXPECT_EQ(type(kSymbol, "aaa"), "AAA,5") << "the next alert is meant for it";
    EXPECT_TRUE(says("No window follows the symbol now."));
    EXPECT_EQ(type(kInterval, "7"), "AAA,7");
    EXPECT_EQ(view.expression, ",7") << "no symbol was typed";
    frame.bar.Show("AAA", {.apply = true}); // a row that was clicked is the present symbol all the same
    EXPECT_EQ(frame.Text(kSymbol), "AAA");
    frame.Open().link = view.link;
    view.link = {kLinkAlways, kLinkNever};
    type(kSymbol, "BBB");
    EXPECT_TRUE(says("This window keeps its symbol."));
}

TEST(ExpressionBar, RemembersTheSymbolsUsedLast) {
    BarFrame frame;
    Prefs().m_nMRUMax = 3;
    CComboBox& box = *frame.bar.SymbolBox();
    box.ResetContent();
    for (const char* symbol : {"AAA", "BBB", "CCC"}) frame.bar.AddRecentSymbol(symbol);
    frame.bar.AddRecentSymbol("aaa");
    EXPECT_EQ(box.GetCount(), 3);
    box.SetItemData(box.FindStringExact(-1, "BBB"), 1);
    frame.bar.AddRecentSymbol("DDD");
    EXPECT_EQ(box.GetCount(), 3);
    EXPECT_EQ(box.FindStringExact(-1, "BBB"), -1); // the oldest

    const std::string path = TestHome::Folder() + "symbols.dat";
    const WPARAM stamp = box.GetItemData(2);
    frame.bar.SaveSymbolList(path);
    box.ResetContent();
    frame.bar.LoadSymbolList(path);
    EXPECT_EQ(box.GetCount(), 3);
    EXPECT_EQ(box.GetLBText(2), "DDD");
    EXPECT_EQ(box.GetItemData(2), stamp);
}

// A new symbol is known only a moment after Enter, and its window then shows it in the bar.
TEST(ExpressionBar, LateAnswersDoNotDisturbTyping) {
    BarFrame frame;
    frame.Open();
    frame.bar.IntervalBox()->SetFocus();
    frame.bar.Show("NYSE:ORCL,D", {});
    int from = 0, to = 0;
    frame.bar.IntervalBox()->GetEditSel(from, to);
    EXPECT_EQ(to - from, 1) << "the next letter would be appended to the interval";

    frame.Type(kInterval, "c");
    frame.bar.Show("NYSE:ORCL,D", {});
    EXPECT_EQ(frame.Text(kSymbol), "c");
    frame.Open(); // another window's own expression is shown all the same
    frame.bar.Show("NYSE:IBM,5", {});
    EXPECT_EQ(frame.Text(kSymbol), "NYSE:IBM");
}

// He moves it out of his way, and it has the keys then.
TEST(ExpressionBar, TypingGoesOnBesideADialog) {
    static constexpr struct {
        const char *before, *beside, *expression;
    } kCases[] = {{"MS", "FT", "MSFT"},       {"ESZ", "6", "ESZ6"},  {"MSFT,", "D", "MSFT,D"},
                  {"MSFT,1", "5", "MSFT,15"}, {"MSFT\n", "D", ",D"}, {"MSFT\n", "IBM", "IBM"}};
    for (const auto& [before, beside, expression] : kCases) {
        BarFrame frame;
        const ListeningView& view = frame.Open();
        frame.bar.Show("XYZ,5", {});
        frame.bar.IntervalBox()->SetFocus();
        for (const char key : std::string_view(before)) {
            drive::Key(key == '\n' ? "Return" : std::string(1, key));
            PumpUntilIdle();
        }
        CWnd dialog;
        ASSERT_TRUE(dialog.Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 100, 100}, frame.frame));
        for (const char key : std::string_view(beside)) {
            dialog.SetFocus();
            ASSERT_TRUE(PumpFor(5000, [&] { return CWnd::GetFocus() == &dialog; }));
            frame.bar.ForwardKey(UINT(key));
        }
        frame.bar.Apply();
        EXPECT_EQ(view.expression, expression) << before << beside;
    }
}

// A click on one of its rows has chosen that, and a new symbol begins.
TEST(ExpressionBar, TypingGoesOnBesideAListThatWasPulledAside) {
    BarFrame frame;
    frame.Open();
    CWnd dialog, list;
    ASSERT_TRUE(dialog.Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, 100, 100}, frame.frame));
    ASSERT_TRUE(list.Create("", "", WS_CHILD | WS_VISIBLE, {0, 50, 100, 100}, &dialog));
    for (const auto& [pressed, symbol] : {std::pair(&dialog, "MS"), {&list, "S"}}) {
        frame.bar.DropTyped();
        for (const char key : {'M', 'S'}) {
            drive::Mouse(*pressed, "click", {5, 5});
            list.SetFocus();
            ASSERT_TRUE(PumpFor(5000, [&] { return CWnd::GetFocus() == &list; }));
            frame.bar.ForwardKey(UINT(key), &list);
        }
        EXPECT_EQ(frame.Text(kSymbol), symbol);
    }
}

// The start workspace opens behind any of his keys.
TEST(ExpressionBar, TypingGoesOnAsTheFirstWindowsOpen) {
    static constexpr std::pair<std::string_view, const char*> kCases[] = {
        {"IBM,15\n", "IBM,15"}, {"IBM\t15\n", "IBM,15"}, {"IBM,\n", "IBM,5"}, {"IBM\n", "IBM,5"}, {"GE,1\nIBM,15\n", "IBM,15"}};
    for (const auto& [keys, expression] : kCases)
        for (size_t opened = 0; opened <= keys.size(); ++opened)
            for (const size_t filled : {size_t(0), opened}) {
                QuietFrame frame;
                ExpressionBar& bar = *frame.frame->m_expression;
                const auto type = [&](size_t from, size_t to) {
                    for (const char key : keys.substr(from, to - from)) {
                        drive::Key(key == '\n' ? "Return" : key == '\t' ? "Tab" : std::string(1, key));
                        PumpUntilIdle();
                    }
                };
                const ListeningView* view = nullptr;
                type(0, filled);
                bar.FillIntervals();
                type(filled, opened);
                bar.OpenFirstWindows([&] {
                    view = &frame.Open();
                    bar.Show("XYZ,5", {});
                });
                type(opened, keys.size());
                EXPECT_TRUE(view->expression.starts_with("IBM"));
                EXPECT_EQ(bar.SymbolBox()->GetWindowText() + "," + bar.IntervalBox()->GetWindowText(), expression)
                    << "opened behind " << keys.substr(0, opened) << ", with the list since " << filled;
            }
}

TEST(ExpressionBar, AQuestionBeforeTheFirstWindowsEndsWhatWasTyped) {
    QuietFrame frame;
    ExpressionBar& bar = *frame.frame->m_expression;
    bar.ForwardKey('I');
    bar.OpenFirstWindows([&] {
        bar.NoteQuestion();
        frame.Open();
        bar.Show("XYZ,5", {});
    });
    EXPECT_EQ(bar.SymbolBox()->GetWindowText(), "XYZ");
    EXPECT_FALSE(bar.IsTyping());
}
