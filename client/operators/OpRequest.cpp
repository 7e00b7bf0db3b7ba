#include "client/operators/OpRequest.h"

#include "ECommon/Globals.h"
#include "client/include/Formula.h"
#include "client/refdata/Property.h"
#include "client/refdata/RefData.h"
#include "client/refdata/SessionInfo.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

constexpr size_t kLongestBody = 12003;

// Of each run of white space only the last character stays, and none at the end.
std::string SqueezeSpace(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i)
        if (!IsSpace(text[i]) || (i + 1 < text.size() && !IsSpace(text[i + 1]))) result += text[i];
    return result;
}

// "(XYZ + IBM)": nothing stands outside the brackets.
bool IsGroup(const std::string& body) {
    if (body[0] != '(') return false;
    int depth = 0;
    for (char c : body) {
        if (c == '(')
            ++depth;
        else if (c == ')')
            depth = std::max(depth - 1, 0);
        else if (depth == 0 && !IsSpace(c))
            return false;
    }
    return true;
}

struct Sign {
    char character;
    OperatorType type;
};
constexpr Sign kSigns[] = {{'/', OP_DIV}, {'*', OP_MUL}, {'-', OP_SUB}, {'+', OP_ADD}, {'<', OP_LT}, {'>', OP_GT}, {'|', OP_VBAR}};

// The leftmost sign that follows a blank outside brackets; there is no precedence.
const Sign* FindSign(const std::string& body, size_t& position) {
    const bool needsBlank = Globals().m_bAkExpr_RequireSpaAfterOps;
    int depth = 0;
    for (size_t i = 1; i < body.size(); ++i) {
        const char before = body[i - 1];
        if (before == '(') ++depth;
        if (before == ')') depth = std::max(depth - 1, 0);
        if (depth > 0 || !IsSpace(before)) continue;
        for (const Sign& sign : kSigns)
            if (body[i] == sign.character && (!needsBlank || (i + 1 < body.size() && IsSpace(body[i + 1])))) {
                position = i;
                return &sign;
            }
    }
    return nullptr;
}

const OperatorTypeRow* FindStudy(const std::string& body) {
    if (body.find('(', 1) == std::string::npos) return nullptr;
    for (const OperatorTypeRow& row : kOperatorTypes)
        if (row.keyword && CompareNoCase(std::string_view(body).substr(0, std::string_view(row.keyword).size()), row.keyword) == 0)
            return &row;
    return nullptr;
}

bool IsConstant(const std::string& body) {
    size_t i = body[0] == '-' || body[0] == '+';
    const auto digits = [&] {
        const size_t start = i;
        while (i < body.size() && IsDigit(body[i])) ++i;
        return i > start;
    };
    bool any = digits();
    if (i < body.size() && body[i] == '.') {
        ++i;
        any |= digits();
    }
    if (!any) return false;
    if (i < body.size() && (body[i] == 'e' || body[i] == 'E')) {
        ++i;
        while (i < body.size() && (body[i] == '-' || body[i] == '+')) ++i;
        if (!digits()) return false;
    }
    return i == body.size();
}

struct CalendarInterval {
    char letter;
    uint32_t interval;
};
constexpr CalendarInterval kIntervals[] = {{'D', ETime::kDaily},     {'W', ETime::kWeekly}, {'M', ETime::kMonthly},
                                           {'Q', ETime::kQuarterly}, {'Y', ETime::kYearly}, {'T', ETime::kTicks}};

// Each key changes only its own part of the time.
bool ReadTime(const char* parms, const std::string& prefix, ETime& time) {
    if (const std::string value = GetPropertyText(parms, (prefix + "ETime").c_str()); !value.empty()) {
        time = uint32_t(ParseInt64(value));
        return true;
    }
    const std::string date = GetPropertyText(parms, (prefix + "Date").c_str()), hour = GetPropertyText(parms, (prefix + "Time").c_str());
    if (!date.empty()) time.Parse(date.c_str(), true, false);
    if (!hour.empty()) time.Parse(hour.c_str(), false, true);
    return !date.empty() || !hour.empty();
}

} // namespace

