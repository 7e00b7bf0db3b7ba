// Small conversions of numbers, texts and times that the whole program shares.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline bool Contains(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }
inline bool Contains(std::string_view text, char character) { return text.find(character) != std::string_view::npos; }
inline std::string_view Before(std::string_view text, char mark) { return text.substr(0, text.find(mark)); } // all without the mark
std::string_view After(std::string_view text, char mark); // behind its first place; empty without it

std::string FormatFixed(double value, int decimals); // negative: rounded to one decimal, then cut at the point
int32_t StringToInt(std::string_view text);          // the leading number; 0 for a text too long to be one
int32_t StringToLong(std::string_view text);
std::vector<std::string> SplitToArray(std::string_view text, char separator, size_t most); // the last part keeps the rest
std::string_view GetParenthesizedArgument(std::string_view text);

constexpr bool IsValidTimeValue(int64_t time) { return time > 315561599 && time <= INT32_MAX; } // from 1980 on
bool IsValidDateTime(int year, int month, int day, int hour, int minute, int second);
constexpr int64_t ShiftTimeByMinutes(int64_t time, int minutes) { return time - int64_t(minutes) * 60; }
int64_t ShiftTimeByDays(int64_t time, int days);             // -1 for more than 30 days
int64_t TimeOfDayOnDate(int64_t time, int hour, int minute); // local time; what is out of range counts as 0
enum class TimeText { Time = 1, Date = 2, DateAndTime = 3 };
std::string FormatDateTime(int64_t time, TimeText mode, int offsetMinutes = 0); // local time; "?" when it is not valid

// Both take the address up to its first "(" or blank and compare it whole.
bool IsLoopbackText(std::string_view text);
bool IsLocalAddress(std::string_view text);
