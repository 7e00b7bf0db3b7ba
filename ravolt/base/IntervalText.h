// How users write the interval of bars: a number of minutes, or the beginning of a word such as "Daily".
#pragma once
#include <string>

constexpr const char* kUsualIntervals[] = {"1",  "2",     "3",      "4",       "5",         "10",     "15",  "30",
                                           "60", "Daily", "Weekly", "Monthly", "Quarterly", "Yearly", "Tick"};

bool IsIntervalText(const std::string& text);         // also one that isn't written yet
bool IsRatherSymbol(const std::string& text);         // though an interval begins so: MO and TI are stocks
bool HasTimeUnit(const std::string& text);            // "1h" and "5min", which no interval is
std::string IntervalRefusal(const std::string& text); // why no bars can have it; empty when they can
