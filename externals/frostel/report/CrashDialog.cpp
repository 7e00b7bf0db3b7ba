#include "externals/frostel/report/CrashDialog.h"

#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"

namespace frostel {
namespace {

constexpr UINT kCrashDialog = 101;
enum Control : UINT {
    kApology = 1001,
    kDescription = 1002,
    kCancel = 1003,
    kSend = 1004,
    kHeadline = 1005,
    kAddress = 1014,
    kPageFiles = 1016,
    kSupportLink = 1017,
    kNote = 0xFFFF
};
constexpr int kTextWidth = 650, kDescriptionHeight = 130;
constexpr int kLongestDescription = 30000; // it becomes an argument of the mail program

constexpr char kSupportSite[] = "http://support.zentrik.example";
constexpr char kOwnKey[] = "Software\\Frostel", kLastAddress[] = "DefaultUserMail";

std::vector<std::string> AddressesOfMailAccounts() {
    const std::string accountsPath = "Software\\Microsoft\\Internet Account Manager\\Accounts";
    std::vector<std::string> addresses;
    CRegKey accounts;
    if (!accounts.Open(kRegUser, accountsPath)) return addresses;
    std::string name, address;
    for (DWORD i = 0; accounts.EnumKey(i, name) == kRegOk; ++i) {
        CRegKey account;
        if (account.Open(kRegUser, accountsPath + "\\" + name) && account.GetText("SMTP Email Address", address) && !address.empty())
            addresses.push_back(address);
    }
    return addresses;
}

std::unique_ptr<CWnd> MakeSupportLink() {
    auto link = std::make_unique<CHyperLink>();
    link->SetURL(kSupportSite);
    return link;
}

// Stands where OK and Cancel usually do.
DlgRow ClosingButton(UINT id, const char* text) {
    DlgRow row = dlg::Push(id, text);
    row.place = DlgRow::kRight;
    return row;
}

} // namespace

CrashDialog::CrashDialog(const std::string& title) : CDialog(kCrashDialog, title.empty() ? "Internal Error Detected" : title, {}) {
    using namespace dlg;
    static const DlgRow rows[] = {
        Label(kHeadline, "Please tell Zentrik about this problem.").Size(kTextWidth),
        Label(kApology, "Application has encountered a problem and will be terminated. We are very sorry for inconvenience. We have "
                        "created an error report which will help us to improve application. Please describe under what conditions the "
                        "error occurred and how it can be reproduced. The more detailed and complete your description will be, the faster "
                        "the problem will be resolved. Thank you for your input.")
            .Size(kTextWidth),
        Group(""),
        Memo(kDescription, "", &Answers::description).Style(ES_WANTRETURN).Limit(kLongestDescription).Size(0, kDescriptionHeight).Focus(),
        Choice(kAddress, "E-mail address for feedback (optional):", &Answers::address).Editable().Sorted(),
        Group(""),
        Label(kNote, "Please note that this is not a feedback request form and it should not be used to submit support requests.\n"
                     "If you have a question or if you would like the support personnel to contact you, please refer to")
            .Size(kTextWidth),
        Custom(kSupportLink, MakeSupportLink),
        Check(kPageFiles, "Send the Page file for further investigation", &Answers::sendPageFiles),
        Buttons(DlgRow::kBottom),
        ClosingButton(kSend, "Send Report"),
        ClosingButton(kCancel, "Cancel"),
    };
    SetRows(rows, &m_answers);
    m_place = CenterOnScreen;
    OnCommand(kSend, &CrashDialog::OnOK);
    OnCommand(kCancel, &CrashDialog::OnCancel);
}

BOOL CrashDialog::OnInitDialog() {
    for (const std::string& address : AddressesOfMailAccounts()) static_cast<CComboBox*>(GetDlgItem(kAddress))->AddString(address);
    if (CRegKey key; key.Open(kRegUser, kOwnKey)) key.GetText(kLastAddress, m_answers.address);
    SetDlgItemText(kSupportLink, kSupportSite);
    constexpr int kHeadlinePixels = 15, kBold = 700;
    m_headlineFont.CreateFontIndirect({.lfHeight = -kHeadlinePixels, .lfWeight = kBold, .lfFaceName = "MS Shell Dlg"});
    GetDlgItem(kHeadline)->SetFont(&m_headlineFont);
    SetDefID(kSend);
    FitContent();
    return CDialog::OnInitDialog();
}

void CrashDialog::OnOK() {
    if (!UpdateData()) return;
    if (CRegKey key; !m_answers.address.empty() && key.Create(kRegUser, kOwnKey))
        std::ignore = key.SetText(kLastAddress, m_answers.address); // only a convenience for the next time
    EndDialog(IDOK);
}

} // namespace frostel
