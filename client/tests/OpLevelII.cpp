// How an order book takes its records in.
#include "client/include/LevelIISet.h"
#include "client/transport/Messages.h"
#include "client/transport/TradeCompression.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Books : testing::Test, ILevelIISetSink {
    ScriptedSession session;
    std::unique_ptr<LevelIISet> set;
    std::vector<std::vector<int>> calls;
    void OnChange(LevelIISet*, int code, int side, int32_t position, int32_t flags) override {
        calls.push_back({code, side, position, flags});
    }

    Books() {
        session.AddSymbol("NYSE:XYZ");
        set.reset(session.GetOperatorMgr().CreateLevelIISet("XYZ"));
        set->SetSink(this);
        set->Init();
    }
    Operator& Op() { return *session.GetOperatorMgr().FindOperator(1); }
    static ETrade Row(uint32_t id, int price, uint32_t size, int side = kTradeBid) {
        ETrade row;
        row.SetETime(3234316500u);
        row.yPriceType = 12;
        row.wFlags = uint16_t(side);
        row.dwCoExg = id;
        row.lPrice = price;
        row.dwSize = size;
        return row;
    }
    void Change(const ETrade& row) { Op().OnMsgDataRcv(KWOMSG_BASALE, &row, sizeof row); }
    void SendPart(uint8_t part, const std::vector<ETrade>& rows) {
        DepthAnswer answer;
        answer.part = part;
        const std::vector<uint8_t> records = rows.empty() ? std::vector<uint8_t>() : EncodeTrades(rows);
        answer.trades = records;
        const std::vector<uint8_t> bytes = answer.Bytes();
        Op().OnMsgDataRcv(KWOMSG_LEVELII_INFO, bytes.data(), uint32_t(bytes.size()));
    }
    std::vector<uint32_t> Bids(int16_t field = 3) const {
        std::vector<uint32_t> values(size_t(set->GetNBids()));
        for (size_t i = 0; i < values.size(); ++i) set->GetBidRecDWord(int32_t(i), field, &values[i]);
        return values;
    }
    std::vector<std::vector<int>> Take() { return std::exchange(calls, {}); }
};

} // namespace

TEST_F(Books, RowsMoveToTheEndWhenTheyChange) {
    EXPECT_EQ(session.requests.back().kind, "depth");
    EXPECT_TRUE(set->IsRequestPending());
    SendPart(0, {});
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_THAT(Take(), IsEmpty());
    SendPart(0xFF, {Row(3, 998, 100), Row(2, 999, 100), Row(9, 1001, 100, kTradeAsk), Row(1, 1000, 100)});
    EXPECT_THAT(Take(), ElementsAre(ElementsAre(1, 0, 0, 0)));
    EXPECT_THAT(Bids(), ElementsAre(1, 2, 3)); // the last record first
    EXPECT_EQ(set->GetNAsks(), 1);

    const struct {
        ETrade row;
        std::vector<int> notice;
        std::vector<uint32_t> order;
    } steps[] = {
        {Row(1, 1000, 200), {2, 1, 2, 4}, {2, 3, 1}},    // another size
        {Row(1, 999, 200), {2, 1, 2, 2}, {2, 3, 1}},     // another price
        {Row(2, 999, 100), {2, 1, 2, 0}, {3, 1, 2}},     // the same once more
        {Row(4, 997, 100), {2, 1, 3, 63}, {3, 1, 2, 4}}, // a new one
        {Row(3, 998, 0), {2, 1, -1, 0}, {1, 2, 4}},      // gone
        {Row(7, 998, 0), {2, 1, -1, 0}, {1, 2, 4}},      // never was
        {Row(1, 5, 5, 0), {2, 0, -1, 0}, {1, 2, 4}},     // no side
    };
    for (const auto& step : steps) {
        Change(step.row);
        EXPECT_THAT(Take(), ElementsAre(step.notice));
        EXPECT_EQ(Bids(), step.order);
    }
    EXPECT_THAT(Bids(7), ElementsAre(uint32_t(-1), 0, 0)); // the price fell
}

TEST_F(Books, ChangesWaitWhileABookArrivesInParts) {
    SendPart(0, {Row(1, 1000, 100)});
    Change(Row(1, 1000, 700));
    EXPECT_THAT(Bids(2), ElementsAre(100));
    SendPart(0xFF, {Row(2, 999, 100)});
    EXPECT_THAT(Bids(), ElementsAre(2, 1));
    EXPECT_THAT(Bids(2), ElementsAre(100, 700));

    Take();
    SendPart(0, {});
    EXPECT_EQ(set->GetNBids(), 0);
    EXPECT_THAT(Take(), ElementsAre(ElementsAre(1, 0, 0, 0))); // a book that has become empty
    char text[32];
    EXPECT_FALSE(set->GetBidRecString(0, 1, text, sizeof text));
}

TEST_F(Books, TimesOfEarlierDaysShowTheirDate) {
    ETrade today = Row(session.GetMarketMakerId("HRPL"), 1000, 1500), before = Row(2, 999, 100);
    today.ySeconds = 7;
    before.SetETime(ETime(3234316500u) - ETime(ETime::kDay));
    SendPart(0xFF, {before, today});
    const std::pair<int, std::vector<std::string>> cases[] = {{0, {"10:30:07", "10.00", "1.50K", "HRPL"}},
                                                              {1, {"12/24 10:30", "9.99", "100", "?"}}};
    for (const auto& [row, texts] : cases)
        for (int16_t field = 0; field < 4; ++field) {
            char text[32] = {};
            EXPECT_TRUE(set->GetBidRecString(row, field, text, sizeof text));
            EXPECT_EQ(text, texts[size_t(field)]);
        }
}
