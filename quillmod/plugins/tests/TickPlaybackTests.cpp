#include "quillmod/include/TickPlayback.h"

#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Errors.h"
#include "quillmod/playback/TickPlaybackFile.h"
#include "quillmod/plugins/tests/MarketHost.h"
#include "tests/support/TestHome.h"

using testing::ElementsAre;

namespace {

Row RowOf(const PlaybackData& record) {
    const int64_t price = Exact(record.IsTrade() ? record.GetPrice() : record.GetBid());
    return {record.GetTime(), price, price, price, price, record.IsTrade() ? record.GetVolume() : record.GetBidSize()};
}

struct Audience final : Follower, ITickPlaybackEvents {
    void OnPlaybackStarted(const char*) override { Hear("started"); }
    void OnPlaybackProgressChanged(const char*, long, long time) override {
        if (!time) Hear("pass");
    }
    void OnPlaybackFinished(const char*) override { Hear("finished"); }
    void OnPlaybackPump(const char*, const PlaybackData& record, bool) override {
        if (record.IsTrade() || record.IsQuote()) records.push_back(RowOf(record));
        if (then) then();
    }
    void OnPlaybackCommand(const char*, PLAYBACKCMD command) override {
        if (command == PLAYBACKCMD_START_OVER) records.clear();
        Hear(command == PLAYBACKCMD_START_OVER ? "start over" : "caught up");
    }
    Rows records;
};

std::string Local(const char* format, int64_t time) {
    std::tm fields;
    LocalTime(time, fields);
    return FormatTime(format, fields);
}

std::string WriteFile(const std::string& text) {
    const std::string path = TestHome::Folder() + "day.ticks";
    EXPECT_TRUE(WriteWholeFile(path, text));
    return path;
}

// Plays ten minutes of two days of XYZ under its own name.
class TickPlayback : public MarketHost {
protected:
    TickPlayback() {
        Start(kMorning + 2 * kDay, 10);
        std::string text = "; SYMBOL=XYZ\r\n; date=March\r\n";
        for (const int32_t from : {kMorning, kMorning + kDay}) {
            const Rows trades = MarketTicks("XYZ", from, from + 599, "TRADESONLY=T");
            for (const Row& tick : MarketTicks("XYZ", from, from + 599, "")) {
                const std::string time = Local("%y%m%d,%H%M%S", tick.start);
                const double price = double(tick.last) / double(Exact(1));
                text += std::ranges::count(trades, tick)
                            ? Format("T,%s,%.2f,%d,NYSE\r\n", time, price, tick.volume)
                            : Format("Q,%s,%.2f,%.2f,%d,5,NYSE,ARCA\r\n", time, price, price + 0.02, tick.volume);
                m_ticks.push_back(tick);
            }
        }
        m_player.emplace(&Manager());
        m_player->addSymbol("XYZ", WriteFile(text).c_str());
        m_player->AddListener(&m_audience);
        Manager().AddQuotePlugin(&*m_player);
        m_quote.emplace(Manager(), "XYZ");
    }
    ~TickPlayback() override {
        m_quote.reset();
        Manager().RemoveQuotePlugin(&*m_player);
    }
    Rows Before(int64_t time) const { return {m_ticks.begin(), std::ranges::lower_bound(m_ticks, time, {}, &Row::start)}; }

