#include "brimlet/list/HeadlineFinder.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Words.h"
#include "platform/ui/include/CommonDialogs.h"

void HeadlineFinder::OpenDialog(CWnd& owner) {
    CloseDialog();
    auto* dialog = new CFindReplaceDialog; // deletes itself with its window
    const UINT flags = FR_DOWN | (m_matchCase ? UINT(FR_MATCHCASE) : 0) | (m_wholeWord ? UINT(FR_WHOLEWORD) : 0);
    if (!dialog->Create(m_text, flags, &owner)) return MessageBeep();
    m_dialog = dialog->m_hWnd;
    m_owner = &owner;
}

void HeadlineFinder::CloseDialogOf(const CWnd& owner) {
    if (m_owner == &owner) CloseDialog();
}

void HeadlineFinder::CloseDialog() {
    m_owner = nullptr;
    if (CWnd* dialog = CWnd::FromWindowHandle(std::exchange(m_dialog, 0))) dialog->DestroyWindow();
}

std::optional<bool> HeadlineFinder::TakeRequest(LPARAM findMessage) {
    const auto* dialog = dynamic_cast<CFindReplaceDialog*>(CWnd::FromWindowHandle(m_dialog));
    if (!dialog || LPARAM(dialog) != findMessage) return {};
    m_text = dialog->GetFindString();
    m_matchCase = dialog->MatchCase();
    m_wholeWord = dialog->MatchWholeWord();
    return dialog->SearchDown();
}

int HeadlineFinder::Find(const HeadlineRows& rows, const std::vector<RowRange>& selection, bool down) const {
    if (!HasText()) return -1;
    const auto folded = [this](const std::string& text) { return m_matchCase ? text : Lower(text); };
    const std::string sought = folded(m_text);
    int row = down ? 0 : rows.Count() - 1;
    if (!selection.empty()) row = down ? selection.front().first + 1 : selection.back().last - 1;
    for (; row >= 0 && row < rows.Count(); row += down ? 1 : -1) {
        const std::string headline = folded(rows.Text(row, HeadlineField::Headline));
        if (m_wholeWord ? ContainsWord(headline, sought) : headline.find(sought) != headline.npos) return row;
    }
    return -1;
}
