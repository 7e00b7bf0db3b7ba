#include "market/server/DataService.h"

#include "formats/records/FieldIds.h"
#include "market/server/ServiceRecords.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t kMostFeeds = 100000;
constexpr size_t kLatestHeadlines = 50, kMostHeadlines = 1000;
constexpr int kMinute = 60;
constexpr int32_t kFeedUp = 0x100;
constexpr int32_t kUnknownSymbol = 1, kNotEntitled = 2;
constexpr char kStatusSymbol[] = "MESSAGE_STATUS";
constexpr char kHeadlines[] = "ALL_HEADLINE", kNewsAlerts[] = "ALL_NEWSALERT", kGainers[] = "ALL_GAINER";
constexpr std::string_view kListPrefix = "LIST_", kAllPrefix = "ALL_", kGainerPrefix = "$NG";

// All of them, or one by its rank: "$NG1".
bool IsGainers(std::string_view text) {
    return text == kGainers || (text.size() == 4 && text.starts_with(kGainerPrefix) && text.back() >= '1' && text.back() <= '9');
}

bool IsListOrChain(std::string_view text) {
    return text.starts_with(kListPrefix) || text.starts_with(kAllPrefix) || text.find('*') != text.npos || IsGainers(text);
}

// What a list is about: without its prefix, its filter, which the client applies itself, and its items.
std::string SubjectOf(std::string_view list) {
    for (const std::string_view prefix : {kListPrefix, kAllPrefix})
        if (list.starts_with(prefix)) list.remove_prefix(prefix.size());
    return Trim(list.substr(0, list.find_first_of("({")));
}

// "IBM *", "ES *FO", "CL *F-CME", "IBM=*"
std::vector<ChainRow> ChainOf(const Listings& listings, const std::string& subject, int64_t now) {
    const size_t star = subject.find('*');
    if (star == subject.npos || star == 0) return {};
    const size_t ending = std::min(subject.find('-', star), subject.size());
    const std::string root = subject.substr(0, star - 1) + subject.substr(ending), contracts = subject.substr(star + 1, ending - star - 1);
    if (subject[star - 1] == '=') return listings.Chain("R", root, now);
    return listings.Chain(contracts.empty() ? "O" : contracts, root, now);
}

} // namespace

DataService::DataService(const Market& market, int64_t now, Outlet outlet) : m_market(market), m_outlet(std::move(outlet)), m_time(now) {}

void DataService::Answer(uint32_t kind, std::string text) {
    if (kind == kUnsubscribeAll) {
        m_feeds.clear();
        m_lists.clear();
        m_ping = 0;
        return;
    }
    if (kind > kUnsubscribeAll && kind != kRefresh) return;
    text = Trim(std::string_view(text).substr(0, text.find('['))); // options for the data-manager program stand in brackets
    if (text.starts_with("101,")) {
        const std::vector<std::string> words = Split(text, ',');
        for (size_t i = 1; i + 1 < words.size() && kind != kUnsubscribe; i += 2)
            if (ParseInt(words[i]) == fields::Command) AnswerCommand(words[i + 1], words);
    } else if (text.starts_with("VESKCOMMAND_")) {
        if (kind != kUnsubscribe) AnswerCommand(text, {});
    } else if (text == kStatusSymbol) {
        if (kind != kUnsubscribe) SendStatus();
    } else if (text == kPingSymbol) {
        m_ping = kind == kUnsubscribe ? 0 : m_time;
    } else if (IsListOrChain(text)) {
        AnswerList(kind, text);
    } else if (!text.empty() && !text.starts_with("MESSAGE_") && !text.starts_with("$DK")) { // those are the client's own
        AnswerSymbol(kind, text);
    }
}

void DataService::AnswerCommand(const std::string& word, const std::vector<std::string>& words) {
    if (word.starts_with(kListPrefix))
        AnswerList(kAskOnce, word);
    else if (const auto profile = ProfileRecord(word))
        Send(*profile);
    else if (word == "VESKCOMMAND_INFO" && std::ranges::count(words, "PING_SYMBOL"))
        Send(PingSymbolRecord());
}

void DataService::Advance(int64_t now) {
    if (now <= m_time) return;
    const int64_t before = std::exchange(m_time, now);
    const QuoteFeed::Take send = Sender();
    for (auto& [symbol, subscription] : m_feeds) {
        const QuoteFeed& feed = *subscription.feed;
        if (auto next = feed.HasNewDay(now) ? m_market.listings.Successor(symbol, feed.GetListing(), now) : std::nullopt) {
            subscription.feed = std::make_unique<QuoteFeed>(std::move(*next), symbol, now);
            subscription.feed->Image(send);
        }
        subscription.feed->Advance(now, send);
    }
    if (m_lists.contains(kHeadlines)) SendHeadlines(before, kMostHeadlines);
    if (m_lists.contains(kNewsAlerts)) SendNewsAlerts(before);
    for (const auto& [list, held] : m_lists)
        if (now / kMinute != before / kMinute && IsGainers(list)) SendGainers(list);
    if (m_ping && now >= m_ping) {
        m_ping = now + kMinute;
        Send(PingRecord(now));
    }
}

// --- Symbols ---

void DataService::AnswerSymbol(uint32_t kind, const std::string& symbol) {
    if (kind != kUnsubscribe) {
        if (Subscription* subscription = SendImage(symbol, kind == kSubscribe)) subscription->asked = true;
    } else if (const auto known = m_feeds.find(symbol); known != m_feeds.end()) {
        known->second.asked = false;
        DropUnwanted(known);
    }
}

