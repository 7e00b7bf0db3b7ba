// Tables in the main frame on a running market, held against what the market itself says.
#include "ECommon/EPrice.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Registry.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/tests/FileDialogAnswer.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/table/BASView.h"
#include "ravolt/table/TableCommands.h"
#include "ravolt/tests/LiveFrame.h"
#include "tests/support/MarketRows.h"

#include <gmock/gmock.h>

#include <set>

using testing::Contains;
using testing::HasSubstr;

namespace {

constexpr DWORD kPatience = 30000;
constexpr int64_t kStart = SampleRoad::kWednesdayAtEleven, kNewYork = -5 * 3600;
using Texts = std::vector<std::string>;

std::string Shown(const EBASView& table, int line, std::initializer_list<const char*> titles) {
    std::string text;
    for (const char* title : titles)
        for (int column = 0; column < table.Columns().Count(); ++column)
            if (table.ColumnTitle(column) == title) text += (text.empty() ? "" : " ") + table.Cell(line, column).text;
    std::erase(text, ',');
    return text;
}

std::string Clock(const char* format, const std::string& time) {
    std::tm fields{};
    UtcTime(ParseInt64(time) + kNewYork, fields);
    return FormatTime(format, fields);
}

std::string Dollars(const std::string& cents) { return Format("%.2f", ParseInt(cents) / 100.0); }

ETime InMarch(int day, int hours, int minutes) { return pArkwellClient->MakeTime(2012, 3, day, hours, minutes, 0); }

void Answer(EBASView& table, UINT command, UINT number, std::function<void(CDialog&)> fill) {
    drive::OnNextDialog(number, [fill](CDialog& dialog) {
        fill(dialog);
        drive::Click(dialog, IDOK);
    });
    table.SendMessage(WM_COMMAND, command);
}

void Choose(CDialog& dialog, UINT list, COLORREF color) { dynamic_cast<CColorListBox&>(*dialog.GetDlgItem(list)).SelectColor(color); }

void Click(EBASView& table, int line, UINT keys = 0) {
    const CPoint at = table.CellRect(line, 0).CenterPoint();
    for (const UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) table.SendMessage(message, keys, at.y << 16 | at.x);
}

class LiveTables : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
        live.frame->MoveWindow(0, 0, 1280, 900);
        Globals().m_bEnableVolumeAbbreviation = 0;
        SetDisplayTimeZone(int(kNewYork / 60));
        SetWindowTemplate(kTimeAndSalesWindow, tapes);
        SetWindowTemplate(kBarDataWindow, bars);
    }
    void TearDown() override {
        Frame().SetWorkspaceDirty(false);
        app.m_pMainWnd = nullptr; // its end is not the program's
        tapes.CloseAllDocuments();
        bars.CloseAllDocuments();
        ForgetWindowTemplates();
        EXPECT_TRUE(live.Close());
        Prefs() = {};
    }
    static EBASView& Open(ChildWindowKind kind, const char* expression) {
        return dynamic_cast<EBASView&>(*OpenWindowOfKind(kind, expression)->Views()[0]);
    }
    static bool Fills(const EBASView& table) {
        return PumpFor(kPatience, [&] {
            const TableRecords& records = table.Records();
            return records.Row(0).exists && records.Row(table.LineCount() - 1).exists && !records.Set()->IsRequestPending();
        });
    }
    // The rows stand in the market's list, one after another.
    void ExpectTradesOfMarket(const EBASView& tape, int64_t from) {
        Texts rows, trades;
        for (int line = 0; line < tape.LineCount(); ++line) rows.push_back(Shown(tape, line, {"Date", "Time", "Price", "Size"}));
        for (const Texts& row : MarketRows(live.Market(), Format("TICKS\tXYZ\t%d\t%d\t", from, std::min(Now(), from + 600))))
            if (row[0] == "T") trades.push_back(Clock("%m/%d/%y %H:%M:%S ", row[1]) + Dollars(row[2]) + ' ' + row[3]);
        EXPECT_FALSE(std::ranges::search(trades, rows).empty()) << testing::PrintToString(rows) << trades.size();
    }

    CWinApp app{"test"};
    LiveFrame live;
    CDocTemplate tapes{kTimeAndSalesResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EBASView>()};
    CDocTemplate bars{kBarDataResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EBASView>()};
};

