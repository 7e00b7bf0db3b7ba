// The messages and timers of one thread: a line of posted messages, one of sent ones, and the loop that serves them. Any thread may
// post and send to it, only its own delivers. Lines are never freed but used again by later threads, so a pointer to one stays good.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/loop/Listeners.h"
#include "platform/core/loop/Timers.h"

#include <atomic>
#include <deque>
#include <mutex>

// What brings a thread round to its line. Plain threads wait by themselves; the GUI thread runs in the toolkit's loop.
class ThreadLoop {
public:
    virtual ~ThreadLoop() = default;
    virtual void Wake() = 0; // from any thread, under the line's lock
    virtual void TimersChanged() = 0;
    virtual int Run() = 0; // until Quit
    virtual bool PumpFor(DWORD ms, const std::function<bool()>& stop) = 0;
    virtual void Quit(int code) = 0;
};

class ThreadLine {
public:
    struct Extra { // what few messages have
        std::function<void(LPARAM)> drop;
        std::function<void()> function; // stands in place of a message
    };
    struct Posted {
        HWND window = 0;
        UINT message = 0;
        WPARAM wParam = 0;
        LPARAM lParam = 0;
        std::unique_ptr<Extra> extra;
    };
    struct Sent {
        HWND window = 0;
        UINT message = 0;
        WPARAM wParam = 0;
        LPARAM lParam = 0;
        std::function<void(LRESULT)> answer; // called on the line's thread, always exactly once
        std::function<LRESULT()> function;   // stands in place of a message
    };

    static ThreadLine& Current();
    static ThreadLine& Gui(); // the one of the program's first thread, also before that has asked for it
    bool IsCurrent() const;

    bool Post(Posted message); // false when the thread has ended; the message is dropped then
    size_t Waiting();          // posted messages that the thread has not taken yet
    void Send(Sent message);
    // From another thread; serves that thread's own sent messages meanwhile. 0 after `ms`, the message may be handled later.
    LRESULT SendAndWait(Sent message, DWORD ms = INFINITE);
    void Signal(); // ends the wait that the thread is in, or the next one

    // All below is for the line's own thread.
    void LoopCame(); // from here on a new post wakes the loop again
    void ServeSent();
    void DeliverPosted(); // up to the present end: what handlers post meanwhile waits for the next turn
    bool IsEmpty() const;
    void TickTimers();                                                           // each timer that is due now, once
    void WaitForWork(Timers::Time until, int descriptor = -1, short events = 0); // or until that descriptor is ready

    void SetLoop(ThreadLoop* loop); // null: back to the plain one
    ThreadLoop& Loop() { return *m_loop; }
    void DropAll(); // nobody will deliver any more

    void SetTimer(HWND window, UINT id, UINT ms, std::function<void()> tick);
    bool KillTimer(HWND window, UINT id);
    void WindowGone(HWND window) { m_timers.KillAll(window); }
    Timers::Time NextTimer() const { return m_timers.NextDue(); }

    // For IsHungWindow: when did the thread take its last message, and does it wait for the next?
    void TookMessage();
    void WaitsForMessages() { m_tookAt.store(0, std::memory_order_relaxed); }
    bool IsHung() const;

    Listeners<bool(MSG&)> filters;
    Listeners<void(const MSG&)> hooks;
    bool quitting = false;
    int quitCode = 0;

private:
    struct Ending;
    ThreadLine();
    void Open();
    void Close();
    void ClearSignal();
    void Deliver(Posted& message);
    LRESULT Dispatch(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    std::mutex m_lock;
    std::vector<Posted> m_incoming;
    std::deque<Sent> m_sent;
    bool m_woken = false; // the loop will come round by itself
    bool m_open = true;
    std::atomic<uint64_t> m_postedCount = 0;
    std::atomic<int> m_sentCount = 0;
    std::atomic<uint32_t> m_tookAt = 0;

    std::vector<Posted> m_batch; // taken from m_incoming, delivered from m_next on
    size_t m_next = 0;
    uint64_t m_deliveredCount = 0;
    Timers m_timers;

    int m_signal = -1; // an eventfd; ends every wait of this thread
    std::atomic<bool> m_signalled = false;
    std::unique_ptr<ThreadLoop> m_plainLoop;
    ThreadLoop* m_loop = nullptr;
};

void ReportHandlerException(); // inside a catch block: the loop goes on
