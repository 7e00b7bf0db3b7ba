#include "daskel/delivery/LocalCommands.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/RecDiag.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Text.h"

namespace {

using Block = std::vector<uint8_t>;
using Texts = std::vector<std::string>;

constexpr char kCommandLetter = 'Z';
constexpr auto kUserField = fields::ProfileState, kPasswordField = fields::Id(77), kChainMembersField = fields::Id(117);
enum ProfileStatus { kProfileGiven = 0, kNoSuchUser = -9, kWrongPassword = -10 };

struct Question {
    std::string word;
    CLastRecType transaction;
    const CDkSockSv& client;

    Delivery& Home() const { return client.Home(); }
    std::string Text(int id) const { return std::string(FindTypedField(transaction.FieldArea(), id).value_or(TypedField()).Text()); }
};

CLastRecType NewAnswer(std::string_view name) {
    CLastRecType answer;
    answer.AddByteField(fields::Letter, kCommandLetter);
    answer.AddStringField(fields::Key, name);
    return answer;
}

// Services

struct ProfileRow {
    std::string_view word; // with a "U" behind it, the form that names a user
    fields::Id list;
    Texts ServerFacts::*entries;
};
constexpr ProfileRow kProfiles[] = {{"VESKCOMMAND_NP", fields::NewsProfile, &ServerFacts::newsProfile},
                                    {"VESKCOMMAND_TP", fields::TickProfile, &ServerFacts::tickProfile},
                                    {"VESKCOMMAND_OP", fields::OtherProfile, &ServerFacts::otherProfile},
                                    {"VESKCOMMAND_HP", fields::HistoryProfile, &ServerFacts::tickProfile}};

Texts EntriesOfFlags(const CDkTables& tables, std::string_view first, std::string_view second) {
    Texts entries;
    tables.ReadServiceEntries(first, 0, entries);
    tables.ReadServiceEntries(second, 1, entries);
    return entries;
}

// Over the internet only what the data server has granted: a refused account must not look as if it had services.
Texts ProgramServices(const ProfileRow& profile, const Delivery& home) {
    const CDkTables& tables = home.db.tables;
    if (Options().DataSourceMode() == 0 || Options().multicast) return EntriesOfFlags(tables, AllServicesText(), AllServicesText());
    const ServerFacts* known = home.host.GetServerFacts();
    if (!known) return {};
    const ServerFacts& facts = *known;
    const bool hasProfiles = std::ranges::any_of(kProfiles, [&](const ProfileRow& row) { return !(facts.*row.entries).empty(); });
    return hasProfiles ? facts.*profile.entries : EntriesOfFlags(tables, facts.texts[2], facts.texts[3]);
}

Block BuildServiceList(const ProfileRow& profile, const Delivery& home) {
    CLastRecType answer = NewAnswer(profile.word);
    if (const Texts entries = ProgramServices(profile, home); !entries.empty()) answer.AddStringArrayField(profile.list, entries);
    return answer.ToBlock();
}

Block BuildUserServiceList(const ProfileRow& profile, const Question& question) {
    // Who is logged on could try the passwords of all others here, so a wrong one costs what it costs at the logon.
    LogonPauses& pauses = question.Home().sockets->logonPauses;
    if (!question.client.IsLocal() && pauses.Holds(question.client.PeerAddress())) return {};
    const std::string name = question.Text(kUserField);
    const CDkAuth* user = question.Home().users.FindUser(name);
    ProfileStatus status = kProfileGiven;
    Texts entries;
    if (Options().internetConnection == 0 || (!user && question.client.IsLocal())) { // a local client needs no entry to log on either
        entries = ProgramServices(profile, question.Home());
        if (entries.empty()) return {}; // it asks again, or gets the data server's answer when that comes
    } else if (!user) {
        status = kNoSuchUser;
    } else if (user->password != question.Text(kPasswordField)) {
        status = kWrongPassword;
    } else {
        for (const std::string& number : Split(user->serviceList, '|', false))
            question.Home().db.tables.GetServiceEntries(ParseInt(number), entries);
    }

    if (status != kProfileGiven && !question.client.IsLocal()) {
        WriteToLogFile(Format("SOCKET_SVR: Wrong account in a question of %s : %s", question.client.User(), question.client.Name()));
        pauses.AddWrongLogon(question.client.PeerAddress());
    }

    CLastRecType answer = NewAnswer(question.word);
    answer.AddLongField(fields::ProfileCode, status);
    if (!entries.empty()) answer.AddStringArrayField(profile.list, entries);
    answer.AddStringField(kUserField, name);
    return answer.ToBlock();
}

// State

template <class... Values> std::string ValueList(const Values&... values) {
    return (Format(std::is_arithmetic_v<Values> ? "%d," : "%s,", values) + ...);
}

Block StatusBlock(const Question& question, std::string text) {
    FlatBlockWriter block;
    block.AddMessage(question.word, {MessageRecord::Text, std::move(text)});
    return block.Block();
}

Block AnswerIds(const Question& question) {
    const ServiceRights rights = Options().internetConnection != 0 ? question.client.Rights() : ServiceRights::Local();
    // The three texts that name a receiver; none of those that this program reads ever tells them.
    return StatusBlock(question, ValueList("51", "", "", rights.Flags1(), rights.Flags2(), "Unknown", Options().defaultAuthorization,
                                           question.client.Level()));
}

Block AnswerGlobals(const Question& question) {
    const Delivery& home = question.Home();
    std::string text = ValueList("52", 0, home.sockets->GetConnectionCount(), home.sockets->GetSymbolCount());
    for (const std::string& list : home.subscriptions.GetAllLists()) text += ValueList(list);
    return StatusBlock(question, text + ',');
}

Block AnswerPerformance(const Question& question) {
    const Delivery& home = question.Home();
    const ServerCounters& totals = home.sockets->totals;
    const CRecDiag& inputs = home.db.counters;
    return StatusBlock(question, ValueList("53", inputs.reads, inputs.bytes, inputs.records, totals.bytes, totals.bytesLost,
                                           totals.subscriptions, totals.requests, home.host.AverageLoad()));
}

template <CommandAction notice> Block AnswerClose(const Question& question) {
    CLastRecType answer = NewAnswer(question.word);
    answer.AddShortField(kActionField, notice);
    return answer.ToBlock();
}

constexpr struct {
    std::string_view word;
    Block (*answer)(const Question&);
} kPlainCommands[] = {{"VESKCOMMAND_IDS", AnswerIds},
                      {"VESKCOMMAND_GLOBALS", AnswerGlobals},
                      {"VESKCOMMAND_PERFORM", AnswerPerformance},
                      {"VESKCOMMAND_CLOSE", AnswerClose<kCloseNotice>},
                      {"VESKCOMMAND_AMCLOSE", AnswerClose<kMorningCloseNotice>}};

// Chains

// Over the plain internet link the data server answers these, and its answer is passed on.
bool AnswersChainsItself() { return !Options().CanAskServer() || Options().midLdm != 0; }

Block BuildChainList(const CND& db, const std::string& root, bool withYear) {
    const Texts members = db.GetChainMonths(root, withYear);
    CLastRecType answer = NewAnswer(root);
    if (!members.empty()) answer.AddStringArrayField(kChainMembersField, members);
    return answer.ToBlock();
}

Block AnswerOptionRoot(const CND& db, const std::string& root) {
    constexpr std::string_view kLongToShort = "L2S_";
    if (!Contains(root, kLongToShort) && GetSymbolKind(root) != kStock) return BuildChainList(db, root, true);
    const COptDb* options = db.tables.GetOptDb();
    CLastRecType answer;
    const bool found = options
                       && (root.starts_with(kLongToShort) ? options->AnswerLongToShort(root.substr(kLongToShort.size()), answer)
                                                          : options->AnswerRootList(root, answer));
    return found ? answer.ToBlock() : Block();
}

Block AnswerPingSymbol() {
    CLastRecType answer = NewAnswer("VESKCOMMAND_INFO(PING_SYMBOL)");
    answer.AddStringField(fields::PingSymbol, Options().GetPingSymbol());
    return answer.ToBlock();
}

} // namespace

