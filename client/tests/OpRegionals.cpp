// How the quotes of a regional chain become rows, and when sets hear of it.
#include "ECommon/EPrice.h"
#include "client/include/LevelIIIds.h"
#include "client/include/LevelIISet.h"
#include "platform/core/include/MsgWnd.h"
#include "quillmod/quotes/InternalChain.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using namespace LevelII;

struct ChainManager : ScriptedQuillmod {
    std::string asked;
    IChainListener* chainListener = nullptr;
    IChain* RequestOptionChain(const char* symbol, int, IChainListener* listener, int) override {
        asked = symbol;
        chainListener = listener;
        return nullptr;
    }
};

struct Regionals : testing::Test, ILevelIISetSink {
    ChainManager manager;
    ScriptedSession session;
    std::unique_ptr<LevelIISet> set;
    std::vector<std::pair<int, int>> told; // side and position

    Regionals() {
        session.globals.m_pQuillmod = &manager;
        session.AddSymbol("NYSE:XYZ", "XYZ Common Stock");
        set.reset(session.GetOperatorMgr().CreateRegionalsSet("XYZ"));
        set->SetSink(this);
        set->Init();
        for (const char* symbol : {"XYZ=N", "XYZ=P"}) {
            CInternalChainItem item(true, "XYZ", symbol);
            manager.chainListener->OnChainItem(nullptr, &item);
        }
    }
    void OnChange(LevelIISet*, int code, int side, int32_t position, int32_t) override {
        if (code == kRow) told.emplace_back(side, position);
    }
    void Bid(const std::string& letter, double price, int size) {
        constexpr double kHalfPastTen = 1135524607;
        auto& entry = manager.quotes["XYZ=" + letter];
        entry.quote->texts[IQuote::FIELD_BID_EXCHANGE] = letter;
        entry.quote->Change({{IQuote::FIELD_BID, price}, {IQuote::FIELD_BID_SIZE, size}, {IQuote::FIELD_BID_TIME, kHalfPastTen}});
        entry.Update();
    }
    std::vector<std::string> Bids(int16_t field) const {
        std::vector<std::string> texts;
        for (char text[32]; set->GetBidRecString(int32_t(texts.size()), field, text, sizeof text);) texts.push_back(text);
        return texts;
    }
    bool WaitUntilTold(int side, int position) {
        return PumpFor(10000, [&] { return std::ranges::count(told, std::pair(side, position)) > 0; });
    }
};

} // namespace

TEST_F(Regionals, ValidHalvesStandInTheOrderOfTheChain) {
    EXPECT_THAT(manager.asked, testing::EndsWith("XYZ"));
    Bid("N", 10, 0);
    EXPECT_THAT(told, IsEmpty());
    Bid("P", 10.06, 300);
    Bid("N", 10, 100);
    EXPECT_THAT(told, ElementsAre(std::pair(1, 0), std::pair(1, 0)));
    EXPECT_THAT(Bids(kId), ElementsAre("N", "P"));
    EXPECT_THAT(Bids(kPrice), ElementsAre("10.00", "10.06"));
    EXPECT_THAT(Bids(kTime), ElementsAre("10:30:07", "10:30:07"));
    EXPECT_EQ(set->GetNAsks(), 0);
    char title[64];
    set->GetTitle(title, sizeof title);
    EXPECT_STREQ(title, "XYZ Common Stock - Regionals");

    session.GetOperatorMgr().ReleaseDataManager();
    EXPECT_THAT(manager.quotes["XYZ=N"].listeners, IsEmpty());
}

TEST_F(Regionals, PricesHaveTheUnitThatHoldsThem) {
    Bid("N", 214748.3647, 100);
    Bid("P", 712345.5, 100);
    EXPECT_THAT(Bids(kPrice), ElementsAre("214748.3647", "712345.50"));
    uint32_t units = 0, type = 0;
    ASSERT_TRUE(set->GetBidRecDWord(1, kPrice, &units) && set->GetBidRecDWord(1, kPriceType, &type));
    EXPECT_EQ(PriceToDouble(int32_t(units), uint8_t(type)), 712345.5);
}

TEST_F(Regionals, ArePendingUntilEachHasItsQuote) {
    manager.chainListener->OnChainComplete(nullptr);
    EXPECT_TRUE(set->IsRequestPending());
    for (const char* symbol : {"XYZ=N", "XYZ=P"}) manager.quotes[symbol].quote->Change({{IQuote::FIELD_FULL_SET, 1}});
    EXPECT_FALSE(set->IsRequestPending());
}

TEST_F(Regionals, AQuickChangeAndARowThatDropsOutAreToldAfterThePause) {
    Bid("N", 10, 100);
    Bid("P", 9, 100);
    told.clear();
    Bid("P", 9.5, 50);
    EXPECT_TRUE(WaitUntilTold(kBid, 1));
    uint32_t price = 0, size = 0;
    EXPECT_TRUE(set->GetBidRecDWord(1, kPriceDirection, &price) && set->GetBidRecDWord(1, kSizeDirection, &size));
    EXPECT_EQ(std::pair(int(price), int(size)), std::pair(1, -1));
    Bid("N", 10, 0);
    EXPECT_TRUE(WaitUntilTold(kBid, -1));
    EXPECT_THAT(Bids(kId), ElementsAre("P"));
}
