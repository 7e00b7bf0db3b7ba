// The Gregorian calendar in plain numbers, and the days that an option has left. Day 1 is Monday, 1 January of the year 1.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

bool DateCalc_IsLeapYear(int year);
int DateCalc_YearToDays(int year); // of the years 1 to this one
bool DateCalc_CheckDate(int year, int month, int day);
int DateCalc_DateToDays(int year, int month, int day); // 0 for a date that doesn't exist, as in the next
int DateCalc_DayOfWeek(int year, int month, int day);  // 1 is Monday
int DateCalc_DeltaDays(int year1, int month1, int day1, int year2, int month2, int day2);
bool DateCalc_AddDeltaDays(int& year, int& month, int& day, int delta);
bool DateCalc_NthWeekdayOfMonth(int& year, int& month, int& day, int weekday, int n); // false when it falls into the next month

int DateCalc_DecodeMonth(std::string_view text, size_t length);                      // 0 unless exactly one name begins so
bool DateCalc_DecodeDateDMY(std::string_view text, int& year, int& month, int& day); // years below 100 are those of 19xx

int DateCalc_Today();                               // the number of the day in the market
int DateCalc_DayOfStored(uint32_t date);            // the number of a day that quotes write as 20090116; 0 for none
int DateCalc_OptionExpiration(int year, int month); // the number of the third Friday; 0 when there is no such month

// The code is "JAN09", or "JAN" for the next January that is not over. The text becomes "2009-01-16".
int DateCalc_DaysToOptionExpirationFrom(std::string_view code, std::string* text, int year, int month, int day);
int DateCalc_DaysToOptionExpiration(std::string_view code, std::string* text = nullptr);
