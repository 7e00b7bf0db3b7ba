// Windows of the news program are tested in fixed colours and without a display.
#include "platform/ui/include/WinApp.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    TestHome home;
    setenv("RAVOLT_WEB", "record", 1);
    CWindowApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
