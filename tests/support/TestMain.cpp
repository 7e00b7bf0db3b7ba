// Every test process has a suite folder of its own and the layer's message loop, and leaves nothing behind.
#include "tests/support/TestHome.h"

#include "platform/core/include/MsgWnd.h"

#include <gtest/gtest.h>

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    TestHome home;
    CCoreApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
