// Collects the contracts of one chain request and answers with those that its filter lets through. It ends with the answer.
#pragma once
#include "client/bridge/ChainFilter.h"
#include "client/bridge/MyListenerMap.h"
#include "quillmod/include/IChain.h"

#include <map>

class MyChainListener : public MyListener, public IChainListener {
public:
    MyChainListener(uint8_t setType, const std::string& argument, OpId op, const std::string& description);
    ~MyChainListener() override { Unsubscribe(); }

    void Subscribe() override;
    void Unsubscribe() override;
    void Refresh() override {}
    void OnTimer(uint32_t clock) override;
    bool IsSubscribed() const override { return m_chain != nullptr; }

    IQuoteListener* OnChainItemQuote(IChain* chain, IChainItem* item, IQuote* quote) override;
    void OnChainItem(IChain* chain, IChainItem* item) override;
    void OnChainComplete(IChain*) override { Answer(); }
    void OnChainError(IChain*, const char*) override { Answer(); }

private:
    void Answer();
    void KeepWantedFuture();

    const uint8_t m_setType;
    int m_kind;      // as the data manager counts them
    int m_place = 0; // of the one future whose options are wanted, from 1; 0: all
    int m_month = 0; // its expiry / 100, when it is known by that
    const ChainFilter m_filter;
    IChain* m_chain = nullptr;
    std::vector<ChainContract> m_contracts;
    uint32_t m_asked = 0; // clock
    bool m_answered = false;
};
MyListenerMap<MyChainListener>& ChainListeners();
std::map<std::string, std::vector<std::string>>& ChainStore(); // the last answer for each root and kind, for the session's dump

// To an operator, in packets of a bearable size. The last one closes the list, also an empty one.
void SendSymbolList(uint8_t setType, OpId op, const std::vector<std::string>& symbols);
