#include "outside/tolbrin/Library.h"

#include "outside/tolbrin/DepthFeed.h"
#include "outside/tolbrin/HeadlineRelay.h"
#include "outside/tolbrin/QuoteFeed.h"
#include "outside/tolbrin/TickFeed.h"
#include "platform/core/include/Clock.h"

#include <algorithm>

namespace tolbrin {
namespace {

constexpr size_t kMostWaits = 64; // of one wait
constexpr DWORD kLongestWait = 60000, kCrowdedWait = 20, kTaskTime = 5000;

std::shared_ptr<Feed> MakeFeed(int service, bool dataManager, FeedOptions options, std::shared_ptr<Mailbox> mailbox) {
    switch (service) {
    case kQuotes: return std::make_shared<QuoteFeed>(std::move(options), std::move(mailbox));
    case kTicks:
    case kSecondTicks: return std::make_shared<TickFeed>(std::move(options), std::move(mailbox));
    case kHistory: return std::make_shared<HistoryFeed>(std::move(options), std::move(mailbox));
    case kDepth: return std::make_shared<DepthFeed>(std::move(options), std::move(mailbox));
    case kNews:
        if (dataManager) return std::make_shared<HeadlineRelay>(std::move(options), std::move(mailbox));
        return std::make_shared<NewsFeed>(std::move(options), std::move(mailbox));
    default: return nullptr;
    }
}

} // namespace

Library& Library::Get() {
    static Library* const library = new Library;
    return *library;
}

void Library::Attach(const std::string& program, bool dataManager) {
    CSingleLock lock(m_lock);
    ++m_users;
    m_program = program;
    m_dataManager = dataManager;
}

std::string Library::Program() {
    CSingleLock lock(m_lock);
    return m_program;
}

void Library::Detach() {
    std::vector<Handle> open;
    {
        CSingleLock lock(m_lock);
        if (m_users == 0 || --m_users) return;
        for (const auto& [handle, entry] : m_entries) open.push_back(handle);
    }
    for (Handle handle : open) Close(handle);
    m_callback = nullptr;
    if (m_thread.IsRunning()) FinishTasks(); // the program may end now, and take with it what a feed at work still uses
}

int Library::Open(int service, FeedOptions options, Handle* handle, CEvent* event, HWND window, UINT message) {
    CSingleLock lock(m_lock);
    const Handle next = m_lastHandle + 1;
    options.program = m_program;
    const auto mailbox = std::make_shared<Mailbox>(next, event, window, message, m_callback.load());
    const auto feed = MakeFeed(service, m_dataManager, std::move(options), mailbox);
    if (!feed) return kRefused;
    m_lastHandle = *handle = next;
    m_entries[next] = {feed, mailbox};
    if (!m_thread.IsRunning())
        m_thread.Start([this] {
            Run();
            return 0;
        });
    Do([this, feed] {
        m_feeds.push_back(feed);
        feed->Start();
    });
    return kOk;
}

void Library::Close(Handle handle) {
    const Entry entry = FindEntry(handle);
    if (!entry.feed) return;
    entry.mailbox->Shut();
    CSingleLock lock(m_lock);
    m_entries.erase(handle);
    Do([this, feed = entry.feed] { std::erase(m_feeds, feed); });
}

Library::Entry Library::FindEntry(Handle handle) {
    CSingleLock lock(m_lock);
    const auto found = m_entries.find(handle);
    return found == m_entries.end() ? Entry{} : found->second;
}

std::shared_ptr<Mailbox> Library::Find(Handle handle) { return FindEntry(handle).mailbox; }

void Library::Do(std::function<void()> task) {
    CSingleLock lock(m_lock);
    m_tasks.push_back(std::move(task));
    m_wake.Set();
}

void Library::FinishTasks() {
    if (m_thread.IsCurrent()) return; // inside a callback
    const auto done = std::make_shared<CEvent>();
    Do([done] { done->Set(); });
    done->Wait(kTaskTime);
}

void Library::Run() {
    std::vector<CWaitable*> waits;
    for (;;) {
        std::vector<std::function<void()>> tasks;
        {
            CSingleLock lock(m_lock);
            tasks.swap(m_tasks);
        }
        for (const auto& task : tasks) task();
        tasks.clear(); // the last owner of a closed feed may be among them
        for (const auto& feed : m_feeds) feed->Serve();

        waits.assign(1, &m_wake);
        const uint64_t now = TickCount64();
        DWORD wait = kLongestWait;
        for (const auto& feed : m_feeds) {
            feed->AddWaitables(waits);
            if (const uint64_t next = feed->NextTime()) wait = std::min(wait, DWORD(next > now ? next - now : 0));
        }
        // More than one wait can hold: the rest is looked after often enough.
        if (waits.size() > kMostWaits) {
            waits.resize(kMostWaits);
            wait = std::min(wait, kCrowdedWait);
        }
        WaitAny(waits, wait);
    }
}

} // namespace tolbrin
