// The program's folders and the values of its profile.
#include "ravolt/app/RavoltApp.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

static std::string Section(const std::string& name) { return "Software\\Zentrik\\Ravolt_6_2_1\\" + name; }

bool RavoltApp::WriteProfileBinaryById(const std::string& section, const std::string& name, const void* data, size_t size) {
    CRegKey key;
    return key.Create(kRegUser, Section(section)) && key.SetBinary(name, data, DWORD(size)) == kRegOk;
}

bool RavoltApp::GetProfileBinaryById(const std::string& section, const std::string& name, void* data, size_t size) {
    CRegKey key;
    return key.Open(kRegUser, Section(section)) && key.GetBinary(name, data, DWORD(size));
}

bool RavoltApp::WriteProfileStringById(const std::string& section, const std::string& name, const std::string& text) {
    return WriteProfileBinaryById(section, name, text.c_str(), text.size() + 1);
}

bool RavoltApp::GetProfileStringById(const std::string& section, const std::string& name, std::string& text) {
    CRegKey key;
    std::vector<uint8_t> bytes;
    if (!key.Open(kRegUser, Section(section)) || !key.GetBinary(name, bytes) || bytes.empty()) return false;
    text.assign(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
    return true;
}

bool RavoltApp::WriteProfileIntById(const std::string& section, const std::string& name, int32_t value) {
    return WriteProfileBinaryById(section, name, &value, sizeof value);
}

int32_t RavoltApp::GetProfileIntById(const std::string& section, const std::string& name, int32_t fallback) {
    int32_t value;
    return GetProfileBinaryById(section, name, &value, sizeof value) ? value : fallback;
}

std::string RavoltApp::GetProgramFolder() { return ProgramFolder(); }
std::string RavoltApp::GetWorkspacesFolder() { return PathJoin(ProgramFolder(), "Workspaces"); }
std::string RavoltApp::GetSymbolsFolder() { return PathJoin(ProgramFolder(), "Symbols"); }
std::string RavoltApp::GetLayoutsFolder() { return PathJoin(ProgramFolder(), "Layouts"); }
std::string RavoltApp::GetUserFolder() { return PathJoin(ProgramFolder(), "User"); }
std::string RavoltApp::GetSoundsFolder() { return PathJoin(ProgramFolder(), "Sounds"); }
std::string RavoltApp::GetOptionsFolder() { return PathJoin(ProgramFolder(), "Options"); }
std::string RavoltApp::GetQuotesFolder() { return PathJoin(ProgramFolder(), "Quotes"); }
std::string RavoltApp::GetIndustryGroupsFolder() { return PathJoin(GetSymbolsFolder(), "IndustryGroups"); }

void RavoltApp::CreateUserFolders() {
    for (const auto& folder : {GetWorkspacesFolder(), GetSymbolsFolder(), GetLayoutsFolder(), GetUserFolder(), GetSoundsFolder()})
        CreateFolder(folder);
}

bool RavoltApp::GetBrokerPageUrl(std::string& address) {
    if (GetProfileStringById("Browser", "Broker Page", address) && !address.empty()) return true;
    CFile file;
    if (!file.Open(PathJoin(ProgramFolder(), "BrokerUrl.inf"), CFile::modeRead | CFile::typeText)) return false;
    address.clear();
    file.ReadLine(address);
    address = TrimRight(address);
    return true;
}
