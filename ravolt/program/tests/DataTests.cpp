// "ravolt /out <list>" as a script would run it.
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Profile.h"
#include "tests/support/MarketRows.h"
#include "tests/support/Shell.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <numeric>
#include <span>

using namespace testing;

namespace {

std::string Cents(const std::string& price) { return Format("%.2f", ParseDouble(price) / 100); }

// "12/23/26,15:55" in New York's winter.
std::string WinterTime(const std::string& utc, const char* form = "%m/%d/%y,%H:%M") {
    const std::time_t time = ParseInt64(utc) - 5 * 3600;
    char text[32];
    return {text, std::strftime(text, sizeof text, form, std::gmtime(&time))};
}

class DataTests : public Test {
protected:
    void SetUp() override {
        ASSERT_EQ(Shell(Quoted(ProgramFolder() + "suite") + " setup"), "");
        ASSERT_TRUE(WritePrivateProfileString("users", "trader", "secret", "market.ini"));
        OpenMarket();
    }
    void OpenMarket(int64_t time = 0, int speed = 1) {
        market.reset();
        market.emplace(time, speed);
        ASSERT_TRUE(WritePrivateProfileString("DASKEL", "QuoteServer", market->DataServer(), "daskel.ini"));
    }
    // As they are to be written, oldest first.
    std::vector<std::string> MarketBars(const std::string& symbol, int minutes, int64_t start, int64_t end) const {
        std::vector<std::string> bars;
        for (const auto& bar : MarketRows(*market, Format("BARS\t%s\t%d\t%d\t%d", symbol, minutes, start, end)))
            bars.push_back(
                Format("%s,%s,%s,%s,%s,%s,", WinterTime(bar[0]), Cents(bar[1]), Cents(bar[2]), Cents(bar[3]), Cents(bar[4]), bar[5]));
        std::ranges::reverse(bars);
        return bars;
    }
    static void ExpectRows(const std::string& file, std::span<const std::string> expected) {
        const std::vector<std::string> lines = Lines(file.c_str());
        ASSERT_FALSE(expected.empty());
        ASSERT_THAT(lines, SizeIs(expected.size() + 1)) << file;
        for (size_t i = 0; i < expected.size(); ++i) EXPECT_THAT(lines[i + 1], StartsWith(Format("%d,%s", i + 1, expected[i]))) << file;
    }
    static std::string RunList(const std::string& name, const std::string& meanwhile = "") {
        return Shell(Format("echo secret | QT_QPA_PLATFORM=offscreen timeout 300 %s /silent-logon trader /out %s & run=$!\n"
                            "%s\nwait $run; echo code $?",
                            Quoted(ProgramFolder() + "ravolt"), name, meanwhile));
    }
    static std::string RunTests(const std::string& lines, const std::string& meanwhile = "") {
        EXPECT_TRUE(WriteWholeFile(ProgramFolder() + "tests.lst", lines));
        return RunList("tests.lst", meanwhile);
    }
    static std::vector<std::string> Lines(const char* name) { return Split(FileText(ProgramFolder() + name), '\n', false); }
    void ExpectCollectedBars(size_t atLeast) const {
        const std::vector<std::string> bars = MarketBars("BUSY", 1, kMorning - 1800, Now()), lines = Lines("busy.csv");
        ASSERT_THAT(lines, SizeIs(Gt(atLeast)));
        const auto first = std::ranges::find_if(bars, [&](const std::string& bar) { return lines[1].starts_with("1," + bar); });
        ASSERT_GE(bars.end() - first, std::ssize(lines) - 1);
        ExpectRows("busy.csv", std::span(first, lines.size() - 1));
    }
    void ExpectEveryTick(const std::string& symbol) const {
        std::vector<std::string> written, ticks;
        for (const std::string& line : Lines((symbol + ".csv").c_str()))
            if (const std::vector<std::string> cells = Split(line, ','); cells[0] != "Bar")
                written.push_back(Format("%s %s %s", cells[3], cells.end()[-2], cells.end()[-1]));
        ASSERT_THAT(written, SizeIs(Ge(20u))) << symbol;
        const std::string first = written.front().substr(0, 8), last = written.back().substr(0, 8); // may be there in part
        for (const auto& tick : MarketRows(*market, Format("TICKS\t%s\t%d\t%d", symbol, kMorning - 1800, kMorning + 1800))) {
            const std::string time = WinterTime(tick[1], "%H:%M:%S");
            if (tick[0] == "T") {
                ticks.push_back(Format("%s %s %s", time, Cents(tick[2]), tick[3]));
            } else {
                ticks.push_back(Format("%s %s %s", time, Cents(tick[2]), tick[4]));
                ticks.push_back(Format("%s %s %s", time, Cents(tick[3]), tick[5]));
            }
        }
        for (auto* rows : {&written, &ticks}) {
            std::erase_if(*rows, [&](const std::string& row) { return row.substr(0, 8) <= first || row.substr(0, 8) >= last; });
            std::ranges::sort(*rows);
        }
        EXPECT_EQ(written, ticks) << symbol;
    }

