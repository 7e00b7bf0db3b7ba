// Percent formats over typed arguments, for 8-bit and UTF-16 text alike.
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace {

constexpr int kLongest = 4096; // for widths and precisions: a damaged format must not ask for gigabytes

struct Directive {
    bool left = false, plus = false, blank = false, alternate = false, zero = false;
    int width = 0;
    int precision = -1;
    char conversion = 0;
};

void Append(std::string& out, const FormatArg& arg, size_t most) {
    if (arg.kind == FormatArg::Wide)
        out += From16(arg.wide.substr(0, most));
    else
        out += WholeLetters(arg.narrow, most);
}
void Append(std::u16string& out, const FormatArg& arg, size_t most) {
    if (arg.kind == FormatArg::Wide)
        out += arg.wide.substr(0, most);
    else
        out += To16(WholeLetters(arg.narrow, most));
}
void AppendCharacter(std::string& out, int64_t code) { out += char(code); }
void AppendCharacter(std::u16string& out, int64_t code) {
    out += code >= -128 && code < 256 ? To16(std::string(1, char(code)))[0] : char16_t(code);
}

// What the argument is worth as a number of the size that it has after the usual promotion.
uint64_t Bits(const FormatArg& arg, bool asSigned) {
    if (arg.kind == FormatArg::Pointer) return reinterpret_cast<uintptr_t>(arg.pointer);
    if (arg.kind == FormatArg::Real) return std::abs(arg.real) < 9.2e18 ? uint64_t(int64_t(arg.real)) : uint64_t(INT64_MIN);
    if (arg.size > 4) return uint64_t(arg.integer);
    return asSigned ? uint64_t(int64_t(int32_t(arg.integer))) : uint32_t(arg.integer);
}

// A conversion that does not fit its argument gives way to one that does.
char Fitting(char conversion, FormatArg::Kind kind) {
    const bool text = kind == FormatArg::Narrow || kind == FormatArg::Wide;
    if (conversion == 'p' || conversion == 'c') return conversion;
    if (text) return 's';
    if (conversion != 's') return conversion;
    return kind == FormatArg::Signed ? 'd' : kind == FormatArg::Unsigned ? 'u' : kind == FormatArg::Real ? 'g' : 'p';
}

template <class Ch> class Composer {
public:
    Composer(std::basic_string_view<Ch> format, std::span<const FormatArg> args) : m_format(format), m_args(args) {}

    std::basic_string<Ch> Run() {
        m_out.reserve(m_format.size() + 16 * m_args.size());
        while (m_at < m_format.size()) {
            const size_t mark = std::min(m_format.find(Ch('%'), m_at), m_format.size());
            m_out += m_format.substr(m_at, mark - m_at);
            m_at = mark;
            if (m_at < m_format.size()) Convert();
        }
        return std::move(m_out);
    }

private:
    Ch Peek() const { return m_at < m_format.size() ? m_format[m_at] : Ch(0); }
    bool Take(char c) {
        if (Peek() != Ch(c) || m_at >= m_format.size()) return false;
        m_at++;
        return true;
    }
    const FormatArg* NextArg() { return m_next < m_args.size() ? &m_args[m_next++] : nullptr; }

    int Count() {
        if (Take('*')) {
            const FormatArg* arg = NextArg();
            return arg ? int(std::clamp<int64_t>(int64_t(Bits(*arg, true)), -kLongest, kLongest)) : 0;
        }
        int count = 0;
        for (; IsDigit(Peek()); m_at++) count = std::min(count * 10 + int(Peek() - '0'), kLongest);
        return count;
    }

    Directive Parse() {
        Directive d;
        for (bool more = true; more;) {
            if (Take('-'))
                d.left = true;
            else if (Take('+'))
                d.plus = true;
            else if (Take(' '))
                d.blank = true;
            else if (Take('#'))
                d.alternate = true;
            else if (Take('0'))
                d.zero = true;
            else
                more = false;
        }
        d.width = Count();
        if (d.width < 0) d.left = true, d.width = -d.width;
        if (Take('.')) d.precision = std::max(Count(), -1);
        // The argument knows its size, so the length letters only have to be passed.
        for (bool more = true; more;) {
            if (Take('I'))
                (Take('6') && Take('4')) || (Take('3') && Take('2'));
            else
                more = Take('l') || Take('h') || Take('w') || Take('L') || Take('q') || Take('j') || Take('z') || Take('t');
        }
        d.conversion = Peek() < 0x80 ? char(Peek()) : 0;
        return d;
    }

    void Convert() {
        const size_t mark = m_at++;
        Directive d = Parse();
        static constexpr char kKnown[] = "diouxXcCsSZpnaAeEfFgG%";
        if (!d.conversion || !std::strchr(kKnown, d.conversion)) { // no directive after all: "100%"
            m_at = mark + 1;
            m_out += Ch('%');
            return;
        }
        m_at++;
        if (d.conversion == '%') {
            m_out += Ch('%');
            return;
        }
        const FormatArg* arg = NextArg();
        if (!arg || d.conversion == 'n') return;
        if (d.conversion == 'S' || d.conversion == 'Z') d.conversion = 's';
        if (d.conversion == 'C') d.conversion = 'c';
        if (d.conversion == 'i') d.conversion = 'd';
        d.conversion = Fitting(d.conversion, arg->kind);

        const size_t start = m_out.size();
        size_t digits = start; // where zeros would be filled in
        switch (d.conversion) {
        case 's':
            Append(m_out, *arg, d.precision < 0 ? std::string::npos : size_t(d.precision));
            d.zero = false;
            break;
        case 'c':
            if (arg->kind == FormatArg::Narrow || arg->kind == FormatArg::Wide)
                Append(m_out, *arg, 1);
            else
                AppendCharacter(m_out, int64_t(Bits(*arg, true)));
            d.zero = false;
            break;
        case 'd':
        case 'u':
        case 'o':
        case 'x':
        case 'X':
        case 'p': digits = Integer(d, *arg); break;
        default: digits = Real(d, *arg);
        }
        const size_t length = m_out.size() - start;
        if (length >= size_t(d.width)) return;
        const size_t missing = size_t(d.width) - length;
        if (d.left)
            m_out.append(missing, Ch(' '));
        else
            m_out.insert(d.zero ? digits : start, missing, Ch(d.zero ? '0' : ' '));
    }

    void Ascii(const char* begin, const char* end) { m_out.append(begin, end); }

    void Sign(const Directive& d, bool negative) {
        if (negative)
            m_out += Ch('-');
        else if (d.plus)
            m_out += Ch('+');
        else if (d.blank)
            m_out += Ch(' ');
    }

    size_t Integer(Directive& d, const FormatArg& arg) {
        const bool decimal = d.conversion == 'd', pointer = d.conversion == 'p';
        const bool upper = d.conversion == 'X' || pointer;
        uint64_t value = pointer && (arg.kind == FormatArg::Narrow || arg.kind == FormatArg::Wide)
                             ? uint64_t(reinterpret_cast<uintptr_t>(arg.pointer))
                             : Bits(arg, decimal);
        if (decimal) {
            const bool negative = int64_t(value) < 0 && !(arg.kind == FormatArg::Unsigned && arg.size > 4);
            Sign(d, negative);
            if (negative) value = 0 - value;
        }
        const int base = d.conversion == 'o' ? 8 : d.conversion == 'x' || upper ? 16 : 10;
        if (d.alternate && value && !pointer) {
            if (base == 16) m_out += Ch('0'), m_out += Ch(d.conversion);
            if (base == 8) m_out += Ch('0');
        }
        if (pointer) d.precision = std::max(d.precision, 8);
        if (d.precision >= 0) d.zero = false;

        char buffer[24];
        char* end = std::to_chars(buffer, std::end(buffer), value, base).ptr;
        if (upper) std::transform(buffer, end, buffer, ToUpper);
        if (!value && !d.precision) end = buffer;
        const size_t digits = m_out.size();
        if (end - buffer < d.precision) m_out.append(size_t(d.precision - (end - buffer)), Ch('0'));
        Ascii(buffer, end);
        return digits;
    }

    size_t Real(Directive& d, const FormatArg& arg) {
        const double value = arg.kind == FormatArg::Real       ? arg.real
                             : arg.kind == FormatArg::Unsigned ? double(Bits(arg, false))
                                                               : double(int64_t(Bits(arg, true)));
        Sign(d, std::signbit(value));
        if (!std::isfinite(value)) d.zero = false;
        const char form = ToLower(d.conversion);
        const auto chars = form == 'f'   ? std::chars_format::fixed
                           : form == 'e' ? std::chars_format::scientific
                           : form == 'a' ? std::chars_format::hex
                                         : std::chars_format::general;
        char buffer[kLongest + 340]; // the largest double has 309 digits before its point
        const int precision = d.precision < 0 && form != 'a' ? 6 : d.precision;
        char* end = precision < 0 ? std::to_chars(buffer, std::end(buffer), std::abs(value), chars).ptr
                                  : std::to_chars(buffer, std::end(buffer), std::abs(value), chars, precision).ptr;
        if (form != d.conversion) std::transform(buffer, end, buffer, ToUpper);
        const size_t digits = m_out.size();
        Ascii(buffer, end);
        return digits;
    }

    std::basic_string_view<Ch> m_format;
    std::span<const FormatArg> m_args;
    std::basic_string<Ch> m_out;
    size_t m_at = 0;
    size_t m_next = 0;
};

size_t CopyFitting(std::string_view text, char* buffer, size_t size) {
    const size_t length = WholeLetters(text, size - 1).size();
    std::memcpy(buffer, text.data(), length);
    buffer[length] = 0;
    return length;
}

} // namespace

std::string FormatList(std::string_view format, std::span<const FormatArg> args) { return Composer<char>(format, args).Run(); }
std::u16string FormatList16(std::u16string_view format, std::span<const FormatArg> args) { return Composer<char16_t>(format, args).Run(); }

int FormatListTo(char* buffer, size_t size, std::string_view format, std::span<const FormatArg> args) {
    if (!size) return 0;
    const std::string text = FormatList(format, args);
    return int(CopyFitting(text, buffer, size));
}

bool CopyText(std::string_view text, char* buffer, int size) {
    return buffer && size > 0 && CopyFitting(text, buffer, size_t(size)) == text.size();
}
