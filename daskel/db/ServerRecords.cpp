// What the data server tells besides quotes, in typed records and in message records.
#include "daskel/db/ServerRecords.h"

#include "daskel/Daskel.h"
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/delivery/TextDelivery.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/FileRequests.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/records/Ping.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Text.h"

namespace {

using Fields = std::span<const uint8_t>;

// clang-format off
// The answer about the program's own account is the word with a "U" behind it.
constexpr struct ProfileRow { std::string_view word; Profile profile; fields::Id list; std::vector<std::string> ServerFacts::*entries; const char* report; } kProfiles[] = {
    {"VESKCOMMAND_OP", Profile::Other, fields::OtherProfile, &ServerFacts::otherProfile, "Received VESKCOMMAND_OTHER_PROFILEUSER"},
    {"VESKCOMMAND_TP", Profile::Tick,  fields::TickProfile,  &ServerFacts::tickProfile,  "Received VESKCOMMAND_TICK_PROFILEUSER"},
    {"VESKCOMMAND_NP", Profile::News,  fields::NewsProfile,  &ServerFacts::newsProfile,  "Received VESKCOMMAND_NEWS_ROFILEUSER"}};
// clang-format on

TypedField FieldOf(Fields area, int id) { return FindTypedField(area, id).value_or(TypedField()); }

std::vector<std::string> TextsOf(Fields area, int id) {
    const std::vector<std::string_view> texts = FieldOf(area, id).Texts();
    return {texts.begin(), texts.end()};
}

// The end goes to those who subscribed the list's updates.
void DeliverEndOfList(std::string_view list) {
    std::string name(Before(list, '{'));
    if (name.starts_with("LIST_")) name = (Contains(name, '*') ? "" : "ALL_") + std::string(After(name, '_'));
    DeliverMessageRecord(name, {MessageRecord::OtherListEnd, LoadString(texts::EndOfServerList)});
}

void OnListState(Fields area) {
    constexpr int kEnded = 4, kEndedEmpty = 10;
    if (const int state = FieldOf(area, fields::ListState).Int(); state == kEnded || state == kEndedEmpty)
        DeliverEndOfList(FieldOf(area, fields::ListName).Text());
}

// The list's last item but one is a client of this program; those before it stand behind that client.
void OnDelivery(Fields area) {
    std::vector<std::string> recipients = TextsOf(area, fields::Recipients);
    if (recipients.size() < 2) return WriteLog("DELIVERY: array less than 2");
    const std::string client = recipients[recipients.size() - 2];
    recipients.resize(recipients.size() - 2);
    const Bytes enclosed = FieldOf(area, fields::Enclosed).data;
    if (!g_socks) return;
    if (recipients.empty())
        g_socks->SendDelivery(client, enclosed, {});
    else
        g_socks->SendDelivery(client, WrapForRecipients(enclosed, recipients), {});
}

void OnFileNotice(Fields area) {
    if (!g_main) return;
    g_main->Files().OnFileNotice(FieldOf(area, fields::FileAddress).Text(), FieldOf(area, fields::FileName).Text(),
                                 FieldOf(area, fields::ExchangeTime).Int());
}

void OnClientAction(Fields area) {
    constexpr int kRefuseProgram = 19;
    const std::string_view program = FieldOf(area, fields::Carried(118)).Text();
    if (g_socks && FieldOf(area, fields::UpdateCode).Int() == kRefuseProgram && !program.empty()) g_socks->RefuseProgram(program, false);
}

void OnProfile(const ProfileRow& row, bool ofAccount, Fields area) {
    if (!ofAccount || (Options().internetConnection == 1 && !Options().multicast)) CND::ForwardTypedRecord(row.word, area);
    if (!g_link) return;
    std::vector<std::string> entries = TextsOf(area, row.list);
    if (row.profile == Profile::Tick) g_link->SetAuthorizedCodes(CDkTables::GetProfileCodes(entries));
    if (!ofAccount) return;
    g_link->facts.*row.entries = std::move(entries);
    if (g_main) g_main->OnProfileReceived(row.report, row.profile);
}

void OnCommand(Fields area) {
    const std::string command(FieldOf(area, fields::Key).Text());
    WriteLog("INFO: " + command);
    if (Contains(command, "VESKCOMMAND_OPT") || Contains(command, "VESKCOMMAND_SYM")) return CND::ForwardTypedRecord(command, area);
    if (Contains(command, '*') && !Options().noFilter) {
        for (const char* word : {"VESKCOMMAND_INFO", "VESKCOMMAND_OPT"})
            CND::ForwardTypedRecord(Format("%s(%s)", word, TrimRight(command)), area);
        return;
    }
    if (Contains(command, "VESKCOMMAND_INFO") && Contains(command, "PING_SYMBOL")) {
        const std::string symbol(FieldOf(area, fields::PingSymbol).Text());
        if (symbol.empty()) return;
        WriteLog("PING: " + symbol);
        return SubscribePingSymbol(symbol);
    }
    for (const ProfileRow& row : kProfiles) {
        const bool ofAccount = command == std::string(row.word) + 'U';
        if (ofAccount) CND::ForwardTypedRecord(command, area);
        if (ofAccount || command == row.word) OnProfile(row, ofAccount, area);
    }
}

void OnText(std::string_view name, std::string_view target, const std::string& text) {
    constexpr size_t kMostParts = 41;
    DeliverTextRecord(text, target, name == "ALL_SPORT" ? kSportList : kOtherList);
    if (g_link && !text.starts_with('/')) g_link->LoadStatusRecord(SplitToArray(text, ',', kMostParts));
}

void OnFileMessage(const std::string& text) {
    const std::string table = RequestableFileRule(text);
    if (table.empty() || Options().internetConnection != 1) return DeliverTextRecord(text, "Message", kFileList);
    if (g_main) g_main->Files().RequestFile(table, 1);
}

void OnDisconnect(const MessageRecord& message) {
    const int reason = message.value == kAddressChangeStatus ? kAddressChange : kEndOfDay;
    WriteLog(Format("DISCONNECT: InsertType %d : %d", reason, message.value));
    if (g_main) g_main->OnDisconnectNotice(reason, message.text);
}

} // namespace

