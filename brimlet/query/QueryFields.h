// A news query as its fourteen named fields, and its text form: src='' kwd='merger' sym='IBM' days_back='10' ...
#pragma once
#include "platform/core/include/Variant.h"

#include <array>
#include <string>
#include <string_view>

// In the order in which they are written.
enum class QueryField {
    Source,
    Keyword,
    Symbol,
    DaysBack,
    Category,
    Service,
    CaseSensitive,
    WholeWord,
    Max,
    All,
    Timeout,
    AnyKeyword,
    HoursBack,
    Rep
};
constexpr size_t kQueryFieldCount = size_t(QueryField::Rep) + 1;

std::string_view QueryFieldName(QueryField field);

class QueryFields {
public:
    QueryFields() = default;
    explicit QueryFields(std::string_view text) { (void)FromText(text); } // a malformed text leaves all fields absent

    bool Set(QueryField field, const CVariant& value);                             // false when it doesn't convert to the field's kind
    [[nodiscard]] bool SetByName(std::string_view name, const std::string& value); // an unknown name is passed over

    // An absent field gives its default, which mostly is a setting.
    std::string Text(QueryField field) const;
    int32_t Number(QueryField field) const;
    bool Flag(QueryField field) const;

    [[nodiscard]] bool FromText(std::string_view text);
    std::string ToText() const;     // of the fields that are present
    QueryFields Normalized() const; // with all of them

private:
    CVariant Value(QueryField field) const;

    std::array<CVariant, kQueryFieldCount> m_values;
};

// What the filter bar shows of a query.
struct FilterValues {
    std::string symbol, source, keyword, category, service;
    int32_t daysBack = -1; // below 0: the setting
};
FilterValues FilterValuesOf(const QueryFields& fields);

std::string BuildQueryText(const FilterValues& values); // normalised; without any criterion it asks for all headlines
std::string NormalizeQueryText(std::string_view text);
