#include "platform/tools/Command.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <optional>

namespace {

struct Place {
    int root = -1;
    std::string path;
};

Place ParsePlace(const std::string& text) {
    static constexpr struct {
        const char* name;
        int root;
    } kRoots[] = {{"user", kRegUser}, {"HKCU", kRegUser}, {"machine", kRegMachine}, {"HKLM", kRegMachine}};
    const size_t end = std::min(text.find('\\'), text.size());
    for (const auto& row : kRoots) {
        if (CompareNoCase(text.substr(0, end), row.name) == 0) return {row.root, text.substr(std::min(end + 1, text.size()))};
    }
    return {};
}

std::string Hex(const std::vector<uint8_t>& data) {
    std::string text;
    for (uint8_t byte : data) text += Format("%02x", byte);
    return text;
}

std::string Shown(DWORD type, const std::vector<uint8_t>& data) {
    if (type == kRegDword && data.size() == 4) return Format("%u", Get32le(data.data()));
    if (type == kRegQword && data.size() == 8) return Format("%u", Get64le(data.data()));
    if (type != kRegText && type != kRegExpand && type != kRegMulti) return Hex(data);
    std::u16string text(data.size() / 2, 0);
    std::memcpy(text.data(), data.data(), text.size() * 2);
    while (text.ends_with(u'\0')) text.pop_back();
    std::replace(text.begin(), text.end(), u'\0', u'\n');
    return From16(text);
}

const char* TypeName(DWORD type) {
    switch (type) {
    case kRegText: return "text";
    case kRegExpand: return "expand";
    case kRegBinary: return "binary";
    case kRegDword: return "dword";
    case kRegMulti: return "multi";
    case kRegQword: return "qword";
    default: return "other";
    }
}

int Get(const Arguments& args) {
    const Place place = ParsePlace(args[0]);
    CRegKey key;
    DWORD type, size = 0;
    if (!key.Open(place.root, place.path) || key.Query(args[1], type, nullptr, size) != kRegOk) return Fail("no such value");
    std::vector<uint8_t> data(size);
    if (key.Query(args[1], type, data.data(), size) != kRegOk) return Fail("the value changed while it was read");
    Print(Shown(type, data));
    return 0;
}

int Set(const Arguments& args) {
    const Place place = ParsePlace(args[0]);
    CRegKey key;
    if (place.root < 0) return Fail("a key begins with user\\ or machine\\");
    constexpr char kUnwritten[] = "the registry cannot be written. Is the disk full?";
    if (!key.Create(place.root, place.path)) return Fail(kUnwritten);
    const std::string &name = args[1], &value = args[2], type = args.size() > 3 ? args[3] : "text";
    std::optional<int> result;
    if (type == "text") {
        result = key.SetText(name, value);
    } else if (type == "dword" && IsNumber(value) && ParseInt64(value) >= INT32_MIN && ParseInt64(value) <= UINT32_MAX) {
        result = key.SetDword(name, DWORD(ParseInt64(value)));
    } else if (type == "binary") {
        std::vector<uint8_t> bytes;
        for (size_t i = 0; i < value.size(); i += 2) bytes.push_back(uint8_t(std::strtoul(value.substr(i, 2).c_str(), nullptr, 16)));
        if (Hex(bytes) == Lower(value)) result = key.SetBinary(name, bytes.data(), DWORD(bytes.size()));
    }
    if (!result) return Fail("types are text, dword (a number of 32 bits) and binary (pairs of hexadecimal digits)");
    return *result == kRegOk ? 0 : Fail(kUnwritten);
}

int Delete(const Arguments& args) {
    const Place place = ParsePlace(args[0]);
    CRegKey key;
    const int result = args.size() == 1                   ? CRegKey::DeleteTree(place.root, place.path)
                       : key.Open(place.root, place.path) ? key.DeleteValue(args[1])
                                                          : int(kRegMissing);
    return result == kRegOk ? 0 : Fail("nothing of that name");
}

int List(const Arguments& args) {
    const Place place = ParsePlace(args[0]);
    CRegKey key;
    if (!key.Open(place.root, place.path)) return Fail("no such key");
    std::string name;
    DWORD type;
    std::vector<uint8_t> data;
    for (DWORD i = 0; key.EnumKey(i, name) == kRegOk; i++) Print(name + "\\");
    for (DWORD i = 0; key.EnumValue(i, name, type, data) == kRegOk; i++)
        Print(Format("%s (%s) = %s", name, TypeName(type), Shown(type, data)));
    return 0;
}

const Command kRows[] = {
    {"reg get", "<key> <name>", "a value of the registry; keys begin with user\\ or machine\\", Get},
    {"reg set", "<key> <name> <value> [type]", "writes it as text, dword or binary", Set},
    {"reg delete", "<key> [name]", "takes out the value, or the key with all below it", Delete},
    {"reg list", "<key>", "the keys and values of a key", List},
};
const CommandRows s_rows(kRows);

} // namespace
