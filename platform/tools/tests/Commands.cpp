#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace {

struct Result {
    int code;
    std::string output;
};

Result Suite(const std::string& arguments) {
    FILE* pipe = popen((ToUtf8(InstallFolder()) + "suite " + arguments + " 2>&1").c_str(), "r");
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += char(c);
    return {pclose(pipe) >> 8, output};
}

} // namespace

TEST(Suite, ReadsAndChangesSettings) {
    const struct {
        const char* arguments;
        int code;
        const char* output;
    } steps[] = {
        {"ini set daskel.ini DASKEL Server ' a \"b\" é '", 0, ""},
        {"ini secret daskel.ini daskel server", 0, " a \"b\" é \n"},
        {"ini get daskel.ini daskel server", 0, " a \"b\" é \n"},
        {"ini list daskel.ini daskel", 0, "Server= a \"b\" é \n"},
        {"ini delete daskel.ini daskel server", 0, ""},
        {"ini get daskel.ini daskel server", 1, "no such key\n"},
        {"reg set 'HKCU\\Software\\Kvr\\Sub' Port 2290 dword", 0, ""},
        {"reg set 'user\\Software\\Kvr' Name 'x y'", 0, ""},
        {"reg set 'user\\Software\\Kvr' Raw 00ff binary", 0, ""},
        {"reg set 'user\\Software\\Kvr' Raw 0x binary", 1,
         "types are text, dword (a number of 32 bits) and binary (pairs of hexadecimal digits)\n"},
        {"reg set 'user\\Software\\Kvr' Raw 4294967296 dword", 1,
         "types are text, dword (a number of 32 bits) and binary (pairs of hexadecimal digits)\n"},
        {"reg get 'user\\software\\kvr\\sub' port", 0, "2290\n"},
        {"reg list 'user\\software\\kvr'", 0, "Sub\\\nName (text) = x y\nRaw (binary) = 00ff\n"},
        {"reg delete 'user\\software\\kvr'", 0, ""},
        {"reg list 'user\\software\\kvr'", 1, "no such key\n"},
        {"reg set elsewhere a b", 1, "a key begins with user\\ or machine\\\n"},
        {"reg get one", 2, "use: suite reg get <key> <name>\n"},
        {"reg", 2,
         "use: suite reg delete <key> [name]\nuse: suite reg get <key> <name>\nuse: suite reg list <key>\n"
         "use: suite reg set <key> <name> <value> [type]\n"},
        {"setup --help", 0,
         "use: suite setup [program folder]\nputs the sample market's tables there and writes what a first start needs\n"},
        {"dance", 2, "suite has no command \"dance\"; \"suite help\" lists them\n"},
    };
    for (const auto& step : steps) {
        const Result result = Suite(step.arguments);
        EXPECT_EQ(result.code, step.code) << step.arguments;
        EXPECT_EQ(result.output, step.output) << step.arguments;
    }
}
