#include "client/bridge/ChainFilter.h"

#include "ECommon/Globals.h"

#include <gmock/gmock.h>

// Contracts are named by month, strike and side.
TEST(ChainFilter, KeepsWhatTheRequestNames) {
    std::vector<ChainContract> chain;
    for (const int expiry : {20130118, 20120420, 20120316, 20140117})
        for (const int strike : {50, 40, 45})
            for (const char side : {'P', 'C'})
                chain.push_back({std::to_string(expiry / 100 % 10000) + side + std::to_string(strike), expiry, double(strike), side});

    const struct {
        const char* argument;
        std::vector<std::string> expected;
    } cases[] = {
        {"XYZ,45,45,Calls", {"1203C45", "1204C45", "1301C45", "1401C45"}},
        {"XYZ,50,,Puts,,,,3,", {"1203P50", "1204P50", "1301P50", "1401P50"}},
        {"XYZ,,40,Calls,10000000000000000000", {"1401C40"}}, // later than a year
        {"XYZ,,40,Calls,01000000000000000000", {"1203C40", "1204C40", "1301C40"}},
        {"XYZ,,40,Calls,00100000000000000000", {"1301C40"}}, // January
        {"XYZ,,40,Calls,00000000000000010000", {"1204C40"}}, // the second closest month
        {"XYZ,*,*,[Any],00000000000000100000,4,0,3,", {"1203C40", "1203P40", "1203C45", "1203P45", "1203C50", "1203P50"}},
        {"XYZ,,,[Any],00000000000000100000,0,44,3,",
         {"1203C40", "1203P45", "1203P50", ";C_1203C45_45_9_44_1", ";C_1203C40_40_9_44_4", ";C_1203C50_50_9_44_6", ";P_1203P45_45_9_44_1",
          ";P_1203P40_40_9_44_4", ";P_1203P50_50_9_44_6", ";C_1204C45_45_44_44_1", ";C_1204C40_40_44_44_4", ";C_1204C50_50_44_44_6",
          ";P_1204P45_45_44_44_1", ";P_1204P40_40_44_44_4", ";P_1204P50_50_44_44_6"}},
    };
    CGlobals globals;
    for (const auto& row : cases) EXPECT_EQ(ChainFilter(row.argument).Select(chain, 20120307), row.expected) << row.argument;
    const ChainFilter near("XYZ,,,,,1,44");
    EXPECT_THAT(near.Select(chain, 20120309), testing::Contains(";C_1203C45_45_7_44_1"));
    EXPECT_THAT(near.Select(chain, 20120310), testing::Contains(";C_1204C45_45_41_44_1")); // March has less than a week left
    EXPECT_THAT(near.Select(chain, 20140117), testing::Contains(";C_1401C45_45_1_44_1"));  // the last day of the last month
    for (ChainContract& contract : chain) contract.onNextFuture = contract.expiry > 20120316;
    EXPECT_THAT(near.Select(chain, 20120315), testing::AllOf(testing::Contains("1203C45"), testing::Not(testing::Contains("1204C45")),
                                                             testing::Contains(";C_1204C45_45_36_0_1")));
    globals.m_nChain_SizeLimit = 2;
    EXPECT_EQ(ChainFilter("XYZ").Select(chain, 20120307).size(), 2u);
    EXPECT_EQ(ChainFilter("NYSE:XYZ,1").GetRoot(), "XYZ");
    EXPECT_TRUE(ChainFilter("XYZ,,,,,1,44").Select({}, 20120307).empty());
}