    static constexpr int64_t kMorning = 1456326000; // Wednesday, 24 February 2016, 10:00 in New York
    std::optional<MarketProcess> market;
};

} // namespace

TEST_F(DataTests, WriteTheFinishedRecordsAndEnd) {
    OpenMarket(kMorning + 6 * 3600 + 300); // the close is five minutes ago
    EXPECT_THAT(RunTests("# a=ORCL,D[5]\n\ndays.csv=ORCL,D[10]\r\nrsi.csv=RSI(ORCL,14),D[10,0:0:1]\n"
                         "float.csv=FTC(ORCL,100,0,50),D[10]\nall.csv=ORCL,D[99999]\nhours.csv=ORCL,240[1]\nsplit.csv=SPL,D[1000]\n"),
                EndsWith("code 0\n"));
    const std::vector<std::string> days = Lines("days.csv");
    ASSERT_THAT(days, SizeIs(Ge(10u)));
    EXPECT_THAT(days[0], StartsWith("Bar,Date,Time,Open,High,Low,Close"));
    EXPECT_THAT(days[1], MatchesRegex("1,[0-9/]{8},[0-9:]{5}(,[0-9]+\\.[0-9]{2}){4},.*"));
    for (const char* file : {"rsi.csv", "float.csv"}) EXPECT_THAT(Lines(file), SizeIs(Ge(10u))) << file;
    EXPECT_THAT(Lines("all.csv"), SizeIs(Gt(5000u))) << "as many as there are";
    EXPECT_THAT(Lines("hours.csv").back(), StartsWith("1,02/24/16,13:30,"));
    EXPECT_THAT(Lines("split.csv"), Contains(AllOf(HasSubstr(",06/04/12,"), HasSubstr(",513,1,2,"))));
    EXPECT_FALSE(FileExists(ProgramFolder() + "User/DefaultWorkspace.dat"));
}

TEST_F(DataTests, HaveTheLastBarRightAfterTheClose) {
    constexpr int64_t kClose = kMorning + 6 * 3600;
    OpenMarket(kClose + 1);
    EXPECT_EQ(RunTests("minutes.csv=BUSY,1[2]\nday.csv=IBM,D[1]\ncollected.csv=BUSY,1[2,0:0:1]\ndays.csv=IBM,D[1,0:0:1]\n"), "code 0\n");
    ExpectRows("minutes.csv", MarketBars("BUSY", 1, kClose - 120, kClose - 1));
    EXPECT_THAT(Lines("day.csv").back(), StartsWith("1,02/24/16,"));
    ExpectRows("collected.csv", MarketBars("BUSY", 1, kClose - 180, kClose - 1));
    EXPECT_THAT(Lines("days.csv").back(), StartsWith("2,02/24/16,"));
}

