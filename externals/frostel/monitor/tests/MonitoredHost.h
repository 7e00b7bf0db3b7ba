// The fixture of the monitor's tests: the program crash_host with settings of the test's choice, and what it leaves behind.
#pragma once
#include "externals/frostel/crypt/CryptedReport.h"
#include "externals/statlib/Folders.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>

class MonitoredHost : public testing::Test {
protected:
    static constexpr DWORD kPatience = 60000;

    MonitoredHost() {
        statlib::DeleteFolderTree(root);
        statlib::DeleteFolderTree(unpacked);
        EXPECT_TRUE(WriteWholeFile(WindowsFolder() + frostel::kPublicKeyFile, keys.publicKey));
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        setenv("RAVOLT_DRIVE", "1", 1);
        unsetenv("WAYLAND_DISPLAY");
        unsetenv("DISPLAY");
    }
    ~MonitoredHost() override { host.Terminate(); }

    static void HaveDisplay() { setenv("DISPLAY", "driven", 1); }

    void Start(const std::string& settings, const std::string& actions) {
        EXPECT_TRUE(WriteWholeFile(ProgramFolder() + "crash_host.frostel.ini", "[global settings]\nworking folder=logs\n" + settings));
        EXPECT_TRUE(host.Start({.commandLine = "crash_host " + actions, .output = true}));
        said.clear();
    }
    int ExitCode() {
        EXPECT_TRUE(host.Wait(kPatience));
        said += host.ReadAvailable();
        return host.ExitCode();
    }
    int Run(const std::string& settings, const std::string& actions) {
        Start(settings, actions);
        return ExitCode();
    }
    bool Says(const std::string& text) {
        return PumpFor(kPatience, [&] { return said.append(host.ReadAvailable()).find(text) != said.npos; });
    }

    std::string WorkingFolder() const { return Format("%s%u/", root, host.Id()); }
    std::vector<FoundFile> Archives() const { return FindFiles(root + "Sent/*.zip"); }
    void Unpack(const std::string& archive) { Shell("unzip -o -j -d " + Quoted(unpacked) + " " + Quoted(archive)); }
    void UnpackOnlyArchive() {
        ASSERT_EQ(Archives().size(), 1u) << said;
        Unpack(Archives()[0].path);
    }
    static std::string Debug(const std::string& dump, const std::string& command) {
        return Shell("gdb -batch -nx -iex 'set debuginfod enabled off' -iex 'set debug-file-directory /none' -ex '" + command + "' "
                     + Quoted(ProgramFolder() + "crash_host") + " " + Quoted(dump));
    }

    // The windows of the report program, which is the host's child.
    std::string Drive(const std::string& request) {
        std::string answer;
        for (const std::string& child : Split(Shell(Format("cat /proc/%u/task/*/children", host.Id())), ' ', false))
            AskProgram(uint32_t(ParseInt(child)), "drive", request, answer, kPatience);
        return answer;
    }
    bool DriveUntil(const std::string& request, const std::string& answer = "done") {
        return PumpFor(kPatience, [&] { return Drive(request).starts_with(answer); });
    }

    const std::string root = AppDataFolder(AppData::Local) + "logs/", unpacked = TempFolder() + "unpacked/";
    const frostel::ReportKeys keys = frostel::MakeReportKeys();
    CProcess host;
    std::string said;
};