TEST_F(LiveTables, ATapeShowsTheMarketsTicks) {
    EBASView& tape = Open(kTimeAndSalesWindow, "XYZ,D");
    ASSERT_TRUE(Fills(tape));
    EXPECT_EQ(tape.GetExprNoParams(), "NYSE:XYZ,0");
    EXPECT_THAT(tape.GetDocument()->GetTitle(), HasSubstr("(Bids=N Asks=N Trades=Y Info=N)"));
    ExpectTradesOfMarket(tape, kStart - 480);

    // Sizes stand out, and the filter lets quotes in.
    Answer(tape, ID_COLORS, 1551, [](CDialog& dialog) {
        drive::Click(dialog, 2198);
        Choose(dialog, 1101, 0x123456);
    });
    Answer(tape, ID_FILTER, 152, [](CDialog& dialog) { drive::Click(dialog, 1004); });
    ASSERT_TRUE(Fills(tape));
    tape.RedrawWindow();
    const TableColors colors = tape.GetLayout().colors;
    const int sizes = tape.Columns().Find(FindColumnKind(TableMode::TimeAndSales, "Size"));
    std::set<std::pair<std::string, COLORREF>> grounds;
    for (int line = 0; line < tape.LineCount(); ++line) grounds.emplace(Shown(tape, line, {"BATE"}), tape.Cell(line, sizes).colors.back);
    EXPECT_EQ(grounds, (decltype(grounds){{"Trade", 0x123456}, {"BBid", colors.bid}, {"BAsk", colors.ask}}));

    // A range of the day before, from end to end.
    TableLayout layout = tape.GetLayout();
    layout.options = {.range = {1, 1, InMarch(6, 14, 0), InMarch(6, 14, 30)}};
    tape.SetLayout(layout);
    ASSERT_TRUE(Fills(tape));
    EXPECT_THAT(Shown(tape, 0, {"Date", "Time"}), testing::MatchesRegex("03/06/12 14:(29:..|30:0.)"));
    tape.SendMessage(WM_COMMAND, ID_TABLE_OLDEST);
    EXPECT_THAT(Shown(tape, tape.LineCount() - 1, {"Date", "Time"}), HasSubstr("03/06/12 14:00"));
    ExpectTradesOfMarket(tape, kStart - 21 * 3600 - 90);
    tape.SendMessage(WM_COMMAND, ID_TABLE_NEWEST); // leaves the range, as Home does
    ASSERT_TRUE(Fills(tape));
    EXPECT_EQ(Shown(tape, 0, {"Date"}), "03/07/12");
}

TEST_F(LiveTables, ATapeScrollsBackAndStandsStill) {
    EBASView& tape = Open(kTimeAndSalesWindow, "BUSY");
    ASSERT_TRUE(Fills(tape));
    const auto top = [&] { return Shown(tape, 0, {"Date", "Time", "Price", "Size"}); };
    const auto tradesCome = [&] {
        const int32_t newest = tape.Records().Loaded()->last, shown = Cpu().timeAndSales.done;
        return PumpFor(kPatience, [&] { return tape.Records().Loaded()->last > newest + 1 && Cpu().timeAndSales.done > shown; });
    };
    std::string before = top();
    ASSERT_TRUE(tradesCome());
    EXPECT_NE(top(), before);

    const int32_t newest = tape.Records().RecordAt(0);
    drive::Mouse(tape, "wheel -360", {50, 100});
    tape.SendMessage(WM_KEYDOWN, VK_NEXT, 1);
    EXPECT_EQ(tape.Records().RecordAt(0), newest - 3 - tape.LineCount());
    before = top();
    ASSERT_TRUE(tradesCome());
    EXPECT_EQ(top(), before);

    // Dragging upwards runs into the past, and fetches it.
    const int32_t oldest = tape.Records().Loaded()->first;
    tape.ScrollRecords(oldest - tape.Records().RecordAt(0) + 2 * tape.LineCount());
    drive::Mouse(tape, "press", {50, 200});
    drive::Mouse(tape, "move", {50, 100}, MK_LBUTTON);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return tape.Records().RecordAt(0) < oldest; }));
    drive::Mouse(tape, "release", {50, 100});
    EXPECT_LT(Shown(tape, 0, {"Date"}), "03/07/12");

    tape.SendMessage(WM_KEYDOWN, VK_HOME, 1);
    ASSERT_TRUE(Fills(tape));
    EXPECT_EQ(Shown(tape, 0, {"Date"}), "03/07/12");
}

