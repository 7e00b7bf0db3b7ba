// The 32-bit keys by which messages name symbols: those the Arkwell servers give, and those the library gives for the local service.
#pragma once
#include "client/include/Ids.h"
#include "client/refdata/EAtomTable.h"
#include "client/refdata/StringDictionary.h"

#include <unordered_map>
#include <vector>

// Text -> number, with a default for texts that are not in it.
class EMap_ulong {
public:
    explicit EMap_ulong(uint32_t defaultValue);
    bool Set(const char* text, uint32_t value); // null or "" sets the default
    uint32_t Get(const char* text) const;
    const char* GetKey(uint32_t index) const;
    uint32_t GetValueAt(uint32_t index) const;
    uint32_t GetCount() const; // the default's place 0 included
    void RemoveAll();

private:
    mutable CCriticalSection m_section;
    mutable EAtomTable m_atoms;
    std::vector<uint32_t> m_values;
};

// Symbols are internal ones (exchange code, then the symbol) and never begin with "="; empty ones are ignored. Safe for all threads.
class UxServerKeys {
public:
    UxServerKeys();
    ServerKey Get(const char* symbol) const;                     // the remote key goes first; 0: none
    ServerKey GetZentrikKey(const char* text);                   // a local key for a requested symbol, before its information is there
    ServerKey AddZentrikAtom(const char* symbol, ServerKey key); // key 0: a new one; answers the key that the symbol has now
    void Set(const char* symbol, ServerKey key, bool remoteOnly);
    const char* GetSymbol(ServerKey key) const; // null when unknown
    bool HasRemoteKey(ServerKey key) const;
    bool HasLocalKey(ServerKey key) const;
    void RemoveAllRemote();
    void RemoveAll();
    std::string Dump() const;

private:
    mutable CCriticalSection m_section;
    EMap_ulong m_remoteKeys{0}, m_localKeys{0}; // local keys without their flag
    StringDictionary m_localNumbers;
    std::unordered_map<ServerKey, uint32_t> m_remoteSymbols, m_localSymbols; // key -> position in the map above
};
