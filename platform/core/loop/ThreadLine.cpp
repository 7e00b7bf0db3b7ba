#include "platform/core/loop/ThreadLine.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/loop/PlainLoop.h"
#include "platform/core/loop/WindowTable.h"
#include "platform/core/system/WaitHook.h"

#include <algorithm>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <utility>

namespace {

struct FreeLines {
    std::mutex lock;
    std::vector<ThreadLine*> lines;
};
FreeLines& Free() {
    static FreeLines& free = *new FreeLines;
    return free;
}

constinit thread_local ThreadLine* s_current = nullptr;
constexpr uint32_t kHungAfter = 5000; // ms

uint32_t Ticks() { return uint32_t(std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1)) | 1; } // never 0

} // namespace

// Lets a thread's line go with the thread.
struct ThreadLine::Ending {
    ThreadLine* line = nullptr;
    ~Ending() {
        if (!line) return;
        line->Close();
        s_current = nullptr;
        ThreadWaitHook() = {};
        std::lock_guard guard(Free().lock);
        Free().lines.push_back(line);
    }
};

ThreadLine::ThreadLine() : m_signal(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)), m_plainLoop(new PlainLoop(*this)), m_loop(m_plainLoop.get()) {}

ThreadLine& ThreadLine::Gui() {
    static ThreadLine& line = *new ThreadLine;
    return line;
}

ThreadLine& ThreadLine::Current() {
    if (s_current) return *s_current;
    if (getpid() == gettid()) {
        s_current = &Gui();
    } else {
        thread_local Ending ending;
        {
            std::lock_guard guard(Free().lock);
            if (!Free().lines.empty()) {
                s_current = Free().lines.back();
                Free().lines.pop_back();
            }
        }
        if (!s_current) s_current = new ThreadLine;
        s_current->Open();
        ending.line = s_current;
    }
    ThreadWaitHook() = {s_current->m_signal,
                        [](void* line) {
                            static_cast<ThreadLine*>(line)->ClearSignal();
                            static_cast<ThreadLine*>(line)->ServeSent();
                        },
                        nullptr, s_current};
    return *s_current;
}

bool ThreadLine::IsCurrent() const { return s_current ? s_current == this : this == &Gui() && getpid() == gettid(); }

void ThreadLine::Open() {
    std::lock_guard guard(m_lock);
    m_open = true;
    quitting = false;
}

void ThreadLine::Close() {
    WindowTable::RemoveAllOf(*this);
    {
        std::lock_guard guard(m_lock);
        m_open = false;
    }
    DropAll();
    m_timers.Clear();
    filters.Clear();
    hooks.Clear();
    WaitsForMessages();
}

void ThreadLine::DropAll() {
    std::vector<Posted> posted;
    std::deque<Sent> sent;
    {
        std::lock_guard guard(m_lock);
        posted.swap(m_incoming);
        sent.swap(m_sent);
        m_sentCount = 0;
        m_woken = false;
    }
    std::vector<Posted> batch;
    batch.swap(m_batch);
    batch.erase(batch.begin(), batch.begin() + std::exchange(m_next, 0));
    m_deliveredCount = m_postedCount;
    for (std::vector<Posted>* list : {&batch, &posted})
        for (Posted& message : *list)
            if (message.extra && message.extra->drop) message.extra->drop(message.lParam);
    for (Sent& message : sent) message.answer(0);
}

bool ThreadLine::Post(Posted message) {
    {
        std::lock_guard guard(m_lock);
        if (m_open) {
            m_incoming.push_back(std::move(message));
            m_postedCount.fetch_add(1, std::memory_order_release);
            if (!std::exchange(m_woken, true)) m_loop->Wake();
            return true;
        }
    }
    if (message.extra && message.extra->drop) message.extra->drop(message.lParam);
    return false;
}

size_t ThreadLine::Waiting() {
    std::lock_guard guard(m_lock);
    return m_incoming.size();
}

void ThreadLine::Send(Sent message) {
    {
        std::lock_guard guard(m_lock);
        if (m_open) {
            m_sent.push_back(std::move(message));
            m_sentCount.fetch_add(1, std::memory_order_release);
            if (!std::exchange(m_woken, true)) m_loop->Wake();
            Signal(); // the thread may be in a wait and not in its loop
            return;
        }
    }
    message.answer(0);
}

LRESULT ThreadLine::SendAndWait(Sent message, DWORD ms) {
    struct Wait {
        LRESULT result = 0;
        std::atomic<bool> done = false;
    };
    const auto wait = std::make_shared<Wait>(); // the answer may come when nobody waits any more
    ThreadLine& own = Current();
    message.answer = [wait, &own](LRESULT result) {
        wait->result = result;
        wait->done.store(true, std::memory_order_release);
        own.Signal();
    };
    Send(std::move(message));
    const auto until = EndOf(ms);
    while (!wait->done.load(std::memory_order_acquire)) {
        if (ms != INFINITE && std::chrono::steady_clock::now() >= until) return 0;
        own.WaitForWork(until);
        own.ServeSent();
    }
    return wait->result;
}

void ThreadLine::Signal() {
    if (m_signalled.exchange(true, std::memory_order_acq_rel)) return;
    const uint64_t one = 1;
    [[maybe_unused]] auto written = write(m_signal, &one, sizeof one);
}

