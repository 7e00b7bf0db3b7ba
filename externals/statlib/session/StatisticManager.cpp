#include "externals/statlib/session/StatisticManager.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "externals/statlib/JobThread.h"
#include "externals/statlib/Modules.h"
#include "externals/statlib/SystemInformation.h"
#include "externals/statlib/session/PacketStore.h"
#include "externals/statlib/session/UploadSchedule.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Machine.h"
#include <tuple>

namespace statlib {
namespace {

constexpr int32_t kUsualMinimumDelay = 60, kUsualMaximumDelay = 300;
constexpr int kUploadTries = 3;
constexpr DWORD kTurn = 1000, kStopPatience = 5000;

std::string NewSessionId() {
    std::random_device random;
    const auto word = [&random] { return uint16_t(random()); };
    constexpr int kRandomVersion = 0x4000, kUsualVariant = 0x8000;
    return Format("{%08X-%04X-%04X-%04X-%04X%08X}", random(), word(), kRandomVersion | word() >> 4, kUsualVariant | word() >> 2, word(),
                  random());
}

// An upload gives way when the session ends, so that the last packet is still saved.
class UntilStopped : public StatusCallbackStub {
public:
    explicit UntilStopped(CEvent& stop) : m_stop(stop) {}
    bool IsCancelled() override { return m_stop.Test(); }

private:
    CEvent& m_stop;
};

void AddSystemEntries(const SystemInformation& system, CounterMap& counters, PropertyMap& properties) {
    const SystemDetails& machine = system.machine;
    const std::pair<const char*, int64_t> numbers[] = {
        {"Timezone.gmtOffset", system.gmtOffset},
        {"OperatingSystem.majorVersion", machine.versionMajor},
        {"OperatingSystem.minorVersion", machine.versionMinor},
        {"OperatingSystem.buildNumber", machine.build},
        {"OperatingSystem.platformId", system.platformId},
        {"Env.langid", UserLanguageId()},
        {"Env.lcid", UserLanguageId()},
        {"CPU.cpuId", system.cpuId},
        {"CPU.architecture", system.architecture},
        {"CPU.numberOfProcessors", machine.processors},
        {"Display.numerOfMonitors", system.displays.size()}, // spelt as the report server knows it
        {"SystemMemory.totalPhysical", machine.memoryTotal},
        {"SystemMemory.availablePhysical", machine.memoryFree},
        {"SystemMemory.totalVirtual", machine.virtualTotal},
        {"SystemMemory.availableVirtual", machine.virtualFree},
    };
    const std::pair<const char*, const std::string&> texts[] = {
        {"Required.productName", system.productName},
        {"Required.productVersion", system.productVersion},
        {"Required.userName", system.userName},
        {"Required.computerName", system.computerName},
        {"CPU.vendorId", system.vendorId},
    };
    counters.insert(std::begin(numbers), std::end(numbers));
    properties.insert(std::begin(texts), std::end(texts));
    for (auto [name, value] : ProcessMemoryCounters(system.process.value_or(ProcessMemory()))) {
        name[0] = ToLower(name[0]);
        counters["ProcessMemory." + name] = int64_t(value);
    }
}

} // namespace

// Owns all that its thread uses, which therefore may be abandoned.
class StatisticManager::StatisticWorker {
public:
    StatisticWorker(const StatisticManager& manager, UpdateStatisticCallback& host, std::string reportUrl, UploadSchedule schedule)
        : m_host(host), m_status(manager.m_status), m_sessionId(manager.m_sessionId), m_saveInterval(manager.m_saveInterval),
          m_reportUrl(std::move(reportUrl)), m_schedule(schedule) {
        RememberDisplays();
        const std::string folder = MakeDataFolder(m_productName);
        m_packetFile = CreatePacketFile(folder);
        DeleteArchives(folder);
        m_archive = ArchivePackets(folder);
    }

    int Run() {
        UntilStopped upload(stop);
        uint64_t nextSave = TickCount64() + m_saveInterval;
        for (;;) {
            if (m_schedule.TryUpload(m_archive.file.get(), m_reportUrl, upload)) OnUploadFinished();
            if (TickCount64() >= nextSave) {
                SavePacket();
                nextSave = TickCount64() + m_saveInterval;
            }
            const auto untilSave = DWORD(nextSave - std::min(nextSave, TickCount64()));
            if (stop.Wait(m_archive.file ? std::min(kTurn, untilSave) : untilSave)) break;
        }
        SavePacket();
        return 0;
    }

