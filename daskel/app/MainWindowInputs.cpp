// The shell's inputs: opening them, loading what they bring, and opening them again when they fail.
#include "daskel/app/MainWindow.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkHl.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/FileInput.h"
#include "daskel/feed/Pelmor.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace {

constexpr uint64_t kPumpMs = 8; // a burst must not starve clients and window
constexpr DWORD kReconnectMs = 1000, kAfterCloseRequestMs = 2000, kAfterRefusalMs = 10000;
constexpr uint64_t kNewsRestartMs = 60000;
constexpr int64_t kProfilePatience = 30, kTolerableClockError = 60; // seconds

constexpr std::string Settings::*kServers[] = {&Settings::internetServer, &Settings::internetServer2, &Settings::internetServer3,
                                               &Settings::internetServer4};
constexpr int kServerCount = int(std::size(kServers));

// clang-format off
constexpr struct { Profile profile; bool CCmdLine::*came; } kProfiles[] = {
    {Profile::Other, &CCmdLine::otherProfileCame}, {Profile::News, &CCmdLine::newsProfileCame}, {Profile::Tick, &CCmdLine::tickProfileCame}};
// clang-format on

int FirstServer() { return std::max(Options().server, 1) - 1; }

} // namespace

void CMainWindow::OpenInput() {
    m_receiver->SetFeedStatus(kFeedDown);
    if (m_options.DataSourceMode() != 1) return OpenInputWithoutLink();
    ChooseServer(FirstServer());
    OpenLink();
}

void CMainWindow::OnSettingsChanged() {
    KillTimer(kReconnectTimer);
    StopNewsConnection(0);
    CloseLink();
    m_receiver->ClosePort(true);
    m_receiver->ReadSettings();
    m_file.reset();
    m_newsMade = 0;
    m_linkDown = false;
    m_lastNotice.clear();
    OpenInput();
}

void CMainWindow::ReconnectFeed() {
    if (m_options.DataSourceMode() == 1) return m_link ? PostReconnect() : ReopenLink();
    m_receiver->ClosePort(true);
    m_file.reset();
    OpenInputWithoutLink();
}

// Loading

void CMainWindow::PumpFeed() {
    if (m_inPump || m_closing) return;
    m_inPump = true;
    const uint64_t end = TickCount64() + kPumpMs;
    while (TickCount64() < end && LoadNextBlock()) Wake();
    m_inPump = false;
}

bool CMainWindow::LoadNextBlock() {
    std::span<const uint8_t> block;
    if (m_link) {
        block = m_link->TakeRecordBlock();
        SyncClock(m_link->RecordTime());
    } else if (m_file) {
        block = m_file->TakeRecordBlock();
        SyncClock(m_file->Parser().RecordTime());
    } else {
        block = m_receiver->TakeRecordBlock();
        SyncClock(m_receiver->Parser().RecordTime());
    }
    if (block.empty()) return false;
    m_dataSeen = true;
    ++m_counters.records;
    if (m_db->LoadFlatDB(block, kFromLink) <= 0) WriteLog(Format("INTERNET: A block of %u bytes could not be loaded", block.size()));
    return true;
}

void CMainWindow::SyncClock(uint32_t recordTime) {
    if (!recordTime || recordTime == m_timebase) return;
    m_timebase = recordTime;
    m_db->SetTimebase(recordTime);
    const int64_t error = Now() - recordTime;
    if (m_link && !std::exchange(m_clockCompared, true) && std::abs(error) > kTolerableClockError)
        WriteLog(Format("CLOCK: This computer's clock differs from the server's by %d seconds", error));
}

// Receiver and file

