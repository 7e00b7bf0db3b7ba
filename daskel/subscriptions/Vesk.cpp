#include "daskel/subscriptions/Vesk.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/records/KindTable.h"
#include "daskel/records/OStock.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

namespace {

// Requests that hold one of these texts get no entry; the first row that fits counts.
constexpr struct {
    std::string_view text;
    SubscribeResult result;
    std::optional<Category> category;
} kRequestForms[] = {
    {"ALL_NEWSSTORY", SubscribeResult::Category, Category::NewsStories},
    {"ALL_HEADLINE", SubscribeResult::Category, Category::Headlines},
    {"ALL_NEWSALERT", SubscribeResult::Category, Category::NewsAlerts},
    {"ALL_GAINER", SubscribeResult::Category, Category::Gainers},
    {"ALL_FILE", SubscribeResult::Category},
    {"ALL_SPORT", SubscribeResult::Category, Category::Sports},
    {"PASS_", SubscribeResult::Category, Category::Pass},
    {"LIST_", SubscribeResult::List},
    {"HL_", SubscribeResult::Headline},
    {"MESSAGE_", SubscribeResult::Message},
    {"DAILY_", SubscribeResult::Daily},
    {"TICK_", SubscribeResult::Tick},
};

constexpr int kDropsPerCall = 20;
constexpr size_t kLongFeedQueue = 100, kLongDropQueue = 50000;
constexpr int kLongestLine = 1000;
constexpr std::string_view kNoNewsCategories = "@@@@@@@@@@@@@@";
constexpr intptr_t kShiftedUp = 1, kShiftedDown = 3;
constexpr uint32_t kFirstOptionOutput = 0x10, kSecondOptionOutput = 0x20;

bool IsListOfQuotes(std::string_view name) {
    const ListType type = GetListType(name);
    return type == ListType::Exchange || (type >= ListType::Futures && type <= ListType::Stocks);
}

bool IsOwnCounter(std::string_view symbol) { return Options().IsInternetInput() && (symbol == "$DKSYMCNT" || symbol == "$DKCONCNT"); }

// "symbol,option,option,flags"; the symbol may hold commas itself.
bool ReadEntryLine(std::string_view line, std::string& symbol, SubscriptionEntry& entry) {
    for (int32_t* number : {&entry.flags, &entry.secondOption, &entry.firstOption}) {
        const size_t comma = line.rfind(',');
        if (comma == std::string_view::npos || !IsNumber(line.substr(comma + 1))) return false;
        *number = ParseInt(line.substr(comma + 1));
        line = line.substr(0, comma);
    }
    symbol = NormalizeSymbol(line);
    return !symbol.empty();
}

} // namespace

void CVesk::SetLinks(const ClientNames* links) {
    m_links = links;
    InterestChanged();
}

void CVesk::SetSockets(const ClientNames* sockets) {
    m_sockets = sockets;
    InterestChanged();
}

bool CVesk::IsWantedByClients(std::string_view symbol) const {
    const SymbolKind kind = GetSymbolKind(symbol);
    const uint32_t mask = GetRecordInterest(symbol, kNoExchange, RecordKindOfSymbolKind(kind), InterestMode::Clients);
    // Those who hold an option's chain get its composite only.
    const bool regionalOption = kind == kStockOption && Contains(symbol, '=');
    return mask & (regionalOption ? interest::SymbolDde | interest::SymbolSocket : interest::kClients);
}

SubscribeResult CVesk::Subscribe(std::string_view symbol, const SubscriptionEntry& entry, bool replace) {
    for (const auto& form : kRequestForms) {
        if (!Contains(symbol, form.text)) continue;
        const bool onAlready = form.category == Category::Gainers && Options().linked && Options().gainerOutput;
        if (form.category && !onAlready) m_host.SwitchOn(*form.category);
        return form.result;
    }
    const auto [at, added] = m_entries.try_emplace(std::string(symbol), entry);
    if (!added && !replace) return SubscribeResult::Known;
    InterestChanged();
    if (added) {
        m_filters.Add(symbol);
        return SubscribeResult::New;
    }
    const SubscriptionEntry old = std::exchange(at->second, entry);
    at->second.ddeMark = old.ddeMark != 0;
    at->second.isPolled = old.isPolled;
    return old.IsActive() ? SubscribeResult::Known : SubscribeResult::New;
}

