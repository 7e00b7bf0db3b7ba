#include "brimlet/query/QueryFields.h"

#include "brimlet/base/Settings.h"
#include "brimlet/query/ServiceLists.h"
#include "outside/mardrel/QueryText.h"

namespace {

using Type = CVariant::Type;

struct Row {
    std::string_view name;
    Type type;
    std::optional<SettingId> setting; // gives the default
    int32_t fixed = 0;                // the default of a number without a setting
};

// In the order of QueryField.
constexpr Row kRows[kQueryFieldCount] = {
    {"src", Type::Text, SettingId::Source},
    {"kwd", Type::Text, SettingId::Keyword},
    {"sym", Type::Text, SettingId::Symbol},
    {"days_back", Type::Int, SettingId::DaysBack},
    {"cat", Type::Text, SettingId::Category},
    {"service", Type::Text},
    {"kwd_cs", Type::Bool, SettingId::CaseSensitive},
    {"kwd_ww", Type::Bool, SettingId::WholeWord},
    {"max", Type::Int, SettingId::Limit},
    {"all", Type::Bool},
    {"timeout", Type::Int, {}, 60},
    {"kwd_or", Type::Bool, SettingId::AnyKeyword},
    {"hours_back", Type::Int, SettingId::HoursBack},
    {"rep", Type::Text},
};

CVariant DefaultOf(QueryField field) {
    const Row& row = kRows[size_t(field)];
    if (field == QueryField::Service) return ServiceLists::DefaultService();
    if (row.type == Type::Text) return row.setting ? GetSettingText(*row.setting) : "";
    return row.setting ? GetSettingInt(*row.setting) : row.fixed;
}

// The text form knows no escapes, so a value with both kinds of quote has to lose one.
std::string InQuotes(std::string value) {
    if (value.find('\'') == value.npos) return '\'' + value + '\'';
    std::erase(value, '"');
    return '"' + value + '"';
}

} // namespace

std::string_view QueryFieldName(QueryField field) { return kRows[size_t(field)].name; }

bool QueryFields::Set(QueryField field, const CVariant& value) {
    const auto converted = value.ChangedTo(kRows[size_t(field)].type);
    if (converted) m_values[size_t(field)] = *converted;
    return converted.has_value();
}

bool QueryFields::SetByName(std::string_view name, const std::string& value) {
    for (size_t field = 0; field < kQueryFieldCount; ++field)
        if (CompareNoCase(kRows[field].name, name) == 0) return Set(QueryField(field), value);
    return true;
}

CVariant QueryFields::Value(QueryField field) const {
    const CVariant& value = m_values[size_t(field)];
    return value.GetType() == Type::Empty ? DefaultOf(field) : value;
}

std::string QueryFields::Text(QueryField field) const { return Value(field).ToText().value_or(""); }
int32_t QueryFields::Number(QueryField field) const { return Value(field).ToInt().value_or(0); }
bool QueryFields::Flag(QueryField field) const { return Value(field).ToBool().value_or(false); }

bool QueryFields::FromText(std::string_view text) {
    m_values = {};
    const auto pairs = ReadQueryText(text);
    if (pairs && std::ranges::all_of(*pairs, [this](const QueryPair& pair) { return SetByName(pair.name, pair.value); })) return true;
    m_values = {};
    return false;
}

std::string QueryFields::ToText() const {
    std::string text;
    for (size_t field = 0; field < kQueryFieldCount; ++field)
        if (m_values[field].GetType() != Type::Empty)
            text += Format("%s%s=%s", text.empty() ? "" : " ", kRows[field].name, InQuotes(Text(QueryField(field))));
    return text;
}

QueryFields QueryFields::Normalized() const {
    QueryFields all;
    for (size_t field = 0; field < kQueryFieldCount; ++field) all.Set(QueryField(field), Value(QueryField(field)));
    if (Flag(QueryField::All)) // with the symbol of the last search it would pass for that search's list
        for (const QueryField field : {QueryField::Symbol, QueryField::Source, QueryField::Keyword, QueryField::Category})
            all.Set(field, "");
    return all;
}

FilterValues FilterValuesOf(const QueryFields& fields) {
    return {.symbol = fields.Text(QueryField::Symbol),
            .source = fields.Text(QueryField::Source),
            .keyword = fields.Text(QueryField::Keyword),
            .category = fields.Text(QueryField::Category),
            .service = fields.Text(QueryField::Service),
            .daysBack = fields.Number(QueryField::DaysBack)};
}

std::string BuildQueryText(const FilterValues& values) {
    QueryFields fields;
    fields.Set(QueryField::Symbol, values.symbol);
    fields.Set(QueryField::Source, values.source);
    fields.Set(QueryField::Keyword, values.keyword);
    fields.Set(QueryField::Category, values.category);
    fields.Set(QueryField::Service, values.service);
    fields.Set(QueryField::All, Trim(values.symbol + values.source + values.keyword + values.category).empty());
    if (values.daysBack >= 0) fields.Set(QueryField::DaysBack, values.daysBack);
    return NormalizeQueryText(fields.ToText());
}

std::string NormalizeQueryText(std::string_view text) { return QueryFields(text).Normalized().ToText(); }
