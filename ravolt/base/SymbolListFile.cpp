#include "ravolt/base/SymbolListFile.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/WritableFile.h"

bool AskSymbolListFile(CWnd* parent, bool save, std::string& path) {
    static std::string lastFolder;
    if (!AskFile(parent, {"Symbol List", "sym", true}, save, lastFolder.empty() ? GetSymbolsFolder() : lastFolder, path)) return false;
    lastFolder = PathFolder(path);
    return true;
}

bool SaveSymbolListFile(const std::string& path, const std::string& text) {
    if (!ConfirmFileNotReadOnly(path)) return false;
    if (WriteWholeFile(path, ToUtf8(text))) return true; // other programs read it
    TellUnsaved("The symbol list", path);
    return false;
}