// The descriptor first, then the flag: a signal between the two would be lost the other way round. Whoever clears looks at the
// lines afterwards, never before.
void ThreadLine::ClearSignal() {
    uint64_t count;
    [[maybe_unused]] auto got = read(m_signal, &count, sizeof count);
    m_signalled.exchange(false, std::memory_order_acq_rel);
}

void ThreadLine::WaitForWork(Timers::Time until, int descriptor, short events) {
    pollfd files[] = {{m_signal, POLLIN, 0}, {descriptor, events, 0}};
    timespec left = {};
    if (until != Timers::Time::max()) {
        const auto ns = std::max<int64_t>(std::chrono::nanoseconds(until - std::chrono::steady_clock::now()).count(), 0);
        left = {time_t(ns / 1'000'000'000), long(ns % 1'000'000'000)};
    }
    ppoll(files, 2, until == Timers::Time::max() ? nullptr : &left, nullptr);
    if (files[0].revents) ClearSignal();
}

void ThreadLine::LoopCame() {
    std::lock_guard guard(m_lock);
    m_woken = false;
}

bool ThreadLine::IsEmpty() const {
    return m_postedCount.load(std::memory_order_acquire) == m_deliveredCount && !m_sentCount.load(std::memory_order_acquire);
}

void ThreadLine::ServeSent() {
    while (m_sentCount.load(std::memory_order_acquire)) {
        Sent message;
        {
            std::lock_guard guard(m_lock);
            if (m_sent.empty()) return;
            message = std::move(m_sent.front());
            m_sent.pop_front();
            m_sentCount.fetch_sub(1, std::memory_order_relaxed);
        }
        TookMessage();
        LRESULT result = 0;
        try {
            result = message.function ? message.function() : Dispatch(message.window, message.message, message.wParam, message.lParam);
        } catch (...) { ReportHandlerException(); }
        message.answer(result);
    }
}

void ThreadLine::DeliverPosted() {
    const uint64_t end = m_postedCount.load(std::memory_order_acquire);
    for (;;) {
        ServeSent();
        if (int64_t(end - m_deliveredCount) <= 0) return; // a handler's own loop may have delivered the rest
        if (m_next == m_batch.size()) {
            m_batch.clear();
            m_next = 0;
            std::lock_guard guard(m_lock);
            m_batch.swap(m_incoming);
        }
        Posted message = std::move(m_batch[m_next++]);
        ++m_deliveredCount;
        Deliver(message);
    }
}

void ThreadLine::Deliver(Posted& message) {
    try {
        if (message.extra && message.extra->function) return message.extra->function();
        if (message.message == WM_QUIT) {
            quitting = true;
            quitCode = int(message.wParam);
            return m_loop->Quit(quitCode);
        }
        if (!WindowTable::Find(message.window, *this)) {
            if (message.extra && message.extra->drop) message.extra->drop(message.lParam);
            return;
        }
        if (!hooks.IsEmpty() || !filters.IsEmpty()) {
            MSG seen{message.window, message.message, message.wParam, message.lParam, GetTickCount(), {}};
            HookMessage(seen);
            const bool input = (seen.message >= WM_KEYDOWN && seen.message < WM_INITDIALOG)
                               || (seen.message >= WM_MOUSEMOVE && seen.message <= WM_MOUSEWHEEL);
            if (input && FilterMessage(seen)) return;
        }
        Dispatch(message.window, message.message, message.wParam, message.lParam);
    } catch (...) { ReportHandlerException(); }
}

LRESULT ThreadLine::Dispatch(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    CMsgWnd* target = WindowTable::Find(window, *this);
    return target ? target->CallWindowProc(message, wParam, lParam) : 0;
}

void ThreadLine::TickTimers() {
    const auto now = std::chrono::steady_clock::now();
    Timers::Timer timer;
    while (m_timers.IsDue(now)) {
        DeliverPosted();
        if (!m_timers.Take(now, timer)) break;
        m_loop->TimersChanged(); // before the handler, which may run a loop of its own
        try {
            if (timer.tick)
                timer.tick();
            else
                Dispatch(timer.window, WM_TIMER, timer.id, 0);
        } catch (...) { ReportHandlerException(); }
    }
    m_loop->TimersChanged();
}

void ThreadLine::SetTimer(HWND window, UINT id, UINT ms, std::function<void()> tick) {
    m_timers.Set(window, id, ms, std::move(tick));
    m_loop->TimersChanged();
}

bool ThreadLine::KillTimer(HWND window, UINT id) { return m_timers.Kill(window, id); }

void ThreadLine::SetLoop(ThreadLoop* loop) {
    {
        std::lock_guard guard(m_lock);
        m_loop = loop ? loop : m_plainLoop.get();
        m_woken = !m_incoming.empty() || !m_sent.empty();
        if (m_woken) m_loop->Wake();
    }
    m_loop->TimersChanged();
}

void ThreadLine::TookMessage() { m_tookAt.store(Ticks(), std::memory_order_relaxed); }

bool ThreadLine::IsHung() const {
    const uint32_t took = m_tookAt.load(std::memory_order_relaxed);
    return took && Ticks() - took > kHungAfter;
}

void ReportHandlerException() {
    std::string what = "unknown exception";
    try {
        throw;
    } catch (const std::exception& e) { what = e.what(); } catch (...) {
    }
    ReportCheck(__FILE__, __LINE__, "message handler", what.c_str());
}
