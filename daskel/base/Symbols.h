// What the text of a symbol tells: its kind, its parts, and the wildcards under which it is also delivered.
// The root is what stands before the first blank, "=" or "-"; the dash part runs from the last "-" to "=".
#pragma once
#include "daskel/base/Kinds.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

SymbolKind GetSymbolKind(std::string_view text); // of any request text; the finer forms are folded
SymbolKind ClassifySymbolText(std::string_view text);
SymbolKind ClassifySymbolWithExchange(std::string_view text);
struct RecordLetters {
    char letter = 0, subType = 0; // the letter is 0 for a kind without records
};
RecordLetters KindToRecordLetters(std::string_view symbol, int kind);

std::string CanonicalSymbol(std::string_view text);
std::string NormalizeSymbol(std::string_view text); // empty when the text names nothing
bool IsNormalSymbol(std::string_view text);         // true only when NormalizeSymbol would change nothing; quick
std::string_view GetSymbolWord(std::string_view text, bool last);
std::string_view GetSecondWord(std::string_view text); // all behind the first blanks
std::string_view GetSymbolRoot(std::string_view symbol);
std::string_view GetExchangeSuffix(std::string_view symbol);
char GetRegionalSuffix(std::string_view symbol);
char GetStrikeCode(std::string_view symbol); // 0 for all but "IBM AT" and "IBM A@"
std::string MaskStrikeCode(std::string_view symbol);

std::string MakeRootSymbol(std::string_view symbol);
std::string MakeSuffixedChainWildcard(std::string_view symbol, int recordKind);
std::string MakeChainWildcard(std::string_view symbol, int recordKind, int form); // form 2: the options' second wildcard
std::string MakeChainListSymbol(char exchange, std::string_view symbol, int recordKind);
bool AcceptsDerivedForms(std::string_view symbol, int recordKind);

int GetMonthFromText(std::string_view text);  // 1 to 12 by a month's name, else 0
int GetYearAfterMonth(std::string_view text); // JAN2007
char GetCodeLetterOfText(std::string_view contract);
int GetNumberOfText(std::string_view contract); // its year; 1 when it names none
char MapOptionCodeLetter(char letter, int recordKind);
std::string MonthCodeToText(char letter, int symbolKind);

// IBM 08A100=3
struct OptionSymbol {
    std::string root, rootWithSuffix;
    int year = 0;
    char monthCode = 0;
    bool call = false;
    double strike = 0;
    int exchangeDigit = 0;
};
std::optional<OptionSymbol> ParseOptionSymbol(std::string_view symbol);

bool IsCountedSymbol(std::string_view symbol);  // false for lists, commands and the program's own symbols
bool IsOrdinarySymbol(std::string_view symbol); // no list
int CheckSymbolRights(std::string_view symbol, int level);
std::span<const std::string_view> InternalSymbolTable();
std::string_view SnapshotRequestForm(std::string_view request);
std::string RequestableFileRule(std::string_view text); // the plain name of a table file; empty when it is refused
std::string AppendBracedList(std::string_view symbol, const std::vector<std::string>& items);
std::vector<std::string> SplitBracedList(std::string& symbol); // cuts the list off the symbol
