// Dates and times as people type them, whatever their country.
#pragma once
#include <chrono>
#include <optional>
#include <string_view>

// The marks tell the order: 23.12.2026, 2026-12-23, and with any others the American one, 12/23/2026. The year may have two digits.
// "12232026" and "122326" are American too. Nothing for a day that doesn't exist.
std::optional<std::chrono::year_month_day> ReadDate(std::string_view typed);

// Since midnight: 14:30, 14.30, 14h30, 1430, 143000, 2:30pm, 2 PM. Nothing for what is no time as a whole.
std::optional<std::chrono::seconds> ReadTime(std::string_view typed);
