#include "quillmod/include/ILock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

struct Locked {
    bool otherThreadGotIn = false;
    explicit Locked(int threadModel) {
        ILock lock(threadModel);
        std::atomic<bool> gotIn = false;
        std::thread other;
        {
            IAutoLock guard(&lock);
            IAutoLock again(&lock); // the same thread may enter again
            other = std::thread([&] {
                IAutoLock inside(&lock);
                gotIn = true;
            });
            for (int i = 0; i < 100 && !gotIn; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            otherThreadGotIn = gotIn;
        }
        other.join();
        EXPECT_TRUE(gotIn);
    }
};

TEST(Lock, KeepsOtherThreadsOutOnlyInTheMultiThreadedModel) {
    EXPECT_FALSE(Locked(0).otherThreadGotIn);
    EXPECT_TRUE(Locked(1).otherThreadGotIn);
}

} // namespace
