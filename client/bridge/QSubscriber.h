// Requests of the in-process server that wait for a quote adapter.
#pragma once
#include "client/include/Ids.h"
#include "platform/core/include/Threads.h"

#include <memory>
#include <string>
#include <vector>

class MyQuoteListener;

struct QSubscriber {
    enum Kind { SymbolInfo = 0, Snapshot = 1 };
    int kind = SymbolInfo;
    uint8_t m_hUpdate = 0;
    uint8_t m_yDelayedInverted = 0;
    ServerKey m_eaServerSymbol = 0;
    uint8_t chunkMask = 0;
    MyQuoteListener* m_pMyQuoteListener = nullptr;
    std::string m_szCreationEvent;
    bool m_bOperatorExpectsTics = false;
    OpId m_pOperator = 0;  // may be 0 for symbol information
    std::string requested; // the symbol exactly as it was sent; the answer repeats it

    std::string Dump() const;
};

class QSubscriberArray {
public:
    explicit QSubscriberArray(MyQuoteListener* owner) : m_owner(owner) {}
    void Add(std::unique_ptr<QSubscriber> subscriber);
    bool AddUnique(std::unique_ptr<QSubscriber> subscriber); // false when that operator waits already
    std::unique_ptr<QSubscriber> PopFront();
    QSubscriber* Front();
    QSubscriber* GetAt(int i);
    int GetCount();
    void Clear();
    void MoveTo(QSubscriberArray& other);
    MyQuoteListener* GetOwner() const { return m_owner; }

private:
    CCriticalSection m_section;
    MyQuoteListener* m_owner;
    std::vector<std::unique_ptr<QSubscriber>> m_subscribers;
};
