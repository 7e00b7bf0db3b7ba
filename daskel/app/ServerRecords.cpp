#include "daskel/app/ServerRecords.h"

#include "daskel/app/MainWindow.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/FileRequests.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/records/Ping.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Text.h"

#include <random>

namespace {

using Fields = std::span<const uint8_t>;

constexpr int kPingInterval = 100;

TypedField FieldOf(Fields area, int id) { return FindTypedField(area, id).value_or(TypedField()); }

std::vector<std::string> TextsOf(Fields area, int id) {
    const std::vector<std::string_view> texts = FieldOf(area, id).Texts();
    return {texts.begin(), texts.end()};
}

} // namespace

// clang-format off
// The answer about the program's own account is the word with a "U" behind it.
struct ServerRecords::ProfileRow { std::string_view word; Profile profile; fields::Id list; std::vector<std::string> ServerFacts::*entries; const char* report; };
const ServerRecords::ProfileRow ServerRecords::s_profiles[3] = {
    {"VESKCOMMAND_OP", Profile::Other, fields::OtherProfile, &ServerFacts::otherProfile, "Received VESKCOMMAND_OTHER_PROFILEUSER"},
    {"VESKCOMMAND_TP", Profile::Tick,  fields::TickProfile,  &ServerFacts::tickProfile,  "Received VESKCOMMAND_TICK_PROFILEUSER"},
    {"VESKCOMMAND_NP", Profile::News,  fields::NewsProfile,  &ServerFacts::newsProfile,  "Received VESKCOMMAND_NEWS_ROFILEUSER"}};
// clang-format on

ServerRecords::ServerRecords(CMainWindow& shell) : m_shell(shell), m_unansweredPings(int(std::random_device()() % kPingInterval)) {
    m_shell.Database().SetServerNews(this);
}

ServerRecords::~ServerRecords() { m_shell.Database().SetServerNews(nullptr); }

// The end goes to those who subscribed the list's updates.
void ServerRecords::DeliverEndOfList(std::string_view list) const {
    std::string name(Before(list, '{'));
    if (name.starts_with("LIST_")) name = (Contains(name, '*') ? "" : "ALL_") + std::string(After(name, '_'));
    m_shell.Clients().DeliverMessageRecord(name, {MessageRecord::OtherListEnd, LoadString(texts::EndOfServerList)});
}

void ServerRecords::OnListState(Fields area) const {
    constexpr int kEnded = 4, kEndedEmpty = 10;
    if (const int state = FieldOf(area, fields::ListState).Int(); state == kEnded || state == kEndedEmpty)
        DeliverEndOfList(FieldOf(area, fields::ListName).Text());
}

// The list's last item but one is a client of this program; those before it stand behind that client.
void ServerRecords::OnDelivery(Fields area) const {
    std::vector<std::string> recipients = TextsOf(area, fields::Recipients);
    if (recipients.size() < 2) return WriteLog("DELIVERY: array less than 2");
    const std::string client = recipients[recipients.size() - 2];
    recipients.resize(recipients.size() - 2);
    const Bytes enclosed = FieldOf(area, fields::Enclosed).data;
    CDkSocks* const server = m_shell.Sockets();
    if (!server) return;
    if (recipients.empty())
        server->SendDelivery(client, enclosed, {});
    else
        server->SendDelivery(client, WrapForRecipients(enclosed, recipients), {});
}

void ServerRecords::OnFileNotice(Fields area) const {
    m_shell.Files().OnFileNotice(FieldOf(area, fields::FileAddress).Text(), FieldOf(area, fields::FileName).Text(),
                                 FieldOf(area, fields::ExchangeTime).Int());
}

void ServerRecords::OnClientAction(Fields area) const {
    constexpr int kRefuseProgram = 19;
    const std::string_view program = FieldOf(area, fields::Carried(118)).Text();
    if (m_shell.Sockets() && FieldOf(area, fields::UpdateCode).Int() == kRefuseProgram && !program.empty())
        m_shell.Sockets()->RefuseProgram(program, false);
}

void ServerRecords::OnProfile(const ProfileRow& row, bool ofAccount, Fields area) const {
    if (!ofAccount || (Options().internetConnection == 1 && !Options().multicast)) m_shell.Clients().ForwardTypedRecord(row.word, area);
    CDkSock* const link = m_shell.Link();
    if (!link) return;
    std::vector<std::string> entries = TextsOf(area, row.list);
    if (row.profile == Profile::Tick) link->SetAuthorizedCodes(CDkTables::GetProfileCodes(entries));
    if (!ofAccount) return;
    link->facts.*row.entries = std::move(entries);
    m_shell.OnProfileReceived(row.report, row.profile);
}

