// The 32-bit keys by which messages name symbols: those the Arkwell servers give, and those the library gives for the local service.
#pragma once
#include "client/include/Ids.h"
#include "client/refdata/StringDictionary.h"
#include "platform/core/include/Threads.h"

#include <functional>
#include <unordered_map>
#include <vector>

// Text -> number, with a default for texts that are not in it. Place 0 holds the default.
class EMap_ulong {
public:
    explicit EMap_ulong(uint32_t defaultValue);
    void Set(const char* text, uint32_t value); // null or "" sets the default
    uint32_t Get(const char* text) const;
    std::string GetKey(uint32_t index) const;
    uint32_t GetValueAt(uint32_t index) const;
    uint32_t GetCount() const; // the default's place included
    void RemoveAll();

private:
    mutable CCriticalSection m_section;
    TextTable m_texts;
    std::vector<uint32_t> m_values;
};

// Symbols are internal ones (exchange code, then the symbol) and never begin with "="; empty ones are ignored. Safe for all threads.
class UxServerKeys {
public:
    // What a dump adds about a symbol and its key.
    using Describe = std::function<std::string(const std::string& symbol, ServerKey key)>;

    ServerKey Get(const char* symbol) const;                     // the remote key goes first; 0: none
    ServerKey GetZentrikKey(const char* text);                   // a local key for a requested symbol, before its information is there
    ServerKey AddZentrikAtom(const char* symbol, ServerKey key); // key 0: a new one; answers the key that the symbol has now
    void Set(const char* symbol, ServerKey key, bool remoteOnly);
    const char* GetSymbol(ServerKey key) const; // null when unknown; the text lasts
    bool HasRemoteKey(ServerKey key) const;
    bool HasLocalKey(ServerKey key) const;
    void RemoveAllRemote();
    void RemoveAll();
    std::string Dump(const Describe& describe) const;

private:
    struct Keys { // of one service, without the flag
        EMap_ulong keys{0};
        std::unordered_map<ServerKey, SymbolHandle> symbols;
        void Set(const char* symbol, ServerKey key);
        void RemoveAll();
    };
    mutable CCriticalSection m_section;
    Keys m_remote, m_local;
    StringDictionary m_localNumbers;
};
