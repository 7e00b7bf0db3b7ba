#include "ravolt/base/Profile.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/UnsavedValues.h"

static std::string Section(const std::string& name) { return "Software\\Zentrik\\Ravolt_6_2_1\\" + name; }

bool WriteProfileBinaryById(const std::string& section, const std::string& name, const void* data, size_t size) {
    return TellIfSettingUnsaved(WriteOrKeepValue(Section(section), name, std::string(static_cast<const char*>(data), size)));
}

bool GetProfileBinaryById(const std::string& section, const std::string& name, void* data, size_t size) {
    CRegKey key;
    return key.Open(kRegUser, Section(section)) && key.GetBinary(name, data, DWORD(size));
}

bool WriteProfileStringById(const std::string& section, const std::string& name, const std::string& text) {
    return WriteProfileBinaryById(section, name, text.c_str(), text.size() + 1);
}

bool GetProfileStringById(const std::string& section, const std::string& name, std::string& text) {
    CRegKey key;
    std::vector<uint8_t> bytes;
    if (!key.Open(kRegUser, Section(section)) || !key.GetBinary(name, bytes) || bytes.empty()) return false;
    text.assign(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
    return true;
}

bool WriteProfileIntById(const std::string& section, const std::string& name, int32_t value) {
    return WriteProfileBinaryById(section, name, &value, sizeof value);
}

int32_t GetProfileIntById(const std::string& section, const std::string& name, int32_t fallback) {
    int32_t value;
    return GetProfileBinaryById(section, name, &value, sizeof value) ? value : fallback;
}

std::string GetProgramFolder() { return ProgramFolder(); }
std::string GetWorkspacesFolder() { return PathJoin(ProgramFolder(), "Workspaces"); }
std::string GetSymbolsFolder() { return PathJoin(ProgramFolder(), "Symbols"); }
std::string GetLayoutsFolder() { return PathJoin(ProgramFolder(), "Layouts"); }
std::string GetUserFolder() { return PathJoin(ProgramFolder(), "User"); }
std::string GetSoundsFolder() { return PathJoin(ProgramFolder(), "Sounds"); }
std::string GetOptionsFolder() { return PathJoin(ProgramFolder(), "Options"); }
std::string GetQuotesFolder() { return PathJoin(ProgramFolder(), "Quotes"); }
std::string GetIndustryGroupsFolder() { return PathJoin(GetSymbolsFolder(), "IndustryGroups"); }

void CreateUserFolders() {
    for (const auto& folder : {GetWorkspacesFolder(), GetSymbolsFolder(), GetLayoutsFolder(), GetUserFolder(), GetSoundsFolder()})
        CreateFolder(folder);
}

static constexpr char kBrowser[] = "Browser", kBrokerPage[] = "Broker Page";

bool GetBrokerPageUrl(std::string& address) {
    return (GetProfileStringById(kBrowser, kBrokerPage, address) && !address.empty()) || GetDeliveredBrokerPageUrl(address);
}

bool StoreBrokerPageUrl(const std::string& address) { return WriteProfileStringById(kBrowser, kBrokerPage, address); }

bool GetDeliveredBrokerPageUrl(std::string& address) {
    CFile file;
    if (!file.Open(PathJoin(ProgramFolder(), "BrokerUrl.inf"), CFile::modeRead | CFile::typeText)) return false;
    if (!file.ReadLine(address)) address.clear();
    address = TrimRight(address);
    return true;
}
