#include "platform/core/include/Registry.h"

CProfile::CProfile(std::string company, std::string name) : m_path("Software\\" + company + "\\" + name) {}

int CProfile::GetInt(const std::string& section, const std::string& entry, int fallback) const {
    CRegKey key;
    DWORD value;
    return key.Open(kRegUser, m_path + "\\" + section) && key.GetDword(entry, value) ? int(value) : fallback;
}

std::string CProfile::GetString(const std::string& section, const std::string& entry, const std::string& fallback) const {
    CRegKey key;
    std::string value;
    return key.Open(kRegUser, m_path + "\\" + section) && key.GetText(entry, value) ? value : fallback;
}

bool CProfile::GetBinary(const std::string& section, const std::string& entry, std::vector<uint8_t>& out) const {
    CRegKey key;
    return key.Open(kRegUser, m_path + "\\" + section) && key.GetBinary(entry, out);
}

bool CProfile::WriteInt(const std::string& section, const std::string& entry, int value) {
    CRegKey key;
    return key.Create(kRegUser, m_path + "\\" + section) && key.SetDword(entry, DWORD(value)) == kRegOk;
}

bool CProfile::WriteString(const std::string& section, const std::string& entry, std::string_view value) {
    CRegKey key;
    return key.Create(kRegUser, m_path + "\\" + section) && key.SetText(entry, value) == kRegOk;
}

bool CProfile::WriteBinary(const std::string& section, const std::string& entry, const void* data, size_t size) {
    CRegKey key;
    return key.Create(kRegUser, m_path + "\\" + section) && key.SetBinary(entry, data, DWORD(size)) == kRegOk;
}

bool CProfile::DeleteEntry(const std::string& section, const std::string& entry) {
    CRegKey key;
    return key.Open(kRegUser, m_path + "\\" + section) && key.DeleteValue(entry) == kRegOk;
}
