#include "outside/mardrel/mardrel.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/ScriptedNews.h"

#include <gmock/gmock.h>

namespace {

using Ids = std::vector<int32_t>;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int64_t kNoon = 1331139630; // 7 March 2012 in New York, between two headlines
constexpr char kEverything[] = "all='-1' max='-1'";

bool Soon(const std::function<bool()>& state) { return PumpFor(30000, state); }
std::string MarksPath() { return AppDataFolder(AppData::Local) + "mardrel/marks.dat"; }

std::shared_ptr<NewsServer> StartLibrary() {
    std::shared_ptr<NewsServer> server;
    reinterpret_cast<decltype(&CreateServer)>(FindSymbol(LoadModule("mardrel.dll"), "CreateServer"))(&server);
    EXPECT_EQ(server->Initialize(u"Hollet.ini"), 0);
    return server;
}

Ids IdsOf(NewsCursor& cursor) {
    Ids ids;
    HeadlineRecord record;
    for (cursor.MoveFirst(); !cursor.IsAfterLast() && cursor.ReadFields(record); cursor.MoveNext())
        ids.push_back(record.Number(HeadlineField::Id));
    return ids;
}

// A query that has its history, and what it has told.
class Watched final : NewsQuerySink {
public:
    Watched(NewsServer& server, const std::string& text) : query(server.CreateQuery()), m_text(To16(text)) {
        query->Advise(*this);
        EXPECT_TRUE(query->SetQuery(m_text, false));
        AwaitHistory();
    }
    ~Watched() { query->Unadvise(*this); }

    void AwaitHistory() {
        EXPECT_TRUE(Soon([&] { return query->GetState() == QueryState::Connected && Property(QueryProperty::Downloading) == 0; }));
    }
    void Resend() { EXPECT_TRUE(query->SetQuery(m_text, true)); }
    int32_t Property(QueryProperty property) const {
        CVariant value;
        return query->GetProperty(property, value) ? *value.ToInt() : -99;
    }
    std::shared_ptr<NewsCursor> Open(const std::string& rest = ";-10") const {
        return query->OpenCursor(To16(Format("4==%d%s", Property(QueryProperty::Number), rest)));
    }
    Ids Rows(const std::string& rest = ";-10") const { return IdsOf(*Open(rest)); }
    void Do(const std::string& command) { EXPECT_TRUE(query->Execute(To16(command))) << command; }
    Ids Told(const std::string& what) const {
        const std::lock_guard guard(m_lock);
        return m_told[what];
    }

    const std::shared_ptr<NewsQuery> query;

private:
    void Note(const std::string& what, const Ids& values) {
        const std::lock_guard guard(m_lock);
        m_told[what].insert(m_told[what].end(), values.begin(), values.end());
    }
    void OnPropertyChanged(QueryProperty property, const CVariant&, const CVariant& now) override {
        if (property == QueryProperty::State) Note("state", {*now.ToInt()});
        if (property == QueryProperty::Count) Note("count", {*now.ToInt()});
    }
    void OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& cursor) override {
        Note(flags == kLiveHeadlines ? "live" : "history", IdsOf(*cursor));
    }
    void OnHeadlineChanged(const std::shared_ptr<NewsCursor>& cursor) override { Note("changed", IdsOf(*cursor)); }

    const std::u16string m_text;
    mutable std::mutex m_lock;
    mutable std::map<std::string, Ids> m_told;
};

class Queries : public testing::Test {
protected:
    Queries() { DeleteFile(MarksPath()); }
    NewsServer& Server() {
        if (!m_server) m_server = StartLibrary();
        return *m_server;
    }

    ScriptedNews m_news;
    std::shared_ptr<NewsServer> m_server;
};

