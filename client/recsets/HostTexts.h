// Hosts read texts into buffers of their own. One that has to be cut there is an answer all the same.
#pragma once
#include "platform/core/include/Text.h"

#include <optional>

inline bool GiveText(const std::optional<std::string>& text, char* buffer, int size) {
    CopyText(text.value_or(""), buffer, size);
    return text.has_value();
}
inline bool GiveName(const std::string& name, char* buffer, int size) { // titles and expressions; an empty one is none
    CopyText(name, buffer, size);
    return !name.empty();
}
