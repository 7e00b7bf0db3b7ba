// Two roots of keys and values in the suite folder, shared by all programs. A write is seen by the next read of any process.
#pragma once
#include "platform/core/include/Types.h"

#include <string>
#include <string_view>
#include <vector>

enum RegRoot { kRegMachine = 0, kRegUser = 1 };
enum RegType : DWORD { kRegText = 1, kRegExpand = 2, kRegBinary = 3, kRegDword = 4, kRegType5 = 5, kRegMulti = 7, kRegQword = 11 };
enum RegResult { kRegOk = 0, kRegMissing = 2, kRegInvalid = 87, kRegMoreData = 234, kRegNoMore = 259 };

class CRegKey {
public:
    [[nodiscard]] bool Open(int root, const std::string& path);   // fails when the key is missing
    [[nodiscard]] bool Create(int root, const std::string& path); // makes it when needed
    bool IsOpen() const { return !m_folder.empty(); }

    [[nodiscard]] int Query(const std::string& name, DWORD& type, void* data, DWORD& size); // texts as UTF-16 with their zero
    [[nodiscard]] int SetRaw(const std::string& name, DWORD type, const void* data, DWORD size);

    // The typed readers fail on another type and then leave their output alone.
    bool GetDword(const std::string& name, DWORD& out);
    bool GetText(const std::string& name, std::string& out, DWORD max = 0);
    bool GetBinary(const std::string& name, void* data, DWORD size, DWORD* got = nullptr); // the exact size, or with `got` any up to it
    bool GetBinary(const std::string& name, std::vector<uint8_t>& out);
    [[nodiscard]] int SetDword(const std::string& name, DWORD value);
    [[nodiscard]] int SetText(const std::string& name, std::string_view value);
    [[nodiscard]] int SetBinary(const std::string& name, const void* data, DWORD size);

    int EnumKey(DWORD index, std::string& name); // stable while other keys are written
    int EnumValue(DWORD index, std::string& name, DWORD& type, std::vector<uint8_t>& data);
    int DeleteValue(const std::string& name);
    static int DeleteTree(int root, const std::string& path);

private:
    bool Read(const std::string& name, DWORD& type, std::vector<uint8_t>& data) const;
    std::string m_folder;
    std::vector<std::string> m_keys; // as listed when the first one was asked for
};

// The profile of one program: user key Software\<company>\<name>. Sections may hold "\"; keys come into being with the first write.
class CProfile {
public:
    CProfile() = default;
    CProfile(std::string company, std::string name);

    int GetInt(const std::string& section, const std::string& entry, int fallback) const;
    std::string GetString(const std::string& section, const std::string& entry, const std::string& fallback = "") const;
    bool GetBinary(const std::string& section, const std::string& entry, std::vector<uint8_t>& out) const;
    [[nodiscard]] bool WriteInt(const std::string& section, const std::string& entry, int value);
    [[nodiscard]] bool WriteString(const std::string& section, const std::string& entry, std::string_view value);
    [[nodiscard]] bool WriteBinary(const std::string& section, const std::string& entry, const void* data, size_t size);
    bool DeleteEntry(const std::string& section, const std::string& entry);
    const std::string& Path() const { return m_path; }

private:
    std::string m_path;
};
