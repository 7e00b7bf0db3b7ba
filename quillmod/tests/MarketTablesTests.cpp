#include "quillmod/tables/MarketTables.h"

#include "platform/core/include/SuiteFolder.h"
#include "quillmod/tables/SplitTable.h"
#include "quillmod/tables/TagFile.h"
#include "quillmod/tests/TableFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

TEST(MarketTables, MontageTablesShareAFile) {
    const std::string exchanges = "<MontageVirtualExchanges><MontageVirtualExchange><VirtualExchange>NYS</VirtualExchange><!-- x "
                                  "--><ActualExchange>OLD</ActualExchange>"
                                  "<ActualExchange>NYSE,ARCA</ActualExchange></MontageVirtualExchange></MontageVirtualExchanges>";
    const std::string sources = "<MontageSourcesInLots><Source>ISLD</Source><source>BTRD</source></MontageSourcesInLots>";
    for (const std::string& text : {exchanges + sources, sources + exchanges}) {
        std::map<std::string, std::string, std::less<>> actual{{"stale", ""}};
        std::set<std::string, std::less<>> inLots;
        EXPECT_TRUE(ReadMontageExchanges(text, actual) && ReadSourcesInLots(text, inLots));
        EXPECT_THAT(actual, ElementsAre(Pair("NYS", "NYSE,ARCA")));
        EXPECT_THAT(inLots, ElementsAre("BTRD", "ISLD"));
    }
    std::map<std::string, std::string, std::less<>> actual;
    EXPECT_TRUE(ReadMontageExchanges(exchanges + "<datafields><name", actual)); // another table of the file is torn
    EXPECT_EQ(actual.size(), 1u);
    std::set<std::string, std::less<>> inLots;
    EXPECT_TRUE(ReadSourcesInLots("<MontageSourcesInLots><Source>A</Source></MontageSourcesInLots><Source>B</Source><x>", inLots));
    EXPECT_THAT(inLots, ElementsAre("A")); // a misplaced element ends the table
    EXPECT_FALSE(ReadSourcesInLots("<MontageSourcesInLots><Source>C</Source", inLots));
    EXPECT_THAT(inLots, ElementsAre("A"));
}

TEST(MarketTables, BrokersAndDelaysArePairsOfValues) {
    std::map<int32_t, std::string> names;
    EXPECT_TRUE(ReadTsxBrokerNames("<b><TSXBROKERID>7</TSXBROKERID><tsxbrokerdesc>Harrow & Pell</tsxbrokerdesc>"
                                   "<tsxbrokerid>x</tsxbrokerid><tsxbrokerdesc>None</tsxbrokerdesc></b>",
                                   names));
    EXPECT_THAT(names, ElementsAre(Pair(0, "None"), Pair(7, "Harrow & Pell")));

    std::map<std::string, int32_t> delays;
    EXPECT_TRUE(
        ReadDelayPeriods("<d><ListExchg>A</ListExchg><ListExchg>B</ListExchg><DelayPeriod>20</DelayPeriod><listexchg>C</listexchg></d>",
                         [&](std::string_view name, int32_t minutes) { delays[std::string(name)] = minutes; }));
    EXPECT_THAT(delays, ElementsAre(Pair("A", -1), Pair("B", 20)));
}

TEST(MarketTables, ServicesAreStoredImploded) {
    const TableFolder folder;
    const std::string title = "|STRING|Title|Kvr SERVICE Table 2005|\n";
    const std::string path = folder.WriteImploded(
        "services.tab", title + "|ACODE|x|N|News|2|0|\n|ACODE|x|R|Rest|9|3|\n|BROKEN\n|ACODE|x|Q|Quotes|1|1|\n|ACODE|x||Nameless|3|1|\n");
    ServiceTable services;
    ASSERT_TRUE(services.Load(path, -1));
    EXPECT_EQ(services.GetTitle(), "Kvr SERVICE Table 2005");
    ASSERT_EQ(services.GetItems().size(), 2u);
    EXPECT_EQ(services.GetItems()[0].description, "Quotes");
    EXPECT_EQ(services.GetItems()[1].code, "R");
    ASSERT_TRUE(services.Load(path, 2));
    EXPECT_EQ(services.GetItems().size(), 1u);

    EXPECT_FALSE(services.Load(folder.Write("plain.tab", title), -1));
    EXPECT_FALSE(services.Load(folder.WriteImploded("other.tab", "|STRING|Title|Other|\n"), -1));
    EXPECT_FALSE(services.Load(TableFolder::Path() + "none.tab", -1));
    EXPECT_EQ(services.GetItems().size(), 1u);
    EXPECT_TRUE(FindFiles(TempFolder() + "tab*").empty()); // the expanded tables are gone
}

