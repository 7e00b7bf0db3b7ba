// The subscription manager: every symbol, list and chain that the program delivers at present, who wants them, and the queues through
// which the feed learns what to ask for and what to drop. One object, made by the main window.
#pragma once
#include "daskel/base/Kinds.h"
#include "daskel/records/DerivedNames.h"
#include "daskel/subscriptions/Categories.h"
#include "daskel/subscriptions/ChainFilters.h"

#include <array>
#include <deque>
#include <optional>
#include <set>

class CFile;
class CND;

// The names that some clients hold: DDE links, or connections of the socket server.
class ClientNames {
public:
    virtual bool HasName(std::string_view name) const = 0;

protected:
    ~ClientNames() = default;
};

// What the subscriptions ask of the program. By itself it is one without a feed.
class SubscriptionHost {
public:
    virtual ~SubscriptionHost() = default;
    virtual void SwitchOn(Category) {} // a client wants it: stores the switch and tells the feed
    virtual void QueuePurge(SymbolKind /*kind*/) {}
    virtual void OnGear(intptr_t /*notice*/) {}
    virtual size_t RequestsOnLink() const { return 0; }
    virtual bool CanProcessRequests() const { return true; }
};

struct SubscriptionEntry {
    static constexpr int32_t kPassive = 1; // kept, though not subscribed at the feed

    int32_t firstOption = 0, secondOption = 0;
    int32_t flags = 0;
    int32_t ddeMark = 0;
    bool isPolled = false; // by DDE requests; nobody tells when they end

    bool IsActive() const { return !(flags & kPassive); }
};

struct FeedRequest {
    enum Kind { Subscribe = 1, Unsubscribe = 2 };
    Kind kind = Subscribe;
    std::string symbol;
};

enum class DeliveryState { Stopped, Delivering, Waiting };

enum class SubscribeResult { Known, New, List, Headline, Message, Daily, Tick, Category }; // only the first two have an entry

class CVesk {
public:
    enum class EntryOperation { Write = 1, Remove = 2, Queue = 4, RemovePassive = 8, QueueStocks = 2048 };

    CVesk(CND& database, SubscriptionHost& host) : m_db(database), m_host(host) {}

    // Whoever serves clients enters itself here, and tells whenever it gains or loses a name, so that remembered masks are made again.
    void SetLinks(const ClientNames* links);
    void SetSockets(const ClientNames* sockets);
    void InterestChanged() { ++m_generation; }

    // Who wants a symbol: a mask of interest::Bit.
    uint32_t Interest(const DerivedNames& names, InterestMode mode) const;
    uint32_t GetSymbolInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode = InterestMode::Entries) const;
    // Also counts those who want a future under the name of its forward.
    uint32_t GetRecordInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode) const;
    uint32_t GetAllCloseInterest() const;

    SubscribeResult Subscribe(std::string_view symbol, const SubscriptionEntry& entry, bool replace);
    SubscribeResult SubscribeSymbol(std::string_view symbol, int ddeMark);
    bool SubscribeStartupList();
    void RequestStory(std::string_view request); // subscribes, and asks the feed also when the symbol was subscribed before
    bool Unsubscribe(std::string_view symbol);   // false: somebody still wants it
    void Release(std::string_view symbol);       // Unsubscribe, and what nobody wants goes on the drop queue
    void ReleaseUnlessPolled(std::string_view symbol);
    void MarkPolled(std::string_view symbol);
    void ProcessDropQueue(); // a few symbols a call, and only while few requests wait for the feed

    const SubscriptionEntry* FindEntry(std::string_view symbol) const;
    bool HasRegionalEntry(std::string_view symbol) const; // of any quote that shares its record
    bool SetDdeMark(std::string_view symbol, int value);  // a negative value counts one up
    uint32_t GetOutputFlags(std::string_view symbol, char exchange, int recordKind) const;
    std::string GetSubscribedNewsMask() const;
    std::vector<std::string> GetAllLists() const; // the subscribed ALL_ names
    int CountUserSymbols(bool excludeOwn) const;
    const ChainFilters& Filters() const { return m_filters; }
    bool MatchChainFilter(std::string_view symbol, std::string_view wildcard, const ChainValues& values) const;

    // Slices of the disk tasks. `position` is the last symbol handled; both answer whether more is to do.
    bool ForEachEntry(CFile* file, int steps, std::string& position, EntryOperation operation);
    bool LoadSubscriptions(CFile& file, int lines, int& badLines);

    // What the feed is to be told, in order. A request that waits already is not queued twice.
    void QueueSubscribe(std::string_view symbol) { Queue(FeedRequest::Subscribe, symbol); }
    void QueueUnsubscribe(std::string_view symbol) { Queue(FeedRequest::Unsubscribe, symbol); }
    std::optional<FeedRequest> TakeFeedRequest();
    size_t FeedRequestCount() const { return m_feedRequests.size(); }
    bool IsFeedBehind() const; // clients that ask for much have to wait then

    void AddCategoryFlags(std::string_view mask);
    void RemoveCategoryFlags(std::string_view mask);
    std::string GetCategoryFlagsText() const;

    bool ShiftGearUp();
    bool ShiftGearDown();
    void SetGear(int gear) { m_gear = gear; }
    int GetGear() const { return m_gear; }

    void SetDeliveryState(DeliveryState state);
    DeliveryState GetDeliveryState() const { return m_deliveryState; }
    int64_t WaitingSince() const { return m_waitingSince; }

private:
    using Entries = std::map<std::string, SubscriptionEntry, std::less<>>;

    struct Waiting {
        FeedRequest::Kind lastKind = FeedRequest::Subscribe;
        int count = 0;
    };

    uint32_t GatherInterest(const DerivedNames& names, InterestMode mode) const;
    bool IsWantedByClients(std::string_view symbol) const;
    Entries::iterator Remove(Entries::iterator entry);
    bool IsFeedQueueLong() const;
    void Drop(const std::string& symbol);
    void Queue(FeedRequest::Kind kind, std::string_view symbol);
    void QueueEntry(const Entries::value_type& entry);
    bool Shift(int from, int to, intptr_t notice);

    CND& m_db;
    SubscriptionHost& m_host;
    const ClientNames *m_links = nullptr, *m_sockets = nullptr;
    uint64_t m_generation = 1;

    Entries m_entries;
    ChainFilters m_filters;
    std::set<std::string> m_dropQueue;
    std::deque<FeedRequest> m_feedRequests;
    std::map<std::string, Waiting, std::less<>> m_waiting; // the symbols of those requests
    DeliveryState m_deliveryState = DeliveryState::Stopped;
    int64_t m_waitingSince = 0;
    int m_gear = 1;
    std::array<uint8_t, 8> m_categoryFlags{};
};