void HandleServerRecord(char letter, Fields fieldArea) {
    switch (letter) {
    case '1': return OnListState(fieldArea);
    case '5': return OnDelivery(fieldArea);
    case 'F': return OnFileNotice(fieldArea);
    case '_': return OnClientAction(fieldArea);
    case 'Z': return OnCommand(fieldArea);
    default: break;
    }
}

void CND::HandleMessageRecord(std::string_view name, const MessageRecord& message) {
    constexpr int kStatusBits = 0x0F;
    if (name.empty()) return;
    const std::string target = NormalizeSymbol(name);
    switch (message.kind) {
    case MessageRecord::ListEnd:
    case MessageRecord::OtherListEnd: return DeliverEndOfList(target);
    case MessageRecord::FeedState:
        if (g_receiver) g_receiver->SetFeedStatus(message.value >> 8 & kStatusBits);
        return;
    case MessageRecord::NoData: {
        MessageRecord passed = message;
        if ((message.flags & MessageRecord::kHasValue) && (message.value == 1 || message.value == 2))
            passed.text = LoadString(texts::NoData);
        return DeliverMessageRecord(target, passed);
    }
    case MessageRecord::Text: return OnText(name, target, message.text);
    case MessageRecord::FileNotice: return OnFileMessage(message.text);
    case MessageRecord::Disconnect: return OnDisconnect(message);
    default: break;
    }
}

void CND::ForwardTypedRecord(std::string_view symbol, Fields fieldArea) {
    FlatBlockWriter block;
    if (!g_socks || !g_socks->IsSymbolWanted(symbol) || fieldArea.size() > kLongestRecord || !block.AddGroup(kTypedRecord, "", fieldArea))
        return;
    g_socks->OutputBlock(symbol, block.Block());
    g_socks->CountRecordSent();
}