TEST(MarketTables, DelayCodesHaveSixFields) {
    const TableFolder folder;
    RtDelCodes codes;
    ASSERT_TRUE(ReadRtDelCodes(folder.Write("rt.tab", "# none\n|RTDELCODE|ABC|X|1|2|3|\r\nRTDELCODE|DEF|Y|4|5|6\n|RTDELCODE|GHI||1|2|3|\n"
                                                      "|RTDELCODE|ABC|Z|7|8|9|\n"),
                               codes));
    ASSERT_EQ(codes.size(), 2u);
    EXPECT_EQ(codes["ABC"].text, "Z");
    EXPECT_EQ(codes["DEF"].third, 6);
    EXPECT_FALSE(ReadRtDelCodes(TableFolder::Path() + "none", codes));
    EXPECT_EQ(codes.size(), 2u);
}

TEST(MarketTables, IndexNamesKeepTheirFirstDescription) {
    const TableFolder folder;
    IndexTable table;
    std::string text = "as it was";
    EXPECT_TRUE(table.LoadTabIndexFile(folder.WriteImploded(
        "indices.tab", "|STRING|Index|ABC,First, and only|\n|STRING|Index|ABC,Second|\n|STRING|Other|XYZ,No|\n|STRING|Index|alone|\n")));
    EXPECT_FALSE(table.LookupIndexDescription("XYZ", text));
    EXPECT_EQ(text, "as it was");
    for (const char* symbol : {"ABC", "IDX ABC", "IDX ABC-2"}) {
        EXPECT_TRUE(table.LookupIndexDescription(symbol, text)) << symbol;
        EXPECT_EQ(text, "First, and only");
    }
    EXPECT_TRUE(table.LookupIndexDescription("", text));
    EXPECT_EQ(text, "alone");
    EXPECT_FALSE(table.LoadTabIndexFile(folder.Write("damaged.tab", "no stream")));
    EXPECT_TRUE(table.LookupIndexDescription("ABC", text));
    EXPECT_TRUE(table.LoadTabIndexFile(folder.WriteImploded("indices.tab", "|STRING|Index|ABC,Renamed|\n")));
    EXPECT_TRUE(table.LookupIndexDescription("ABC", text));
    EXPECT_EQ(text, "Renamed");
    EXPECT_FALSE(table.LookupIndexDescription("", text));
    EXPECT_TRUE(FindFiles(TempFolder() + "tab*").empty());
}

TEST(SplitTable, RescalesPricesOfEarlierDays) {
    const TableFolder folder;
    SplitMap splits;
    ASSERT_TRUE(ReadSplitTable(folder.Write("corpacts.tab", "20050307\r\nSTK:XYZ,1/2\nAAA:OTHER,1/3\nbroken,1/2\nA:XYZ,1/0\nA:XYZ,2/\n"
                                                            "20050314\nSTK:XYZ,2/3\n\n20050401\nSTK:XYZ,1/9\n"),
                               splits));
    ASSERT_EQ(splits.size(), 2u);
    const InternalSymbolSplitContainer xyz(splits["XYZ"]), none({});
    ASSERT_EQ(xyz.GetSplitCount(), 2);
    int32_t time, numerator, denominator;
    ASSERT_TRUE(xyz.GetSplit(0, time, numerator, denominator));
    EXPECT_EQ(time, 1110239999); // the last second of 7 March
    EXPECT_EQ(denominator, 2);
    EXPECT_FALSE(xyz.GetSplit(2, time, numerator, denominator) || xyz.GetSplit(-1, time, numerator, denominator));
    const std::pair<int32_t, double> kCases[] = {{0, 10}, {time, 10}, {time + 1, 20}, {time + 8 * 86400, 30}};
    for (const auto& [when, price] : kCases) {
        EXPECT_DOUBLE_EQ(xyz.AdjustValue(30, when), price);
        EXPECT_DOUBLE_EQ(xyz.UnadjustValue(price, when), 30);
        EXPECT_DOUBLE_EQ(none.AdjustValue(30, when), 30);
    }
    double values[] = {30, 60};
    xyz.AdjustValues(values, 2, 0);
    EXPECT_THAT(values, ElementsAre(10, 20));
}

TEST(SplitTable, AWrongDateEndsIt) {
    const TableFolder folder;
    SplitMap splits;
    for (const std::string date : {"2005031", "20390101", "abcdefgh"}) {
        EXPECT_FALSE(ReadSplitTable(folder.Write("corpacts.tab", "20050307\nSTK:XYZ,1/2\n" + date + "\nSTK:ABC,1/2\n"), splits));
        EXPECT_EQ(splits.size(), 1u) << date;
    }
    EXPECT_FALSE(ReadSplitTable(TableFolder::Path() + "none", splits));
    EXPECT_EQ(splits.size(), 1u);
}

} // namespace
