// The session's small maps about symbols. All are safe for all threads.
#pragma once
#include "client/refdata/EAtomTable.h"
#include "client/refdata/UxServerKeys.h"

#include <unordered_set>

// Text -> text with numbered keys, kept in <base>.KEY and <base>.STR. Texts that it answers last as long as the map.
class EMapStrToStr {
public:
    explicit EMapStrToStr(const char* defaultValue = nullptr); // for the empty key
    uint32_t SetString(const char* key, const char* value);    // answers the key's number; 0 when the key is too long for the file
    const char* GetString(const char* key) const;              // null: none
    const char* GetStringByNumber(uint32_t number) const;
    uint32_t FindKey(const char* key, bool add);
    std::string GetKeyByNumber(uint32_t number) const;
    uint32_t GetCount() const; // numbers 0 to count - 1 have been given
    void Clear();              // all but the empty key's value
    [[nodiscard]] bool Save(const std::string& base);
    bool Load(const std::string& base); // empties the map when anything fails

protected:
    virtual ~EMapStrToStr() = default;
    virtual bool IsSaved(const char* /*value*/) const { return true; } // else its key goes without value

private:
    int ReadFiles(const std::string& base); // 0, or where it failed

    mutable CCriticalSection m_section;
    mutable EAtomTable m_keys{EAtomTable::kLongestSaved};
    TextTable m_texts;
    std::vector<const char*> m_values; // by the key's number
};

// Symbol text as users and servers write it -> official symbol.
class MyMapOfficialSymbols final : public EMapStrToStr {
public:
    uint32_t SetString(const char* key, const char* official); // reports one that doesn't begin with "="
    void ForgetOptions(); // a split gives their names by month and strike to others, and so does the next year
    void Dump(std::vector<std::string>& lines) const;

private:
    bool IsSaved(const char* official) const override; // a code given at run time means another exchange tomorrow
};

class MyMapOfficialSymbolToDelay {
public:
    uint32_t Get(const char* symbol) const; // the Zentrik value carries kLocalServiceFlag
    void Set(const char* symbol, uint32_t value, bool fromServer);
    void Clear();

private:
    EMap_ulong m_arkwell{0}, m_zentrik{0};
};

// Official symbol without its "=" -> text of its trading hours.
class MyMapSessionInfo {
public:
    std::string Get(const std::string& officialSymbol) const;
    void Set(const std::string& officialSymbol, const std::string& sessions);

private:
    mutable CCriticalSection m_section;
    std::unordered_set<std::string> m_texts; // each has kilobytes, and thousands of symbols share it
    std::unordered_map<std::string, std::string_view> m_items;
};
