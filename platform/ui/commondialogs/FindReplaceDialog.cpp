#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"

const UINT kFindMessage = RegisterWindowMessage("commdlg_FindReplace");

namespace {

enum Control : UINT { kFindText = 1152, kWholeWord = 1040, kMatchCase = 1041, kUp = 1056, kDown = 1057 };

}

CFindReplaceDialog::CFindReplaceDialog() : CDialog(1540, "Find", {}) {}

bool CFindReplaceDialog::Create(const std::string& text, UINT flags, CWnd* parent) {
    static const DlgRow rows[] = {dlg::Text(kFindText, "Fi&nd what:", &Values::text).Focus(),
                                  dlg::Check(kWholeWord, "Match &whole word only", &Values::wholeWord),
                                  dlg::Check(kMatchCase, "Match &case", &Values::matchCase),
                                  dlg::Radio(&Values::down, DlgOption{kUp, "&Up"}, DlgOption{kDown, "&Down"}),
                                  dlg::Buttons(),
                                  dlg::Push(IDOK, "&Find Next"),
                                  dlg::Push(IDCANCEL, "Cancel")};
    m_values = {text, (flags & FR_WHOLEWORD) != 0, (flags & FR_MATCHCASE) != 0, (flags & FR_DOWN) != 0};
    SetRows(rows, &m_values);
    if (parent) m_parent = parent;
    return CDialog::Create(parent);
}

// The main window would look for the text of the last search, not for what stands here.
BOOL CFindReplaceDialog::PreTranslateMessage(MSG& message) {
    constexpr WPARAM kF3 = VK_F1 + 2;
    if (message.message == WM_KEYDOWN && message.wParam == kF3) {
        CheckRadioButton(kUp, kDown, IsKeyPressed(VK_SHIFT) ? kUp : kDown);
        OnOK();
        return TRUE;
    }
    if (message.message == WM_KEYDOWN && message.wParam == 'F' && IsKeyPressed(VK_CONTROL)) {
        GotoDlgCtrl(GetDlgItem(kFindText));
        return TRUE;
    }
    return CDialog::PreTranslateMessage(message);
}

void CFindReplaceDialog::OnOK() {
    if (!UpdateData()) return;
    if (CWnd* owner = m_parent ? m_parent : GetOwner()) owner->SendMessage(kFindMessage, 0, LPARAM(this));
}
