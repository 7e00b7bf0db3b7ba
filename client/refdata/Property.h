// Reads "name=value" items, separated by "&", from the parameter part of requests and from lists of servers.
#pragma once
#include <cstdint>
#include <string>

// The rest of the text from the value on, or null; `length` gets the value's own length. A text that begins with "/" has no items.
const char* GetProperty(const char* text, const char* name, int* length = nullptr);
const char* GetProperty2(const char* text, const char* name, int* length = nullptr); // only at the start, in any case of letters

std::string GetPropertyText(const char* text, const char* name, const char* fallback = "");
int GetPropertyInt(const char* text, const char* name, int fallback = 0);

bool IsBinaryFractionPriceType(uint8_t type); // 1 to 10
bool IsDecimalPriceType(uint8_t type);        // 11 to 20
