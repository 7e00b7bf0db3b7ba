#include "quillmod/ticks/InternalTicSet.h"

#include "quillmod/include/Errors.h"
#include "quillmod/tests/PastFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct TicLog : ITicListener {
    explicit TicLog(std::vector<std::string>& log) : log(log) {}
    void OnTicBackFill(ITicSet* set) override { Add("fill " + std::to_string(set->GetCount())); }
    void OnTicBackFillComplete(ITicSet*) override { Add("complete"); }
    void OnTicUpdate(ITicSet*, ITic* tic) override { Add("update " + std::to_string(tic->GetTime())); }
    void OnTicError(ITicSet*, int code) override { Add("error " + std::to_string(code)); }
    void OnTicCID(ITicSet*, int index, CID::IEvent*) override { Add("correction " + std::to_string(index)); }
    void Add(const std::string& what) {
        log.push_back(what);
        if (then) then();
    }
    std::vector<std::string>& log;
    std::function<void()> then;
};

class TicSetTest : public PastFeedTest {
protected:
    void Subscribe(ITicSubscriptionOptions* options = nullptr) {
        if (!manager.GetTimerHeap()) Start();
        set = manager.SubscribeTics("XYZ", &listener, options);
        ASSERT_TRUE(set);
        id = LastCall("RequestTicks").id;
    }
    void Answer(const std::vector<int32_t>& times, Head head = {}) {
        std::vector<PastTrade> trades;
        for (const int32_t time : times) trades.push_back({time, double(time), 1, 1, uint32_t(time)});
        SendTrades(id, trades, head);
    }
    enum CorrectionKind { kCorrect = 2, kDelete = 3, kInsert = 4 }; // as records say it
    void Correct(CorrectionKind kind, uint32_t number, double price) {
        ByteWriter oldId;
        oldId.U32(number);
        oldId.U16(0);
        oldId.U8(0);
        oldId.U8(1);
        oldId.I32(100);
        oldId.I32(100);
        oldId.Zeros(4);
        const std::string_view bytes(reinterpret_cast<const char*>(oldId.Data()), oldId.Size());
        SendImage(FakeRecords()
                      .Char(1, 'B')
                      .Text(13, "XYZ")
                      .Text(345, "XYZ")
                      .Int(339, kind)
                      .Double(331, price)
                      .Bytes(337, bytes, 67)
                      .Bytes(338, bytes, 67)
                      .End());
    }
    std::vector<int32_t> Times() const {
        std::vector<int32_t> times;
        for (int i = 0; i < set->GetCount(); ++i) times.push_back(set->GetTic(i)->GetTime());
        return times;
    }
    ~TicSetTest() override {
        if (set) manager.UnsubscribeTics(set, &listener);
    }
    TicLog listener{log};
    ITicSet* set = nullptr;
    int32_t id = 0;
};

TEST_F(TicSetTest, WithoutASymbolItEndsWithAnError) {
    Start();
    for (const bool longForm : {false, true}) {
        log.clear();
        ITicSet* const none =
            longForm ? manager.SubscribeTics(nullptr, 0, 0, 1, 0, 0, &listener) : manager.SubscribeTics(nullptr, &listener, nullptr);
        ASSERT_TRUE(none);
        RunTimers();
        EXPECT_THAT(log, ElementsAre("error " + std::to_string(kErrorUnknownSymbol)));
        manager.UnsubscribeTics(none, &listener);
    }
}

TEST_F(TicSetTest, JoinsHistoryAndLiveTrades) {
    Subscribe();
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.options, "FILTER=F CID=T NTICS=300 ");
    EXPECT_EQ(asked.end, kNoon);
    SendTrade(100, 1, 1);
    SendTrade(103, 1, 1);
    SendTrade(105, 1, 1);
    EXPECT_FALSE(set->IsComplete());
    Answer({101, 102, 103, 103, 104}, {.flags = 0});
    EXPECT_THAT(Times(), ElementsAre(101, 102, 103, 103, 104, 105)); // the live 103 is older than the history's end
    Answer({98, 99});
    EXPECT_THAT(Times(), ElementsAre(98, 99, 101, 102, 103, 103, 104, 105));
    EXPECT_TRUE(set->IsComplete());
    SendTrade(107, 1, 1);
    EXPECT_THAT(log, ElementsAre("update 100", "update 103", "update 105", "fill 6", "fill 8", "complete", "update 107"));
    EXPECT_EQ(set->GetFirstTime(), 98);
    EXPECT_EQ(set->GetLastTime(), 107);
    EXPECT_EQ(set->GetTic(-1), nullptr);
    EXPECT_EQ(set->GetTic(9), nullptr);
}

