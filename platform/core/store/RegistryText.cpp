#include "platform/core/store/RegistryText.h"

#include "platform/core/files/Native.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <QString>

namespace {

struct TypeWord {
    DWORD type;
    const char* word;
};
constexpr TypeWord kTypeWords[] = {{kRegText, "text"},     {kRegExpand, "expand"}, {kRegMulti, "multi"},
                                   {kRegBinary, "binary"}, {kRegDword, "dword"},   {kRegQword, "qword"}};

constexpr char kHex[] = "0123456789ABCDEF";

int HexDigit(char c) {
    const char* digit = c ? std::strchr(kHex, ToUpper(c)) : nullptr;
    return digit ? int(digit - kHex) : -1;
}

std::string ToHex(std::span<const uint8_t> data) {
    std::string text;
    text.reserve(data.size() * 2);
    for (uint8_t byte : data) text += {kHex[byte >> 4], kHex[byte & 15]};
    return text;
}

bool FromHex(std::string_view text, std::vector<uint8_t>& data) {
    data.clear();
    data.reserve(text.size() / 2);
    for (size_t i = 0; i + 1 < text.size(); i += 2) {
        const int high = HexDigit(text[i]), low = HexDigit(text[i + 1]);
        if (high < 0 || low < 0) return false;
        data.push_back(uint8_t(high << 4 | low));
    }
    return text.size() % 2 == 0;
}

bool IsTextType(DWORD type) { return type == kRegText || type == kRegExpand || type == kRegMulti; }

// The readable form; not every value has one: a text may lack its zero, a number may have an odd size.
std::string Readable(DWORD type, std::span<const uint8_t> data) {
    if (type == kRegDword && data.size() == 4) return Format("%u", Get32le(data.data()));
    if (type == kRegQword && data.size() == 8) return Format("%u", Get64le(data.data()));
    if (!IsTextType(type) || data.size() < 2) return {};
    std::u16string text(data.size() / 2 - 1, 0);
    std::memcpy(text.data(), data.data(), text.size() * 2);
    const QByteArray utf8 = QString::fromStdU16String(text).toUtf8();
    return EscapeText({utf8.constData(), size_t(utf8.size())});
}

bool FromReadable(DWORD type, std::string_view text, std::vector<uint8_t>& data) {
    ByteWriter out;
    if (IsTextType(type)) {
        const std::string utf8 = UnescapeText(text);
        const std::u16string wide = QString::fromUtf8(utf8.data(), int(utf8.size())).toStdU16String();
        out.Write(wide.c_str(), (wide.size() + 1) * 2);
    } else if (!IsNumber(text)) {
        return false;
    } else if (type == kRegDword) {
        out.U32(uint32_t(ParseInt64(text)));
    } else {
        out.U64(std::strtoull(std::string(text).c_str(), nullptr, 10));
    }
    data = out.Release();
    return true;
}

} // namespace

std::string KeyFolder(int root, const std::string& path) {
    if (root != kRegMachine && root != kRegUser) return {};
    static constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyz0123456789 _-.+&()$,@!";
    std::string folder = NativeHome() + (root == kRegMachine ? "registry/machine/" : "registry/user/");
    for (const std::string& step : Split(path, '\\', false)) {
        const std::string name = Lower(step);
        for (size_t i = 0; i < name.size(); i++) {
            // A key of the name of our own file, or one that means a folder, gets its first letter in figures.
            const bool taken = i == 0 && (name == "values" || name[0] == '.');
            if (!taken && kPlain.find(name[i]) != std::string_view::npos)
                folder += name[i];
            else
                folder += {'%', kHex[uint8_t(name[i]) >> 4], kHex[uint8_t(name[i]) & 15]};
        }
        folder += '/';
    }
    return folder;
}

std::string EscapeText(std::string_view utf8) {
    std::string out;
    out.reserve(utf8.size());
    for (char c : utf8) {
        if (c == '%' || uint8_t(c) < 32 || c == 127)
            out += {'%', kHex[uint8_t(c) >> 4], kHex[uint8_t(c) & 15]};
        else
            out += c;
    }
    return out;
}

std::string UnescapeText(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        const int high = text[i] == '%' && i + 2 < text.size() ? HexDigit(text[i + 1]) : -1;
        const int low = high < 0 ? -1 : HexDigit(text[i + 2]);
        out += low < 0 ? text[i] : char(high << 4 | low);
        if (low >= 0) i += 2;
    }
    return out;
}

std::string ValueText(DWORD type, std::span<const uint8_t> data) {
    for (const TypeWord& row : kTypeWords) {
        if (row.type != type) continue;
        if (type == kRegBinary) return row.word + ("\t" + ToHex(data));
        const std::string text = Readable(type, data);
        std::vector<uint8_t> same;
        if (FromReadable(type, text, same) && std::equal(same.begin(), same.end(), data.begin(), data.end()))
            return row.word + ("\t" + text);
    }
    return Format("type%u\t", type) + ToHex(data);
}

bool ReadValueText(std::string_view text, DWORD& type, std::vector<uint8_t>& data) {
    const size_t tab = text.find('\t');
    if (tab == std::string_view::npos) return false;
    const std::string_view word = text.substr(0, tab), rest = text.substr(tab + 1);
    for (const TypeWord& row : kTypeWords) {
        if (word != row.word) continue;
        type = row.type;
        return type == kRegBinary ? FromHex(rest, data) : FromReadable(type, rest, data);
    }
    if (!word.starts_with("type") || !IsNumber(word.substr(4))) return false;
    type = DWORD(ParseInt64(word.substr(4)));
    return FromHex(rest, data);
}
