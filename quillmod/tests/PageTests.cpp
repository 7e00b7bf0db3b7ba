// The programs and commands that the pages print, as somebody would try them who has read nothing else.
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/SampleRoad.h"
#include "tests/support/SourcePath.h"

#include <gtest/gtest.h>

namespace {

// What it has written once that holds the text, or when it has ended. Lasting ones are ended then.
std::string OutputOf(const std::vector<std::string>& words, const std::string& awaited) {
    CProcess process;
    std::string output;
    if (!process.Start({.commandLine = "/usr/bin/setpriv --pdeathsig KILL /usr/bin/stdbuf -oL",
                        .folder = InstallFolder(),
                        .output = true,
                        .arguments = words}))
        return "not started";
    for (const uint64_t begun = TickCount64(); output.find(awaited) == output.npos && TickCount64() - begun < 60000;) {
        const bool ended = process.Wait(20);
        output += process.ReadAvailable();
        if (ended) return output;
    }
    process.Terminate();
    process.Wait(INFINITE);
    return output;
}

std::vector<std::string> PrintedCommands(const std::string& page) {
    std::string text;
    EXPECT_TRUE(ReadWholeFile(SourcePath(page), text));
    std::vector<std::string> commands;
    bool inBlock = false;
    for (const std::string& line : Split(text, '\n')) {
        if (line.starts_with("```")) inBlock = line == "```sh";
        if (line.starts_with(inBlock ? "suite " : "    suite ")) commands.push_back(Trim(line));
    }
    return commands;
}

TEST(Pages, PrintedProgramsWork) {
    const SampleRoad road;
    static constexpr struct {
        const char *program, *last;
    } kPrograms[] = {{"printed_hosts", "XYZ "}, {"printed_dde", "."}, {"printed_plugins", "REPLAY"}};
    for (const auto& [program, last] : kPrograms) {
        const std::string output = OutputOf({std::string("./") + program}, last);
        EXPECT_NE(output.find(last), output.npos) << program << ": " << output;
        EXPECT_EQ(output.find("error"), output.npos) << program << ": " << output;
    }
}

TEST(Pages, PrintedCommandsWork) {
    const SampleRoad road;
    for (const char* page : {"docs/dde.md", "docs/hosts.md"})
        for (const std::string& command : PrintedCommands(page)) {
            const std::string output = OutputOf({"/bin/bash", "-c", "PATH=$PWD:$PATH\n" + command + "\necho code $?"}, "\t");
            EXPECT_TRUE(output.find('\t') != output.npos || output.ends_with("code 0\n")) << command << ": " << output;
        }
}

TEST(Pages, TheMarketTellsTheShortNameOfAnOption) {
    const SampleRoad road;
    const std::string printed = "sed \"/^...bash/,/^...$/!d; /^...bash/d; /^...$/d; s|~/.local/share/ravolt|$RAVOLT_HOME|\" ";
    EXPECT_EQ(OutputOf({"/bin/bash", "-c", printed + SourcePath("docs/dde.md") + " | bash"}, "\n"), "1\tIBM AT\n");
}

} // namespace
