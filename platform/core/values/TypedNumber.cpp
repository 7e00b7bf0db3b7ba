#include "platform/core/include/TypedNumber.h"

#include "platform/core/include/Letters.h"

#include <QLocale>

#include <algorithm>

static constexpr char kMarks[] = ".,", kDigits[] = "0123456789";

NumberMarks DesktopMarks() {
    static const bool comma = QLocale::system().decimalPoint() == QLatin1Char(',');
    return comma ? NumberMarks::Comma : NumberMarks::Point;
}

std::optional<std::string> PlainNumber(std::string_view typed, NumberMarks marks) {
    std::string text = WithPlainLetters(std::string(typed)); // a Japanese keyboard has wide digits
    size_t mark = text.find_first_of(kMarks);
    if (mark == text.npos) return text;
    const bool single = text.find_first_of(kMarks, mark + 1) == text.npos;
    if (marks == NumberMarks::Comma || (marks == NumberMarks::Point && text[mark] == '.')) {
        text[mark] = '.';
        return single ? std::optional(text) : std::nullopt;
    }
    const size_t first = text.find_first_of(kDigits);
    if (first > mark || mark - first > 3 || text[first] == '0' || text.find_first_not_of(kDigits, first) != mark) return {};
    for (const char separator = text[mark]; mark < text.size() && text[mark] == separator; mark += 3) {
        text.erase(mark, 1);
        if (std::min(text.find_first_not_of(kDigits, mark), text.size()) != mark + 3) return {};
    }
    const bool decimals = marks == NumberMarks::Point && mark < text.size() && text[mark] == '.';
    return text.find_first_of(kMarks, mark + decimals) == text.npos ? std::optional(text) : std::nullopt;
}

bool MayMeanThousands(std::string_view typed, NumberMarks marks) {
    return typed.find('.') != typed.npos && MayCountThousands(typed, marks);
}

bool MayCountThousands(std::string_view typed, NumberMarks marks) {
    return marks == NumberMarks::Comma && typed.find_first_of(kMarks) != typed.npos && PlainNumber(typed, NumberMarks::Whole);
}

std::string MarksHint(std::string_view typed, NumberMarks marks) {
    if (typed.find_first_of(kMarks) == typed.npos) return "";
    switch (marks) {
    case NumberMarks::Point: return " Write it as 1234.5 or 1,234.5.";
    case NumberMarks::Comma: return " Write it as 1234,5 or 1234.5.";
    case NumberMarks::Whole: return DesktopMarks() == NumberMarks::Comma ? " Write it as 1234 or 1.234." : " Write it as 1234 or 1,234.";
    }
    return "";
}
