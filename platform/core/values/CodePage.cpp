// Code page 1252 to UTF-16 and UTF-8 and back.
#include "platform/core/include/Letters.h"
#include "platform/core/include/ReplaceAll.h"
#include "platform/core/include/Text.h"

#include <QChar>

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

// -1 for what the code page lacks.
int ToByte(char32_t code) {
    if (code < 0x80 || (code >= 0xA0 && code < 0x100)) return int(code);
    const auto* found = std::find(std::begin(kUpperRow), std::end(kUpperRow), code);
    return found == std::end(kUpperRow) ? -1 : int(0x80 + (found - kUpperRow));
}

// A spelled unit of UTF-16: its highest bit chooses the first byte, five bits go into each of the others. None of them has another case,
// separates anything or ends a text, so names and paths can be folded, compared and taken apart as ever.
constexpr size_t kSpelledLength = 4;
constexpr uint8_t kFirstDigit = 0xA0;

void Put(std::string& out, char16_t unit) {
    const int byte = ToByte(unit);
    if (byte >= 0) {
        out += char(byte);
        return;
    }
    out += unit & 0x8000 ? kSpelling[1] : kSpelling[0];
    for (const int shift : {10, 5, 0}) out += char(kFirstDigit + (unit >> shift & 31));
}

char16_t Take(std::string_view& text) {
    const char first = text[0];
    if (IsSpelling(first) && text.size() >= kSpelledLength) {
        unsigned unit = first == kSpelling[1];
        bool whole = true;
        for (size_t i = 1; i < kSpelledLength; i++) {
            const unsigned digit = uint8_t(text[i]) - unsigned(kFirstDigit);
            whole &= digit < 32;
            unit = unit << 5 | (digit & 31);
        }
        if (whole && ToByte(unit) < 0) { // else the free byte stands for itself
            text.remove_prefix(kSpelledLength);
            return char16_t(unit);
        }
    }
    text.remove_prefix(1);
    return ToUnicode(first);
}

constexpr bool IsHighHalf(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
constexpr bool IsLowHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// A letter beyond UTF-16's first plane is spelled in two halves.
char32_t TakeLetter(std::string_view& text) {
    const char16_t unit = Take(text);
    if (!IsHighHalf(unit) || text.empty()) return unit;
    std::string_view rest = text;
    const char16_t low = Take(rest);
    if (!IsLowHalf(low)) return unit;
    text = rest;
    return 0x10000 + ((char32_t(unit) & 0x3FF) << 10 | (low & 0x3FF));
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
    std::u16string out;
    out.reserve(text.size());
    while (!text.empty()) out += Take(text);
    return out;
}

std::string From16(std::u16string_view text) {
    std::string out;
    out.reserve(text.size());
    for (const char16_t unit : text) Put(out, unit);
    return out;
}

std::string ToUtf8(std::string_view text) {
    if (IsAscii(text)) return std::string(text);
    std::string out;
    out.reserve(text.size() + text.size() / 4);
    while (!text.empty()) {
        char32_t code = TakeLetter(text);
        if (code >= 0xD800 && code < 0xE000) code = 0xFFFD; // half a letter
        if (code < 0x80) {
            out += char(code);
        } else if (code < 0x800) {
            out += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
        } else if (code < 0x10000) {
            out += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
        } else {
            out += {char(0xF0 | code >> 18), char(0x80 | (code >> 12 & 0x3F)), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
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
        if (!length) {
            out += utf8[0]; // a byte that is no UTF-8 is 8-bit text already
        } else if (code < 0x10000) {
            Put(out, char16_t(code));
        } else {
            Put(out, char16_t(0xD7C0 + (code >> 10)));
            Put(out, char16_t(0xDC00 | (code & 0x3FF)));
        }
        utf8.remove_prefix(length ? length : 1);
    }
    return out;
}

std::string DecodeText(std::string_view bytes) {
    static constexpr std::string_view kMark = "\xEF\xBB\xBF";
    if (IsAscii(bytes)) return std::string(bytes);
    if (bytes.starts_with(kMark)) return FromUtf8(bytes.substr(kMark.size()));
    for (std::string_view rest = bytes; !rest.empty();) {
        char32_t code;
        const size_t length = Decode(rest, code);
        if (!length) return std::string(bytes);
        rest.remove_prefix(length);
    }
    return FromUtf8(bytes);
}

std::string LetterOf(uint32_t character) {
    const auto unit = char16_t(character);
    return character < 0x100 ? std::string(1, char(character)) : From16({&unit, 1});
}

bool HasForeignLetter(std::string_view text) {
    return !IsAscii(text) && std::ranges::any_of(To16(text), [](char16_t unit) { return unit >= 0x80 && QChar::isLetter(unit); });
}

std::string WithPlainLetters(std::string text) {
    constexpr char16_t kFirstWide = 0xFF01, kLastWide = 0xFF5E, kWideBlank = 0x3000, kDottedCapital = 0x130, kDotless = 0x131;
    if (IsAscii(text)) return text;
    std::u16string letters = To16(text);
    for (char16_t& c : letters)
        if (c >= kFirstWide && c <= kLastWide)
            c = char16_t(c - kFirstWide + '!');
        else if (c == kWideBlank)
            c = ' ';
        else if (c == kDottedCapital || c == kDotless)
            c = c == kDotless ? 'i' : 'I';
    return From16(letters);
}

size_t SpelledLength(std::string_view text) {
    const size_t size = text.size();
    TakeLetter(text);
    return size - text.size();
}

std::string_view WholeLetters(std::string_view text, size_t most) {
    if (text.size() <= most) return text;
    for (size_t at = most - std::min(most, 2 * kSpelledLength - 1); at < most; at++) {
        if (at + LetterLength(text.substr(at)) > most) return text.substr(0, at);
    }
    return text.substr(0, most);
}
