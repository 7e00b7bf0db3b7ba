#include "externals/statlib/Folders.h"
#include "externals/statlib/Scrambling.h"
#include "externals/statlib/session/PacketStore.h"
#include "externals/statlib/session/SharedCounterSet.h"
#include "externals/statlib/session/StatisticManager.h"
#include "externals/statlib/session/UploadSchedule.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/OneRequestServer.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>

using namespace statlib;
using namespace testing;

namespace {

constexpr DWORD kPatience = 30000;

struct Host : UpdateStatisticCallback {
    void UpdateStatistic(CounterMap& counters, PropertyMap&) override { counters["Host.saves"] = ++saves; }
    std::atomic<int> saves = 0;
};

class Session : public Test {
protected:
    void SetUp() override {
        DeleteFolderTree(folder);
        CreateFolders(folder);
    }
    std::vector<FoundFile> Packets() const { return FindFiles(folder + "/*.pkt"); }
    CounterMap OnlyPacket() const {
        const std::vector<FoundFile> packets = Packets();
        EXPECT_EQ(packets.size(), 1u);
        const std::string bytes = FileText(packets.at(0).path);
        CMemFile copy(bytes.data(), bytes.size());
        XoredStatisticPacket packet;
        EXPECT_TRUE(packet.LoadFromFile(copy));
        return packet.Counters();
    }

    const std::string folder = MakeDataFolder("unknown");
    Host host;
};

} // namespace

TEST(XoredStatisticPacket, IsTheStandardEncodingScrambledAndIsWrittenAgainAfterAFailure) {
    XoredStatisticPacket packet;
    packet.BuildPacket({{"n", -1}}, {{"t", "\xE9"}});
    CFile file;
    EXPECT_FALSE(packet.WriteToFile(file));
    const std::string path = TempFolder() + "a.pkt";
    ASSERT_TRUE(file.Open(path, CFile::modeCreate | CFile::modeReadWrite) && file.Write(std::string(100, 'x')));
    EXPECT_TRUE(packet.WriteToFile(file));
    std::string bytes = FileText(path);
    ScrambleBuffer(bytes);
    EXPECT_EQ(bytes, "\x0A\x07\x0A\x01t\x12\x02\xC3\xA9\x12\x0E\x0A\x01n\x10\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01");
    file.Close();
    EXPECT_TRUE(packet.WriteToFile(file)); // unchanged, so the file isn't touched
}

TEST_F(Session, ArchiveHoldsTheNewestPacketsThatNobodyUses) {
    for (int i = 10; i < 70; ++i) ASSERT_TRUE(WriteWholeFile(Format("%s/P1%d.pkt", folder, i), "x"));
    SetTestClock(2000000000, 0);
    const PacketFile own = CreatePacketFile(folder), second = CreatePacketFile(folder);
    ClearTestClock();
    EXPECT_THAT(second->GetFilePath(), EndsWith("P20000000002.pkt"));
    const PacketArchive archive = ArchivePackets(folder);
    EXPECT_EQ(Packets().size(), 50u);
    EXPECT_EQ(Shell("unzip -Z1 " + Quoted(archive.file->GetFilePath()) + " | sort | sed -n '1p;$p;$='"), "P122.pkt\nP169.pkt\n48\n");
    EXPECT_EQ(ArchivePackets(folder).file, nullptr); // a second program finds all of them taken
}

TEST(UploadSchedule, TriesThreeTimesEachAfterItsDelay) {
    UploadSchedule schedule(3, 100, 50);
    CMemFile archive("x", 1);
    std::string attempts;
    for (const int second : {0, 100, 101, 150, 202, 303, 404}) {
        SetTestClock(1000000 + second, 0);
        StatusCallbackStub outcome;
        EXPECT_FALSE(schedule.TryUpload(&archive, kBuiltInReportServer, outcome));
        attempts += outcome.text == "undefined error" ? '-' : 'x';
    }
    ClearTestClock();
    EXPECT_EQ(attempts, "--x-xx-");
}

