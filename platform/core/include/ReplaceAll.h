#pragma once
#include <string>

// What has been put in is not searched again. An empty `from` is found nowhere.
inline void ReplaceAll(std::string& text, std::string_view from, std::string_view to) {
    if (from.empty()) return;
    for (size_t at = text.find(from); at != text.npos; at = text.find(from, at + to.size())) text.replace(at, from.size(), to);
}