TEST_F(DataTests, ADayOfTwoMarketsIsOverWithTheLaterOne) {
    OpenMarket(kMorning + 2 * 3600); // London has closed
    EXPECT_EQ(RunTests("london.csv=VOD-LSE,D[1]\nboth.csv=VOD-LSE + XYZ,D[1]\n"), "code 0\n");
    EXPECT_THAT(Lines("london.csv").back(), StartsWith("1,02/24/16,"));
    EXPECT_THAT(Lines("both.csv").back(), StartsWith("1,02/23/16,"));
}

// Tokyo's and the currencies' begins the evening before in New York.
TEST_F(DataTests, AMonthIsOverWhileTheNextOnesFirstSessionRuns) {
    constexpr int64_t kNight = kMorning + 5 * 86400 + 14 * 3600 + 1800; // 1 March 2016, 00:30
    OpenMarket(kNight);
    EXPECT_EQ(RunTests("tokyo.csv=6758-TSE,M[1]\neuro.csv=EUR A0-FX,M[1]\nibm.csv=IBM,M[1]\n"), "code 0\n");
    for (const char* file : {"tokyo.csv", "euro.csv", "ibm.csv"}) EXPECT_THAT(Lines(file).back(), StartsWith("1,02/01/16,")) << file;
}

// A minute of this market passes each second.
TEST_F(DataTests, CollectEachBarOnceWhenItIsOver) {
    OpenMarket(kMorning, 60);
    EXPECT_EQ(RunTests("busy.csv=BUSY,1[3,0:0:8]\n"
                       "ahead.csv=MA(BUSY,Close,1,-2),1[3,0:0:8]\n"
                       "rise.csv=MA(BUSY,Close,1,-2) - BUSY,1[3,0:0:8]\n"),
              "code 0\n");
    ExpectCollectedBars(3 + 6);
    const std::vector<std::string> bars = MarketBars("BUSY", 1, kMorning - 1800, Now());
    const auto closeOf = [&](size_t bar) { return ParseDouble(Split(bars.at(bar), ',')[5]); };
    for (const bool isRise : {false, true}) { // each row has the close of two minutes later
        const std::vector<std::string> lines = Lines(isRise ? "rise.csv" : "ahead.csv");
        ASSERT_THAT(lines, SizeIs(Gt(3u + 6u)));
        constexpr size_t kDateAndTime = 14;
        size_t bar = 0;
        while (bar < bars.size() && !lines[1].starts_with("1," + bars[bar].substr(0, kDateAndTime))) ++bar;
        for (size_t row = 1; row < lines.size(); ++row, ++bar) {
            ASSERT_LT(bar + 2, bars.size()) << lines[row];
            EXPECT_THAT(lines[row], StartsWith(Format("%d,%s", row, bars[bar].substr(0, kDateAndTime))));
            const double value = ParseDouble(Split(lines[row], ',').at(isRise ? 6 : 3));
            EXPECT_NEAR(value, closeOf(bar + 2) - (isRise ? closeOf(bar) : 0), 0.001) << lines[row];
        }
    }
}

// At 10:38 a peak of 10:35 seems to be needed between two troughs, of which the second one is none in the end.
TEST_F(DataTests, TurningPointsAreThoseOfALaterRun) {
    const auto run = [&](const char* name, int minutes, int rows) {
        OpenMarket(kMorning + minutes * 60 + 40);
        EXPECT_EQ(RunTests(Format("%s=ZIG(XYZ,High,Low,2,1),1[%d]\n", name, rows)), "code 0\n");
        std::vector<std::string> lines = Lines(name);
        for (std::string& line : lines) line.erase(0, line.find(',')); // its number
        return lines;
    };
    const std::vector<std::string> early = run("early.csv", 38, 5), later = run("later.csv", 50, 15);
    ASSERT_THAT(early, SizeIs(1 + 5));
    EXPECT_THAT(later, IsSupersetOf(early));
}

