#include "platform/core/include/Threads.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/system/WaitHook.h"
#include "tests/support/TestHome.h"

#include <atomic>
#include <chrono>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/eventfd.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

TEST(Waits, ReportTheLowestReadyObjectAndUseUpOnlyThatOne) {
    CEvent quiet, twice, last(false, true);
    CWaitable* const objects[] = {&quiet, &twice, &last, &twice};
    twice.Set();
    EXPECT_EQ(WaitAny(objects, INFINITE), 1);
    EXPECT_FALSE(twice.Test());
    EXPECT_EQ(WaitAny(objects, INFINITE), 2);
    EXPECT_EQ(WaitAny(objects, 1), kWaitTimeout);
}

TEST(Waits, TakeSixtyFourObjectsOfAllKinds) {
    CFolderWatch watch(TestHome::Folder());
    CThread thread;
    std::vector<std::unique_ptr<CEvent>> events;
    std::vector<CWaitable*> objects = {&watch, &thread};
    CEvent stop;
    thread.Start([&stop] { return stop.Wait(INFINITE) ? 5 : 0; });
    while (objects.size() < 64) objects.push_back(events.emplace_back(std::make_unique<CEvent>()).get());

    std::thread setter([&] { std::this_thread::sleep_for(5ms), events.back()->Set(); });
    EXPECT_EQ(WaitAny(objects, 10000), 63);
    setter.join();
    stop.Set();
    EXPECT_EQ(WaitAny(objects, 10000), 1);
    EXPECT_EQ(thread.Result(), 5);
    std::ofstream(TestHome::Folder() + "new file") << "text";
    EXPECT_EQ(WaitAny(objects, 10000), 0);
}

// A woken thread may leave with a lower index; the event must then reach the other thread.
TEST(Waits, LoseNoEventBetweenThreads) {
    CEvent work, own, taken;
    std::atomic<int> count = 0;
    std::atomic<bool> stop = false;
    const auto consume = [&](std::vector<CWaitable*> objects) {
        while (!stop)
            if (objects[size_t(WaitAny(objects, INFINITE))] == &work) ++count, taken.Set();
    };
    std::thread first(consume, std::vector<CWaitable*>{&own, &work}), second(consume, std::vector<CWaitable*>{&work});
    for (int i = 1; i <= 2000; ++i) {
        own.Set();
        work.Set();
        ASSERT_TRUE(taken.Wait(10000)) << "event " << i << " was lost";
        ASSERT_EQ(count, i);
    }
    stop = true;
    own.Set();
    first.join();
    work.Set();
    second.join();
}

TEST(Waits, AnswerWhatIsSentToTheWaitingThread) {
    struct Line {
        int descriptor = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        CEvent answered;
        int ended = 0;
    } line;
    const WaitHook own = ThreadWaitHook();
    ThreadWaitHook() = {.descriptor = line.descriptor,
                        .serve =
                            [](void* context) {
                                eventfd_t ignored;
                                eventfd_read(static_cast<Line*>(context)->descriptor, &ignored);
                                static_cast<Line*>(context)->answered.Set();
                            },
                        .ended = [](void* context) { ++static_cast<Line*>(context)->ended; },
                        .context = &line};
    CThread worker;
    worker.Start([&line] {
        eventfd_write(line.descriptor, 1);
        return line.answered.Wait(10000) ? 1 : 0;
    });
    EXPECT_TRUE(worker.Join());
    EXPECT_EQ(worker.Result(), 1);
    EXPECT_EQ(line.ended, 1);
    ThreadWaitHook() = own;
    close(line.descriptor);
}

TEST(Events, OfOneNameAreOneEvent) {
    CEvent first(true, false, "EvServer"), second(false, true, "EvServer"), other(true, false, "EvClient");
    EXPECT_FALSE(second.Test()); // the first opener's state stands
    second.Set();
    EXPECT_TRUE(first.Wait(0) && first.Wait(0));
    EXPECT_FALSE(other.Test());
}

