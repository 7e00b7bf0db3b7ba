// Named values below one application key of the user's registry. Every call opens what it needs; failures read as the default.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

class CRegKey;

class CHKCUAppSettings {
public:
    CHKCUAppSettings(std::string company, std::string application, std::string section = "");
    int32_t GetInt(const std::string& key, const std::string& name, int32_t fallback) const; // `key` "" is the application's own
    std::string GetString(const std::string& key, const std::string& name, const std::string& fallback) const;
    int EnumSubKeys(const std::string& key, std::vector<std::string>& names) const;
    void SetInt(const std::string& key, const std::string& name, int32_t value) const;
    void SetString(const std::string& key, const std::string& name, const char* text) const; // null removes the value

private:
    CRegKey Open(const std::string& key) const; // makes what is missing
    std::string m_path;
};
