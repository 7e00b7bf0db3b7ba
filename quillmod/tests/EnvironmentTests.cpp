#include "platform/core/include/Bus.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/AppSettings.h"
#include "quillmod/include/ProxyPassword.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/plugins/continuous/RollPreferences.h"
#include "quillmod/tests/TableFolder.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/SampleSuite.h"
#include "tests/support/TestHome.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>

using LibraryEnvironment = class Environment; // the layer has a function of that name

namespace {

TEST(EnvironmentStart, TellsTheDataAccessLibraryWhoStartsIt) {
    const struct {
        const char *name, *text;
        uint32_t flags;
        int code;
        const char *sentName, *sentText;
    } kCases[] = {
        {"watch", "", 0, 175, "watch", ""},
        {"A name of 20 letters", "sixsix", kStartOtherCode, 1001, "A name of 20", "sixs"},
        {"A name of 20 letters", "x", kStartNoDataManager, 175, "'A name of 2", "x"},
    };
    for (const auto& c : kCases) {
        FakeTolbrin tolbrin;
        LibraryEnvironment environment(c.name, 666, c.text, 20050315, c.flags);
        EXPECT_TRUE(environment.Start());
        const FakeTolbrin::Call call = tolbrin.Calls("Attach").at(0);
        EXPECT_EQ(call.mode, c.code);
        ByteReader identity(call.text);
        EXPECT_EQ(identity.Text(14), c.sentName);
        EXPECT_EQ(identity.U16(), 666);
        EXPECT_EQ(identity.U8(), 3);
        EXPECT_EQ(identity.U8(), 15);
        EXPECT_EQ(identity.U16(), 2005);
        EXPECT_EQ(identity.Text(6), c.sentText);
    }
}

TEST(EnvironmentStart, HandsOverTheProxyOnlyWhenThereIsOne) {
    FakeTolbrin tolbrin;
    LibraryEnvironment environment("watch", 1, "", 20050315, 0);
    CRegKey::DeleteTree(kRegMachine, "Software\\Kvr");
    EXPECT_FALSE(environment.ApplyProxySettings());
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegMachine, "Software\\Kvr"));
    EXPECT_EQ(key.SetDword("UseProxy", 0), kRegOk);
    EXPECT_TRUE(environment.ApplyProxySettings());
    EXPECT_TRUE(tolbrin.Calls("SetProxy").empty());

    EXPECT_EQ(key.SetDword("UseProxy", 1), kRegOk);
    EXPECT_FALSE(environment.ApplyProxySettings());
    const auto store = [&](std::string password) {
        std::vector<uint8_t> packed(password.size() * 2 + 100);
        const int size = ProxyPassword::CompressBuffer(reinterpret_cast<const uint8_t*>(password.data()), packed.data(), 1,
                                                       int32_t(password.size()), int32_t(packed.size()));
        EXPECT_EQ(key.SetBinary("ProxyPassword", packed.data(), size_t(size)), kRegOk);
    };
    EXPECT_EQ(key.SetText("ProxyHostName", "proxy.localhost"), kRegOk);
    EXPECT_EQ(key.SetDword("ProxyPort", 8080), kRegOk);
    EXPECT_EQ(key.SetText("ProxyUserName", "me"), kRegOk);
    store("secret");
    EXPECT_TRUE(environment.ApplyProxySettings());
    const FakeTolbrin::Call call = tolbrin.Calls("SetProxy").at(0);
    EXPECT_EQ(call.text, "proxy.localhost");
    EXPECT_EQ(call.value, 8080);
    EXPECT_EQ(call.mode, 5);
    EXPECT_EQ(call.options, "me secret");
    store(std::string(1024, 'x'));
    EXPECT_FALSE(environment.ApplyProxySettings());
    CRegKey::DeleteTree(kRegMachine, "Software\\Kvr");
}

TEST(EnvironmentStart, WithoutEnvironmentThereAreNoManagers) {
    FakeTolbrin tolbrin;
    EXPECT_EQ(Quillmod::CreateInstance("a"), nullptr);
    EXPECT_EQ(Quillmod::GetInstance("a"), nullptr);
    Quillmod::DestroyInstance(nullptr);
    Quillmod::Shutdown();
    tolbrin.SetResult("Attach", tolbrin::kRefused);
    EXPECT_EQ(Quillmod::Init("watch", 666, "", 20050315, 0), 0);
    EXPECT_EQ(Quillmod::CreateInstance("a"), nullptr);
}

