#include "client/refdata/UxServerKeys.h"

#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

EMap_ulong::EMap_ulong(uint32_t defaultValue) : m_values{defaultValue} { m_texts.Add(""); }

void EMap_ulong::Set(const char* text, uint32_t value) {
    const CSingleLock lock(m_section);
    const uint32_t index = m_texts.Add(text ? text : "");
    if (index >= m_values.size()) m_values.resize(index + 1);
    m_values[index] = value;
}

uint32_t EMap_ulong::Get(const char* text) const {
    const CSingleLock lock(m_section);
    const uint32_t index = m_texts.Find(text ? text : "");
    return m_values[index == TextTable::kNone ? 0 : index];
}

std::string EMap_ulong::GetKey(uint32_t index) const {
    const CSingleLock lock(m_section);
    const char* text = m_texts.Get(index);
    return text ? text : "";
}

uint32_t EMap_ulong::GetValueAt(uint32_t index) const {
    const CSingleLock lock(m_section);
    return index < m_values.size() ? m_values[index] : 0;
}

uint32_t EMap_ulong::GetCount() const {
    const CSingleLock lock(m_section);
    return uint32_t(m_values.size());
}

void EMap_ulong::RemoveAll() {
    const CSingleLock lock(m_section);
    m_texts.Clear();
    m_texts.Add("");
    m_values.resize(1);
}

void UxServerKeys::Keys::Set(const char* symbol, ServerKey key) {
    const SymbolHandle handle = TheRefData().atoms.Add(symbol);
    const auto before = symbols.find(keys.Get(symbol));
    if (before != symbols.end() && before->second == handle) symbols.erase(before);
    keys.Set(symbol, key);
    if (key) symbols[key] = handle;
}

void UxServerKeys::Keys::RemoveAll() {
    keys.RemoveAll();
    symbols.clear();
}

ServerKey UxServerKeys::Get(const char* symbol) const {
    if (!symbol || !*symbol) return 0;
    const CSingleLock lock(m_section);
    if (const ServerKey remote = m_remote.keys.Get(symbol)) return remote;
    const ServerKey local = m_local.keys.Get(symbol);
    return local ? local | kLocalServiceFlag : 0;
}

ServerKey UxServerKeys::GetZentrikKey(const char* text) { return m_localNumbers.GetId(text ? text : "", true) | kLocalServiceFlag; }

ServerKey UxServerKeys::AddZentrikAtom(const char* symbol, ServerKey key) {
    if (!E_ASSERT(symbol && *symbol != '=') || !*symbol) return 0;
    const CSingleLock lock(m_section);
    if (const ServerKey remote = m_remote.keys.Get(symbol)) {
        E_ASSERT(!"a symbol of the Arkwell service");
        return remote;
    }
    if (Globals().m_bPreAssignEaServerSymbols) E_ASSERT((key & kLocalServiceFlag) != 0);
    if (const ServerKey known = m_local.keys.Get(symbol)) return known | kLocalServiceFlag;
    if (!key) key = GetZentrikKey(symbol);
    m_local.Set(symbol, key & ~kLocalServiceFlag);
    return key | kLocalServiceFlag;
}

void UxServerKeys::Set(const char* symbol, ServerKey key, bool remoteOnly) {
    if (!E_ASSERT(symbol && *symbol != '=') || !*symbol) return;
    const bool local = key & kLocalServiceFlag;
    if (local && remoteOnly) {
        AfxMessageBox("Arkwell symbol had Zentrik mask set");
        return;
    }
    const CSingleLock lock(m_section);
    (local ? m_local : m_remote).Set(symbol, key & ~kLocalServiceFlag);
}

const char* UxServerKeys::GetSymbol(ServerKey key) const {
    const CSingleLock lock(m_section);
    const auto& symbols = (key & kLocalServiceFlag ? m_local : m_remote).symbols;
    const auto found = symbols.find(key & ~kLocalServiceFlag);
    return found == symbols.end() ? nullptr : TheRefData().atoms.GetString(found->second);
}

bool UxServerKeys::HasRemoteKey(ServerKey key) const {
    const CSingleLock lock(m_section);
    return m_remote.symbols.contains(key);
}

bool UxServerKeys::HasLocalKey(ServerKey key) const {
    const CSingleLock lock(m_section);
    return m_local.symbols.contains(key & ~kLocalServiceFlag);
}

void UxServerKeys::RemoveAllRemote() {
    const CSingleLock lock(m_section);
    m_remote.RemoveAll();
}

void UxServerKeys::RemoveAll() {
    const CSingleLock lock(m_section);
    m_remote.RemoveAll();
    m_local.RemoveAll();
}

std::string UxServerKeys::Dump(const Describe& describe) const {
    const CSingleLock lock(m_section);
    std::string text = "\n\nDUMP OF UXSERVERKEYS\n--------------------\n\r\nSymbols from Arkwell\r\n";
    for (uint32_t i = 1; i < m_remote.keys.GetCount(); ++i) {
        const ServerKey key = m_remote.keys.GetValueAt(i);
        const std::string symbol = m_remote.keys.GetKey(i);
        text += Format("\n%3d %08X '%s'\r\n", i, key, Symbology::InternalSymbolToText(symbol.c_str())) + describe(symbol, key);
    }
    text += "\r\nSymbols from Zentrik\r\n";
    for (uint32_t i = 1; i < m_local.keys.GetCount(); ++i) {
        const ServerKey stored = m_local.keys.GetValueAt(i), key = stored | kLocalServiceFlag;
        const std::string symbol = m_local.keys.GetKey(i);
        text += Format("\n%3d %08X %08X '%s'\r\n", i, stored, key, Symbology::InternalSymbolToText(symbol.c_str())) + describe(symbol, key);
    }
    return text;
}