std::string ETimeRange::ToString() const {
    std::string text = type == ETRT_RANGE ? Format("Type=ETRT_RANGEeTime0=%s;eTimeA=%s;", eTime0.Format(), eTimeA.Format())
                                          : Format("Type=ETRT_NRECS;eTime0=%s;eTimeA=%d;", eTime0.Format(), eTimeA.GetValue());
    return text + Format("eTimeZ=%s;", eTimeZ.Format());
}

OpRequest::OpRequest(ETime now) { m_range.eTime0 = m_range.eTimeZ = now; }

const char* OpRequest::GetExpression() const { return TheRefData().atoms.GetString(m_expression); }
const char* OpRequest::GetSymbol() const { return TheRefData().atoms.GetString(m_symbol); }
void OpRequest::SetSymbol(const char* text) { m_symbol = TheRefData().atoms.Add(text); }
const char* OpRequest::GetParms() const { return TheRefData().atoms.GetString(m_parms); }

HoursQuery OpRequest::GetHoursQuery() const { return {GetSymbol(), m_interval.wSessionID, m_interval.ySessionMap, m_range.eTime0}; }
void OpRequest::SetParms(const char* text) { m_parms = TheRefData().atoms.Add(text); }

bool OpRequest::Parse(const char* expression) {
    if (!expression || !*expression) return false;
    m_expression = TheRefData().atoms.Add(expression);
    if (!IsLetter(*expression) && !IsDigit(*expression) && *expression != '$' && *expression != '(') return false;

    std::string parts[3]; // body, interval, parameters
    size_t part = 0;
    int depth = 0;
    for (char c : SqueezeSpace(expression)) {
        if (c == '(') ++depth;
        if (c == ')') depth = std::max(depth - 1, 0);
        if (c == ',' && depth == 0 && part < 2)
            ++part;
        else
            parts[part] += c;
    }
    if (parts[0].empty() || parts[0].size() > kLongestBody) return false;
    m_type = 0;
    ParseBody(parts[0]);
    ParseInterval(parts[1].c_str());
    if (m_type == 0)
        m_type = m_interval.eTime == ETime::kTicks   ? OP_BASALES
                 : m_interval.eTime < ETime::kDaily  ? OP_BAR
                 : m_interval.eTime == ETime::kDaily ? OP_DAILYBAR
                                                     : OP_WMQYBAR;
    if (!parts[2].empty()) ParseParameters(parts[2].c_str());
    return true;
}

bool OpRequest::ParseWithin(const OpRequest& whole, const char* text) {
    *this = whole;
    while (text && IsSpace(*text)) ++text;
    return Parse(text);
}

// Leaves the type open for a plain symbol: there the interval decides.
void OpRequest::ParseBody(const std::string& body) {
    size_t position = 0;
    SetSymbol(body.c_str());
    if (IsGroup(body)) {
        m_type = OP_GROUP;
    } else if (const Sign* sign = FindSign(body, position)) {
        m_type = sign->type;
        const size_t right = position + 1 + (Globals().m_bAkExpr_RequireSpaAfterOps ? 1 : 0);
        SetSymbol((body.substr(0, position - 1) + "," + body.substr(right)).c_str());
    } else if (const OperatorTypeRow* study = FindStudy(body)) {
        m_type = study->number;
    } else if (IsConstant(body)) {
        m_type = OP_CONSTANT;
    }
}

void OpRequest::ParseInterval(const char* text) {
    while (IsSpace(*text)) ++text;
    if (IsLetter(*text)) {
        for (const CalendarInterval& row : kIntervals)
            if (row.letter == ToUpper(*text)) m_interval.eTime = row.interval;
    } else if (IsDigit(*text) || *text == '-') {
        const int64_t minutes = std::abs(int64_t(ParseInt(text)));
        m_interval.eTime = uint32_t(std::min<int64_t>(minutes, UINT32_MAX / ETime::kMinute)) * ETime::kMinute;
    } else {
        return;
    }
    const char* colon = std::strchr(text, ':');
    if (const auto sessions = colon ? uint8_t(ParseInt(colon + 1)) : uint8_t(0)) m_interval.ySessionMap = sessions; // no market has none
}

void OpRequest::ParseParameters(const char* text) {
    SetParms(text);
    if (ReadTime(text, "&Beg", m_range.eTimeA)) m_range.type = ETimeRange::ETRT_RANGE;
    ReadTime(text, "&End", m_range.eTimeZ);
    m_range.eTime0 = m_range.eTimeZ;
}

