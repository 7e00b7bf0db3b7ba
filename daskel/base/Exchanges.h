// The exchanges that the program knows, and what the name of a list asks for.
#pragma once
#include "daskel/base/Kinds.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ExchangeEntry {
    std::string_view name;
    char letter = 0;
    int number = 0; // of its service
    std::string_view allName;
    SymbolKind symbolKind = kStock;
    std::string_view description;
};
std::span<const ExchangeEntry> ExchangeEntries();

// What the reference tables add to them, and go before them.
struct ExchangeCode {
    std::string name;
    char letter = 0, listingLetter = 0;
};
void SetExchangeCodes(std::vector<ExchangeCode> codes);

enum class ExchangeTable { Exchanges = 1, Listing = 2 };
constexpr char kIndexExchange = '@', kNoOwnExchange = '_';

std::string_view GetExchangeName(char letter, ExchangeTable table = ExchangeTable::Exchanges);  // the letter itself when it is unknown
char ExchangeNameToCode(std::string_view name, ExchangeTable table = ExchangeTable::Exchanges); // a blank when it is unknown
std::string_view GetAllListNameForExchange(char letter);
std::string_view GetAllListName(int recordKind); // empty for kinds without a list
std::optional<int> GetExchangeServiceNumber(char letter);
bool HasExchangeEntitlement(char letter, std::string_view serviceFlags1, std::string_view serviceFlags2);

// clang-format off
enum class ListType {
    None = 0, Futures = 50, FutureOptions, CurrencyOptions, Indices, MutualFunds, MoneyFunds, StockOptions, Stocks, Sport, Headlines, Files,
    Gainers, NewsAlerts, Pass, NewsStories, FutureChain, FutureOptionChain, SpreadChain, OtherOptionChain, IndexOptionChain, OptionChain,
    RegionalChain, Exchange
};
// clang-format on
ListType GetListType(std::string_view name);
SymbolKind GetListTypeSymbolKind(std::string_view name); // kNoSymbol for lists without records

// The exchanges that a list's name asks for; without any, all.
struct ListExchanges {
    char letter = 0;
    std::vector<std::string> parts;
    bool Accepts(char exchange) const;
};
ListExchanges GetListExgFromName(std::string_view name);
std::string GetNewsCategoryMask(std::string_view name);

// Service texts: ten groups of eight flags "0" or "1".
constexpr int kServicesPerText = 80;
bool CheckServiceFlagsText(std::string_view text);
uint32_t ReadServiceBits(std::string_view text, int start, int count = 1); // counted from 0
const std::string& AllServicesText();
