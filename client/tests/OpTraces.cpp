// Tick series over messages: answers in blocks, live trades, corrections, whatever their order.
#include "client/include/TRecordSet.h"
#include "client/operators/SeriesParameters.h"
#include "client/transport/Messages.h"
#include "client/transport/RTOpTrade.h"
#include "platform/core/include/Text.h"
#include "tests/support/ScriptedSession.h"

#include <gtest/gtest.h>

namespace {

struct Ticks : testing::Test, ITRecSetSink {
    ScriptedSession session;
    ScriptedSession::Symbol symbol = session.AddSymbol("NYSE:XYZ", "Xyz Corp.");
    const ETime open = session.serverTime = 3234230100u;                 // a Friday, 10:30
    const uint32_t now = session.serverTime.GetValue() / ETime::kMinute; // minutes; ticks are named by their distance to it
    std::unique_ptr<TRecordSet> set;
    int resets = 0;
    uint8_t service = KWOMSG_EDBDATA;

    void OnChange(TRecordSet*, int code, int32_t, int32_t) override { resets += code == 2; }
    bool Open(const char* request, int records = 100) {
        set.reset(session.GetOperatorMgr().CreateTRecordSet(request, TRecordSet::Slides));
        if (!set) return false;
        set->SetSink(this);
        return set->Init(records, 0) > 0;
    }
    const ScriptedSession::Request& Last() { return session.requests.back(); }

    // A tick a minute, its price tells the minute: -3 is 100 - 3.
    ETrade Tick(int minute, int flags = kTradeLast | kTradeVolume, uint32_t size = 100) const {
        ETrade trade;
        trade.dwTime = now + uint32_t(minute);
        trade.yPriceType = 12;
        trade.wFlags = uint16_t(flags);
        trade.lPrice = 100 + minute;
        trade.dwSize = size;
        return trade;
    }
    void Live(const ETrade& trade) { session.SendTrade(symbol.handle, trade); }
    // Blocks as servers send them: the newest first.
    template <class Store = RTOpTradeC> void Answer(std::vector<std::vector<int>> blocks, uint16_t begin = 0) {
        EdbAnswer answer;
        answer.type = service;
        answer.pOperator = Last().op;
        answer.eaServerSym = symbol.key;
        answer.wSeq = begin;
        for (const std::vector<int>& minutes : blocks) {
            Store store;
            for (const int minute : minutes) store.AddRecord(Tick(minute));
            ByteWriter out;
            store.Save(out);
            const std::vector<uint8_t> payload = out.Release();
            answer.dwTimeA = store.GetFirstETime();
            answer.dwTimeZ = store.GetLastETime();
            answer.nItems = uint32_t(minutes.size());
            answer.payload = payload;
            Deliver(answer.Bytes());
            ++answer.wSeq;
        }
        answer.wSeq = EdbAnswer::kLast;
        if (begin != EdbAnswer::kLive) Deliver(answer.Bytes());
    }
    void Deliver(const std::vector<uint8_t>& packet) {
        Operator* op = session.GetOperatorMgr().FindOperator(Last().op);
        if (op->OnMsgDataRcv(KWOMSG_EDBDATA, packet.data(), uint32_t(packet.size())))
            session.SubscribeRTMsgs(symbol.key, *op, kRealTimeList);
    }
    std::vector<int> Minutes() const {
        std::vector<int> minutes;
        int32_t first = 0, last = 0;
        if (set->GetRecRange(&first, &last))
            for (ETrade tick; first <= last; ++first)
                if (set->GetRecTrade(first, &tick)) minutes.push_back(tick.lPrice - 100);
        return minutes;
    }
};
using List = std::vector<int>;

} // namespace

