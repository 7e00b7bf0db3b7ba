#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/include/Playback.h"
#include "quillmod/tests/QuoteFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Both plug-ins look for their files beside the program.
class ProgramFile {
public:
    explicit ProgramFile(std::string_view text) {
        static int count = 0;
        m_path = PathJoin(ProgramFolder(), Format("playback-%u-%d", CurrentThreadId(), ++count));
        EXPECT_TRUE(WriteWholeFile(m_path, text));
    }
    ~ProgramFile() { DeleteFile(m_path); }
    std::string Name() const { return PathTail(m_path); }
    const std::string& Path() const { return m_path; }

private:
    std::string m_path;
};

struct BarListener : IBarListener {
    explicit BarListener(std::vector<std::string>& log) : log(log) {}
    void OnBackFill(IBarSet*) override { log.push_back("fill"); }
    void OnBackFillComplete(IBarSet*) override { log.push_back("complete"); }
    void OnCIDApplied(IBarSet*) override {}
    void OnCIDPending(IBarSet*) override {}
    void OnBarUpdate(IBarSet*, IBar*) override {}
    void OnBarError(IBarSet*, int code) override { log.push_back("error " + std::to_string(code)); }
    std::vector<std::string>& log;
};

class Playback : public QuoteFeedTest {
protected:
    void SetUp() override { Start(); }
    static std::vector<int> Opens(const IBarSet* set) {
        std::vector<int> opens;
        for (int i = 0; i < set->GetCount(); ++i) opens.push_back(int(set->GetBar(i)->GetOpen()));
        return opens;
    }
    // A bar each hour of 1 March 2016, its open the hour.
    static std::vector<BarHistoryPlaybackBar> Hours(int count) {
        std::vector<BarHistoryPlaybackBar> bars;
        for (int hour = 0; hour < count; ++hour)
            bars.emplace_back(IBar::EINTERVAL(60), 0, 0, 0, hour, 0, kMidnight + hour * 3600, kMidnight + (hour + 1) * 3600);
        return bars;
    }
    static constexpr int32_t kMidnight = 1456790400;
    BarHistoryPlaybackPlugin bars{&manager};
    BarListener listener{log};
    BarSubscriptionOptions options;
};

TEST_F(Playback, ReadsBarFiles) {
    SetTestClock(kMidnight, 0);
    const std::string row = "XYZ,1/2/05,9:30,10.5,12,9,11,500,more\n", next = "xyz,1/2/05,9:35,10.5,12,9,11\n";
    const struct {
        std::string text;
        bool read;
        size_t count;
    } kCases[] = {
        {"Symbol,Date\n" + row + next, true, 2},
        {"1,1/2/05,9:30,1,4,1,4\r\n2,1//2/05,9:35,1,4,1,4\n# no bar\n", true, 2},
        {"1,1/2/05,9:30,1,2,3\n", false, 0},
        {"\n" + row + " \r\n" + next + "\n", true, 2},
        {"1,1/2/2005,9:30,1,4,1,4\n", true, 1},
        {"1,2005/1/2,9:30,1,2,3,4\n", false, 0},
        {"1,2/30/05,9:30,1,2,3,4\n", false, 0},
        {row + "XYZ,1/3/05,9:30,null,2,3,4\n", false, 0},
        {"XYZ,1/1/05,9:30,null,2,3,4\n" + row, false, 0},
        {"XYZ,2005-01-01,9:30,1,4,1,4\n" + row, false, 0},
        {row + "XYZ,1/1/05,9:30,1,2,3,4\n", false, 0},
        {"Symbol,Date\n", false, 0},
        {"1,1/2,9:30,1,2,3,4\n", false, 0},
        {"1,1/2/05,930,1,2,3,4\n", false, 0},
        {"\xEF\xBB\xBF" + row + next, true, 2}, // saved by a spreadsheet
    };
    for (const auto& c : kCases) {
        const ProgramFile file(c.text);
        BarHistoryPlaybackPlugin plugin(&manager);
        EXPECT_EQ(plugin.addSymbol("XYZ", IBar::EINTERVAL(5), file.Path().c_str()), c.read) << c.text;
        EXPECT_EQ(plugin.CanHandleSymbol("XYZ", IBar::EINTERVAL(5)), c.read);
        EXPECT_FALSE(plugin.CanHandleSymbol("XYZ", IBar::EINTERVAL(15)));
        if (!c.read) continue;
        IBarSet* const set = plugin.SubscribeBars("XYZ", IBar::EINTERVAL(5), &listener, nullptr);
        EXPECT_EQ(set->GetCount(), int(c.count)) << c.text;
        EXPECT_EQ(set->GetFirstBarTime(), 1104658200); // 2 January 2005, 9:30
        EXPECT_EQ(set->GetBar(0)->GetEndTime(), 1104658500);
        EXPECT_TRUE(plugin.UnsubscribeBars(set, nullptr));
    }
    const ProgramFile oil("\u00D6L,1/2/05,9:30,1,4,1,4\n");
    EXPECT_TRUE(bars.addSymbol("\xD6L", IBar::EINTERVAL(5), oil.Path().c_str()));
    ClearTestClock();
    EXPECT_FALSE(bars.addSymbol("XYZ", IBar::kDaily, "nowhere.txt"));
    EXPECT_FALSE(bars.addSymbol("XYZ", IBar::kDaily, nullptr));
    EXPECT_FALSE(bars.addSymbol(nullptr, IBar::kDaily, std::vector<BarHistoryPlaybackBar>()));
    EXPECT_FALSE(bars.CanHandleSymbol(nullptr, IBar::kDaily));
    EXPECT_FALSE(bars.loadConfigurationFile(nullptr).empty());
}

