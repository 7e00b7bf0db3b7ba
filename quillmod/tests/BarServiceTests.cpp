#include "quillmod/history/BarService.h"

#include "quillmod/tests/PastFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Requester : IBarCallback {
    explicit Requester(std::vector<std::string>& log) : log(log) {}
    void OnBars(BarSet& bars, const CorrectionRange*, bool complete) override {
        log.push_back("bars " + std::to_string(bars.GetCount()) + (complete ? " last" : ""));
        for (int i = 0; i < bars.GetCount(); ++i) got.push_back(bars.At(size_t(i)));
        if (then) then();
    }
    void OnBarError(int code, int) override { log.push_back("error " + std::to_string(code)); }
    std::vector<std::string>& log;
    std::vector<CGenericBar> got;
    std::function<void()> then;
};

class BarServiceTest : public PastFeedTest {
protected:
    ~BarServiceTest() override { manager.Stop(); } // while the requester is still there to hear of its open requests

    std::shared_ptr<CBarRequest> Make(IBar::EINTERVAL interval, const char* symbol = "XYZ", int count = 0) {
        auto request = CBarRequest::CreateBarRequest(&manager);
        request->Initialize(symbol, count, kNoon - 5 * 86400, kNoon, interval);
        request->SetCallback(&requester);
        return request;
    }
    int Submit(std::shared_ptr<CBarRequest> request) { return manager.GetBarService()->Submit(std::move(request), &handle); }
    void AnswerQuote(const char* detail = "NYSE") { SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(198, detail).End()); }

    Requester requester{log};
    RequestHandle handle;
};

TEST_F(BarServiceTest, RefusesWhatNoFeedServes) {
    Start(kFeedQuotes | kFeedTicks);
    for (const int interval : {0, -4, -100, -1, -2, -3}) EXPECT_EQ(Submit(Make(IBar::EINTERVAL(interval))), -1) << interval;
    EXPECT_THAT(tolbrin.Calls("RequestHistoryDates"), IsEmpty());
    EXPECT_EQ(Submit(Make(IBar::EINTERVAL(5))), 0);
    EXPECT_EQ(handle.kind, RequestHandle::kTicks);
}

TEST_F(BarServiceTest, HistoryRequestsWaitForTheDetailOfTheQuote) {
    Start();
    ASSERT_EQ(Submit(Make(IBar::kDaily)), 0);
    EXPECT_EQ(handle.kind, RequestHandle::kWaitingForQuote);
    const int32_t first = handle.id;
    EXPECT_NE(manager.GetBarService()->FindRequest(first, handle.kind), nullptr);
    ASSERT_EQ(Submit(Make(IBar::kWeekly, "XYZ", 12)), 0);
    EXPECT_THAT(tolbrin.Calls("RequestHistoryDates"), IsEmpty());
    AnswerQuote();

    const auto days = LastCall("RequestHistoryDates"), weeks = LastCall("RequestHistoryCount");
    EXPECT_EQ(days.id, first);
    EXPECT_EQ(days.options, "NYSE");
    EXPECT_EQ(days.start, 20120302);
    EXPECT_EQ(days.end, 20120307);
    EXPECT_EQ(weeks.id, handle.id);
    EXPECT_EQ(weeks.count, 12);
    EXPECT_EQ(weeks.mode, 1);
    EXPECT_EQ(weeks.options, "NYSE");
    AnswerQuote(); // nobody waits any more
    EXPECT_EQ(tolbrin.Calls("RequestHistoryDates").size(), 1u);

    EXPECT_EQ(manager.GetBarService()->Cancel(first, RequestHandle::kWaitingForQuote), 1);
    EXPECT_EQ(manager.GetHistMgr()->FindRequest(first), nullptr);
}

TEST_F(BarServiceTest, HistoryRequestsGoOutWhenTheQuoteNeverComes) {
    Start();
    ASSERT_EQ(Submit(Make(IBar::kDaily)), 0);
    SetTestClock(kNoon + CBarService::kQuoteTimeout, 0);
    ASSERT_TRUE(PumpFor(5000, [&] { return !tolbrin.Calls("RequestHistoryDates").empty(); }));
    EXPECT_EQ(LastCall("RequestHistoryDates").id, handle.id);
}

TEST_F(BarServiceTest, CancelsWhatStillWaits) {
    Start();
    Submit(Make(IBar::kDaily));
    EXPECT_EQ(manager.GetBarService()->Cancel(handle.id, handle.kind), 0);
    AnswerQuote();
    EXPECT_THAT(tolbrin.Calls("RequestHistoryDates"), IsEmpty());
    EXPECT_EQ(manager.GetBarService()->Cancel(handle.id, 9), -1);
}

