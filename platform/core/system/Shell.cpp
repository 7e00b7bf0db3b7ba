#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/ProcessStart.h"

#include <algorithm>
#include <sys/stat.h>

// The desktop knows what opens an address or a file; shell.ini may name another program.
static bool OpenWith(const char* setting, const std::string& what) {
    std::string program = GetPrivateProfileString("open", setting, "", 0, "shell.ini");
    if (program.empty()) program = "/usr/bin/xdg-open";
    CProcess process;
    return process.Start({.application = program, .commandLine = "\"" + program + "\" \"" + what + "\""});
}

bool ShellOpen(const std::string& address) {
    const std::string lower = Lower(address);
    const bool known = lower.starts_with("http://") || lower.starts_with("https://") || lower.starts_with("mailto:");
    const auto odd = [](unsigned char c) { return c < ' ' || c == '"'; };
    return known && std::ranges::none_of(address, odd) && OpenWith("browser", address);
}

bool ShellOpenFile(const std::string& path) {
    const bool known = FileExists(path) || IsFolder(path);
    return known && path.find('"') == std::string::npos && OpenWith("editor", FromUtf8(NativePath(path)));
}

// An argument in a launcher file: quoted, with the characters escaped that mean something there.
static std::string LauncherArgument(const std::string& text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (static_cast<unsigned char>(c) < ' ') continue;
        if (c == '"' || c == '`' || c == '$' || c == '\\') quoted += "\\\\"; // once for the value, once for the argument
        if (c == '\\') quoted += '\\';
        if (c == '%') quoted += '%';
        quoted += c;
    }
    return ToUtf8(quoted + '"');
}

static std::string LauncherValue(const std::string& text) {
    std::string value;
    for (const char c : text)
        if (static_cast<unsigned char>(c) >= ' ') value += c == '\\' ? "\\\\" : std::string(1, c);
    return ToUtf8(value);
}

bool CreateShortcut(const std::string& target, const std::string& arguments, const std::string& icon, const std::string& name) {
    std::string command = LauncherArgument(FromUtf8(NativePath(target)));
    if (std::getenv("RAVOLT_HOME")) command = "env " + LauncherArgument("RAVOLT_HOME=" + SuiteFolder()) + " " + command;
    for (const std::string& argument : SplitCommandLine(arguments)) command += " " + LauncherArgument(argument);
    std::string text = "[Desktop Entry]\nType=Application\nName=" + LauncherValue(name) + "\nExec=" + command + "\n";
    if (!icon.empty()) text += "Icon=" + LauncherValue(FromUtf8(NativePath(icon))) + "\n";
    const std::string path = DesktopFolder() + SafeFileName(name) + ".desktop";
    return WriteWholeFile(path, text) && chmod(NativePath(path).c_str(), 0755) == 0; // desktops start only executable launchers
}

std::string ShortPathName(const std::string&) { return ""; }

std::string SystemErrorText(int code) {
    switch (code) {
    case kFileOk: return "No error.";
    case kFileMissing: return "The file was not found.";
    case kFolderMissing: return "The folder was not found.";
    case kFileRefused: return "Access was refused.";
    case kFileShared: return "Another program is using the file.";
    case kDiskFull: return "The disk is full.";
    case kFileExists: return "The file already exists.";
    default: return code >= 10000 ? SocketErrorText(code) : Format("Error %d.", code);
    }
}