SubscribeResult CVesk::SubscribeSymbol(std::string_view symbol, int ddeMark) {
    return symbol.empty() ? SubscribeResult::Known : Subscribe(symbol, {.ddeMark = ddeMark}, true);
}

bool CVesk::SubscribeStartupList() {
    const std::vector<std::string> symbols = m_db.tables.GetStartupSymbols(Options().feedType);
    for (const std::string& symbol : symbols) SubscribeSymbol(symbol, 1);
    return !symbols.empty();
}

void CVesk::RequestStory(std::string_view request) {
    if (!Contains(request, '{')) SubscribeSymbol(request, 0);
    if (!Contains(request, "VESKCOMMAND_STORY")) QueueSubscribe(request);
}

bool CVesk::Unsubscribe(std::string_view symbol) {
    if (IsWantedByClients(symbol)) return false;
    if (const auto entry = m_entries.find(symbol); entry != m_entries.end()) Remove(entry);
    return true;
}

void CVesk::Release(std::string_view symbol) {
    if (Unsubscribe(symbol)) m_dropQueue.emplace(symbol);
}

void CVesk::ReleaseUnlessPolled(std::string_view symbol) {
    if (const SubscriptionEntry* entry = FindEntry(symbol); !entry || !entry->isPolled) Release(symbol);
}

void CVesk::MarkPolled(std::string_view symbol) {
    if (const auto entry = m_entries.find(symbol); entry != m_entries.end()) entry->second.isPolled = true;
}

CVesk::Entries::iterator CVesk::Remove(Entries::iterator entry) {
    InterestChanged();
    m_filters.Remove(entry->first);
    return m_entries.erase(entry);
}

bool CVesk::IsFeedQueueLong() const { return m_feedRequests.size() + m_host.RequestsOnLink() >= kLongFeedQueue; }
bool CVesk::IsFeedBehind() const { return IsFeedQueueLong() || m_dropQueue.size() > kLongDropQueue; }

// Somebody waits for a subscription, nobody for a cancellation; and a sheet that is closed and opened again keeps most of its records.
void CVesk::ProcessDropQueue() {
    if (!m_host.CanProcessRequests() || IsFeedQueueLong()) return;
    for (int n = 0; n < kDropsPerCall && !m_dropQueue.empty(); ++n) Drop(m_dropQueue.extract(m_dropQueue.begin()).value());
}

void CVesk::Drop(const std::string& symbol) {
    const SymbolKind kind = GetSymbolKind(symbol);
    if (FindEntry(symbol) || IsWantedByClients(symbol)) return;

    // A record stays while it serves another name: a regional quote, a forward's contract, a member of a subscribed list.
    const std::string contract = m_db.GetForwardTextBySymbol(symbol);
    const uint32_t entries = GetRecordInterest(symbol, kNoExchange, RecordKindOfSymbolKind(kind), InterestMode::All) & interest::kEntries;
    if (!entries && !HasRegionalEntry(symbol) && !IsOwnCounter(symbol)) {
        if (const std::string forward = m_db.GetForwardSymbolBySymbol(symbol); !forward.empty()) m_db.RemoveRecord(forward, kForward);
        while (m_db.RemoveRecord(symbol, contract.empty() ? kind : kForward)) {} // a currency may have two
        if (!contract.empty() && !FindEntry(contract) && !IsWantedByClients(contract)) m_db.RemoveRecord(contract, GetSymbolKind(contract));
    } else if (auto* stock = entries ? nullptr : dynamic_cast<COStock*>(m_db.FindQuote(symbol))) {
        stock->ClearQuote(); // the record stays for another exchange's quote; this one would grow stale
    }

    // The members of a chain or list get no more updates. Who asks for one later must not be given its old price.
    if (kind == kWildcardChain || kind == kFilteredChain || kind == kAllList) m_host.QueuePurge(GetListTypeSymbolKind(symbol));

    const std::string root = MakeRootSymbol(symbol);
    // The categories, such as headlines, are taken in also without a client.
    if (kind == kAllList && IsListOfQuotes(symbol)) QueueUnsubscribe(symbol);
    if (root.empty()) return;
    QueueUnsubscribe(symbol);
    if (root != symbol && !FindEntry(root) && !m_filters.Find(root) && !IsWantedByClients(root)) QueueUnsubscribe(root);
}

