// Requests of the in-process server that wait for a quote adapter.
#pragma once
#include "client/include/Ids.h"
#include "platform/core/include/Threads.h"

#include <deque>
#include <memory>
#include <string>

class MyListener;
class MyQuoteListener;
class OperatorMgr;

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

    std::string Dump(const OperatorMgr& operators) const;
};

class QSubscriberArray {
public:
    explicit QSubscriberArray(MyListener& owner) : m_owner(owner) {}
    // An owner without a server key takes that of the subscriber.
    void Add(std::unique_ptr<QSubscriber> subscriber);
    bool AddUnique(std::unique_ptr<QSubscriber> subscriber); // false when that operator waits already
    std::unique_ptr<QSubscriber> PopFront();
    QSubscriber* Front() { return GetAt(0); }
    QSubscriber* GetAt(int i);
    int GetCount();
    void Clear();

private:
    CCriticalSection m_section;
    MyListener& m_owner;
    std::deque<std::unique_ptr<QSubscriber>> m_subscribers;
};
