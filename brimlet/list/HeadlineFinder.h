// The search for a text among the headlines of one list, with its dialog. A member of the list view.
#pragma once
#include "brimlet/list/HeadlineRows.h"

class HeadlineFinder {
public:
    ~HeadlineFinder() { CloseDialog(); }

    void OpenDialog(CWnd& owner); // which gets kFindMessage
    void CloseDialog();
    std::optional<bool> TakeRequest(LPARAM findMessage); // whether to search down; none when no search is asked for

    bool HasText() const { return !m_text.empty(); }
    int Find(const HeadlineRows& rows, const std::vector<RowRange>& selection, bool down) const; // the row, or -1

private:
    HWND m_dialog = 0;
    std::string m_text;
    bool m_matchCase = false, m_wholeWord = false;
};
