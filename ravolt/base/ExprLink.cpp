#include "ravolt/base/ExprLink.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

ExprLink::Wanted ExprLink::Wants(bool forced, bool linkOnly, bool active) const {
    const bool followsOptions = linkOnly && FollowsOptions();
    return {forced || followsOptions || m_nSymbolLink == kLinkAlways || (m_nSymbolLink == kLinkWhenActive && active),
            !followsOptions && (forced || m_nIntervalLink == kLinkAlways || (m_nIntervalLink == kLinkWhenActive && active))};
}

size_t FindTopLevelComma(const std::string& text) {
    int depth = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '(') ++depth;
        if (text[i] == ')') --depth;
        if (text[i] == ',' && depth <= 0) return i;
    }
    return std::string::npos;
}

std::string SymbolPart(const std::string& expression) { return expression.substr(0, FindTopLevelComma(expression)); }

std::string IntervalWithSessions(const std::string& expression) {
    const size_t comma = FindTopLevelComma(expression);
    return comma == std::string::npos ? "" : expression.substr(comma + 1, expression.find(',', comma + 1) - comma - 1);
}

std::string IntervalPart(const std::string& expression) {
    const std::string interval = IntervalWithSessions(expression);
    return Trim(interval.substr(0, interval.find(':')));
}

bool IsTickExpression(const std::string& expression) {
    const size_t comma = FindTopLevelComma(expression);
    return comma != std::string::npos && expression.compare(comma + 1, 1, "0") == 0
           && !(comma + 2 < expression.size() && IsDigit(expression[comma + 2]));
}

std::string WithTickNumber(const std::string& expression) {
    const std::string word = Upper(IntervalPart(expression));
    if (word.empty() || !std::string_view("TICK").starts_with(word)) return expression;
    const size_t comma = FindTopLevelComma(expression), end = std::min(expression.find_first_of(":,", comma + 1), expression.size());
    return expression.substr(0, comma + 1) + "0" + expression.substr(end);
}

bool HasAllSessionTicks() { return Globals().m_bEnableAllSessionTics && Globals().m_LogonSettings.UseZentrik; }

bool AllowsAllSessions(const std::string& interval) {
    if (HasAllSessionTicks() && (interval.starts_with('t') || interval.starts_with('T') || interval.starts_with('0'))) return true;
    return StartsWithDigit(interval) && interval[0] != '0';
}

bool MergeExprParts(bool takeSymbol, std::string& out, const std::string& text, const std::string& current) {
    const size_t comma = FindTopLevelComma(text), currentComma = FindTopLevelComma(current);
    out = current;
    if (takeSymbol) {
        out = text.substr(0, comma) + (currentComma == std::string::npos ? "," : current.substr(currentComma));
        if (HasAllSessionTicks() && text.find(kAllSessions) != std::string::npos && !out.ends_with(kAllSessions)) out += kAllSessions;
    } else if (comma != std::string::npos && currentComma != std::string::npos) {
        const std::string sessions = text.substr(comma + 1), interval = IntervalPart(current);
        if (!sessions.starts_with(':'))
            out = current.substr(0, currentComma) + text.substr(comma);
        else if (AllowsAllSessions(interval))
            out = current.substr(0, currentComma + 1) + interval + (sessions == kAllSessions ? sessions : "");
    }
    return out != current;
}

bool TakeExprParts(ExprLink::Wanted wanted, std::string& out, const std::string& text, const std::string& current) {
    const bool symbol = wanted.symbol && !Trim(SymbolPart(text)).empty();
    const bool interval = wanted.interval && FindTopLevelComma(text) != std::string::npos;
    out = symbol || interval ? text : current;
    return symbol == interval ? out != current : MergeExprParts(symbol, out, text, current);
}

// "... PAIR first weight second weight"
bool BuildPairExpression(std::string& out, const std::string& request, int mode) {
    out.clear();
    const auto words = Split(Trim(request), ' ', false);
    if (words.size() < 6 || CompareNoCase(words[1], "PAIR") != 0) return false;
    const std::string &first = words[2], &second = words[4];
    const auto combine = [&](char sign) { return Format("((%s * %s) %c (%s * %s)),", first, words[3], sign, second, words[5]); };
    switch (mode) {
    case 1: out = first + ","; break;
    case 2: out = second + ","; break;
    case 3: out = combine('/'); break;
    case 4: out = combine('-'); break;
    default: return false;
    }
    return true;
}