TEST_F(Ticks, OlderOnesComeBeforeLiveOnesBehind) {
    ASSERT_TRUE(Open("XYZ,0", 21));
    EXPECT_EQ(Last().kind, "history");
    EXPECT_EQ(Last().history.from, session.serverTime - ETime::kDay);
    EXPECT_EQ(Last().history.to, ETime());
    EXPECT_TRUE(set->IsRequestPending());
    Answer({{-4, -3}, {-6, -5}});
    EXPECT_EQ(Minutes(), (List{-6, -5, -4, -3}));

    // Four ticks are few: it goes on to the day before, up to the oldest of them.
    EXPECT_TRUE(set->IsRequestPending());
    EXPECT_EQ(Last().history.from, session.serverTime - 2 * ETime::kDay);
    EXPECT_EQ(Last().history.to, Tick(-6).GetETime() - 1);
    Live(Tick(-2));
    Answer({{-40, -39, -38, -37, -36, -35, -34, -33, -32, -31, -30, -29, -28, -27, -26}});
    EXPECT_TRUE(set->IsRequestPending()) << "fifteen don't fill the window";
    Answer({{-43, -42, -41}});
    session.globals.m_nTsStopAfterNewTicks = 1;
    Answer({{-44}});
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_EQ(resets > 0, true);
    Live(Tick(-1, kTradeBid));
    const List all = Minutes();
    EXPECT_EQ(all.size(), 21u);
    EXPECT_EQ(List(all.end() - 4, all.end()), (List{-4, -3, -2, -1}));
    uint32_t code = 0;
    int32_t first = 0, last = 0;
    set->GetRecRange(&first, &last);
    EXPECT_TRUE(set->GetRecDWord(last, set->GetFieldIx("BASCodes"), &code));
    EXPECT_EQ(code, 1u);
}

TEST_F(Ticks, WhatNobodyTradesIsSoonKnown) {
    constexpr size_t kFewRequests = 8;
    ASSERT_TRUE(Open("XYZ,0"));
    const size_t before = session.requests.size();
    while (set->IsRequestPending() && session.requests.size() < before + kFewRequests) Answer({});
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_EQ(Last().history.from, session.serverTime - 101 * ETime::kDay) << "as far back as a day at a time";
}

TEST_F(Ticks, WhatComesLiveBeforeTheHistoryIsThereOnce) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    ASSERT_TRUE(Open("XYZ,0"));
    session.SubscribeRTMsgs(symbol.key, *session.GetOperatorMgr().FindOperator(Last().op), kRealTimeList);
    Live(Tick(-2));
    Live(Tick(-1));
    EXPECT_EQ(Minutes(), (List{-2, -1}));
    Answer({{-3, -2}, {-5, -4}}); // the servers had the first of them already
    EXPECT_EQ(Minutes(), (List{-5, -4, -3, -2, -1}));
}

TEST_F(Ticks, WhatComesLiveBehindTheHistoryIsThereOnce) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    ASSERT_TRUE(Open("XYZ,0"));
    Answer({{-5, -4, -3}});
    for (const int minute : {-4, -2, -1}) Live(Tick(minute));
    EXPECT_EQ(Minutes(), (List{-5, -4, -3, -2, -1}));
}

TEST_F(Ticks, ACorrectionBringsThatPartAnew) {
    session.globals.m_nTsIncrementalIterations = 0;
    ASSERT_TRUE(Open("XYZ,0"));
    Answer({{-4, -3}, {-6, -5}, {-8, -7}});
    Live(Tick(-2));
    const uint32_t changed = Tick(-5).GetETime().GetValue();
    Operator* op = session.GetOperatorMgr().FindOperator(Last().op);
    op->OnMsgDataRcv(KWOMSG_BASALE_FIX, &changed, sizeof changed);
    session.Step();
    EXPECT_EQ(Last().history.from, Tick(-6).GetETime()) << "the block that holds it";
    EXPECT_EQ(Last().history.to, ETime());
    Live(Tick(-1));
    Answer({{-6, -4, -3, -2}}); // one tick less
    EXPECT_EQ(Minutes(), (List{-8, -7, -6, -4, -3, -2, -1}));

    op->OnMsgDataRcv(KWOMSG_BASALE_FIX, &changed, sizeof changed);
    session.Step();
    Answer({{-3, -2, -1}, {-6, -5, -4}});
    EXPECT_EQ(Minutes(), (List{-8, -7, -6, -5, -4, -3, -2, -1}));
}

