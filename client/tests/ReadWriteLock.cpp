#include "client/refdata/MT/ReadWriteLock.h"

#include "platform/core/include/Clock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

using namespace MultiThreading;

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
    std::atomic<bool> running = false;
    std::thread writer([&] {
        running = true;
        running.notify_one();
        const AutoLockWrite write(&lock);
        writerAt = ++order;
    });
    running.wait(false); // a busy machine may start it late
    Sleep(100);
    std::thread reader([&] {
        const AutoLockRead read(&lock);
        readerAt = ++order;
    });
    Sleep(50);
    EXPECT_EQ(order, 0);
    lock.LeaveRead();
    writer.join();
    reader.join();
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
