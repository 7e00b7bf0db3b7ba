// The client library has one session for the life of a process, and closing ends it. A case that closes it begins with
//     if (RunsInOwnProcess()) return;
// so that it also works when a program runs many cases.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"

#include <gtest/gtest.h>

// A failure there is a fatal one here. A case that has failed can't be skipped any more, so that it would run after a SetUp that has only
// called this; after a fatal failure it doesn't.
inline void RunInOwnProcess() {
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    CProcess process;
    const std::string name = std::string(test.test_suite_name()) + "." + test.name();
    ASSERT_TRUE(process.Start({.commandLine = "\"" + ProgramPath() + "\" --gtest_filter=" + name, .output = true}))
        << "cannot start " << ProgramPath();
    std::string output;
    const auto hasEnded = [&] {
        output += process.ReadAvailable();
        return process.ExitCode() != CProcess::kStillRunning;
    };
    if (!PumpFor(120000, hasEnded)) process.Terminate();
    ASSERT_EQ(process.ExitCode(), 0) << output + process.ReadAvailable();
}

inline bool RunsInOwnProcess() { // true: it has run, in another process
    if (testing::UnitTest::GetInstance()->test_to_run_count() == 1) return false;
    RunInOwnProcess();
    return true;
}
