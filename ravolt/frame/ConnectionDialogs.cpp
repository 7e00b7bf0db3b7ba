#include "ravolt/frame/ConnectionDialogs.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/HostRecords.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "ravolt/base/Program.h"
#include "ravolt/frame/DaskelWatch.h"

#include <cstring>

using namespace dlg;

// ---- Stand by

constexpr UINT kStandByText = 1881;
static const DlgRow s_standByRows[] = {Label(kStandByText, "").Style(SS_CENTER).Size(240, 70)};

DlgModelessMsg::DlgModelessMsg(CWnd* parent, const std::string& text)
    : CDialog(156, NameAndVersion(), s_standByRows, nullptr, parent), m_text(text) {}

BOOL DlgModelessMsg::OnInitDialog() {
    SetDlgItemText(kStandByText, m_text);
    SetTimer(111, 1000, [this] {
        std::string dots;
        for (int i = 0; i < m_dots; ++i) dots += " .";
        SetDlgItemText(kStandByText, m_text + dots);
        m_dots = (m_dots + 1) % 4;
    });
    return CDialog::OnInitDialog();
}

// ---- Files of the Arkwell service

constexpr UINT kFiles = 1000, kContinue = 1308;
static const DlgRow s_filesRows[] = {
    Label(0xFFFF, "Ravolt will now check certain files and update them if necessary."),
    Memo(kFiles, "").ReadOnly().Size(400, 190),
    Buttons(DlgRow::kBottom),
    Push(kContinue, "Ready to download Arkwell files..."),
};

CDlgModelessSynchronizingArkwellFiles::CDlgModelessSynchronizingArkwellFiles(CWnd* parent)
    : CDialog(1751, "Synchronizing Arkwell Files", s_filesRows, nullptr, parent) {
    OnCommand(kContinue, &CDlgModelessSynchronizingArkwellFiles::GoOnWithoutTheRest);
}

BOOL CDlgModelessSynchronizingArkwellFiles::OnInitDialog() {
    SetTimer(1, 1000, [this] { ShowFiles(); });
    return CDialog::OnInitDialog();
}

std::string CDlgModelessSynchronizingArkwellFiles::Describe(const FileSyncEntry* table) {
    static constexpr const char* kStates[] = {"<done>",         "<awaiting reply>", "<write error>",
                                              "<server error>", "<open error>",     "<create error>"}; // -1 to -6
    std::string lines;
    for (; table->size; ++table) {
        const int state = table->state;
        const std::string text = state >= 0 ? Format("<block %d>", state) : state >= -6 ? kStates[-1 - state] : Format("<error %d>", state);
        lines += Format("   %s: %s\r\n", std::string(table->name, strnlen(table->name, sizeof table->name)), text);
    }
    return lines;
}

void CDlgModelessSynchronizingArkwellFiles::ShowFiles() {
    const auto* table = reinterpret_cast<const FileSyncEntry*>(pArkwellClient->GetParam(Param::FileTable));
    if (!table) return;
    const std::string text = Format("From router %s:\r\n%s", pArkwellClient->GetServerName(), Describe(table));
    auto& files = static_cast<CEdit&>(*GetDlgItem(kFiles));
    if (files.GetWindowText() == text) return;
    const int firstLine = files.GetFirstVisibleLine(); // the reader keeps the place
    files.SetRedraw(FALSE);
    files.SetWindowText(text);
    files.LineScroll(firstLine);
    files.SetRedraw(TRUE);
}

void CDlgModelessSynchronizingArkwellFiles::GoOnWithoutTheRest() {
    CWnd* button = GetDlgItem(kContinue);
    button->SetWindowText("Please wait");
    button->EnableWindow(FALSE);
    pArkwellClient->SetParam(Param::Continue, 1);
}

// ---- The Daskel program has gone