TEST_F(TicSetTest, TakesLiveFormTTradesOnlyWhenAskedTo) {
    for (const int formT : {0, 1}) {
        TicSubscriptionOptions options;
        Subscribe(&options.SetFormT(formT));
        Answer({100});
        SendTrade(102, 1, 1);
        SendImage(FakeRecords()
                      .Char(1, 'B')
                      .Text(13, "XYZ")
                      .Text(17, "B@@@@H")
                      .Double(134, 2)
                      .Int(135, INT32_MIN)
                      .Time(15, 103)
                      .Time(16, 103)
                      .End());
        EXPECT_EQ(set->GetLastTime(), formT ? 103 : 102);
        manager.UnsubscribeTics(std::exchange(set, nullptr), &listener);
    }
}

TEST_F(TicSetTest, AsksForOlderTrades) {
    Subscribe();
    EXPECT_EQ(set->RequestTicsBefore(50, 10), 0); // one at a time
    Answer({100, 101, 102});
    EXPECT_EQ(set->RequestTicsBefore(101, 10), 1);
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.end, 101);
    EXPECT_EQ(asked.options, "FILTER=F CID=T NTICS=10 ");
    id = asked.id;
    Answer({99, 100, 100, 101}); // the whole seconds, also what was cut off before
    EXPECT_THAT(Times(), ElementsAre(99, 100, 100, 101, 102));
    EXPECT_EQ(set->RequestTicsFrom(20), 1);
    EXPECT_EQ(LastCall("RequestTicks").start, 20);
}

TEST_F(TicSetTest, ASetOfACountGoesOnBeforeItsOldestTick) {
    Subscribe();
    Answer({100, 101, 102});
    EXPECT_EQ(set->RequestTicsFrom(20), 1);
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.end, 100);
    id = asked.id;
    Answer({50, 100});
    EXPECT_THAT(Times(), ElementsAre(50, 100, 101, 102));
}

TEST_F(TicSetTest, ErrorsEndARequestAndBusyServersAreAskedAgain) {
    Subscribe();
    SendTrades(id, {}, {.status = -17});
    EXPECT_THAT(log, IsEmpty());
    tolbrin.ForgetCalls();
    PassTime(6);
    ASSERT_EQ(tolbrin.Calls("RequestTicks").size(), 1u);
    id = LastCall("RequestTicks").id;
    SendTrades(id, {}, {.status = -7});
    EXPECT_THAT(log, ElementsAre("error -7"));
    EXPECT_EQ(set->GetLastError(), -7);
    EXPECT_EQ(set->RequestTicsBefore(kNoon, 10), 1);
    id = LastCall("RequestTicks").id;
    Answer({100, 101});
    EXPECT_EQ(set->RequestTicsFrom(50), 1);
    SendTrades(LastCall("RequestTicks").id, {}, {.status = -7});
    EXPECT_EQ(set->RequestTicsFrom(20), 1);
    EXPECT_EQ(LastCall("RequestTicks").end, 100) << "nothing of the failed request's time is left out";
}

TEST_F(TicSetTest, AnEmptyAnswerAsksWhetherTheSymbolExists) {
    Subscribe();
    Answer({});
    EXPECT_THAT(log, IsEmpty());
    SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Double(19, 3).End());
    EXPECT_THAT(log, ElementsAre("fill 0", "complete"));
    RunTimers();
}

