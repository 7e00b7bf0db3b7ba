// All open feeds of this process and the one thread that runs them. Never destroyed: callers may still close handles at exit.
#pragma once
#include "outside/tolbrin/Feed.h"

#include <atomic>

namespace tolbrin {

class Library {
public:
    static Library& Get();

    void Attach(const std::string& program, bool dataManager);
    void Detach(); // the last one closes everything
    std::string Program();
    void SetCallback(Callback callback) { m_callback = callback; }

    int Open(int service, FeedOptions options, Handle* handle, CEvent* event, HWND window, UINT message);
    void Close(Handle handle);
    std::shared_ptr<Mailbox> Find(Handle handle);

    // Runs on the library's thread, as long as the feed is connected and of that type.
    template <class F> int Ask(Handle handle, std::function<void(F&)> request) {
        const auto mailbox = Find(handle);
        return Hand(handle, std::move(request), mailbox && mailbox->IsKnownConnected());
    }
    // The same in every state of the feed.
    template <class F> int Tell(Handle handle, std::function<void(F&)> request) { return Hand(handle, std::move(request), true); }
    void Do(std::function<void()> task);
    void FinishTasks(); // those that were handed in so far

private:
    template <class F> int Hand(Handle handle, std::function<void(F&)> request, bool ready) {
        const auto feed = std::dynamic_pointer_cast<F>(FindEntry(handle).feed);
        if (!feed) return kNoSuchHandle;
        if (!ready) return kNotConnected;
        Do([feed, request = std::move(request)] { request(*feed); });
        return kOk;
    }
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
    bool m_dataManager = false; // the user is the data-manager program
    std::atomic<Callback> m_callback = nullptr;

    CThread m_thread;
    CEvent m_wake;
    std::vector<std::function<void()>> m_tasks;
    std::vector<std::shared_ptr<Feed>> m_feeds; // the thread's own
};

} // namespace tolbrin