TEST_F(Ticks, TheLocalServiceSendsHistoryAndLiveOnesInOneStream) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    service = KWOMSG_EDBDATA_ZENTRIK;
    ASSERT_TRUE(Open("XYZ,0"));
    Answer({{-6, -5}});
    Live(Tick(-5)); // the quote's, which lags behind

    for (const int minute : {-3, -1, -4}) Answer({{minute}}, EdbAnswer::kLive); // the last one is reported late
    EXPECT_EQ(Minutes(), (List{-6, -5, -3, -1, -4}));
    const uint32_t changed = Tick(-5).GetETime().GetValue();
    session.GetOperatorMgr().FindOperator(Last().op)->OnMsgDataRcv(KWOMSG_BASALE_FIX, &changed, sizeof changed);
    session.Step();
    Answer({{-6, -5, -3, -1, -4}});
    EXPECT_EQ(Minutes(), (List{-6, -5, -3, -1, -4}));
}

TEST_F(Ticks, ThoseOfTheNextContractTakeThePlaceOfAll) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    service = KWOMSG_EDBDATA_ZENTRIK;
    ASSERT_TRUE(Open("XYZ,0"));
    Answer({{-6, -5}, {-9, -8, -7}});
    Answer({{-2}, {-1}}, EdbAnswer::kLive);
    session.GetOperatorMgr().FindOperator(Last().op)->OnMsgDataRcv(KWOMSG_BASALE_FIX, &kOtherSeries, sizeof kOtherSeries);
    session.Step();
    Answer({{-5, -4}, {-7}}); // begins later and ends earlier
    EXPECT_EQ(Minutes(), (List{-7, -5, -4}));
}

TEST_F(Ticks, AMinuteThatIsAskedForAgainCountsOnce) {
    ASSERT_TRUE(Open("XYZ,1", 3));
    Answer<RTOpTraceC>({{-4, -3, -2, -1}});
    Live(Tick(-1)); // the history had it already
    const auto volumeOfNewest = [&] {
        double volume = 0;
        EXPECT_TRUE(set->GetRecDouble(set->GetIndex(Tick(-1).GetETime().GetValue() + 1, nullptr), set->GetFieldIx("Volume"), &volume));
        return volume;
    };
    EXPECT_EQ(volumeOfNewest(), 200);
    const uint32_t changed = Tick(-1).GetETime().GetValue();
    session.GetOperatorMgr().FindOperator(Last().op)->OnMsgDataRcv(KWOMSG_BASALE_FIX, &changed, sizeof changed);
    session.Step();
    Answer<RTOpTraceC>({{-4, -3, -2, -1}});
    EXPECT_EQ(volumeOfNewest(), 100);
}

TEST_F(Ticks, EachFilterHasItsOwn) {
    session.globals.m_nTsStopAfterNewTicks = 0;
    ASSERT_TRUE(Open("XYZ,0,&FilterTrade=1&FilterVolume=50"));
    const OpId filtered = Last().op;
    ASSERT_TRUE(Last().history.filter);
    Answer({{-4, -3}});
    Live(Tick(-2, kTradeAsk));
    Live(Tick(-2, kTradeLast, 10));
    Live(Tick(-1));
    EXPECT_EQ(Minutes(), (List{-4, -3, -1}));
    const auto kept = std::move(set);
    ASSERT_TRUE(Open("XYZ,0"));
    EXPECT_NE(Last().op, filtered) << "bids and asks would be missing";
    kept->SetSink(nullptr);
}

TEST_F(Ticks, ARangeIsAskedForOnceAndStays) {
    ASSERT_TRUE(Open("XYZ,0,&BegETime=3234200000&EndETime=3234210000"));
    EXPECT_EQ(Last().history.from, ETime(3234200000u));
    EXPECT_EQ(Last().history.to, ETime(3234210000u));
    const size_t requests = session.requests.size();
    Answer({});
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_EQ(session.requests.size(), requests);
    Live(Tick(-1));
    EXPECT_EQ(Minutes(), List{});
}

