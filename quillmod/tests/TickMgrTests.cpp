#include "quillmod/history/TickMgr.h"

#include "quillmod/include/Errors.h"
#include "quillmod/quotes/CIDEvent.h"
#include "quillmod/tests/PastFeedTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct TicReader : ITicCallback {
    void OnTics(const ITicResponse& response, int final) override {
        for (int i = 0; i < response.GetCount(); ++i) times.push_back(response.GetTic(i).GetTime());
        finals += final;
    }
    void OnTicRequestError(int code) override { errors.push_back(code); }
    std::vector<int32_t> times;
    std::vector<int> errors;
    int finals = 0;
};

struct BarReader : IBarCallback {
    void OnBars(BarSet& bars, const CorrectionRange*, bool complete) override {
        for (int i = 0; i < bars.GetCount(); ++i) got.push_back(bars.At(size_t(i)));
        finals += complete;
    }
    void OnBarError(int code, int) override { errors.push_back(code); }
    std::vector<CGenericBar> got;
    std::vector<int> errors;
    int finals = 0;
};

class TickFeed : public PastFeedTest {
protected:
    TickFeed() { Start(); }
    CTickMgr& Feed() { return *manager.GetSecondTickMgr(); }
    std::shared_ptr<CTicRequest> AskTics(int count = 0) {
        auto request = std::make_shared<CTicRequest>();
        request->Init("XYZ", 1000, 2000);
        request->m_count = count;
        request->SetCallback(&tics);
        EXPECT_EQ(Feed().SubmitTicRequest(request, &id), 0);
        return request;
    }
    std::shared_ptr<CBarRequest> MakeBars(int count = 0) {
        auto request = CBarRequest::CreateBarRequest(&manager);
        request->Initialize("XYZ", count, 1000, 9000, IBar::EINTERVAL(5));
        request->SetCallback(&bars);
        return request;
    }
    std::string AskBars(std::shared_ptr<CBarRequest> request) {
        EXPECT_EQ(Feed().SubmitBarRequest(request, &id), 0);
        return LastCall("RequestBars").options;
    }

    TicReader tics;
    BarReader bars;
    int32_t id = 0;
};

TEST_F(TickFeed, WritesTheOptionsOfTicks) {
    const auto ask = [&](auto change) {
        auto request = std::make_shared<CTicRequest>();
        request->Init("XYZ", 0, 0);
        change(*request);
        Feed().SubmitTicRequest(request, &id);
        return LastCall("RequestTicks").options;
    };
    EXPECT_EQ(ask([](CTicRequest& r) { r.m_cid = 1, r.m_count = 300; }), "FILTER=F CID=T NTICS=300 ");
    EXPECT_EQ(ask([](CTicRequest& r) { r.m_filter = r.m_formT = r.m_quotesOnly = 1; }), "FILTER=T FORMT=T QUOTESONLY=T ");
    EXPECT_EQ(ask([](CTicRequest& r) { r.m_options = "OWN=1", r.m_count = 5; }), "OWN=1");
    manager.SetIntSetting(kSettingTradesOnly, 1);
    manager.SetIntSetting(kSettingSealedTics, 1);
    EXPECT_EQ(ask([](CTicRequest&) {}), "FILTER=F NTICSEAL=T TRADESONLY=T ");
}

TEST_F(TickFeed, AsksForTheRestOfLongAnswers) {
    AskTics();
    SendTrades(id, {{1500, 1, 1}, {1501, 1, 1}}, {.flags = kLast | kMore, .start = 1500, .key = 0x1234567890});
    const auto next = LastCall("RequestTicks");
    EXPECT_EQ(next.id, id);
    EXPECT_EQ(next.start, 1000);
    EXPECT_EQ(next.end, 1499);
    EXPECT_EQ(next.key, 0x1234567890u);
    EXPECT_EQ(next.options, "");
    SendTrades(id, {{1400, 1, 1}}, {});
    SendTrades(id, {{1300, 1, 1}}, {}); // it is over
    EXPECT_THAT(tics.times, ElementsAre(1501, 1500, 1400));
    EXPECT_EQ(tics.finals, 1);
}

TEST_F(TickFeed, TellsErrors) {
    for (const auto& [status, error] : {std::pair(-14, int(kErrorNotEntitled)), {-17, -17}, {-7, -7}}) {
        tics.errors.clear();
        AskTics();
        SendTrades(id, {}, {.status = status});
        SendTrades(id, {}, {.status = status});
        EXPECT_THAT(tics.errors, ElementsAre(error));
    }
    tolbrin.SetResult("RequestTicks", tolbrin::kRefused);
    EXPECT_EQ(Feed().SubmitTicRequest(std::make_shared<CTicRequest>(), &id), -1);
}

