// Tells the user of what could not be saved.
#include "platform/core/include/Services.h"

#include <atomic>

void TellUnsaved(const std::string& what, const std::string& path) {
    AfxMessageBox(what + " could not be saved to\n" + path, MB_OK | MB_ICONEXCLAMATION);
}

bool TellIfSettingUnsaved(bool saved) {
    static std::atomic<bool> told = false;
    if (!saved && !told.exchange(true))
        AfxMessageBox("Your settings could not be saved. The disk may be full or write-protected.", MB_OK | MB_ICONEXCLAMATION);
    return saved;
}
