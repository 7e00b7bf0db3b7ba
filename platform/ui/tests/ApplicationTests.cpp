#include "platform/core/include/Process.h"

#include <gtest/gtest.h>

TEST(Application, RunsItsStepsInOrderAndAnswersTheRightCode) {
    const struct {
        const char* argument;
        const char* steps;
        int code;
    } cases[] = {{"refuse", "init;exit;", 3},           // the exit step runs all the same
                 {"close", "init;idle;more;exit;", 3},  // the main window's end ends the loop
                 {"code", "init;exit with window;", 5}, // the loop's own code comes first
                 {"lost", "", 1}};                      // without a display no thread is waited for
    for (const auto& c : cases) {
        CProcess process;
        ASSERT_TRUE(process.Start({.commandLine = std::string("ui_program ") + c.argument, .output = true}));
        ASSERT_TRUE(process.Wait(10000)) << c.argument;
        EXPECT_EQ(process.ExitCode(), c.code) << c.argument;
        EXPECT_EQ(process.ReadAvailable(), c.steps);
    }
}