bool CVesk::HasRegionalEntry(std::string_view symbol) const {
    if (!Options().regionals) return false;
    const std::string composite(Before(symbol, '='));
    const auto regional = m_entries.lower_bound(composite + '=');
    return FindEntry(composite) || (regional != m_entries.end() && regional->first.starts_with(composite + '='));
}

const SubscriptionEntry* CVesk::FindEntry(std::string_view symbol) const {
    const auto entry = m_entries.find(symbol);
    return entry == m_entries.end() ? nullptr : &entry->second;
}

bool CVesk::SetDdeMark(std::string_view symbol, int value) {
    const auto entry = m_entries.find(symbol);
    if (entry == m_entries.end()) return false;
    entry->second.ddeMark = value < 0 ? entry->second.ddeMark + 1 : value;
    InterestChanged();
    return true;
}

uint32_t CVesk::GetOutputFlags(std::string_view symbol, char exchange, int recordKind) const {
    const std::string wildcard = MakeSuffixedChainWildcard(symbol, recordKind);
    uint32_t flags = 0;
    for (std::string_view name : {symbol, GetAllListNameForExchange(exchange), GetAllListName(recordKind), std::string_view(wildcard)}) {
        const SubscriptionEntry* entry = FindEntry(name);
        if (entry && entry->firstOption) flags |= kFirstOptionOutput;
        if (entry && entry->secondOption) flags |= kSecondOptionOutput;
    }
    return flags;
}

std::vector<std::string> CVesk::GetAllLists() const {
    std::vector<std::string> lists;
    for (auto entry = m_entries.lower_bound("ALL_"); entry != m_entries.end() && entry->first.starts_with("ALL_"); ++entry)
        lists.push_back(entry->first);
    return lists;
}

std::string CVesk::GetSubscribedNewsMask() const {
    std::string mask(kNoNewsCategories);
    for (const std::string& list : GetAllLists()) {
        const std::string categories = GetNewsCategoryMask(list);
        if (!FindEntry(list)->IsActive() || categories.size() != mask.size()) continue;
        for (size_t i = 0; i < mask.size(); ++i) mask[i] |= categories[i];
    }
    return mask;
}

int CVesk::CountUserSymbols(bool excludeOwn) const {
    int count = int(m_entries.size());
    if (!excludeOwn) return count;
    for (std::string_view own : InternalSymbolTable()) count -= m_entries.contains(own);
    count -= m_entries.contains(Options().GetPingSymbol());
    return std::max(count, 0);
}

bool CVesk::MatchChainFilter(std::string_view symbol, std::string_view wildcard, const ChainValues& values) const {
    return FindEntry(symbol) || FindEntry(wildcard) || m_filters.Takes(wildcard, values);
}