TEST_F(Playback, PricesHaveTheDecimalsThatTheyNeedAndThereIsRoomFor) {
    const struct {
        double price;
        int decimals;
    } kCases[] = {{12, 0}, {12.5, 1}, {50.12345678, 6}, {0.00001234, 8}, {150000.1234, 4}, {150000.12345678, 4}};
    for (const auto& c : kCases) {
        BarHistoryPlaybackPlugin plugin(&manager);
        EXPECT_TRUE(plugin.addSymbol("XYZ", IBar::kDaily, {{IBar::kDaily, c.price, c.price, c.price, c.price, 1, 0, 0}}));
        EXPECT_EQ(plugin.GetDecimals("XYZ", IBar::kDaily), c.decimals) << c.price;
    }
}

TEST_F(Playback, TheConfigurationTellsEachLineThatIsNotTaken) {
    const ProgramFile good("1,1/2/05,9:30,1,4,1,4,6000000000\n"), bad("Symbol,Date\n\n1,1/2/05,9:30,1,null,3,4\n");
    std::string lines;
    for (const std::string& line :
         {"XYZ;5;" + good.Path(), std::string(), "IBM;-1;" + good.Path(), "abc;5;" + good.Path(), "ABC;D;" + good.Path(),
          "ABC;5;" + bad.Path(), "XYZ;5;" + good.Path(), std::string("ABC;5;nowhere"), std::string("no fields")})
        lines += line + "\r\n";
    const ProgramFile list(lines);
    using testing::HasSubstr;
    EXPECT_THAT(bars.loadConfigurationFile(list.Path().c_str()),
                ElementsAre(HasSubstr(list.Name() + ", line 4: the symbol \"abc\""), HasSubstr("line 5: \"D\" is no interval"),
                            HasSubstr(bad.Name() + ", line 3: \"null\" is no price"), HasSubstr("line 7: an earlier line"),
                            HasSubstr("line 8: nowhere cannot be opened"), HasSubstr("line 9")));
    EXPECT_THAT(bars.loadConfigurationFile("nowhere"), ElementsAre("nowhere cannot be opened"));
    EXPECT_TRUE(bars.CanHandleSymbol("IBM", IBar::kDaily));
    EXPECT_FALSE(bars.CanHandleSymbol("ABC", IBar::EINTERVAL(5)));
    IBarSet* const set = bars.SubscribeBars("XYZ", IBar::EINTERVAL(5), &listener, nullptr);
    ASSERT_TRUE(set);
    EXPECT_EQ(set->GetBar(0)->GetFullVolume(), 6e9);
    EXPECT_TRUE(bars.UnsubscribeBars(set, nullptr));

    const ProgramFile beside("MSFT;5;" + good.Path());
    EXPECT_THAT(bars.loadConfigurationFile(beside.Name().c_str()), IsEmpty());
}