TEST_F(TicSetTest, FollowsCorrections) {
    Subscribe();
    Answer({100, 101, 103});
    SendTrade(105, 1, 1);
    Correct(kCorrect, 101, 7);
    EXPECT_EQ(set->GetTic(1)->GetPrice(), 7);
    EXPECT_EQ(set->GetTic(1)->GetCIDType(), CID::kCorrection);
    Correct(kDelete, 999, 7);
    Correct(kInsert, 102, 8); // behind 101
    EXPECT_EQ(set->GetTic(2)->GetPrice(), 8);
    EXPECT_EQ(set->GetCount(), 5);
    EXPECT_THAT(log, ElementsAre("fill 3", "complete", "update 105", "correction 1", "correction 2"));
}

TEST_F(TicSetTest, ACorrectionMayOvertakeTheAnswer) {
    Subscribe();
    Correct(kCorrect, 101, 7);
    Correct(kInsert, 102, 8);
    Answer({100, 101, 103});
    EXPECT_THAT(Times(), ElementsAre(100, 101, 0, 103)); // the inserted one tells no time
    EXPECT_EQ(set->GetTic(1)->GetPrice(), 7);
    SendTrade(104, 1, 1);
    PassTime(3);
    Correct(kCorrect, 103, 9);
    id = LastCall("RequestTicks").id;
    Answer({101, 102, 103, 104});
    EXPECT_THAT(Times(), ElementsAre(100, 101, 102, 103, 104));
    EXPECT_EQ(set->GetTic(3)->GetPrice(), 9);
}

TEST_F(TicSetTest, AnInsertedTickThatWasDroppedDoesntComeBack) {
    Subscribe();
    Correct(kInsert, 102, 8);
    Answer({100, 101, 103});
    PassTime(3);
    set->ShrinkToCount(1, false);
    ASSERT_EQ(set->RequestTicsBefore(103, 10), 1);
    id = LastCall("RequestTicks").id;
    Answer({}, {.flags = 0});
    EXPECT_THAT(Times(), ElementsAre(103));
}

TEST_F(TicSetTest, AskedTooEarlyOrCutOffItStillFills) {
    Start();
    SendAbilities(17);
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost);
    Pump();
    Subscribe();
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    Answer({102, 103}, {.flags = 0});
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost); // in the middle of the answer
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.end, 102);
    EXPECT_EQ(asked.options, "FILTER=F CID=T NTICS=298 ");
    id = asked.id;
    Answer({100, 101, 102});
    EXPECT_THAT(Times(), ElementsAre(100, 101, 102, 103));
    EXPECT_THAT(log, ElementsAre("fill 2", "fill 4", "complete"));

    ASSERT_TRUE(set->RequestTicsBefore(100, 3)); // fewer than it has already
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost);
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    EXPECT_EQ(LastCall("RequestTicks").options, "FILTER=F CID=T NTICS=3 ");
}

TEST_F(TicSetTest, FetchesWhatAnOutageHid) {
    Subscribe();
    Answer({100, 101});
    SendTrade(103, 1, 1);
    tolbrin.Send(tolbrin::kQuotes, tolbrin::kLost);
    tolbrin.Connect(tolbrin::kQuotes);
    Pump();
    SendTrade(110, 1, 1);
    SendTrade(112, 1, 1);
    PassTime(3);
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.start, 101); // where history and live ticks met had not been looked at yet
    EXPECT_EQ(asked.end, 110);
    EXPECT_EQ(asked.options, "FILTER=F CID=T ");
    id = asked.id;
    log.clear();
    Answer({101, 103, 105, 110, 110});
    EXPECT_THAT(Times(), ElementsAre(100, 101, 103, 105, 110, 110, 112));
    EXPECT_THAT(log, ElementsAre("fill 7", "complete"));
}

TEST_F(TicSetTest, WithoutTicksAGapBeginsNow) {
    TicSubscriptionOptions options;
    options.SetStartTime(50).SetEndTime(0);
    Subscribe(&options);
    EXPECT_EQ(LastCall("RequestTicks").end, kNoon);
    SendTrade(kNoon + 1, 1, 1);
    Answer({});
    SendTrade(kNoon + 2, 1, 1);
    PassTime(3);
    EXPECT_EQ(LastCall("RequestTicks").start, kNoon);
    id = LastCall("RequestTicks").id;
    Answer({kNoon + 1, kNoon + 2});

    set->ShrinkToCount(0, true);
    tolbrin.Send(tolbrin::kQuotes, tolbrin::kLost);
    tolbrin.Connect(tolbrin::kQuotes);
    Pump();
    SendTrade(kNoon + 10, 1, 1);
    PassTime(3);
    EXPECT_EQ(LastCall("RequestTicks").start, kNoon + 3);
}

