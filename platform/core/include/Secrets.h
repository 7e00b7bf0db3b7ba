// Passwords in ini files. They stand there protected, so that only this user's suite can read them.
#pragma once
#include <optional>
#include <string>

// The stored form of a secret, for other places than ini files.
std::string ProtectText(const std::string& secret); // empty when it can't be protected
bool IsProtectedText(const std::string& stored);
std::optional<std::string> UnprotectText(const std::string& stored);

// A value that stands in the clear is read too, and written back protected. One that can't be opened counts as missing.
std::string GetPrivateProfileSecret(const std::string& section, const std::string& key, const std::string& fallback,
                                    const std::string& file);
[[nodiscard]] bool WritePrivateProfileSecret(const std::string& section, const std::string& key, const std::string& secret,
                                             const std::string& file);