// Answers the subscription when one is wanted and can be had.
DataService::Subscription* DataService::SendImage(const std::string& symbol, bool lasting) {
    if (const auto known = m_feeds.find(symbol); known != m_feeds.end()) {
        known->second.feed->Image(Sender());
        return lasting ? &known->second : nullptr;
    }
    auto listing = m_market.listings.Find(symbol, m_time);
    if (!listing) {
        SendNoData(symbol, "No Data.", kUnknownSymbol);
        return nullptr;
    }
    if (lasting && m_feeds.size() >= kMostFeeds) {
        SendNoData(symbol, "Too many symbols.", kNotEntitled);
        return nullptr;
    }
    auto feed = std::make_unique<QuoteFeed>(std::move(*listing), symbol, m_time);
    feed->Image(Sender());
    return lasting ? &(m_feeds[symbol] = {std::move(feed)}) : nullptr;
}

void DataService::DropUnwanted(Feeds::iterator subscription) {
    if (!subscription->second.asked && !subscription->second.lists) m_feeds.erase(subscription);
}

// --- Lists and chains ---

// All begin with what they hold now and its end. Those without "LIST_" go on live.
void DataService::AnswerList(uint32_t kind, const std::string& list) {
    const bool lasting = kind == kSubscribe && !list.starts_with(kListPrefix) && m_lists.size() < kMostFeeds;
    if (kind == kUnsubscribe || lasting) CancelList(list);
    if (kind == kUnsubscribe) return;

    std::vector<std::string> held;
    for (const std::string& symbol : MembersOf(list)) {
        Subscription* const subscription = SendImage(symbol, lasting);
        if (!subscription) continue;
        ++subscription->lists;
        held.push_back(symbol);
    }
    if (lasting) m_lists[list] = std::move(held);

    const std::string subject = SubjectOf(list);
    if (subject == "HEADLINE") SendHeadlines(0, kLatestHeadlines);
    if (subject == "NEWSALERT") SendNewsAlerts(0);
    if (IsGainers(list)) SendGainers(list);
    if (subject == "FILE")
        for (const CLastRecType& notice : FileNotices(m_market.dataPort)) Send(notice);
    if (list.starts_with(kListPrefix) || list.starts_with(kAllPrefix)) Send(ListEndRecord(list));
}

std::vector<std::string> DataService::MembersOf(const std::string& list) const {
    std::vector<std::string> symbols;
    const std::string subject = SubjectOf(list);
    if (list == "LIST_GAINER")
        for (const Mover& mover : RankedByChange(m_market.listings, m_time)) symbols.push_back(mover.listing.symbol);
    if (subject == "STOCK") symbols.assign(Listings::Known().begin(), Listings::Known().end());
    for (const ChainRow& row : ChainOf(m_market.listings, subject, m_time)) symbols.push_back(row.symbol);
    return symbols;
}

void DataService::CancelList(const std::string& list) {
    const auto held = m_lists.extract(list);
    if (!held) return;
    for (const std::string& symbol : held.mapped()) {
        const auto subscription = m_feeds.find(symbol);
        --subscription->second.lists;
        DropUnwanted(subscription);
    }
}

void DataService::SendHeadlines(int64_t after, size_t most) {
    const auto headlines = m_market.news.Find({}, after, m_time, most);
    for (auto headline = headlines.rbegin(); headline != headlines.rend(); ++headline) m_outlet(HeadlineBlock(*headline));
}

// One for each symbol that has had a headline since then, with the count of the whole day.
void DataService::SendNewsAlerts(int64_t after) {
    if (m_market.news.Find({}, after, m_time, 1).empty()) return;
    const Exchange& newYork = Exchanges()[0];
    std::map<std::string, NewsAlert> alerts;
    for (const Headline& headline : m_market.news.Find({}, newYork.TimeAt(newYork.DayAt(m_time), 0), m_time, kMostHeadlines))
        for (const std::string& symbol : headline.symbols) ++alerts.try_emplace(symbol, NewsAlert{headline.time}).first->second.count;
    for (const auto& [symbol, alert] : alerts)
        if (alert.latest > after) m_outlet(NewsAlertBlock(symbol, alert));
}

void DataService::SendGainers(const std::string& list) {
    constexpr size_t kRanks = 9;
    const std::vector<Mover> movers = RankedByChange(m_market.listings, m_time);
    for (size_t rank = 1; rank <= std::min(kRanks, movers.size()); ++rank) {
        const std::string symbol = std::string(kGainerPrefix) + std::to_string(rank);
        if (list == kGainers || list == symbol) Send(GainerRecord(symbol, movers[rank - 1], m_time));
    }
}

// --- Sending ---

void DataService::Send(const CLastRecType& record) {
    if (!m_market.broadcast) return m_outlet(record.ToBlock());
    constexpr int kSampleService = 1; // a receiver of broadcasts stores only what names a service that its user has
    CLastRecType marked = record;
    marked.AddLongField(fields::SourceId, kSampleService);
    m_outlet(marked.ToBlock());
}

void DataService::SendStatus() { m_outlet(MessageBlock(kStatusSymbol, MessageRecord::FeedState, "Status. ", kFeedUp)); }

void DataService::SendNoData(const std::string& symbol, const char* text, int32_t reason) {
    m_outlet(MessageBlock(symbol, MessageRecord::NoData, text, reason));
}
