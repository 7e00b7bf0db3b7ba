// All open feeds of this process and the one thread that runs them. Never destroyed: callers may still close handles at exit.
#pragma once
#include "outside/tolbrin/Feed.h"

#include <atomic>

namespace tolbrin {

class Library {
public:
    static Library& Get();

    void Attach(const std::string& program);
    void Detach(); // the last one closes everything
    void SetCallback(Callback callback) { m_callback = callback; }

    int Open(int service, FeedOptions options, Handle* handle, CEvent* event, HWND window, UINT message);
    void Close(Handle handle);
    std::shared_ptr<Mailbox> Find(Handle handle);

    // Runs on the library's thread, as long as the feed is connected and of that type.
    template <class F> int Ask(Handle handle, std::function<void(F&)> request) {
        const Entry entry = FindEntry(handle);
        const auto feed = std::dynamic_pointer_cast<F>(entry.feed);
        if (!feed) return kNoSuchHandle;
        if (!entry.mailbox->IsKnownConnected()) return kNotConnected;
        Do([feed, request = std::move(request)] { request(*feed); });
        return kOk;
    }
    void Do(std::function<void()> task);

private:
    struct Entry {
        std::shared_ptr<Feed> feed;
        std::shared_ptr<Mailbox> mailbox;
    };
    Entry FindEntry(Handle handle);
    void Run();

    CCriticalSection m_lock;
    std::map<Handle, Entry> m_entries;
    Handle m_lastHandle = 0;
    int m_users = 0;
    std::string m_program;
    std::atomic<Callback> m_callback = nullptr;

    CThread m_thread;
    CEvent m_wake;
    std::vector<std::function<void()>> m_tasks;
    std::vector<std::shared_ptr<Feed>> m_feeds; // the thread's own
};

} // namespace tolbrin
