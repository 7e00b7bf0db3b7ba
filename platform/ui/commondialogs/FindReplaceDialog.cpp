#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"

const UINT kFindMessage = RegisterWindowMessage("commdlg_FindReplace");

namespace {

enum Control : UINT {
    kFindText = 1152,
    kReplaceText = 1153,
    kWholeWord = 1040,
    kMatchCase = 1041,
    kUp = 1056,
    kDown = 1057,
    kReplace = 1024,
    kReplaceAll = 1025
};

}

CFindReplaceDialog::CFindReplaceDialog() : CDialog(1540, "Find", {}) {
    OnCommand(kReplace, &CFindReplaceDialog::OnReplace);
    OnCommand(kReplaceAll, &CFindReplaceDialog::OnReplaceAll);
}

bool CFindReplaceDialog::Create(BOOL findOnly, const std::string& find, const std::string& replace, UINT flags, CWnd* parent) {
    static const DlgRow findRows[] = {dlg::Text(kFindText, "Fi&nd what:", &Values::find).Focus(),
                                      dlg::Check(kWholeWord, "Match &whole word only", &Values::wholeWord),
                                      dlg::Check(kMatchCase, "Match &case", &Values::matchCase),
                                      dlg::Radio(&Values::down, DlgOption{kUp, "&Up"}, DlgOption{kDown, "&Down"}),
                                      dlg::Buttons(),
                                      dlg::Push(IDOK, "&Find Next"),
                                      dlg::Push(IDCANCEL, "Cancel")};
    static const DlgRow replaceRows[] = {dlg::Text(kFindText, "Fi&nd what:", &Values::find).Focus(),
                                         dlg::Text(kReplaceText, "Re&place with:", &Values::replace),
                                         dlg::Check(kWholeWord, "Match &whole word only", &Values::wholeWord),
                                         dlg::Check(kMatchCase, "Match &case", &Values::matchCase),
                                         dlg::Buttons(),
                                         dlg::Push(IDOK, "&Find Next"),
                                         dlg::Push(kReplace, "&Replace"),
                                         dlg::Push(kReplaceAll, "Replace &All"),
                                         dlg::Push(IDCANCEL, "Cancel")};
    m_values = {find, replace, (flags & FR_WHOLEWORD) != 0, (flags & FR_MATCHCASE) != 0, (flags & FR_DOWN) != 0};
    SetRows(findOnly ? std::span<const DlgRow>(findRows) : std::span<const DlgRow>(replaceRows), &m_values);
    if (parent) m_parent = parent;
    return CDialog::Create(parent);
}

void CFindReplaceDialog::Send(UINT action) {
    if (action != FR_DIALOGTERM && !UpdateData()) return;
    m_flags = action;
    if (CWnd* owner = m_parent ? m_parent : GetOwner()) owner->SendMessage(kFindMessage, 0, LPARAM(this));
}

void CFindReplaceDialog::OnCancel() {
    Send(FR_DIALOGTERM);
    DestroyWindow();
}

void CFindReplaceDialog::PostNcDestroy() { delete this; }