TEST_F(Session, NextOneUploadsThePacketAndOnlyThenDeletesIt) {
    StatisticManager first;
    first.Start(host, "", -1, -1);
    EXPECT_THAT(first.GetSessionId(), MatchesRegex("\\{[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}\\}"));
    first.OnMonitorEvent(1);
    first.Close();
    const CounterMap counters = OnlyPacket();
    EXPECT_THAT(counters, AllOf(SizeIs(28), Contains(Pair("Required.sessionStatus", 1)), Contains(Pair("Host.saves", 1)),
                                Contains(Pair("ProcessMemory.workingSetSize", Gt(0)))));
    const FoundFile packet = Packets()[0];

    {
        OneRequestServer silent({}, OneRequestServer::kStaysOpen);
        StatisticManager second;
        second.Start(host, "http://" + silent.Address(), 0, 0);
        ASSERT_TRUE(silent.received.Wait(kPatience));
        second.Close();
        EXPECT_THAT(Packets(), AllOf(SizeIs(2), Each(Field(&FoundFile::size, Gt(0))))); // the upload gave way to the last save
    }

    OneRequestServer server({"HTTP/1.1 200 OK\r\n"});
    StatisticManager third;
    third.Start(host, "http://" + server.Address(), 0, 0);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return Packets().size() == 1; }));
    EXPECT_THAT(server.head, HasSubstr("/crashdb/1.0/xs HTTP"));
    EXPECT_THAT(server.body, AllOf(StartsWith("PK"), HasSubstr(packet.name)));
}

TEST_F(Session, CrashKeepsTheLastValuesAndAsksTheHostNoMore) {
    StatisticManager early;
    early.Start(host, "", -1, -1);
    early.OnMonitorEvent(2);
    EXPECT_THAT(OnlyPacket(), AllOf(SizeIs(27), Contains(Pair("Required.sessionStatus", 3))));

    SetUp();
    StatisticManager late(20);
    late.Start(host, "", -1, -1);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return host.saves > 1; }));
    late.OnMonitorEvent(2);
    EXPECT_THAT(OnlyPacket(), IsSupersetOf({Pair("Required.sessionStatus", 3), Pair("Host.saves", host.saves.load())}));
}

TEST(SharedCounterSet, PublishesItsCountersWhileItRuns) {
    const std::string folder = AppDataFolder(AppData::Common) + "performance/", path = folder + "a.exe_PID=7";
    constexpr uint32_t kNoProcess = 99'999'999;
    const std::string killed = Format("a.exe_PID=%u", kNoProcess), running = Format("b.exe_PID=%u", CurrentProcessId());
    for (const std::string& other : {killed, running}) {
        CreateFolders(folder);
        ASSERT_TRUE(WriteWholeFile(folder + other, "counters"));
        CMutex used("Global\\" + other);
        ASSERT_TRUE(used.Lock());
        used.Unlock();
    }
    SharedCounterSet set;
    set.Start("a.exe", 7);
    EXPECT_FALSE(FileExists(path));
    EXPECT_EQ(set.DeclareCounter("one"), 0);
    EXPECT_EQ(set.DeclareCounter(std::string(200, 'n')), 1);
    EXPECT_EQ(set.DeclareCounter("one"), 0);
    set.Start("a.exe", 7);
    EXPECT_EQ(set.DeclareCounter("late"), INVALID_COUNTER_ID);
    set.AddCounterValue(INVALID_COUNTER_ID, 1);
    set.SetCounterValue(1, 5);
    set.AddCounterValue(1, -7);
    std::string file;
    ASSERT_TRUE(PumpFor(kPatience, [&] { return ReadWholeFile(path, file) && int64_t(Get64le(&file[264])) == -2; }));
    EXPECT_EQ(file.size(), 520u);
    EXPECT_EQ(Get32le(&file[0]), 2u);
    EXPECT_EQ(file.substr(16, 8), std::string("o\0n\0e\0\0\0", 8));
    EXPECT_EQ(file.substr(516), std::string("n\0\0\0", 4));
    set.Stop();
    EXPECT_FALSE(FileExists(path));
    EXPECT_THAT(FindFiles(RunFolder() + "*PID=7"), IsEmpty());
    for (const std::string& place : {folder, RunFolder()})
        EXPECT_THAT(FindFiles(place + "*_PID=*"), ElementsAre(Field(&FoundFile::name, EndsWith(running)))); // killed programs left nothing
}
