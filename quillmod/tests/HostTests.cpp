// Hosts run as programs, over the real data-access library, the data-manager program and the sample market.
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"
#include "quillmod/tests/MarketTime.h"
#include "tests/support/SampleRoad.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

constexpr int64_t kMorning = 1456844400; // 1 March 2016, 10:00 in New York

TEST(Host, SeesQuotesMove) {
    const SampleRoad road(kMorning, 40);
    CProcess watch;
    ASSERT_TRUE(watch.Start({.commandLine = Format("watch %s 3 XYZ IBM $INDU ZZX", road.kQuoteServer), .output = true}));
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

// Every kind of bars, ticks and chains among hundreds of quotes.
class Crowd : public testing::Test {
protected:
    void Start(int symbols) {
        m_symbols = symbols;
        ASSERT_TRUE(m_host.Start({.commandLine = Format("crowd %d 500", symbols), .output = true}));
        while (m_output.find("begun\n") == m_output.npos) {
            ASSERT_FALSE(m_host.Wait(5)) << m_output;
            m_output += m_host.ReadAvailable();
        }
    }
    void ExpectAllServed() {
        ASSERT_TRUE(m_host.Wait(110000));
        EXPECT_EQ(m_output + m_host.ReadAvailable(),
                  Format("begun\nquotes %d\nbars %d\nticks %d\nchains 4\n", m_symbols, m_symbols * 4 / 5, m_symbols / 5));
        EXPECT_EQ(m_host.ExitCode(), 0);
    }
    SampleRoad m_road{kMorning, 3};

private:
    int m_symbols = 0;
    CProcess m_host;
    std::string m_output;
};

TEST_F(Crowd, IsServedAsPromised) {
    Start(500);
    ExpectAllServed();
}

TEST_F(Crowd, IsServedWhenAnswersComeLateAndInSmallParts) {
    const std::pair<const char*, const char*> disturbances[] = {{"delay", "200"}, {"part", "20"}};
    for (const auto& [key, value] : disturbances) EXPECT_TRUE(WritePrivateProfileString("test", key, value, "tolbrin.ini"));
    Start(100);
    ExpectAllServed();
    for (const auto& [key, value] : disturbances) DeletePrivateProfileKey("test", key, "tolbrin.ini");
}

TEST_F(Crowd, IsServedWhenTheMarketDiesMeanwhile) {
    Start(200);
    m_road.market.Kill();
    LetPass(2);
    m_road.market.Start();
    ExpectAllServed();
}

} // namespace
