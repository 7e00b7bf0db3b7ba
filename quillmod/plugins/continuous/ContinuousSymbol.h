// Symbols that name a position in the chain of a futures root, like "ES 1!" and "CL 2!-CME".
#pragma once
#include <optional>
#include <string_view>

struct ContinuousSymbol { // views into the text that was read
    std::string_view root, exchange;
    int position = 0; // 1 is the front contract
};

std::optional<ContinuousSymbol> ParseContinuousSymbol(std::string_view symbol);
bool IsContinuousSymbol(std::string_view symbol); // without "%", by which the servers choose the contract, or the "#" of settlements

enum class ContractFormat { MonthFirst = 0, YearFirst = 1 }; // "ES H9" or "ES 9H"
ContractFormat ContractFormatOf(std::string_view contract);
