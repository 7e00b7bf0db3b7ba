// Stands in for the user's browser: what ShellOpen is given goes into a file, a line each.
#pragma once
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

// The answer reads the lines so far.
inline std::function<std::string()> RecordShell() {
    const std::string script = TestHome::Folder() + "browser", log = TestHome::Folder() + "opened";
    DeleteFile(log);
    EXPECT_TRUE(WriteWholeFile(script, Format("#!/bin/sh\necho \"$1\" >> '%s'\n", log)));
    chmod(script.c_str(), 0700);
    EXPECT_TRUE(WritePrivateProfileString("open", "browser", script, "shell.ini"));
    return [log] {
        std::string text;
        return ReadWholeFile(log, text) ? text : "";
    };
}
