// Requests for data, to the service that the symbol's key names. Remote ones leave one after another at the pace the servers expect;
// what finds no room waits here and goes with the next timer step.
#pragma once
#include "client/operators/SessionServices.h"

#include <deque>
#include <unordered_map>

class KwoMain;

class Requests {
public:
    explicit Requests(KwoMain& session) : m_session(session) {}
    ~Requests() { EndPause(); }
    Requests(const Requests&) = delete;
    Requests& operator=(const Requests&) = delete;

    bool RqSnapshot(SymbolHandle symbol, const Operator& op, bool delayed, uint8_t chunks);
    bool RqLevelII(SymbolHandle symbol, const Operator& op, bool marketMakers);
    bool RqDBMsgs(const HistoryQuery& query, const Operator& op);
    bool RqSymbolSet(uint8_t setType, const char* argument, const Operator& op);
    void RqMMNames(const Operator& op, std::span<const uint16_t> ids);
    bool Halt(ServerKey key, int list);                                     // nobody wants that key's data any more
    bool Send(std::vector<uint8_t> packet, bool local, uint32_t pause = 0); // false when that service is not logged on
    void OnTimer();
    void OnLoggedOn();

private:
    struct Waiting {
        std::vector<uint8_t> packet;
        bool local;
        uint32_t pause; // ms after it
    };
    struct Target { // where a symbol's requests go
        ServerKey key = 0;
        bool local = false;
        std::string symbol; // with its mark, when the service has no key for it yet
    };
    Target FindTarget(SymbolHandle symbol) const;
    void SendQueued();
    void EndPause();

    KwoMain& m_session;
    std::deque<Waiting> m_queues[2]; // remote, local
    std::deque<Waiting> m_untilLogon;
    std::unordered_map<uint16_t, uint32_t> m_namesAsked; // market maker -> clock
    uint32_t m_nextSend = 0;                             // clock
    UINT m_timer = 0;
};
