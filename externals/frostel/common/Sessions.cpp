#include "externals/frostel/common/Sessions.h"

#include "externals/statlib/Folders.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

namespace frostel {
namespace {

using namespace statlib;

// Nothing when the folder has no marker or its session still runs.
std::optional<uint32_t> DumpsOfEndedSession(const std::string& folder) {
    CFile marker;
    if (!marker.Open(folder + kMarkerFile, CFile::modeRead | CFile::shareDenyWrite)) return std::nullopt;
    uint8_t bytes[sizeof(uint32_t)];
    return marker.Read(bytes, sizeof bytes) == sizeof bytes ? Get32le(bytes) & (kAssertion | kSnapshot | kCrash) : 0;
}

// Numbers of processes come again, and the folder under this one may hold a crash that nobody has reported yet.
bool SetEarlierFolderAside(const MonitorSettings& settings) {
    const std::string folder = settings.reportRoot + LastFolderName(settings.workingFolder);
    if (!FileExists(folder)) return true;
    for (int number = 1;; ++number)
        if (const std::string aside = Format("%s-%d", folder, number); !FileExists(aside)) return RenameFile(folder, aside) == kFileOk;
}

std::string ArchivePath(const MonitorSettings& settings) {
    std::string stamp = "__" + LocalTimeStamp();
    std::ranges::replace_if(
        stamp, [](char c) { return c < '0' || c > '9'; }, '_');
    return Format("%s__%s__%s.zip", settings.sentFolder, settings.hostModuleName, stamp);
}

} // namespace

bool MakeSessionFolders(const MonitorSettings& settings) {
    return CreateFolders(settings.sentFolder) && SetEarlierFolderAside(settings) && CreateFolders(settings.workingFolder);
}

int WriteMarker(CHeldFile& marker, uint32_t dumpFlags) {
    char bytes[sizeof dumpFlags];
    Put32le(bytes, dumpFlags);
    return marker.Overwrite({bytes, sizeof bytes});
}

std::vector<std::string> FindIncorrectSessions(const MonitorSettings& settings) {
    std::vector<std::string> sessions;
    for (const std::string& folder : ListSubFolders(settings.reportRoot)) {
        if (LastFolderName(folder) == LastFolderName(settings.workingFolder)) continue;
        const std::optional<uint32_t> dumps = DumpsOfEndedSession(folder);
        if (!dumps) continue;
        if (*dumps || settings.sendEmptyLogs)
            sessions.push_back(folder);
        else
            DeleteFolderTree(folder);
    }
    return sessions;
}

std::optional<std::string> WriteReportArchive(const MonitorSettings& settings, const std::vector<std::string>& sources) {
    const std::string path = ArchivePath(settings);
    CSafeFile archive;
    if (!archive.Open(path)) return std::nullopt;
    CZipWriter zip(archive);
    for (const std::string& source : sources) {
        for (const ListedFile& listed : FileList(source)) {
            CFile file;
            if (!file.Open(listed.path, CFile::modeRead) || !zip.Add(listed.entryName, file)) return std::nullopt;
        }
    }
    if (!zip.Close() || !archive.Commit()) return std::nullopt;
    return path;
}

bool DeleteOutdatedArchives(const MonitorSettings& settings) {
    bool allGone = true;
    for (const std::string& path : FilesOlderThan(settings.sentFolder, settings.logsLifeTime))
        if (DeleteFile(path) != kFileOk && DeleteFile(path) != kFileOk) allGone = false;
    for (const std::string& folder : ListSubFolders(settings.sentFolder)) RemoveFolder(folder); // only an empty one goes
    return allGone;
}

void MonitorSessionEnd(const MonitorSettings& settings, SessionState state, EventLogs& logs, CHeldFile& marker) {
    logs.CloseAllLogs();
    if (!state.archiveMade) {
        state.folderArchived = WriteReportArchive(settings, {settings.workingFolder}).has_value();
        state.archiveMade = state.folderArchived;
    }
    marker.Close();

    const bool holdsOnlyCopyOfDump = state.dumpFlags && !state.folderArchived;
    if (holdsOnlyCopyOfDump) return;
    if (settings.testMode) {
        if (state.archiveMade) DeleteFile(settings.workingFolder + kMarkerFile);
        return;
    }
    const bool hasUnreportedCheck = state.report == ReportState::NothingSent && state.dumpFlags & kAssertion;
    if (state.report != ReportState::KeptForNextStart && !hasUnreportedCheck) DeleteFolderTree(settings.workingFolder);
}

} // namespace frostel
