// Numbers as people type them on this desktop, made into those that the program reads.
#pragma once
#include <optional>
#include <string>
#include <string_view>

enum class NumberMarks {
    Point, // for decimals; commas part groups of three
    Comma, // where the desktop's decimal sign is one. A point is one too, since the program shows points, and nothing parts thousands
    Whole  // no decimals: either mark parts groups of three
};
NumberMarks DesktopMarks();

// The text with a decimal point and without marks between groups. Nothing when its marks mean something else, as in "12,5" where they part
// groups.
std::optional<std::string> PlainNumber(std::string_view typed, NumberMarks marks = DesktopMarks());
// "1.130" may be 1130 where the decimal sign is a comma. It is read as the fraction that the programs themselves show so.
bool MayMeanThousands(std::string_view typed, NumberMarks marks = DesktopMarks());
// The same of a count, where "10,000" is as doubtful: the programs show thousands so.
bool MayCountThousands(std::string_view typed, NumberMarks marks = DesktopMarks());
// For the end of the message that refuses it: which marks would be understood. Empty when it has none.
std::string MarksHint(std::string_view typed, NumberMarks marks = DesktopMarks());
