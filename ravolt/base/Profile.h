// The program's folders and the values of its profile.
#pragma once
#include <cstdint>
#include <string>

// Folders end without a separator, except the program folder
std::string GetProgramFolder();
std::string GetWorkspacesFolder();
std::string GetSymbolsFolder();
std::string GetLayoutsFolder();
std::string GetUserFolder();
std::string GetSoundsFolder();
std::string GetOptionsFolder();
std::string GetQuotesFolder();
std::string GetIndustryGroupsFolder();
void CreateUserFolders();

bool GetBrokerPageUrl(std::string& address); // the user's choice, else the next
bool GetDeliveredBrokerPageUrl(std::string& address);
[[nodiscard]] bool StoreBrokerPageUrl(const std::string& address);

// Values of the program's profile, all stored as bytes. False, or the fallback, when missing or of another size.
bool WriteProfileStringById(const std::string& section, const std::string& name, const std::string& text);
bool GetProfileStringById(const std::string& section, const std::string& name, std::string& text);
bool WriteProfileBinaryById(const std::string& section, const std::string& name, const void* data, size_t size);
bool GetProfileBinaryById(const std::string& section, const std::string& name, void* data, size_t size);
bool WriteProfileIntById(const std::string& section, const std::string& name, int32_t value);
int32_t GetProfileIntById(const std::string& section, const std::string& name, int32_t fallback);
