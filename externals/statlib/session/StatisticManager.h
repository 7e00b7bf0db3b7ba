// Runs the usage statistics of a session: a worker saves its packet every minute and at the end, and uploads those of earlier sessions.
#pragma once
#include "externals/statlib/session/XoredStatisticPacket.h"
#include "platform/core/include/Threads.h"

#include <atomic>

namespace statlib {

class UpdateStatisticCallback {
public:
    virtual ~UpdateStatisticCallback() = default;
    virtual void UpdateStatistic(CounterMap& counters, PropertyMap& properties) = 0; // on the worker's thread, at every save
};

enum class SessionStatus : int32_t { Unknown = -1, Closed = 1, Assertion = 2, Crashed = 3, Running = 4 };

class StatisticManager {
public:
    static constexpr DWORD kUsualSaveInterval = 60000;

    static StatisticManager& Instance(); // the process's own, which hears of its crash; stopped at exit
    explicit StatisticManager(DWORD saveInterval = kUsualSaveInterval) : m_saveInterval(saveInterval) {}
    ~StatisticManager() { Stop(); }

    // The host must outlast the process's threads. An empty URL means the built-in server, a negative delay (seconds) the usual one.
    SessionStatus Start(UpdateStatisticCallback& host, const std::string& reportUrl, int32_t minimumDelay, int32_t maximumDelay);
    void Close(); // a normal end
    void Stop();  // after a last save, for which it waits five seconds

    void OnMonitorEvent(int32_t code);
    void SetSessionStatus(SessionStatus status); // an assertion isn't stored: the session goes on
    std::string GetSessionId() const { return m_sessionId; }

private:
    class StatisticWorker;

    const DWORD m_saveInterval;
    std::string m_sessionId;
    const std::shared_ptr<std::atomic<SessionStatus>> m_status = std::make_shared<std::atomic<SessionStatus>>(SessionStatus::Unknown);
    std::mutex m_stopping; // the host's thread and the crash monitor's may both come
    std::shared_ptr<StatisticWorker> m_worker;
    CThread m_thread;
};

} // namespace statlib
