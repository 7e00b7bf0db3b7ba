#include "ravolt/sheet/PastedSymbols.h"

#include "client/include/Formula.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/IntervalText.h"

#include <algorithm>
#include <regex>
#include <set>
#include <utility>

bool IsSymbolHeading(const std::string& text) { return Lower(text) == "symbol" || Lower(text) == "ticker"; }

std::optional<size_t> FindHeadedColumn(std::span<const std::string> heads) {
    const auto heading = std::ranges::find_if(heads, IsSymbolHeading);
    return heading != heads.end() ? std::optional(size_t(heading - heads.begin())) : std::nullopt;
}

bool GoesOnBehindSemicolon(std::string_view symbol) { return symbol.find('%') != symbol.npos && symbol.find(';') == symbol.npos; }

static bool HasDigit(const std::string& text) {
    return std::ranges::any_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

bool IsAmount(std::string_view text) {
    const std::string_view number = text.substr(std::min(text.find_first_not_of("+-$"), text.size()));
    return IsNumber(text) || (StartsWithDigit(number) && number.find_first_not_of("0123456789.,") == number.npos);
}

// Names are longer or have small letters behind a capital, and numbers have no letters.
bool LooksLikeSymbol(const std::string& text) {
    constexpr size_t kLongestRoot = 6, kLongestEnding = 10, kOptionCode = 2, kExchangeCode = 4;
    const bool hasLetter = Lower(text) != Upper(text), oneCase = text == Upper(text) || text == Lower(text);
    if (text.starts_with('%') || text.find('(') != std::string::npos) return hasLetter; // a current contract, a spread
    if (!hasLetter || !oneCase || text.find_first_of("@?\"") != std::string::npos) return false;
    const size_t colon = text.find(':'), start = colon == std::string::npos ? 0 : colon + 1, blank = text.find(' ', start);
    std::string root = text.substr(start, blank - start);
    if (const size_t exchange = root.rfind('-'); exchange != std::string::npos && exchange + kExchangeCode == root.size())
        root.resize(exchange); // of SAP-FSE
    if (root.empty() || (root.size() > kLongestRoot && !HasDigit(root))) return false;
    if (blank == std::string::npos) return true;
    const std::string ending = text.substr(blank + 1); // of an option or a future
    if (IsAmount(ending)) return false;                // a position or a price
    return ending.size() <= kLongestEnding && (HasDigit(ending) || ending.size() == kOptionCode || ending == "#F" || ending == "#f");
}

namespace {

using Fields = std::vector<std::string>;

constexpr char kDashes[] = "-\x96\x97"; // word processors make long ones

// Of a number such as "1,500.25" that the text begins with, else 0. In "1,700,XYZ" the commas part columns.
size_t LengthWithThousands(std::string_view text) {
    constexpr size_t kLongest = 30;
    static const std::regex kThousands(R"([-+$]*\d{1,3}(,\d{3}){1,4}(\.\d+)?(?=,?(\s|$)|[;|]))");
    const std::string_view begin = text.substr(0, kLongest);
    std::cmatch found;
    std::regex_search(begin.data(), begin.data() + begin.size(), found, kThousands, std::regex_constants::match_continuous);
    return size_t(found.length());
}

// Of a list whose lines begin with "1.", "2)", "-" or "*".
std::string WithoutBullet(const std::string& line) {
    const size_t blank = line.find(' ');
    const std::string first = line.substr(0, blank);
    const bool isNumbered = StartsWithDigit(first) && (first.ends_with('.') || first.ends_with(')'));
    return blank != line.npos && (isNumbered || first.find_first_not_of("*\x95-\x96\x97") == first.npos) ? TrimLeft(line.substr(blank))
                                                                                                         : line;
}

// Spreads have commas inside their brackets. In a printed table two blanks or more part the columns.
Fields SplitFields(const std::string& line) {
    Fields fields(1);
    int depth = 0;
    bool quoted = false;
    const std::string text = line.substr(0, line.find_last_not_of(' ') + 1);
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        std::string& field = fields.back();
        if (const size_t number = i == 0 || IsSpace(text[i - 1]) ? LengthWithThousands(std::string_view(text).substr(i)) : 0) {
            field += text.substr(i, number);
            i += number - 1;
            continue;
        }
        const bool isGap = c == ' ' && field.ends_with(' ') && !Trim(field).empty();
        const bool belongsToFuture = c == ';' && GoesOnBehindSemicolon(field);
        depth += (c == '(') - (c == ')');
        if (c == '"')
            quoted = !quoted;
        else if (quoted || depth > 0 || belongsToFuture || (!isGap && std::string_view(",;|\t").find(c) == std::string_view::npos))
            field += c;
        else
            fields.emplace_back();
    }
    for (std::string& field : fields) field = Trim(WithPlainLetters(field));
    return fields;
}

// A number alone may be a symbol, and so may a group such as (IBM,XYZ).
bool HasOperations(const std::string& text) { return text.find_first_of(" (", 1) != std::string::npos && IsFormula(text.c_str()); }

bool IsSide(const std::string& word) {
    static const std::set<std::string> kSides = {"b", "bot", "buy", "long", "s", "sell", "short", "sld"};
    return kSides.contains(Lower(word));
}

// Of orders: "BUY IBM 200", "SELL MSFT 100". On a single line a lone letter may be a stock.
bool HoldsSides(std::span<const Fields> table, size_t column) {
    const auto isSide = [&](const std::string& field) { return IsSide(field) && (table.size() > 1 || field.size() > 1); };
    const auto isStock = [](const std::string& field) { return LooksLikeSymbol(field) && !IsSide(field); };
    const auto holds = [&](const auto& kind) {
        return std::ranges::any_of(table, [&](const Fields& fields) { return column < fields.size() && kind(fields[column]); });
    };
    return holds(isSide) && !holds(isStock)
           && std::ranges::any_of(table, [&](const Fields& fields) { return std::ranges::any_of(fields, isStock); });
}

// One that may run over several lines. In a table, columns such as the exchange say the same again.
bool IsList(std::span<const Fields> table, bool hasTabs) {
    if ((hasTabs && table.size() > 1) || HoldsSides(table, 0)) return false;
    const bool mayBeTable = hasTabs || table.size() > 1;
    std::set<std::string> seen;
    for (const Fields& fields : table)
        for (const std::string& field : fields)
            if (!field.empty() && !field.starts_with('#') && (!LooksLikeSymbol(field) || (!seen.insert(Upper(field)).second && mayBeTable)))
                return false;
    return true;
}

// Of "AAPL - earnings Thursday" or "AAPL (sell above 21)". In a formula such as "AAPL - MSFT" both sides are symbols.
std::string TakeNote(std::string& field) {
    const size_t blank = std::min(field.find(' '), field.size());
    const std::string symbol = field.substr(0, blank), note = Trim(field.substr(blank));
    const bool isBehindDash = note.substr(0, note.find(' ')).find_first_not_of(kDashes) == note.npos;
    const bool isNote = (isBehindDash || note.starts_with('(')) && symbol == Upper(symbol) && note != Upper(note);
    if (!isNote || !LooksLikeSymbol(symbol)) return "";
    field = symbol;
    return note;
}

// "Tech: AAPL" is a stock of a group, "IBM: computers" one with a remark, and "NYSE:IBM" all symbol. Answers what doesn't belong to it.
std::string TakeRemark(std::string& field) {
    if (const std::string note = TakeNote(field); !note.empty()) return note;
    const size_t colon = field.find(':');
    if (colon == std::string::npos || field.starts_with('#')) return "";
    const std::string name = field.substr(0, colon), rest = Trim(field.substr(colon + 1));
    const bool isExchange = (name == Upper(name) || name == Lower(name)) && field.find(": ") != colon;
    if (isExchange || rest.empty()) return "";
    const bool isStock = LooksLikeSymbol(name) && (rest != Upper(rest) || IsAmount(rest.substr(0, rest.find(' '))));
    field = isStock ? name : rest;
    return isStock ? rest : name + ':';
}

// Answers the remarks, and names or headings on lines of their own, if without them all is a list.
Fields TakeRemarks(std::vector<Fields>& table) {
    std::vector<Fields> lists = table;
    Fields remarks;
    for (Fields& fields : lists) {
        for (std::string& field : fields) remarks.push_back(TakeRemark(field));
        if (std::string& first = fields.front(); fields.size() == 1 && !first.starts_with('#') && !LooksLikeSymbol(first))
            remarks.push_back(std::exchange(first, ""));
    }
    std::erase(remarks, "");
    if (remarks.empty() || !IsList(lists, false)) return {};
    table = std::move(lists);
    return remarks;
}

// The one that is headed so, else the first whose fields mostly look like symbols. A line with a single field has no columns.
size_t FindSymbolColumn(std::span<const Fields> table) {
    if (const auto headed = FindHeadedColumn(table.front())) return *headed;
    const size_t columns = std::ranges::max(table, {}, &Fields::size).size();
    for (size_t column = 0; column < columns; ++column) {
        const auto isFilled = [&](const Fields& f) { return f.size() > 1 && column < f.size() && !f[column].empty(); };
        const auto symbols = std::ranges::count_if(table, [&](const Fields& f) { return isFilled(f) && LooksLikeSymbol(f[column]); });
        const auto filled = std::ranges::count_if(table, isFilled);
        if (symbols > 0 && 2 * symbols >= filled && !HoldsSides(table, column)) return column;
    }
    return 0;
}

bool IsPlainSymbol(const std::string& word) { return LooksLikeSymbol(word) && !HasDigit(word); }

// In "IBM 100 shares" the other case tells the remark.
bool IsSymbolBeside(const std::string& symbol, const std::string& text) {
    return LooksLikeSymbol(text) && (text == Upper(text)) == (symbol == Upper(symbol));
}

struct Position {
    std::string symbol;
    Fields rest;
};

// "IBM 100", "1,500 IBM" or "IBM 100 @ 40.11", but not "IBM 100 MSFT 200".
std::optional<Position> ReadPosition(const std::string& field) {
    const Fields words = Split(field, ' ', false);
    if (words.size() < 2) return {};
    const bool isAmountFirst = IsAmount(words[0]);
    const std::string &symbol = words[isAmountFirst], &amount = words[!isAmountFirst];
    const auto isOther = [&](const std::string& word) { return IsSymbolBeside(symbol, word); };
    if (!IsPlainSymbol(symbol) || !IsAmount(amount) || std::any_of(words.begin() + 2, words.end(), isOther)) return {};
    Position position = {symbol, {amount}};
    if (words.size() > 2) position.rest.push_back(field.substr(field.find(words[2], words[0].size() + words[1].size() + 2)));
    return position;
}

// Each line has its own separator: among those with tabs or commas one may be "IBM 100". A name or a remark may follow it, but "DAX 30"
// with prices is an index. Answers what stood beside the symbols.
Fields TakePositions(std::vector<Fields>& table) {
    Fields left;
    for (Fields& fields : table) {
        const std::optional<Position> first = ReadPosition(fields.front());
        if (!first) continue;
        Fields others;
        std::ranges::copy_if(fields, std::back_inserter(others),
                             [](const std::string& field) { return !field.empty() && !ReadPosition(field); });
        const auto isSymbol = [&](const std::string& other) { return IsSymbolBeside(first->symbol, other); };
        const auto isText = [](const std::string& other) { return IsLetter(other[0]); };
        if (!others.empty() && (std::ranges::any_of(others, isSymbol) || std::ranges::none_of(others, isText))) continue;
        for (std::string& field : fields)
            if (std::optional<Position> position = ReadPosition(field)) {
                field = position->symbol;
                std::ranges::move(position->rest, std::back_inserter(left));
            }
    }
    return left;
}

// "IBM MSFT XYZ" or "IBM 100 MSFT 200", as in a mail. Two words may be one option or future.
Fields SplitWords(const std::string& line) {
    const Fields words = Split(line, ' ', false);
    const auto isEither = [&](const std::string& word) { return IsPlainSymbol(word) || IsAmount(word); };
    if (words.size() < 2 || (words.size() == 2 && LooksLikeSymbol(line)) || line.starts_with('#')) return {line};
    return IsPlainSymbol(words.front()) && std::ranges::all_of(words, isEither) ? words : Fields{line};
}

// As in an import, the heading "Symbol" of a copied column is no row, and a title such as "Tech:" is a divider.
void ReadTitles(std::vector<Fields>& lines) {
    if (lines.size() < 2) return;
    if (const std::string& first = lines[0][0]; IsSymbolHeading(first.substr(0, first.find(' ')))) lines.erase(lines.begin());
    for (Fields& line : lines)
        if (line[0].ends_with(':') && !line[0].starts_with('#')) line[0].insert(0, 1, '#');
}

// Those that a headline is about stand last.
PastedSymbols ReadStocksOfNews(std::span<const std::string> headlines) {
    PastedSymbols pasted;
    for (const std::string& headline : headlines) {
        const Fields stocks = Split(Trim(headline.substr(headline.rfind('\t') + 1)), ' ', false);
        if (!std::ranges::all_of(stocks, LooksLikeSymbol))
            pasted.leftOut.push_back(headline);
        else
            for (const std::string& stock : stocks)
                if (std::ranges::find(pasted.lines, stock) == pasted.lines.end()) pasted.lines.push_back(stock);
    }
    return pasted;
}

// "MSFT,D" is one symbol with its interval, as in the expression bar. A list has blanks, or more symbols.
bool EndsWithInterval(const std::string& line, const Fields& fields) {
    if (fields.size() != 2 || fields[1].empty() || !Trim(line).ends_with(',' + fields[1])) return false;
    return IsLetter(fields[1][0]) && IsIntervalText(fields[1]) && !IsRatherSymbol(fields[1]);
}

} // namespace

