// What tables do without any records: colours, stored state and dialogs.
#include "ECommon/EPrice.h"
#include "client/include/ETrade.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/commands.h"
#include "ravolt/table/BASView.h"
#include "ravolt/table/TableCommands.h"
#include "ravolt/tests/TestGrid.h"
#include "tests/support/PageText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Tape : EBASView {
    Tape() : EBASView(kTimeAndSalesWindow) {}
};
struct Bars : EBASView {
    Bars() : EBASView(kBarDataWindow) {}
};

std::string Written(const std::function<void(StreamData&)>& write) {
    const std::string path = TempFolder() + "layout";
    EXPECT_TRUE(WriteLayoutFile(path, write));
    return path;
}

std::string BytesOf(const EBASView& view) {
    std::string bytes;
    EXPECT_TRUE(ReadWholeFile(Written([&](StreamData& stream) { view.SaveState(stream); }), bytes));
    return bytes;
}

ETime At(int year, int month, int day, int hours, int minutes, int seconds = 0) {
    ETime time;
    time.SetYMD(year, month, day);
    time.SetHMS(hours, minutes, seconds);
    return time;
}

TEST(TableColumns, HelpHasWhatTheirHintsSay) {
    std::string rows;
    for (const TableColumnKind& kind : ColumnKinds(TableMode::TimeAndSales))
        if (*kind.meaning) rows += HelpRow(kind.title, kind.meaning);
    ExpectInPage("ravolt/help/time-and-sales.html", rows);
}

TEST(TableColors, FollowATicksFlags) {
    const TableColors c = TableColors::TintsOf(GridColors::Light());
    const std::pair<int, RowLook> cases[] = {
        {kTradeBid | kTradeBest | kTradeHigh, {{c.text, c.bid}}},
        {kTradeAsk, {{c.text, c.ask}}},
        {kTradeLast, {{c.text, c.back}}},
        {kTradeLast | kTradeAtBid | kTradeAtAsk, {{c.text, c.atBid}}},
        {kTradeLast | kTradeAtAsk, {{c.text, c.atAsk}}},
        {kTradeLast | kTradeHigh | kTradeAtAsk, {{c.text, c.high}}},
        {kTradeLast | kTradeHigh | kTradeAtBid, {{c.text, c.high}, c.atBid}},
        {kTradeLast | kTradeLow | kTradeAtAsk, {{c.text, c.low}, c.atAsk}},
        {kTradeHigh, {{c.back, c.text}}},
        {kTradeCancel | kTradeInsert, {{c.text, c.back}, kNoColor, c.canceled}},
        {kTradeLast | kTradeInsert | kTradeFiltered, {{c.sequence, c.back}}},
        {kTradeLast | kTradeFiltered, {{c.text, c.back}, kNoColor, c.filtered}},
    };
    for (const auto& [flags, look] : cases) {
        EXPECT_EQ(LookOfTick(uint16_t(flags), c), look) << flags;
        EXPECT_GT(ContrastRatio(look.colors.text, look.colors.back), 4.5) << flags;
    }
}

TEST(TableLayout, ComesBackAsItWas) {
    const ShownView<Tape> first({800, 300}), second({800, 300});
    TableLayout layout = first->GetLayout();
    const TableLayout factory = layout;
    layout.link.m_nSymbolLink = kLinkPuts;
    layout.options = {{.m_bFilterByExchange = 1, .m_strExchanges = "NYSE"}, {1, 1234}, {1, 1, 5000, 6000}};
    layout.font.lfHeight = -17;
    layout.gridLines = false;
    layout.columns = {{FindColumnKind(TableMode::TimeAndSales, "Price"), 40}, {FindColumnKind(TableMode::TimeAndSales, "Time"), 55}};
    layout.colors.atAsk = 0x123456;
    layout.colors.sizes[2] = {1, 500, 1000, 7, 8};
    layout.tracking = {1, 0, 2};
    first->SetLayout(layout);
    const std::string path = Written([&](StreamData& stream) { first->SaveState(stream); });

    ASSERT_TRUE(second->LoadLayoutFile(path));
    EXPECT_EQ(second->GetLayout().colors, layout.colors);
    EXPECT_EQ(second->GetLayout().options.Parameters(), ",&FilterExg=NYSE,&EndETime=1234,&EndETime2=6000,&StartETime2=5000");
    const ShownView<Bars> bars({800, 300});
    const TableLayout factoryBars = bars->GetLayout();
    ASSERT_TRUE(bars->LoadLayoutFile(path));
    EXPECT_EQ(bars->ColumnTitle(0) + '|' + bars->ColumnTitle(1), "|Time");
    EXPECT_EQ(bars->Columns()[0].width, 40);
    EXPECT_EQ(BytesOf(*second), BytesOf(*first));
    bars->SetLayout(factoryBars);
    first->SetLayout(factory); // which new windows begin with
}

