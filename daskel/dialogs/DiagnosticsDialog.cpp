#include "daskel/dialogs/DiagnosticsDialog.h"

#include "daskel/app/MainWindow.h"
#include "daskel/app/StatusReport.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/FileInput.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/feed/UDPFlow.h"
#include "daskel/records/KindTable.h"
#include "platform/core/include/Services.h"

namespace {

using D = DiagnosticsDialog;
using namespace dlg;
constexpr UINT kRefreshTimer = 1, kRefreshMs = 1000;
constexpr TableColumn kCounterColumns[] = {{"Counter", 210}, {"Value", 100, LVCFMT_RIGHT}};
constexpr TableColumn kClientColumns[] = {
    {"Client", 150}, {"User", 110}, {"Program", 200}, {"Symbols", 80, LVCFMT_RIGHT}, {"Dropped blocks", 120, LVCFMT_RIGHT}};

const DlgRow kRows[] = {Group("Counters"),
                        Line(""),
                        TableRow(D::kInputCounters, 340, 280),
                        TableRow(D::kOutputCounters, 340, 280),
                        Group("Clients"),
                        TableRow(D::kClients, 686, 110),
                        Buttons(DlgRow::kBottom),
                        Push(D::kReset, "&Reset Statistics"),
                        Push(IDCANCEL, "Close")};

template <class Counters, class Number> struct CounterRow {
    const char* name;
    Number Counters::*value;
};

// clang-format off
constexpr CounterRow<FeedCounters, uint64_t> kFeedRows[] = {
    {"bytes", &FeedCounters::bytes},               {"records", &FeedCounters::records},
    {"records lost", &FeedCounters::recordsLost},  {"times out of sync", &FeedCounters::outOfSync},
    {"packed blocks", &FeedCounters::packs},       {"packed blocks lost", &FeedCounters::packsLost},
    {"bytes packed", &FeedCounters::packedBytes},  {"bytes unpacked", &FeedCounters::unpackedBytes}};
constexpr CounterRow<BroadcastReport, uint64_t> kBroadcastRows[] = {
    {"packets", &BroadcastReport::queued},         {"packets refused", &BroadcastReport::refused},
    {"gaps", &BroadcastReport::gaps},              {"status reports", &BroadcastReport::statusReports}};
constexpr CounterRow<ServerCounters, int64_t> kServerRows[] = {
    {"bytes", &ServerCounters::bytes},                 {"bytes lost", &ServerCounters::bytesLost},
    {"updates sent", &ServerCounters::recordsSent},    {"subscriptions", &ServerCounters::subscriptions},
    {"cancellations", &ServerCounters::cancellations}, {"requests", &ServerCounters::requests},
    {"clients accepted", &ServerCounters::accepted},   {"clients refused", &ServerCounters::refused}};
constexpr CounterRow<CDdeDiag, int64_t> kDdeRows[] = {
    {"conversations", &CDdeDiag::conversations},        {"links", &CDdeDiag::activeLinks},
    {"links started", &CDdeDiag::adviseStarts},         {"links stopped", &CDdeDiag::adviseStops},
    {"requests", &CDdeDiag::requests},                  {"changes announced", &CDdeDiag::advisePosts},
    {"updates delivered", &CDdeDiag::deliveredUpdates}, {"updates dropped", &CDdeDiag::droppedUpdates}};
// clang-format on

void Add(TableRows& rows, const std::string& name, int64_t value) { rows.push_back({name, GroupedNumber(value)}); }

void AddAll(TableRows& rows, const std::string& group, const auto& counters, const auto& table) {
    for (const auto& row : table) Add(rows, group + ": " + row.name, int64_t(counters.*row.value));
}

TableRows InputRows(const CMainWindow& shell) {
    TableRows rows;
    Add(rows, "Timer load (%)", shell.AverageLoad());
    const CDkSock* link = shell.Link();
    if (link) {
        AddAll(rows, "Link", link->StreamCounters(), kFeedRows);
        Add(rows, "Link: requests waiting", int64_t(link->QueuedRequests() + shell.Subscriptions().FeedRequestCount()));
    }
    if (link && link->Broadcast().State() == BroadcastState::Enabled) {
        AddAll(rows, "Broadcast", link->Broadcast().Report(), kBroadcastRows);
        AddAll(rows, "Broadcast", link->PacketCounters(), kFeedRows);
    }
    if (const FileInput* file = shell.GetFileInput()) AddAll(rows, "File", file->Parser().Counters(), kFeedRows);
    if (shell.Receiver().IsOpen()) AddAll(rows, "Receiver", shell.Receiver().Parser().Counters(), kFeedRows);
    Add(rows, "Headlines today", shell.Counters().headlines);
    Add(rows, "News alerts today", shell.Counters().newsAlerts);
    for (const KindRow& kind : KindRows()) Add(rows, std::string("Stored: ") + kind.name, shell.Database().Count(kind.kind));
    return rows;
}

TableRows OutputRows(const CMainWindow& shell) {
    TableRows rows;
    if (shell.Sockets()) AddAll(rows, "Server", shell.Sockets()->totals, kServerRows);
    if (shell.Dde()) AddAll(rows, "DDE", shell.Dde()->Diag(), kDdeRows);
    return rows;
}

TableRows ClientRows(const CMainWindow& shell) {
    TableRows rows;
    if (!shell.Sockets()) return rows;
    for (const auto& [name, client] : shell.Sockets()->AllClients())
        rows.push_back({name, client->User(), client->Program(), GroupedNumber(int64_t(client->SymbolCount())),
                        GroupedNumber(client->counters.droppedBlocks)});
    return rows;
}

} // namespace

DiagnosticsDialog::DiagnosticsDialog(CMainWindow& shell) : SideDialog(kNumber, "Diagnostics", kRows), m_shell(shell) {
    OnCommand(kReset, &DiagnosticsDialog::OnReset);
}

BOOL DiagnosticsDialog::OnInitDialog() {
    SideDialog::OnInitDialog();
    m_input = &SetUpTable(*this, kInputCounters, kCounterColumns);
    m_output = &SetUpTable(*this, kOutputCounters, kCounterColumns);
    m_clients = &SetUpTable(*this, kClients, kClientColumns);
    Refresh();
    SetTimer(kRefreshTimer, kRefreshMs, [this] { Refresh(); });
    return TRUE;
}

void DiagnosticsDialog::OnReset() {
    m_shell.ResetStatistics();
    Refresh();
}

void DiagnosticsDialog::Refresh() {
    FillTable(*m_input, InputRows(m_shell));
    FillTable(*m_output, OutputRows(m_shell));
    FillTable(*m_clients, ClientRows(m_shell));
}
