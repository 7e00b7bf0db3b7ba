// Ini files that several programs share; nothing is cached. A bare file name lies in the Windows folder.
#pragma once
#include <string>
#include <vector>

std::string GetPrivateProfileString(const std::string& section, const std::string& key, const std::string& fallback, int maxChars,
                                    const std::string& file); // maxChars 0: no limit
int GetPrivateProfileInt(const std::string& section, const std::string& key, int fallback, const std::string& file);
[[nodiscard]] bool WritePrivateProfileString(const std::string& section, const std::string& key, const std::string& value,
                                             const std::string& file);
bool DeletePrivateProfileKey(const std::string& section, const std::string& key, const std::string& file);
std::vector<std::string> PrivateProfileKeys(const std::string& section, const std::string& file); // in the file's order
