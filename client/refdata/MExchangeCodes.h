// The exchanges and their one-byte codes. Exchanges that the built-in table lacks get a code when they are first met.
#pragma once
#include "platform/core/include/Threads.h"

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct ExchangeCodeRow { // the built-in table, in code order
    uint16_t code;
    const char* abbreviation;
    const char* longName;
    uint16_t secondCode;
    uint16_t region;
    uint16_t number1 = 255;
    const char* secondAbbreviation = nullptr; // the same as the first
};
std::span<const ExchangeCodeRow> BuiltInExchanges();
const ExchangeCodeRow* FindBuiltInExchange(uint16_t code); // null for a code given at run time

constexpr uint16_t kUnknownExchange = 55; // answered for names that nobody knows

struct MExchangeCodeItem {
    uint16_t m_wSymbolCode = 0;
    uint16_t secondCode = 0;
    std::string abbreviation, secondAbbreviation, longName;
    uint16_t region = 0;
    uint16_t number1 = 255, number2 = 255; // carried for readers outside
};

class MExchangeCodes {
public:
    MExchangeCodes();
    const MExchangeCodeItem* FindByName(std::string_view name) const; // in any case of letters
    const MExchangeCodeItem* FindByCode(uint16_t code) const;
    uint16_t ExgCodeFromExgName(const char* name) const; // 55 when unknown
    std::string ExgCodeToAbbr(uint16_t code) const;
    uint16_t GetRegion(uint16_t code) const;
    uint16_t IndexOfCode(uint16_t code) const;
    uint16_t GetExgCode(const char* internalSymbol) const;
    // Gives a new exchange the next free code; once there are none left, kUnknownExchange.
    uint16_t EnsureExchangePresence(const char* name, uint16_t number1, uint16_t number2);

    bool UserSymbolToInternalSymbol(const char* user, std::string& internal);
    std::string InternalSymbolToUserSymbol(const char* internal) const;
    void ToStringArray(std::vector<std::string>& lines) const;

private:
    MExchangeCodeItem* Place(uint16_t code, const char* name);

    mutable CCriticalSection m_section;
    std::array<std::unique_ptr<MExchangeCodeItem>, 256> m_items;
    std::unordered_map<std::string, MExchangeCodeItem*> m_names; // in capitals
    uint16_t m_nNext = 0;
};