TEST_F(TickFeed, AnswersOfTheOldFormsAreReadToo) {
    for (const int kind : {6, 76}) {
        AskTics();
        const size_t record = kind == 6 ? 40 : 96;
        std::string message(324 + record, '\0');
        message.replace(4, 3, "XYZ");
        Put32le(&message[300], uint32_t(id));
        Put32le(&message[308], 1);
        Put32le(&message[312], 5); // more than there are
        Put32le(&message[324], 1234);
        tolbrin.Send(tolbrin::kSecondTicks, kind, 0, "", message);
        Pump();
        EXPECT_THAT(tics.times, ElementsAre(1234)) << kind;
        tics.times.clear();
    }
}

TEST_F(TickFeed, DamagedAnswersHarmNobody) {
    AskTics();
    for (const int kind : {6, 7, 76, 82, 83})
        for (const std::string& data : {std::string(), std::string(347, '\xff'), std::string(5000, '\xff')})
            tolbrin.Send(tolbrin::kSecondTicks, kind, 0, "", data);
    Pump();
    EXPECT_NE(Feed().FindRequest(id), nullptr);
}

TEST_F(TickFeed, SendsWhatWaitedWhenTheConnectionComes) {
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost);
    Pump();
    tolbrin.SetResult("RequestTicks", tolbrin::kNotConnected);
    AskTics();
    tolbrin.SetResult("RequestTicks", tolbrin::kOk);
    tolbrin.ForgetCalls();
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    EXPECT_THAT(tolbrin.Texts("RequestTicks"), ElementsAre("$TSDAYS", "XYZ"));
    EXPECT_EQ(LastCall("RequestTicks").id, id);
}

TEST_F(TickFeed, WritesTheOptionsOfBars) {
    auto request = MakeBars(50);
    EXPECT_EQ(AskBars(request), "FILTER=F MIDNIGHT=F"); // nothing is known of the server's abilities
    EXPECT_EQ(request->m_barCount, 0);
    EXPECT_EQ(LastCall("RequestBars").start, 1000);

    SendAbilities(17);
    request = MakeBars(50);
    request->m_formTSwitch = request->m_midnightSwitch = 1;
    request->m_sessionOpen = 34200;
    request->m_sessionClose = 1600;
    EXPECT_EQ(AskBars(request), "FILTER=F FORMT=T OPENTIME=34200 CLOSE_HHMM_GMT=1600 NBARS=50");
    EXPECT_EQ(LastCall("RequestBars").start, 0);

    FieldStore values;
    values.SetId(IQuote::FIELD_NEW_CIDID, {7, 5, 0, 9, 0});
    for (const auto& [type, option] : {std::pair(2, " CIDBAR=7|9|1"), {0x22, " CIDBAR=T"}}) {
        values.SetInt(IQuote::FIELD_CID_TYPE, type);
        request = MakeBars();
        request->SetCidEvent(std::make_unique<CIDEvent>(values));
        EXPECT_EQ(AskBars(request), std::string("FILTER=F MIDNIGHT=F") + option);
        EXPECT_EQ(request->TakeCidEvent(), nullptr);
    }
}

TEST_F(TickFeed, ABarCutByTwoPartsBecomesOne) {
    AskBars(MakeBars());
    SendBars(id, {{1200, 1, 2, 0.5, 1.5, 10}, {1500, 3, 5, 2, 4, 10}}, {.flags = 0, .start = 1000, .end = 2000, .key = 8});
    EXPECT_EQ(bars.got.size(), 1u);
    SendBars(id, {{1500, 4, 6, 3, 5.5, 7}, {1800, 1, 1, 1, 1, 1}, {9999, 1, 1, 1, 1, 1}}, {.start = 1000, .end = 2000});
    ASSERT_EQ(bars.got.size(), 3u);
    const CGenericBar& whole = bars.got[1];
    EXPECT_EQ(whole.GetOpen(), 3);
    EXPECT_EQ(whole.GetHigh(), 6);
    EXPECT_EQ(whole.GetLow(), 2);
    EXPECT_EQ(whole.GetLast(), 5.5);
    EXPECT_EQ(whole.GetVolume(), 17u);
    for (const CGenericBar& bar : bars.got) EXPECT_TRUE(bar.isComplete() && bar.isAuthoritative());
    EXPECT_EQ(bars.finals, 1);

    AskBars(MakeBars());
    SendBars(id, {{1500, 3, 5, 2, 4, 10}}, {.flags = 0});
    SendBars(id, {}, {}); // its end alone
    EXPECT_EQ(bars.got.size(), 4u);
}

TEST_F(TickFeed, SomeAnswersMeanThatAnotherOneComes) {
    AskBars(MakeBars());
    SendBars(id, {}, {.status = -16});
    SendBars(id, {}, {.status = -17});
    SendBars(id, {}, {.status = 0, .interval = 0});
    EXPECT_EQ(bars.finals, 0);
    EXPECT_THAT(bars.errors, IsEmpty());
    SendBars(id, {{1500, 3, 5, 2, 4, 10}}, {.status = kErrorServed});
    EXPECT_EQ(bars.finals, 1);
    AskBars(MakeBars());
    SendBars(id, {}, {.status = -14});
    EXPECT_THAT(bars.errors, ElementsAre(-14));
}

} // namespace