// Some seconds after its end it is known what nobody heard live.
TEST_F(DataTests, CollectEveryTickWhereHistoryAndLiveDataMeet) {
    OpenMarket(kMorning);
    constexpr int kOtherZone = 26; // on the screen
    ASSERT_TRUE(WriteProfileIntById("Regional", "Time Zone", kOtherZone));
    const std::vector<std::string> symbols = {"XYZ", "IBM", "MSFT", "AAA", "BBB", "CCC", "DDD", "EEE", "FFF", "GGG", "HHH", "BUSY"};
    std::string list;
    for (const std::string& symbol : symbols) list += Format("%s.csv=%s,T[20,0:0:5]\n", symbol, symbol);
    list += "over.csv=ES M5,T[20]\n"; // a contract that has ended long ago
    EXPECT_THAT(RunTests(list), AllOf(HasSubstr("over.csv is not written: no records came."), EndsWith("code 1\n")));
    for (const std::string& symbol : symbols) ExpectEveryTick(symbol);
}

// The history of many symbols comes when live ticks are there already. On a hurried clock more of them do.
TEST_F(DataTests, HaveEveryTickWhileLiveOnesComeBeforeTheHistory) {
    constexpr int kHurry = 10;
    OpenMarket(kMorning, kHurry);
    std::vector<std::string> symbols;
    std::string list;
    for (int i = 0; i < 100; ++i) {
        symbols.push_back({'G', char('A' + i / 26), char('A' + i % 26)});
        list += Format("%s.csv=%s,T[200]\n", symbols.back(), symbols.back());
    }
    EXPECT_EQ(RunTests(list), "code 0\n");
    for (const std::string& symbol : symbols) ExpectEveryTick(symbol);
}

TEST_F(DataTests, ShowRowsAsTheyComeAndKeepThemWhenTheRunIsEndedEarly) {
    OpenMarket(kMorning, 60);
    const std::string untilRowsCome = Format("until grep -q ^5, %s; do kill -0 $run || break; sleep 0.1; done 2>/dev/null; kill $run",
                                             Quoted(ProgramFolder() + "busy.csv"));
    EXPECT_THAT(RunTests("busy.csv=BUSY,1[3,6:30:0]\n", untilRowsCome),
                AllOf(HasSubstr("busy.csv ends early: the program was asked to end.\n"), EndsWith("code 1\n")));
    ExpectCollectedBars(5);
}

// The clock leaps by 900,000 ms just before the run looks at its records again, each second; the missed trades come a little later.
TEST_F(DataTests, HaveTheWholeBarInWhichTheComputerSlept) {
    const std::string skipped = ProgramFolder() + "skipped";
    ASSERT_TRUE(WriteWholeFile(skipped, std::string(8, '\0')));
    OpenMarket(kMorning);
    setenv("RAVOLT_CLOCK", Format("%s+%s", std::getenv("RAVOLT_CLOCK"), skipped).c_str(), 1);
    market->Kill();
    market->Start();
    ASSERT_TRUE(WritePrivateProfileString("DASKEL", "QuoteServer", market->DataServer(), "daskel.ini"));
    const std::string sleepForFifteenMinutes =
        Format("until grep -q ^3, %s; do kill -0 $run || break; sleep 0.05; done 2>/dev/null; sleep 0.8; printf '\\240\\273\\015' 1<>%s",
               Quoted(ProgramFolder() + "busy.csv"), Quoted(skipped));
    EXPECT_EQ(RunTests("busy.csv=BUSY,1[3,0:0:5]\n", sleepForFifteenMinutes), "code 0\n");
    SetTestClock(kMorning + 15 * 60, 1);
    ExpectCollectedBars(3 + 14);
}

