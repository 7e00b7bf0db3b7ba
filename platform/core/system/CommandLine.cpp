#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"

#include <fstream>
#include <iterator>
#include <sys/stat.h>
#include <unistd.h>

static std::vector<std::string>& Args() {
    static auto& args = *new std::vector<std::string>;
    return args;
}

void SetCommandArgs(int argc, char** argv) {
    Args().clear();
    for (int i = 1; i < argc; ++i) Args().push_back(FromUtf8(argv[i]));
}

std::vector<std::string> CommandArgs() {
    if (!Args().empty()) return Args();
    // Libraries ask before main has begun.
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    std::vector<std::string> args;
    for (size_t at = text.find('\0') + 1; at > 0 && at < text.size(); at = text.find('\0', at) + 1)
        args.push_back(FromUtf8(text.c_str() + at));
    return args;
}

std::string CommandLineText() {
    std::string line;
    for (const std::string& arg : CommandArgs()) {
        if (!line.empty()) line += ' ';
        const bool quoted = arg.empty() || arg.find_first_of(" \t") != std::string::npos;
        line += quoted ? '"' + arg + '"' : arg;
    }
    return line;
}

StdIn StdInKind() {
    struct stat status;
    if (fstat(STDIN_FILENO, &status) != 0) return StdIn::None;
    if (S_ISCHR(status.st_mode)) return isatty(STDIN_FILENO) ? StdIn::Console : StdIn::None;
    return StdIn::Stream;
}