TEST_F(Ticks, ALostConnectionEndsTheWaitingAndALogonAsksAgain) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    ASSERT_TRUE(Open("XYZ,0"));
    session.GetOperatorMgr().BroadcastSecondFlag(1);
    EXPECT_FALSE(set->IsRequestPending());
    session.GetOperatorMgr().BroadcastFirstFlag(true);
    EXPECT_TRUE(set->IsRequestPending());
    Answer({{-4, -3}});
    session.GetOperatorMgr().BroadcastFirstFlag(true);
    EXPECT_EQ(Last().history.from, Tick(-4).GetETime());
    Answer({{-2, -1}, {-4, -3}});
    EXPECT_EQ(Minutes(), (List{-4, -3, -2, -1}));

    const std::vector<uint8_t> damaged = {
        KWOMSG_EDBDATA, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 9, 9, 9, 9, 3, 0, 0, 0, 1, 7, 7};
    Deliver(damaged);
    EXPECT_EQ(Minutes().size(), 4u);
}

TEST_F(Ticks, APastDayThatALostConnectionCutShortIsCompletedAfterTheLogon) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    session.globals.m_bEnableAllSessionTics = 1;
    ASSERT_TRUE(Open(Format("XYZ,0,&EndETime=%u", Tick(-1000).GetETime().GetValue()).c_str(), 4));
    Answer({{-1002, -1001}});
    ASSERT_TRUE(set->IsRequestPending()); // two are few
    const ScriptedSession::Request lost = Last();
    session.GetOperatorMgr().BroadcastSecondFlag(1);
    session.requests.clear();
    session.GetOperatorMgr().BroadcastFirstFlag(true);
    ASSERT_EQ(session.requests.size(), 1u);
    EXPECT_EQ(Last().history.from, lost.history.from);
    EXPECT_EQ(Last().history.to, lost.history.to);
    Answer({{-3000, -2999}});
    EXPECT_EQ(Minutes(), (List{-3000, -2999, -1002, -1001}));
    session.requests.clear();
    session.GetOperatorMgr().BroadcastFirstFlag(true);
    EXPECT_TRUE(session.requests.empty()); // it has all
}

TEST_F(Ticks, OnlyTheMainSessionCountsUnlessSettingsSayOtherwise) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    ASSERT_TRUE(Open("XYZ,0"));
    Answer({{-62, -61, -60, -59}}); // it opens at 9:30
    EXPECT_EQ(Minutes(), (List{-60, -59}));
    session.globals.m_bEnableAllSessionTics = 1;
    ASSERT_TRUE(Open("XYZ,0"));
    Answer({{-62, -61, -60, -59}});
    EXPECT_EQ(Minutes(), (List{-62, -61, -60, -59}));
}

TEST_F(Ticks, ASecondSeriesHasWhatTheFirstFetched) {
    session.globals.m_nTsStopAfterNewTicks = 1;
    ASSERT_TRUE(Open("XYZ,0", 3));
    Answer({{-62, -59, -58}, {-2 * 1440}});
    const auto first = std::move(set);
    session.globals.m_bEnableAllSessionTics = 1;
    ASSERT_TRUE(Open("XYZ,0", 4));
    EXPECT_EQ(Minutes(), (List{-2 * 1440, -62, -59, -58}));
    EXPECT_FALSE(set->IsRequestPending());
    Live(Tick(-1));
    EXPECT_EQ(Minutes(), (List{-62, -59, -58, -1}));
    first->SetSink(nullptr);
}

TEST_F(Ticks, AreKeptWhereOneSessionOpensAsTheOtherCloses) {
    ScriptedSession::Symbol& currency = session.AddSymbol("NYSE:EUR");
    currency.sessions = "18010101{127[-10:28,10:28,1]}\n";
    symbol = currency;
    ASSERT_TRUE(Open("EUR,0"));
    Answer({{-3, -2, -1}});
    EXPECT_EQ(Minutes(), (List{-3, -2, -1}));
}