TEST_F(DataTests, FailForWhatCannotBeReadStartedOrWritten) {
    EXPECT_THAT(RunList("missing.lst"), AllOf(HasSubstr("Failed tests:\n"), HasSubstr("missing.lst"), EndsWith("code 1\n")));
    EXPECT_THAT(RunTests("# nothing\n"), AllOf(HasSubstr("names no file"), EndsWith("code 1\n")));
    const std::string said = RunTests("none.csv=ZZNONE,D[5]\n"
                                      "no/folder.csv=ORCL,D[5]\n"
                                      "good.csv=ORCL,D[5]\n"
                                      "a.csv=IBM,D\n"
                                      "a.csv=IBM,D[5,60]\n"
                                      "=IBM,D[5]\n"
                                      "a.csv=IBM,D[0]\n"
                                      "GOOD.csv=MSFT,D[5]\n"
                                      "field.csv=MA(IBM,Vol,20),D[5]\n"
                                      "length.csv=RSI(IBM),D[5]\n"
                                      "study.csv=XXX(IBM),D[5]\n"
                                      "inner.csv=MA(ZZNONE,Close,20),D[5]\n"
                                      "./good.csv=MSFT,D[5]\n"
                                      "hour.csv=IBM,1h[5]\n"
                                      "minus.csv=MA(IBM,Close,20),-5[5]\n"
                                      "long.csv=IBM,1441[5]\n"
                                      "open.csv=MA(IBM,Close,20,D[5]\n"
                                      "many.csv=RSI(IBM,14,3,4),D[5]\n"
                                      "part.csv=MOM(MA(IBM,Close,20.5),Close,5),D[5]\n"
                                      "word.csv=MA(IBM,Close,20,abc),D[5]\n"
                                      "umlaut.csv=Gr\u00F6\u00DFe,D[5]\n"
                                      "two.csv=IBM,5,D[5]\n"
                                      "ratio.csv=IBM/MSFT,D[5]\n");
    const auto line = [&](int number, const std::string& why) {
        return ContainsRegex(Format("\n/[^\n]*/tests\\.lst, line %d: %s\n", number, why));
    };
    const auto file = [&](int number, const char* name, const char* why) {
        return line(number, Format("/[^\n]*/%s is not written: %s", name, why));
    };
    EXPECT_THAT(said, AllOf(file(1, "none.csv", "ZZNONE not found\\."), file(2, "no/folder.csv", "The folder was not found\\."),
                            Not(HasSubstr("line 3:")), line(4, "\"a.csv=IBM,D\" must read [^\n]*"), HasSubstr("line 5:"),
                            HasSubstr("line 6:"), HasSubstr("line 7:"), file(8, "GOOD.csv", "line 3 writes that file\\.")));
    EXPECT_THAT(said, AllOf(file(9, "field.csv", "MA: IBM has no \"Vol\"\\."), file(10, "length.csv", "RSI: length is missing\\."),
                            file(11, "study.csv", "There is no study XXX\\."), file(12, "inner.csv", "ZZNONE not found\\."),
                            EndsWith("code 1\n")));
    EXPECT_THAT(
        said, AllOf(file(13, "./good.csv", "line 3 writes that file\\."), file(14, "hour.csv", "1h is no interval\\.[^\n]*"),
                    file(15, "minus.csv", "-5 is no interval\\.[^\n]*"), file(16, "long.csv", "1441 minutes are more than a day\\.[^\n]*"),
                    file(17, "open.csv", "a round bracket is missing\\."), file(18, "many.csv", "RSI: \"3\" is one argument too many\\."),
                    file(19, "part.csv", "MA: length must be a whole number, not \"20.5\"\\."),
                    file(20, "word.csv", "MA: offset must be a whole number, not \"abc\"\\."),
                    file(21, "umlaut.csv", "Gr\u00F6\u00DFe not found\\."), file(22, "two.csv", "\"D\" stands behind the interval\\."),
                    file(23, "ratio.csv", "IBM/MSFT not found\\. A formula needs blanks [^\n]*")));
    EXPECT_THAT(Lines("good.csv"), SizeIs(6u));
    EXPECT_THAT(Lines("UnStartedDataTests.txt"),
                ElementsAre(EndsWith("none.csv"), EndsWith("field.csv"), EndsWith("length.csv"), EndsWith("study.csv"),
                            EndsWith("inner.csv"), EndsWith("many.csv"), EndsWith("part.csv"), EndsWith("word.csv"), EndsWith("umlaut.csv"),
                            EndsWith("ratio.csv")));
}

