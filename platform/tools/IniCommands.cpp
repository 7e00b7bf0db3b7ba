#include "platform/tools/Command.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/Secrets.h"

namespace {

constexpr char kNone[] = "\n"; // no value can hold it

int Show(const std::string& value) {
    if (value == kNone) return Fail("no such key");
    Print(value);
    return 0;
}

int Get(const Arguments& args) { return Show(GetPrivateProfileString(args[1], args[2], kNone, 0, args[0])); }

// One that stands there in the clear stays so: it may be another setting, which no program would understand any more.
int GetSecret(const Arguments& args) {
    const std::string stored = GetPrivateProfileString(args[1], args[2], kNone, 0, args[0]);
    return Show(IsProtectedText(stored) ? GetPrivateProfileSecret(args[1], args[2], kNone, args[0]) : stored);
}

int Set(const Arguments& args) {
    return WritePrivateProfileString(args[1], args[2], args[3], args[0])
               ? 0
               : Fail("the file cannot be written, or a name or value has signs that it cannot hold");
}

int Delete(const Arguments& args) { return DeletePrivateProfileKey(args[1], args[2], args[0]) ? 0 : Fail("the file cannot be written"); }

int List(const Arguments& args) {
    for (const std::string& key : PrivateProfileKeys(args[1], args[0]))
        Print(key + "=" + GetPrivateProfileString(args[1], key, "", 0, args[0]));
    return 0;
}

const Command kRows[] = {
    {"ini get", "<file> <section> <key>", "a value of an ini file, by default of the suite's own", Get},
    {"ini secret", "<file> <section> <key>", "a protected value, for a script that hands it on", GetSecret},
    {"ini set", "<file> <section> <key> <value>", "writes it", Set},
    {"ini delete", "<file> <section> <key>", "takes the key out", Delete},
    {"ini list", "<file> <section>", "all keys of the section with their values", List},
};
const CommandRows s_rows(kRows);

} // namespace
