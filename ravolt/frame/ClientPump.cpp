#include "ravolt/frame/ClientPump.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/ConnectionDialogs.h"
#include "ravolt/frame/DaskelWatch.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/ServerDialogs.h"
#include "ravolt/frame/StatusPanes.h"

enum PumpTimer : UINT { kTimerPackets = 66, kTimerSnapshots = 67, kTimerTicksTold = 68 };
enum Pending : unsigned { kLocalPackets = 1, kRemotePackets = 2 };

ClientPump::ClientPump(CMainFrame& frame) : FramePart(frame) {
    OnMessage(WM_OMBRISKCLIENT_WORK, &ClientPump::OnWork);
    OnMessage(WM_QMESSAGEQUEUE, &ClientPump::OnQueue);
    OnMessage(WM_REFRESH_ALL_WINDOWS, &ClientPump::OnRefreshAll);
    OnMessage(WM_SERVER_LOGOFF, &ClientPump::OnServerLogoff);
    for (UINT message = kFirstQueueMessage; message <= kLastQueueMessage; ++message)
        BindMessage(message, [this, message](WPARAM w, LPARAM l) { return LRESULT(HandleEvent(message, w, l)); });
    for (const UINT id : {ID_LIBRARY_COMMAND_F, ID_LIBRARY_COMMAND_R, ID_LIBRARY_COMMAND_U}) OnCommand(id, &ClientPump::OnLibraryCommand);
    OnCommand(ID_NEXT_SERVER, &ClientPump::OnNextServer);
}

LRESULT ClientPump::OnWork(WPARAM step, LPARAM) {
    if (!pGlobals || pGlobals->m_nCloseStage >= 2) return 0;
    switch (step) {
    case 1:
    case 2:
        m_pending |= step == 1 ? kLocalPackets : kRemotePackets;
        AwaitPackets();
        break;
    case 4: pArkwellClient->Invoke(kInvokeTimer); break;
    case 8: pArkwellClient->Invoke(kInvokeCallables); break;
    case 16: pArkwellClient->Invoke(kInvokeServerRequests); break;
    case 32: pArkwellClient->Invoke(kInvokeLogonNotice); break;
    case 64:
        Step();
        pArkwellClient->Invoke(kInvokeDisconnectNotice);
        break;
    case 128: AwaitSnapshots(); break;
    }
    return 0;
}

// What is left of a period that began at that tick; after a rest the work is done at once.
static UINT RestOfPeriod(uint64_t period, uint64_t began) { return UINT(period - std::min(TickCount64() - began, period - 1)); }

// Packets are taken at most five times a second, and the timer rests while none come.
void ClientPump::AwaitPackets() {
    constexpr uint64_t kPeriodMs = 200;
    if (!m_pending || std::exchange(m_stepDue, true)) return;
    const auto step = [this] {
        m_stepDue = false;
        m_lastStepTick = TickCount64();
        Step();
        AwaitPackets();
    };
    m_frame.StartTimer(kTimerPackets, RestOfPeriod(kPeriodMs, m_lastStepTick), step, true);
}

// The windows hear of changed quotes at most three times a second. The library tells of the next change only after the step.
void ClientPump::AwaitSnapshots() {
    constexpr uint64_t kPeriodMs = 333;
    const auto step = [this] {
        m_lastSnapshotsTick = TickCount64();
        pArkwellClient->Invoke(kInvokeSnapshots);
    };
    m_frame.StartTimer(kTimerSnapshots, RestOfPeriod(kPeriodMs, m_lastSnapshotsTick), step, true);
}

// When both services have packets they take turns, else a busy one would keep the other waiting for ever.
void ClientPump::Step() {
    const unsigned service = m_pending == (kLocalPackets | kRemotePackets) ? m_pending & ~m_lastServed : m_pending;
    if (!service) return;
    m_pending &= ~service; // before the call: a notice that comes meanwhile counts for the next step
    m_lastServed = service;
    pArkwellClient->Invoke(service == kLocalPackets ? kInvokeLocalPackets : kInvokeRemotePackets);
}

// One item a message, so that other messages come in between.
LRESULT ClientPump::OnQueue(WPARAM, LPARAM) {
    MyMessageQueue& queue = *Globals().m_pMessageQueue;
    if (MyMessageQueueItem* item = queue.GetNextItem()) {
        HandleEvent(item->message, item->wParam, item->lParam);
        queue.ReleaseItem(item);
        if (queue.HasPendingItems()) m_frame.PostMessage(WM_QMESSAGEQUEUE);
    }
    return 1;
}

