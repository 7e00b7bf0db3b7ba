// The shell's life, its tick, and what it tells clients and user. Its inputs are in MainWindowInputs.cpp.
#include "daskel/app/MainWindow.h"

#include "daskel/app/ServerRecords.h"
#include "daskel/base/Schedule.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkApi.h"
#include "daskel/feed/DkHl.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/FileInput.h"
#include "daskel/feed/FileRequests.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/feed/UDPFlow.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

constexpr UINT kTickMs = 10, kSecondMs = 1000;
constexpr int kClientsPerPass = 20;
constexpr int kLongestWaitForReceiver = 6; // seconds
constexpr int kAnnouncedListenRetries = 10;
constexpr uint32_t kCountsPeriod = 2, kServerCountersPeriod = 60; // seconds
constexpr std::string_view kStatusName = "MESSAGE_STATUS", kDisconnectName = "MESSAGE_DISCONNECT";

constexpr DiskTask kDayChangeTasks[] = {DiskTask::NewDay, DiskTask::DeleteHeadlines, DiskTask::DeleteNewsAlerts, DiskTask::SaveDayDatabase};

std::string RunEntryPath() { return RunFolder() + "daskel"; }

std::vector<uint8_t> StatusBlock(const CND& db) {
    std::vector<uint8_t> block(256);
    block.resize(size_t(db.AnswerSymbolRequest(kStatusName, block, 0)));
    return block;
}

bool IsLinkNotice(UINT text) { return text == texts::ProxyError || (text >= texts::WrongAccount && text <= texts::CannotConnect); }

} // namespace

CMainWindow::CMainWindow(std::string_view arguments)
    : m_options(arguments), m_tables(std::make_unique<CDkTables>()), m_db(std::make_unique<CND>(*m_tables, m_feed, m_counters)),
      m_subscriptions(std::make_unique<CVesk>(*m_db, *this)), m_users(std::make_unique<CDkAuths>()),
      m_delivery(std::make_unique<Delivery>(*m_db, *m_subscriptions, *m_users, *this)),
      m_receiver(std::make_unique<CPelmor>(*this, m_options, m_feed, *m_subscriptions, *m_db, m_counters)),
      m_serverRecords(std::make_unique<ServerRecords>(*this)), m_api(std::make_unique<CDkApi>()), m_broadcast(std::make_unique<CUDPFlow>()),
      m_files(std::make_unique<FileRequests>(*this)), m_tasks({*m_db, *m_subscriptions, *this}), m_hidden(m_options.hide) {
    m_options.onProblem = [this](std::string_view text) { ShowProblem(text); };
    CreateMessageWindow("DaskelShell", "");
    OnMessage(WM_CLOSE, &CMainWindow::OnClose);
    OnMessage(kNotice, &CMainWindow::OnNotice);
    OnMessage(kService, &CMainWindow::OnService);
    OnMessage(kTask, &CMainWindow::OnTask);
    OnMessage(kLinkState, &CMainWindow::OnLinkState);
    OnMessage(FeedHost::kRawConnect, &CMainWindow::OnRawConnect);
    OnMessage(FeedHost::kAccountTried, &CMainWindow::OnAccountTried);
}

CMainWindow::~CMainWindow() {
    m_face = nullptr;
    TakeDown();
    m_options.onProblem = nullptr;
}

void CMainWindow::Start() {
    WriteLog(FormatVersionText("Daskel:"));
    CheckDataFolders();
    m_tables->Load();
    m_subscriptions->SubscribeStartupList();
    StartSocketServer(); // before the first idle turn: a host connects as soon as the program is idle

    m_ready = true;
    m_scheduleSeen = Now();
    m_lastTick = m_nextSecond = TickCount64();
    m_processorTime = ProcessorTime();
    m_iniAccount = {m_options.internetUserName, m_options.internetPassword};
    m_idleHook = AddIdleHook([this] { Wake(); });
    SetTickPeriod(kTickMs);
    OpenInput();
    m_tasks.QueueStartTasks();
    PostMessage(kService, kStartDde);
}

void CMainWindow::Tick() {
    if (m_inTick || !m_running) return;
    m_inTick = true;
    if (m_dde) m_dde->PostPendingAdvises();
    PumpFeed();
    PumpNews();
    ServeRequestsToFeed();

    const CDiskRecord* task = m_tasks.Running();
    m_tasks.RunSlice();
    if (task != m_tasks.Running()) InvalidateStatusArea();
    if (m_dde && m_dde->ServeListTopics()) Wake();

    if (m_socks) {
        if (m_options.socketTimeout > 0) m_socks->CheckTimeouts(Now(), m_options.socketTimeout * m_options.heartbeatInterval);
        m_socks->ProcessPendingDeletes(kClientsPerPass);
        m_socks->OutputRetrys(kClientsPerPass);
        m_socks->OutputRequests(kClientsPerPass);
        m_socks->OutputLists();
    }

    const uint64_t now = TickCount64();
    MeasureLoad(now);
    if (now >= m_nextSecond) {
        m_nextSecond += kSecondMs;
        if (m_nextSecond <= now) m_nextSecond = now + kSecondMs;
        EverySecond();
    }
    SetTickPeriod(std::exchange(m_woken, false) || HasWork() ? kTickMs : UINT(m_nextSecond - now));
    m_inTick = false;
}

