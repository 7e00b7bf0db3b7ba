#include "quillmod/tables/TableFileWatcher.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"

#include <algorithm>

TableFileWatcher::TableFileWatcher(const std::string& path, int delaySeconds, std::function<void(const std::string& path)> reload)
    : m_path(path), m_delaySeconds(std::max(delaySeconds, 0)), m_reload(std::move(reload)) {
    if (PathFolder(path).empty() || PathTail(path).empty() || !m_reload) return;
    auto folder = std::make_shared<CFolderWatch>(PathFolder(path)); // watches before the file's time is taken
    HasNewerFile();
    if (folder->IsWatching()) m_thread.Start([this, folder] { return Run(*folder); });
}

void TableFileWatcher::Stop() {
    m_stop.Set();
    m_thread.Join();
}

bool TableFileWatcher::HasNewerFile() {
    FileStatusInfo status;
    if (!FileStatus(m_path, status) || status.write100ns <= m_fileTime) return false;
    m_fileTime = status.write100ns;
    return true;
}

int TableFileWatcher::Run(CFolderWatch& folder) {
    CWaitable* const signals[] = {&m_stop, &folder};
    while (WaitAny(signals, INFINITE) == 1) {
        folder.Next();
        if (m_delaySeconds && m_stop.Wait(DWORD(m_delaySeconds) * 1000)) break;
        if (HasNewerFile()) m_reload(m_path);
    }
    return 0;
}
