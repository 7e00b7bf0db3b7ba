#include "client/indicators/Arguments.h"

#include "ECommon/Tokenizer.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <charconv>

static double ReadNumber(ArgumentRule::Kind kind, std::string_view text) {
    switch (kind) {
    case ArgumentRule::Whole: return ParseInt(text);
    case ArgumentRule::Real: return ParseDouble(text);
    case ArgumentRule::Flag: return ParseInt(text) != 0;
    default: return 0;
    }
}

template <class Number> static bool IsWholly(std::string_view text) {
    Number number;
    return std::from_chars(text.data(), text.data() + text.size(), number).ptr == text.data() + text.size();
}

static std::string DoubtAbout(const ArgumentRule& rule, std::string_view text) {
    if (rule.kind == ArgumentRule::Text || (rule.kind == ArgumentRule::Real ? IsWholly<double>(text) : IsWholly<int64_t>(text))) return "";
    return Format("%s must be a%s number, not \"%s\".", rule.name, rule.kind == ArgumentRule::Real ? "" : " whole", text);
}

static std::string AllowedNumbers(const ArgumentRule& rule) {
    constexpr ArgumentRule kAny{"", ArgumentRule::Real};
    const std::string least = ShortestDouble(rule.least), most = ShortestDouble(rule.most);
    if (rule.least == kAny.least) return rule.most == kAny.most ? "" : " of at most " + most;
    return rule.most == kAny.most ? " of at least " + least : " from " + least + " to " + most;
}

std::string Arguments::Read(std::span<const ArgumentRule> rules, CTokenizer& tokens) {
    for (const ArgumentRule& rule : rules) {
        const char* token = tokens.NextTokenOutsideParens();
        if (!token && rule.presence == ArgumentRule::Required) return Format("%s is missing.", rule.name);
        const std::string text = Trim(token ? token : "");
        const double number = std::max(ReadNumber(rule.kind, text), rule.floor);
        if (!(number >= rule.least && number <= rule.most))
            return Format("%s must be a number%s, not \"%s\".", rule.name, AllowedNumbers(rule), text);
        m_values.push_back({rule.name, rule.kind == ArgumentRule::Text ? text : ShortestDouble(number), number,
                            rule.presence != ArgumentRule::Extra || number != 0});
        if (m_doubt.empty()) m_doubt = DoubtAbout(rule, text);
    }
    if (const char* surplus = tokens.NextTokenOutsideParens(); surplus && m_doubt.empty())
        m_doubt = Format("\"%s\" is one argument too many.", Trim(surplus));
    return "";
}

const Arguments::Value* Arguments::Find(std::string_view name) const {
    const auto found = std::ranges::find(m_values, name, &Value::name);
    return found == m_values.end() ? nullptr : &*found;
}

double Arguments::Real(std::string_view name) const {
    const Value* value = Find(name);
    return value ? value->number : 0;
}

std::string Arguments::Text(std::string_view name) const {
    const Value* value = Find(name);
    return value ? value->text : "";
}

void Arguments::Set(std::string_view name, double number) {
    auto value = std::ranges::find(m_values, name, &Value::name);
    if (value == m_values.end()) value = m_values.insert(value, {.name = name, .written = false});
    value->number = number;
    value->text = ShortestDouble(number);
}

std::string Arguments::Written() const {
    std::string text;
    for (const Value& value : m_values)
        if (value.written) text += "," + value.text;
    return text;
}

std::string Arguments::Fill(std::string_view pattern, const std::string& input) const {
    std::string text;
    for (size_t open; (open = pattern.find('{')) != pattern.npos;) {
        const size_t close = pattern.find('}', open);
        const std::string_view name = pattern.substr(open + 1, close - open - 1);
        text += pattern.substr(0, open);
        text += name == "input" ? input : Text(name);
        pattern.remove_prefix(close + 1);
    }
    return text += pattern;
}