TEST_F(LiveTables, OnlyATapeWithoutTheNewestTradesIsCalledScrolledBack) {
    EBASView& tape = Open(kTimeAndSalesWindow, "BUSY");
    const ETime before = InMarch(6, 14, 0), past = InMarch(6, 14, 30), future = InMarch(9, 14, 0);
    const struct {
        DateTimeRange range;
        bool scrolledBack;
    } kCases[] = {{{1, 0, {}, past}, true}, {{1, 0, {}, future}, false}, {{1, 1, before, future}, true}, {{}, false}};
    for (const auto& [range, scrolledBack] : kCases) {
        SCOPED_TRACE(range.end.Format());
        TableLayout layout = tape.GetLayout();
        layout.options.range = range;
        tape.SetLayout(layout);
        ASSERT_TRUE(Fills(tape));
        EXPECT_EQ(tape.GetDocument()->GetTitle().starts_with("(scrolled back) "), scrolledBack) << tape.GetDocument()->GetTitle();
        const int32_t newest = tape.Records().Loaded()->last;
        EXPECT_TRUE(scrolledBack || PumpFor(kPatience, [&] { return tape.Records().Loaded()->last > newest; }));
    }
}

TEST_F(LiveTables, BarsAreTheMarketsAndGoToADate) {
    const auto titles = {"Date", "Time", "Open", "High", "Low", "Close", "Volume"};
    EBASView& table = Open(kBarDataWindow, "XYZ,05");
    ASSERT_TRUE(Fills(table));
    const auto barAt = [&](int64_t time) {
        const Texts bar = MarketRows(live.Market(), Format("BARS\tXYZ\t5\t%d\t%d\t", time, time)).at(0);
        return Clock("%m/%d/%y %H:%M", bar[0])
               + Format(" %s %s %s %s %s", Dollars(bar[1]), Dollars(bar[2]), Dollars(bar[3]), Dollars(bar[4]), bar[5]);
    };
    constexpr int64_t kEleven = kStart - 90, kDay = 24 * 3600;
    ASSERT_TRUE(table.GoToTime(InMarch(7, 10, 52)));
    EXPECT_EQ(Shown(table, 0, titles), barAt(kEleven - 600));

    const auto goTo = [&](const char* date, const char* time) {
        Answer(table, ID_TABLE_GO_TO_DATE, 170, [&](CDialog& dialog) {
            if (!dialog.IsDlgButtonChecked(1023)) drive::Click(dialog, 1023);
            drive::Set(dialog, 1000, date);
            drive::Set(dialog, 1001, time);
        });
        EXPECT_TRUE(Fills(table));
    };
    goTo("2/8/12", "11:00");
    EXPECT_EQ(Shown(table, 0, titles), barAt(kEleven - 28 * kDay));
    goTo("3/3/12", "11:00"); // a Saturday
    EXPECT_EQ(Shown(table, 0, {"Date", "Time"}), "03/05/12 09:30");
    EXPECT_FALSE(table.GoToTime(InMarch(9, 11, 0)));

    // The time stays the end of what is asked for, until it is switched off.
    goTo("2/8/12", "18:00");
    table.ChangeExpr("XYZ,D", false);
    ASSERT_TRUE(Fills(table));
    EXPECT_EQ(Shown(table, 0, {"Date"}), "02/08/12");
    Answer(table, ID_TABLE_GO_TO_DATE, 170, [](CDialog& dialog) { drive::Click(dialog, 1023); });
    ASSERT_TRUE(Fills(table));
    EXPECT_EQ(Shown(table, 0, {"Date"}) + Shown(table, 3, {"Date"}), "03/07/1203/02/12");
    goTo("6/1/11", "23:00");
    EXPECT_EQ(Shown(table, 0, {"Date"}), "06/01/11");
    table.SendMessage(WM_KEYDOWN, VK_HOME, 1);
    ASSERT_TRUE(Fills(table));
    EXPECT_EQ(Shown(table, 0, {"Date"}), "03/07/12");
    goTo("3/9/12", "11:00"); // still to come, so the table follows the market
    table.ChangeExpr("BUSY,1", false);
    ASSERT_TRUE(Fills(table));
    EXPECT_FALSE(table.GetDocument()->GetTitle().starts_with("(scrolled back) "));
    EXPECT_EQ(Shown(table, 0, {"Date"}), "03/07/12");
    EXPECT_TRUE(table.ChangeExpr("XYZ,T", false));
    EXPECT_EQ(table.GetExprNoParams(), "NYSE:XYZ,1");
}

TEST_F(LiveTables, OnlyATapeHasAFilter) {
    for (const ChildWindowKind kind : {kTimeAndSalesWindow, kBarDataWindow}) {
        EBASView& table = Open(kind, "XYZ,05");
        ASSERT_TRUE(Fills(table));
        Texts told;
        WhenFileDialogOpens([&](QFileDialog& dialog) {
            told = OptionTexts(dialog);
            dialog.reject();
        });
        table.SendMessage(WM_COMMAND, ID_EXPORT_DATA);
        EXPECT_THAT(told, Contains(HasSubstr("as in the window")));
        const bool isTape = kind == kTimeAndSalesWindow;
        EXPECT_THAT(told, Contains(HasSubstr("Trades=Y")).Times(isTape ? 1 : 0));
        EXPECT_EQ(IsCommandEnabled(table, ID_FILTER), isTape);
    }
}