// A hundred idle ticks a second would cost more than the quotes of a few charts do. Whatever brings work is an event of the message loop
// and wakes the shell, also between two seconds; only these inputs must be asked.
bool CMainWindow::HasWork() const {
    const bool polled = (m_file && !m_file->HasEnded()) || m_receiver->IsOpen() || m_broadcast->State() == BroadcastState::Enabled;
    const auto waits = [this](std::string_view clients) { return m_socks && m_socks->IsSymbolWanted(clients); };
    return polled || !m_tasks.IsEmpty() || m_subscriptions->FeedRequestCount() || (m_link && m_link->QueuedRequests())
           || waits(kListClients) || waits(kRequestClients) || waits(kRetryClients);
}

void CMainWindow::Wake() {
    m_woken = true;
    SetTickPeriod(kTickMs);
}

void CMainWindow::SetTickPeriod(UINT ms) {
    if (m_ready && ms != std::exchange(m_tickPeriod, ms)) SetTimer(kTickTimer, ms, [this] { Tick(); });
}

void CMainWindow::ServeRequestsToFeed() {
    m_subscriptions->ProcessDropQueue();
    // The second pass sends what the first has queued.
    for (int pass = 0; pass < 2 && m_receiver->HasOutputRoom(); ++pass) m_receiver->DrainSubscriptionQueue();
    if (m_subscriptions->GetDeliveryState() == DeliveryState::Waiting
        && Now() - m_subscriptions->WaitingSince() > kLongestWaitForReceiver) {
        m_subscriptions->SetDeliveryState(DeliveryState::Delivering);
        m_receiver->SendCommand("/#S");
    }
}

void CMainWindow::MeasureLoad(uint64_t now) {
    if (now == m_lastTick) return;
    const uint64_t used = ProcessorTime();
    m_load.Add(int(std::min<uint64_t>(100, (used - m_processorTime) * 100 / (now - m_lastTick))));
    m_processorTime = used;
    m_lastTick = now;
}

void CMainWindow::EverySecond() {
    ++m_seconds;
    m_db->AdjustTimerStep(std::exchange(m_dataSeen, false));
    WatchSocketServer();
    if (m_options.DataSourceMode() == 1)
        WatchLink();
    else
        OpenInputWithoutLink();
    RunNewsStep();
    WatchSchedule(Now());

    m_statusSymbols.PublishLinkCounters();
    if (m_seconds % kCountsPeriod == 0) {
        m_statusSymbols.PublishSymbolCounts();
        m_statusSymbols.PublishLinkRates();
    }
    if (m_seconds % kServerCountersPeriod == 0) {
        m_statusSymbols.PublishServerCounters();
        BroadcastStatus();
    }
    InvalidateStatusArea();
}

void CMainWindow::WatchSchedule(int64_t now) {
    const int64_t before = std::exchange(m_scheduleSeen, now);
    if (kDailyReset.NextFrom(before + 1) <= now) OnDayChange();
    if (kDailyPurge.NextFrom(before + 1) <= now) m_tasks.QueuePurge();
}

void CMainWindow::OnDayChange() {
    for (const DiskTask task : kDayChangeTasks) m_tasks.QueueTask(task);
    m_counters.ResetNews();
    m_receiver->ResetFatalErrors();
    m_newsStopReason = 0;
    if (m_failover == FailoverState::Away) {
        ChooseServer(std::max(m_options.server, 1) - 1);
        m_failover = FailoverState::Returning;
        PostReconnect();
    }
}

// The servers

void CMainWindow::StartSocketServer() {
    if (m_socks || m_options.noListen || (m_options.noDelivery && m_hadLink)) return;
    m_socks = std::make_unique<CDkSocks>(*m_delivery);
    if (!m_socks->Port()) ShowProblem("Socket Server Init Failed");
    WriteRunEntry();
}

void CMainWindow::WatchSocketServer() {
    if (!m_socks) return;
    if (m_socks->ListenFailures() && m_socks->ListenFailures() < kAnnouncedListenRetries) WriteLog("Retrying OpenListen");
    m_socks->OpenListen();
    WriteRunEntry();
}

