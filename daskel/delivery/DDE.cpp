#include "daskel/delivery/DDE.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DdeAnswers.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/delivery/ListWalk.h"
#include "daskel/subscriptions/Vesk.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

constexpr std::string_view kSystemTopic = "System";
constexpr std::string_view kSystemItems[] = {"Topics", "SysItems", "Formats", "Help"};
constexpr std::string_view kFormats[] = {"TEXT", "KVRBINARY", "KVRUNDEFINED"};
constexpr std::string_view kSports = "ALL_SPORT";
constexpr size_t kLongestService = 30, kLongestItem = 42, kLongestCommand = 202;
constexpr int64_t kMostLinks = 2000;

std::string TabList(std::span<const std::string_view> names) {
    std::string list;
    for (std::string_view name : names) list.append(list.empty() ? "" : "\t").append(name);
    return list;
}

std::optional<std::string> SystemItem(std::string_view item) {
    if (item == "Topics") return TabList(DdeTopicNames());
    if (item == "SysItems") return TabList(kSystemItems);
    if (item == "Formats") return TabList(kFormats);
    if (item == "Help") return "Use Symbol names for Items. For globals, see doc file.";
    return std::nullopt;
}

// Lists and requests that stand for many records need a topic that tells them apart.
bool CheckLinkRequest(const std::string& item, const std::string& topic, bool binary) {
    const bool vesk = Contains(topic, "VESK"), sheet = Contains(topic, "SHEET");
    const bool formatFits = !binary || (item != kSports && item != "ALL_FILE" && !sheet);
    switch (GetSymbolKind(item)) {
    case kNoSymbol: return false;
    case kCommandWord: return vesk && !binary;
    case kPassThrough: return vesk && binary && formatFits;
    case kAllList: return (vesk || sheet || Contains(topic, "LRT")) && formatFits;
    case kDailyRequest:
    case kTickRequest: return (vesk || sheet) && formatFits;
    default: return formatFits;
    }
}

} // namespace

CDDE::CDDE(Delivery& home, std::string service) : m_home(home) {
    m_home.links = this;
    m_home.subscriptions.SetLinks(this);
    m_home.users.LoadComputerNames();
    if (service.empty()) service = Before(PathTail(ProgramPath()), '.').substr(0, kLongestService);
    m_service = DdeCreateStringHandle(service);
    for (std::string_view topic : DdeTopicNames()) m_topics[DdeCreateStringHandle(topic)] = topic;
    for (std::string_view item : kSystemItems) m_systemItems[DdeCreateStringHandle(item)] = item;
    for (std::string_view format : kFormats) m_formats.push_back(RegisterClipboardFormat(std::string(format)));
    m_binaryFormat = RegisterClipboardFormat("KVRBINARY");

    m_up = DdeInitialize([this](const DdeTransaction& call) { return Transact(call); });
    if (!m_up || !DdeNameService(m_service, true)) WriteLog("DDEML: ERROR");
}

CDDE::~CDDE() {
    m_home.links = nullptr;
    m_home.subscriptions.SetLinks(nullptr);
    for (const auto& [name, links] : m_links) m_home.subscriptions.SetDdeMark(name, 0);
    if (m_up) DdeUninitialize();
    DdeFreeStringHandle(m_service);
    for (const auto* names : {&m_topics, &m_systemItems})
        for (const auto& [handle, name] : *names) DdeFreeStringHandle(handle);
    if (!m_home.users.SaveComputerNames()) WriteLog("DDE: ended without saving the users");
}

void CDDE::ResetDiag() { m_diag = {.activeLinks = m_diag.activeLinks, .conversations = m_diag.conversations}; }

// Transactions

uint32_t CDDE::Transact(const DdeTransaction& call) {
    if (!m_home.host.IsRunning() || (call.format > CF_TEXT && std::ranges::find(m_formats, call.format) == m_formats.end())) return 0;
    switch (call.type) {
    case DdeType::Connect: return call.item == m_service && (m_topics.contains(call.topic) || m_systemItems.contains(call.topic));
    case DdeType::WildConnect: return ListDdeTopics(call);
    case DdeType::ConnectConfirm:
        WriteLog(Format("DDE Conv started: %x", call.conversation));
        m_diag.conversations += m_permissions.try_emplace(call.conversation).second;
        return 0;
    case DdeType::Disconnect:
        WriteLog(Format("DDE Conv ended: %x", call.conversation));
        m_diag.conversations -= int64_t(m_permissions.erase(call.conversation));
        RemoveConversationLinks(call.conversation);
        return 0;
    case DdeType::AdviseStart: return StartAdvise(call);
    case DdeType::AdviseStop: return StopAdvise(call);
    case DdeType::AdviseRequest: return AnswerAdviseRequest(call);
    case DdeType::Request: return AnswerRequest(call);
    case DdeType::Execute: return Execute(call);
    }
    return 0;
}