bool CVesk::ForEachEntry(CFile* file, int steps, std::string& position, EntryOperation operation) {
    auto entry = m_entries.upper_bound(position);
    for (; steps > 0 && entry != m_entries.end(); --steps) {
        const auto& [symbol, values] = *entry;
        position = symbol;
        if (operation == EntryOperation::Remove || (operation == EntryOperation::RemovePassive && !values.IsActive())) {
            entry = Remove(entry);
            continue;
        }
        if (operation == EntryOperation::Write && values.IsActive()) {
            if (!file->Write(Format("%s,%d,%d,%d\r\n", symbol, values.firstOption, values.secondOption, values.flags))) return false;
        } else if (operation == EntryOperation::Queue) {
            QueueEntry(*entry);
        } else if (operation == EntryOperation::QueueStocks) {
            if (const SymbolKind kind = GetSymbolKind(Before(symbol, ',')); kind == kStock || kind == kAllList) QueueEntry(*entry);
        }
        ++entry;
    }
    return entry != m_entries.end();
}

bool CVesk::LoadSubscriptions(CFile& file, int lines, int& badLines) {
    std::string line, symbol;
    for (; lines > 0; --lines) {
        if (!file.ReadLine(line, kLongestLine, true)) return false;
        SubscriptionEntry entry;
        if (!line.ends_with('\n') || !ReadEntryLine(TrimRight(line), symbol, entry))
            ++badLines;
        else if (Subscribe(symbol, entry, false) == SubscribeResult::New && entry.IsActive())
            QueueSubscribe(symbol); // the link may have asked for all symbols before the file was read
    }
    return true;
}

void CVesk::QueueEntry(const Entries::value_type& entry) {
    Queue(entry.second.IsActive() ? FeedRequest::Subscribe : FeedRequest::Unsubscribe, entry.first);
}

void CVesk::Queue(FeedRequest::Kind kind, std::string_view symbol) {
    Waiting& waiting = m_waiting[std::string(symbol)];
    if (waiting.count > 0 && waiting.lastKind == kind) return;
    waiting.lastKind = kind;
    ++waiting.count;
    m_feedRequests.push_back({kind, std::string(symbol)});
}

std::optional<FeedRequest> CVesk::TakeFeedRequest() {
    while (!m_feedRequests.empty()) {
        FeedRequest request = std::move(m_feedRequests.front());
        m_feedRequests.pop_front();
        const auto waiting = m_waiting.find(request.symbol);
        if (--waiting->second.count == 0) m_waiting.erase(waiting);

        // The feed is spared a symbol that was given up before its turn came.
        const std::string& symbol = request.symbol;
        const bool givenUp = m_dropQueue.contains(symbol) && !FindEntry(symbol) && !IsWantedByClients(symbol);
        if (request.kind != FeedRequest::Subscribe || !givenUp) return request;
    }
    return std::nullopt;
}

void CVesk::AddCategoryFlags(std::string_view mask) {
    for (size_t i = 0; i < m_categoryFlags.size(); ++i)
        m_categoryFlags[i] = mask.size() == m_categoryFlags.size() ? uint8_t(m_categoryFlags[i] | mask[i]) : 0;
}

void CVesk::RemoveCategoryFlags(std::string_view mask) {
    for (size_t i = 0; i < m_categoryFlags.size(); ++i)
        m_categoryFlags[i] = mask.size() == m_categoryFlags.size() ? uint8_t(m_categoryFlags[i] ^ mask[i]) : 0;
}

std::string CVesk::GetCategoryFlagsText() const {
    std::string text;
    for (uint8_t flags : m_categoryFlags) text += char(flags | '@');
    return text;
}

bool CVesk::ShiftGearUp() { return Shift(1, 2, kShiftedUp); }
bool CVesk::ShiftGearDown() { return Shift(2, 1, kShiftedDown); }

bool CVesk::Shift(int from, int to, intptr_t notice) {
    if (m_gear != from) return false;
    m_gear = to;
    m_host.OnGear(notice);
    return true;
}

void CVesk::SetDeliveryState(DeliveryState state) {
    if (state == DeliveryState::Waiting && Options().dataFeed == 1) state = DeliveryState::Delivering;
    if (state == DeliveryState::Waiting) m_waitingSince = Now();
    m_deliveryState = state;
}
