#include "platform/core/include/SuiteFolder.h"

#include "platform/core/files/Native.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

#include <QStandardPaths>
#include <cstdlib>
#include <map>
#include <mutex>
#include <pwd.h>
#include <unistd.h>

namespace {

// An unset variable and an empty one are the same here.
std::string Variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

struct Account {
    std::string name, home;
};
const Account& UserAccount() {
    static const Account& account = *new Account([] {
        const passwd* user = getpwuid(getuid());
        return user ? Account{user->pw_name, user->pw_dir} : Account{Variable("USER"), "/tmp"};
    }());
    return account;
}

std::string ChosenHome() {
    std::string chosen = Variable("RAVOLT_HOME");
    if (chosen.empty()) {
        const std::string data = Variable("XDG_DATA_HOME"), home = Variable("HOME");
        chosen = (!data.empty() ? data : (home.empty() ? UserAccount().home : home) + "/.local/share") + "/ravolt";
    }
    return chosen;
}

std::string MakeHome(std::string folder) {
    if (folder[0] != '/') {
        char* current = getcwd(nullptr, 0); // a relative folder stays where it is when the program moves on
        if (current) folder = std::string(current) + "/" + folder;
        std::free(current);
    }
    if (folder.back() != '/') folder += '/';
    for (const char* inner :
         {"program", "registry", "windows", "drive_c", "run", "temp", "desktop", "appdata/local", "appdata/roaming", "appdata/common"})
        MakeNativeFolders(folder + inner, 0700);
    return folder;
}

std::string LinkTarget(const char* link) {
    std::string target(4096, 0);
    const ssize_t length = readlink(link, target.data(), target.size());
    target.resize(length > 0 ? size_t(length) : 0);
    return target;
}

const std::string& RunningProgram() {
    static const std::string& path = *new std::string([] {
        std::string target = LinkTarget("/proc/self/exe");
        static constexpr std::string_view kReplaced = " (deleted)"; // the program was built or installed anew while it runs
        if (target.ends_with(kReplaced)) target.resize(target.size() - kReplaced.size());
        return FromUtf8(target);
    }());
    return path;
}

std::string Folder(const char* inner) { return FromUtf8(NativeHome()) + inner; }

} // namespace

// Tests choose their folder after libraries have already asked for one while they were loaded, so the variables are read each time.
const std::string& NativeHome() {
    static std::mutex& lock = *new std::mutex; // both still serve destructors at exit
    static auto& homes = *new std::map<std::string, std::string>;
    const std::string chosen = ChosenHome();
    const std::lock_guard guard(lock);
    auto home = homes.find(chosen);
    if (home == homes.end()) home = homes.emplace(chosen, MakeHome(chosen)).first;
    return home->second;
}

std::string SuiteFolder() { return Folder(""); }
std::string WindowsFolder() { return Folder("windows/"); }
// A suite folder that was chosen for a trial or a test has a desktop of its own.
std::string DesktopFolder() {
    if (!Variable("RAVOLT_HOME").empty()) return Folder("desktop/");
    const std::string desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation).toStdString();
    MakeNativeFolders(desktop, 0755);
    return FromUtf8(desktop) + '/';
}
std::string TempFolder() { return Folder("temp/"); }
std::string RunFolder() { return Folder("run/"); }

std::string AppDataFolder(AppData kind) {
    return Folder(kind == AppData::Local ? "appdata/local/" : kind == AppData::Roaming ? "appdata/roaming/" : "appdata/common/");
}

std::string ProgramFolder() { return Folder("program/"); }
std::string ProgramPath() { return ProgramFolder() + PathTail(RunningProgram()); }
std::string InstallFolder() { return RunningProgram().empty() ? CurrentFolder() : PathFolder(RunningProgram()); }

std::string UserName() { return FromUtf8(UserAccount().name); }

std::string ComputerName() {
    char name[256] = {};
    gethostname(name, sizeof name - 1);
    return FromUtf8(name);
}

bool HasDisplay() { return !Environment("DISPLAY").empty() || !Environment("WAYLAND_DISPLAY").empty(); }

std::string Environment(const std::string& name) {
    return CompareNoCase(name, "AppData") == 0 ? AppDataFolder(AppData::Roaming) : FromUtf8(Variable(name.c_str()));
}