TEST_F(TicSetTest, AnOutageMayFallIntoARequestForOlderTicks) {
    Subscribe();
    Answer({100, 101});
    SendTrade(103, 1, 1);
    PassTime(3);
    id = LastCall("RequestTicks").id;
    Answer({101, 103});
    ASSERT_TRUE(set->RequestTicsFrom(50));
    id = LastCall("RequestTicks").id;
    tolbrin.Send(tolbrin::kQuotes, tolbrin::kLost);
    tolbrin.Connect(tolbrin::kQuotes);
    Pump();
    for (const int32_t time : {110, 112}) SendTrade(time, 1, 1);
    Answer({60});
    PassTime(3);
    id = LastCall("RequestTicks").id;
    SendTrades(id, {{100, 1, 1}, {101, 7, 1}, {103, 1, 1}, {105, 1, 1}, {110, 1, 1}}, {});
    EXPECT_THAT(Times(), ElementsAre(60, 100, 101, 103, 105, 110, 112));
    EXPECT_EQ(set->GetTic(2)->GetPrice(), 7) << "corrected meanwhile";
}

TEST_F(TicSetTest, AFilledGapDoesNotEndARequestForOlderTicks) {
    Subscribe();
    Answer({100, 101});
    SendTrade(110, 1, 1);
    PassTime(3);
    const int32_t gap = LastCall("RequestTicks").id;
    ASSERT_TRUE(set->RequestTicsFrom(50));
    const int32_t older = LastCall("RequestTicks").id;
    log.clear();
    id = gap;
    Answer({101, 105, 110});
    id = older;
    Answer({60, 100});
    EXPECT_THAT(Times(), ElementsAre(60, 100, 101, 105, 110));
    EXPECT_THAT(log, ElementsAre("fill 4", "fill 5", "complete", "complete")) << "that of the request, then that of the gap";
}

TEST_F(TicSetTest, AGapIsAskedForAgainUntilItIsAnswered) {
    Subscribe();
    Answer({100, 101});
    SendTrade(103, 1, 1);
    SendTrade(105, 1, 1);
    PassTime(3);
    for (int round = 0; round < 2; ++round) {
        id = LastCall("RequestTicks").id;
        Answer({}, {.status = kErrorAskLater});
        PassTime(6);
        EXPECT_GT(LastCall("RequestTicks").id, id);
    }
    id = LastCall("RequestTicks").id;
    Answer({101, 102, 103});
    EXPECT_THAT(Times(), ElementsAre(100, 101, 102, 103, 105));
}

TEST_F(TicSetTest, AnOlderImageDoesNotEndTheGap) {
    Subscribe();
    Answer({100, 101});
    for (const int32_t time : {103, 108}) SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Time(15, time).End());
    SendTrade(110, 1, 1);
    PassTime(3);
    EXPECT_EQ(LastCall("RequestTicks").end, 108);
}

TEST_F(TicSetTest, ANewerImageMayComeAfterTheGapWasFilledOrAskedFor) {
    Subscribe();
    Answer({100, 101});
    const auto sendImage = [&](int32_t time) {
        SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Time(15, time).End());
        PassTime(3);
        id = LastCall("RequestTicks").id;
        return LastCall("RequestTicks").end;
    };
    EXPECT_EQ(sendImage(103), 103);
    EXPECT_EQ(sendImage(108), 108) << "while the first request is on its way";
    Answer({101, 102, 107});
    EXPECT_EQ(sendImage(112), 112) << "after it was filled";
    SendTrade(113, 1, 1);
    Answer({101, 102, 107, 111});
    EXPECT_THAT(Times(), ElementsAre(100, 101, 102, 107, 111, 113));
    EXPECT_EQ(sendImage(120), 112) << "ticks are heard now";
}

