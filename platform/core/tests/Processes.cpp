#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/Shell.h"
#include "tests/support/TestHome.h"

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

static bool Says(CProcess& process, const std::string& text) {
    std::string said;
    return PumpFor(20000, [&] { return said.append(process.ReadAvailable()).find(text) != std::string::npos; });
}

TEST(Processes, GetTheirCommandLineUnchangedAndHandBackTheirResult) {
    CProcess process;
    EXPECT_FALSE(process.Start({.application = "no_such_program.exe"}));
    // Named as it was once, without a folder and in the wrong case; the line has the program's name in front.
    ASSERT_TRUE(process.Start({.application = "Core_Partner.EXE",
                               .commandLine = "\"c:\\Program Files\\Core_Partner.exe\" arguments \"two words\" $HOME;ls \"\" HIDE",
                               .show = 6,
                               .output = true}));
    ASSERT_TRUE(process.Wait(10000));
    EXPECT_EQ(process.ExitCode(), 7);
    EXPECT_EQ(process.ReadAvailable(),
              "[arguments]\n[two words]\n[$HOME;ls]\n[]\n[HIDE]\narguments \"two words\" $HOME;ls \"\" HIDE show 6\n");
}

TEST(Processes, TellWhenTheyHaveFirstBeenIdleOrEnded) {
    CProcess loop;
    ASSERT_TRUE(loop.Start({.commandLine = ProgramFolder() + "core_partner loop"}));
    EXPECT_EQ(loop.WaitForInputIdle(10000), 0);
    EXPECT_EQ(loop.WaitForInputIdle(0), 0);
    EXPECT_EQ(loop.ExitCode(), CProcess::kStillRunning);
    const auto listed = ListProcesses();
    const auto found = std::ranges::find(listed, loop.Id(), &ProcessInfo::id);
    ASSERT_NE(found, listed.end());
    EXPECT_EQ(found->name, "core_partner.exe");
    loop.Terminate();
    EXPECT_TRUE(loop.Wait(10000));
    EXPECT_EQ(loop.ExitCode(), 128 + 9);

    CProcess quiet;
    ASSERT_TRUE(quiet.Start({.commandLine = "core_partner hold idle", .output = true}));
    EXPECT_EQ(quiet.WaitForInputIdle(5), kWaitTimeout);
    quiet.Terminate();
    EXPECT_EQ(quiet.WaitForInputIdle(10000), -1);
}

TEST(Processes, ThatServeOthersOutliveCtrlCInTheTerminal) {
    for (const bool serves : {false, true}) {
        CProcess process;
        ASSERT_TRUE(process.Start({.commandLine = "core_partner hold idle", .servesOthers = serves}));
        EXPECT_EQ(getpgid(pid_t(process.Id())) == getpgrp(), !serves);
        process.Terminate();
    }
}

TEST(Processes, KeepTheirNameWhenANewBuildReplacesThem) {
    const std::string folder = TestHome::Folder(), program = folder + "core_partner";
    std::filesystem::copy_file(InstallFolder() + "core_partner", program);
    CProcess loop;
    ASSERT_TRUE(loop.Start({.commandLine = program + " loop"}));
    EXPECT_EQ(loop.WaitForInputIdle(10000), 0);
    std::filesystem::rename(program, folder + ".old"); // as linkers do
    std::filesystem::remove(folder + ".old");
    const auto listed = ListProcesses();
    const auto found = std::ranges::find(listed, loop.Id(), &ProcessInfo::id);
    ASSERT_NE(found, listed.end());
    EXPECT_EQ(found->name, "core_partner.exe");
    loop.Terminate();
}

TEST(Processes, DontHoldTheOutputOfAStarterThatHasEnded) {
    const std::string said = Shell(Quoted(InstallFolder() + "core_partner") + " leave 2>&1 | timeout 10 cat && echo ended");
    const int left = ParseInt(said);
    ASSERT_GT(left, 0);
    EXPECT_EQ(kill(left, SIGKILL), 0);
    EXPECT_TRUE(said.ends_with("\nended\n")) << said;
}