TEST(EnvironmentTables, ARunningLibraryTakesOverWhatChanges) {
    FakeTolbrin tolbrin;
    InstallSampleSuite();
    const TableFolder folder;
    std::filesystem::copy(InstallFolder() + "sample", TableFolder::Path(),
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
    ASSERT_NE(Quillmod::Init("watch", 666, "", 20050315, kStartNoDataManager | kStartOwnIniFile), 0);
    IMarketInfo* const market = Quillmod::CreateInstance("")->GetMarketInfo();
    const auto description = [&] {
        char text[64];
        market->GetSpecDescription("XYZ", text, sizeof text);
        return std::string(text);
    };
    const std::string before = description();
    EXPECT_NE(before, "");
    EXPECT_EQ(market->GetMinimumTick("XYZ"), 0.01);

    std::string specs;
    ASSERT_TRUE(ReadWholeFile(TableFolder::Path() + "PelText/Specs.tab", specs));
    folder.Write("PelText/Specs.tab", specs + "|SpecInstrument|XYZ|Renamed||FL3|NYSE|\n");
    EXPECT_TRUE(PumpFor(10000, [&] { return description() == "Renamed"; }));

    folder.Write("PelText/Specs.tab", "to");
    EXPECT_FALSE(PumpFor(300, [&] { return description() != "Renamed"; }));
    folder.Write("PelText/Specs.tab", specs);
    EXPECT_TRUE(PumpFor(10000, [&] { return description() == before; }));
    Quillmod::Shutdown();
}

TEST(EnvironmentTables, TheLogTellsWhichAreDamaged) {
    if (RunsInOwnProcess()) return; // switches are read once
    InstallSampleSuite();
    const TableFolder folder;
    folder.Write("Specs.tab", "|SpecClass|All|All|.*|FL2|NYSE|");
    folder.Write("calendars.tab", "");
    folder.Write("KvrExgMap.tab", "<KvrExchange");
    ASSERT_TRUE(WritePrivateProfileString("LogCon", "Enabled", "1", "daskel.ini"));
    CHKCUAppSettings("Zentrik", "LogCon").SetInt("Quillmod\\Filtertrace", "Enabled", 1);
    FakeTolbrin tolbrin;
    ASSERT_NE(Quillmod::Init("watch", 666, "", 20050315, kStartNoDataManager), 0);
    folder.Write("user-rollprefs.tab", "<ROLLPREFERENCES version=\"1\">\n<ROLL>\n</ROLLPREFERENCES>");
    for (const std::string& rules : {TableFolder::Path(), TableFolder::Path() + "none"}) {
        RollPreferencesFolder() = rules;
        RollPreferenceFiles().Find("ES", "");
    }
    Quillmod::Shutdown();
    std::string log;
    EXPECT_TRUE(ReadWholeFile(TempFolder() + "quillmoddebug.log", log));
    for (const char* line :
         {"KvrExgMap.tab is missing or damaged\n", "user-rollprefs.tab, line 2: a ROLL wants a rollid\n", "none, does not exist\n"})
        EXPECT_NE(log.find(line), log.npos) << line << log;
}

// A script in place of the program: it tells its arguments and is gone before it was ever ready.
TEST(DataManagerStart, UsesTheFolderOfTheIniFileUnlessTheProgramRuns) {
    const std::string folder = TestHome::Folder() + "program files/", said = folder + "said";
    std::filesystem::create_directories(folder);
    EXPECT_TRUE(WriteWholeFile(folder + "daskel", "#!/bin/sh\necho \"$@\" > '" + said + "'\n"));
    std::filesystem::permissions(folder + "daskel", std::filesystem::perms::owner_all);

    for (const std::string& path : {folder, folder.substr(0, folder.size() - 1)}) {
        std::filesystem::remove(said);
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", "startpath", path, "daskel.ini"));
        LibraryEnvironment environment("watch", 1, "", 20050315, kStartHidden | kStartDebug);
        EXPECT_FALSE(environment.StartDataManagerProcess(0));
        std::string arguments;
        EXPECT_TRUE(ReadWholeFile(said, arguments));
        EXPECT_EQ(arguments, "HIDE DEBUG\n");
    }

    std::filesystem::remove(said);
    EXPECT_TRUE(LibraryEnvironment("watch", 1, "", 20050315, kStartNoDataManager).StartDataManagerProcess(0));
    CMsgWnd frame;
    frame.CreateMessageWindow("AfxFrameOrView42", "Zentrik Data Manager");
    PublishWindow({frame.m_hWnd, "AfxFrameOrView42", "Zentrik Data Manager"});
    EXPECT_TRUE(LibraryEnvironment("watch", 1, "", 20050315, 0).StartDataManagerProcess(0));
    WithdrawWindow(frame.m_hWnd);
    EXPECT_FALSE(FileExists(said));
    EXPECT_TRUE(WritePrivateProfileString("DASKEL", "startpath", "", "daskel.ini"));
}

TEST(DataManagerStart, GoesOnWithoutAProgramThatHangs) {
    const std::string folder = TestHome::Folder() + "hanging/", said = folder + "said";
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(WriteWholeFile(folder + "daskel", "#!/bin/sh\necho $$ > '" + said + "'\nexec sleep 30\n"));
    std::filesystem::permissions(folder + "daskel", std::filesystem::perms::owner_all);
    ASSERT_TRUE(WritePrivateProfileString("DASKEL", "startpath", folder, "daskel.ini"));
    EXPECT_TRUE(LibraryEnvironment("watch", 1, "", 20050315, 0).StartDataManagerProcess(0));
    std::string process;
    ASSERT_TRUE(ReadWholeFile(said, process));
    EXPECT_EQ(kill(ParseInt(process), SIGKILL), 0) << "it has been waited for";
    EXPECT_TRUE(WritePrivateProfileString("DASKEL", "startpath", "", "daskel.ini"));
}

TEST(DataManagerStart, SaysWhereItLookedInVain) {
    ASSERT_TRUE(WritePrivateProfileString("DASKEL", "startpath", TestHome::Folder() + "nowhere", "daskel.ini"));
    testing::internal::CaptureStderr();
    EXPECT_FALSE(LibraryEnvironment("watch", 1, "", 20050315, 0).StartDataManagerProcess(0));
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_NE(said.find("No data manager in " + TestHome::Folder() + "nowhere "), said.npos) << said;
    EXPECT_TRUE(WritePrivateProfileString("DASKEL", "startpath", "", "daskel.ini"));
}

TEST(DataManagerStart, IsLeftOutWhereTheUserNamesADataServer) {
    InstallSampleSuite();
    FakeTolbrin tolbrin;
    for (const auto& [key, value] : {std::pair{"startpath", "/nowhere"}, {"QuoteServer", "127.0.0.1:2290"}})
        ASSERT_TRUE(WritePrivateProfileString("DASKEL", key, value, "daskel.ini"));
    ASSERT_TRUE(Quillmod::Init("watch", 1, "", 20050315, 0));
    Quillmod* const manager = Quillmod::CreateInstance("");
    manager->SetIntSetting(kSettingFeedMask, kFeedQuotes);
    testing::internal::CaptureStderr();
    manager->Start("", "", 1, 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(tolbrin.Texts("Open"), std::vector<std::string>{"127.0.0.1:2290"});
    manager->Stop();
    Quillmod::DestroyInstance(manager);
    Quillmod::Shutdown();
    for (const char* key : {"startpath", "QuoteServer"}) EXPECT_TRUE(DeletePrivateProfileKey("DASKEL", key, "daskel.ini"));
}

TEST(Instances, OneThatAListenerDestroysLivesUntilThatCallHasEnded) {
    struct Destroyer : ITimerHeapListener {
        void OnTimerHeapEvent(intptr_t manager) override {
            Quillmod::DestroyInstance(reinterpret_cast<CInternalManager*>(manager));
            outlivedCall = !part.expired();
        }
        std::weak_ptr<int> part;
        std::atomic<bool> outlivedCall = false;
    };
    InstallSampleSuite();
    FakeTolbrin tolbrin;
    ASSERT_TRUE(Quillmod::Init("watch", 1, "", 20050315, kStartNoDataManager));
    for (const int windowMode : {1, 0}) {
        auto* const manager = static_cast<CInternalManager*>(Quillmod::CreateInstance("one"));
        manager->SetIntSetting(kSettingFeedMask, 0);
        manager->Start("", "", windowMode, 0);
        Destroyer destroyer;
        auto part = std::make_shared<int>();
        destroyer.part = part;
        manager->KeepUntilEnd(std::move(part));
        manager->GetTimerHeap()->AddTimer(0, &destroyer, reinterpret_cast<intptr_t>(manager));
        EXPECT_TRUE(PumpFor(10000, [&] { return destroyer.part.expired(); })) << windowMode;
        EXPECT_TRUE(destroyer.outlivedCall) << windowMode;
        EXPECT_EQ(Quillmod::GetInstance("one"), nullptr);
    }
    Quillmod::Shutdown();
}

} // namespace
