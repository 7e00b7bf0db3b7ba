// Hot lists, sectors and server-defined fields from a running market, as hosts get them.
#include "client/operators/lists/OpTopList.h"
#include "client/web/WebData.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/SourcePath.h"

#include <gmock/gmock.h>

namespace {

constexpr DWORD kPatience = 30000;
constexpr int64_t kAfterTheClose = SampleRoad::kWednesdayAtEleven + 9 * 3600;

std::string TextOf(const SnapshotSet& quote, int16_t field) {
    char text[256];
    return quote.FillBuff(field, text, sizeof text) ? text : "";
}

} // namespace

TEST(OpTopList, TheServicesClockIsPacificByTheOldRule) {
    EXPECT_EQ(PacificToUtc(1341144000) - 1341144000, 7 * 3600); // 1 July 2012
    EXPECT_EQ(PacificToUtc(1332244800) - 1332244800, 8 * 3600); // 20 March 2012
}

TEST(LiveWebData, AHotListUnderItsOldNameAgreesWithTheQuotes) {
    if (RunsInOwnProcess()) return;
    const SampleRoad road(kAfterTheClose);
    ClientHost host(road.kQuoteServer);
    ASSERT_TRUE(host.Connect());
    const std::unique_ptr<TopListSet> list(pArkwellClient->CreateTopListSet("US Stocks Point Losers"));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return list->GetNRecs() == 100; }));
    char title[260];
    ASSERT_TRUE(list->GetTitle(title, sizeof title));
    EXPECT_THAT(title, testing::StartsWith("US Stocks Point Losers at 20:")); // in New York, wherever the computer is
    EXPECT_LE(ParseDouble(list->GetString(0, 1)), ParseDouble(list->GetString(99, 1)));
    EXPECT_FALSE(list->GetString(0, 3));

    const std::unique_ptr<SnapshotSet> quote(pArkwellClient->CreateSnapshotSet(list->GetString(0, 0)));
    quote->Init();
    double net = 0;
    ASSERT_TRUE(PumpFor(kPatience, [&] { return quote->GetDouble(Snap::Net, &net); }));
    EXPECT_EQ(Format("%.2f", net), list->GetString(0, 1));
}

TEST(LiveWebData, EveryDefinedFieldHasAValueAndADeletedSetGivesItsFieldsBack) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    host.globals.m_TableFiles.back().tablePath = SourcePath("market/tables/PelText/misc.tab");
    ASSERT_TRUE(host.Connect());
    std::vector<QuoteSheetField> fields;
    pArkwellClient->getServerDefinedFields(fields);
    ASSERT_EQ(fields.size(), 56u);
    std::unique_ptr<SnapshotSet> quote(pArkwellClient->CreateSnapshotSet("NYSE:IBM"));
    quote->Init();
    for (const QuoteSheetField& field : fields) quote->SubscribeServerDefinedField(field.fieldId);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !TextOf(*quote, fields[0].fieldId).empty(); }));

    std::map<std::string, std::string> texts;
    for (const QuoteSheetField& field : fields) {
        EXPECT_NE(texts[field.name] = TextOf(*quote, field.fieldId), "") << field.name;
        EXPECT_NE(TheWebData().fields.field(field.fieldId)->kind, ServerDefinedFields::ValueKind::Unknown) << field.name;
    }
    EXPECT_EQ(texts["Sector"], "Technology");
    EXPECT_THAT(texts["Volume, 10 Day Average"], testing::MatchesRegex("[0-9]+[.][0-9]{2}M"));
    EXPECT_THAT(texts["Dividend, Previous Ex-Date"], testing::MatchesRegex("../../201[12]"));

    SetTestClock(Now() + 3600);
    EXPECT_FALSE(TheWebData().fields.provider().buildRequestUrls().empty());
    quote.reset();
    EXPECT_TRUE(TheWebData().fields.provider().buildRequestUrls().empty());
}

TEST(LiveWebData, AnIndustryIsAskedForUntilTheServerAnswers) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    const auto create = [](const char* text) { return std::unique_ptr<SymbolSet>(pArkwellClient->CreateSymbolSet(text)); };
    ASSERT_TRUE(PumpFor(kPatience, [&] { return create("IndustryGroups,Sectors")->GetNSymbols() == 10; }));
    EXPECT_STREQ(create("IndustryGroups,Industries,Energy")->GetString(0, 1), "Oil & Gas");
    EXPECT_FALSE(create("IndustryGroups,Alchemy"));

    ASSERT_TRUE(WritePrivateProfileString("ArkwellClient", "ContentServerAddress", "127.0.0.1:1", "ArkwellClient.ini"));
    TheWebIntervals() = {20, 20, 20, 20, 20};
    const auto members = create("IndustryGroups,Computers");
    EXPECT_FALSE(PumpFor(300, [&] { return !members->IsRequestPending(); }));
    ASSERT_TRUE(DeletePrivateProfileKey("ArkwellClient", "ContentServerAddress", "ArkwellClient.ini"));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !members->IsRequestPending(); }));
    std::vector<std::string> symbols;
    for (uint32_t i = 0; i < members->GetNSymbols(); ++i) symbols.emplace_back(members->GetString(int32_t(i), 0));
    EXPECT_THAT(symbols, testing::Contains("IBM"));
}