std::string FirstNames(std::span<const std::string> names) {
    constexpr size_t kMostNamed = 5;
    std::string text;
    for (const std::string& name : names.first(std::min(names.size(), kMostNamed))) text += ' ' + name + ',';
    text.back() = names.size() > kMostNamed ? '\x85' : '.';
    return text;
}

bool IsOrder(const std::string& text) {
    const size_t blank = text.find(' '); // behind a lone letter, which may be a stock or a future, comes its contract
    return blank != text.npos && blank > 1 && IsSide(text.substr(0, blank));
}

// Companies' names have capitals.
bool IsSentence(const std::string& text) {
    constexpr int kFewestSmallWords = 2;
    return std::ranges::count_if(Split(text, ' ', false), [](const std::string& word) { return IsLower(word[0]); }) >= kFewestSmallWords;
}

// "SN\tOil, gas rise in quiet trading\t9:05 AM\tXYZ GE", as the news program copies it. Tables of quotes have prices.
bool IsHeadline(const std::string& line) {
    const auto isTime = [](const std::string& field) { return HasDigit(field) && field.find(':') != std::string::npos; };
    const auto isPrice = [&](const std::string& field) { return Lower(field) == Upper(field) && !isTime(field); };
    const Fields fields = Split(Trim(line), '\t', false);
    const auto text = std::ranges::find_if(fields, IsSentence);
    return text != fields.end() && std::any_of(text + 1, fields.end(), isTime) && std::ranges::none_of(fields, isPrice);
}