TEST_F(LiveTables, MarkWhatAnotherCursorCovers) {
    Prefs().m_bExtendedCursorTracking = 1;
    EBASView &tape = Open(kTimeAndSalesWindow, "XYZ"), &table = Open(kBarDataWindow, "XYZ,1");
    ASSERT_TRUE(Fills(tape) && Fills(table));
    tape.SendMessage(WM_COMMAND, ID_EXT_CURSOR_RECEIVE);
    table.SendMessage(WM_COMMAND, ID_EXT_CURSOR_SEND);
    ASSERT_TRUE(table.GoToTime(InMarch(7, 10, 15)));
    Click(table, 0);

    const int times = tape.Columns().Find(FindColumnKind(TableMode::TimeAndSales, "Time"));
    int marked = 0;
    for (int line = 0; line < tape.LineCount(); ++line) {
        const GridCell cell = tape.Cell(line, times);
        EXPECT_EQ(cell.colors.back == tape.Colors().text, cell.text.starts_with("10:15")) << cell.text;
        marked += cell.text.starts_with("10:15");
    }
    EXPECT_GT(marked, 0);

    // Rows are selected with Ctrl; of bars only days.
    const auto ground = [&](int line) { return tape.Cell(line, 0).colors.back; };
    const std::vector<COLORREF> plain{ground(1), ground(2), ground(4)};
    Click(tape, 1, MK_CONTROL);
    Click(tape, 3, MK_CONTROL | MK_SHIFT);
    EXPECT_TRUE(ground(1) != plain[0] && ground(2) != plain[1] && ground(4) == plain[2]);
    Click(tape, 5);
    EXPECT_EQ(ground(2), plain[1]);
    Click(table, 1, MK_CONTROL);
    EXPECT_EQ(live.boxes, Texts{"Only daily summary data can be edited."});
}

TEST_F(LiveTables, FollowLinksAndComeBackFromAWorkspace) {
    EBASView &unknown = Open(kTimeAndSalesWindow, "ZZNONE"), &table = Open(kBarDataWindow, "IBM,W");
    EXPECT_TRUE(PumpFor(kPatience, [&] { return unknown.Notice() == "ZZNONE not found."; })) << unknown.Notice();
    unknown.ChangeExpr("ZZNONE,0", true); // as a tape is asked for from the toolbar
    EXPECT_TRUE(PumpFor(kPatience, [&] { return live.boxes == Texts{"ZZNONE not found."}; })) << testing::PrintToString(live.boxes);
    unknown.ChangeExpr("XYZ - IBM", false);
    EXPECT_EQ(unknown.Notice(), "XYZ - IBM is a formula: it has bars, but no trades.");
    ASSERT_TRUE(Fills(table));

    TableLayout layout = table.GetLayout();
    layout.link = {kLinkCalls, kLinkAlways};
    table.SetLayout(layout);
    EXPECT_EQ(table.SendMessage(WM_CHILDWINDOW_COMMAND, kFollowPut, LPARAM("MSFT,5")), 0);
    EXPECT_EQ(table.SendMessage(WM_CHILDWINDOW_COMMAND, kFollowCall, LPARAM("XYZ,5")), 1);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return table.GetExprNoParams() == "NYSE:XYZ,W"; }));
    table.SendMessage(WM_CHILDWINDOW_COMMAND, kChangeExpression, LPARAM("MSFT,D"));
    EXPECT_EQ(table.GetExprNoParams(), "NYSE:XYZ,D");

    const std::string path = TempFolder() + "state";
    ASSERT_TRUE(WriteLayoutFile(path, [&](StreamData& stream) { table.SaveState(stream); }));
    EBASView& restored = Open(kBarDataWindow, "IBM,5");
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false) && restored.LoadState(stream) && Fills(restored));
    EXPECT_EQ(restored.GetExprNoParams(), "NYSE:XYZ,D");

    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr") && key.SetText("Printer", "file:" + TempFolder() + "bars.pdf") == kRegOk);
    restored.SendMessage(WM_COMMAND, ID_FILE_PRINT);
    EXPECT_TRUE(FileExists(TempFolder() + "bars.pdf"));
    Answer(restored, ID_COLORS, 1550, [](CDialog& dialog) { Choose(dialog, 1100, 0x123456); });
    EXPECT_EQ(restored.Colors().back, 0x123456u);
}

} // namespace