    Rows m_ticks;
    Audience m_audience;
    std::optional<TickPlaybackPlugin> m_player;
    std::optional<Watch> m_quote;
};

TEST_F(TickPlayback, SpeedFourPlaysASecondInEachPassAndAHundredMore) {
    EXPECT_STREQ(m_player->getInnerInfo("XYZ"), "XYZ, March");
    m_player->SetSpeed("XYZ", 4);
    m_player->Play("XYZ");
    m_audience.then = [&] {
        if (m_audience.Heard("pass") == 10) m_player->Pause("XYZ");
    };
    ASSERT_TRUE(WaitUntil([&] { return !m_player->IsPlaying("XYZ"); }));
    EXPECT_EQ(Difference(m_audience.records, Before(m_ticks.front().start + 10)), "");

    m_audience.then = nullptr;
    m_player->SetSpeed("XYZ", 100);
    m_player->Play("XYZ");
    ASSERT_TRUE(Hears(m_audience, "finished"));
    EXPECT_NEAR(m_audience.Heard("pass"), 10 + 1200 / 25, 4); // the night between the days takes one
    EXPECT_EQ(Difference(m_audience.records, m_ticks), "");
    EXPECT_EQ(m_quote->Price(IQuote::FIELD_LAST), MarketTicks("XYZ", kMorning + kDay, kMorning + kDay + 599, "TRADESONLY=T").back().last);
    EXPECT_EQ(m_quote->Text(IQuote::FIELD_ASK_EXCHANGE), "ARCA");
    EXPECT_EQ(m_quote->Text(IQuote::FIELD_EXCHANGE), "NYSE") << "from the feed's quote of the same name";
}

TEST_F(TickPlayback, FastForwardSyncUpAndResetLeaveEverybodyWithEachRecordOnce) {
    const std::pair<std::string, int64_t> targets[] = {{"2", m_ticks.front().start + 120},
                                                       {Local("%H:%M", kMorning + 300), kMorning + 300},
                                                       {Local("%m/%d/%Y", kMorning + kDay), kMorning + kDay}};
    for (const auto& [text, stop] : targets) {
        const TickPlaybackFastForward target(text.c_str());
        EXPECT_TRUE(target.IsValid()) << text;
        m_player->FastForward("XYZ", target);
        EXPECT_EQ(Difference(m_audience.records, Before(stop)), "") << text;
    }
    Audience late;
    m_player->SyncUp("XYZ", late);
    EXPECT_THAT(late.events, ElementsAre("start over", "caught up"));
    m_player->AddListener(&late);
    m_player->FastForward("XYZ", TickPlaybackFastForward("10000"));
    EXPECT_EQ(Difference(late.records, m_ticks), "");
    EXPECT_EQ(Difference(m_audience.records, m_ticks), "");
    m_player->RemoveListener(&late);

    m_player->Reset("XYZ");
    EXPECT_TRUE(m_player->IsReset("XYZ"));
    EXPECT_EQ(m_quote->Price(IQuote::FIELD_LAST), 0);
    m_player->FastForward("XYZ", TickPlaybackFastForward("2"));
    EXPECT_EQ(Difference(m_audience.records, Before(targets[0].second)), "");
    for (const char* text : {"0", "10001", "13/1", "1/1/1960", ""}) EXPECT_FALSE(TickPlaybackFastForward(text).IsValid()) << text;
}

TEST_F(TickPlayback, ListenersResetOrLeaveInsideTheirCalls) {
    m_audience.then = [&] { m_player->Reset("XYZ"); };
    m_player->FastForward("XYZ", TickPlaybackFastForward("5"));
    EXPECT_TRUE(m_player->IsReset("XYZ"));
    m_audience.then = nullptr;

    Watch once(Manager(), "XYZ", true);
    once.quote = nullptr; // it leaves by itself
    m_quote->then = [&] { m_quote->Leave(); };
    m_player->FastForward("XYZ", TickPlaybackFastForward("5"));
    EXPECT_THAT(once.events, ElementsAre("update"));
    EXPECT_EQ(m_player->GetSpeed("XYZ"), 0) << "the quote ends with its last listener";

    m_player->addSymbol("GONE", "/nowhere");
    EXPECT_FALSE(Watch(Manager(), "GONE").quote);
}

TEST_F(TickPlayback, TheNewestListenerHearsFirstAndSnapshotsLast) {
    Watch second(Manager(), "XYZ"), once(Manager(), "XYZ", true);
    once.quote = nullptr; // it leaves by itself
    std::string order;
    m_quote->then = [&] { order += '1'; };
    second.then = [&] { order += '2'; };
    once.then = [&] { order += 's'; };
    m_player->FastForward("XYZ", TickPlaybackFastForward("1"));
    EXPECT_THAT(order, testing::StartsWith("21s2121"));
}

TEST_F(TickPlayback, TheDeliveredFilePlaysAlsoWithAnUnknownSymbol) {
    std::string text;
    ASSERT_TRUE(ReadWholeFile(ProgramFolder() + "sample/XYZ.ticks", text));
    m_player->addSymbol("OLD", WriteFile("; SYMBOL=ZZZ\n\n" + text).c_str());
    const Watch quote(Manager(), "OLD");
    m_player->Play("OLD");
    ASSERT_TRUE(Hears(m_audience, "finished"));
    EXPECT_GT(m_audience.records.size(), 50u);
}

TEST_F(TickPlayback, WhoWaitsForTheLiveQuoteIsToldSo) {
    m_market->Freeze();
    m_player->addSymbol("OLD", WriteFile("; SYMBOL=IBM\nT,160301,100001,57.19,1400,PSE\n").c_str());
    const Watch quote(Manager(), "OLD");
    m_player->Play("OLD");
    ASSERT_TRUE(WaitUntil([&] { return quote.error; }));
    EXPECT_EQ(quote.error, kErrorNoAnswer);
    EXPECT_EQ(m_audience.Heard("pass"), 0);
    m_market->Thaw();
    EXPECT_TRUE(Hears(m_audience, "finished"));
}

TEST(TickPlaybackFile, ReadsWhatItCanOfDamagedLines) {
    TickPlaybackFile file(
        WriteFile("/ date=Monday\n;SYMBOL=X\n\n; SYMBOL=Y\n Trade,20160301,100000,1.5,300\nT,160230,100000,2,1,A\n"
                  "T,160301,250000,2,1,A\nT\nT,160301,100006\nT,160301,100006,abc,1\nq,160301,100006\nq,160301,100001,x,2\n"
                  + std::string(1022, 'x') + "T,160301,100002,3,1,A,B"));
    EXPECT_EQ(file.GetInfo(), ", Monday");
    std::vector<std::string> read;
    for (PlaybackData record; file.ReadNext(record);) {
        const std::string time = Local("%Y%m%d %H%M%S", record.GetTime());
        if (record.IsTrade()) read.push_back(Format("%s %g %s", time, record.GetPrice(), record.GetTradeExchg()));
        if (record.IsQuote()) read.push_back(Format("%s %g/%g %d", time, record.GetBid(), record.GetAsk(), record.GetAskSize()));
    }
    EXPECT_THAT(read, ElementsAre("20200301 100000 1.5 300", "20160301 100001 0/2 2", "20160301 100002 3 A,B"));
    EXPECT_EQ(file.GetPosition(), file.GetLength());
}

TEST(TickPlaybackFile, AChangeBackToOldSizesIsAChange) {
    TickPlaybackFile file(WriteFile(""));
    std::string changes;
    for (const auto& [bid, size] : {std::pair{1, 5}, {1, 5}, {2, 7}, {2, 5}}) {
        PlaybackData quote;
        quote.SetBidAsk(bid, 3, size, size, "", "");
        changes += file.QuoteChanged(quote) ? 'y' : 'n';
    }
    EXPECT_EQ(changes, "ynyy");
}

} // namespace
