// The text that is sought in lists and stories, with its dialog. All views share one.
#pragma once
#include "platform/ui/include/CommonDialogs.h"

class TextFinder {
public:
    void OpenDialog(CWnd& owner); // which gets kFindMessage
    void CloseDialogOf(const CWnd& owner);
    const CFindReplaceDialog* TakeRequest(LPARAM findMessage); // null when no search is asked for

    bool HasText() const { return !m_text.empty(); }
    bool IsIn(const std::string& text) const;

private:
    void CloseDialog();

    HWND m_dialog = 0;
    const CWnd* m_owner = nullptr; // of the dialog
    std::string m_text;
    bool m_matchCase = false, m_wholeWord = false;
};
