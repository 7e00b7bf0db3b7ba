// The kind of a symbol, told by its form alone.
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "formats/records/FieldIds.h"
#include "platform/core/include/Characters.h"

#include <algorithm>

namespace {

constexpr size_t kLongestText = 256, kLeastForeignSuffix = 3;

struct Mark {
    std::string_view text;
    SymbolKind kind;
};
constexpr Mark kRequestWords[] = {{"VESKCOMMAND_", kCommandWord}, {"MESSAGE_", kMessageName}, {"PASS_", kPassThrough},
                                  {"LIST_", kListRequest},        {"ALL_", kAllList},         {"DAILY_", kDailyRequest},
                                  {"TICK_", kTickRequest},        {"HL_", kHeadline}};
constexpr Mark kFileAndCommandWords[] = {{"FILE_", kFileName}, {"VESKCOMMAND_OPT", kOptionCommand}, {"VESKCOMMAND_SYM", kSymbolCommand}};
constexpr Mark kSecondWordMarks[] = {{"!", kForward},       {":", kSpread},       {"*FO", kFutureOption}, {"*S", kSpread},
                                     {"*O-", kIndexOption}, {"*O", kOtherOption}, {"-FX", kForexFuture},  {"-PM", kForexFuture}};
constexpr std::string_view kCashEndings[] = {"-CD", "-PX", "-CI", "-BA", "-FI", "-MM", "-GB", "-CE", "-CL"};

char At(std::string_view text, size_t index) { return index < text.size() ? text[index] : '\0'; }
bool IsPrintable(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; });
}
bool IsAllLetters(std::string_view text) { return std::ranges::all_of(text, IsLetter); }

SymbolKind ClassifyDollarSymbol(std::string_view symbol) {
    if (symbol.size() == 4 && Contains("ANOP", symbol[1]) && Contains("GLV", symbol[2]) && IsDigit(symbol[3])) return kGainer;
    if (symbol.starts_with("$DKCIDR_")) return kCorrection;
    if (Contains(symbol, " *O-")) return kIndexOption;
    return Contains(symbol, " *O") ? kOtherOption : kIndex;
}

bool HasCashEnding(std::string_view word) {
    return std::ranges::any_of(kCashEndings, [&](std::string_view ending) {
        const size_t at = word.find(ending);
        return at != std::string_view::npos && !IsLetter(At(word, at + ending.size()));
    });
}

// Z8, 08Z or 2008Z, and behind it the side and strike of an option.
SymbolKind ClassifyContract(std::string_view word) {
    constexpr size_t kMostYearDigits = 4;
    if (word.size() > 4 && AllDigits(word.substr(0, 4))) word.remove_prefix(2);
    if (AllDigits(word.substr(0, 2))) {
        if (!IsUpper(At(word, 2))) return kFuture;
        word.remove_prefix(1);
    }
    if (!(IsLetter(word[0]) && IsDigit(word[1])) && !(IsDigit(word[0]) && IsLetter(word[1]))) return kStock;
    if (word.size() < 4) return kFuture;
    size_t side = 2;
    while (side < 2 + kMostYearDigits && IsDigit(At(word, side))) ++side;
    return At(word, side) == 'P' || (At(word, side) == 'C' && IsDigit(At(word, side + 1))) ? kFutureOption : kFuture;
}

SymbolKind ClassifySecondWord(std::string_view word) {
    if (word.size() < 2) return word == "*" ? kStockOption : kStock;
    for (const Mark& mark : kSecondWordMarks)
        if (Contains(word, mark.text)) return mark.kind;
    if (HasCashEnding(word)) return kCashFuture;
    if (Contains(word, "*F")) return kFuture;
    if (Contains(word, '*')) return Contains(word, "=*") ? kAllRegionalOptions : kStockOption;
    if (word[0] == '#') return kFuture;
    if (!IsUpper(word[0]) || !(IsUpper(word[1]) || word[1] == '@')) return ClassifyContract(word);
    if (word.size() == 2) return kStockOption;
    return word.size() == 4 && word[2] == '=' && IsUpper(word[3]) ? kRegionalOption : kStock;
}