TEST_F(Queries, HistoryAndLiveHeadlinesPassTheSameCriteria) {
    const std::vector<ScriptedNews::Item> items = {
        {"IBM buys a rival", "IBM XYZ", "MERG", "SN"},
        {"Buyers return; it's 5% up!", "XYZ", "ECON", "MW"},
        {"A rival reports", "IBMX", "EARN", "MW"},
    };
    const std::pair<const char*, std::vector<size_t>> cases[] = {
        {"", {2, 1, 0}},
        {"sym=' ibm , ,ABC'", {0}},
        {"sym='IBM IBMX'", {2, 0}},
        {"sym='IBM\r\nIBMX\r\n'", {2, 0}},
        {"sym='IBM\tIBMX'", {2, 0}},
        {"sym='IBM; IBMX'", {2, 0}},
        {"kwd='rival\nbuys'", {0}},
        {"sym='NYSE:IBM,NASDAQ:IBMX'", {2, 0}},
        {"sym='XYZ' src='MW'", {1}},
        {"cat='EARN'", {2}},
        {"kwd='BUY'", {1, 0}},
        {"kwd='Buy' kwd_cs='-1'", {1}},
        {"kwd='buy' kwd_ww='-1'", {}},
        {"kwd='buys' kwd_ww='-1'", {0}},
        {"kwd='\"a rival\"'", {2, 0}},
        {"kwd='rival, buys'", {0}},
        {"kwd='rival, return' kwd_or='-1'", {2, 1, 0}},
        {"kwd=\"it's 5% up!\"", {1}},
        {"all='-1' sym='none' kwd='none'", {2, 1, 0}},
        {"service='Wire' src='SN' cat='MERG'", {2, 1}},
        {"service='Nobody'", {}},
    };
    std::deque<Watched> early;
    for (const auto& [text, expected] : cases) early.emplace_back(Server(), text);
    const Ids ids = m_news.Send(items);
    ASSERT_TRUE(Soon([&] { return early.front().Told("live").size() == items.size(); }));

    for (size_t i = 0; i < std::size(cases); ++i) {
        Ids expected;
        for (const size_t item : cases[i].second) expected.push_back(ids[item]);
        EXPECT_EQ(early[i].Rows(), expected) << cases[i].first;
        const Watched late(Server(), cases[i].first);
        EXPECT_EQ(late.Rows(), expected) << cases[i].first;
        EXPECT_THAT(late.Told("live"), IsEmpty());
    }
}

TEST_F(Queries, ReachAndMaximumLimitTheHistoryOnly) {
    const Ids ids = m_news.Send({{.age = 3 * kSecondsPerDay}, {.age = 2 * kSecondsPerHour}, {.age = 60}});
    EXPECT_THAT(Watched(Server(), "all='-1' hours_back='1' days_back='9'").Rows(), ElementsAre(ids[2]));
    EXPECT_THAT(Watched(Server(), "hours_back='1' days_back='1'").Rows(), ElementsAre(ids[2], ids[1]));
    EXPECT_EQ(Watched(Server(), "days_back='2147483647' max='-1'").Rows().size(), 3u);

    const Watched one(Server(), "max='1'");
    EXPECT_EQ(one.Property(QueryProperty::Omitted), 2);
    const int32_t live = m_news.SendOne({"live"});
    ASSERT_TRUE(Soon([&] { return !one.Told("live").empty(); }));
    EXPECT_THAT(one.Rows(), ElementsAre(live, ids[2]));
    EXPECT_THAT(one.Told("history"), ElementsAre(ids[2]));

    Watched all(Server(), kEverything);
    all.Do(Format("SET;%d=1;11==%d", HeadlineField::Flagged, ids[0]));
    EXPECT_THAT(Watched(Server(), "days_back='9' max='1'").Rows(), ElementsAre(live, ids[0])) << "a flag is there to find it again";
    all.Do(Format("DELETE;%d==%d", HeadlineField::Id, ids[1]));
    EXPECT_EQ(one.Property(QueryProperty::Omitted), 1);
    EXPECT_TRUE(Soon([&] { return one.Told("count") == Ids{1, 2, 2}; })) << "its list is told";
}

TEST_F(Queries, AllHeadlinesPassOverAWeekendWithoutNews) {
    const Ids ids = m_news.Send({{.age = 3 * kSecondsPerDay + kSecondsPerHour + 60},
                                 {.age = 3 * kSecondsPerDay + kSecondsPerHour - 60},
                                 {.age = 3 * kSecondsPerDay}});
    EXPECT_THAT(Watched(Server(), "all='-1' hours_back='1'").Rows(), ElementsAre(ids[2], ids[1]));
    EXPECT_THAT(Watched(Server(), "days_back='1'").Rows(), IsEmpty());

    // Nor does the first news of the morning cost the others when only the maximum changes.
    Watched list(Server(), "all='-1' hours_back='1' max='1'");
    const int32_t live = m_news.SendOne({"live"});
    ASSERT_TRUE(Soon([&] { return !list.Told("live").empty(); }));
    ASSERT_TRUE(list.query->SetQuery(u"all='-1' hours_back='1' max='9'", false));
    list.AwaitHistory();
    EXPECT_THAT(list.Rows(), ElementsAre(live, ids[2], ids[1]));
}