void ServerRecords::OnCommand(Fields area) const {
    const std::string command(FieldOf(area, fields::Key).Text());
    WriteLog("INFO: " + command);
    if (Contains(command, "VESKCOMMAND_OPT") || Contains(command, "VESKCOMMAND_SYM"))
        return m_shell.Clients().ForwardTypedRecord(command, area);
    if (Contains(command, '*') && !Options().noFilter) {
        for (const char* word : {"VESKCOMMAND_INFO", "VESKCOMMAND_OPT"})
            m_shell.Clients().ForwardTypedRecord(Format("%s(%s)", word, TrimRight(command)), area);
        return;
    }
    if (Contains(command, "VESKCOMMAND_INFO") && Contains(command, "PING_SYMBOL")) {
        const std::string symbol(FieldOf(area, fields::PingSymbol).Text());
        if (symbol.empty()) return;
        WriteLog("PING: " + symbol);
        return SubscribePingSymbol(symbol);
    }
    for (const ProfileRow& row : s_profiles) {
        const bool ofAccount = command == std::string(row.word) + 'U';
        if (ofAccount) m_shell.Clients().ForwardTypedRecord(command, area);
        if (ofAccount || command == row.word) OnProfile(row, ofAccount, area);
    }
}

void ServerRecords::OnText(std::string_view name, std::string_view target, const std::string& text) const {
    constexpr size_t kMostParts = 41;
    m_shell.Clients().DeliverTextRecord(text, target, name == "ALL_SPORT" ? kSportList : kOtherList);
    if (m_shell.Link() && !text.starts_with('/')) m_shell.Link()->LoadStatusRecord(SplitToArray(text, ',', kMostParts));
}

void ServerRecords::OnFileMessage(const std::string& text) const {
    const std::string table = RequestableFileRule(text);
    if (table.empty() || Options().internetConnection != 1) return m_shell.Clients().DeliverTextRecord(text, "Message", kFileList);
    m_shell.Files().RequestFile(table, 1);
}

void ServerRecords::OnDisconnect(const MessageRecord& message) const {
    const int reason = message.value == kAddressChangeStatus ? kAddressChange : kEndOfDay;
    WriteLog(Format("DISCONNECT: InsertType %d : %d", reason, message.value));
    m_shell.OnDisconnectNotice(reason, message.text);
}

void ServerRecords::OnServerRecord(char letter, Fields fieldArea) {
    switch (letter) {
    case '1': return OnListState(fieldArea);
    case '5': return OnDelivery(fieldArea);
    case 'F': return OnFileNotice(fieldArea);
    case '_': return OnClientAction(fieldArea);
    case 'Z': return OnCommand(fieldArea);
    default: break;
    }
}

void ServerRecords::OnServerMessage(std::string_view name, const MessageRecord& message) {
    constexpr int kStatusBits = 0x0F;
    const std::string target = NormalizeSymbol(name);
    switch (message.kind) {
    case MessageRecord::ListEnd:
    case MessageRecord::OtherListEnd: return DeliverEndOfList(target);
    case MessageRecord::FeedState: m_shell.Receiver().SetFeedStatus(message.value >> 8 & kStatusBits); return;
    case MessageRecord::NoData: {
        MessageRecord passed = message;
        if ((message.flags & MessageRecord::kHasValue) && (message.value == 1 || message.value == 2))
            passed.text = LoadString(texts::NoData);
        return m_shell.Clients().DeliverMessageRecord(target, passed);
    }
    case MessageRecord::Text: return OnText(name, target, message.text);
    case MessageRecord::FileNotice: return OnFileMessage(message.text);
    case MessageRecord::Disconnect: return OnDisconnect(message);
    default: break;
    }
}

void ServerRecords::SubscribePingSymbol(const std::string& symbol) const {
    CCmdLine& options = m_shell.GetOptions();
    const std::string before = options.GetPingSymbol();
    options.SetPingSymbol(symbol);
    if (before != symbol) m_shell.Subscriptions().Release(before);
    m_shell.Subscriptions().RequestStory(symbol);
}

// Now and then the program answers a ping that no client wants.
void ServerRecords::OnPing(const CPing& ping) {
    if (const std::string named(ping.Text(fields::PingSymbol)); !named.empty() && named != Options().GetPingSymbol()) {
        WriteLog("PING update: " + named);
        SubscribePingSymbol(named);
    }
    const bool clientAnswers = m_shell.Subscriptions().Interest(ping.Names(), InterestMode::All) & interest::SymbolSocket;
    if (!m_shell.Link() || clientAnswers || ++m_unansweredPings < kPingInterval) return;
    m_unansweredPings = 0;
    m_shell.Link()->RequestSymbol(ping.MakeActionText(m_shell.ServerAddress()));
}