bool ClientPump::HandleEvent(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_OMBRISKCLIENT: OnWmOmbriskClient(wParam, lParam); break;
    case WM_OMBRISKCLIENT_DIAGNOSTIC:
    case WM_OMBRISKCLIENT_REPORTER:
    case WM_OMBRISKCLIENT_REPORT: // texts for a diagnostic panel that this program doesn't have; 0 to 2 are none
        if (lParam > 2) pArkwellClient->SetParam(Param::ReturnText, uintptr_t(lParam));
        break;
    case WM_OMBRISKCLIENT_ADAPTERS: Frame().UpdateTitle(); break;
    case WM_OMBRISKCLIENT_REFRESH: RefreshAllWindows(); break;
    default: ReportCheck(__FILE__, __LINE__, __func__, "message"); return false;
    }
    return true;
}

// What answers the user's own doing stays.
void ClientPump::TellTicks(const char* text) {
    if (!m_frame.HasOtherNote(this)) Frame().SetNote(text, this);
}

// For a moment, since the program is ready again.
void ClientPump::TellTicksComplete() {
    constexpr UINT kShownMs = 5000;
    TellTicks("Tic request complete.");
    m_frame.StartTimer(
        kTimerTicksTold, kShownMs, [this] { Frame().SetNote("", this); }, true);
}

void ClientPump::OnWmOmbriskClient(WPARAM code, LPARAM data) {
    switch (code) {
    case kItemTicksBegun:
        if (Frame().IsReady()) TellTicks("Additional tics are being requested."); // else the outage stands there
        break;
    case kItemTicksComplete: TellTicksComplete(); break;
    case kItemHeapText:
        if (const std::unique_ptr<char[]> text{reinterpret_cast<char*>(data)}) Frame().SetStatusText(text.get());
        break;
    default: {
        ClientItem item{code, uintptr_t(data)};
        pArkwellClient->SetParam(Param::ReturnItem, &item);
    }
    }
}

static void InvalidateAll(CWnd& window) {
    window.Invalidate();
    for (CWnd* child : window.GetChildren()) InvalidateAll(*child);
}

void ClientPump::RefreshAllWindows() {
    if (m_frame.MDIClient()) InvalidateAll(*m_frame.MDIClient());
    TellViews(Frame().ChildViews(), [](CQView& view) {
        view.OnTitleFormatChanged();
        view.RefreshView();
    });
    if (m_frame.m_panes) m_frame.m_panes->Layout();
    if (m_frame.m_wndStatusBar.m_hWnd) m_frame.m_wndStatusBar.Invalidate();
}

LRESULT ClientPump::OnRefreshAll(WPARAM, LPARAM) {
    RefreshAllWindows();
    return 1;
}

LRESULT ClientPump::OnServerLogoff(WPARAM, LPARAM reason) {
    if (std::exchange(m_inLogoff, true)) return 1;
    std::string text = "The Arkwell Server has logged you out.\r\n\r\n";
    if (Globals().m_bMaintainZentrikConnection) text += "The Zentrik connection will now be closed.\r\n\r\n";
    SessionState& session = Session();
    session.programReady = session.zentrikReady = session.arkwellReady = false;
    text += reason == 23 ? "The same account appears to have been used to\r\nopen a Arkwell connection simultaneously at\r\n"
                           "two separate IP addresses. When this happens,\r\nthe earlier session is closed.\r\n\r\n"
                           "You may wish to change passwords, if you believe\r\nanother person has access to your account.\r\n\r\n"
                           "If you have questions or would like a new\r\npassword, please contact a Customer Service.\r\n"
                         : Format("Forced logoff may occur when more than one\r\ncomputer logs on with a single subscriber\r\n"
                                  "account, or because of a problem with application\r\npermissioning. The reason code in this case was\r\n"
                                  "%d.\r\n\r\nPlease contact Customer Service if you have any\r\nquestions.\r\n",
                                  int(reason));
    text += "Please save your work at this time and exit\r\nthe program.\r\n\r\n";
    CDlgDualFeedAwareForcedLogoff(text, &m_frame).DoModal();
    m_inLogoff = false;
    Frame().MarkWorkspaceDirty();
    m_frame.PostMessage(WM_CLOSE);
    return 1;
}

void ClientPump::OnLibraryCommand(UINT id) {
    pArkwellClient->SetParam(id == ID_LIBRARY_COMMAND_F   ? Param::RefreshAdapters
                             : id == ID_LIBRARY_COMMAND_U ? Param::SubscribeAdaptersAnew
                                                          : Param::SendAdaptersAnew);
}

void ClientPump::OnNextServer() {
    if (!Globals().m_bMaintainArkwellConnection) {
        if (m_frame.m_daskel) m_frame.m_daskel->ShowOrStart();
        return;
    }
    ServerListQuery query;
    if (pArkwellClient->GetParam(Param::ServerList) && pArkwellClient->GetParam(Param::ChooseServer))
        pArkwellClient->SetParam(Param::ServerList, &query);
    if (query.result) {
        CDlgServerList dialog(query.servers, &m_frame);
        if (dialog.DoModal() == IDOK) pArkwellClient->SetParam(Param::ChooseServer, &dialog.m_choice);
    } else {
        CDlgSwitchingServers(&m_frame).DoModal();
        pArkwellClient->NextServer();
    }
}