std::string OpRequest::GetIntervalString(bool longForm) const {
    std::string text;
    if (longForm) {
        text = ", " + ETime(m_interval.eTime).GetIntervalName();
        return m_interval.ySessionMap > 1 ? text + " (all sessions)" : text;
    }
    for (const CalendarInterval& row : kIntervals)
        if (row.interval == m_interval.eTime && row.interval != ETime::kTicks) text = row.letter;
    if (text.empty()) text = Format("%d", m_interval.eTime / ETime::kMinute);
    return m_interval.ySessionMap > 1 ? text + Format(":%d", m_interval.ySessionMap) : text;
}

std::string OpRequest::ToString() const {
    return Format("pszParms='%s';eaSymbol=%08X;pszSymbol='%s';eInterval={eTime=%s;wSessionID=%d;ySessionMap=%d;};eTimeRange={%s};",
                  m_parms ? GetParms() : "NULL", m_symbol, m_symbol ? GetSymbol() : "NULL", ETime(m_interval.eTime).DumpInterval(),
                  m_interval.wSessionID, m_interval.ySessionMap, m_range.ToString());
}

static bool IsPlain(const OpRequest& request) {
    constexpr uint16_t kPlain[] = {OP_BASALES, OP_BAR, OP_DAILYBAR, OP_WMQYBAR};
    return std::ranges::count(kPlain, request.GetType()) > 0;
}

bool IsFormula(const char* expression) {
    OpRequest request;
    return request.Parse(expression) && !IsPlain(request);
}

// Whether "A - B + C" is another number as "A - (B + C)".
static bool DependsOnOrder(OperatorType first, OperatorType second) {
    const bool isSum = second == OP_ADD || second == OP_SUB, isProduct = second == OP_MUL || second == OP_DIV;
    return (isSum && (first == OP_SUB || first == OP_MUL || first == OP_DIV)) || (isProduct && first == OP_DIV);
}

static std::string WithBrackets(const std::string& body, bool& matters);

// Those inside the brackets of a group or a study.
static std::string WithInnerBrackets(const std::string& operand, bool& matters) {
    const size_t open = operand.find('('), close = operand.rfind(')');
    if (open == operand.npos || close == operand.npos || close < open) return operand;
    std::string inner = operand.substr(open + 1, close - open - 1), text;
    CTokenizer tokens(inner.c_str(), ",");
    for (const char* part = tokens.NextTokenOutsideParens(); part; part = tokens.NextTokenOutsideParens())
        text += (text.empty() ? "" : ",") + WithBrackets(part, matters);
    return operand.substr(0, open + 1) + text + operand.substr(close);
}

static std::string WithBrackets(const std::string& body, bool& matters) {
    size_t at = 0, next = 0;
    const Sign* sign = FindSign(body, at);
    if (!sign) return WithInnerBrackets(body, matters);
    const std::string left = WithInnerBrackets(body.substr(0, at), matters), right = Trim(body.substr(at + 1));
    const Sign* other = FindSign(right, next);
    if (other) matters |= DependsOnOrder(sign->type, other->type);
    const std::string counted = WithBrackets(right, matters);
    return left + sign->character + ' ' + (other ? '(' + counted + ')' : counted);
}

std::string CountedAs(const std::string& formula) {
    bool matters = false;
    const std::string text = WithBrackets(Trim(formula), matters);
    return matters ? text : "";
}

std::vector<std::string> SymbolsOf(const std::string& expression) {
    OpRequest request;
    if (!request.Parse(Trim(expression).c_str()) || request.GetType() == OP_CONSTANT) return {};
    std::string operands = request.GetSymbol();
    if (IsPlain(request)) return {operands};
    const bool hasTwo = std::ranges::count(kSigns, request.GetType(), &Sign::type) > 0;
    if (!hasTwo) operands = operands.substr(0, operands.rfind(')')).substr(operands.find('(') + 1); // a group, or a study of its first one
    CTokenizer tokens(operands.c_str(), ",");
    const char* first = tokens.NextTokenOutsideParens();
    std::vector<std::string> symbols = SymbolsOf(first ? first : "");
    if (hasTwo) std::ranges::move(SymbolsOf(operands.substr(size_t(tokens.GetPosition()))), std::back_inserter(symbols));
    return symbols;
}