void CMainWindow::OpenInputWithoutLink() {
    if ((m_file && !m_file->WasNoRecording()) || m_receiver->IsOpen()) return;
    std::string problem;
    if (m_file) { // and isn't read again each second
        problem = "The input file " + FromUtf8(NativePath(m_file->Path())) + " is no recording.";
    } else if (m_options.useFileForInput) {
        auto file = std::make_unique<FileInput>(m_counters);
        if (file->Open())
            m_file = std::move(file);
        else
            problem = "The input file " + FromUtf8(NativePath(file->Path())) + " cannot be opened.";
    } else if (!m_receiver->ReopenPort()) {
        problem = "The serial port " + m_receiver->portSetup.FormatPort() + " is missing or in use.";
    }
    if (!problem.empty()) {
        if (!std::exchange(m_linkDown, true)) ShowProblem(problem);
        m_receiver->SetFeedStatus(kFeedDown);
        m_receiver->SetStatusCode(FeedCode::NoReceiver);
        return;
    }

    if (std::exchange(m_linkDown, false)) m_lastNotice.clear();
    if (m_file) // nobody can be asked for an image, so everything is kept
        for (int kind = kStockList; kind <= kStockOptionList; ++kind) m_subscriptions->SubscribeSymbol(GetAllListName(kind), 0);
    m_receiver->SetFeedStatus(kFeedUp);
    m_receiver->SetStatusCode(FeedCode::Connected);
    m_receiver->RequestEntitlements();
    m_tasks.QueueTask(DiskTask::InsertSymbols);
}

// The internet link

// Of the account in the ini file and the one that a host has sent, the one that changed last holds.
CMainWindow::Account CMainWindow::CurrentAccount() {
    const Account inUse{m_options.internetUserName, m_options.internetPassword};
    m_options.ReadAccount();
    const Account read{m_options.internetUserName, m_options.internetPassword};
    Account current = read == std::exchange(m_iniAccount, read) ? inUse : read;
    if (current.password.empty()) current.password = inUse.password; // the user doesn't want it saved
    m_options.internetUserName = current.user;
    m_options.internetPassword = current.password;
    return current;
}

bool CMainWindow::StoreAccount(const std::string& user, const std::string& password) {
    // A password that is in use without standing in the file was kept off the disk on purpose.
    const bool unsaved = !CurrentAccount().password.empty() && m_iniAccount.password.empty();
    const bool stored =
        m_options.Store(&Settings::internetUserName, user) && (unsaved || m_options.Store(&Settings::internetPassword, password));
    m_options.internetPassword = password;
    return stored;
}

AccountState CMainWindow::ApplyRemoteSettings(std::string_view user, std::string_view password, std::string_view client) {
    Account account = CurrentAccount();
    if (!user.empty()) account.user = user;
    if (!password.empty()) account.password = password;
    // While an account works, or may yet, a mistyped one must not end the quotes of the other hosts.
    const bool isInUse = !m_triedAccount.password.empty() && m_feed.status != kFeedRefused;
    if (account == m_triedAccount || !isInUse || m_options.DataSourceMode() != 1) {
        ChangeAccount(account);
        return AccountState::Served;
    }
    m_trials.emplace_back(account, std::string(client));
    if (m_trials.size() == 1) StartTrial();
    return AccountState::OnTrial;
}

void CMainWindow::StartTrial() {
    Trial& trial = m_trials.front();
    if (CDkSock::Dial(m_serverAddress, trial.account.user, trial.account.password, trial.answer, m_hWnd, kAccountTried)) return;
    trial.answer.status = tolbrin::kRawNoServer;
    PostMessage(kAccountTried);
}

LRESULT CMainWindow::OnAccountTried(WPARAM, LPARAM) {
    if (m_trials.empty()) return 0;
    const Account account = m_trials.front().account;
    const std::string client = m_trials.front().client;
    const int status = m_trials.front().answer.status;
    m_trials.pop_front();

    const bool refused = status == tolbrin::kRawWrongUser;
    if (!refused && (status == tolbrin::kOk || !m_accountAccepted)) {
        ChangeAccount(account);
    } else if (refused && CurrentAccount() == account) { // it also stands in the file
        m_options.internetUserName = m_triedAccount.user;
        m_options.internetPassword = m_triedAccount.password;
    }
    if (CDkSockSv* const asker = m_socks ? m_socks->FindClient(client) : nullptr)
        asker->EndTrial(refused ? AccountState::Refused : AccountState::Served);
    if (!m_trials.empty()) StartTrial();
    return 0;
}

void CMainWindow::ChangeAccount(const Account& account) {
    m_options.internetUserName = account.user;
    m_options.internetPassword = account.password;
    if (account == m_triedAccount || m_options.DataSourceMode() != 1) return;
    if (m_link) m_link->CloseConnection(); // its answer is about the old account
    m_receiver->SetFeedStatus(kFeedDown);
    PostMessage(kLinkState, kRedirect);
}

