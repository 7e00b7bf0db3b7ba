// How keys and values of the registry are written as text.
#pragma once
#include "platform/core/include/Registry.h"

#include <span>

std::string KeyFolder(int root, const std::string& path); // its real path, ends in "/"; "" for an unknown root
std::string EscapeText(std::string_view utf8);            // what would end a field or a line becomes %XX
std::string UnescapeText(std::string_view text);
std::string ValueText(DWORD type, std::span<const uint8_t> data); // type word, tab, data
bool ReadValueText(std::string_view text, DWORD& type, std::vector<uint8_t>& data);
