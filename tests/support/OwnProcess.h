// The client library has one session for the life of a process, and closing ends it. A case that closes it begins with
//     if (RunsInOwnProcess()) return;
// so that it also works when a program runs many cases.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"

#include <gtest/gtest.h>

inline bool RunsInOwnProcess() { // true: it has run, in another process
    const testing::UnitTest& program = *testing::UnitTest::GetInstance();
    if (program.test_to_run_count() == 1) return false;
    const testing::TestInfo& test = *program.current_test_info();
    CProcess process;
    const std::string name = std::string(test.test_suite_name()) + "." + test.name();
    if (!process.Start({.commandLine = "\"" + ProgramPath() + "\" --gtest_filter=" + name, .output = true})) {
        ADD_FAILURE() << "cannot start " << ProgramPath();
        return true;
    }
    std::string output;
    const auto hasEnded = [&] {
        output += process.ReadAvailable();
        return process.ExitCode() != CProcess::kStillRunning;
    };
    if (!PumpFor(120000, hasEnded)) process.Terminate();
    EXPECT_EQ(process.ExitCode(), 0) << output + process.ReadAvailable();
    return true;
}
