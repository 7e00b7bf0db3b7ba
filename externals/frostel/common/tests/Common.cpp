#include "externals/frostel/common/Sessions.h"
#include "externals/statlib/Folders.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>

using namespace frostel;
using namespace testing;

static std::optional<MonitorSettings> Load(const std::string& keys, uint32_t process = 1234) {
    EXPECT_TRUE(WriteWholeFile(TempFolder() + "Host.frostel.ini", "[Global Settings]\n" + keys));
    return LoadSettings(TempFolder() + "Host", process);
}

static MonitorSettings FreshSession(const std::string& keys = "") {
    const MonitorSettings settings = *Load("local folder=a;b\n" + keys);
    statlib::DeleteFolderTree(settings.reportRoot);
    EXPECT_TRUE(MakeSessionFolders(settings));
    return settings;
}

TEST(MonitorSettings, AreReadInLowerCaseOverTheirStartValues) {
    EXPECT_FALSE(Load("detect hungs=true"));
    const MonitorSettings plain = *Load("working folder=Zentrik\\Logs\nlogs life time=-5\nsend empty logs=no\nhttp url=http://A/b");
    EXPECT_EQ(plain.workingFolder, AppDataFolder(AppData::Local) + "zentrik\\logs\\1234\\");
    EXPECT_EQ(plain.hostModuleName, "host.exe");
    EXPECT_EQ(plain.uploadUrl, "http://a/b");
    EXPECT_TRUE(plain.logsLifeTime == 28 && plain.sendEmptyLogs && plain.silentReport && !plain.CopiesToDebugger("x"));

    const MonitorSettings set = *Load("working folder=w\nlocal folder=reports\ncrashdb server=http://s/\nhttp url=x\nNO GUI= TRUE \n"
                                      "mail address=a@b\nsilent report=yes\ndebug mode=true\ndebug output filter=-*; + one");
    EXPECT_EQ(set.sentFolder, TempFolder() + "reports\\Sent\\");
    EXPECT_EQ(set.uploadUrl, "http://s/2.0/upload");
    EXPECT_FALSE(set.guiAllowed || set.MailEnabled() || set.silentReport || set.CopiesToDebugger("two"));
    EXPECT_TRUE(set.CopiesToDebugger("One"));
    EXPECT_TRUE(Load("local folder=r\ndebug mode=true\ndebug output filter=-one;*")->CopiesToDebugger("one")); // an invalid filter

    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Zentrik\\Frostel") && key.SetDword("DebugMode", 0) == kRegOk);
    EXPECT_FALSE(Load("local folder=r\ndebug mode=true")->debugMode);
    EXPECT_EQ(key.DeleteValue("DebugMode"), kRegOk);
}

TEST(EventLogs, WriteTablesAndPlainTexts) {
    const MonitorSettings settings = FreshSession("ignore logs=x, Noisy.csv");
    EventLogs logs(settings);
    for (const uint32_t flags : {3, 256 + 4}) EXPECT_EQ(logs.DefineLogFile("bad", flags), kNoLog);
    EXPECT_EQ(logs.DefineLogFile("noisy", 1), kNoLog);
    EXPECT_FALSE(logs.WriteLogRecord(kNoLog, {.message = u"x"}));

    const int64_t table = logs.DefineLogFile(" Host ", 237), small = logs.DefineLogFile("small", 0),
                  plain = logs.DefineLogFile("p", 256 + 8);
    EXPECT_EQ(logs.DefineLogFile("host", 0), table);
    EXPECT_TRUE(logs.WriteLogRecord(small, {.message = std::u16string(10000, u'x')}));
    EXPECT_TRUE(logs.WriteLogRecord(plain, {.message = u"a;"}) && logs.WriteLogRecord(plain, {.message = u"b\n"}));
    EXPECT_TRUE(logs.WriteLogRecord(table, {u"mod", 0xAB, u"file", u"fun", 7, u"a;b\r\n\"\u20AC\U0001F600"}));
    EXPECT_THAT(FileText(logs.GetLogName(table)),
                AllOf(StartsWith("\xEF\xBB\xBFTime Stamp;Record ID;Module name;Function name;Source Line;Thread ID;This;Message\r\n"),
                      EndsWith(Format(";2;mod;fun;7;0x%x;000000AB;a,b  '\xE2\x82\xAC\xF0\x9F\x98\x80\r\n", CurrentThreadId()))));
    EXPECT_EQ(Split(FileText(logs.GetLogName(small)), '\n')[1].size(), 7999u);
    EXPECT_EQ(FileText(logs.GetLogName(plain)), "\xEF\xBB\xBF"
                                                "a;b\r\n");
}

TEST(Sessions, OnlyEndedOnesWithADumpAreReported) {
    const MonitorSettings settings = FreshSession("send empty logs=false");
    const auto leave = [&](const std::string& name, uint32_t dumps) {
        auto marker = std::make_unique<CHeldFile>();
        EXPECT_TRUE(CreateFolders(settings.reportRoot + name) && marker->Create(settings.reportRoot + name + "\\" + kMarkerFile));
        EXPECT_EQ(WriteMarker(*marker, 0) + WriteMarker(*marker, dumps), 0);
        return marker;
    };
    leave("111", 0);
    leave("222", kSnapshot);
    const auto running = leave("333", kAssertion);
    leave("1234", kCrash);
    ASSERT_TRUE(MakeSessionFolders(settings)); // the number of the process has come again

    const std::vector<std::string> found = FindIncorrectSessions(settings);
    EXPECT_FALSE(FileExists(settings.reportRoot + "111"));
    const std::string archive = WriteReportArchive(settings, found).value();
    EXPECT_THAT(PathTail(archive), MatchesRegex("__host.exe____[0-9_]{23}.zip"));
    EXPECT_EQ(Shell("unzip -Z1 " + Quoted(archive)), "1234-1\\pelmor.file\n222\\pelmor.file\n");
}

TEST(Sessions, FolderStaysWhileItHoldsSomethingToReport) {
    const struct {
        const char* name;
        SessionState state;
        bool folder, marker;
        size_t archives;
        const char* keys = "";
    } cases[] = {
        {"nothing happened", {}, false, false, 1},
        {"a hang that passed", {kSnapshot}, false, false, 1},
        {"a failed check", {kAssertion}, true, true, 1},
        {"a hang after the start-up archive", {kSnapshot, true}, true, true, 0},
        {"nothing after the start-up archive", {0, true}, false, false, 0},
        {"a delivered crash", {kCrash | kAssertion, true, true, ReportState::Sent}, false, false, 0},
        {"a cancelled crash", {kCrash, false, false, ReportState::KeptForNextStart}, true, true, 1},
        {"test mode", {}, true, false, 1, "test mode=true"},
    };
    for (const auto& row : cases) {
        const MonitorSettings settings = FreshSession(row.keys);
        EventLogs logs(settings);
        logs.WriteInternal("open");
        CHeldFile marker;
        ASSERT_TRUE(marker.Create(settings.workingFolder + kMarkerFile));
        MonitorSessionEnd(settings, row.state, logs, marker);
        EXPECT_EQ(FileExists(settings.workingFolder), row.folder) << row.name;
        EXPECT_EQ(FileExists(settings.workingFolder + kMarkerFile), row.marker) << row.name;
        EXPECT_EQ(FindFiles(settings.sentFolder + "*").size(), row.archives) << row.name;
    }
}
