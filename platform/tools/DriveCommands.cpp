#include "platform/tools/Command.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <iostream>

namespace {

// The words go on as they are: windows, screen, controls <window>, get, set, click, select, answer <message box's text> <number>, key,
// mouse, command, menu, update, picture, shown, pixel. "wait <window> [ms]" asks "shown" again and again: a wait inside the program would
// have a modal dialog's loop inside its own.
int Drive(const Arguments& args) {
    constexpr DWORD kPatienceMs = 5000, kLookMs = 20;
    const bool waits = args[1] == "wait";
    const uint64_t end = TickCount64() + (!waits ? 0 : args.size() > 3 ? DWORD(ParseInt(args[3])) : kPatienceMs);
    std::string request = waits ? "shown" : args[1], answer;
    for (size_t i = 2; i < args.size(); ++i) request += "\t" + args[i];
    for (;; Sleep(kLookMs)) {
        if (!AskProgram(uint32_t(ParseInt(args[0])), "drive", request, answer))
            return Fail("the program doesn't answer; it must have been started with RAVOLT_DRIVE=1");
        if (answer != "failed" || TickCount64() >= end) break;
    }
    Print(answer);
    return answer == "failed" || answer.starts_with("no such") || answer == "too few words" ? 1 : 0;
}

// A journey looks hundreds of times, and a process for each look would cost more than the look.
int DriveByLines(const Arguments&) {
    for (std::string line; std::getline(std::cin, line);) {
        const Arguments words = Split(FromUtf8(line), '\t');
        std::string answer, request;
        for (size_t i = 1; i < words.size(); ++i) request += (i > 1 ? "\t" : "") + words[i];
        AskProgram(uint32_t(ParseInt(words[0])), "drive", request, answer);
        std::cout << ToUtf8(answer) << '\0' << std::flush;
    }
    return 0;
}

const Command kRows[] = {
    {"drive", "<process> <verb> [words...]", "works a program's windows: \"windows\", \"click 130 1\", \"picture main.png\" ...", Drive},
    {"driver", "", "the same for each line that comes in, with tabs between the words; a zero byte ends an answer", DriveByLines},
};
const CommandRows s_rows(kRows);

} // namespace