TEST(TableLayout, ADefaultBringsOnlyTheLook) {
    const ShownView<Tape> tape({800, 300});
    const TableLayout factory = tape->GetLayout();
    TableLayout layout = factory;
    layout.options.goTo = {1, 1234};
    layout.colors.atAsk = 0x123456;
    tape->SetLayout(layout);
    CreateUserFolders();
    tape->SendMessage(WM_COMMAND, ID_LAYOUT_SET_DEFAULT);
    tape->SetLayout(factory);
    drive::OnNextMessageBox(IDNO);
    tape->SendMessage(WM_COMMAND, ID_LAYOUT_SET_DEFAULT); // a slip, right below the next one
    drive::OnNextMessageBox(IDYES);
    tape->SendMessage(WM_COMMAND, ID_LAYOUT_LOAD_DEFAULT);
    EXPECT_EQ(tape->GetLayout().colors.atAsk, layout.colors.atAsk);
    EXPECT_EQ(tape->GetLayout().options.Parameters(), factory.options.Parameters()) << "or new tables would begin in the past";
    tape->SetLayout(factory);
}

TEST(TableFilter, APriceComesBackAsItWasTyped) {
    DlgBASFilter filter;
    for (int time = 0; time < 2; ++time) {
        drive::OnNextDialog(152, [time](CDialog& dialog) {
            if (time == 0) drive::Click(dialog, 1019), drive::Set(dialog, 1020, "41.26");
            EXPECT_EQ(drive::Get(dialog, 1020), "41.26");
            drive::Click(dialog, IDOK);
        });
        EXPECT_EQ(filter.DoModal(), IDOK);
    }
}

TEST(TableLayout, CutAndForeignFilesChangeNothing) {
    const ShownView<Tape> tape({800, 300});
    const std::string bytes = BytesOf(*tape), cut = TempFolder() + "cut";
    for (size_t size = 0; size < bytes.size(); size += 7) {
        ASSERT_TRUE(WriteWholeFile(cut, bytes.substr(0, size)));
        EXPECT_FALSE(tape->LoadLayoutFile(cut)) << size;
    }
    EXPECT_FALSE(tape->LoadLayoutFile(Written([](StreamData& stream) {
        { const StreamBlock links(stream); }
        const StreamBlock outer(stream), inner(stream);
        for (int i = 0; i < 40; ++i) stream.PutShort(300);
    })));
    EXPECT_EQ(BytesOf(*tape), bytes);
}

TEST(TableColumns, AreChosenFromTheHeader) {
    const ShownView<Bars> bars({800, 300});
    const TableLayout factory = bars->GetLayout();
    const auto command = [&](UINT id) {
        bars->SendMessage(WM_COMMAND, id); // for the first column
        return bars->ColumnTitle(0) + '|' + bars->ColumnTitle(1);
    };
    EXPECT_EQ(command(ID_TABLE_INSERT_COLUMN), "|Date");
    EXPECT_EQ(command(ID_TABLE_COLUMN_FIRST + 7), "Day of Week|Date");
    EXPECT_EQ(command(ID_TABLE_COLUMN_FIRST + 9), "Day of Week|Date");
    EXPECT_EQ(ShownView<Bars>({800, 300})->ColumnTitle(0), "Day of Week");
    EXPECT_EQ(command(ID_TABLE_DELETE_COLUMN), "Date|Time");
    EXPECT_EQ(command(ID_TABLE_CLEAR_COLUMN), "|Time");
    bars->SetLayout(factory);
}

