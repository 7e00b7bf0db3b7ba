#include "brimlet/documents/TextFinder.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Words.h"

void TextFinder::OpenDialog(CWnd& owner) {
    CloseDialog();
    auto* dialog = new CFindReplaceDialog; // deletes itself with its window
    const UINT flags = FR_DOWN | (m_matchCase ? UINT(FR_MATCHCASE) : 0) | (m_wholeWord ? UINT(FR_WHOLEWORD) : 0);
    if (!dialog->Create(m_text, flags, &owner)) return MessageBeep();
    m_dialog = dialog->m_hWnd;
    m_owner = &owner;
}

void TextFinder::CloseDialogOf(const CWnd& owner) {
    if (m_owner == &owner) CloseDialog();
}

void TextFinder::CloseDialog() {
    m_owner = nullptr;
    if (CWnd* dialog = CWnd::FromWindowHandle(std::exchange(m_dialog, 0))) dialog->DestroyWindow();
}

const CFindReplaceDialog* TextFinder::TakeRequest(LPARAM findMessage) {
    const auto* dialog = dynamic_cast<CFindReplaceDialog*>(CWnd::FromWindowHandle(m_dialog));
    if (!dialog || LPARAM(dialog) != findMessage) return nullptr;
    m_text = dialog->GetFindString();
    m_matchCase = dialog->MatchCase();
    m_wholeWord = dialog->MatchWholeWord();
    return dialog;
}

bool TextFinder::IsIn(const std::string& text) const {
    const std::string searched = m_matchCase ? text : Lower(text), sought = m_matchCase ? m_text : Lower(m_text);
    return HasText() && (m_wholeWord ? ContainsWord(searched, sought) : searched.find(sought) != searched.npos);
}
