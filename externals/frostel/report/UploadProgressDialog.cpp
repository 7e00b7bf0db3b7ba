#include "externals/frostel/report/UploadProgressDialog.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/SmallCtrls.h"

namespace frostel {
namespace {

constexpr UINT kProgressDialog = 102;
enum Control : UINT { kBar = 1009, kIcon = 1011, kResult = 1012, kBarLabel = 1015, kProgressGroup = 1020, kResultGroup = 1021 };
enum Message : UINT { kErrorMessage = WM_USER + 1, kProgressMessage, kSuccessMessage, kFinishedMessage };
constexpr int kTextWidth = 440, kIconSize = 32, kBarWidth = 490, kBarHeight = 10;
constexpr int kBarSteps = 1000;

} // namespace

UploadProgressDialog::UploadProgressDialog(bool afterRestart, Upload upload)
    : CDialog(kProgressDialog, "Uploading error report...", {}), m_afterRestart(afterRestart), m_upload(std::move(upload)) {
    using namespace dlg;
    static const DlgRow rows[] = {
        Group("", kProgressGroup),
        Label(kBarLabel, "Progress:"),
        Custom(kBar, [] { return std::make_unique<CProgressCtrl>(); }).Size(kBarWidth, kBarHeight),
        Group("", kResultGroup).Hidden(),
        Line(""),
        Picture(kIcon).Size(kIconSize, kIconSize),
        Label(kResult, "").Size(kTextWidth).Style(SS_NOPREFIX),
        Buttons(DlgRow::kBottom),
        Push(IDCANCEL, "Cancel"),
    };
    SetRows(rows, nullptr);
    m_place = CenterOnScreen;
}

statlib::StatusCallbackStub UploadProgressDialog::Run() {
    m_httpAgentThread = statlib::JobThread::Create();
    if (!m_httpAgentThread) {
        AfxMessageBox("Your report will be send next time you start application.", MB_ICONEXCLAMATION, "Upload");
        m_outcome.OnError("Can't create http agent thread");
        return m_outcome;
    }
    DoModal();
    m_cancelled = true; // in case the desktop has taken the window away
    m_httpAgentThread->RunAndWait([](CEvent&) { return 0; });
    return m_outcome;
}

BOOL UploadProgressDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    static_cast<CProgressCtrl*>(GetDlgItem(kBar))->SetRange(0, 0); // moves by itself until there is progress to show
    m_httpAgentThread->PostIfIdle([this](CEvent&) {
        m_upload(*this);
        return 0;
    });
    return TRUE;
}

void UploadProgressDialog::OnOK() {
    if (m_state == State::Finished) Close();
}

void UploadProgressDialog::OnCancel() {
    if (GetDlgItem(IDCANCEL)->IsWindowEnabled()) Handle(Event::Cancel);
}

bool UploadProgressDialog::IsCancelled() {
    const std::lock_guard lock(m_asking);
    return m_cancelled;
}

void UploadProgressDialog::OnProgress(uint32_t done, uint32_t total) { SendMessage(kProgressMessage, done, total); }

void UploadProgressDialog::OnError(const std::string& text) {
    m_outcome.OnError(text);
    SendMessage(kErrorMessage);
}

void UploadProgressDialog::OnSuccess() {
    m_outcome.OnSuccess();
    SendMessage(kSuccessMessage);
}

void UploadProgressDialog::OnFinished() {
    if (m_cancelled && !m_outcome.success) m_outcome.OnError("User cancel operation");
    SendMessage(kFinishedMessage);
}

LRESULT UploadProgressDialog::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case kProgressMessage: ShowProgress(uint32_t(wParam), uint32_t(lParam)); break;
    case kErrorMessage: Handle(Event::Error); break;
    case kSuccessMessage: Handle(Event::Success); break;
    case kFinishedMessage: Handle(Event::End); break;
    default: return CDialog::WindowProc(message, wParam, lParam);
    }
    return 0;
}

void UploadProgressDialog::Handle(Event event) {
    using Dialog = UploadProgressDialog;
    static constexpr struct {
        State state;
        Event event;
        State next;
        void (Dialog::*action)() = nullptr;
    } kSteps[] = {
        {State::Uploading, Event::Success, State::Succeeded},
        {State::Uploading, Event::Error, State::Failed},
        {State::Uploading, Event::Cancel, State::Uploading, &Dialog::ConfirmCancel},
        {State::Succeeded, Event::End, State::Finished, &Dialog::ShowSuccess},
        {State::Failed, Event::End, State::Finished, &Dialog::ShowError},
        {State::Cancelling, Event::End, State::Finished, &Dialog::Close},
        {State::Finished, Event::Cancel, State::Finished, &Dialog::Close},
    };
    for (const auto& step : kSteps) {
        if (step.state != m_state || step.event != event) continue;
        m_state = step.next;
        if (step.action) (this->*step.action)();
        return;
    }
}

void UploadProgressDialog::ConfirmCancel() {
    const std::lock_guard lock(m_asking);
    CWnd* const button = GetDlgItem(IDCANCEL);
    button->EnableWindow(FALSE);
    const bool confirmed = MessageBox("Cancel uploading?", "Confirm", MB_YESNO | MB_ICONQUESTION) == IDYES;
    if (confirmed && m_state == State::Uploading) { // it may have ended behind the question
        m_state = State::Cancelling;
        m_cancelled = true;
        return;
    }
    button->EnableWindow(TRUE);
    GotoDlgCtrl(button);
}

void UploadProgressDialog::ShowProgress(uint32_t done, uint32_t total) {
    auto* const bar = static_cast<CProgressCtrl*>(GetDlgItem(kBar));
    const bool waitsForAnswer = done >= total;
    bar->SetRange(0, waitsForAnswer ? 0 : kBarSteps);
    if (!waitsForAnswer) bar->SetPos(int(uint64_t(done) * kBarSteps / total));
}

void UploadProgressDialog::ShowSuccess() { ShowFinalView("Upload completed successfully", "upload-done"); }
void UploadProgressDialog::ShowError() { ShowFinalView("Error: " + m_outcome.text, "upload-failed"); }

void UploadProgressDialog::ShowFinalView(const std::string& text, const char* icon) {
    SetDlgItemText(kResult,
                   text + (m_afterRestart ? "\n\nThe application will be automatically started after you close this dialog." : ""));
    static_cast<CStatic*>(GetDlgItem(kIcon))->SetIcon(LoadIcon(icon, kIconSize));
    GetDlgItem(kProgressGroup)->ShowWindow(SW_HIDE);
    GetDlgItem(kResultGroup)->ShowWindow(SW_SHOW);
    SetDlgItemText(IDCANCEL, "Close");
    FitContent();
    GotoDlgCtrl(GetDlgItem(IDCANCEL));
}

void UploadProgressDialog::Close() { EndDialog(IDCANCEL); }

} // namespace frostel
