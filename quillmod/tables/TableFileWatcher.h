// Calls back, on a thread of its own, when a table file has been replaced.
#pragma once
#include "platform/core/include/Threads.h"

#include <functional>
#include <string>

class TableFileWatcher {
public:
    // A path without a folder is never reported, a file that comes into being is. After a change the call waits for the delay, so that the
    // writer can finish.
    TableFileWatcher(const std::string& path, int delaySeconds, std::function<void(const std::string& path)> reload);
    TableFileWatcher(const TableFileWatcher&) = delete;
    TableFileWatcher& operator=(const TableFileWatcher&) = delete;
    ~TableFileWatcher() { Stop(); }
    void Stop(); // returns when the thread has ended; no call comes after it

private:
    int Run(CFolderWatch& folder);
    bool HasNewerFile();
    const std::string m_path;
    const int m_delaySeconds;
    const std::function<void(const std::string&)> m_reload;
    uint64_t m_fileTime = 0;
    CEvent m_stop{true};
    CThread m_thread;
};