std::string_view CDDE::TopicName(const DdeTransaction& call) const {
    const auto topic = m_topics.find(call.topic);
    return topic == m_topics.end() ? "" : topic->second;
}

std::string CDDE::LinkSymbol(const DdeTransaction& call) const {
    const std::string item = Upper(DdeQueryString(call.item, kLongestItem));
    return CheckLinkRequest(item, Upper(TopicName(call)), call.format == m_binaryFormat) ? NormalizeSymbol(item) : "";
}

HDDEDATA CDDE::CreateDataHandle(std::optional<std::string> data, const DdeTransaction& call) const {
    if (!data) return 0;
    if (call.format != m_binaryFormat) data->push_back('\0');
    return DdeCreateDataHandle(std::move(*data));
}

HDDEDATA CDDE::ListDdeTopics(const DdeTransaction& call) const {
    if (call.item && call.item != m_service) return 0;
    ByteWriter pairs;
    if (!call.topic || m_topics.contains(call.topic))
        for (const auto& [topic, name] : m_topics) {
            pairs.U32(m_service);
            pairs.U32(topic);
        }
    pairs.U64(0);
    return DdeCreateDataHandle({pairs.Bytes().begin(), pairs.Bytes().end()});
}

HDDEDATA CDDE::AnswerRequest(const DdeTransaction& call) {
    const std::string_view topic = TopicName(call);
    const auto systemItem = m_systemItems.find(call.item);
    const std::string_view item = systemItem == m_systemItems.end() ? "" : systemItem->second;
    if (topic == kSystemTopic || (!item.empty() && item != "Help")) // "HELP" may be a stock
        return CreateDataHandle(SystemItem(item), call);

    const bool binary = call.format == m_binaryFormat;
    const std::string symbol = LinkSymbol(call);
    if (symbol.empty()) return CreateDataHandle(AnswerInvalidSymbol(m_home.db, topic, binary), call);
    ++m_diag.requests;
    if (!m_home.db.FindQuote(symbol) && GetSymbolKind(symbol) != kCommandWord) m_home.subscriptions.RequestStory(symbol);
    m_home.subscriptions.MarkPolled(symbol);
    return CreateDataHandle(AnswerDdeRequest(m_home.db, symbol, topic, binary), call);
}

HDDEDATA CDDE::AnswerAdviseRequest(const DdeTransaction& call) {
    ++m_diag.adviseRequests;
    CDdeActive* link = FindLink(LinkSymbol(call), call);
    return link && link->HasPending() ? CreateDataHandle(link->Fetch(m_diag), call) : 0;
}

uint32_t CDDE::Execute(const DdeTransaction& call) {
    const std::string command = Upper(DdeGetData(call.data).substr(0, kLongestCommand));
    const std::string_view argument = GetParenthesizedArgument(command);
    std::string& permission = m_permissions[call.conversation];
    if (Contains(command, "KVRDELETE")) {
        if (permission.empty() || permission != Upper(Options().permission)) return 0;
        const std::string symbol = NormalizeSymbol(argument);
        if (symbol.empty()) return 0;
        m_home.subscriptions.Release(symbol);
    } else if (command.starts_with("[CLOSENOW")) {
        WriteLog("DDE-CLOSEMESSAGE Received");
        m_home.host.CloseOnRequest();
    } else if (Contains(command, "KVRPERMISSION")) {
        permission = argument;
    } else {
        return 0;
    }
    return kDdeDone;
}

// Links

CDdeActive* CDDE::FindLink(std::string_view name, const DdeTransaction& call) {
    const auto links = m_links.find(name);
    if (links == m_links.end()) return nullptr;
    const auto link = std::ranges::find_if(links->second, [&](const CDdeActive& other) { return other.Is(call); });
    return link == links->second.end() ? nullptr : &*link;
}

bool CDDE::StartAdvise(const DdeTransaction& call) {
    const std::string symbol = LinkSymbol(call);
    if (symbol.empty()) return false;
    if (CDdeActive* link = FindLink(symbol, call)) {
        ++link->starts;
    } else if (Contains(symbol, "DAILY_") || Contains(symbol, "TICK_")) {
        return true; // accepted, though nothing ever comes under these names
    } else if (!AddLink(symbol, call)) {
        return false;
    }
    ++m_diag.activeLinks;
    ++m_diag.adviseStarts;
    return true;
}

