#include "ravolt/base/SavePrompt.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/Preferences.h"

std::vector<std::string> SavePromptChoices() {
    return {"Always remind me to save workspace changes", "Never remind me to save workspace changes",
            "Save workspace changes automatically"};
}

void TellSavePromptRisk(int choice) {
    constexpr const char* kRisks[] = {
        nullptr,
        "Note: Without the reminder, changes are saved only when\r\nyou save them yourself, with Ctrl+S. Else new windows,\r\n"
        "positions and comments are lost when the workspace\r\nis closed.",
        "Note: The 'Save workspace changes automatically' option\r\ncan lead to the loss of the ability to undo accidental\r\n"
        "changes to the workspace. Normally, when one makes an\r\nerror in a workspace, one has the choice of not saving\r\n"
        "the change, and reloading the original workspace. This\r\noption could automatically save the unwanted change\r\n"
        "before you had a chance to reload the original version.\r\n"};
    if (choice > kAskToSave && choice <= kAlwaysSave) AfxMessageBox(kRisks[choice], MB_ICONASTERISK, "Save-Workspace Options");
}