// Programs of this suite folder find the server by this file.
void CMainWindow::WriteRunEntry() {
    const int port = m_socks ? m_socks->Port() : 0;
    if (port == std::exchange(m_publishedPort, port)) return;
    if (!port)
        DeleteFile(RunEntryPath());
    else if (!WriteWholeFile(RunEntryPath(), Format("[daskel]\nprocess=%u\nport=%d\n", CurrentProcessId(), port)))
        ShowProblem("Programs cannot find the data manager: " + RunEntryPath() + " could not be written.");
}

void CMainWindow::StartDde() {
    if (!m_dde && !m_closing) m_dde = std::make_unique<CDDE>(*m_delivery);
}

std::string CMainWindow::ServedPrograms() const {
    std::string programs;
    if (m_socks)
        for (const auto& [name, client] : m_socks->AllClients())
            if (client->GetState() == CDkSockSv::State::Accepted) programs += client->Program() + '\n';
    if (m_dde && m_dde->Diag().activeLinks > 0) programs += "DDE\n";
    return programs;
}

void CMainWindow::EndDde() { m_dde.reset(); }

int CMainWindow::CheckDataFolders() {
    const auto make = [](const std::string& folder) { return IsFolder(folder) || CreateFolders(folder); };
    if (!make(m_options.DataFolder())) ShowProblem("The folder " + m_options.DataFolder() + " could not be made.");
    return (make(m_options.StartFolder()) ? 1 : 0) | (make(m_options.FileFolder()) ? 2 : 0);
}

// What the parts ask

size_t CMainWindow::RequestsOnLink() const { return m_link ? m_link->QueuedRequests() : 0; }

void CMainWindow::RequestSymbol(std::string_view text) {
    if (m_link) m_link->RequestSymbol(text);
}

void CMainWindow::QueueRelayed(std::string_view text) {
    if (m_link) m_link->QueueRelayed(text);
}

void CMainWindow::CountBlock() {
    if (m_link) m_link->CountBlock();
}

bool CMainWindow::RequestStory(const CLastRecType& request) { return m_news && m_news->RequestStory(request) == 0; }

const ServerFacts* CMainWindow::GetServerFacts() const { return m_link ? &m_link->facts : nullptr; }

bool CMainWindow::IsUnderMaintenance(int symbolKind) const {
    const auto queued = [this](DiskTask one, DiskTask other) { return m_tasks.IsTaskQueued(one) || m_tasks.IsTaskQueued(other); };
    if (symbolKind == kHeadline) return queued(DiskTask::DeleteHeadlines, DiskTask::DeleteHeadlineGroup);
    return symbolKind == kNewsAlert && queued(DiskTask::DeleteNewsAlerts, DiskTask::DeleteNewsGroup);
}

void CMainWindow::OnFeedStatus() {
    InvalidateStatusArea();
    PublishFeedStatus();
}

void CMainWindow::OnFeedReady() {
    StartSocketServer();
    CheckDataFolders();
    PostMessage(kService, kStartDde);
}

void CMainWindow::ForwardTypedRecord(std::string_view symbol, std::span<const uint8_t> fieldArea) {
    m_delivery->ForwardTypedRecord(symbol, fieldArea);
}

void CMainWindow::OnFileArrived(const std::string& name) {
    if (Upper(name).ends_with(".TAB")) m_tables->Load();
    m_delivery->DeliverTextRecord(name, "Message", kFileList);
}

// Messages

LRESULT CMainWindow::OnNotice(WPARAM kind, LPARAM text) {
    if (kind == kProfileChanged && m_socks) m_socks->SendCommandToSubscribers("VESKCOMMAND_OP", "101,59,VESKCOMMAND_OP,");
    if (kind != kShowText || m_closing) return 0;

    const UINT notice = UINT(text);
    if (notice != texts::CloseNotice) {
        ShowProblem(LoadString(notice));
        if (IsLinkNotice(notice)) m_linkNotice = notice;
    } else if (const UINT obsolete = std::exchange(m_linkNotice, 0); obsolete && m_lastNotice == LoadString(obsolete)) {
        m_lastNotice.clear();
        InvalidateStatusArea();
    }
    // Nobody would close the box of a window that is out of sight.
    if (m_face && !(IsLinkNotice(notice) && m_face->IsOutOfSight())) m_face->ShowNotification(texts::Blank, notice);
    return 0;
}

LRESULT CMainWindow::OnService(WPARAM kind, LPARAM) {
    if (kind == kStartDde) StartDde();
    if (kind == kGear) InvalidateStatusArea();
    return 0;
}

LRESULT CMainWindow::OnTask(WPARAM task, LPARAM) {
    if (DiskTask(task) == DiskTask::InsertNewsSymbols && !m_closing) m_tasks.QueueTask(DiskTask::InsertNewsSymbols);
    return 0;
}