SymbolKind ClassifyOneWord(std::string_view symbol) {
    if (symbol.size() <= 2) return kStock;
    if (Contains(symbol, '=')) return GetRegionalSuffix(symbol) == '*' ? kAllRegionalStocks : kRegionalStock;
    if (symbol.size() != 5 && symbol.size() != 6) return kStock;
    if (symbol.size() == 6 && IsAllLetters(symbol.substr(0, 4)) && AllDigits(symbol.substr(4))) return kMutualFund;
    if (!symbol.ends_with('X') || !IsAllLetters(symbol)) return kStock;
    return symbol.ends_with("XX") ? kMoneyFund : kMutualFund;
}

SymbolKind ClassifySymbol(std::string_view symbol) {
    if (symbol.size() > 2 && symbol.starts_with("O:")) {
        if (!Contains(symbol, '=')) return kOtherOption;
        return GetRegionalSuffix(symbol) == '*' ? kAllRegionalOtherOptions : kRegionalOtherOption;
    }
    if (symbol[0] == '$') return ClassifyDollarSymbol(symbol);
    const std::string_view second = GetSecondWord(symbol);
    return second.empty() ? ClassifyOneWord(symbol) : ClassifySecondWord(second);
}

SymbolKind Folded(SymbolKind kind) {
    switch (kind) {
    case kRegionalStock:
    case kAllRegionalStocks:
    case kForeignStock: return kStock;
    case kRegionalOption:
    case kAllRegionalOptions: return kStockOption;
    case kCashFuture:
    case kForexFuture: return kFuture;
    case kForeignFutureOption: return kFutureOption;
    case kRegionalOtherOption:
    case kAllRegionalOtherOptions: return kOtherOption;
    default: return kind;
    }
}

} // namespace

SymbolKind ClassifySymbolText(std::string_view text) {
    if (text.empty() || !IsPrintable(text)) return kNoSymbol;
    for (const Mark& mark : kFileAndCommandWords)
        if (text.starts_with(mark.text)) return mark.kind;
    const std::string_view suffix = GetExchangeSuffix(text);
    if (suffix.size() >= kLeastForeignSuffix && text.ends_with(suffix) && !Contains(text, ' '))
        return suffix == "CANX" ? kMutualFund : kStock;
    return ClassifySymbol(text);
}

SymbolKind ClassifySymbolWithExchange(std::string_view text) {
    const SymbolKind kind = ClassifySymbolText(text);
    if (GetExchangeSuffix(text).size() < kLeastForeignSuffix) return kind;
    if (kind == kStock && !Contains(text, ' ')) return kForeignStock;
    if (kind == kFutureOption) return kForeignFutureOption;
    return kind == kOtherOption ? kIndexOption : kind;
}

SymbolKind GetSymbolKind(std::string_view text) {
    if (text.empty() || text.size() > kLongestText || !IsPrintable(text)) return kNoSymbol;
    if (text.starts_with("101,")) {
        const CLastRecType transaction = TextToLrt(text);
        const auto command = FindTypedField(transaction.FieldArea(), fields::Command);
        return command ? GetSymbolKind(command->Text()) : kCommandWord;
    }
    for (const Mark& mark : kRequestWords)
        if (text.starts_with(mark.text)) return mark.kind;
    if (Contains(text, '(')) return kFilteredChain;
    if (!GetSecondWord(text).empty() && GetSymbolWord(text, true).starts_with('*')) return kWildcardChain;
    return Folded(ClassifySymbolWithExchange(text));
}

RecordLetters KindToRecordLetters(std::string_view symbol, int kind) {
    const std::string_view suffix = GetExchangeSuffix(symbol);
    switch (kind) {
    case kStock:
    case kRegionalStock: return {'B', suffix.empty() || suffix == "CANX" ? '\0' : 'Z'};
    case kForeignStock: return {'B', 'Z'};
    case kFuture: return {'H'};
    case kCashFuture: return {'H', 'G'};
    case kForexFuture: return {'H', 'F'};
    case kFutureOption:
    case kForeignFutureOption: return {'I'};
    case kIndex: return {'A'};
    case kMutualFund: return {'K'};
    case kMoneyFund: return {'L'};
    case kGainer: return {'U'};
    case kStockOption:
    case kRegionalOption:
    case kIndexOption:
    case kOtherOption:
    case kRegionalOtherOption: return {'G'};
    case kCorrection: return {'X'};
    case kSpread: return {'Y'};
    default: return {};
    }
}
