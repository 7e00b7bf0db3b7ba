#include "ravolt/base/FoldingDialog.h"

#include "platform/ui/include/Button.h"

#include <algorithm>

CFoldingDialog::CFoldingDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record, CWnd* parent)
    : CDialog(number, title, rows, record, parent) {
    OnCommand(kOptions, &CFoldingDialog::ToggleOptions);
}

BOOL CFoldingDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    ShowOptions(false);
    SetDefID(FirstButton());
    GotoDlgCtrl(GetDlgItem(FirstButton()));
    return FALSE;
}

void CFoldingDialog::OnShowWindow(BOOL show, UINT status) {
    if (show) m_keys.Shown();
    CDialog::OnShowWindow(show, status);
}

void CFoldingDialog::OnActivate(UINT how, CWnd* other, BOOL minimized) {
    if (how != WA_INACTIVE) m_keys.GotKeys();
    CDialog::OnActivate(how, other, minimized);
}

BOOL CFoldingDialog::PreTranslateMessage(MSG& message) {
    constexpr UINT kAloneTimer = 6769;
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    const bool mayAnswer = target == this || dynamic_cast<const CButton*>(target); // in the list of options letters choose
    if (!mayAnswer || (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN)) return CDialog::PreTranslateMessage(message);
    const auto key = char16_t(message.wParam);
    const bool isLetter = message.message == WM_KEYDOWN && ((key >= '0' && key <= 'Z') || (key >= VK_NUMPAD0 && key <= VK_DIVIDE));
    switch (m_keys.Judge(isLetter ? key : u'\0')) {
    case AnswerKeys::kAnswers: return CDialog::PreTranslateMessage(message);
    case AnswerKeys::kTyped: KillTimer(kAloneTimer); return TRUE;
    case AnswerKeys::kWaits:
        SetTimer(kAloneTimer, AnswerKeys::kAlone, [this, message] {
            CFoldingDialog& dialog = *this; // this function ends with its timer
            MSG answer = message;
            dialog.KillTimer(kAloneTimer);
            dialog.CDialog::PreTranslateMessage(answer);
        });
    }
    return TRUE;
}

void CFoldingDialog::ShowOptions(bool show) {
    m_folded = !show;
    const auto group = std::find_if(Rows().begin(), Rows().end(), [](const DlgRow& row) { return row.id == kFolded; });
    for (auto row = group; row != Rows().end(); ++row) GetDlgItem(row->id)->ShowWindow(show ? SW_SHOW : SW_HIDE);
    SetDlgItemText(kOptions, show ? "<< Less" : ">> More");
}

void CFoldingDialog::ToggleOptions() {
    ShowOptions(m_folded);
    FitContent();
}