TEST_F(Playback, ListedSymbolsAreServedUnderTheHostsNames) {
    BarHistoryPlaybackPlugin plugin(&manager, [](const std::string& symbol) { return symbol == "ABC-A" ? "ABC/PA" : symbol; });
    const ProgramFile days("ABC-A,1/5/05,0:00,10,12,9,11\n");
    const ProgramFile list("ABC-A;-1;" + days.Path() + "\nABC-A;5;nowhere\n");
    EXPECT_THAT(plugin.loadConfigurationFile(list.Path().c_str()), testing::SizeIs(1));
    EXPECT_TRUE(plugin.HasSymbol("ABC-A"));
    EXPECT_TRUE(plugin.CanHandleSymbol("ABC/PA", IBar::kDaily));
    EXPECT_FALSE(plugin.CanHandleSymbol("ABC/PA", IBar::EINTERVAL(5)));
    plugin.WithholdRefused();
    EXPECT_TRUE(plugin.CanHandleSymbol("ABC/PA", IBar::EINTERVAL(5))) << "or the feed would serve it";
}

TEST_F(Playback, TheSlipsOfAFileAreNamedAtOnce) {
    const ProgramFile days("# made by hand\nSymbol,Date\n"
                           "IBM,1/5/05,0:00,10,12,9,11\n" // good
                           "IBM,1/5/05,9:30,10,12,9,11\n"
                           "IBM,1/6/05,0:00,10,12,-3.50,11\n"
                           "IBM,1/6/05,0:00,10,8,9,11\n"
                           "XYZ,1/6/05,0:00,10,12,9,11,many\n"
                           "IBM,12/30/2037,0:00,10,12,9,11\n"
                           "IBM,1/4/05,0:00,10,12,9,11\n"
                           "IBM,1/3/05,0:00,10,12,9,11\n");
    const ProgramFile weeks("IBM,1/3/05,0:00,10,12,9,11\nIBM,1/7/05,0:00,10,12,9,11\nIBM,1/10/05,0:00,10,12,9,11\n"),
        months("IBM,1/31/05,0:00,10,12,9,11\nIBM,2/1/05,0:00,10,12,9,11\nIBM,2/28/05,0:00,10,12,9,11\n");
    const ProgramFile list("# my prices\nIBM;-1;" + days.Path() + "\nIBM;-2;" + weeks.Path() + "\nIBM;-3;" + months.Path());
    using testing::EndsWith;
    const std::string twice = "the row before it has the same bar";
    EXPECT_THAT(bars.loadConfigurationFile(list.Path().c_str()),
                ElementsAre(EndsWith(days.Name() + ", line 4: " + twice), EndsWith("line 5: \"-3.50\" is no price"),
                            EndsWith("line 6: the high is not the highest price; the low is not the lowest price"),
                            EndsWith("line 7: \"XYZ\" is not IBM; \"many\" is no volume"),
                            EndsWith("line 8: \"12/30/2037\" is still to come"), EndsWith("line 9: the oldest bar must come first"),
                            EndsWith(weeks.Name() + ", line 2: " + twice), EndsWith(months.Name() + ", line 3: " + twice)));
    EXPECT_FALSE(bars.CanHandleSymbol("IBM", IBar::kDaily));
}