TEST_F(TicSetTest, TheFirstQuoteMayComeAfterTheGapWasFilled) {
    Subscribe();
    SendTrade(103, 1, 1);
    Answer({100, 101});
    SendTrade(104, 1, 1);
    PassTime(3);
    id = LastCall("RequestTicks").id;
    Answer({101, 102, 103, 104});
    SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@p").Time(15, 105).Time(216, 105).Time(217, 105).End());
    SendTrade(106, 1, 1);
    EXPECT_THAT(Times(), ElementsAre(100, 101, 102, 103, 104, 105, 106));
}

TEST_F(TicSetTest, LiveTradesMayLagBehindTheHistory) {
    Subscribe();
    Answer({100, 104});
    SendTrade(102, 1, 1);
    SendTrade(104, 1, 1);
    SendTrade(105, 1, 1);
    PassTime(3);
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.end, 104);
    id = asked.id;
    Answer({104, 104});
    EXPECT_THAT(Times(), ElementsAre(100, 104, 104, 105));
}

TEST_F(TicSetTest, LiveTradesMayLagBehindTheFilledGap) {
    Subscribe();
    Answer({100, 104});
    SendTrade(102, 1, 1);
    PassTime(3);
    id = LastCall("RequestTicks").id;
    Answer({104});
    for (const int32_t time : {104, 105, 101}) SendTrade(time, 1, 1); // the last one is reported late
    EXPECT_THAT(Times(), ElementsAre(100, 104, 105, 101));
}

TEST_F(TicSetTest, EqualTradesOfOneSecondAreToldApartByTheirNumbers) {
    const auto send = [&](int number) { SendTrade(104, 7, 1, "XYZ", number); };
    const auto numbers = [&] {
        std::vector<uint32_t> numbers;
        CID::Id id;
        for (int i = 0; i < set->GetCount(); ++i) numbers.push_back(set->GetTic(i)->GetCID(&id)->c);
        return numbers;
    };
    for (const int heardBefore : {0, 2, 4}) { // when the history comes, which ends with the third
        SCOPED_TRACE(heardBefore);
        log.clear();
        Subscribe();
        for (int number = 2; number <= heardBefore; ++number) send(number);
        SendTrades(id, {{103, 7, 1, 1, 9}, {104, 7, 1, 1, 11}, {104, 7, 1, 1, 2}, {104, 7, 1, 1, 3}}, {});
        for (int number = std::max(heardBefore + 1, 2); number <= 5; ++number) send(number);
        EXPECT_THAT(numbers(), ElementsAre(9, 11, 2, 3, 4, 5));
        EXPECT_EQ(std::count(log.begin(), log.end(), "update 104"), std::max(heardBefore - 1, 0) + 5 - std::max(heardBefore, 3));
        manager.UnsubscribeTics(std::exchange(set, nullptr), &listener);
        RunTimers();
    }
}

TEST_F(TicSetTest, ShrinksFromItsOldEnd) {
    for (const bool release : {false, true}) {
        Subscribe();
        Answer({100, 101, 101, 103});
        SendTrade(105, 1, 1);
        set->ShrinkToCount(uint32_t(-1), release);
        set->ShrinkToTime(101, release);
        EXPECT_THAT(Times(), ElementsAre(101, 101, 103, 105));
        set->ShrinkToCount(2, release);
        EXPECT_THAT(Times(), ElementsAre(103, 105));
        set->ShrinkToTime(200, release);
        EXPECT_THAT(Times(), IsEmpty());
        manager.UnsubscribeTics(std::exchange(set, nullptr), &listener);
        RunTimers();
    }
}

TEST_F(TicSetTest, AListenerMayGiveItBackOrStopTheManager) {
    Subscribe();
    listener.then = [&] { manager.UnsubscribeTics(std::exchange(set, nullptr), &listener); };
    Answer({100, 101});
    RunTimers();
    EXPECT_THAT(log, ElementsAre("fill 2"));

    listener.then = nullptr;
    Subscribe();
    listener.then = [&] {
        manager.Stop();
        manager.UnsubscribeTics(std::exchange(set, nullptr), &listener);
    };
    {
        const CInternalManager::CallScope calls(manager); // as the feeds' own reading has
        Answer({100, 101});
    }
    EXPECT_EQ(log.size(), 2u);
}

} // namespace
