#include "platform/core/include/Clock.h"
#include "platform/core/include/Crash.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/uio.h>
#include <unistd.h>

bool IsTracing() {
    static const bool tracing = !Environment("RAVOLT_TRACE").empty();
    return tracing;
}

void OutputDebugString(const std::string& text) {
    if (!IsTracing()) return;
    static const int file = [] {
        const std::string folder = SuiteFolder() + "trace/";
        CreateFolders(folder);
        return open(ToUtf8(folder + PathTail(ProgramPath()) + ".log").c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    }();
    std::tm now{};
    const int64_t ms = NowMs();
    LocalTime(ms / 1000, now);
    std::string line = Format("%02d:%02d:%02d.%03d %u %s", now.tm_hour, now.tm_min, now.tm_sec, ms % 1000, CurrentThreadId(), text);
    if (!line.ends_with('\n')) line += '\n';
    if (write(file, line.data(), line.size()) < 0) return; // one write a line, so that threads don't mix
}

static std::atomic<CheckHook> s_checkHook = nullptr;

void ReportCheck(const char* file, int line, const char* function, const char* expression) {
    if (const CheckHook hook = s_checkHook) return hook(file, line, function, expression);
    PrintFailedCheck(file, line, function, expression);
}

void PrintFailedCheck(const char* file, int line, const char* function, const char* expression) {
    const std::string text = Format("%s:%d: %s: check failed: %s", file, line, function, expression);
    std::fprintf(stderr, "%s\n", text.c_str());
    OutputDebugString(text);
}

CheckHook SetCheckHook(CheckHook hook) { return s_checkHook.exchange(hook); }

bool IsReadable(const void* pointer, size_t size) {
    // The kernel copies one byte of each page into a file of its own, and stops where it can't.
    static const int file = memfd_create("readable", MFD_CLOEXEC);
    constexpr size_t kPage = 4096;
    constexpr int kBatch = 1024;
    auto at = reinterpret_cast<uintptr_t>(pointer);
    if (at + size < at) return false;
    for (const uintptr_t end = at + size; at < end;) {
        iovec bytes[kBatch];
        int count = 0;
        for (; at < end && count < kBatch; at = (at / kPage + 1) * kPage) bytes[count++] = {reinterpret_cast<void*>(at), 1};
        if (pwritev(file, bytes, count, 0) != count) return false;
    }
    return true;
}
