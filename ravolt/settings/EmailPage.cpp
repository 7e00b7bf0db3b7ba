#include "ravolt/settings/EmailPage.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"

using namespace dlg;
using P = Preferences;

constexpr UINT kSender = 1759, kRecipients = 1760, kHost = 1756, kPort = 1755, kTimeout = 1761, kUser = 2609, kPassword = 2610;
constexpr UINT kAuthenticate = 2611, kEncrypt = 2613, kSendTest = 1757, kReset = 1157, kInfo = 1758;
constexpr UINT kTrimmedEdits[] = {kSender, kRecipients, kHost}, kOtherEdits[] = {kPort, kTimeout, kUser, kPassword},
               kChecks[] = {kAuthenticate, kEncrypt};
static constexpr char kSendCaption[] = "Send Test Email Now";

static std::vector<DlgRow> EmailRows() {
    return {Group("Addresses"),
            Text(kSender, "Sender:", Drafted(&P::m_strMailSender)),
            Text(kRecipients, "Recipient(s)  (n1; n2):", Drafted(&P::m_strMailRecipients)),
            Group("Outgoing Mail SMTP Server"),
            Text(kHost, "Host:", Drafted(&P::m_strMailServer)),
            Number(kPort, "Port:", Drafted(&P::m_nMailPort), 0, 65535),
            Number(kTimeout, "Timeout, msecs:", Drafted(&P::m_nMailTimeoutMs), 5000, 600000),
            Check(kEncrypt, "Use SSL", Drafted(&P::m_bMailUseSsl)),
            Check(kAuthenticate, "Use Authentication", Drafted(&P::m_bMailAuthenticate)),
            Text(kUser, "Username:", Drafted(&P::m_strMailUser)).If(kAuthenticate),
            Text(kPassword, "Password:", Drafted(&P::m_strMailPassword)).Style(ES_PASSWORD).If(kAuthenticate),
            Buttons(DlgRow::kBottom),
            Push(kSendTest, kSendCaption),
            Push(kReset, "Reset"),
            Push(kInfo, "Additional Info")};
}

static void ShowEmailHelp() {
    AfxMessageBox(
        "This page asks for the kind of information you would supply to Outlook,\r\nOutlook Express or Netscape when configuring an "
        "email account.\r\n\r\nIf your email account is totally web-based -- i.e., you compose and receive\r\nemail on a web page, "
        "not in a Windows program -- ask the service provider for\r\nthe name of an available outgoing SMTP server.\r\n\r\nSample "
        "settings:\r\n\r\n    Server: smtp.example.com\r\n    Port: 25\r\n    Sender: trader@example.com\r\n    Recipient: "
        "trader@example.com\r\n\r\nTest the settings with the 'Send Test Email Now' button.",
        MB_OK, "Email Help");
}

CMainPropertyPage_EmailSetup::CMainPropertyPage_EmailSetup() : PreferencePage(kEmailPage, 593, "Email", EmailRows()) {
    for (const UINT id : kTrimmedEdits) OnControl(id, EN_CHANGE, &CMainPropertyPage_EmailSetup::TrackChanges);
    for (const UINT id : kOtherEdits) OnControl(id, EN_CHANGE, &CMainPropertyPage_EmailSetup::TrackChanges);
    for (const UINT id : kChecks) OnCommand(id, &CMainPropertyPage_EmailSetup::TrackChanges);
    OnCommand(kReset, &CMainPropertyPage_EmailSetup::OnReset);
    OnCommand(kSendTest, &CMainPropertyPage_EmailSetup::OnSendTest);
    OnClick(kInfo, ShowEmailHelp);
    if (Prefs().m_bMailTested) m_tested = m_opening;
}

BOOL CMainPropertyPage_EmailSetup::OnInitDialog() {
    PreferencePage::OnInitDialog();
    TrackChanges();
    m_opening = m_shown;
    if (m_tested) m_tested = m_opening;
    Enable({kReset}, false);
    return TRUE;
}

uint32_t CMainPropertyPage_EmailSetup::Commit() {
    m_draft[&P::m_bMailTested] = IsTested();
    return PreferencePage::Commit();
}

void CMainPropertyPage_EmailSetup::DoDataExchange(CDataExchange& dx) {
    PreferencePage::DoDataExchange(dx);
    for (const auto member : {&P::m_strMailSender, &P::m_strMailRecipients, &P::m_strMailServer}) m_draft[member] = Trim(m_draft[member]);
}

void CMainPropertyPage_EmailSetup::OnDestroy() {
    m_test.reset();
    PreferencePage::OnDestroy();
}

void CMainPropertyPage_EmailSetup::TrackChanges() {
    m_shown.clear();
    for (const UINT id : kTrimmedEdits) m_shown.push_back(Trim(GetDlgItemText(id)));
    for (const UINT id : kOtherEdits) m_shown.push_back(GetDlgItemText(id));
    for (const UINT id : kChecks) m_shown.push_back(std::to_string(IsDlgButtonChecked(id)));
    Enable({kReset}, IsChanged());
}

void CMainPropertyPage_EmailSetup::OnReset() {
    GotoDlgCtrl(GetDlgItem(kSender)); // the button is about to be disabled
    m_draft.Revert();
    UpdateData(FALSE);
    UpdateEnabled();
    TrackChanges();
}

void CMainPropertyPage_EmailSetup::OnSendTest() {
    if (m_test || !UpdateData()) return;
    const MailServer server{.host = m_draft[&P::m_strMailServer],
                            .port = uint16_t(m_draft[&P::m_nMailPort]),
                            .authenticate = m_draft[&P::m_bMailAuthenticate] != 0,
                            .user = m_draft[&P::m_strMailUser],
                            .password = m_draft[&P::m_strMailPassword],
                            .encrypt = m_draft[&P::m_bMailUseSsl] != 0,
                            .timeoutMs = DWORD(m_draft[&P::m_nMailTimeoutMs])};
    MailMessage message{m_draft[&P::m_strMailSender], m_draft[&P::m_strMailRecipients], "Test message from Ravolt"};
    message.body = Format("This is a test message from Ravolt. Settings are:\n  Outbound Mail Server: %s\n  Sender: %s\n  Recipient: %s\n",
                          server.host, message.sender, message.recipients);

    // The sheet's own buttons stay usable: a silent server may take ten minutes.
    GetSheet()->GetDlgItem(IDCANCEL)->SetFocus();
    SetDlgItemText(kSendTest, "Sending...");
    EnableWindow(FALSE);
    m_test = SendSmtpMail(server, message, [this](MailResult result) { OnTestEnded(result); });
}

void CMainPropertyPage_EmailSetup::OnTestEnded(const MailResult& result) {
    const bool sent = result.outcome == MailResult::kSent;
    m_tested = sent ? std::optional(m_shown) : std::nullopt;
    SetDlgItemText(kSendTest, kSendCaption);
    EnableWindow(TRUE);
    if (IsWindowVisible()) GotoDlgCtrl(GetDlgItem(kSendTest));
    m_test.reset();
    if (sent)
        AfxMessageBox("Message sent successfully", MB_ICONASTERISK);
    else
        AfxMessageBox(result.status, MB_ICONEXCLAMATION, "Message sending failed");
}