PastedSymbols ReadPastedSymbols(std::span<const std::string> lines) {
    if (std::ranges::all_of(lines, IsHeadline)) return ReadStocksOfNews(lines);
    PastedSymbols pasted;
    const auto take = [&](const std::string& field, bool isSymbol) {
        const bool isFormula = HasOperations(field), isPrice = IsAmount(field) && field.find_first_of(".,") != std::string::npos;
        pasted.hasFormulas |= isFormula;
        (isSymbol && !isFormula && !isPrice ? pasted.lines : pasted.leftOut).push_back(field);
    };
    std::vector<Fields> table;
    for (const std::string& line : lines) table.push_back(line.starts_with('#') ? Fields{Trim(line)} : SplitFields(WithoutBullet(line)));
    if (table.size() == 1 && EndsWithInterval(lines[0], table[0])) {
        take(table[0][0], true);
        take(table[0][1], false);
        return pasted;
    }
    pasted.leftOut = TakePositions(table);
    if (std::ranges::all_of(table, [](const Fields& fields) { return fields.size() == 1; })) {
        ReadTitles(table);
        for (Fields& fields : table) {
            if (const std::string remark = TakeRemark(fields[0]); !remark.empty()) pasted.leftOut.push_back(remark);
            fields = SplitWords(fields[0]);
        }
        const bool areOrders = HoldsSides(table, 0);
        for (const Fields& words : table)
            for (size_t i = 0; i < words.size(); ++i) take(words[i], words.size() == 1 || !(IsAmount(words[i]) || (i == 0 && areOrders)));
        return pasted;
    }
    const bool hasTabs = std::ranges::any_of(lines, [](const std::string& line) { return line.find('\t') != std::string::npos; });
    if (!hasTabs) std::ranges::move(TakeRemarks(table), std::back_inserter(pasted.leftOut));
    const bool isList = IsList(table, hasTabs);
    const size_t symbolColumn = isList ? 0 : FindSymbolColumn(table);
    for (size_t line = 0; line < table.size(); ++line) {
        const Fields& fields = table[line];
        const bool standsAlone = fields.size() == 1 && (fields[0].starts_with('#') || ReadPosition(Trim(lines[line])));
        for (size_t column = 0; column < fields.size(); ++column) {
            const std::string& field = fields[column];
            if (field.empty()) continue;
            take(field, isList || standsAlone || (column == symbolColumn && LooksLikeSymbol(field) && !IsSymbolHeading(field)));
        }
    }
    return pasted;
}
