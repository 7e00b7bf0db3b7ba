#include "ravolt/export/LoadingDialog.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Edit.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/export/RecordTable.h"

#include <algorithm>
#include <utility>

using namespace dlg;

constexpr UINT kState = 1001, kLog = 1000, kDone = 1333, kCycleTimer = 1001;
static DlgRow DoneButton() {
    DlgRow row = Push(kDone, "Done").Disabled();
    row.place = DlgRow::kRight; // where others have OK
    return row;
}
static const DlgRow s_rows[] = {Label(kState, "Requesting Data... Please Wait"), Memo(kLog, "").ReadOnly().Size(360, 150), Buttons(),
                                DoneButton(), Push(IDCANCEL, "Cancel Request")};

CDlgExportDataTRecContinuation::CDlgExportDataTRecContinuation(const std::string& expression, bool ticks, const ExportOptions& options,
                                                               CWnd* parent, ETime until)
    : CDialog(1591, Format("Exporting %s", SymbolPart(expression)), s_rows, nullptr, parent), m_expression(expression), m_ticks(ticks),
      m_options(options), m_until(until), m_isPlaced(until == ETime()) {
    BindCommand(kDone, kDone, CN_COMMAND, [this](UINT) {
        EndDialog(IDOK);
        return TRUE;
    });
}

CDlgExportDataTRecContinuation::~CDlgExportDataTRecContinuation() { ArkwellClient::DeleteTRecordSet(m_set); }

BOOL CDlgExportDataTRecContinuation::OnInitDialog() {
    CDialog::OnInitDialog();
    Ask();
    return TRUE;
}

// Who goes on in his rhythm presses Enter before there is a Done, and types the next symbol behind it.
BOOL CDlgExportDataTRecContinuation::PreTranslateMessage(MSG& message) {
    const bool isEnter = message.message == WM_KEYDOWN && message.wParam == VK_RETURN && !(HIWORD(message.lParam) & KF_REPEAT);
    m_isConfirmed |= isEnter && !GetDlgItem(kDone)->IsWindowEnabled() && message.hwnd != GetDlgItem(IDCANCEL)->m_hWnd;
    return CDialog::PreTranslateMessage(message);
}

void CDlgExportDataTRecContinuation::Ask() {
    Globals().SetRecordSetCreationFlag(m_ticks); // the data manager's own ticks, with their codes and exchanges
    m_set = pArkwellClient->CreateTRecordSet(m_expression.c_str());
    Globals().SetRecordSetCreationFlag(false);
    if (!m_set) {
        const std::string before = m_pending.Notice();
        if (!m_pending.Refused(m_expression)) return EndDialog(kUnknownSymbol);
        if (m_pending.Notice() != before) Tell(m_pending.Notice());
        return;
    }
    m_pending.Forget();
    if (!m_isPlaced) m_set->SetAutoUpdate(TRecordSet::Fixed);
    m_set->Init(1, 0);
    RequestNextChunk();
    SetTimer(kCycleTimer, UINT(m_options.checkMs), [this] { Cycle(); });
}

void CDlgExportDataTRecContinuation::RequestNextChunk() {
    const int32_t upTo = m_requested < m_options.totalBars ? m_options.totalBars : INT32_MAX;
    m_requested += std::min(m_options.chunkBars, upTo - m_requested);
    m_set->EnterRead();
    m_set->SetNRecs(m_requested, true);
    m_set->LeaveRead();
}

// Where a tick lies is known only when the newest ones are there.
void CDlgExportDataTRecContinuation::PlaceEnd() {
    int32_t first = 0, last = 0;
    if (m_set->GetRecRange(&first, &last)) m_set->Scroll(m_set->GetIndex(m_until.GetValue(), nullptr) - last, true);
}

void CDlgExportDataTRecContinuation::Cycle() {
    if (m_set->IsRequestPending()) return;
    if (!std::exchange(m_isPlaced, true)) return PlaceEnd();
    if (m_requested < m_options.totalBars) {
        RequestNextChunk();
        return Tell(Format("%d of %d bars", m_requested, m_options.totalBars));
    }
    const int missing = m_options.totalBars - CountExportedRecords(*m_set, m_ticks, m_options);
    if (missing == 0 || !MayFindMore()) return Finish();
    RequestNextChunk();
    Tell(Format("%d more, as some had no trade", missing));
}

// A window has a record for each span of the session, whether anything was traded in it or not.
bool CDlgExportDataTRecContinuation::MayFindMore() {
    int32_t first = 0, last = 0;
    const auto loaded = LoadedRecords(*m_set);
    if (!loaded || !m_set->GetRecRange(&first, &last)) return false;
    return first >= loaded->first || std::exchange(m_oldest, loaded->first) != loaded->first;
}

void CDlgExportDataTRecContinuation::Finish() {
    KillTimer(kCycleTimer);
    if (!m_write()) return EndDialog(IDCANCEL);
    Tell(Format("Bars received: %d. Done", CountExportedRecords(*m_set, m_ticks, m_options)));
    GetDlgItem(kDone)->EnableWindow();
    SetDefID(kDone);
    GotoDlgCtrl(GetDlgItem(kDone));
    GetDlgItem(IDCANCEL)->ShowWindow(SW_HIDE); // Escape still closes
    SetDlgItemText(kState, "The file is written.");
    if (m_options.closeWhenDone || m_isConfirmed) EndDialog(IDOK);
}

void CDlgExportDataTRecContinuation::Tell(const std::string& line) {
    constexpr size_t kLongestLog = 2000, kKeptLog = 1000;
    auto& log = static_cast<CEdit&>(*GetDlgItem(kLog));
    if (const std::string text = log.GetWindowText(); text.size() > kLongestLog) log.SetWindowText(text.substr(text.size() - kKeptLog));
    const int end = int(log.GetWindowText().size());
    log.SetSel(end, end);
    log.ReplaceSel(line + "\r\n");
}
