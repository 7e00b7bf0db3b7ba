// The quote feed: one connection for real-time quotes, option chains and the conversation with the data-manager program. Owns the quotes,
// one for each symbol.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/quotes/ChainRequests.h"
#include "quillmod/quotes/InternalQuote.h"
#include "quillmod/quotes/QuoteRecords.h"

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

class CQuoteMgr : public CFeedMgr {
public:
    CQuoteMgr(FeedOwner& manager, std::string server, std::string user, std::string password, std::string extra1, std::string extra2,
              int flags);
    ~CQuoteMgr() override;

    int GetFeedKind() const override;
    int Connect(FeedPool& pool) override;
    int Disconnect() override;
    int OnMessage(int kind, int sub, const char* text, int textLength, const void* data, int length) override;

    // The listener is never called inside these.
    CInternalQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int deliverNow);
    CInternalQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int deliverNow);
    void UnsubscribeQuote(const char* symbol, IQuoteListener* listener);
    void UnsubscribeQuote(IQuote* quote, IQuoteListener* listener);
    CInternalQuote* FindQuote(std::string_view key) const; // another thread may end it, but not while the subscription lock is held
    void DestroyQuote(CInternalQuote* quote);

    // One decoded record for the quotes of its symbol, which use it up; 1 when some quote took it.
    int DeliverRecord(const std::string& symbol, UpdateKind kind, FieldStore& record, bool createIfMissing);
    // The library's own listener on a quote that may have to be made from the record; asks nothing of the feed.
    void AddInternalListener(const std::string& symbol, const FieldStore& record, IQuoteListener* listener);

    int SendCommand(const std::string& text); // one-shot requests, which commands are too
    void SendText(const std::string& text);
    int RequestSymbol(const std::string& symbol, int open);
    void ReleaseSymbol(const std::string& symbol);
    int QueryServedSymbol(const char* symbol);
    void SendActionText(const std::string& text);
    void SendCloseCommand();
    // False for text that the data-manager program would take as a command.
    static bool IsHarmlessRequest(std::string_view text);
    // False for text that would add fields to a command in whose brackets it stands, or make it too long.
    static bool FitsInCommand(std::string_view text);

    void ProcessPingRecord(tolbrin::Block* block);
    static int FindPingType(std::string_view name); // 0 when unknown
    void SetPingSymbol(const std::string& symbol);

    ChainRequests& GetChains() { return m_chains; }
    const ILock& GetSubscriptionLock() const { return m_subscriptionLock; }

private:
    enum Flag { kNoExtraTexts = 1, kOtherFeedKind = 0x20, kWithExtraTexts = 0x80 }; // of the manager's start

    class NoOpQuoteListener : public IQuoteListener {
        void OnQuoteUpdate(IQuote*) override {}
    };

    // All names of a contract bring the same ticks, one sooner than the other. They have no numbers, but a place within their second.
    struct TickPlace {
        void Advance(int32_t time); // a late one belongs to the second in which it comes
        auto operator<=>(const TickPlace&) const = default;

        int32_t second = 0, count = 0;
    };
    struct ContractNames {
        std::string taken;                                // the other name under which the contract's quote takes the ticks
        TickPlace reached;                                // by that quote
        std::unordered_map<std::string, TickPlace> heard; // under each name; "" stands for the contract's own
    };

    CInternalQuote* Subscribe(const char* symbol, IQuoteListener* listener, int deliverNow, bool snapshot);
    CInternalQuote* MakeQuote(const std::string& key, const std::string& request);
    void DropListener(CInternalQuote* quote, IQuoteListener* listener);
    bool BringsContract(const std::string& name, const std::string& contract) const;
    bool IsRepeatedTick(const std::string& contract, const std::string& name, const FieldStore& record);
    bool UpdateQuote(const std::string& symbol, UpdateKind kind, FieldStore& record, bool createIfMissing);
    int HandleUnrequestedQuote(const std::string& symbol, const FieldStore& record);
    void NotifyQuoteError(const std::string& symbol, int code);
    void OnConnected() override;
    void LogOn();
    void ResubscribeAll();
    int OnRequestStatus(int kind, const char* text, std::span<const uint8_t> data);
    void AskPingSymbol();

    std::string m_extra1, m_extra2; // texts of the log-on command
    int m_flags;
    ILock m_quoteMapLock, m_subscriptionLock; // taken in the order: chain, subscription, quote, map
    struct KeyHash {
        using is_transparent = void;
        size_t operator()(std::string_view key) const { return std::hash<std::string_view>()(key); }
    };
    std::unordered_map<std::string, std::unique_ptr<CInternalQuote>, KeyHash, std::equal_to<>> m_quotes;
    std::unordered_map<CInternalQuote*, std::unique_ptr<CInternalQuote>> m_leaving; // out of the map, until their deferred deletion
    std::unordered_map<std::string, ContractNames> m_contractNames;                 // of contracts that come under other names, too
    NoOpQuoteListener m_noOpListener;
    std::string m_pingSymbol;
    QuoteRecords m_records;
    ChainRequests m_chains;
};
