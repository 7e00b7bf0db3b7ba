#include "brimlet/documents/StoredFiles.h"

#include "brimlet/base/Settings.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/WinApp.h"

namespace {

constexpr std::pair<uint32_t, uint32_t> kVersion{1, 0}; // the first two numbers of the program's
constexpr int64_t kLargestFile = 16 << 20;

std::string TextOf(const CFileException& failure, FileAccess access, const std::string& path) {
    const bool loading = access == FileAccess::Load;
    if (failure.error == kDiskFull) return "Destination disk drive is full.";
    if (failure.error == kFileRefused || failure.error == kFileShared)
        return Format(loading ? "Unable to read from %s, it is opened by someone else."
                              : "Unable to write to %s, it is read-only or opened by someone else.",
                      PathTail(path));
    if (!loading) return failure.opening ? "Invalid filename." : "Failed to save document.";
    if (failure.error == kFileMissing || failure.error == kFolderMissing)
        return Format("%s\nCannot find this file.\nPlease verify that the correct path and file name are given.", PathTail(path));
    return kOpenFailed;
}

} // namespace

void WriteVersionHeader(CArchive& archive) {
    archive.WriteText(kProductName);
    archive.WriteNumber(kVersion.first);
    archive.WriteNumber(kVersion.second);
}

void CheckVersionHeader(CArchive& archive) {
    if (archive.ReadText() != kProductName) ThrowForeignFile();
    const auto major = uint32_t(archive.ReadNumber()), minor = uint32_t(archive.ReadNumber());
    if (std::pair(major, minor) > kVersion) throw CArchiveException{CArchiveException::Cause::BadSchema};
}

std::vector<uint8_t> ReadStoredFile(const std::string& path) {
    if (IsFolder(path)) ThrowForeignFile();
    CFile file;
    if (!file.Open(path, CFile::modeRead | CFile::shareDenyWrite)) throw CFileException{file.Error(), true};
    const int64_t size = file.GetLength();
    if (size < 0 || size > kLargestFile) ThrowForeignFile();
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    if (size && file.Read(bytes.data(), int(size)) != size) throw CFileException{file.Error()};
    return bytes;
}

void WriteStoredFile(const std::string& path, const std::vector<uint8_t>& bytes) {
    const CWaitCursor wait;
    if (FileStatusInfo status; FileStatus(path, status) && status.readOnly) throw CFileException{kFileRefused, true};
    CSafeFile file;
    if (!file.Open(path)) throw CFileException{file.Error(), true};
    if (!file.Write(bytes.data(), int(bytes.size())) || !file.Commit()) throw CFileException{file.Error()};
}

std::string FailureOf(FileAccess access, const std::string& path, const std::function<void()>& work) {
    try {
        work();
        return {};
    } catch (const CFileException& failure) { return TextOf(failure, access, path); } catch (const CArchiveException&) {
        return "Unexpected file format.";
    }
}

bool TryAndTell(FileAccess access, const std::string& path, const std::function<void()>& work) {
    const std::string failure = FailureOf(access, path, work);
    if (!failure.empty()) AfxMessageBox(failure, MB_ICONEXCLAMATION);
    return failure.empty();
}

std::string AskForPath(FileAccess access, UINT resource, const std::string& title, const std::string& proposal) {
    const std::vector<std::string> texts = Split(LoadString(resource), '\n');
    const std::string& extension = texts.at(CDocTemplate::FilterExt);
    const bool loading = access == FileAccess::Load;
    CFileDialog dialog(loading, extension.substr(1), proposal, OFN_HIDEREADONLY | (loading ? OFN_FILEMUSTEXIST : OFN_OVERWRITEPROMPT),
                       Format("%s|*%s|All Files (*.*)|*.*||", texts.at(CDocTemplate::FilterName), extension));
    dialog.m_title = title;
    return dialog.DoModal() == IDOK ? dialog.GetPathName() : "";
}