TEST_F(Playback, ServesTheNewestBarsAndThenOlderOnes) {
    ASSERT_TRUE(bars.addSymbol("XYZ", IBar::EINTERVAL(60), Hours(10)));
    EXPECT_FALSE(bars.addSymbol("XYZ", IBar::EINTERVAL(60), Hours(3)));
    options.SetBarCount(3);
    IBarSet* const set = bars.SubscribeBars("XYZ", IBar::EINTERVAL(60), &listener, &options);
    EXPECT_THAT(Opens(set), ElementsAre(7, 8, 9));
    EXPECT_THAT(log, IsEmpty());
    EXPECT_TRUE(PumpFor(5000, [&] { return !log.empty(); }));
    EXPECT_EQ(set->RequestMoreBars(5), 1);
    EXPECT_THAT(Opens(set), ElementsAre(2, 3, 4, 5, 6, 7, 8, 9));
    set->ShrinkToCount(2, 0);
    EXPECT_EQ(set->RequestMoreBars(1), 1);
    EXPECT_THAT(Opens(set), ElementsAre(7, 8, 9));
    set->ShrinkToTime(kMidnight + 9 * 3600, 0);
    EXPECT_THAT(Opens(set), ElementsAre(9));
    EXPECT_EQ(set->RequestMoreBars(100), 1);
    EXPECT_EQ(set->GetCount(), 10);
    EXPECT_FALSE(set->HasMoreData());
    EXPECT_EQ(set->RequestMoreBars(1), 0);
    set->Refresh();
    EXPECT_THAT(Opens(set), ElementsAre(7, 8, 9));
    EXPECT_THAT(log, ElementsAre("complete"));
    EXPECT_EQ(set->GetBar(3), nullptr);
    BarHistoryPlaybackPlugin other(&manager);
    EXPECT_FALSE(other.UnsubscribeBars(set, &listener));
    EXPECT_TRUE(bars.UnsubscribeBars(set, &listener));
}

TEST_F(Playback, HostsGetItFromTheManagerLikeLiveData) {
    bars.addSymbol("XYZ", IBar::EINTERVAL(60), Hours(10));
    manager.AddBarSetPlugin(&bars);
    EXPECT_EQ(manager.SubscribeBars("XYZ", IBar::EINTERVAL(30), &listener, nullptr), nullptr); // no recording, and no tick feed
    IBarSet* const set = manager.SubscribeBars("XYZ", IBar::EINTERVAL(60), &listener, nullptr);
    ASSERT_TRUE(set);
    EXPECT_THAT(log, IsEmpty());
    EXPECT_TRUE(PumpFor(5000, [&] { return !log.empty(); }));
    EXPECT_THAT(log, ElementsAre("complete"));
    EXPECT_EQ(set->GetCount(), 10);
    EXPECT_EQ(set->GetLastBar()->GetOpen(), 9);
    manager.UnsubscribeBars(set, &listener);
    manager.RemoveBarSetPlugin(&bars);
    RunDeferredCalls();
}

TEST_F(Playback, ServesATimeWindowWithinTheSession) {
    bars.addSymbol("XYZ", IBar::EINTERVAL(60), Hours(24));
    const struct {
        int from, to, start, end;
        std::vector<int> opens;
        int filter = 1;
    } kCases[] = {
        {2, 5, 0, 0, {2, 3, 4}},
        {22, 40, 0, 0, {22, 23}},
        {30, 40, 0, 0, {}},
        {5, 4, 0, 0, {}},
        {8, 13, 9, 11, {9, 10, 11}},
        {0, 24, 22, 1, {0, 1, 22, 23}},
        {8, 13, 9, 11, {8, 9, 10, 11, 12}, 0},
    };
    for (const auto& c : kCases) {
        options.SetStartTime(kMidnight + c.from * 3600)
            .SetEndTime(kMidnight + c.to * 3600)
            .SetSessionStart(c.start, 0)
            .SetSessionEnd(c.end, 0)
            .SetSessionFilter(c.filter);
        IBarSet* const set = bars.SubscribeBars("XYZ", IBar::EINTERVAL(60), &listener, &options);
        EXPECT_EQ(Opens(set), c.opens) << c.from;
        EXPECT_EQ(set->IsComplete(), c.from <= c.to);
        if (c.start == 9 && c.filter) {
            set->RequestMoreBars(8); // 0 to 7 o'clock: all outside
            EXPECT_EQ(Opens(set), c.opens);
            EXPECT_FALSE(set->HasMoreData());
        }
        bars.UnsubscribeBars(set, &listener);
    }
    EXPECT_THAT(log, IsEmpty());
}

