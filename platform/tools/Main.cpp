#include "platform/tools/Command.h"

#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstdio>

namespace {

std::vector<Command>& Table() {
    static std::vector<Command> table;
    return table;
}

std::string UsageOf(const Command& command) { return Format("use: suite %s %s", command.name, command.arguments); }

int Help() {
    Print("suite <command>: looks into the suite and changes its settings\n");
    for (const Command& command : Table()) Print(Format("  %-46s %s", Format("%s %s", command.name, command.arguments), command.help));
    return 0;
}

int Run(const Command& command, const Arguments& args) {
    if (args == Arguments{"--help"} || args == Arguments{"-h"}) return Print(UsageOf(command) + "\n" + command.help), 0;
    const std::string_view shape = command.arguments;
    const auto least = size_t(std::count(shape.begin(), shape.end(), '<')),
               most = least + size_t(std::count(shape.begin(), shape.end(), '['));
    const bool any = shape.find("...") != std::string_view::npos;
    return args.size() < least || (args.size() > most && !any) ? (Fail(UsageOf(command)), 2) : command.run(args);
}

} // namespace

CommandRows::CommandRows(std::span<const Command> rows) { Table().insert(Table().end(), rows.begin(), rows.end()); }

void Print(std::string_view line) { std::printf("%s\n", ToUtf8(line).c_str()); }

int Fail(std::string_view reason) {
    std::fprintf(stderr, "%s\n", ToUtf8(reason).c_str());
    return 1;
}

int main(int argc, char** argv) {
    CCoreApplication application(argc, argv);
    std::sort(Table().begin(), Table().end(), [](const Command& a, const Command& b) { return std::string_view(a.name) < b.name; });
    Arguments args;
    for (int i = 1; i < argc; i++) args.push_back(FromUtf8(argv[i]));
    if (args.empty() || args[0] == "help" || args[0] == "--help") return Help();
    for (const Command& command : Table()) {
        const Arguments words = Split(command.name, ' ');
        if (args.size() >= words.size() && std::equal(words.begin(), words.end(), args.begin()))
            return Run(command, Arguments(args.begin() + long(words.size()), args.end()));
    }
    std::string uses; // of "reg", the several beginnings
    for (const Command& command : Table())
        if (Split(command.name, ' ').front() == args[0]) uses += (uses.empty() ? "" : "\n") + UsageOf(command);
    if (!uses.empty()) return Fail(uses), 2;
    return Fail(Format("suite has no command \"%s\"; \"suite help\" lists them", args[0])), 2;
}