void CMainWindow::OpenLink() {
    if (m_closing || m_link) return;
    KillTimer(kReconnectTimer);
    if (!std::exchange(m_hadLink, true) && m_socks) {
        m_socks->DeleteAllLocal();
        if (m_options.noDelivery) m_socks.reset();
        WriteRunEntry();
    }
    m_closeRequested = m_clockCompared = false;
    m_redirected = !m_redirect.empty();
    m_serverAddress = m_redirect.empty() ? m_options.*kServers[m_server] : std::exchange(m_redirect, {});
    const Account account = CurrentAccount();
    if (account != std::exchange(m_triedAccount, account)) {
        // The news server has to hear of it too. What was told of the last account no longer counts: a refusal of this one is news again.
        StopNewsConnection(m_newsStopReason);
        m_newsMade = 0;
        m_linkDown = m_accountAccepted = false;
        if (m_feed.status == kFeedRefused) m_receiver->SetFeedStatus(kFeedDown);
    }
    if (!account.user.empty() && account.password.empty()) { // the user doesn't want it saved: the first host brings it
        m_receiver->SetFeedStatus(kFeedRefused);
        return;
    }
    m_options.linked = true;
    m_link = std::make_unique<CDkSock>(*this, *m_receiver, m_feed, m_counters, *m_broadcast);
    m_link->OpenConnection(m_serverAddress, account.user, account.password);
    m_receiver->SetStatusCode(FeedCode::Reconnecting);
}

void CMainWindow::CloseLink() {
    m_link.reset();
    m_options.linked = m_options.tickProfileCame = false;
    if (m_feed.status != kFeedRefused) m_receiver->SetFeedStatus(kFeedDown);
    m_receiver->SetStatusCode(FeedCode::Disconnected);
}

void CMainWindow::ReopenLink() {
    CloseLink();
    OpenLink();
}

void CMainWindow::ReconnectIn(DWORD ms) {
    CloseLink();
    SetTimer(kReconnectTimer, ms, [this] { OpenLink(); });
}

// The link is never deleted inside one of its own calls; so this goes by message.
void CMainWindow::PostReconnect() {
    WriteLog(Format("Posting is_trytoreconnect with %d", m_failoverCount));
    if (m_feed.status != kFeedRefused) m_receiver->SetFeedStatus(kFeedDown);
    PostMessage(kLinkState, kState, LPARAM(LinkState::Failed));
}

void CMainWindow::RequestCloseConnection() {
    if (std::exchange(m_closeRequested, true)) return WriteLog("CloseConnection command not processed (too many in succession)");
    PostMessage(kLinkState, kCloseOnRequest);
}

void CMainWindow::Redirect(std::string address) {
    m_redirect = std::move(address);
    // Servers that send their clients round in a circle must not be called without a pause.
    if (m_redirected)
        PostMessage(kLinkState, kState, LPARAM(LinkState::Failed));
    else
        PostMessage(kLinkState, kRedirect);
}

LRESULT CMainWindow::OnRawConnect(WPARAM, LPARAM) {
    if (m_link) m_link->DoRawConnect();
    return 0;
}

LRESULT CMainWindow::OnLinkState(WPARAM news, LPARAM state) {
    if (m_closing || m_options.DataSourceMode() != 1) return 0;
    if (news == kRedirect)
        ReopenLink();
    else if (news == kCloseOnRequest)
        ReconnectIn(kAfterCloseRequestMs);
    else if (m_link && LinkState(state) == LinkState::Connected)
        OnLinkConnected();
    else if (m_link && LinkState(state) == LinkState::Failed) // several reports of one failure give one attempt
        ReconnectIn(m_feed.status == kFeedRefused ? kAfterRefusalMs : kReconnectMs);
    InvalidateStatusArea();
    return 0;
}

void CMainWindow::OnLinkConnected() {
    if (m_link->GetState() != LinkState::Connected) return;
    m_link->MarkReady();
    m_linkDown = false;
    m_accountAccepted = true;
    m_disconnectReason = 0;
    if (m_failover == FailoverState::Leaving) m_failover = FailoverState::Away;
    if (m_failover == FailoverState::Returning) m_failover = FailoverState::Back;
    m_receiver->SetStatusCode(FeedCode::Connected);
    RunNewsStep();
    m_receiver->RequestEntitlements();
    if (m_socks) m_socks->ReportConnectedPrograms();
    m_tasks.QueueTask(DiskTask::InsertSymbols);
    PublishFeedStatus();
    Wake();
}

