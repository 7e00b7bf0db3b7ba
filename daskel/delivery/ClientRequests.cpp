// What a client's requests do: subscriptions, one-time requests, and the commands that steer the program.
#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkList.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/delivery/LocalCommands.h"
#include "daskel/subscriptions/Vesk.h"
#include "formats/records/FieldIds.h"
#include "platform/core/include/Text.h"

struct ClientRequest {
    std::string text;   // as it came
    std::string symbol; // or the command word
    ItemList items;
    std::optional<CLastRecType> transaction;

    std::optional<TypedField> Field(int id) const { return transaction ? FindTypedField(transaction->FieldArea(), id) : std::nullopt; }
    // A command is answered from its whole transaction, which may name a user or a root.
    const std::string& Question() const {
        return transaction && symbol.starts_with("VESKCOMMAND_") && !Contains(symbol, '(') ? text : symbol;
    }
};

namespace {

constexpr size_t kMostSymbols = 50000;
constexpr int kSecondServer = 2, kNewsRelay = 3; // the option MIDLDM
constexpr int kNoHeadlineLists = 2;              // the setting Headlines

// The options word of VESKCOMMAND_DEFAULT.
constexpr uint32_t kPartsOption = 0x100, kExtendedOption = 0x1000, kExtrasOption = 0x10000;
constexpr uint32_t kOptionsThatCount = 0x8314, kKeptOptions = 0x1A314;
constexpr int kFirstBuildWithParts = 160, kExtrasCapability = 20;

constexpr auto kOptionsField = fields::Id(60), kStoryField = fields::Id(137);
constexpr char kStoryLetter = '*';

void HideWindow(CDkSockSv& client, std::string_view argument) {
    const bool hide = argument == "HIDEWINDOWNOW";
    if (!hide && argument != "RESTOREWINDOWNOW") return;
    WriteLog(hide ? "OnDDECommand-HIDEMESSAGE Received - HIDE" : "OnDDECommand-HIDEMESSAGE Received - RESTORE");
    client.Home().host.HideOnRequest(hide);
}

void CloseProgramOrLink(CDkSockSv& client, std::string_view argument) {
    ClientHost& host = client.Home().host;
    if (argument == "CLOSENOW" && !host.IsClosing()) {
        WriteLog("OnDDECommand-CLOSEMESSAGE Received");
        host.CloseOnRequest();
    } else if (argument == "CONNECTION") {
        WriteLog("CloseConnection command received");
        host.RequestCloseConnection();
    }
}

// "user|password|text|text|flag". A password may hold bars itself, so what follows it is counted from the right.
void ApplySettings(CDkSockSv& client, std::string_view argument) {
    constexpr ptrdiff_t kItemsBehindPassword = 3;
    std::string_view password = After(argument, '|');
    if (std::ranges::count(argument, '|') > kItemsBehindPassword)
        for (ptrdiff_t item = 0; item < kItemsBehindPassword; ++item) password = password.substr(0, password.rfind('|'));
    else
        password = Before(password, '|');
    client.SetAccountState(client.Home().host.ApplyRemoteSettings(Before(argument, '|'), password, client.Name()));
}

constexpr struct {
    std::string_view word;
    void (*run)(CDkSockSv& client, std::string_view argument);
} kProgramCommands[] = {{"VESKCOMMAND_SET", ApplySettings}, {"VESKCOMMAND_HIDE", HideWindow}, {"VESKCOMMAND_CLOSE", CloseProgramOrLink}};

// Only a data server that knows filters can be asked for a filtered chain; a foreign exchange's chains always keep theirs.
bool LosesItsFilter(std::string_view chain) {
    const bool filters = Options().IsInternetInput() && !Options().noFilter && Options().midLdm != kSecondServer;
    return !filters && GetExchangeSuffix(chain).size() < 3;
}

ClientRequest ParseRequest(std::string_view text) {
    ClientRequest request{std::string(text), std::string(text)};
    if (IsLrtText(text)) {
        request.transaction = TextToLrt(text);
        request.symbol = request.Field(fields::Command).value_or(TypedField()).Text();
        const auto action = request.Field(kActionField), root = request.Field(fields::Key);
        const bool asksForRoot =
            request.symbol == "VESKCOMMAND_OPT" || (request.symbol == "VESKCOMMAND_INFO" && action && action->Int() == kAskAction);
        if (asksForRoot && action && root && !Options().noFilter) request.symbol += Format("(%s)", root->Text());
    }
    request.items = SplitBracedList(request.symbol);
    // Records are stored under names in capitals. A server that knows another symbol by the small letters would overwrite this one.
    request.symbol = Upper(CanonicalSymbol(request.symbol));
    if (Contains(request.symbol, '(') && !Contains(request.symbol, "VESKCOMMAND_")) {
        if (const std::string wildcard = ChainWildcard(request.symbol); LosesItsFilter(wildcard)) request.symbol = wildcard;
    }
    return request;
}

bool CancelsAtFeed() { return Options().DataSourceMode() == 1; }
bool IsList(std::string_view symbol) { return Contains(symbol, kListClients); }
std::string FilteredChainSet(std::string_view request) { return ChainWildcard(request) + '('; }

} // namespace

