// Follows the quote of one symbol at the data manager. Answers who asks what the symbol is, and for its quote; as long as operators want
// the symbol's live data it sends them every trade, bid and ask.
#pragma once
#include "client/bridge/MyListenerMap.h"
#include "client/bridge/QSubscriber.h"
#include "client/operators/quotes/QuoteReader.h"
#include "client/transport/Messages.h"
#include "quillmod/include/IQuote.h"

#include <optional>

class MyQuoteListener : public MyListener, public IQuoteListener {
public:
    MyQuoteListener(const std::string& requested, ServerKey key, const std::string& description);
    ~MyQuoteListener() override;

    void AddSymbolInfoRequest(std::unique_ptr<QSubscriber> subscriber);
    void ResolveAnew(); // an option's name means another one now
    void AddSnapshotRequest(std::unique_ptr<QSubscriber> subscriber);
    // For the answers of other adapters: whoever gets one joins the live data behind it, so from now on they are sent.
    void Follow();
    std::optional<uint8_t> GetPriceType() const; // nothing as long as the quote may still tell it

    void Subscribe() override;
    void Unsubscribe() override;
    void OnHalt() override;
    void Refresh() override;
    void OnTimer(uint32_t clock) override;
    bool IsSubscribed() const override { return m_quote != nullptr; }

    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;

private:
    void Resolve(const IQuote& quote); // what the symbol is, from its first whole record
    bool IsRefused() const;            // lately; a symbol may be listed or allowed later
    void FollowContract(const IQuote& quote);
    void AnswerSymbolInfo();
    void SendSymbolInfo(const std::string& requested) const;
    void AnswerNotFound();
    void AnswerSnapshots();
    bool IsWanted(int list) const;
    void SendRecords();
    void ReadAnew();
    void ReadQuote(const IQuote& quote);

    IQuote* m_quote = nullptr;
    QSubscriberArray m_symbolInfo{*this};
    SymbolInfoAnswer m_info;                      // found once the symbol is resolved
    bool m_isOtherName = false;                   // of an option that has a short one
    std::string_view m_sessions;                  // too long for each adapter to keep a copy in m_info
    std::string m_contract;                       // for which a name like "ES 1!" stands; "" for what is no such name
    uint32_t m_subscribed = 0, m_firstUpdate = 0; // clocks
    std::optional<uint32_t> m_refusedAt;          // clock; the data manager didn't have the symbol then

    std::vector<std::unique_ptr<QSubscriber>> m_snapshots, m_answered; // requests for the quote; answered ones for a refresh
    QuoteReader m_reader;
    ESummary m_summary;
    uint32_t m_followedAt = 0; // clock; 0: only for those who have joined
};

// Quote adapters by the text that was asked for, and by the internal symbol once it is known.
class MyListenerMap_Quotes : public MyListenerMap<MyQuoteListener> {
public:
    MyListenerMap_Quotes() : MyListenerMap("QUOTE", false) {}
    void SetInternalSymbol(const std::string& internal, const std::string& requested) { m_requested[internal] = requested; }
    MyQuoteListener* LookupListenerForInternalSymbol(const std::string& internal) const;
    MyQuoteListener& GetAdapter(ServerKey key); // made if there is none

private:
    std::unordered_map<std::string, std::string> m_requested;
};
MyListenerMap_Quotes& QuoteListeners();
