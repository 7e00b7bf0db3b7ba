// Requests that are computed from others, such as "XYZ - IBM" or "RSI(XYZ,14)". They have bars, but no quote.
#pragma once
#include <string>
#include <vector>

bool IsFormula(const char* expression);
std::vector<std::string> SymbolsOf(const std::string& expression); // of "(XYZ + IBM) / 2,D" both; a plain one has one

// "IBM * 2 - XYZ" is counted as "IBM * (2 - XYZ)". Empty where arithmetic has the same result without brackets.
std::string CountedAs(const std::string& formula);

// After ArkwellClient::CreateTRecordSet has answered null for good: what is wrong, as "RSI: length is missing."; empty when it isn't known.
std::string GetRefusalReason();

// After it has answered a set: what of the request was passed over, as 'RSI: "3" is one argument too many.'; empty when nothing was.
std::string GetRequestDoubt();
