// Messages between threads, each beside its plain twin: a locked queue with a wake-up, a bare exchange of two conditions.
#include "platform/core/include/MsgWnd.h"

#include <benchmark/benchmark.h>

#include <condition_variable>
#include <deque>
#include <thread>

namespace {

constexpr int kMessages = 100000;

struct PlainMessage {
    HWND window;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};

class PlainQueue {
public:
    void Put(const PlainMessage& message) {
        {
            std::lock_guard guard(m_lock);
            m_queue.push_back(message);
        }
        m_came.notify_one();
    }
    PlainMessage Take() {
        std::unique_lock guard(m_lock);
        m_came.wait(guard, [this] { return !m_queue.empty(); });
        const PlainMessage message = m_queue.front();
        m_queue.pop_front();
        return message;
    }

private:
    std::mutex m_lock;
    std::condition_variable m_came;
    std::deque<PlainMessage> m_queue;
};

struct Counter : CMsgWnd {
    Counter() {
        CreateMessageWindow("", "");
        OnMessage(WM_USER, &Counter::OnUser);
    }
    LRESULT OnUser(WPARAM, LPARAM) { return ++count; }
    int count = 0;
};

template <class Post> void PostFrom(int threads, Post post) {
    std::vector<std::jthread> posters;
    for (int t = 0; t < threads; ++t)
        posters.emplace_back([=] {
            for (int i = 0; i < kMessages / threads; ++i) post(i);
        });
}

} // namespace

static void PlainQueueBetweenThreads(benchmark::State& state) {
    for (auto _ : state) {
        PlainQueue queue;
        std::jthread poster([&] { PostFrom(int(state.range(0)), [&](int i) { queue.Put({1, WM_USER, WPARAM(i), 0}); }); });
        for (int i = 0; i < kMessages; ++i) benchmark::DoNotOptimize(queue.Take());
    }
    state.SetItemsProcessed(state.iterations() * kMessages);
}
BENCHMARK(PlainQueueBetweenThreads)->Arg(1)->Arg(4)->UseRealTime();

static void PostMessageBetweenThreads(benchmark::State& state) {
    for (auto _ : state) {
        Counter window;
        const HWND target = window.m_hWnd;
        std::jthread poster([&] { PostFrom(int(state.range(0)), [=](int i) { PostMessage(target, WM_USER, WPARAM(i)); }); });
        PumpFor(INFINITE, [&] { return window.count == kMessages; });
    }
    state.SetItemsProcessed(state.iterations() * kMessages);
}
BENCHMARK(PostMessageBetweenThreads)->Arg(1)->Arg(4)->UseRealTime();

static void PlainExchange(benchmark::State& state) {
    PlainQueue there, back;
    std::jthread answerer([&] {
        while (there.Take().message) back.Put({});
    });
    for (auto _ : state) {
        there.Put({1, WM_USER, 0, 0});
        back.Take();
    }
    there.Put({});
}
BENCHMARK(PlainExchange)->UseRealTime();

static void SendMessageBetweenThreads(benchmark::State& state) {
    std::atomic<HWND> target = 0;
    std::jthread answerer([&] {
        Counter window;
        target = window.m_hWnd;
        RunLoop();
    });
    while (!target) std::this_thread::yield();
    for (auto _ : state) SendMessage(target, WM_USER);
    PostMessage(target, WM_QUIT);
}
BENCHMARK(SendMessageBetweenThreads)->UseRealTime();

static void SendMessageInOneThread(benchmark::State& state) {
    Counter window;
    for (auto _ : state) window.SendMessage(WM_USER);
}
BENCHMARK(SendMessageInOneThread);