TEST_F(Queries, OrderFollowsNewHeadlinesAndMarksWhileAnOpenCursorStays) {
    const Ids ids = m_news.Send({{"beta"}, {"Delta"}, {"alpha"}});
    Watched list(Server(), kEverything);
    const auto before = list.Open(";7 -10");
    const Ids more = m_news.Send({{"zeta"}, {"Aaron"}, {"charlie"}});
    ASSERT_TRUE(Soon([&] { return list.Told("live").size() == 3; }));
    EXPECT_THAT(list.Rows(";7 -10"), ElementsAre(more[1], ids[2], ids[0], more[2], ids[1], more[0]));

    list.Open(";-3 -10");
    list.Do(Format("SET;3=1;11==%d OR 11==%d", ids[0], more[1]));
    EXPECT_THAT(list.Rows(";-3 -10"), ElementsAre(more[1], ids[0], more[2], more[0], ids[2], ids[1]));
    list.Do(Format("SET;2=1;11==%d", ids[0]));
    EXPECT_THAT(list.Rows(" AND 3==1 AND 2==0;-10"), ElementsAre(more[1]));
    list.Do(Format("DELETE;11==%d", ids[2]));

    EXPECT_THAT(IdsOf(*before), ElementsAre(ids[2], ids[0], ids[1]));
    EXPECT_EQ(before->FindRow(ids[0]), 1);
    EXPECT_EQ(before->FindRow(more[0]), -1);
    HeadlineRecord record;
    before->MoveTo(1);
    const HeadlineField fields[] = {HeadlineField::Flagged, HeadlineField::Headline};
    ASSERT_TRUE(before->ReadFields(record, fields));
    EXPECT_EQ(record.Number(HeadlineField::Flagged), 0);
    EXPECT_EQ(record.Text(HeadlineField::Headline), "beta");
    EXPECT_EQ(record.Number(HeadlineField::Id), 0) << "it was not asked for";
}

TEST_F(Queries, MarksAndDeletionsHoldForAllQueriesButEmptyingForOne) {
    const Ids ids = m_news.Send({{"one"}, {"two"}});
    Watched first(Server(), kEverything), second(Server(), "kwd='one'");
    first.Do(Format("SET;2=1;11==%d", ids[0]));
    ASSERT_TRUE(Soon([&] { return !second.Told("changed").empty(); }));
    EXPECT_THAT(second.Told("count"), ElementsAre(1, 1));
    EXPECT_THAT(second.Rows(" AND 2==1"), ElementsAre(ids[0]));

    second.Do("DELETE;*");
    EXPECT_THAT(second.Rows(), IsEmpty());
    EXPECT_EQ(first.Rows().size(), 2u);
    second.Do(Format("DELETE;11==%d", ids[1]));
    EXPECT_THAT(first.Rows(), ElementsAre(ids[0]));
    EXPECT_THAT(Watched(Server(), kEverything).Rows(), ElementsAre(ids[0]));
}

TEST_F(Queries, TwoProgramsKeepEachOthersMarksAndNeverShareANumber) {
    const Ids ids = m_news.Send({{"one"}, {"two"}, {"three"}});
    std::set<int32_t> numbers;
    {
        const auto one = StartLibrary(), other = StartLibrary();
        Watched here(*one, kEverything), there(*other, kEverything);
        here.Do(Format("SET;2=1;11==%d", ids[0]));
        there.Do(Format("SET;3=1;11==%d", ids[0]));
        there.Do(Format("DELETE;11==%d", ids[1]));
        numbers = {here.Property(QueryProperty::Number), there.Property(QueryProperty::Number)};
    }
    const Watched later(Server(), kEverything);
    EXPECT_THAT(later.Rows(), ElementsAre(ids[2], ids[0]));
    EXPECT_THAT(later.Rows(" AND 2==1 AND 3==1"), ElementsAre(ids[0]));
    EXPECT_EQ(Server().OpenQuery(*numbers.begin()), nullptr);
    numbers.insert(later.Property(QueryProperty::Number));
    EXPECT_EQ(numbers.size(), 3u);
}

TEST_F(Queries, MarksOfForgottenHeadlinesAndDamagedBytesAreDropped) {
    const int32_t id = m_news.SendOne({"one"});
    CreateFolders(AppDataFolder(AppData::Local) + "mardrel");
    ASSERT_TRUE(WriteWholeFile(MarksPath(), std::string("MRK1\x00\x80\x00\x00\x01\x07\x07", 11))); // read in 1970, then a cut entry
    Watched(Server(), kEverything).Do(Format("SET;2=1;11==%d", id));
    Server().Shutdown();
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(MarksPath(), bytes));
    ASSERT_EQ(bytes.size(), 9u);
    EXPECT_EQ(int32_t(Get32le(&bytes[4])), id);
}

TEST_F(Queries, AfterAnOutageNothingIsMissingOrDouble) {
    const Ids old = m_news.Send({{.age = 30}, {.age = 20}, {.age = 10}});
    Watched list(Server(), "all='-1' max='1'");
    m_news.SetOutage(true);
    ASSERT_TRUE(Soon([&] { return list.query->GetState() == QueryState::Disconnected; }));
    list.Resend();
    const Ids missed = m_news.Send({{"a"}, {"b"}, {"c"}});
    m_news.SetOutage(false);
    ASSERT_TRUE(Soon([&] { return list.Told("live").size() == 3; })) << "they raise alerts";
    EXPECT_THAT(list.Rows(), ElementsAre(missed[2], missed[1], missed[0], old[2]));
    // The library may have been connected before the list was made.
    EXPECT_THAT(list.Told("state"), testing::AnyOf(ElementsAre(1, 2, 0, 1, 2), ElementsAre(2, 0, 1, 2)));
    EXPECT_THAT(list.Told("history"), ElementsAre(old[2]));
}

