#include "quillmod/plugins/continuous/ContractBars.h"

#include "platform/core/include/Text.h"
#include "quillmod/tests/PastFeedTest.h"

namespace {

TEST_F(PastFeedTest, OneQuoteTellsTheDetailOfAChain) {
    Start();
    ContractBars::Detail detail;
    const auto tell = [&](BarSet& bars, int error) { log.push_back(Format("%d bars, %d", bars.GetCount(), error)); };
    ContractBars older(manager, detail, tell), newer(manager, detail, tell);
    const auto ask = [&](ContractBars& bars, const char* contract) {
        bars.Ask({.contract = contract, .start = kNoon - 5 * 86400, .end = kNoon});
    };
    const auto answer = [&](const char* contract) {
        const auto call = LastCall("RequestHistoryDates");
        EXPECT_EQ(call.text, contract);
        SendDays(call.id, {{20120305, 1, 4, 0.5, 2, 100}, {20120306, 1, 4, 0.5, 2, 100}});
        return call.options;
    };

    ask(older, "ES Z2011"); // expired: its quote never comes, so the next one is asked too
    PassTime(CBarService::kQuoteTimeout);
    EXPECT_EQ(answer("ES Z2011"), "");
    ask(newer, "ES H2");
    EXPECT_EQ(LastCall("RequestHistoryDates").text, "ES Z2011");
    SendImage(FakeRecords().Char(1, 'H').Text(13, "ES H2").Text(198, "USD").End());
    EXPECT_EQ(answer("ES H2"), "USD");

    const size_t quotes = tolbrin.Calls("Request").size();
    ask(older, "ES U2011");
    EXPECT_EQ(answer("ES U2011"), "USD");
    EXPECT_EQ(tolbrin.Calls("Request").size(), quotes);
    EXPECT_THAT(log, testing::ElementsAre("2 bars, 0", "2 bars, 0", "2 bars, 0"));
}

} // namespace