TEST(Threads, CanStartAgainEndInAnExceptionAndDeleteTheirOwnObject) {
    CThread thread;
    EXPECT_TRUE(thread.Join(0)); // never started
    CEvent go;
    ASSERT_TRUE(thread.Start([&] { return go.Wait(INFINITE) ? 7 : 0; }));
    EXPECT_FALSE(thread.Start([] { return 0; }));
    EXPECT_FALSE(thread.Join(1));
    go.Set();
    EXPECT_TRUE(thread.Join());
    EXPECT_EQ(thread.Result(), 7);
    ASSERT_TRUE(thread.Start([]() -> int { throw std::runtime_error("on purpose"); }));
    EXPECT_TRUE(thread.Join());
    EXPECT_EQ(thread.Result(), -1);

    CEvent gone;
    auto* own = new CThread;
    own->Start([own, &gone] { return delete own, gone.Set(), 0; });
    EXPECT_TRUE(gone.Wait(10000));

    auto data = std::make_shared<CEvent>();
    thread.Start([data, &gone] { return data->Wait(INFINITE), gone.Set(), 0; });
    thread.Abandon();
    EXPECT_TRUE(thread.Start([] { return 0; }));
    data->Set();
    EXPECT_TRUE(gone.Wait(10000));
}

TEST(Mutexes, BelongToOneThreadAndCountItsLocks) {
    CMutex first("turn"), second("turn");
    ASSERT_TRUE(first.Lock() && second.Lock());
    const auto otherThreadGetsIt = [](DWORD ms) {
        bool got = false;
        std::thread([&] {
            CMutex mutex("turn");
            got = mutex.Lock(ms);
            if (got) mutex.Unlock();
        }).join();
        return got;
    };
    first.Unlock();
    EXPECT_FALSE(otherThreadGetsIt(5));
    second.Unlock();
    EXPECT_TRUE(otherThreadGetsIt(1000));
}

TEST(SharedMemory, IsNewAgainAfterItsLastUser) {
    EXPECT_EQ(CSharedMemory("ring", 0).Data(), nullptr);
    {
        CSharedMemory first("ring", 100000), second("ring", 0), larger("ring", 100001);
        ASSERT_TRUE(first.Data() && second.Data());
        EXPECT_TRUE(first.IsNew() && !second.IsNew());
        EXPECT_EQ(second.Size(), 100000u);
        EXPECT_EQ(larger.Data(), nullptr);
        static_cast<char*>(first.Data())[99999] = 'x';
        EXPECT_EQ(static_cast<char*>(second.Data())[99999], 'x');
    }
    EXPECT_EQ(CSharedMemory("ring", 0).Data(), nullptr);
    CSharedMemory again("ring", 100000);
    ASSERT_TRUE(again.Data());
    EXPECT_TRUE(again.IsNew());
    EXPECT_EQ(static_cast<char*>(again.Data())[99999], 0);
}

TEST(FolderWatches, FireForEveryWatchOfAFolderUntilTheyAreArmedAgain) {
    const std::string folder = TestHome::Folder() + "watched/";
    ASSERT_EQ(CreateFolder(folder), kFileOk);
    CFolderWatch first(folder), second(folder), missing(folder + "none");
    EXPECT_TRUE(first.IsWatching());
    EXPECT_FALSE(missing.IsWatching());
    EXPECT_FALSE(first.Wait(0));
    std::ofstream(folder + "table.tab") << "rows";
    EXPECT_TRUE(first.Wait(10000) && first.Wait(0) && second.Wait(0));
    first.Next();
    EXPECT_FALSE(first.Wait(0));
    std::ofstream(folder + "table.tab") << "more rows";
    EXPECT_TRUE(first.Wait(10000));
    second.Next(); // what came before Next is not lost
    EXPECT_TRUE(second.Wait(0));
    EXPECT_FALSE(missing.Wait(0));
}