TEST_F(Playback, ASetOutlivesManagerAndPlugin) {
    IBarSet* set;
    {
        BarHistoryPlaybackPlugin plugin(&manager);
        plugin.addSymbol("XYZ", IBar::EINTERVAL(60), Hours(2));
        set = plugin.SubscribeBars("XYZ", IBar::EINTERVAL(60), &listener, nullptr);
    }
    manager.Stop();
    EXPECT_THAT(Opens(set), ElementsAre(0, 1));
    EXPECT_FALSE(set->RequestMoreBars(1));
    delete set;
}

constexpr const char* kQuotes = R"(<?xml version="1.0"?>
<Symbols>
  <!-- three and a half -->
  <Symbol><Name> XYZ Corp </Name><Exchange>NYSE</Exchange><Description>Example Incorporated</Description><CategoryCode>66</CategoryCode></Symbol>
  <Symbol><Exchange>NYSE</Exchange></Symbol>
  <Other/><Symbol><Name>IBM</Name><CategoryCode>none</CategoryCode><Exchange/></Symbol>
  <Symbol><Name>IBM</Name><SubcategoryCode>7</SubcategoryCode></Symbol>
</Symbols>)";

TEST_F(Playback, ServesFixedQuotes) {
    const ProgramFile file(kQuotes);
    QuotePlaybackPlugin quotes(&manager, file.Name().c_str());
    EXPECT_TRUE(quotes.CanHandleSymbol("XYZ"));
    EXPECT_TRUE(quotes.CanHandleSymbol("IBM"));
    EXPECT_FALSE(quotes.CanHandleSymbol("xyz"));
    manager.AddQuotePlugin(&quotes);

    IQuote* const quote = manager.SubscribeQuote("XYZ", &a, 0);
    EXPECT_EQ(manager.SnapQuote("XYZ", &b, 0), quote);
    EXPECT_EQ(manager.SubscribeQuote("XYZ", &a, 0), quote);
    EXPECT_THAT(log, IsEmpty());
    EXPECT_TRUE(PumpFor(5000, [&] { return log.size() == 2; }));
    EXPECT_THAT(log, ElementsAre("a XYZ update", "b XYZ update"));
    EXPECT_EQ(Text(quote, IQuote::FIELD_DESCRIPTION), "Example");
    char text[7], category = 0;
    EXPECT_FALSE(quote->GetString(IQuote::FIELD_DESCRIPTION, text, sizeof text));
    EXPECT_TRUE(quote->GetChar(IQuote::FIELD_CATEGORY, category));
    EXPECT_EQ(category, 'B');
    int32_t number = 1;
    EXPECT_FALSE(quote->GetLong(IQuote::FIELD_LAST, number));
    EXPECT_EQ(quote->GetFieldTypes(IQuote::FIELD_CATEGORY), 16);
    EXPECT_EQ(quote->GetFieldTypes(IQuote::FIELD_SUBCATEGORY), 0);
    EXPECT_FALSE(quotes.UnsubscribeQuote("XYZ", &b));
    EXPECT_FALSE(quotes.CanHandleSymbol(nullptr));
    EXPECT_TRUE(quotes.UnsubscribeQuote(quote, &a));
    EXPECT_FALSE(quotes.UnsubscribeQuote(quote, &a));
    manager.RemoveQuotePlugin(&quotes);

    IQuote* const other = quotes.SnapQuote("IBM", &a, 0);
    ASSERT_TRUE(other);
    EXPECT_TRUE(other->GetLong(IQuote::FIELD_SUBCATEGORY, number));
    EXPECT_FALSE(other->GetBool(IQuote::FIELD_CATEGORY));
}

TEST_F(Playback, AFileThatDoesNotReadClaimsNothing) {
    const ProgramFile damaged("<Symbols><Symbol><Name>XYZ</Nam");
    const std::string damagedName = damaged.Name();
    for (const char* name : {damagedName.c_str(), "nowhere.xml", static_cast<const char*>(nullptr)}) {
        QuotePlaybackPlugin quotes(&manager, name);
        EXPECT_FALSE(quotes.CanHandleSymbol("XYZ"));
        EXPECT_EQ(quotes.SubscribeQuote("XYZ", &a, 0), nullptr);
        EXPECT_FALSE(quotes.UnsubscribeQuote("XYZ", &a));
    }
    EXPECT_THROW(QuotePlaybackPlugin(nullptr, "any"), std::invalid_argument);
}

} // namespace
