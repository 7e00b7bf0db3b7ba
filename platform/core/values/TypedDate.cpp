#include "platform/core/include/TypedDate.h"

#include "platform/core/include/Text.h"

#include <regex>

std::optional<std::chrono::year_month_day> ReadDate(std::string_view typed) {
    enum Part { Year, Month, Day, Parts };
    static const struct {
        std::regex form;
        size_t places[Parts];
    } kForms[] = {{std::regex(R"((\d{1,2})\. ?(\d{1,2})\. ?(\d{4}|\d\d))"), {3, 2, 1}},
                  {std::regex(R"((\d{4})[-/.](\d{1,2})[-/.](\d{1,2}))"), {1, 2, 3}},
                  {std::regex(R"((\d{1,2})[-/ ](\d{1,2})[-/ ](\d{4}|\d\d))"), {3, 1, 2}},
                  {std::regex(R"((\d\d)(\d\d)(\d{4}|\d\d))"), {3, 1, 2}}};
    constexpr size_t kLongest = 12;
    const std::string text = Trim(typed);
    if (text.size() > kLongest) return {};
    for (const auto& [form, places] : kForms) {
        std::smatch parts;
        if (!std::regex_match(text, parts, form)) continue;
        const auto part = [&](Part which) { return ParseInt(parts.str(places[which])); };
        int year = part(Year);
        if (year < 100) year += year < 70 ? 2000 : 1900; // no market's history begins before 1970
        const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(part(Month))),
                                               std::chrono::day(unsigned(part(Day)))};
        return date.ok() ? std::optional(date) : std::nullopt;
    }
    return {};
}

std::optional<std::chrono::seconds> ReadTime(std::string_view typed) {
    static const std::regex kForms[] = {std::regex(R"((\d\d?)[-/\\:.h ](\d\d?)(?:[-/\\:.h ](\d\d?))? ?([ap]m)?)", std::regex::icase),
                                        std::regex(R"((\d\d?)(\d\d)(\d\d)? ?([ap]m)?)", std::regex::icase),
                                        std::regex(R"((\d\d?)()() ?([ap]m))", std::regex::icase)};
    constexpr size_t kLongest = 11;
    constexpr int kNoon = 12;
    const std::string text = Trim(typed);
    if (text.size() > kLongest) return {};
    for (const std::regex& form : kForms) {
        std::smatch parts;
        if (!std::regex_match(text, parts, form)) continue;
        int hours = ParseInt(parts.str(1));
        const int minutes = ParseInt(parts.str(2)), seconds = ParseInt(parts.str(3));
        if (const std::string half = Lower(parts.str(4)); !half.empty()) {
            if (hours < 1 || hours > kNoon) return {};
            hours = hours % kNoon + (half == "pm" ? kNoon : 0);
        }
        if (hours > 23 || minutes > 59 || seconds > 59) return {};
        return std::chrono::hours(hours) + std::chrono::minutes(minutes) + std::chrono::seconds(seconds);
    }
    return {};
}