TEST_F(DataTests, WriteNothingWithAnEmptyListOfOwnPrices) {
    ASSERT_TRUE(WriteWholeFile(ProgramFolder() + "tests.lst", "mine.csv=IBM,D[5]\n") && WriteWholeFile(ProgramFolder() + "none.txt", "\n"));
    EXPECT_THAT(RunList("tests.lst /history none.txt"),
                AllOf(HasSubstr("none.txt names no price file"), HasSubstr("mine.csv is not written"), EndsWith("code 1\n")));
    EXPECT_FALSE(FileExists(ProgramFolder() + "mine.csv"));
}

// The account's password comes by the program's standard input.
TEST_F(DataTests, TakeAListFromAPipe) {
    EXPECT_THAT(Shell(Format("printf 'mine\\n' | env -i RAVOLT_HOME=%s PATH=/usr/bin:/bin timeout 60 %s /out /dev/stdin; echo code $?",
                             Quoted(TestHome::Folder()), Quoted(InstallFolder() + "run-suite"))),
                AllOf(HasSubstr("line 1: \"mine\" must read"), EndsWith("code 1\n")));
}

TEST_F(DataTests, AnAccountThatIsRefusedEndsTheRun) {
    ASSERT_TRUE(WritePrivateProfileString("users", "trader", "another", "market.ini"));
    OpenMarket();
    EXPECT_THAT(RunTests("days.csv=ORCL,D[10]\n"),
                AllOf(HasSubstr("days.csv is not written: The Zentrik data service does not accept this username and password."),
                      EndsWith("code 1\n")));
}

// Far more than the longest average looks back: what another line of the list loads must not change it.
TEST_F(DataTests, AStudyHasTheSameValuesWhateverElseIsExported) {
    const std::string line = "average.csv=EMA(IBM,Close,200),D[3]\n";
    EXPECT_EQ(RunTests(line), "code 0\n");
    const std::vector<std::string> alone = Lines("average.csv");
    EXPECT_EQ(RunTests(line + "many.csv=EMA(IBM,Close,200),D[2000]\n"), "code 0\n");
    EXPECT_THAT(Lines("many.csv"), SizeIs(2001u));
    EXPECT_THAT(alone, SizeIs(4u));
    EXPECT_EQ(Lines("average.csv"), alone);
}

namespace {

using Numbers = std::vector<double>;

struct Days { // oldest first
    Numbers high, low, close;
};

double Mean(std::span<const double> values) { return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size()); }
Numbers Averages(const Numbers& values, size_t length) { // the first is that of the first `length` values
    Numbers averages;
    for (size_t i = length; i <= values.size(); ++i) averages.push_back(Mean(std::span(values).subspan(i - length, length)));
    return averages;
}

// The columns of each study's newest record.
const struct {
    std::string call;
    Numbers (*newest)(const Days& days);
} kStudies[] = {
    {"MA(XYZ,Close,20)", [](const Days& days) { return Numbers{Averages(days.close, 20).back()}; }},
    {"MOM(XYZ,Close,10)", [](const Days& days) { return Numbers{days.close.back() - days.close.end()[-11]}; }},
    {"BB(XYZ,Close,20,2)",
     [](const Days& days) {
         const std::span<const double> window = std::span(days.close).last(20);
         double squares = 0;
         for (const double close : window) squares += std::pow(close - Mean(window), 2);
         const double distance = 2 * std::sqrt(squares / 19);
         return Numbers{Mean(window), Mean(window) + distance, Mean(window) - distance};
     }},
    {"MACD(XYZ,Close,5,10,4,1)",
     [](const Days& days) {
         const Numbers fast = Averages(days.close, 5), slow = Averages(days.close, 10);
         Numbers line;
         for (size_t i = 0; i < slow.size(); ++i) line.push_back(fast[i + 5] - slow[i]);
         const double signal = Averages(line, 4).back();
         return Numbers{line.back(), signal, line.back() - signal};
     }},
    {"WMSR(XYZ,14)",
     [](const Days& days) {
         const double high = std::ranges::max(std::span(days.high).last(14)), low = std::ranges::min(std::span(days.low).last(14));
         return Numbers{(days.close.back() - high) / (high - low) * 100};
     }},
};

} // namespace

