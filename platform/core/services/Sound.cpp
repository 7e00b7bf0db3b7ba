#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <mutex>

// The names that settings and alerts use for the desktop's own sounds.
struct NamedSound {
    const char* name;
    const char* file;
};
static constexpr NamedSound kNamedSounds[] = {
    {"SystemExclamation", "dialog-warning"}, {"SystemHand", "dialog-error"}, {"SystemAsterisk", "dialog-information"},
    {"SystemQuestion", "dialog-question"},   {"SystemDefault", "bell"},      {".Default", "bell"},
    {"MailBeep", "message-new-instant"},
};

static std::string Player() {
    const std::string chosen = GetPrivateProfileString("open", "player", "", 0, "shell.ini");
    if (!chosen.empty()) return chosen;
    for (const char* player : {"/usr/bin/pw-play", "/usr/bin/paplay", "/usr/bin/aplay"})
        if (FileExists(player)) return player;
    return "";
}

bool PlaySound(const std::string& fileOrName) {
    std::string file = fileOrName;
    for (const NamedSound& sound : kNamedSounds)
        if (CompareNoCase(fileOrName, sound.name) == 0) file = Format("/usr/share/sounds/freedesktop/stereo/%s.oga", sound.file);
    const bool known = file != fileOrName || fileOrName.find_first_of("/\\.") != std::string::npos;
    if (!known || !FileExists(file)) return known;

    static std::mutex lock;
    static auto& player = *new CProcess; // its end is not waited for at exit
    std::lock_guard guard(lock);
    if (player.Id() && player.ExitCode() == CProcess::kStillRunning) return true;
    const std::string program = Player();
    if (!program.empty()) player.Start({.application = program, .commandLine = "\"" + program + "\" \"" + file + "\""});
    return true;
}
