// What the user sees after a crash and at the next start, and what reaches the server.
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "externals/frostel/monitor/tests/MonitoredHost.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/OneRequestServer.h"

using namespace testing;

namespace {

constexpr char kAsking[] = "send last crash on startup=true\nsend empty logs=false\nsilent report=false\n";
constexpr char kQuestion[] = "answer\tOne or more sessions\t6", kResult[] = "get\t102\t1012", kCloseOrCancel[] = "click\t102\t2";

class Delivery : public MonitoredHost {
protected:
    Delivery() { HaveDisplay(); }
    void CrashAndSend(const std::string& server) {
        Start(kAsking + ("crashdb server=" + server), "null");
        ASSERT_TRUE(DriveUntil("click\t101\t1004"));
    }
};

} // namespace

TEST_F(Delivery, DescribedCrashReachesTheSampleMarketEncrypted) {
    const MarketProcess market;
    ASSERT_TRUE(WriteWholeFile(TempFolder() + "layout.pg", "x")
                && WriteWholeFile(SuiteFolder() + frostel::kPrivateKeyFile, keys.privateKey));
    Start("crashdb server=http://*.localhost", "content null");
    ASSERT_TRUE(DriveUntil("set\t101\t1002\tI \"only\" clicked"));
    Drive("set\t101\t1014\tme@example.org");
    Drive("click\t101\t1004");
    EXPECT_TRUE(DriveUntil(kResult, "Upload completed successfully"));
    EXPECT_EQ(Drive(kResult), "Upload completed successfully");
    EXPECT_TRUE(FrostelClient::IsCrashReportOpen());
    Drive("key\tSpace"); // "Close" has the focus
    EXPECT_EQ(ExitCode(), 1);
    EXPECT_FALSE(FrostelClient::IsCrashReportOpen());
    EXPECT_FALSE(FileExists(WorkingFolder()));
    CRegKey key;
    std::string address;
    EXPECT_TRUE(key.Open(kRegUser, "Software\\Frostel") && key.GetText("DefaultUserMail", address) && address == "me@example.org");

    const std::string zip = TempFolder() + "received.zip";
    EXPECT_EQ(Shell(Quoted(ProgramFolder() + "suite") + " report " + Quoted(SuiteFolder() + "reports") + "/*.report " + Quoted(zip)), "");
    Unpack(zip);
    EXPECT_THAT(FileText(unpacked + "userdesc.log"), EndsWith("I \"only\" clicked\r\nmailto:me@example.org"));
    EXPECT_TRUE(FileExists(unpacked + "crash.dmp") && FileExists(unpacked + "layout.pg"));
}

TEST_F(Delivery, WhatWasNotDeliveredIsOfferedAtTheNextStart) {
    std::vector<uint32_t> sessions;
    const auto ends = [&] {
        EXPECT_EQ(ExitCode(), 1);
        sessions.push_back(host.Id());
    };
    Start(kAsking, "null");
    ASSERT_TRUE(DriveUntil("click\t101\t1003"));
    ends();

    const OneRequestServer refusing({"HTTP/1.1 503 Busy\r\n"});
    CrashAndSend("http://" + refusing.Address());
    EXPECT_TRUE(DriveUntil(kResult, "Error: Report upload failed\nHttpErr=503"));
    Drive(kCloseOrCancel);
    ends();

    OneRequestServer silent({}, OneRequestServer::kStaysOpen);
    CrashAndSend("http://" + silent.Address());
    ASSERT_TRUE(silent.received.Wait(kPatience));
    for (const char* answer : {"7", "6"}) {
        // By a key, because a driven click only comes back when the question has been answered.
        const auto asksAndHears = [&] {
            return Drive("key\tEsc") == "done" && Drive(Format("answer\tCancel uploading?\t%s", answer)) == "done";
        };
        EXPECT_TRUE(PumpFor(kPatience, asksAndHears));
    }
    ends();

    OneRequestServer server({"HTTP/1.1 200 OK\r\n"});
    const std::string settings = kAsking + ("crashdb server=http://" + server.Address());
    unsetenv("DISPLAY");
    Start(settings, "cleanup null"); // nobody is there to answer
    ends();

    HaveDisplay();
    Start(settings, "cleanup say");
    ASSERT_TRUE(DriveUntil(kQuestion));
    EXPECT_TRUE(DriveUntil(kResult, "Upload completed successfully\n\nThe application will be automatically started"));
    Drive(kCloseOrCancel);
    EXPECT_EQ(ExitCode(), 0);
    const std::string archive = frostel::DecryptReport(server.body, keys.privateKey).bytes;
    for (const uint32_t session : sessions) EXPECT_NE(archive.find(Format("%u\\crash.dmp", session)), archive.npos);
    EXPECT_EQ(Shell("ls " + Quoted(root)), "Sent\n");
}

TEST_F(Delivery, ReportProgramHoldsTheSessionAndEndsWithItsHost) {
    Start("send last crash on startup=true", "null");
    ASSERT_TRUE(DriveUntil("shown\t101"));
    const std::string nextStart = Quoted(ProgramFolder() + "crash_host") + " cleanup";
    Shell(nextStart);
    EXPECT_TRUE(FileExists(WorkingFolder() + "crash.dmp"));
    host.Terminate();
    EXPECT_TRUE(PumpFor(kPatience, [&] { return Shell(nextStart).empty() && !FileExists(WorkingFolder()); }));
}

TEST_F(Delivery, AssertionBoxDoesWhatItsButtonsSay) {
    const struct {
        DialogAnswer answer;
        const char* actions;
        int exitCode;
        bool goesOn;
    } cases[] = {{IDIGNORE, "check say", 0, true}, {IDABORT, "fragile-static check say", 0, false}, {IDRETRY, "check say", 1, false}};
    for (const auto& row : cases) {
        statlib::DeleteFolderTree(root);
        Start("debug mode=true", row.actions);
        ASSERT_TRUE(DriveUntil(Format("answer\tFile: crash_host\t%d", row.answer)));
        if (row.answer == IDRETRY) { EXPECT_TRUE(DriveUntil("click\t101\t1003")); } // without a debugger the break is a crash
        EXPECT_EQ(ExitCode(), row.exitCode);
        EXPECT_EQ(said.find("going on") != said.npos, row.goesOn);
        EXPECT_EQ(Archives().size(), 1u) << "the session has had its end";
    }
}
