// The program `suite` is one table of commands. Each file brings the rows of its group and registers them itself:
//
//     static int Show(const Arguments& args) { ... }
//     static const Command kRows[] = {{"windows list", "[class]", "the windows of all programs", Show}};
//     static const CommandRows s_rows(kRows);
#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

using Arguments = std::vector<std::string>;

struct Command {
    const char* name;      // one word or two
    const char* arguments; // as the help shows them: <must> [may] [more...]; their number is checked before the call
    const char* help;
    int (*run)(const Arguments& args); // the program's exit code; program text in and out
};

class CommandRows {
public:
    explicit CommandRows(std::span<const Command> rows);
};

void Print(std::string_view line);
int Fail(std::string_view reason); // to standard error; answers 1
