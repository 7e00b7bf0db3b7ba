#include "daskel/tables/OptDb.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "formats/records/FieldIds.h"
#include "formats/records/LastRecType.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

namespace {

constexpr size_t kRootFields = 3, kUnderlyingFields = 6, kOptionFields = 13;
constexpr size_t kLongestDescription = 16, kMonthNameSize = 3;
constexpr int kLargestAnswer = 32000;

void StartAnswer(CLastRecType& record, std::string_view argument) {
    record.Reset(kLargestAnswer);
    record.AddByteField(fields::Letter, 'Z');
    record.AddStringField(fields::Key, Format("VESKCOMMAND_OPT(%s)", argument.empty() ? "null" : argument));
}

} // namespace

bool COptDb::Open(const std::string& path) {
    *this = {};
    std::string text;
    if (path.empty() || !ReadWholeFile(path, text)) return false;
    int badLines = 0;
    for (const std::string& line : Split(text, '\n', false))
        if (const std::string bare = Trim(line); !bare.empty() && !ReadLine(bare)) ++badLines;
    if (badLines) WriteLog(Format("TABLES: %d bad lines in %s", badLines, path));
    m_loaded = true;
    return true;
}

bool COptDb::ReadLine(std::string_view line) {
    const std::vector<std::string> parts = Split(line, '|');
    if (parts.size() < kRootFields || parts[1].empty()) return false;
    const std::string &kind = parts[0], &key = parts[1];

    if (kind == "R") {
        m_roots[key] = Split(parts[2], ' ', false);
    } else if (kind == "U" && parts.size() >= kUnderlyingFields) {
        Underlying& underlying = m_underlyings[key] = {parts[2], ParseDouble(parts[3]), ParseDouble(parts[4])};
        for (const std::string& number : Split(parts[5], ',', false)) underlying.numbers.push_back(ParseInt(number));
    } else if (kind == "O" && parts.size() >= kOptionFields && (parts[4] == "C" || parts[4] == "P")) {
        const Option option{.symbol = key,
                            .underlying = parts[2],
                            .text119 = parts[3],
                            .text121 = parts[5],
                            .text122 = parts[6],
                            .text124 = parts[8],
                            .side = parts[4][0],
                            .strike = ParseDouble(parts[7]),
                            .byte125 = uint8_t(IsNumber(parts[9]) ? ParseInt(parts[9]) : parts[9][0]),
                            .long126 = ParseInt(parts[10]),
                            .long127 = ParseInt(parts[11]),
                            .month = ParseInt(parts[12])};
        if (!m_options.emplace(key, option).second) return false;
        m_optionsOfUnderlying[option.underlying].push_back(key);
    } else {
        return false;
    }
    return true;
}

const COptDb::Option* COptDb::FindOption(std::string_view symbol) const {
    const auto found = m_options.find(symbol);
    return found == m_options.end() ? nullptr : &found->second;
}

const std::vector<std::string>* COptDb::GetOptions(std::string_view underlying) const {
    const auto found = m_optionsOfUnderlying.find(underlying);
    return found == m_optionsOfUnderlying.end() ? nullptr : &found->second;
}

const COptDb::Option* COptDb::FindByDescription(std::string_view text) const {
    const std::string description = Upper(Trim(text));
    const std::string_view root = Before(description, ' '), terms = After(description, ' ');
    if (description.size() > kLongestDescription || terms.size() <= kMonthNameSize) return nullptr;
    const int month = GetMonthFromText(terms.substr(0, kMonthNameSize));
    const double strike = ParseDouble(terms.substr(kMonthNameSize));

    const std::vector<std::string>* options = GetOptions(root);
    if (const auto names = m_roots.find(root); !options && names != m_roots.end() && !names->second.empty())
        options = GetOptions(names->second.front());
    if (!options || !month || strike <= 0) return nullptr;
    for (const std::string& symbol : *options)
        if (const Option* option = FindOption(symbol); option->side == terms.back() && option->strike == strike && option->month == month)
            return option;
    return nullptr;
}

bool COptDb::FillOptionRecord(std::string_view symbol, CLastRecType& record) const {
    record.Reset();
    record.AddByteField(fields::Letter, 'G');
    record.AddStringField(fields::Key, symbol);
    if (!m_loaded) return false;
    const Option* option = FindOption(symbol);
    if (!option) {
        record.AddDoubleField(fields::Strike, 0);
        return true;
    }
    record.AddStringField(fields::Underlying, option->text119);
    record.AddByteField(fields::Side, uint8_t(option->side));
    record.AddStringField(fields::Carried(121), option->text121);
    record.AddStringField(fields::ExpiryText, option->text122);
    record.AddDoubleField(fields::Strike, option->strike);
    record.AddStringField(fields::Carried(124), option->text124);
    record.AddByteField(fields::Carried(125), option->byte125);
    record.AddLongField(fields::Carried(126), option->long126);
    record.AddLongField(fields::Carried(127), option->long127);
    return true;
}

bool COptDb::AnswerLongToShort(std::string_view text, CLastRecType& record) const {
    StartAnswer(record, text.empty() ? "" : "L2S_" + std::string(text));
    const Option* option = FindByDescription(text);
    if (option) record.AddStringField(fields::OptionName, option->symbol);
    return option;
}

bool COptDb::AnswerRootList(std::string_view root, CLastRecType& record) const {
    StartAnswer(record, root);
    const auto names = m_roots.find(root);
    if (names == m_roots.end()) return false;
    std::vector<std::string> lines;
    for (const std::string& name : names->second) {
        const auto found = m_underlyings.find(name);
        if (found == m_underlyings.end()) continue;
        const auto& [description, first, second, numbers] = found->second;
        std::string line = Format("%s %s %g %g %d", name, description, first, second, numbers.size());
        for (size_t i = 0; i < numbers.size(); ++i) line += Format("%c%d", i ? ',' : ' ', numbers[i]);
        lines.push_back(line);
    }
    record.AddStringArrayField(fields::OptionRoots, lines);
    return true;
}