// Telling clients and user

void CMainWindow::PublishFeedStatus() {
    if (!m_socks) return;
    m_socks->OutputBlock(kStatusName, StatusBlock(*m_db));
    m_socks->CountRecordSent();
    if (!m_disconnectReason) return;
    FlatBlockWriter block;
    block.AddMessage(kDisconnectName, {.kind = MessageRecord::Disconnect,
                                       .text = m_disconnectText.empty() ? "Disconnect from Server" : m_disconnectText,
                                       .flags = MessageRecord::kMarks | MessageRecord::kHasValue,
                                       .value = m_disconnectReason == kAddressChange ? kAddressChangeStatus : kEndOfDayStatus});
    m_socks->OutputBlock(kDisconnectName, block.Block());
    m_socks->CountRecordSent();
}

// Also a sign of life: the data-access library gives up a server that stays silent.
void CMainWindow::BroadcastStatus() {
    if (!m_socks) return;
    m_socks->SendStatusToAll(StatusBlock(*m_db));
}

void CMainWindow::PostNotice(UINT text) { PostMessage(kNotice, kShowText, text); }

void CMainWindow::ShowProblem(std::string_view text) {
    m_lastNotice = MaskPasswords(text);
    m_options.LogMessage(m_lastNotice, 1);
    InvalidateStatusArea();
}

void CMainWindow::InvalidateStatusArea() {
    if (m_face) m_face->StatusChanged();
}

void CMainWindow::OnRecordChanged(std::string_view symbol) {
    if (m_monitoredSymbol.empty() || !m_face) return;
    if (Before(m_monitoredSymbol, '=') == Before(symbol, '=') || m_db->GetForwardTextBySymbol(m_monitoredSymbol) == symbol)
        m_face->MonitoredRecordChanged();
}

void CMainWindow::HideOnRequest(bool hide) {
    if (!m_options.hide || hide == m_hidden) return;
    m_hidden = hide;
    if (m_face) m_face->Show(!hide);
}

// The user's commands

void CMainWindow::SaveDatabase() {
    m_tasks.QueueTask(DiskTask::SaveSymbols);
    m_tasks.QueueTask(DiskTask::SaveDatabase);
}

void CMainWindow::Resynchronise() {
    WriteLog("USER->ResyncAll Dbs");
    if (m_socks) m_socks->DeleteAllLocal();
}

void CMainWindow::ResetStatistics() {
    if (m_socks) m_socks->ResetStatistics();
    if (m_link) m_link->ResetStatistics();
    if (m_dde) m_dde->ResetDiag();
    m_receiver->Parser().ResetStatistics();
    m_counters.ResetStatistics();
    m_statusSymbols.Reset();
}

void CMainWindow::CancelAll() {
    if (!m_link) return;
    m_link->QueueControl(kUnsubscribeAll);
    m_link->RequestSymbol(kStatusName);
}

// The end

void CMainWindow::CloseOnRequest() { PostMessage(WM_CLOSE); }

LRESULT CMainWindow::OnClose(WPARAM, LPARAM) {
    if (!m_running) {
        TakeDown();
        if (ShellFace* face = std::exchange(m_face, nullptr)) face->ShellClosed();
        return 0;
    }
    m_closing = true;
    m_options.shuttingDown = true;
    // What has been loaded only in part must not take the place of the whole files.
    const bool loading = m_tasks.IsTaskQueued(DiskTask::LoadSymbols) || m_tasks.IsTaskQueued(DiskTask::LoadDatabase);
    if (!m_tasks.IsTaskQueued(DiskTask::SaveDatabase)) m_tasks.StopAll();
    while (!m_tasks.IsEmpty()) m_tasks.RunSlice();
    if (m_options.keepSymbols && !loading) SaveDatabase();
    m_tasks.QueueTask(DiskTask::Exit);
    while (m_running) m_tasks.RunSlice();
    return 0;
}

void CMainWindow::OnExitTask() {
    if (std::exchange(m_running, false)) PostMessage(WM_CLOSE);
}

void CMainWindow::TakeDown() {
    m_closing = true;
    m_ready = m_running = false;
    m_options.shuttingDown = true;
    RemoveIdleHook(std::exchange(m_idleHook, 0));
    KillTimer(kTickTimer);
    KillTimer(kReconnectTimer);
    m_dde.reset();
    StopNewsConnection(0);
    m_trials.clear();
    m_link.reset();
    m_options.linked = false;
    m_file.reset();
    m_broadcast->Disable();
    m_socks.reset();
    if (m_receiver->IsOpen()) m_receiver->ResetReceiverSpeed();
    m_receiver->FinishPaced();
    WriteRunEntry();
}