TEST(Processes, FreeTheirMutexWhenKilled) {
    CProcess holder;
    ASSERT_TRUE(holder.Start({.commandLine = "core_partner hold startUp", .output = true}));
    ASSERT_TRUE(Says(holder, "locked"));
    CMutex mutex("startUp");
    EXPECT_FALSE(mutex.Lock(20));
    holder.Terminate();
    EXPECT_TRUE(mutex.Lock(10000));
    mutex.Unlock();
}

TEST(Processes, ShareMemoryByName) {
    CSharedMemory memory("between", 100);
    ASSERT_TRUE(memory.Data());
    std::snprintf(static_cast<char*>(memory.Data()), 100, "hello there");
    CProcess reader;
    ASSERT_TRUE(reader.Start({.commandLine = "core_partner memory between", .output = true}));
    EXPECT_TRUE(Says(reader, "hello there"));
}

// shell.ini names a recording program: a script that writes down its arguments.
TEST(Shell, OpensOnlyAddressesAndFilesThatExist) {
    const std::string script = TestHome::Folder() + "recorder", record = TestHome::Folder() + "record";
    ASSERT_TRUE(
        WriteWholeFile(script, "#!/bin/sh\nprintf '<%s>' \"$@\" > '" + record + ".new'\nmv '" + record + ".new' '" + record + "'\n"));
    ASSERT_EQ(system(("chmod +x " + script).c_str()), 0);
    EXPECT_TRUE(WritePrivateProfileString("open", "browser", script, "shell.ini"));
    EXPECT_TRUE(WritePrivateProfileString("open", "editor", script, "shell.ini"));
    const auto recorded = [&] {
        std::string text;
        EXPECT_TRUE(PumpFor(20000, [&] { return ReadWholeFile(record, text); }));
        DeleteFile(record);
        return text;
    };
    EXPECT_FALSE(ShellOpen("file:///etc/passwd"));
    EXPECT_FALSE(ShellOpen("http://a\" --evil"));
    EXPECT_TRUE(ShellOpen("https://example.org/?a=1&b=$(id)"));
    EXPECT_EQ(recorded(), "<https://example.org/?a=1&b=$(id)>");

    const std::string file = TestHome::Folder() + "trade report.txt";
    EXPECT_FALSE(ShellOpenFile(file));
    ASSERT_TRUE(WriteWholeFile(file, "text"));
    EXPECT_TRUE(ShellOpenFile(file));
    EXPECT_EQ(recorded(), "<" + file + ">");
    CProcess editor; // the file's name stands there without quotes
    EXPECT_TRUE(editor.Start({.commandLine = WindowsFolder() + "Notepad.exe " + file}));
    EXPECT_EQ(recorded(), "<" + file + ">");
}

TEST(Modules, AnswerToTheirOldNames) {
    const std::string module = ListModules().at(0).name;
    EXPECT_EQ(module, "platformcore_tests.exe");
    void* core = LoadModule("PlatformCore.DLL");
    ASSERT_TRUE(core);
    EXPECT_TRUE(FindSymbol(core, "_Z16CurrentProcessIdv"));
    EXPECT_FALSE(FindSymbol(core, "NoSuchFunction"));
    FreeModule(core);
    EXPECT_FALSE(LoadModule("missing.dll"));
    EXPECT_FALSE(LoadModule("libc.so.6")); // bare names are looked for in the program folder only

    VersionDetails version;
    ASSERT_TRUE(VersionInfo("platformcore.dll", version));
    EXPECT_EQ(version.file[0], 6);
    EXPECT_EQ(version.Text("productname"), "platformcore");
    EXPECT_FALSE(VersionInfo("missing.dll", version));
}

TEST(SystemInfo, KnowsThisMachine) {
    const SystemDetails details = SystemInfo();
    EXPECT_GT(details.processors, 0);
    EXPECT_GT(details.memoryTotal, details.memoryFree);
    EXPECT_GT(details.threads, details.processes / 2);
    EXPECT_GT(WorkingSet(), 1u << 20);
    ProcessMemory memory;
    EXPECT_TRUE(GetProcessMemory(CurrentProcessId(), memory));
    EXPECT_GT(memory.pageFaults, 0u);
    EXPECT_GE(memory.peakWorkingSet, memory.workingSet);
}
