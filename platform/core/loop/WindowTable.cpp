#include "platform/core/loop/WindowTable.h"

#include "platform/core/loop/ThreadLine.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace {

struct Entry {
    CMsgWnd* window;
    ThreadLine* line;
    std::string windowClass, title;
};

struct Table {
    std::mutex lock;
    std::unordered_map<HWND, Entry> windows;
    HWND last = 0;
};

// Never destroyed: windows may go as late as static objects do.
Table& All() {
    static Table& table = *new Table;
    return table;
}

// Messages come in runs to the same window. Each thread remembers its last one as long as no window has come or gone since.
std::atomic<uint32_t> s_changes = 1;
struct LastFound {
    uint32_t changes;
    HWND handle;
    CMsgWnd* window;
    ThreadLine* line;
};
constinit thread_local LastFound s_last = {};

const LastFound& Look(HWND handle) {
    const uint32_t changes = s_changes.load(std::memory_order_acquire);
    if (s_last.handle == handle && s_last.changes == changes) return s_last;
    Table& table = All();
    std::lock_guard guard(table.lock);
    auto it = table.windows.find(handle);
    if (it == table.windows.end())
        s_last = {changes, handle, nullptr, nullptr};
    else
        s_last = {changes, handle, it->second.window, it->second.line};
    return s_last;
}

} // namespace

HWND WindowTable::NewNumber() {
    Table& table = All();
    std::lock_guard guard(table.lock);
    do ++table.last;
    while (!table.last || table.windows.contains(table.last));
    return table.last;
}

HWND WindowTable::Add(CMsgWnd* window, ThreadLine& line, const std::string& windowClass, const std::string& title) {
    const HWND handle = NewNumber();
    Table& table = All();
    std::lock_guard guard(table.lock);
    table.windows.insert_or_assign(handle, Entry{window, &line, windowClass, title});
    s_changes.fetch_add(1, std::memory_order_release);
    return handle;
}

void WindowTable::Remove(HWND window) {
    Table& table = All();
    std::lock_guard guard(table.lock);
    if (table.windows.erase(window)) s_changes.fetch_add(1, std::memory_order_release);
}

void WindowTable::RemoveAllOf(const ThreadLine& line) {
    Table& table = All();
    std::lock_guard guard(table.lock);
    if (std::erase_if(table.windows, [&](const auto& entry) { return entry.second.line == &line; }))
        s_changes.fetch_add(1, std::memory_order_release);
}

ThreadLine* WindowTable::LineOf(HWND window) { return window ? Look(window).line : nullptr; }

CMsgWnd* WindowTable::Find(HWND window, const ThreadLine& line) {
    if (!window) return nullptr;
    const LastFound& found = Look(window);
    return found.line == &line ? found.window : nullptr;
}

static std::string TextOf(HWND window, std::string Entry::*text) {
    Table& table = All();
    std::lock_guard guard(table.lock);
    auto it = table.windows.find(window);
    return it == table.windows.end() ? "" : it->second.*text;
}

std::string WindowTable::ClassOf(HWND window) { return TextOf(window, &Entry::windowClass); }
std::string WindowTable::TitleOf(HWND window) { return TextOf(window, &Entry::title); }

bool WindowTable::HasWindowsOf(const std::string& windowClass) {
    Table& table = All();
    std::lock_guard guard(table.lock);
    for (const auto& [handle, entry] : table.windows)
        if (entry.windowClass == windowClass) return true;
    return false;
}
