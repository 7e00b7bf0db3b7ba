// What the session knows about symbols, and the lookups that are under way.
#pragma once
#include "client/operators/SessionServices.h"
#include "client/transport/Messages.h"

#include <deque>
#include <unordered_map>
#include <unordered_set>

struct SymbolRecord {
    SymbolHandle handle = 0;
    ServerKey key = 0;
    std::string internal, title;
    uint8_t delayMinutes = 0;
    bool delayKnown = false;
    uint16_t currencyCode = 0, categoryCode = 0;
    std::vector<uint16_t> exchanges;
    uint16_t sessionId = 0; // of the trading hours, once found
};

class KwoMain;

class SymbolBook {
public:
    explicit SymbolBook(KwoMain& session) : m_session(session) {}

    SymbolHandle GetEASymbol(const char* text, uint8_t* delayed, Operator* notify);
    void OnSymbolInfo(const SymbolInfoAnswer& answer);
    void OnLoggedOn();            // lookups that waited for a connection or for the data manager go out
    void ForgetRemoteKeys();      // asked for again with the next logon, like what got no answer
    void OnTimer(uint32_t clock); // asks again after 30 s, forgets bad symbols in time

    bool IsLocal(const std::string& text) const; // which service knows it
    const SymbolRecord* Find(SymbolHandle symbol) const;
    bool GetSymbolText(SymbolHandle symbol, std::string& text, bool mark) const;
    bool GetSymbolTitle(SymbolHandle symbol, std::string& text) const;
    bool GetSymbolExpr(SymbolHandle symbol, std::string& text, bool regionalPrefix, uint8_t* delayed) const;
    uint16_t GetSessionInfoID(SymbolHandle symbol);
    std::string MapOfficialSymbol(const char* text) const;
    std::string ListOfficialSymbols(const std::string& symbol, ServerKey key, bool multiLine) const;
    void DumpSessions(std::vector<std::string>& lines) const; // which trading hours each symbol has

    bool m_metOpenLookup = false; // set whenever a symbol has to be looked up first; cleared by whoever wants to know

private:
    struct Waiting {
        OpId op;
        std::string text;
        bool delayed;
    };
    struct Lookup { // of one text in the service's form, in which answers repeat it
        std::string text;
        uint32_t sent = 0;              // clock; 0: not yet
        std::vector<std::string> asked; // as users write it
        std::vector<Waiting> waiting;
    };
    struct Sent {
        uint32_t clock;
        std::string text;
    };
    void SendLookup(Lookup& lookup);
    void ForgetEnded(Lookup& lookup) const;
    void StartLookup(const std::string& text, bool delayed, Operator* notify);
    void NoteNotFound(const std::string& symbol) const;
    void TellNotFound(const std::string& text, bool delayed, OpId op);

    KwoMain& m_session;
    std::unordered_map<SymbolHandle, SymbolRecord> m_symbols;
    std::unordered_map<std::string, Lookup> m_lookups;      // by the text that is asked for
    std::deque<Sent> m_sent;                                // the oldest first; most of them have been answered
    bool m_hasUnsent = false;                               // some could not be sent at the last try
    std::unordered_map<std::string, uint32_t> m_badSymbols; // with the clock of the answer
};
