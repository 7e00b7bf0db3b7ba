// Calls back, on a thread of its own, when a table file has been replaced.
#pragma once
#include "platform/core/include/Threads.h"

#include <functional>
#include <map>
#include <string>

class TableFileWatcher {
public:
    // An empty path is never reported. After a change the call waits for the delay, so that the writer can finish.
    TableFileWatcher(const std::string& path, int delaySeconds, std::function<void(const std::string& path)> reload);
    TableFileWatcher(const TableFileWatcher&) = delete;
    TableFileWatcher& operator=(const TableFileWatcher&) = delete;
    ~TableFileWatcher() { Stop(); }
    void Stop(); // returns when the thread has ended; no call comes after it

private:
    int Run();
    void CheckForChanges();
    std::string m_folder, m_file;
    int m_delaySeconds;
    std::function<void(const std::string&)> m_reload;
    std::map<std::string, uint64_t> m_fileTimes;
    CCriticalSection m_section;
    CEvent m_stop{true};
    CThread m_thread;
};