    CEvent stop{true};

private:
    void OnUploadFinished() {
        for (const PacketFile& packet : std::exchange(m_archive, {}).packets) {
            const std::string path = packet->GetFilePath();
            packet->Close();
            DeleteFile(path);
        }
    }

    // After a crash the host isn't asked any more: its last values stay, under the new status.
    void SavePacket() {
        const SessionStatus status = *m_status;
        const bool crashed = status == SessionStatus::Crashed;
        if (!crashed || !m_packet.SetSessionStatus(int64_t(status))) {
            CounterMap counters = {{kSessionStatusCounter, int64_t(status)},
                                   {"Required.sessionStartTime", m_startTime},
                                   {"Required.sessionDuration", (GetTickCount() - m_startTick) / 1000}};
            PropertyMap properties = {{"Required.sessionId", m_sessionId}};
            RefreshSystemInformation(m_system, m_productName, m_productVersion);
            AddSystemEntries(m_system, counters, properties);
            if (!crashed) m_host.UpdateStatistic(counters, properties);
            m_packet.BuildPacket(counters, properties);
        }
        if (m_packetFile) std::ignore = m_packet.WriteToFile(*m_packetFile); // tried again at the next update
    }

    UpdateStatisticCallback& m_host;
    const std::shared_ptr<std::atomic<SessionStatus>> m_status;
    const std::string m_sessionId;
    const DWORD m_saveInterval;
    const std::string m_reportUrl, m_productName = ProgramProductName(), m_productVersion = ProgramProductVersion();
    const int64_t m_startTime = Now();
    const uint32_t m_startTick = GetTickCount();
    UploadSchedule m_schedule;
    SystemInformation m_system;
    XoredStatisticPacket m_packet;
    PacketFile m_packetFile;
    PacketArchive m_archive;
};

StatisticManager& StatisticManager::Instance() {
    static StatisticManager& manager = *new StatisticManager; // the crash monitor may call as long as the process lives
    static const struct StopsAtExit {
        StopsAtExit() {
            std::at_quick_exit([] { manager.Stop(); });
        }
        ~StopsAtExit() { manager.Stop(); }
    } holder;
    return manager;
}

SessionStatus StatisticManager::Start(UpdateStatisticCallback& host, const std::string& reportUrl, int32_t minimumDelay,
                                      int32_t maximumDelay) {
    Stop();
    const FrostelClient::Entries& monitor = FrostelClient::Instance().entries;
    if (monitor.AddEventCallback) monitor.AddEventCallback([](int32_t code, const char16_t*) { Instance().OnMonitorEvent(code); });
    m_sessionId = NewSessionId();
    if (monitor.SetSessionID) monitor.SetSessionID(To16(m_sessionId).c_str());
    SetSessionStatus(SessionStatus::Running);

    const UploadSchedule schedule(kUploadTries, minimumDelay < 0 ? kUsualMinimumDelay : minimumDelay,
                                  maximumDelay < 0 ? kUsualMaximumDelay : maximumDelay);
    auto worker = std::make_shared<StatisticWorker>(*this, host, reportUrl.empty() ? kBuiltInReportServer : reportUrl, schedule);
    const std::lock_guard lock(m_stopping);
    m_worker = worker;
    m_thread.Start([worker] { return worker->Run(); });
    return SessionStatus::Running;
}

void StatisticManager::Close() {
    SetSessionStatus(SessionStatus::Closed);
    Stop();
}

void StatisticManager::Stop() {
    const std::lock_guard lock(m_stopping);
    if (!m_worker) return;
    m_worker->stop.Set();
    JoinOrAbandon(m_thread, kStopPatience);
    m_worker.reset();
}

void StatisticManager::OnMonitorEvent(int32_t code) {
    if (code != FrostelClient::kCrashEvent) return;
    SetSessionStatus(SessionStatus::Crashed);
    Stop();
}

void StatisticManager::SetSessionStatus(SessionStatus status) {
    if (status != SessionStatus::Assertion) *m_status = status;
}

} // namespace statlib
