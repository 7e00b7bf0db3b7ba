// The forms of symbol texts, from "$SPX" to "GC Z8C1200", taken apart.
#pragma once
#include "platform/core/include/Calendar.h" // FuturesMonthOf

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

enum SymbolKind {
    kSymbolIndex = 1,         // $SPX
    kSymbolPlain = 2,         // IBM, IBM.TO, IBM-NYSE
    kSymbolDatedOption = 3,   // O:IBM 08A100
    kSymbolOption = 4,        // IBM AB, IBM JAN100C
    kSymbolChain = 5,         // GC *F, GC *FO, GC *S
    kSymbolListNumber = 6,    // GC 5!
    kSymbolListName = 7,      // GC #NAME
    kSymbolForex = 8,         // EUR A0-FX
    kSymbolCode = 9,          // ROOT TEXT-PX
    kSymbolFuture = 10,       // GC Z8, GC 8Z
    kSymbolSpread = 11,       // GC Z8:H9:M9
    kSymbolFutureOption = 12, // GC Z8C1200
    kSymbolContinuous = 13    // GC C1
};

enum OptionSide { kPut = 1, kCall = 2 };

struct PlainParts {
    std::string qualifier, exchange;
};

struct OptionParts {
    int month = 0, side = 0;
    char strikeLetter = 0;
    float strike = 0;
    int year = 0; // as written, 0 when the form has none

    int GetMonth() const { return month; }
    int GetSide() const { return side; }
    float GetStrike() const { return strike; }
};

struct ChainParts {
    std::string name; // "F", "FO", "S"; the digit or name of a list
    std::string exchange, suffix;
};

struct ForexParts {
    std::string currency, first, second;
    std::string type;   // "FX" or "PM"
    std::string source; // behind "@"
    char letter = '?';
    int number = -1;
};

struct CodeParts {
    std::string middle, code;
};

struct FuturesParts {
    std::string suffix, exchange;
    int day = 0, month = 0, year = 0; // as written
    int yearDigits = 0;
    std::vector<std::string> legs; // of a spread
    float strike = 0;              // both of an option on a future
    int side = 0;

    int GetDay() const { return day; }
    int GetMonth() const { return month; }
    int GetYear() const; // the full year, resolved by today's date
};

struct ContinuousParts {
    std::string exchange;
    char letter = '?';
    int number = -1;
};

class ParsedSymbol {
public:
    using Parts = std::variant<PlainParts, OptionParts, ChainParts, ForexParts, CodeParts, FuturesParts, ContinuousParts>;

    std::string text, root;
    std::string second; // the exchange or suffix part
    int kind = 0;
    Parts parts;

    int GetKind() const { return kind; }
    const OptionParts* GetOptionParts() const { return std::get_if<OptionParts>(&parts); }
    const FuturesParts* GetFuturesParts() const { return kind == kSymbolFuture ? std::get_if<FuturesParts>(&parts) : nullptr; }
};

// `form` 0 tries every form; 1 to 8 only one group: 1 index, 2 plain, 3 dated option, 4 option, 5 futures, chains and lists,
// 6 option on a future, 7 forex, 8 code.
std::optional<ParsedSymbol> ParseSymbol(std::string_view text, int form = 0);

int OptionMonthOf(char letter); // A to L calls, M to X puts; 0 for another letter
char OptionSideOf(char letter); // 'C', 'P' or 0
int ResolveYear(int month, int year);

bool IsFuturesSymbolExpired(std::string_view text);
bool IsParsedOptionSymbol(std::string_view text); // a dated option or an option on a future
bool IsOptionName(std::string_view text);         // a root, a blank, then the like of JAN100C
std::string StockOfOption(std::string_view text); // under all its names; "" for what is no option on a stock or index
std::string DatedOption(std::string_view root, int year, int month, double strike, OptionSide side); // "O:IBM 27A107.5"
std::string DatedOptionOf(std::string_view name); // that for "IBM JAN107C"; any other text, also "IBM AT", stays as it is
int YearOfNextOption(int month); // that a month without a year means: the next one whose options still trade, up to the third Friday
