#include "brimlet/base/Settings.h"

#include "brimlet/base/commands.h"
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/tests/RunningBrimlet.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Process.h"
#include "platform/ui/include/TestDriver.h"
#include "tests/support/RecordedShell.h"

#include <gmock/gmock.h>

namespace {

TEST(Settings, DamagedValuesGiveTheDefaults) {
    const RunningBrimlet brimlet;
    ASSERT_TRUE(Profile().WriteString("Ambient", "Limit", "many") && Profile().WriteInt("Ambient", "Hours Back", 99)
                && Profile().WriteInt("Ambient", "Mark Timeout", -5) && Profile().WriteInt("Ambient", "Time Format", 1));
    EXPECT_EQ(GetSettingInt(SettingId::Limit), 200);
    EXPECT_EQ(GetSettingInt(SettingId::HoursBack), 1);
    EXPECT_EQ(GetSettingInt(SettingId::MarkTimeout), 2);
    EXPECT_THAT(GetSettingText(SettingId::TimeFormat), testing::HasSubstr("|"));

    const std::vector<uint8_t> junk(500, 0x7F);
    ASSERT_TRUE(SetSettingBinary(SettingId::Font, junk.data(), junk.size()));
    EXPECT_LE(GetListFont().lfHeight, 200);
    EXPECT_EQ(GetListFont().lfFaceName[31], 0);
}

TEST(Settings, OneNumberNamesAnIntegerAndAText) {
    const RunningBrimlet brimlet;
    SetSettingInt(SettingId::TimeInGmt, 1);
    SetSettingText(SettingId::Keyword, "merger");
    SetSettingInt(SettingId(77), 5);
    EXPECT_EQ(Profile().GetInt("Ambient", "Time In Gmt", 0), 1);
    EXPECT_EQ(Profile().GetString("Ambient", "Keyword"), "merger");
    EXPECT_EQ(Profile().GetInt("Ambient", "#77", 0), 5);
}

TEST(Settings, AHistoryKeepsItsFirstFiftyEntriesOnce) {
    const RunningBrimlet brimlet;
    for (const char* text : {"IBM, MSFT", "IBM", "  X ", " "}) AddToHistory("Sample", HistoryField::Symbol, text);
    EXPECT_EQ(Profile().GetString("Service Defaults", "Symbol Sample"), "IBM,MSFT,X,");
    for (int i = 0; i < 60; ++i) AddToHistory("Sample", HistoryField::Keyword, std::to_string(i));
    EXPECT_EQ(GetHistory("Sample", HistoryField::Keyword).back(), "49");
    EXPECT_TRUE(ClearHistory());
    EXPECT_TRUE(GetHistory("Sample", HistoryField::Symbol).empty());
}

TEST(Settings, TimesOfTodayHaveNoDate) {
    constexpr int64_t kMorning = 1109840700; // 3 March 2005, 9:05 UTC
    RunningBrimlet brimlet;
    CHeaderDoc* document = brimlet.OpenList();
    SetDocSettingInt(*document, SettingId::TimeInGmt, 1);
    EXPECT_EQ(GetSettingInt(SettingId::TimeInGmt), 0);
    EXPECT_EQ(FormatHeadlineTime(kMorning, document), "03 Mar 2005 9:05 AM");
    EXPECT_EQ(FormatHeadlineTime(-1, document), "");
    SetTestClock(kMorning + 3600);
    EXPECT_EQ(FormatHeadlineTime(kMorning, document), "9:05 AM");
    ClearTestClock();
}

TEST(Settings, TimesAreThoseOfTheZoneChosenInTheSuite) {
    constexpr int64_t kMorning = 1109840700, kSummer = 1120208700; // 9:05 UTC
    constexpr int32_t kTokyo = 60;
    const RunningBrimlet brimlet;
    EXPECT_EQ(FormatHeadlineTime(kMorning), "03 Mar 2005 4:05 AM");
    EXPECT_EQ(FormatHeadlineTime(kSummer), "01 Jul 2005 5:05 AM");
    ASSERT_TRUE(CProfile("Zentrik", "Ravolt_6_2_1").WriteBinary("Regional", "Time Zone", &kTokyo, sizeof kTokyo));
    EXPECT_EQ(FormatHeadlineTime(kSummer), "01 Jul 2005 6:05 PM");
}

TEST(Application, RunsWithoutItsLibrary) {
    RunningBrimlet brimlet;
    brimlet.End();
    ASSERT_TRUE(Profile().WriteString("Server", "Path", "missing.dll"));
    std::string told;
    drive::OnNextMessageBox(IDOK, &told);
    ASSERT_TRUE(brimlet.Start());
    EXPECT_EQ(told, "Failed to load server.");
    EXPECT_EQ(brimlet.app->Documents().OpenDocumentFile(RunningBrimlet::kAllHeadlines), nullptr);
    EXPECT_EQ(brimlet.app->Documents().GetOpenDocumentCount(), 0);
}

TEST(Application, OnlineSupportFindsTheMarketOnItsPresentPort) {
    RunningBrimlet brimlet;
    const auto opened = RecordShell();
    const std::string note = RunFolder() + "market";
    ASSERT_TRUE(SetSettingText(SettingId::SupportPage, "http://*.localhost/service"));
    ASSERT_TRUE(WriteWholeFile(note, Format("[market]\nprocess=%u\nline=4711\n", CurrentProcessId())));
    AfxGetMainWnd()->SendMessage(WM_COMMAND, ID_ONLINE_SUPPORT);
    DeleteFile(note);
    EXPECT_TRUE(Soon([&] { return opened() == "http://127.0.0.1:4711/service\n"; })) << opened();
}

} // namespace