TEST_F(BarServiceTest, SymbolsWithoutAQuoteGoStraightToTheHistory) {
    Start();
    for (const char* symbol : {"%ES;5e", "ABCDEFGHIJKLMNOPQRSTUVWX"}) {
        EXPECT_EQ(Submit(Make(IBar::kDaily, symbol)), 0);
        EXPECT_EQ(handle.kind, RequestHandle::kHistory);
        EXPECT_EQ(LastCall("RequestHistoryDates").text, symbol);
    }
}

TEST_F(BarServiceTest, ARefusedHistoryRequestIsToldAfterItsQuote) {
    Start();
    tolbrin.SetResult("RequestHistoryDates", tolbrin::kRefused);
    Submit(Make(IBar::kDaily));
    AnswerQuote();
    EXPECT_THAT(log, ElementsAre("error -1"));
}

// --- The history feed ---

class History : public BarServiceTest {
protected:
    void Ask(IBar::EINTERVAL interval = IBar::kDaily) {
        Submit(Make(interval));
        AnswerQuote();
    }
};

TEST_F(History, AnswersBecomeBars) {
    Start();
    auto request = Make(IBar::kDaily);
    request->m_useSettlement = true;
    Submit(request);
    AnswerQuote();
    SendDays(handle.id, {{20120305, 1, 4, 0.5, 2, 5e9, 2.5}}, 0, 0, 0);
    SendDays(handle.id, {{20120306, 1, 4, 0.5, 2, 100}, {20120307, 2, 4, 0.5, 3, 100}});
    SendDays(handle.id, {{20120308, 2, 4, 0.5, 3, 100}}); // it is over
    EXPECT_THAT(log, ElementsAre("bars 1", "bars 2 last"));
    ASSERT_EQ(requester.got.size(), 3u);
    const CGenericBar& first = requester.got[0];
    EXPECT_EQ(first.GetStartTime(), kNoon - 2 * 86400 - 43200);
    EXPECT_EQ(first.GetOpen(), 1);
    EXPECT_EQ(first.GetHigh(), 4);
    EXPECT_EQ(first.GetLow(), 0.5);
    EXPECT_EQ(first.GetLast(), 2.5);
    EXPECT_EQ(first.GetFullVolume(), 5e9);
    EXPECT_EQ(requester.got[1].GetLast(), 2); // not settled
    EXPECT_TRUE(requester.got[1].isComplete() && requester.got[1].isAuthoritative());
    EXPECT_FALSE(requester.got[2].isComplete());
}

TEST_F(History, TellsErrorsOnce) {
    Start();
    Ask();
    SendDays(handle.id, {}, -12);
    SendDays(handle.id, {}, -12);
    EXPECT_THAT(log, ElementsAre("error -12"));
    Ask();
    SendDays(handle.id, {}, 1); // nothing yet
    SendDays(handle.id, {{20120305, 1, 4, 0.5, 2, 100}}, kErrorServed);
    EXPECT_EQ(log.back(), "bars 1 last");
}

TEST_F(History, DamagedAnswersHarmNobody) {
    Start();
    Ask();
    for (const std::string& data : {std::string(), std::string(175, '\xff'), std::string(176, '\0'), std::string(400, '\xff')})
        for (const int kind : {3, 38, 77, 99}) tolbrin.Send(tolbrin::kHistory, kind, 0, "", data);
    ByteWriter cut; // says more records than it has
    cut.I32(0);
    cut.I32(1000000);
    cut.Zeros(156);
    cut.I32(1);
    cut.I32(0);
    cut.I32(handle.id);
    cut.Zeros(116);
    tolbrin.Send(tolbrin::kHistory, 77, 0, "", {reinterpret_cast<const char*>(cut.Data()), cut.Size()});
    Pump();
    EXPECT_EQ(log, std::vector<std::string>{"bars 0 last"}); // a record without a date is none
}

TEST_F(History, RequestsWaitForTheConnection) {
    Start();
    tolbrin.SetResult("RequestHistoryDates", tolbrin::kNotConnected);
    Ask(); // the news of the loss comes right after
    EXPECT_THAT(log, IsEmpty());
    tolbrin.Send(tolbrin::kHistory, tolbrin::kLost);
    Pump();
    log.clear(); // who asked is told, and asks again
    Ask();
    const auto sent = tolbrin.Calls("RequestHistoryDates").size();
    tolbrin.SetResult("RequestHistoryDates", tolbrin::kOk);
    tolbrin.Connect(tolbrin::kHistory);
    Pump();
    EXPECT_EQ(tolbrin.Calls("RequestHistoryDates").size(), sent + 1);
    SendDays(LastCall("RequestHistoryDates").id, {{20120305, 1, 4, 0.5, 2, 100}});
    EXPECT_THAT(log, ElementsAre("bars 1 last"));
}

} // namespace
