#include "platform/tools/Command.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/Text.h"

namespace {

// The words go on as they are: windows, controls <window>, get, set, click, select, answer <message box's text> <number>, key, mouse,
// command, menu, update, picture, wait, pixel.
int Drive(const Arguments& args) {
    std::string request = args[1], answer;
    for (size_t i = 2; i < args.size(); ++i) request += "\t" + args[i];
    if (!AskProgram(uint32_t(ParseInt(args[0])), "drive", request, answer))
        return Fail("the program doesn't answer; it must have been started with RAVOLT_DRIVE=1");
    Print(answer);
    return answer == "failed" || answer.starts_with("no such") || answer == "too few words" ? 1 : 0;
}

const Command kRows[] = {
    {"drive", "<process> <verb> [words...]", "works a program's windows: \"windows\", \"click 130 1\", \"picture main.png\" ...", Drive},
};
const CommandRows s_rows(kRows);

} // namespace
