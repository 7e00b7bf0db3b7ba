// Lists of symbols from the servers: how their parts reach the sets, and which answers serve the next request as well.
#include "client/include/SymbolSet.h"
#include "client/transport/Messages.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

struct SymbolLists : testing::Test, ISymbolSetSink {
    ScriptedSession session;
    std::vector<std::vector<int>> told;
    void OnChange(SymbolSet*, int code, int32_t a, int32_t b) override { told.push_back({code, a, b}); }

    std::unique_ptr<SymbolSet> Open(const char* request) {
        std::unique_ptr<SymbolSet> set(session.GetOperatorMgr().CreateSymbolSet(request));
        if (!set) return set;
        set->SetSink(this);
        set->Init();
        return set;
    }
    void Answer(const std::vector<std::string>& symbols, bool closing = false) {
        SymbolListAnswer answer;
        answer.setType = uint8_t(session.requests.back().value);
        answer.closing = closing;
        answer.symbols = symbols;
        const std::vector<uint8_t> packet = answer.Bytes();
        session.GetOperatorMgr().FindOperator(session.requests.back().op)->OnMsgDataRcv(packet[0], packet.data(), uint32_t(packet.size()));
    }
    auto Take() { return std::exchange(told, {}); }
};

} // namespace

TEST_F(SymbolLists, ComeInPartsAndServeTheNextRequest) {
    const auto first = Open("fut,ES"); // the first letters suffice
    ASSERT_TRUE(first);
    EXPECT_EQ(session.requests.back().value, kFutureOptions);
    EXPECT_EQ(session.requests.back().text, "ES");
    Answer({"ES H2", "ES M2"});
    Answer({"ES U2"});
    EXPECT_TRUE(first->IsRequestPending());
    Answer({}, true);
    EXPECT_FALSE(first->IsRequestPending());
    EXPECT_THAT(Take(), ElementsAre(ElementsAre(1, 0, 1), ElementsAre(1, 2, 2), ElementsAre(3, 0, 0)));

    EXPECT_STREQ(first->GetString(1, 1), "ES M2"); // until it is looked up
    session.AddSymbol("CME:ES M2", "ES JUN 2012");
    session.AnswerLookup("ES M2");
    EXPECT_THAT(Take(), ElementsAre(ElementsAre(2, 1, 1)));
    EXPECT_STREQ(first->GetString(1, 1), "ES JUN 2012");

    const auto second = Open("fut,ES");
    EXPECT_EQ(session.requests.size(), 1u);
    EXPECT_EQ(second->GetNSymbols(), 3u);
    for (const char* unknown : {"Futures", "Nothing,ES", "FuturesOfAll,ES"}) EXPECT_FALSE(Open(unknown)) << unknown;
}

TEST_F(SymbolLists, AnEmptyOneIsAskedForAnew) {
    Open("StockOptions,XYZ");
    for (size_t asked = 1; asked < 4; ++asked) {
        const auto set = Open("StockOptions,XYZ");
        ASSERT_EQ(session.requests.size(), asked);
        Answer({}, true);
        EXPECT_EQ(set->GetNSymbols(), 0u);
    }
}

TEST_F(SymbolLists, AreAskedForAgainWhenTheConnectionWasLostOverThem) {
    const auto set = Open("fut,ES");
    Answer({"ES H2"});
    session.GetOperatorMgr().BroadcastFirstFlag(true); // nothing was lost
    EXPECT_EQ(session.requests.size(), 1u);
    session.GetOperatorMgr().BroadcastSecondFlag(3);
    session.GetOperatorMgr().BroadcastFirstFlag(true);
    ASSERT_EQ(session.requests.size(), 2u);
    Answer({"ES H2", "ES M2"});
    Answer({}, true);
    Answer({"ES H2"}); // of the first request after all
    Answer({}, true);
    EXPECT_EQ(set->GetNSymbols(), 2u);
    EXPECT_THAT(Take(), ElementsAre(ElementsAre(1, 0, 0), ElementsAre(1, 1, 1), ElementsAre(3, 0, 0)));
    session.GetOperatorMgr().BroadcastSecondFlag(3);
    session.GetOperatorMgr().BroadcastFirstFlag(true);
    EXPECT_EQ(session.requests.size(), 2u);
}
