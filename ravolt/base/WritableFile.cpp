#include "ravolt/base/WritableFile.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"

static bool ConfirmNotReadOnly(const std::string& path, const char* advice) {
    FileStatusInfo status;
    if (!FileStatus(path, status) || !status.readOnly) return true;
    AfxMessageBox(path + "\nThis file exists with Read Only attributes.\n" + advice, MB_ICONEXCLAMATION, "Save");
    return false;
}
bool ConfirmFileWritable(const std::string& path) { return ConfirmNotReadOnly(path, "Please save as a different file name."); }
bool ConfirmFileNotReadOnly(const std::string& path) { return ConfirmNotReadOnly(path, "Please unprotect the file."); }
