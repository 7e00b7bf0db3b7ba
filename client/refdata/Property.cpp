#include "client/refdata/Property.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <cctype>
#include <cstring>

namespace {

const char* Begin(const char* text) { // null for a comment
    while (std::isspace(static_cast<unsigned char>(*text))) ++text;
    return *text == '/' ? nullptr : text;
}

// `found` is the name's place in the text, null when it isn't there.
const char* ValueAfter(const char* found, const char* name, int* length) {
    if (!found) {
        if (length) *length = 0;
        return nullptr;
    }
    const char* value = found + std::strlen(name);
    if (*value != '=') {
        E_LOG("Property does not have a '='\n");
        return nullptr;
    }
    ++value;
    if (length) *length = int(std::strcspn(value, "&"));
    return value;
}

} // namespace

const char* GetProperty(const char* text, const char* name, int* length) {
    text = Begin(text);
    return text ? ValueAfter(std::strstr(text, name), name, length) : nullptr;
}

const char* GetProperty2(const char* text, const char* name, int* length) {
    text = Begin(text);
    if (!text) return nullptr;
    const std::string_view start = std::string_view(text).substr(0, std::strlen(name));
    return ValueAfter(CompareNoCase(start, name) == 0 ? text : nullptr, name, length);
}

std::string GetPropertyText(const char* text, const char* name, const char* fallback) {
    int length = 0;
    const char* value = GetProperty(text, name, &length);
    return value ? std::string(value, size_t(length)) : fallback;
}

int GetPropertyInt(const char* text, const char* name, int fallback) {
    int length = 0;
    const char* value = GetProperty(text, name, &length);
    return value ? ParseInt({value, size_t(length)}) : fallback;
}

bool IsBinaryFractionPriceType(uint8_t type) { return type >= 1 && type <= 10; }

bool IsDecimalPriceType(uint8_t type) { return type >= 11 && type <= 20; }