TEST_F(Queries, AHeadlineBeyondItsReachIsFetchedWhenItIsAskedForById) {
    const int32_t id = m_news.SendOne({.age = 5 * kSecondsPerDay});
    const Watched list(Server(), "days_back='1'");
    const std::u16string selection = To16(Format("11==%d", id));
    EXPECT_EQ(list.query->OpenCursor(selection)->RowCount(), 0);
    ASSERT_TRUE(Soon([&] { return list.Told("history") == Ids{id}; }));
    EXPECT_EQ(list.query->OpenCursor(selection)->RowCount(), 1);
    EXPECT_THAT(list.Rows(), IsEmpty());
}

TEST_F(Queries, BadTextsAndRowsAreRefused) {
    const Watched list(Server(), kEverything);
    for (const char16_t* text : {u"sym='open", u"max='ALL'", u"sym=ABC"}) EXPECT_FALSE(list.query->SetQuery(text, false));
    for (const char16_t* text : {u"4=1", u"7==1", u"4==1 AND", u"4==1 XOR 2==1", u"4==99999999999", u"4==1;x"})
        EXPECT_EQ(list.query->OpenCursor(text), nullptr) << From16(text);
    for (const char16_t* text : {u"", u"SET", u"SET;5=1", u"SET;2=1;*", u"DROP;*", u"DELETE;11=="})
        EXPECT_FALSE(list.query->Execute(text)) << From16(text);

    for (const char* row : {"", "x", "-\t1", "0-0\t1", "70000-1\t1", "5-40000\t1", "5-1x\t1"}) m_news.SendRawRow(row);
    const int32_t id = m_news.SendOne({std::string(5000, 'x'), std::string(5000, 'S')});
    ASSERT_TRUE(Soon([&] { return !list.Told("live").empty(); }));
    EXPECT_THAT(list.Rows(), ElementsAre(id));
    HeadlineRecord record;
    ASSERT_TRUE(list.Open()->ReadFields(record));
    EXPECT_EQ(record.Text(HeadlineField::Headline), std::string(128, 'x'));
    EXPECT_EQ(record.Text(HeadlineField::Symbols), std::string(128, 'S'));
}

TEST_F(Queries, ALongListOfSymbolsEndsWithAWholeOne) {
    const Watched list(Server(), kEverything);
    std::string symbols = "A";
    for (int i = 0; i < 30; ++i) symbols += " MSFT";
    m_news.SendOne({"Sector news", symbols});
    ASSERT_TRUE(Soon([&] { return !list.Told("live").empty(); }));
    HeadlineRecord record;
    ASSERT_TRUE(list.Open()->ReadFields(record));
    EXPECT_THAT(record.Text(HeadlineField::Symbols), testing::EndsWith(" MSFT"));
}

TEST(SampleNews, ComesFromTheMarketWhereverItListens) {
    ASSERT_TRUE(WritePrivateProfileString("market", "start", "0", "tolbrin.ini"));
    ASSERT_TRUE(WritePrivateProfileString("Mardrel", "RetryMs", "20", "Hollet.ini"));
    DeleteFile(MarksPath());
    MarketProcess market(kNoon);
    const auto server = StartLibrary();
    Watched hour(*server, kEverything);
    EXPECT_EQ(hour.Rows().size(), 40u);
    EXPECT_GT(Watched(*server, "days_back='90' max='-1'").Rows().size(), 10000u);

    CVariant categories;
    ASSERT_TRUE(server->ServiceInfo(u"Sample", u"cat", categories, ServiceQuestion::Values));
    EXPECT_THAT(categories.As<CVariant::TextTable>()->at(0), ElementsAre("", "All Categories"));
    EXPECT_THAT(categories.As<CVariant::TextTable>()->at(1), ElementsAre("EARN", "Companies|Earnings"));
    EXPECT_FALSE(server->ServiceInfo(u"Wire", u"cat", categories, ServiceQuestion::Supported));

    market.Kill();
    ASSERT_TRUE(Soon([&] { return hour.query->GetState() == QueryState::Disconnected; }));
    hour.Resend();
    market.Start();
    hour.AwaitHistory();
    HeadlineRecord record;
    bool available = false;
    ASSERT_TRUE(hour.Open()->ReadHeadline(record, available));
    EXPECT_TRUE(available);
    EXPECT_THAT(record.Text(HeadlineField::Location), testing::StartsWith("http://" + market.LineServer() + "/story/15406-"));
}

} // namespace
