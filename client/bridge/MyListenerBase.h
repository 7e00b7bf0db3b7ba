// An adapter subscribes one symbol at the data-manager library and answers the in-process server's requests from it. Everything here
// runs on the GUI thread, also the library's callbacks, which may come inside Subscribe.
#pragma once
#include "ECommon/ETime.h"
#include "client/include/Ids.h"

#include <string>
#include <vector>

class MyListener {
public:
    MyListener(std::string symbol, ServerKey key, OpId op, std::string description);
    virtual ~MyListener() = default; // the derived class unsubscribes in its own
    MyListener(const MyListener&) = delete;
    MyListener& operator=(const MyListener&) = delete;

    virtual void Subscribe() = 0; // while there is no data manager it waits, and the next timer step tries again
    virtual void Unsubscribe() = 0;
    virtual void OnHalt() { Unsubscribe(); } // nobody wants live data of its key any more
    virtual void Refresh() = 0;              // sends what it has once more
    virtual void OnTimer(uint32_t /*clock*/) {}
    virtual void Dump(std::vector<std::string>& lines) const;
    virtual bool IsSubscribed() const = 0;

    const std::string& GetSymbol() const { return m_symbol; } // without its exchange code
    const std::string& GetKeyText() const { return m_keyText; }
    void SetKeyText(const std::string& key) { m_keyText = key; }
    ServerKey GetServerKey() const { return m_serverKey; }
    void SetServerKey(ServerKey key) { m_serverKey = key; }
    OpId GetOperator() const { return m_operator; } // 0: serves several
    void AddDescription(const std::string& line) { m_description.push_back(line); }
    void Touch();
    bool IsIdle(uint32_t clock) const { return clock - m_lastActivity > kIdleMs; }

protected:
    static constexpr uint32_t kIdleMs = 5 * 60 * 1000;
    std::string m_symbol, m_keyText;
    ServerKey m_serverKey;
    OpId m_operator;
    bool m_delayed = false;
    bool m_createdByServer = true;
    bool m_waitsForDataManager = false;
    uint32_t m_lastActivity = 0; // clock
    std::vector<std::string> m_description;
};

// With the listener interface of its family and the requests that wait for an answer.
template <class Interface, class Request> class MyListenerBase : public MyListener, public Interface {
public:
    using MyListener::MyListener;
    void AddRequest(const Request& request) {
        m_waiting.push_back(request);
        Touch();
    }

protected:
    std::vector<Request> m_waiting;
};