static std::vector<DlgRow> RestartRows(const char* happened) {
    return {
        Label(2556, std::string(happened)
                        + "\n\nThe Data Manager must be running for Ravolt\nto continue normal operation. Until then prices\n"
                          "stand still, and no alert can be triggered.\n\nShould Ravolt restart the Data Manager now?\n"
                          "Without an answer it does so in half a minute."),
        Buttons(DlgRow::kBottom),
        Push(IDOK, "Yes"),
        Push(IDCANCEL, "No"),
    };
}
static const std::vector<DlgRow> s_restartRows[] = {
    RestartRows("Zentrik's Data Manager has been shut down."),
    RestartRows("Zentrik's Data Manager has ended unexpectedly."),
    RestartRows("Zentrik's Data Manager no longer responds."),
};

CDlgRestartDataManager::CDlgRestartDataManager(Reason reason, CWnd* parent)
    : CDialog(1776, "Restart Data Manager?", s_restartRows[reason], nullptr, parent) {}

BOOL CDlgRestartDataManager::OnInitDialog() {
    constexpr UINT kWatchTimer = 6767, kPatienceTimer = 6768, kPatience = 10; // intervals of the data manager's watch: 30 seconds
    m_typedAhead.Begin();                                                     // Enter after the next symbol would answer unseen
    SetTimer(kWatchTimer, 1000, [this] {
        if (const HWND window = DaskelWatch::FindDaskelWindow(); window && !IsHungWindow(window)) EndDialog(IDOK);
    });
    SetTimer(kPatienceTimer, kPatience * UINT(Globals().m_nCheckDaskelIntervalMsec), [this] { EndDialog(kUnanswered); });
    return CDialog::OnInitDialog();
}

void CDlgRestartDataManager::OnOK() { EndDialog(IDYES); }

// Escape only puts the question away: nobody wants to be without prices and alerts by that.
void CDlgRestartDataManager::OnCancel() { EndDialog(IsKeyPressed(VK_ESCAPE) ? kUnanswered : IDNO); }

// ---- Close it too?

constexpr UINT kYes = 2504, kNo = 2505;
static std::vector<DlgRow> CloseRows(const char* question) {
    return {
        Label(1142, question),
        Push(kYes, "&Yes"),
        Push(kNo, "&No"),
        Push(IDCANCEL, "&Cancel"),
        Push(CFoldingDialog::kOptions, "Options"),
        Group("At Ravolt shutdown...", CFoldingDialog::kFolded),
        Check(2506, "Also shut down Zentrik Data Manager", &CDlgCloseDmOnShutdown::m_alsoClose),
        Check(2448, "Ask for confirmation", &CDlgCloseDmOnShutdown::m_askAgain),
    };
}
static const std::vector<DlgRow> s_closeRows[] = {
    CloseRows("Close Data Manager Now?"),
    CloseRows("Other programs still get their quotes from the data manager.\nClose Data Manager Now?"),
};

CDlgCloseDmOnShutdown::CDlgCloseDmOnShutdown(bool servesOthers, CWnd* parent)
    : CFoldingDialog(1766, "Close Data Manager?", s_closeRows[servesOthers], this, parent), m_servesOthers(servesOthers) {
    OnCommandRange(kYes, kNo, &CDlgCloseDmOnShutdown::Answer);
}

UINT CDlgCloseDmOnShutdown::FirstButton() const { return m_alsoClose && !m_servesOthers ? kYes : kNo; }

void CDlgCloseDmOnShutdown::Answer(UINT button) {
    if (UpdateData()) EndDialog(button == kYes ? IDYES : IDNO);
}

// ---- The server has ended the session

static const DlgRow s_logoffRows[] = {
    Memo(1000, "", &CDlgDualFeedAwareForcedLogoff::m_notice).ReadOnly().Size(420, 200),
    Buttons(DlgRow::kBottom),
    Push(IDOK, "OK"),
};

CDlgDualFeedAwareForcedLogoff::CDlgDualFeedAwareForcedLogoff(const std::string& notice, CWnd* parent)
    : CDialog(716, "Ravolt Forced Logoff", s_logoffRows, this, parent), m_notice(notice) {}
