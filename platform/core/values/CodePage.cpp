// Code page 1252 to UTF-16 and UTF-8 and back.
#include "platform/core/include/Text.h"

#include <algorithm>
#include <iterator>

namespace {

// 0x80 to 0x9F; the five bytes that the code page leaves free stand for themselves.
constexpr char16_t kUpperRow[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
                                    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
                                    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

char16_t ToUnicode(char c) {
    const auto byte = uint8_t(c);
    return byte >= 0x80 && byte < 0xA0 ? kUpperRow[byte - 0x80] : byte;
}

char ToByte(char32_t code) {
    if (code < 0x80 || (code >= 0xA0 && code < 0x100)) return char(code);
    const auto* found = std::find(std::begin(kUpperRow), std::end(kUpperRow), code);
    return found == std::end(kUpperRow) ? '?' : char(0x80 + (found - kUpperRow));
}

bool IsAscii(std::string_view text) {
    return std::all_of(text.begin(), text.end(), [](char c) { return c >= 0; });
}

// The length of the well-formed sequence at the start of the text, or 0.
size_t Decode(std::string_view text, char32_t& code) {
    const auto lead = uint8_t(text[0]);
    const size_t length = lead < 0x80 ? 1 : lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
    if (!length || length > text.size()) return 0;
    code = length == 1 ? lead : lead & (0x7F >> length);
    for (size_t i = 1; i < length; i++) {
        if ((text[i] & 0xC0) != 0x80) return 0;
        code = code << 6 | (text[i] & 0x3F);
    }
    const bool tooLong = (length == 3 && code < 0x800) || (length == 4 && code < 0x10000);
    return tooLong || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000) ? 0 : length;
}

} // namespace

std::u16string To16(std::string_view text) {
    std::u16string out(text.size(), 0);
    std::transform(text.begin(), text.end(), out.begin(), ToUnicode);
    return out;
}

std::string From16(std::u16string_view text) {
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        const bool pair = (text[i] & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00;
        out += pair ? '?' : ToByte(text[i]);
        i += pair;
    }
    return out;
}

std::string ToUtf8(std::string_view text) {
    if (IsAscii(text)) return std::string(text);
    std::string out;
    out.reserve(text.size() + text.size() / 4);
    for (char c : text) {
        const char16_t code = ToUnicode(c);
        if (code < 0x80) {
            out += char(code);
        } else if (code < 0x800) {
            out += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
        } else {
            out += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
        }
    }
    return out;
}

std::string FromUtf8(std::string_view utf8) {
    if (IsAscii(utf8)) return std::string(utf8);
    std::string out;
    out.reserve(utf8.size());
    while (!utf8.empty()) {
        char32_t code = 0;
        const size_t length = Decode(utf8, code);
        out += length ? ToByte(code) : utf8[0]; // a byte that is no UTF-8 is 8-bit text already
        utf8.remove_prefix(length ? length : 1);
    }
    return out;
}
