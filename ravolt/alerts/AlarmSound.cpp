#include "ravolt/alerts/AlarmSound.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Sounds.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "ravolt/alerts/Alarm.h"
#include "ravolt/base/OwnSounds.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SymbolText.h"

std::string GetDefaultAlertSound() { return Prefs().m_strDefaultAlertSound.empty() ? HornSoundPath() : Prefs().m_strDefaultAlertSound; }

void PlayAlertSound(const CAlarm& alarm) { QueueSound({Trim(alarm.m_strSound), GetDefaultAlertSound(), "SystemExclamation"}); }

void TryAlertSound(const std::string& fileOrName) {
    const std::string sound = Trim(fileOrName);
    if (!sound.empty() && !QueueSound({sound})) AfxMessageBox(Format("The sound cannot be played:\r\n%s", sound), MB_ICONEXCLAMATION);
}

std::string RefuseAlertSound(const std::string& fileOrName) {
    const std::string sound = Trim(fileOrName);
    return sound.empty() || HasSound(sound) ? "" : Format("There is no such sound:\r\n%s", sound);
}

bool BrowseForSoundFile(std::string& path) {
    CFileDialog dialog(TRUE, "wav", PathTail(path), OFN_HIDEREADONLY | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST, "Sounds (*.wav)|*.wav||");
    dialog.m_folder = PathFolder(path).empty() ? GetSoundsFolder() : PathFolder(path);
    if (dialog.DoModal() != IDOK) return false;
    path = dialog.GetPathName();
    return true;
}

static bool IsRecording(const std::string& path) {
    constexpr std::string_view kEnding = "-X.WAV";
    return path.size() > kEnding.size() && Upper(path).ends_with(kEnding);
}

static std::optional<std::string> NewRecording(const std::string& symbol) {
    constexpr int kMostRecordings = 500;
    std::string name = GetSymbolWithoutPrefix(Trim(symbol));
    name = name.substr(0, name.find(','));
    name = name.empty() ? "CUSTOM" : SafeFileName(name);

    std::string path;
    for (int number = 0; number < kMostRecordings; ++number) {
        path = PathJoin(GetSoundsFolder(), Format("%s-%03d-X.WAV", name, number));
        if (FileExists(path)) continue;
        if (WriteWaveFile(path, {})) return path;
        AfxMessageBox(Format("Could not create file %s", path), MB_ICONEXCLAMATION);
        return std::nullopt;
    }
    AfxMessageBox(Format("Could not create file %s.\r\nToo many sound files.", path), MB_ICONEXCLAMATION);
    return std::nullopt;
}

void RecordAlertSound(const std::string& symbol, std::string& path) {
    const auto recording = IsRecording(Trim(path)) ? Trim(path) : NewRecording(symbol);
    if (!recording) return;
    path = *recording;
    if (!StartSoundRecorder(path)) AfxMessageBox("The sound recorder could not be started.", MB_ICONEXCLAMATION);
}
