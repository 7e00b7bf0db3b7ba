// The search for a text among the headlines of a list, with its dialog. All lists share one.
#pragma once
#include "brimlet/list/HeadlineRows.h"

class HeadlineFinder {
public:
    void OpenDialog(CWnd& owner); // which gets kFindMessage
    void CloseDialogOf(const CWnd& owner);
    std::optional<bool> TakeRequest(LPARAM findMessage); // whether to search down; none when no search is asked for

    bool HasText() const { return !m_text.empty(); }
    int Find(const HeadlineRows& rows, const std::vector<RowRange>& selection, bool down) const; // the row, or -1

private:
    void CloseDialog();

    HWND m_dialog = 0;
    const CWnd* m_owner = nullptr; // of the dialog
    std::string m_text;
    bool m_matchCase = false, m_wholeWord = false;
};
