#include "outside/tolbrin/Log.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"

namespace tolbrin {
namespace {

CCriticalSection s_lock;
CFile* s_file = nullptr;
int s_level = -1;

} // namespace

void SetLogFile(int level, const std::string& path) {
    CSingleLock lock(s_lock);
    delete s_file;
    s_file = nullptr;
    s_level = level;
    if (path.empty() || level < 0) return;
    s_file = new CFile;
    if (s_file->Open(path, CFile::modeCreate | CFile::modeNoTruncate | CFile::modeWrite | CFile::shareDenyNone)) return;
    delete s_file;
    s_file = nullptr;
}

void Log(int level, const std::string& text) {
    if (IsTracing()) OutputDebugString("tolbrin: " + text + "\n");
    CSingleLock lock(s_lock);
    if (!s_file || level > s_level) return;
    std::tm now{};
    LocalTime(Now(), now);
    s_file->Seek(0, CFile::end);
    std::ignore = s_file->Write(FormatTime("%Y-%m-%d %H:%M:%S ", now) + text + "\n"); // a log has nowhere to complain
}

} // namespace tolbrin
