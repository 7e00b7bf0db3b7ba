#include "quillmod/base/AppSettings.h"

#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"

static constexpr DWORD kLongestText = 1023;

CHKCUAppSettings::CHKCUAppSettings(std::string company, std::string application, std::string section)
    : m_path("Software\\" + company + "\\" + application + (section.empty() ? "" : "\\" + section)) {}

CRegKey CHKCUAppSettings::Open(const std::string& key) const {
    CRegKey opened;
    std::ignore = opened.Create(kRegUser, key.empty() ? m_path : m_path + "\\" + key); // every call on a closed key fails
    return opened;
}

int32_t CHKCUAppSettings::GetInt(const std::string& key, const std::string& name, int32_t fallback) const {
    DWORD type, size = sizeof(int32_t);
    int32_t value = 0;
    return Open(key).Query(name, type, &value, size) == kRegOk ? value : fallback;
}

std::string CHKCUAppSettings::GetString(const std::string& key, const std::string& name, const std::string& fallback) const {
    std::string text;
    return Open(key).GetText(name, text, kLongestText) ? text : fallback;
}

int CHKCUAppSettings::EnumSubKeys(const std::string& key, std::vector<std::string>& names) const {
    names.clear();
    CRegKey opened = Open(key);
    std::string name;
    for (DWORD index = 0;; ++index) {
        if (const int result = opened.EnumKey(index, name)) return result;
        names.push_back(name);
    }
}

void CHKCUAppSettings::SetInt(const std::string& key, const std::string& name, int32_t value) const {
    TellIfSettingUnsaved(Open(key).SetDword(name, DWORD(value)) == kRegOk);
}

void CHKCUAppSettings::SetString(const std::string& key, const std::string& name, const char* text) const {
    if (text)
        TellIfSettingUnsaved(Open(key).SetText(name, text) == kRegOk);
    else
        Open(key).DeleteValue(name);
}
