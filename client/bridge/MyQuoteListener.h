// Follows the quote of one symbol at the data manager. Answers who asks what the symbol is.
#pragma once
#include "client/bridge/MyListenerMap.h"
#include "client/bridge/QSubscriber.h"
#include "client/transport/Messages.h"
#include "quillmod/include/IQuote.h"

class MyQuoteListener : public MyListener, public IQuoteListener {
public:
    MyQuoteListener(const std::string& requested, ServerKey key, const std::string& description);
    ~MyQuoteListener() override;

    void AddSymbolInfoRequest(std::unique_ptr<QSubscriber> subscriber);

    void Subscribe() override;
    void Unsubscribe() override;
    void Refresh() override;
    void OnTimer(uint32_t clock) override;
    bool IsSubscribed() const override { return m_quote != nullptr; }

    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;

private:
    void Resolve(const IQuote& quote); // what the symbol is, from its first whole record
    void AnswerSymbolInfo();
    void AnswerNotFound();

    IQuote* m_quote = nullptr;
    QSubscriberArray m_symbolInfo{*this};
    SymbolInfoAnswer m_info; // found once the symbol is resolved
    uint32_t m_firstUpdate = 0;
    bool m_unknown = false; // the data manager doesn't have it
};

// Quote adapters by the text that was asked for, and by the internal symbol once it is known.
class MyListenerMap_Quotes : public MyListenerMap<MyQuoteListener> {
public:
    MyListenerMap_Quotes() : MyListenerMap("QUOTE", false) {}
    void SetInternalSymbol(const std::string& internal, const std::string& requested) { m_requested[internal] = requested; }
    MyQuoteListener* LookupListenerForInternalSymbol(const std::string& internal) const;

private:
    std::unordered_map<std::string, std::string> m_requested;
};
MyListenerMap_Quotes& QuoteListeners();