uint32_t CDkSockSv::ClientOptions() const {
    const uint32_t options = TakesExtras() ? m_options : m_options & ~kExtrasOption;
    return m_pulse && !TakesExtras() ? options | kPartsOption : options;
}

bool CDkSockSv::TakesExtras() const { return m_capability >= kExtrasCapability && (m_options & kExtrasOption); }

void CDkSockSv::SetClientOptions(uint32_t word) {
    if (m_build > 0 && m_build < kFirstBuildWithParts) word &= ~kPartsOption;
    m_options = word & kOptionsThatCount ? word & kKeptOptions : 0;
    m_extended = word & kExtendedOption;
}

uint32_t CDkSockSv::AnswerFlags() const { return m_extended ? ClientOptions() | kExtendedOption : ClientOptions(); }

void CDkSockSv::TakeRequest(uint32_t kind, std::string_view text) {
    if (TakeProgramCommand(text)) return;
    if (m_account == AccountState::Refused) return TellRefusal();
    if (m_pulse && Options().PulseOption() && (kind == kSubscribe || kind == kUnsubscribe)) return;
    if (kind == kUnsubscribeAll) {
        DropSubscriptions(m_symbols.size());
        while (FirstRetry()) PopRetry(); // an old image would pass for that of the next subscription
        return;
    }

    const ClientRequest request = ParseRequest(text);
    if (request.symbol.empty()) return;
    if (kind == kUnsubscribe) {
        ++m_server.totals.cancellations;
        return Cancel(request.symbol);
    }
    if (kind != kSubscribe && kind != kAskOnce && kind != kRefresh && kind != kFirstRecordSeen) return;

    // The text goes on to the feed and into the symbol file, where a control character would end a command or a line.
    const auto isControl = [](char c) { return uint8_t(c) < ' '; };
    if (std::ranges::any_of(text, isControl))
        return RequestImage("MESSAGE_BADSYM," + std::string(request.symbol.begin(), std::ranges::find_if(request.symbol, isControl)));
    if (!CheckSymbolRights(request.symbol, m_level)) {
        WriteLog(request.symbol + " is not authorized");
        return RequestImage("MESSAGE_NOTAUTH," + request.symbol);
    }
    switch (kind) {
    case kSubscribe: return Subscribe(request);
    case kAskOnce: return AskOnce(request);
    case kRefresh: return Refresh(request);
    default: return RequestImage(request.Question());
    }
}

// The argument is taken from the whole text, up to its last bracket: a password may hold commas and brackets.
bool CDkSockSv::TakeProgramCommand(std::string_view text) {
    for (const auto& command : kProgramCommands) {
        const size_t word = text.find(command.word), open = text.find('(', word), close = text.rfind(')');
        if (word == std::string_view::npos || open == std::string_view::npos) continue;
        if (!IsLocal())
            WriteLog(Format("SOCKET_SVR: %s from %s is not authorized", command.word, m_name));
        else if (close != std::string_view::npos && close > open)
            command.run(*this, text.substr(open + 1, close - open - 1));
        return true;
    }
    return false;
}

void CDkSockSv::Subscribe(const ClientRequest& request) {
    const std::string& symbol = request.symbol;
    if (request.items.size() > 1) return IsList(symbol) ? AddList(request) : RequestImage(symbol, request.items);
    if (Contains(symbol, "LIST_HEADLINE") && Options().headlines == kNoHeadlineLists && Options().midLdm != kNewsRelay) return;
    if (request.transaction && Contains(symbol, "VESKCOMMAND_ACTION")) {
        if (!Options().linked || !Contains(request.text, ",57,")) return;
        ++m_feedRequests;
        return m_home.host.RequestSymbol(CCmdLine::RewriteAction(request.text));
    }
    if (!AddSymbol(symbol)) return RequestImage("MESSAGE_NOTSOL," + symbol);
    ++counters.subscriptions;
    ++m_server.totals.subscriptions;

    // Without its user such a word would get the data server's refusal, in place of the program's own profile.
    if (!IsUserProfileCommand(symbol)) AskFeed(symbol, request.items);
    if (IsList(symbol)) AddList(request);
    if (request.transaction && Contains(symbol, "VESKCOMMAND_STORY")) return RequestStory(request);
    if (!Contains(symbol, "=*") || !Options().CanAskServer()) RequestImage(request.Question(), request.items);
    SendOptionRecord(symbol, request.items);
}

