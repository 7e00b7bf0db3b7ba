#include "externals/frostel/report/RegistryExport.h"

#include "externals/statlib/Settings.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"

namespace frostel {
namespace {

using Data = std::span<const uint8_t>;

std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '\\' || c == '"') quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

// Each letter becomes the byte of its value.
std::string TextValue(Data data) {
    std::string text;
    ByteReader in(data);
    while (const uint16_t letter = in.U16()) text += letter > UINT8_MAX ? '?' : char(letter);
    return Quoted(text);
}

constexpr size_t kAnySize = 0;
constexpr struct {
    DWORD type;
    size_t size;
    std::string (*format)(Data data);
} kTypes[] = {
    {kRegText, kAnySize, TextValue},
    {kRegDword, 4, [](Data data) { return Format("dword:%08x", Get32le(data.data())); }},
    {kRegType5, 4, [](Data data) { return Format("dword:%02x%02x%02x%02x", data[0], data[1], data[2], data[3]); }},
    {kRegQword, 8, [](Data data) { return Format("qword:%016x", Get64le(data.data())); }},
};

std::string FormatRegistryValue(DWORD type, Data data) {
    for (const auto& row : kTypes)
        if (row.type == type && (row.size == kAnySize || row.size == data.size())) return row.format(data);
    std::string text = Format("hex(%u):", type);
    for (const uint8_t& byte : data) text += Format(&byte == data.data() ? "%02x" : ",%02x", byte);
    return text;
}

std::string KeyLine(const statlib::RegistryRoot& root, const std::string& path) { return Format("[%s\\%s]\n", root.name, path); }

bool ExportKeyTree(const statlib::RegistryRoot& root, const std::string& path, bool isSubKey, std::string& out) {
    constexpr size_t kLongestPath = 259;
    CRegKey key;
    if (!root.root || (isSubKey && path.size() > kLongestPath) || !key.Open(*root.root, path)) return false;
    if (isSubKey) out += KeyLine(root, path);
    std::string name;
    DWORD type = 0;
    std::vector<uint8_t> data;
    int result;
    for (DWORD i = 0; (result = key.EnumValue(i, name, type, data)) == kRegOk; ++i)
        if (Lower(name).find("password") == name.npos)
            out += (name.empty() ? "@" : Quoted(name)) + "=" + FormatRegistryValue(type, data) + "\n";
    if (result != kRegNoMore) return false;
    if (isSubKey) out += "\n";
    for (DWORD i = 0; (result = key.EnumKey(i, name)) == kRegOk; ++i)
        if (!ExportKeyTree(root, path + "\\" + name, true, out)) return false;
    return result == kRegNoMore;
}

} // namespace

bool ExportRegistryKey(const std::string& fileName, const std::string& keyText) {
    const statlib::RegistryRoot* const root = statlib::RegistryRootOf(keyText);
    if (!root) return false;
    std::string text = FileExists(fileName) ? "" : "Windows Registry Editor Version 5.00\n\n";
    CFile file;
    if (!file.Open(fileName, CFile::modeCreate | CFile::modeNoTruncate | CFile::modeWrite | CFile::typeText)) return false;
    const std::string path = keyText.substr(keyText.find('\\') + 1);
    text += KeyLine(*root, path);
    const bool whole = ExportKeyTree(*root, path, false, text);
    file.Seek(0, CFile::end);
    return file.Write(text) && whole;
}

} // namespace frostel