bool IsUserProfileCommand(std::string_view word) {
    if (!word.ends_with('U')) return false;
    word.remove_suffix(1);
    return std::ranges::any_of(kProfiles, [&](const ProfileRow& profile) { return profile.word == word; });
}

Block RunCommand(std::string_view text, const CDkSockSv& client) {
    Question question{std::string(text), {}, client};
    if (IsLrtText(text)) {
        question.transaction = TextToLrt(text);
        question.word = question.Text(fields::Command);
    }
    const std::string& word = question.word;
    for (const auto& command : kPlainCommands)
        if (word == command.word) return command.answer(question);
    for (const ProfileRow& profile : kProfiles) {
        if (word == profile.word) return BuildServiceList(profile, client.Home());
        if (word.starts_with(profile.word) && IsUserProfileCommand(word)) return BuildUserServiceList(profile, question);
    }

    const bool options = Contains(word, "VESKCOMMAND_OPT"), information = Contains(word, "VESKCOMMAND_INFO");
    if (Options().noFilter || (!options && !information)) return {};
    if (information && Contains(text, "PING_SYMBOL")) return AnswerPingSymbol();
    const std::string root = TrimRight(GetParenthesizedArgument(word));
    if (root.empty() || !AnswersChainsItself()) return {};
    const CND& db = client.Home().db;
    return options ? AnswerOptionRoot(db, root) : BuildChainList(db, root, false);
}
