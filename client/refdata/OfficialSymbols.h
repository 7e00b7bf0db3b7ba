// The session's small maps about symbols. All are safe for all threads.
#pragma once
#include "client/refdata/UxServerKeys.h"

#include <optional>

// Text -> text with numbered keys, kept in <base>.KEY and <base>.STR.
class EMapStrToStr {
public:
    explicit EMapStrToStr(const char* defaultValue = nullptr);
    uint32_t SetString(const char* key, const char* value); // answers the key's number
    const char* GetString(const char* key) const;           // null: none
    const char* GetStringByNumber(uint32_t number) const;
    uint32_t FindKey(const char* key, bool add);
    const char* GetKeyByNumber(uint32_t number) const;
    uint32_t GetCount() const;
    void Clear();
    bool Save(const std::string& base);
    bool Load(const std::string& base); // empties the map when anything fails

protected:
    mutable CCriticalSection m_section;

private:
    mutable EAtomTable m_keys;
    std::deque<std::optional<std::string>> m_values;
};

// Symbol text as users and servers write it -> official symbol.
class MyMapOfficialSymbols : public EMapStrToStr {
public:
    uint32_t SetString(const char* key, const char* official); // reports one that doesn't begin with "="
    bool Save(const std::string& base);                        // entries whose exchange code was given at run time go without value
    void Dump(std::vector<std::string>& lines) const;
};

class MyMapOfficialSymbolToDelay {
public:
    uint32_t Get(const char* symbol) const; // the Zentrik value carries kLocalServiceFlag
    void Set(const char* symbol, uint32_t value, bool fromServer);
    void Clear();

private:
    mutable CCriticalSection m_section;
    EMap_ulong m_arkwell{0}, m_zentrik{0};
};

// Official symbol without its "=" -> text of its trading hours.
class MyMapSessionInfo {
public:
    std::string Get(const std::string& officialSymbol) const;
    void Set(const std::string& officialSymbol, const std::string& sessions);

private:
    mutable CCriticalSection m_section;
    std::unordered_map<std::string, std::string> m_items;
};

class MyMapDWordToPtr {
public:
    void Set(uint32_t key, void* pointer);
    void* Get(uint32_t key) const;

private:
    mutable CCriticalSection m_section;
    std::unordered_map<uint32_t, void*> m_items;
};
