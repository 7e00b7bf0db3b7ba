#include "client/refdata/MT/ReadWriteLock.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

using namespace MultiThreading;

namespace {

// A thread that has come to a lock which keeps it out.
class Blocked {
public:
    explicit Blocked(std::function<void()> body)
        : m_thread([this, body = std::move(body)] {
              m_id = CurrentThreadId();
              body();
              m_ended = true;
          }) {
        const auto isAsleep = [this] { // and not only without its turn on a busy machine
            std::string state;
            return ReadWholeFile(Format("/proc/self/task/%u/stat", m_id.load()), state) && state.find(") S ") != state.npos;
        };
        while (!m_ended && !isAsleep()) {}
    }
    void Join() { m_thread.join(); }

private:
    std::atomic<uint32_t> m_id = 0;
    std::atomic<bool> m_ended = false;
    std::thread m_thread;
};

} // namespace

TEST(ReadWriteLock, LetsOneWriterAtATimeBeAlone) {
    ReadWriteLock lock;
    int first = 0, second = 0; // equal whenever somebody reads
    std::atomic<int> errors{0};
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 20000; ++i) {
                if (t < 2 && i % 8 == 0) {
                    const AutoLockWrite write(&lock);
                    ++first;
                    const AutoLockRead own(&lock); // a writer may read
                    ++second;
                } else {
                    const AutoLockRead read(&lock);
                    if (first != second) ++errors;
                }
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(errors, 0);
    EXPECT_EQ(first, 5000);
}

TEST(ReadWriteLock, AWaitingWriterGoesBeforeNewReaders) {
    ReadWriteLock lock;
    std::atomic<int> order{0};
    int writerAt = 0, readerAt = 0;
    lock.EnterRead();
    Blocked writer([&] {
        const AutoLockWrite write(&lock);
        writerAt = ++order;
    });
    Blocked reader([&] {
        const AutoLockRead read(&lock);
        readerAt = ++order;
    });
    EXPECT_EQ(order, 0);
    lock.LeaveRead();
    writer.Join();
    reader.Join();
    EXPECT_LT(writerAt, readerAt);
}

TEST(ReadWriteLock, AWriterGivesUpAfterItsLongestWait) {
    ReadWriteLock lock("test", 50);
    lock.EnterRead();
    std::thread([&] {
        EXPECT_FALSE(lock.EnterWrite("label"));
        lock.LeaveWrite();
    }).join();
    lock.LeaveRead();
    EXPECT_TRUE(lock.EnterWrite());
    lock.LeaveWrite();
}