void CDkSockSv::AskOnce(const ClientRequest& request) {
    const std::string& symbol = request.symbol;
    ++counters.requests;
    ++m_server.totals.requests;
    if (request.items.size() > 1) return;
    if (request.transaction && symbol == "VESKCOMMAND_DEFAULT")
        return SetClientOptions(uint32_t(request.Field(kOptionsField).value_or(TypedField()).Int()));
    if (request.transaction && symbol == "VESKCOMMAND_ACTION") {
        const int action = request.Field(kActionField).value_or(TypedField()).Int();
        if (action != kProgramConnected && action != kProgramLeft) WriteLog("Action Command Received, but not authorized");
        return;
    }
    if (request.transaction && symbol == "VESKCOMMAND_CLOSE") return;

    if (Options().snapshot && Options().IsInternetTcpInput() && CCmdLine::AcceptsSnapshot(symbol) && !IsUserProfileCommand(symbol)) {
        m_home.host.CountBlock();
        AskFeed(symbol, request.items);
    }
    RequestImage(request.Question(), request.items);
}

void CDkSockSv::Refresh(const ClientRequest& request) {
    m_home.host.CountBlock();
    if (!Options().IsInternetTcpInput() || IsUserProfileCommand(request.symbol)) return;
    AskFeed(request.symbol, request.items);
    if (!Options().noDelivery) RequestImage(request.symbol, request.items);
}

void CDkSockSv::RequestStory(const ClientRequest& request) {
    if (m_home.host.RequestStory(*request.transaction)) return;
    // Without a news link the answer is an empty story.
    const std::array<uint8_t, 1> noStory{};
    CLastRecType answer;
    answer.AddByteField(fields::Letter, kStoryLetter);
    answer.AddStringField(fields::Command, "VESKCOMMAND_STORY");
    answer.AddRawField(kStoryField, kFieldBytes, noStory);
    std::vector<uint8_t> block = answer.ToBlock();
    if (!SendAnswer(block)) QueueRequest({request.symbol, {}, std::move(block)});
}

void CDkSockSv::AskFeed(std::string_view symbol, const ItemList& items) {
    // A snapshot or refresh leaves a subscription behind that nobody ever cancels, and so does any request without an internet link.
    const bool endsWithClient = m_symbols.contains(symbol) && CancelsAtFeed();
    if (!endsWithClient && !m_home.subscriptions.FindEntry(symbol) && ++m_symbolsLeftBehind > kMostSymbols) return;
    ++m_feedRequests;
    m_home.subscriptions.RequestStory(AppendBracedList(symbol, items));
}

bool CDkSockSv::AddSymbol(const std::string& symbol) {
    if (m_symbols.contains(symbol)) return true;
    if (m_symbols.size() >= kMostSymbols) return false;
    m_symbols.insert(symbol);
    m_mostSymbolsHeld = std::max(m_mostSymbolsHeld, m_symbols.size());
    if (!IsList(symbol)) m_server.AddSymbolClient(*this, symbol);
    m_filters.Add(symbol);
    if (IsFilteredChain(symbol) && m_filters.Find(ChainWildcard(symbol))) m_server.AddSymbolClient(*this, FilteredChainSet(symbol));
    return true;
}

void CDkSockSv::AddList(const ClientRequest& request) {
    ++m_server.interval.lists;
    m_lists->AddRequest(request.symbol, request.items);
    m_server.AddSymbolClient(*this, kListClients);
}

void CDkSockSv::FinishList() {
    m_symbols.erase(m_lists->PopFirst());
    if (m_lists->IsEmpty()) m_server.RemoveSymbolClient(*this, kListClients);
}

void CDkSockSv::Cancel(std::string symbol) {
    const bool held = m_symbols.erase(symbol);
    if (IsList(symbol)) {
        m_lists->Remove(symbol);
        if (m_lists->IsEmpty()) m_server.RemoveSymbolClient(*this, kListClients);
        return;
    }
    if (!held) return;
    m_server.RemoveSymbolClient(*this, symbol);
    m_filters.Remove(symbol);
    if (IsFilteredChain(symbol) && !m_filters.Find(ChainWildcard(symbol))) m_server.RemoveSymbolClient(*this, FilteredChainSet(symbol));
    if (CancelsAtFeed()) m_home.subscriptions.ReleaseUnlessPolled(symbol);
}

bool CDkSockSv::DropSubscriptions(size_t most) {
    for (; most > 0 && !m_symbols.empty(); --most) Cancel(*m_symbols.begin());
    return m_symbols.empty();
}