bool CDDE::AddLink(const std::string& symbol, const DdeTransaction& call) {
    const bool list = Contains(symbol, "LIST_");
    if ((list && GetListTypeSymbolKind(symbol) < 0) || !HasRoomForLink()) return false;
    CDdeActive& link = m_links[symbol].emplace_back(call, TopicName(call), call.format == m_binaryFormat);
    m_home.subscriptions.InterestChanged();
    if (list) {
        link.list = std::make_unique<ListWalk>(m_home, symbol);
        m_pendingLists.insert(symbol);
    } else if (m_home.subscriptions.SubscribeSymbol(symbol, 1) == SubscribeResult::New) {
        m_home.subscriptions.QueueSubscribe(symbol);
    }
    m_home.subscriptions.SetDdeMark(symbol, 1);
    return true;
}

bool CDDE::HasRoomForLink() {
    if (m_diag.activeLinks < kMostLinks || Options().noCheckDdeml) {
        m_limitWarned = false;
        return true;
    }
    if (!std::exchange(m_limitWarned, true)) m_home.host.PostNotice(texts::TooManyLinks);
    return false;
}

bool CDDE::StopAdvise(const DdeTransaction& call) {
    const std::string symbol = LinkSymbol(call);
    CDdeActive* link = FindLink(symbol, call);
    if (!link) return false;
    --link->starts;
    --m_diag.activeLinks;
    ++m_diag.adviseStops;
    RemoveLinks(m_links.find(symbol), [](const CDdeActive& other) { return other.starts == 0; });
    if (symbol == kSports && Options().linked && m_home.subscriptions.Unsubscribe(kSports)) m_home.subscriptions.QueueUnsubscribe(kSports);
    return true;
}

void CDDE::RemoveLinks(Links::iterator name, const std::function<bool(const CDdeActive&)>& which) {
    name->second.remove_if([&](const CDdeActive& link) {
        if (!which(link)) return false;
        m_diag.activeLinks -= link.starts;
        return true;
    });
    if (!name->second.empty()) return;
    m_home.subscriptions.SetDdeMark(name->first, 0);
    m_links.erase(name);
    m_home.subscriptions.InterestChanged();
}

void CDDE::RemoveConversationLinks(HCONV conversation) {
    for (auto name = m_links.begin(); name != m_links.end();)
        RemoveLinks(name++, [conversation](const CDdeActive& link) { return link.conversation == conversation; });
}

// Updates

void CDDE::PostDdeTopicUpdate(std::string_view name, const DdeSubject& subject) {
    const auto links = m_links.find(name);
    if (links == m_links.end() || !m_home.host.IsRunning()) return;
    for (CDdeActive& link : links->second) link.Update(m_home.db, subject, m_diag);
    m_changed.insert(links->first);
    m_home.host.Wake();
}

int CDDE::PostPendingAdvises() {
    int posted = 0;
    for (const std::string& name : std::exchange(m_changed, {})) {
        const auto links = m_links.find(name);
        if (links == m_links.end()) continue;
        // One post asks for the values of all links on that topic and item.
        for (const CDdeActive& link : links->second) {
            if (!link.HasPending()) continue;
            ++posted;
            if (!DdePostAdvise(link.topic, link.item)) WriteLog(Format("DDEML: ERROR %x", DdeGetLastError()));
        }
    }
    m_diag.advisePosts += posted;
    return posted;
}

bool CDDE::ServeListTopics() {
    if (!m_home.host.IsRunning()) return false;
    bool wentOn = false;
    for (const std::string& name : m_pendingLists) {
        const auto links = m_links.find(name);
        if (links == m_links.end()) continue;
        for (CDdeActive& link : links->second) wentOn |= ServeListLink(name, link);
        RemoveLinks(links, [](const CDdeActive& link) { return !link.list && !link.HasPending(); }); // its client has the end
    }
    std::erase_if(m_pendingLists, [this](const std::string& name) { return !HasLinks(name); });
    return wentOn;
}

bool CDDE::ServeListLink(const std::string& name, CDdeActive& link) {
    bool wentOn = false;
    for (int steps = m_home.db.TimerStep(); steps > 0 && link.list && link.HasRoom(); --steps) {
        wentOn = true;
        if (const CDBBase* record = link.list->Next()) {
            link.Update(m_home.db, {.record = record}, m_diag);
        } else if (link.list->HasEnded()) {
            const MessageRecord end{MessageRecord::ListEnd, LoadString(texts::EndOfData)};
            link.Update(m_home.db, {.message = &end, .symbol = name}, m_diag);
            link.list.reset();
        }
    }
    if (link.HasPending()) m_changed.insert(name);
    return wentOn;
}
