#include "ravolt/base/LayoutFile.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/WritableFile.h"

#include <algorithm>
#include <tuple>

static bool s_opensAsDelivered = false;
WithoutDefaultLayouts::WithoutDefaultLayouts() { s_opensAsDelivered = true; }
WithoutDefaultLayouts::~WithoutDefaultLayouts() { s_opensAsDelivered = false; }

std::string DefaultLayoutPath(const LayoutKind& kind) {
    return s_opensAsDelivered ? "" : PathJoin(GetLayoutsFolder(), std::string("Default.") + kind.extension);
}

bool AskFile(CWnd* parent, const LayoutKind& kind, bool save, const std::string& folder, std::string& path) {
    constexpr UINT kFlags = OFN_HIDEREADONLY | OFN_NOREADONLYRETURN | OFN_PATHMUSTEXIST;
    const std::string pattern = Format("*.%s", kind.extension);
    CFileDialog dialog(!save, kind.extension, path, kFlags | UINT(save ? OFN_OVERWRITEPROMPT : OFN_FILEMUSTEXIST),
                       Format("%s (%s)|%s||", kind.name, pattern, pattern), parent);
    CreateFolder(folder); // those of quote and option files come with their first use
    dialog.m_folder = folder;
    dialog.m_hasOwnFormat = !kind.isText;
    if (dialog.DoModal() != IDOK) return false;
    path = dialog.GetPathName();
    return true;
}

bool AskLayoutFile(CWnd* parent, const LayoutKind& kind, bool save, std::string& path) {
    return AskFile(parent, kind, save, GetLayoutsFolder(), path);
}

bool WriteLayoutFile(const std::string& path, const std::function<void(StreamData&)>& write) {
    StreamData stream;
    if (stream.Open(path, true)) {
        write(stream);
        if (stream.Commit()) return true;
    }
    AfxMessageBox(Format("The layout could not be saved in %s.", path), MB_ICONEXCLAMATION);
    return false;
}

bool MayReplaceDefaultLayout(const LayoutKind& kind) {
    const std::string path = DefaultLayoutPath(kind);
    return ConfirmFileNotReadOnly(path)
           && (!FileExists(path)
               || AfxMessageBox("Replace the default layout with that of this window?", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION)
                      == IDYES);
}

static bool HoldsLayout(const std::string& path, const std::function<void(StreamData&)>& write) {
    const std::string copy = TempFile("layout");
    StreamData stream;
    std::string stored, shown;
    bool isRead = stream.Open(copy, true);
    if (isRead) write(stream);
    isRead = isRead && stream.Commit() && ReadWholeFile(copy, shown) && ReadWholeFile(path, stored);
    std::ignore = DeleteFile(copy);
    return isRead && shown == stored;
}

bool MayLoadDefaultLayout(const LayoutKind& kind, const std::function<void(StreamData&)>& write) {
    const std::string path = DefaultLayoutPath(kind);
    if (!FileExists(path) || HoldsLayout(path, write)) return true;
    constexpr char kQuestion[] = "Replace the columns and the look of this window with those of the default layout?";
    return AfxMessageBox(kQuestion, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
}

void TellUnreadableLayout(const std::string& path) {
    AfxMessageBox(Format("This layout is missing or damaged:\n%s", path), MB_ICONEXCLAMATION);
}

void TellNoDefaultLayout(const LayoutKind& kind) {
    if (FileExists(DefaultLayoutPath(kind))) return TellUnreadableLayout(DefaultLayoutPath(kind));
    AfxMessageBox("No default layout has been set yet.", MB_ICONASTERISK);
}
