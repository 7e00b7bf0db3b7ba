// Series over messages that come and go inside the notices of others, while answers, trades and corrections arrive in any order.
#include "client/include/TRecordSet.h"
#include "client/transport/ESummaryArray.h"
#include "client/transport/Messages.h"
#include "client/transport/RTOpTrade.h"
#include "platform/core/include/MsgWnd.h"
#include "tests/support/ScriptedSession.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

struct MessageChurn : testing::Test, ITRecSetSink {
    static constexpr size_t kMostSets = 12;
    ScriptedSession session;
    ScriptedSession::Symbol symbol = session.AddSymbol("NYSE:XYZ");
    std::mt19937 random{11};
    std::vector<std::unique_ptr<TRecordSet>> sets;
    std::vector<ScriptedSession::Request> open;
    int depth = 0, notices = 0;

    int Pick(int count) { return int(random() % unsigned(count)); }
    void Step() {
        constexpr const char* kRequests[] = {"XYZ,0", "XYZ,0,&FilterTrade=1", "XYZ,5", "XYZ,60", "XYZ,D", "XYZ,W", "XYZ + XYZ,5"};
        if (sets.size() < kMostSets && Pick(3) == 0) {
            sets.emplace_back(session.GetOperatorMgr().CreateTRecordSet(kRequests[Pick(int(std::size(kRequests)))], Pick(3)));
            TRecordSet* made = sets.back().get();
            made->SetSink(this);
            made->Init(Pick(100), 0);
        } else if (!sets.empty()) {
            const size_t i = size_t(Pick(int(sets.size())));
            if (Pick(3)) {
                sets[i]->Scroll(Pick(300) - 250, true);
            } else {
                const std::unique_ptr<TRecordSet> gone = std::move(sets[i]);
                sets.erase(sets.begin() + ptrdiff_t(i));
            }
        }
    }
    void OnChange(TRecordSet* set, int, int32_t, int32_t) override {
        ++notices;
        EXPECT_TRUE(std::any_of(sets.begin(), sets.end(), [&](const auto& live) { return live.get() == set; }));
        if (++depth < 3) Step();
        --depth;
    }
    ETrade Trade(ETime time) {
        ETrade trade;
        trade.SetETime(time);
        trade.yPriceType = 12;
        trade.wFlags = uint16_t(Pick(5) ? kTradeLast | kTradeVolume : kTradeBid);
        trade.lPrice = 1000 + Pick(100);
        trade.dwSize = uint32_t(Pick(1000));
        return trade;
    }
    void Send(const EdbAnswer& answer) {
        const std::vector<uint8_t> packet = answer.Bytes();
        Operator* op = session.GetOperatorMgr().FindOperator(answer.pOperator);
        if (op && op->OnMsgDataRcv(KWOMSG_EDBDATA, packet.data(), uint32_t(packet.size())))
            session.SubscribeRTMsgs(symbol.key, *op, kRealTimeList);
    }
    void AnswerOne() {
        if (open.empty()) return;
        const size_t i = size_t(Pick(int(open.size())));
        const ScriptedSession::Request request = open[i];
        open.erase(open.begin() + ptrdiff_t(i));
        EdbAnswer answer;
        answer.pOperator = request.op;
        answer.eaServerSym = symbol.key;
        const ETime end = request.history.to == ETime() ? session.serverTime : request.history.to;
        const ETime from = std::min(request.history.from, end);
        for (int block = Pick(4); block > 0; --block) {
            const uint32_t part = (end - from).GetValue() / 5;
            const ETime first = from + ETime(part * uint32_t(block)), last = first + ETime(part);
            ByteWriter out;
            if (request.history.kind == EDBT_SUMMARY) {
                ESummaryArray days;
                for (uint32_t day = first.GetValue() / ETime::kDay; day <= last.GetValue() / ETime::kDay; ++day)
                    days.SetValue(days.AddDay(day, 12), ESummaryArray::Trade, 1000 + Pick(100));
                days.Save(out);
                answer.nItems = uint32_t(days.GetNItems());
            } else {
                const std::unique_ptr<RTOpTrade> store = RTOpTrade::Make(request.history.kind);
                for (int k = 0; k < 20; ++k) store->AddRecord(Trade(first + ETime(part / 20 * uint32_t(k))));
                store->Save(out);
                answer.nItems = 20;
            }
            const std::vector<uint8_t> payload = out.Release();
            answer.payload = payload;
            answer.dwTimeA = first;
            answer.dwTimeZ = last;
            Send(answer);
            ++answer.wSeq;
        }
        answer.wSeq = EdbAnswer::kLast;
        Send(answer);
    }
};

TEST_F(MessageChurn, LeavesNothingBehind) {
    session.onRequest = [&](const ScriptedSession::Request& request) { open.push_back(request); };
    for (int i = 0; i < 400; ++i) {
        Step();
        AnswerOne();
        session.serverTime += Pick(20);
        session.SendTrade(symbol.handle, Trade(session.serverTime));
        if (Pick(10) == 0) session.Step();
        if (Pick(100) == 0) session.GetOperatorMgr().BroadcastFirstFlag(true);
        if (const uint32_t from = (session.serverTime - ETime(uint32_t(Pick(5000)))).GetValue(); Pick(50) == 0 && !open.empty())
            if (Operator* op = session.GetOperatorMgr().FindOperator(open.back().op))
                op->OnMsgDataRcv(KWOMSG_BASALE_FIX, &from, sizeof from);
    }
    EXPECT_GT(notices, 2000);
    while (!sets.empty()) sets.pop_back();
    PumpFor(3000, [&] { // each step frees one level of inputs; some wait a little for another set
        session.Step();
        return session.GetOperatorMgr().Count() == 0;
    });
    session.Step();
    EXPECT_EQ(session.GetOperatorMgr().Count(), 0u);
    for (int count : session.globals.m_arrOperatorCounts) EXPECT_EQ(count, 0);
}

} // namespace