// No display, hardly an environment, and the market has closed: every number is the market's or that of an own file.
TEST_F(DataTests, ANightlyRunHoldsWhatTheMarketAndTheOwnFilesSay) {
    constexpr int64_t kEvening = 1456529400; // Friday, 26 February 2016, 18:30 in New York
    OpenMarket(kEvening);
    const std::vector<std::string> symbols = {"XYZ", "IBM", "MSFT", "ORCL", "AAA", "BBB", "CCC", "DDD", "EEE", "FFF",
                                              "GGG", "HHH", "III",  "JJJ",  "KKK", "LLL", "MMM", "NNN", "OOO", "PPP"};
    const std::string folder = TestHome::Folder() + "desk/",
                      rows = "# mine\nIBM,2/22/2016,0:00,1,4,1,2,7000000000\nIBM,2/24/2016,0:00,2,5,2,4,8\n";
    std::string list = "typo.csv=IBM,D\nweeks.csv=XYZ,W[3]\ntokyo.csv=6758-TSE,D[1]\nrefused.csv=MA(MSFT,Close,20),D[5]\n";
    for (const std::string& symbol : symbols)
        list +=
            Format("%s-days.csv=%s,D[5]\n%s-bars.csv=%s,5[78]\n%s-ticks.csv=%s,T[300]\n", symbol, symbol, symbol, symbol, symbol, symbol);
    list += "old-days.csv=X-A,D[2]\nold-bars.csv=X-A,5[2]\n";
    for (const auto& study : kStudies) list += study.call.substr(0, study.call.find('(')) + ".csv=" + study.call + ",D[5]\n";
    ASSERT_TRUE(
        CreateFolders(folder) && WriteWholeFile(folder + "exports.txt", list) && WriteWholeFile(folder + "ibm.txt", rows)
        && WriteWholeFile(folder + "msft.txt", "MSFT,2/23/2016,0:00,1,4,1,2\nMSFT,2/24/2016,0:00,1,4,1.5,2\n")
        && WriteWholeFile(folder + "prices.txt", "IBM;-1;ibm.txt\nMSFT;-1;msft.txt\nX-A;-1;days.txt\nX-A;5;bars.txt\n")
        && WriteWholeFile(folder + "days.txt", "X-A,6/1/2015,0:00,1,4,1,2,3\nX-A,6/2/2015,0:00,2,4,1,2,3\nX-A,6/4/2015,0:00,3,4,1,2,3\n")
        && WriteWholeFile(folder + "bars.txt",
                          "X-A,2/18/2016,15:00,1,4,1,2,3\nX-A,2/18/2016,15:05,2,4,1,2,3\nX-A,2/18/2016,15:20,3,4,1,2,3\n")
        && WriteWholeFile(ProgramFolder() + "prices.txt", "not this one")
        && WriteWholeFile(ProgramFolder() + "MSFT-days.csv", "last night's"));
    const std::string said =
        Shell(Format("cd %s && env -i RAVOLT_HOME=%s RAVOLT_NO_CARDS=1 PATH=/usr/bin:/bin timeout 300 %s /history prices.txt "
                     "/out exports.txt; echo code $?",
                     Quoted(folder), Quoted(TestHome::Folder()), Quoted(InstallFolder() + "run-suite")));
    EXPECT_THAT(said,
                AllOf(HasSubstr("exports.txt, line 1: \"typo.csv=IBM,D\""), HasSubstr("msft.txt, line 2: the low is not the lowest price"),
                      Not(HasSubstr("ibm.txt")), Not(HasSubstr("not this one")), EndsWith("code 1\n")));
    for (const char* file : {"MSFT-days.csv", "MSFT-bars.csv", "refused.csv"})
        EXPECT_THAT(said, HasSubstr(Format("/%s is not written: no records came.\n", file)));
    EXPECT_EQ(FileText(ProgramFolder() + "MSFT-days.csv"), "last night's");
    EXPECT_FALSE(FileExists(ProgramFolder() + "MSFT-bars.csv") || FileExists(ProgramFolder() + "refused.csv"))
        << "the market's prices in place of the user's";

    for (const std::string& symbol : symbols) {
        std::vector<std::string> days, trades, written;
        for (const auto& day : MarketRows(*market, "DAYS\t" + symbol + "\t0\t5\t0"))
            days.push_back(Format("%s/%s/%s,09:30,%s,%s,%s,%s,%s,", day[0].substr(4, 2), day[0].substr(6), day[0].substr(2, 2),
                                  Cents(day[1]), Cents(day[2]), Cents(day[3]), Cents(day[4]), day[5]));
        if (symbol == "IBM") days = {"02/22/16,09:30,1.00,4.00,1.00,2.00,7000000000,", "02/24/16,09:30,2.00,5.00,2.00,4.00,8,"};
        if (symbol != "MSFT") {
            ExpectRows(symbol + "-days.csv", days);
            ExpectRows(symbol + "-bars.csv", MarketBars(symbol, 5, kEvening - 12 * 3600, kEvening));
        }
        for (const std::string& tick : Lines((symbol + "-ticks.csv").c_str()))
            if (const std::vector<std::string> cells = Split(tick, ','); tick.find(",Trade,") != tick.npos)
                trades.insert(trades.begin(), cells.end()[-2] + " " + cells.end()[-1]);
        ASSERT_THAT(trades, SizeIs(Gt(20u))) << symbol;
        for (const auto& tick : MarketRows(*market, Format("TICKS\t%s\t0\t%d\tTRADESONLY=T NTICS=%d", symbol, kEvening, trades.size())))
            written.push_back(Cents(tick[2]) + " " + tick[3]);
        EXPECT_EQ(trades, written) << symbol;
    }
    const std::vector<std::string> oldDays = {"06/02/15,09:30,2.00,", "06/04/15,09:30,3.00,"},
                                   oldBars = {"02/18/16,10:05,2.00,", "02/18/16,10:20,3.00,"};
    ExpectRows("old-days.csv", oldDays);
    ExpectRows("old-bars.csv", oldBars);
    const std::vector<std::string> week = MarketRows(*market, "DAYS\tXYZ\t1\t1\t0").back();
    EXPECT_THAT(Lines("weeks.csv").back(), StartsWith("3,02/21/16,00:00," + Cents(week[1]) + "," + Cents(week[2]) + "," + Cents(week[3])))
        << "the present one";
    EXPECT_THAT(Lines("tokyo.csv").back(), StartsWith("1,02/26/16,19:00,")) << "Friday's session";
    Days days;
    for (const auto& day : MarketRows(*market, "DAYS\tXYZ\t0\t60\t0")) {
        days.high.push_back(ParseDouble(day[2]) / 100);
        days.low.push_back(ParseDouble(day[3]) / 100);
        days.close.push_back(ParseDouble(day[4]) / 100);
    }
    for (const auto& study : kStudies) {
        const std::vector<std::string> written = Lines((study.call.substr(0, study.call.find('(')) + ".csv").c_str());
        ASSERT_THAT(written, SizeIs(6u)) << study.call;
        const std::vector<std::string> cells = Split(written.back(), ',');
        Numbers values;
        for (size_t i = 3; i < cells.size(); ++i) values.push_back(ParseDouble(cells[i]));
        EXPECT_THAT(values, Pointwise(DoubleNear(0.0051), study.newest(days))) << study.call;
    }
}
