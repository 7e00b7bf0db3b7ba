#include "platform/core/include/Sounds.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <deque>
#include <mutex>
#include <thread>

namespace {

// The names that settings and alerts use for the desktop's own sounds.
struct NamedSound {
    const char* name;
    const char* file;
};
constexpr NamedSound kNamedSounds[] = {
    {"SystemExclamation", "dialog-warning"}, {"SystemHand", "dialog-error"}, {"SystemAsterisk", "dialog-information"},
    {"SystemQuestion", "dialog-question"},   {"SystemDefault", "bell"},      {".Default", "bell"},
    {"MailBeep", "message-new-instant"},
};

// Empty for a name that is no path and no known sound.
std::string FileOfSound(const std::string& fileOrName) {
    for (const NamedSound& sound : kNamedSounds)
        if (CompareNoCase(fileOrName, sound.name) == 0) return Format("/usr/share/sounds/freedesktop/stereo/%s.oga", sound.file);
    return fileOrName.find_first_of("/\\.") == std::string::npos ? "" : fileOrName;
}

std::string ChosenProgram(const char* role) { return GetPrivateProfileString("open", role, "", 0, "shell.ini"); }

ProcessStart WithFile(const std::string& program, const std::string& file) {
    return {.application = program, .arguments = {FromUtf8(NativePath(AbsolutePath(file)))}};
}

enum class SoundKind { Wave, EmptyWave, Other };
SoundKind KindOf(const std::string& path) {
    constexpr size_t kMostBytesBeforeSamples = 65536;
    std::vector<uint8_t> head(kMostBytesBeforeSamples);
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return SoundKind::Other;
    head.resize(size_t(std::max(0, file.Read(head.data(), int(head.size())))));
    ByteReader in(head);
    const std::string riff = in.Text(4);
    in.Skip(4);
    if (riff != "RIFF" || in.Text(4) != "WAVE") return SoundKind::Other;
    while (!in.bad) {
        const std::string chunk = in.Text(4);
        const uint32_t size = in.U32();
        if (chunk == "data") return size ? SoundKind::Wave : SoundKind::EmptyWave;
        in.Skip(size_t(size) + size % 2);
    }
    return SoundKind::Wave;
}

bool IsFile(const std::string& path) { return FileExists(path) && !IsFolder(path); }

// A desktop may have players installed whose sound server doesn't run, so each gets its try. PipeWire serves paplay too, whereas
// pw-play waits for ever where PipeWire runs only beside PulseAudio.
std::vector<ProcessStart> WaysToPlay(const std::string& file) {
    if (!IsFile(file)) return {};
    const SoundKind kind = KindOf(file);
    if (kind == SoundKind::EmptyWave) return {}; // a recording that was given up; players would take it for played
    if (const std::string chosen = ChosenProgram("player"); !chosen.empty()) return {WithFile(chosen, file)};
    std::vector<ProcessStart> ways{WithFile("/usr/bin/paplay", file), WithFile("/usr/bin/pw-play", file)};
    if (kind == SoundKind::Wave) ways.push_back(WithFile("/usr/bin/aplay", file)); // it would play any other file as noise
    return ways;
}

bool Play(ProcessStart way) {
    constexpr DWORD kLongestSoundMs = 60000; // a player that hangs must not silence all that follows
    way.output = true;                       // its complaints are not for the user's terminal
    CProcess player;
    if (!player.Start(way)) return false;
    if (player.Wait(kLongestSoundMs)) return player.ExitCode() == 0;
    player.Terminate();
    return true;
}

// Plays one sound after another, on a thread that ends when there is none.
class SoundQueue {
public:
    enum Urgency { kSkipWhileBusy, kWait };

    void Add(std::vector<ProcessStart> ways, Urgency urgency) {
        if (ways.empty()) return;
        const std::lock_guard lock(m_lock);
        const auto same = [&](const auto& waiting) { return waiting.front().arguments == ways.front().arguments; };
        if (urgency == kSkipWhileBusy ? !m_sounds.empty() : std::ranges::any_of(m_sounds, same)) return;
        m_sounds.push_back(std::move(ways));
        if (m_sounds.size() == 1) std::thread([this] { Run(); }).detach();
    }

private:
    void Run() {
        std::unique_lock lock(m_lock);
        for (; !m_sounds.empty(); m_sounds.pop_front()) {
            const std::vector<ProcessStart> ways = m_sounds.front();
            lock.unlock();
            for (const ProcessStart& way : ways)
                if (Play(way)) break;
            lock.lock();
        }
    }

    std::mutex m_lock;
    std::deque<std::vector<ProcessStart>> m_sounds; // the first one plays; of each the ways to try
};

SoundQueue& Sounds() {
    static auto& queue = *new SoundQueue; // its thread is not waited for at exit
    return queue;
}

} // namespace

bool PlaySound(const std::string& fileOrName) {
    const std::string file = FileOfSound(fileOrName);
    if (file.empty()) return false;
    Sounds().Add(WaysToPlay(file), SoundQueue::kSkipWhileBusy);
    return true;
}

bool QueueSound(const std::vector<std::string>& choices) {
    std::vector<ProcessStart> ways;
    std::set<std::string> files{""};
    for (const std::string& choice : choices)
        if (const std::string file = FileOfSound(choice); files.insert(file).second)
            std::ranges::move(WaysToPlay(file), std::back_inserter(ways));
    const bool found = !ways.empty();
    Sounds().Add(std::move(ways), SoundQueue::kWait);
    return found;
}

bool HasSound(const std::string& fileOrName) { return IsFile(FileOfSound(fileOrName)); }

bool HasSoundRecorder() { return !ChosenProgram("recorder").empty(); }

bool StartSoundRecorder(const std::string& file) {
    return HasSoundRecorder() && CProcess().Start(WithFile(ChosenProgram("recorder"), file));
}