class TimeDialogs : public testing::Test {
protected:
    void SetUp() override { SetDisplayTimeZone(-480); }    // three hours behind the market
    void TearDown() override { SetDisplayTimeZone(-300); } // the market's
};

TEST_F(TimeDialogs, TakeWhatIsTypedInTheZoneOfTheRows) {
    const ETime before = At(2012, 3, 7, 11, 0);
    const std::tuple<const char*, const char*, ETime> cases[] = {
        {"1/5/26", "6:30", At(2026, 1, 5, 9, 30)},   {"5.1.2026", "06.30", At(2026, 1, 5, 9, 30)},
        {"01/05/98", "22:00", At(1998, 1, 6, 1, 0)}, {"1/5/26", "2:30pm", At(2026, 1, 5, 17, 30)},
        {"1/5/1965", "", At(1965, 1, 5, 11, 0)},     {"", "1", before},
    };
    for (const auto& [date, time, wanted] : cases) {
        DateTimeChoice choice{1, before};
        drive::OnNextDialog(170, [date, time](CDialog& dialog) {
            EXPECT_EQ(drive::Get(dialog, 1000) + ' ' + drive::Get(dialog, 1001), "03/07/2012 08:00:00");
            drive::Set(dialog, 1000, date);
            drive::Set(dialog, 1001, time);
            drive::Click(dialog, IDOK);
        });
        EXPECT_EQ(DlgDateTime(choice, nullptr).DoModal(), IDOK);
        EXPECT_EQ(choice.time.Format(), wanted.Format());
    }
}

TEST_F(TimeDialogs, RefuseWhatIsNoDateOrTime) {
    constexpr UINT kDate = 1000, kTime = 1001;
    const std::tuple<UINT, const char*, std::string> cases[] = {
        {kDate, "4.11.", "Invalid date."}, {kDate, "1/5", "Invalid date."}, {kTime, "14:75", "Invalid time."}};
    for (const auto& [field, typed, complaint] : cases) {
        DateTimeChoice choice{1, At(2012, 3, 7, 11, 0)};
        std::string told;
        drive::OnNextMessageBox(IDOK, &told);
        drive::OnNextDialog(170, [&, field = field, typed = typed](CDialog& dialog) {
            drive::Set(dialog, field, typed);
            drive::Click(dialog, IDOK);
            EXPECT_TRUE(PumpFor(5000, [&] { return !told.empty(); }));
            drive::Click(dialog, IDCANCEL);
        });
        EXPECT_EQ(DlgDateTime(choice, nullptr).DoModal(), IDCANCEL);
        EXPECT_EQ(told, complaint);
    }
}

TEST_F(TimeDialogs, WantARangeOfAMinuteAtLeast) {
    const ETime start = At(2012, 3, 7, 10, 0);
    const std::pair<DateTimeRange, std::string> cases[] = {
        {{1, 1, start, At(2012, 3, 7, 10, 1)}, ""},
        {{1, 1, start, At(2012, 3, 7, 10, 0, 58)}, "End Time must be greather than Start Time at least by 1 minute."},
        {{0, 1, start, start}, ""},
        {{1, 0, At(1980, 6, 1, 10, 0), start}, "Invalid date."},
    };
    for (const auto& [given, complaint] : cases) {
        DateTimeRange range = given;
        std::string told;
        const bool refused = !complaint.empty();
        if (refused) drive::OnNextMessageBox(IDOK, &told);
        drive::OnNextDialog(890, [&](CDialog& dialog) {
            drive::Click(dialog, IDOK);
            if (!refused) return;
            EXPECT_TRUE(PumpFor(5000, [&] { return !told.empty(); }));
            drive::Click(dialog, IDCANCEL);
        });
        EXPECT_EQ(DlgDateTime2(range, nullptr).DoModal(), refused ? IDCANCEL : IDOK);
        EXPECT_EQ(told, complaint);
        EXPECT_EQ(range, given);
    }

    DateTimeRange unset;
    drive::OnNextDialog(890, [](CDialog& dialog) { drive::Click(dialog, IDOK); });
    DlgDateTime2(unset, nullptr).DoModal();
    EXPECT_EQ(ToDisplayTime(unset.start).Format(false) + ' ' + ToDisplayTime(unset.end).Format(false), "00:00:00 23:59:58");
}

} // namespace