void CMainWindow::SetLinkDown(bool down) {
    m_linkDown = down;
    InvalidateStatusArea();
}

// A refusal that follows "unable to connect" is told too, since the user has to do something about it.
void CMainWindow::TellLinkDown(UINT notice) {
    if (!m_linkDown || (notice != m_linkNotice && notice != texts::CannotConnect)) PostNotice(notice);
    SetLinkDown(true);
}

void CMainWindow::WatchLink() {
    if (m_link && m_link->GetState() == LinkState::Ready) {
        if (m_failover == FailoverState::Back) m_failover = FailoverState::None;
        m_link->KeepAlive();
        RepeatProfileRequests();
    } else if (m_feed.status != kFeedRefused) {
        CountFailover();
    } else if (CurrentAccount() != m_triedAccount) {
        ReopenLink();
    }
}

void CMainWindow::CountFailover() {
    if (++m_failoverCount < m_options.failoverTcpTimeout) return;
    m_failoverCount = 0;
    if (++m_failoverPeriods < m_options.failoverTcpRetry) return;
    ChooseServer(m_server + 1);
    WriteLog("FAILOVER: Trying " + m_options.*kServers[m_server]);
    if (m_options.failoverType) m_failover = m_server == FirstServer() ? FailoverState::Returning : FailoverState::Leaving;
    ReopenLink();
}

// The first from there on that has an address.
void CMainWindow::ChooseServer(int server) {
    for (int tried = 0; tried < kServerCount && (m_options.*kServers[server % kServerCount]).empty(); ++tried) ++server;
    m_server = server % kServerCount;
    m_failover = FailoverState::None;
    m_redirect.clear();
    ClearFailoverCount();
}

void CMainWindow::ClearFailoverCount() { m_failoverCount = m_failoverPeriods = 0; }

void CMainWindow::OnProfileReceived(std::string_view text, Profile profile) {
    WriteLog(text);
    for (const auto& row : kProfiles)
        if (row.profile == profile) m_options.*row.came = true;
}

void CMainWindow::RepeatProfileRequests() {
    if (Now() - m_options.profileRequestTime < kProfilePatience) return;
    m_options.profileRequestTime = Now();
    for (const auto& row : kProfiles)
        if (!(m_options.*row.came)) m_receiver->RequestProfile(row.profile);
}

void CMainWindow::OnDisconnectNotice(int reason, std::string_view text) {
    m_disconnectReason = reason;
    m_disconnectText = text;
    StopNewsConnection(m_newsStopReason);
    PublishFeedStatus();
}

// News

void CMainWindow::RunNewsStep() {
    if (m_options.noNewsServer || m_newsStopReason || !m_link || m_link->GetState() != LinkState::Ready) return;
    if (m_news && !m_news->NeedsRestart()) return;
    if (m_newsMade && TickCount64() - m_newsMade < kNewsRestartMs) return;
    StopNewsConnection(0);
    m_newsMade = TickCount64();
    const std::string host = m_options.newsAddress.empty() ? std::string(Before(m_serverAddress, ':')) : m_options.newsAddress;
    m_options.newsLinked = true;
    m_news = std::make_unique<CDkHl>(*this, *m_subscriptions, *m_db, host, m_triedAccount.user, m_triedAccount.password);
}

void CMainWindow::StopNewsConnection(int reason) {
    m_newsStopReason = reason;
    m_feed.newsServer = m_options.newsLinked = false;
    m_news.reset();
}

void CMainWindow::PumpNews() {
    if (!m_news || m_news->Pump() <= 0) return;
    Wake();
    if (m_news->StopReason()) return StopNewsConnection(m_news->StopReason());
    if (m_feed.newsServer || !m_news->IsConnected()) return;
    m_feed.newsServer = true;
    QueueNewsSymbols();
}

void CMainWindow::SwitchOn(Category category) {
    const CategorySwitch& row = GetCategorySwitch(category);
    m_receiver->setup.Switch(category, true);
    m_receiver->SendCommand(row.onCommand);
}

void CMainWindow::RequestHeadlines() {
    if (m_options.IsNewsServerOn() && m_news->NeedsRestart()) RunNewsStep();
    if (m_news && m_news->IsConnected()) m_news->SubscribeNews("ALL_HEADLINE", CDkHl::NewsRequest, false);
}
