#include "outside/tolbrin/QuoteText.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {
namespace {

constexpr std::string_view kList = "LIST_", kCommand = "VESKCOMMAND_OPT(", kTransaction = "101,";

// What stands between the marks; both and all between them leave the text.
std::string Cut(std::string& text, char open, char close) {
    const size_t start = text.find(open);
    if (start == text.npos) return "";
    const size_t end = std::min(text.find(close, start), text.size());
    const std::string inside = text.substr(start + 1, end - start - 1);
    text = TrimRight(text.substr(0, start)) + (end < text.size() ? text.substr(end + 1) : "");
    return inside;
}

std::string ContractCode(const std::string& month) { // DEC2016
    const int number = month.size() == 7 ? MonthOfUpperName(month.substr(0, 3)) : 0;
    return number ? std::string{kFuturesMonthLetters[size_t(number - 1)], month.back()} : "";
}

bool IsPosition(const std::string& text) {
    const size_t mark = text.find('!'), blank = text.find(' ');
    return mark != text.npos && blank != text.npos && blank + 1 < mark
           && AllDigits(std::string_view(text).substr(blank + 1, mark - blank - 1));
}

} // namespace

QuoteText::QuoteText(std::string_view all) {
    std::string text(all);
    if (text.starts_with(kTransaction)) { // goes out as it is; a password in it may hold any sign
        symbol = key = text;
        return;
    }
    if (text.starts_with(kCommand) && text.ends_with(')')) {
        key = text;
        symbol = text.substr(kCommand.size(), text.size() - kCommand.size() - 1);
        kind = symbol.starts_with("L2S_") ? OptionName : symbol.starts_with('%') ? PositionName : Roots;
        if (kind == OptionName) symbol.erase(0, 4);
        return;
    }
    for (const std::string& word : Split(Cut(text, '[', ']'), '|'))
        if (word.size() > 1 && word[0] == 'R') number = ParseInt(std::string_view(word).substr(1));
    symbol = key = Trim(text);
    if (IsPosition(text)) {
        kind = Position;
        return;
    }

    const std::string limit = Cut(text, '(', ')');
    const bool list = text.starts_with(kList);
    if (list) text.erase(0, kList.size());
    const size_t star = text.find('*');
    if (star == text.npos || star == 0 || (text[star - 1] != ' ' && text[star - 1] != '=')) return;

    // Behind the star the kind of the contracts, then what belongs to the root: an exchange.
    const std::string root = text.substr(0, star - 1), rest = text.substr(star + 1);
    const size_t ending = std::min(rest.find_first_of("-="), rest.size());
    const std::string contracts = Trim(rest.substr(0, ending));
    symbol = root + rest.substr(ending);
    if (text[star - 1] == '=')
        kind = Regionals;
    else if (contracts == "O")
        kind = Options;
    else if (contracts == "F")
        kind = Futures;
    else if (contracts == "FO")
        kind = FutureOptions;
    else if (contracts == "S")
        kind = Spreads;
    else
        kind = list ? RootEnd : Strikes;
    if (kind == Regionals) symbol = root;
    key = Trim(text);
    if (list) key.insert(0, kList);
    if (const std::string contract = limit.starts_with("UNDER:") ? ContractCode(limit.substr(6)) : ""; !contract.empty()) {
        symbol.insert(root.size(), ' ' + contract);
        key += ' ' + contract;
    }
    named = limit.starts_with("SUFX:");
}

} // namespace tolbrin
