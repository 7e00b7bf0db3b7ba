#include "platform/core/include/Text.h"

#include "platform/core/include/Characters.h"
#include "platform/core/values/CLocale.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <climits>
#include <cmath>
#include <cstdlib>

namespace {

// Letters of code page 1252 and their partners.
constexpr std::array<char, 256> MakeCaseTable(bool upper) {
    std::array<char, 256> table{};
    for (int i = 0; i < 256; i++) table[size_t(i)] = char(i);
    auto pair = [&](int low, int high) { upper ? table[size_t(low)] = char(high) : table[size_t(high)] = char(low); };
    for (int c = 'a'; c <= 'z'; c++) pair(c, c - 32);
    for (int c = 0xE0; c <= 0xFE; c++)
        if (c != 0xF7) pair(c, c - 32);
    pair(0x9A, 0x8A);
    pair(0x9C, 0x8C);
    pair(0x9E, 0x8E);
    pair(0xFF, 0x9F);
    return table;
}
constexpr auto kUpper = MakeCaseTable(true);
constexpr auto kLower = MakeCaseTable(false);

std::string_view SkipBlanks(std::string_view text) {
    while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
    return text;
}

// The leading number of a text without blanks before it; `used` is 0 when there is none.
double Number(std::string_view text, size_t& used) {
    used = 0;
    const size_t sign = !text.empty() && (text[0] == '+' || text[0] == '-');
    const std::string_view digits = text.substr(sign);
    const size_t first = !digits.empty() && digits[0] == '.';
    if (digits.size() <= first || !IsDigit(digits[first])) return 0; // also keeps out "inf" and "nan"
    double value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    const size_t length = size_t(end - digits.data());
    if (error == std::errc::result_out_of_range) value = strtod_l(std::string(digits.substr(0, length)).c_str(), nullptr, CLocale());
    used = sign + length;
    return text[0] == '-' ? -value : value;
}

int HexDigit(char c) { return IsDigit(c) ? c - '0' : ToLower(c) >= 'a' && ToLower(c) <= 'f' ? ToLower(c) - 'a' + 10 : -1; }

} // namespace

char ToUpper(char c) { return kUpper[uint8_t(c)]; }
char ToLower(char c) { return kLower[uint8_t(c)]; }

std::string Upper(std::string_view text) {
    std::string out(text);
    std::transform(out.begin(), out.end(), out.begin(), ToUpper);
    return out;
}

std::string Lower(std::string_view text) {
    std::string out(text);
    std::transform(out.begin(), out.end(), out.begin(), ToLower);
    return out;
}

int CompareNoCase(std::string_view a, std::string_view b) {
    const size_t both = std::min(a.size(), b.size());
    for (size_t i = 0; i < both; i++) {
        const auto x = uint8_t(ToLower(a[i])), y = uint8_t(ToLower(b[i]));
        if (x != y) return x < y ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

std::string Trim(std::string_view text) { return TrimRight(SkipBlanks(text)); }
std::string TrimLeft(std::string_view text) { return std::string(SkipBlanks(text)); }
std::string TrimRight(std::string_view text) {
    while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
    return std::string(text);
}

std::vector<std::string> Split(std::string_view text, char separator, bool keepEmpty) {
    std::vector<std::string> parts;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find(separator, start), text.size());
        if (keepEmpty || end > start) parts.emplace_back(text.substr(start, end - start));
        start = end + 1;
    }
    return parts;
}

int64_t ParseInt64(std::string_view text) {
    text = SkipBlanks(text);
    if (!text.empty() && text[0] == '+' && text.size() > 1 && IsDigit(text[1])) text.remove_prefix(1);
    int64_t value = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    if (result.ec == std::errc::result_out_of_range) return text[0] == '-' ? INT64_MIN : INT64_MAX;
    return value;
}

int32_t ParseInt(std::string_view text) { return int32_t(std::clamp<int64_t>(ParseInt64(text), INT32_MIN, INT32_MAX)); }

double ParseDouble(std::string_view text) {
    size_t used;
    return Number(SkipBlanks(text), used);
}

bool IsNumber(std::string_view text) {
    size_t used;
    Number(text, used);
    return used && used == text.size();
}

std::string ShortestDouble(double value) { return Format("%.15g", value); }

int32_t ToInt32(double value) { return value > -2147483649.0 && value < 2147483648.0 ? int32_t(value) : INT32_MIN; }

int32_t ToCoord(double value) {
    if (std::isnan(value)) return 0;
    return int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX)));
}

int32_t MulDiv(int32_t a, int32_t b, int32_t divisor) {
    if (!divisor) return -1;
    const int64_t product = int64_t(a) * b, by = std::abs(int64_t(divisor));
    int64_t result = (std::abs(product) + by / 2) / by;
    if ((product < 0) != (divisor < 0)) result = -result;
    return result < INT32_MIN || result > INT32_MAX ? -1 : int32_t(result);
}

std::string FillTemplate(std::string_view text, const std::vector<std::string>& values) {
    std::string out;
    size_t next = 0;
    for (size_t i = 0; i < text.size(); i++) {
        const char after = text[i] == '%' && i + 1 < text.size() ? text[i + 1] : 0;
        if (after == '%') {
            out += '%';
            i++;
        } else if (after == 's' && next < values.size()) {
            out += values[next++];
            i++;
        } else {
            out += text[i];
        }
    }
    return out;
}

std::string UrlEncode(std::string_view value) {
    static constexpr char kHex[] = "0123456789ABCDEF";
    std::string out;
    for (char c : ToUtf8(value)) {
        const bool plain = IsDigit(c) || (ToLower(c) >= 'a' && ToLower(c) <= 'z') || c == '-' || c == '_' || c == '.' || c == '~';
        if (plain)
            out += c;
        else
            out += {'%', kHex[uint8_t(c) >> 4], kHex[uint8_t(c) & 15]};
    }
    return out;
}

std::string UrlDecode(std::string_view value) {
    std::string out;
    for (size_t i = 0; i < value.size(); i++) {
        const int high = value[i] == '%' && i + 2 < value.size() ? HexDigit(value[i + 1]) : -1;
        const int low = high >= 0 ? HexDigit(value[i + 2]) : -1;
        if (low >= 0) {
            out += char(high << 4 | low);
            i += 2;
        } else {
            out += value[i] == '+' ? ' ' : value[i];
        }
    }
    return FromUtf8(out);
}
