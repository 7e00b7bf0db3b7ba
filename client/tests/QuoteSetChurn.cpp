// Quote and depth sets are made and deleted inside the notices of others, while quotes arrive and services come and go.
#include "client/include/LevelIISet.h"
#include "client/include/SnapshotSet.h"
#include "client/transport/Messages.h"
#include "client/transport/TradeCompression.h"
#include "platform/core/include/MsgWnd.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedSession.h"

#include <gtest/gtest.h>

#include <random>

namespace {

struct QuoteSetChurn : testing::Test, ISSSetSink, ILevelIISetSink {
    static constexpr size_t kMostSets = 15;
    ScriptedQuillmod manager;
    ScriptedSession session;
    std::mt19937 random{11};
    std::vector<std::unique_ptr<SnapshotSet>> quotes;
    std::vector<std::unique_ptr<LevelIISet>> books;
    std::vector<OpId> asked; // operators that wait for a book
    int depth = 0;
    int quoteNotices = 0, bookNotices = 0;

    QuoteSetChurn() {
        session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
        session.globals.m_pQuillmod = &manager;
        for (const char* symbol : {"NYSE:AA", "NYSE:BB", "NYSE:CC"}) session.AddSymbol(symbol);
        session.onRequest = [this](const ScriptedSession::Request& request) { asked.push_back(request.op); };
    }
    int Pick(size_t count) { return int(random() % count); }
    std::string Symbol() { return std::array{"NYSE:AA", "NYSE:BB", "NYSE:CC", "NYSE:LATER"}[size_t(Pick(4))]; }
    template <class Set> void Remove(std::vector<std::unique_ptr<Set>>& sets) {
        if (sets.empty()) return;
        const size_t i = size_t(Pick(sets.size()));
        const std::unique_ptr<Set> gone = std::move(sets[i]);
        sets.erase(sets.begin() + ptrdiff_t(i));
    }
    template <class Set, class Sink> void Add(std::vector<std::unique_ptr<Set>>& sets, Set* made, Sink* sink) {
        sets.emplace_back(made);
        made->SetSink(sink);
        made->Init();
    }
    void Step() {
        switch (Pick(6)) {
        case 0:
        case 1:
            if (quotes.size() < kMostSets) return Add<SnapshotSet, ISSSetSink>(quotes, session.CreateSnapshotSet(Symbol().c_str()), this);
            break;
        case 2:
            if (books.size() < kMostSets)
                return Add<LevelIISet, ILevelIISetSink>(books, session.GetOperatorMgr().CreateLevelIISet(Symbol().c_str()), this);
            break;
        case 3: return Remove(books);
        case 4:
            if (!quotes.empty()) quotes[size_t(Pick(quotes.size()))]->Init();
            return;
        default: return Remove(quotes);
        }
    }
    template <class Set> void Heard(const std::vector<std::unique_ptr<Set>>& sets, const Set* set) {
        EXPECT_TRUE(std::any_of(sets.begin(), sets.end(), [&](const auto& live) { return live.get() == set; })) << "a deleted set is told";
        if (++depth < 3) Step();
        --depth;
    }
    void OnUpdate(SnapshotSet* set, uint8_t, const uint8_t*) override {
        ++quoteNotices;
        Heard(quotes, set);
    }
    void OnChange(LevelIISet* set, int, int, int32_t, int32_t) override {
        ++bookNotices;
        Heard(books, set);
    }
    void Bring() {
        for (auto& [symbol, quote] : manager.quotes) {
            const double price = 10 + Pick(100) * 0.01;
            quote.quote->numbers = {{IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_BASE_CODE, 'M'}, {IQuote::FIELD_LAST, price}};
            quote.Update();
        }
        for (const OpId id : std::exchange(asked, {}))
            for (const uint8_t part : {0, 0xFF}) {
                ETrade row;
                row.wFlags = kTradeBid | kTradeBest;
                row.lPrice = 1000;
                row.dwSize = 100;
                row.dwCoExg = uint32_t(1 + Pick(5));
                const std::vector<uint8_t> rows = EncodeTrades(std::array{row});
                DepthAnswer answer;
                answer.part = part;
                answer.pOperator = id;
                if (part) answer.trades = rows;
                const std::vector<uint8_t> bytes = answer.Bytes();
                if (Operator* op = session.GetOperatorMgr().LockOperator(id))
                    op->OnMsgDataRcv(KWOMSG_LEVELII_INFO, bytes.data(), uint32_t(bytes.size()));
            }
    }
};

TEST_F(QuoteSetChurn, LeavesNothingBehind) {
    for (int i = 0; i < 5000; ++i) {
        Step();
        Bring();
        session.GetOperatorMgr().PumpSnapshotOperators();
        if (Pick(10) == 0) session.Step();
        if (Pick(50) == 0) session.GetOperatorMgr().BroadcastSecondFlag(2);
        if (Pick(50) == 0) session.GetOperatorMgr().BroadcastFirstFlag(true);
        if (Pick(50) == 0) session.AnswerLookup("NYSE:LATER");
    }
    EXPECT_GT(quoteNotices, 5000);
    EXPECT_GT(bookNotices, 1000);
    while (!quotes.empty()) quotes.pop_back();
    while (!books.empty()) books.pop_back();
    const auto isOver = [&] {
        session.Step();
        return session.GetOperatorMgr().Count() == 0;
    };
    EXPECT_TRUE(PumpFor(20000, isOver)) << session.GetOperatorMgr().GetStatsText();
    session.Step();
    for (const auto& [symbol, quote] : manager.quotes) EXPECT_TRUE(quote.listeners.empty()) << symbol;
}

} // namespace
