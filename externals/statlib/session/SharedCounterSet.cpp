#include "externals/statlib/session/SharedCounterSet.h"

#include "externals/statlib/JobThread.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Machine.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace statlib {

static constexpr DWORD kPublishEvery = 1000, kReaderPatience = 2000, kStopPatience = 5000;

static std::string MutexName(const std::string& segment) { return "Global\\" + segment; }

// Killed programs couldn't remove theirs. The number of a process that has ended is in use by nobody, and so are both files.
static void RemoveLeftovers(const std::string& folder) {
    constexpr std::string_view kMark = "_PID=";
    const std::vector<FoundFile> found = FindFiles(PathJoin(folder, "*_PID=*"));
    if (found.empty()) return;
    const std::vector<ProcessInfo> running = ListProcesses();
    for (const FoundFile& file : found) {
        const auto process = uint32_t(ParseInt(file.name.substr(file.name.rfind(kMark) + kMark.size())));
        if (std::ranges::find(running, process, &ProcessInfo::id) != running.end()) continue;
        DeleteFile(PathJoin(folder, file.name));
        ForgetMutex(MutexName(file.name));
    }
}

class SharedCounterSet::Segment {
public:
    Segment(const std::string& name, const std::vector<std::string>& counters)
        : m_mutexName(MutexName(name)), m_mutex(m_mutexName), m_path(NewFile(name)),
          m_file(m_path, kHeadSize + kEntrySize * counters.size()) {
        if (!IsMapped()) return;
        ByteWriter out(m_file.Data(), m_file.Size());
        out.I32(int32_t(counters.size()));
        out.U32(0);
        for (const std::string& counter : counters) {
            const std::u16string text = To16(counter.substr(0, kLongestName));
            out.U64(0);
            for (const char16_t letter : text) out.U16(letter);
            out.Zeros(kEntrySize - sizeof(int64_t) - text.size() * sizeof(char16_t));
        }
    }
    ~Segment() {
        Exclusively([this] { DeleteFile(m_path); });
        ForgetMutex(m_mutexName);
    }

    bool IsMapped() const { return m_file.Data() != nullptr; }

    void Publish(const std::vector<int64_t>& values) {
        Exclusively([&] {
            auto* const bytes = static_cast<uint8_t*>(m_file.Data());
            Put32le(bytes + kTickOffset, GetTickCount());
            for (size_t i = 0; i < values.size(); ++i) Put64le(bytes + kHeadSize + kEntrySize * i, uint64_t(values[i]));
        });
    }

    CEvent stop{true};

private:
    static constexpr size_t kTickOffset = 4, kHeadSize = 8, kEntrySize = 256, kLongestName = 123;

    static std::string NewFile(const std::string& name) {
        const std::string folder = PathJoin(AppDataFolder(AppData::Common), "performance"), path = PathJoin(folder, name);
        CreateFolders(folder);
        RemoveLeftovers(folder);
        DeleteFile(path);
        return path;
    }

    // A reader that keeps the mutex can't hold the program up.
    void Exclusively(const std::function<void()>& access) {
        const bool locked = m_mutex.Lock(kReaderPatience);
        access();
        if (locked) m_mutex.Unlock();
    }

    const std::string m_mutexName;
    CMutex m_mutex;
    const std::string m_path;
    CMappedFile m_file;
};

SharedCounterSet& SharedCounterSet::Instance() {
    static SharedCounterSet& set = *new SharedCounterSet;
    return set;
}

int32_t SharedCounterSet::DeclareCounter(const std::string& name) {
    Counters& counters = *m_counters;
    const std::lock_guard lock(counters.lock);
    if (counters.started) return INVALID_COUNTER_ID;
    const auto id = int32_t(std::ranges::find(counters.names, name) - counters.names.begin());
    if (counters.Has(id)) return id;
    counters.names.push_back(name);
    counters.values.push_back(0);
    return id;
}

std::optional<std::string> SharedCounterSet::GetCounterName(int32_t id) const {
    const std::lock_guard lock(m_counters->lock);
    return m_counters->Has(id) ? std::optional(m_counters->names[size_t(id)]) : std::nullopt;
}

void SharedCounterSet::SetCounterValue(int32_t id, int64_t value) {
    const std::lock_guard lock(m_counters->lock);
    if (m_counters->Has(id)) m_counters->values[size_t(id)] = value;
}

void SharedCounterSet::AddCounterValue(int32_t id, int64_t value) {
    const std::lock_guard lock(m_counters->lock);
    if (m_counters->Has(id)) m_counters->values[size_t(id)] += value;
}

int64_t SharedCounterSet::GetCounterValue(int32_t id) const {
    const std::lock_guard lock(m_counters->lock);
    return m_counters->Has(id) ? m_counters->values[size_t(id)] : 0;
}

void SharedCounterSet::Start(const std::string& programName, uint32_t process) {
    const std::lock_guard lock(m_counters->lock);
    if (m_counters->started || m_counters->names.empty()) return;
    const auto segment = std::make_shared<Segment>(Format("%s_PID=%u", programName, process), m_counters->names);
    const auto sample = [segment, counters = m_counters] {
        do {
            std::unique_lock reading(counters->lock);
            const std::vector<int64_t> values = counters->values;
            reading.unlock();
            segment->Publish(values);
        } while (!segment->stop.Wait(kPublishEvery));
        return 0;
    };
    m_counters->started = segment->IsMapped() && m_sampler.Start(sample);
    if (m_counters->started) m_segment = segment;
}

void SharedCounterSet::Stop() {
    if (!m_segment) return;
    m_segment->stop.Set();
    if (!JoinOrAbandon(m_sampler, kStopPatience)) return; // no counter may be added that its segment has no room for
    m_segment.reset();
    const std::lock_guard lock(m_counters->lock);
    m_counters->started = false;
}

} // namespace statlib
