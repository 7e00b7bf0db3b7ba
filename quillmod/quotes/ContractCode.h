// The contract part of a futures symbol, behind its blank: "Z5", "16Z", "16Z21" for a day, "M3" for three months from now.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Up to the exchange ending; empty without a blank.
std::string_view ContractCode(std::string_view symbol);
bool IsDateCode(std::string_view code);

struct ContractMonth {
    int month = 0; // 0: the code names none
    int year = 0;
};
// A year of one digit is the next such year, this one included, or the one after it for a contract that lasts that long.
ContractMonth ReadContractMonth(std::string_view code, bool lastsTenYears = false);
// Like "3-Month", "Spot" or "12-Day"; the offset is the exchange's, in minutes. Empty for an unknown code or a day that is over.
std::string ContractPeriod(std::string_view code, int32_t offset);
