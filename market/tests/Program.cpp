#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <gtest/gtest.h>

static std::string Place() { return RunFolder() + "market"; }

static bool Soon(const std::function<bool()>& done) { return PumpFor(20000, done); }

TEST(Program, TellsWhereItIsAndEndsCleanly) {
    const std::string market = "'" + InstallFolder() + "market' ";
    ASSERT_EQ(std::system((market + "--port 0 &").c_str()), 0);
    ASSERT_TRUE(Soon([] { return FileExists(Place()); }));
    const int process = GetPrivateProfileInt("market", "process", 0, Place()), port = GetPrivateProfileInt("market", "data", 0, Place());
    ASSERT_GT(process, 0);

    // A taken port is told in plain words, and the market that has it stays where it was.
    FILE* second = popen((market + Format("--port %d 2>&1", port)).c_str(), "r");
    char text[200] = {};
    EXPECT_TRUE(std::fgets(text, sizeof text, second));
    EXPECT_EQ(pclose(second) >> 8, 1);
    EXPECT_TRUE(std::string_view(text).starts_with(Format("The port %d cannot be had", port))) << text;
    EXPECT_EQ(GetPrivateProfileInt("market", "process", 0, Place()), process);

    // One that may take another port notes itself, and gives way to the first when it ends.
    const std::string withSecond = "(" + market + Format("--port %d --any-port --with-parent & until ! grep -q process=%d '", port, process)
                                   + Place() + "'; do sleep 0.05; done)";
    ASSERT_EQ(std::system(withSecond.c_str()), 0);
    EXPECT_TRUE(Soon([&] { return GetPrivateProfileInt("market", "process", 0, Place()) == process; }));

    EXPECT_EQ(kill(process, SIGTERM), 0);
    EXPECT_TRUE(Soon([] { return !FileExists(Place()); }));
    EXPECT_EQ(std::system((market + "--dance 2>/dev/null").c_str()) >> 8, 2);

    // The shell that starts this one ends as soon as it serves.
    const std::string shell = "(" + market + "--port 0 --with-parent & until [ -e '" + Place() + "' ]; do sleep 0.05; done)";
    ASSERT_EQ(std::system(shell.c_str()), 0);
    EXPECT_TRUE(Soon([] { return !FileExists(Place()); }));
}
