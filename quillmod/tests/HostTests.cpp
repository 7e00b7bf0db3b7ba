// Hosts run as programs, over the real data-access library and the sample market.
#include "platform/core/include/Clock.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/SampleSuite.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

constexpr int64_t kMorning = 1456844400; // 1 March 2016, 10:00 in New York

TEST(Host, SeesQuotesMove) {
    InstallSampleSuite();
    MarketProcess market(kMorning, 40);
    CProcess watch;
    ASSERT_TRUE(watch.Start({.commandLine = "watch " + market.DataServer() + " 2 XYZ IBM $INDU ZZX", .output = true}));
    ASSERT_TRUE(watch.Wait(30000));
    EXPECT_EQ(watch.ExitCode(), 0);
    std::map<std::string, std::set<std::string>> prices;
    const std::string output = watch.ReadAvailable();
    for (const std::string& line : Split(output, '\n', false)) {
        const std::vector<std::string> columns = Split(line, '\t');
        if (columns.size() > 1) prices[columns[0]].insert(columns[1]);
    }
    for (const char* symbol : {"XYZ", "IBM", "$INDU"}) EXPECT_GT(prices[symbol].size(), 2u) << symbol << "\n" << output;
    EXPECT_EQ(prices["ZZX"], (std::set<std::string>{"error 4097"})) << output;
}

TEST(Host, FollowsHundredsOfSymbols) {
    InstallSampleSuite();
    MarketProcess market(kMorning, 10);
    CProcess crowd;
    const uint64_t begun = TickCount64();
    ASSERT_TRUE(crowd.Start({.commandLine = "crowd 500 2000", .output = true}));
    ASSERT_TRUE(crowd.Wait(100000));
    std::printf("%llu ms\n%s", (unsigned long long)(TickCount64() - begun), crowd.ReadAvailable().c_str());
    EXPECT_EQ(crowd.ExitCode(), 0);
}

} // namespace
