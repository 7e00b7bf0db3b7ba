// Text and numbers. Program text is 8-bit, code page 1252; conversion to the toolkit's text happens inside the layer.
#pragma once
#include "platform/core/include/Types.h"

#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

template <class T>
concept WholeNumber = std::is_integral_v<T> || std::is_enum_v<T>;

// One argument of Format: keeps its own type, so that the length letters of a format need not be trusted.
class FormatArg {
public:
    enum Kind { Signed, Unsigned, Real, Narrow, Wide, Pointer };

    template <WholeNumber T> FormatArg(T v) : kind(std::is_signed_v<T> ? Signed : Unsigned), size(sizeof v), integer(int64_t(v)) {}
    FormatArg(double v) : kind(Real), size(sizeof v), real(v) {}
    FormatArg(const char* v) : kind(Narrow), narrow(v ? v : "(null)"), pointer(v) {}
    FormatArg(const std::string& v) : kind(Narrow), narrow(v), pointer(v.data()) {}
    FormatArg(std::string_view v) : kind(Narrow), narrow(v), pointer(v.data()) {}
    FormatArg(const char16_t* v) : kind(Wide), wide(v ? v : u"(null)"), pointer(v) {}
    FormatArg(const std::u16string& v) : kind(Wide), wide(v), pointer(v.data()) {}
    FormatArg(const void* v) : kind(Pointer), size(sizeof v), pointer(v) {}

    Kind kind;
    int size = 0;
    int64_t integer = 0;
    double real = 0;
    std::string_view narrow;
    std::u16string_view wide;
    const void* pointer = nullptr;
};

std::string FormatList(std::string_view format, std::span<const FormatArg> args);
std::u16string FormatList16(std::u16string_view format, std::span<const FormatArg> args);
int FormatListTo(char* buffer, size_t size, std::string_view format, std::span<const FormatArg> args);

// The usual percent formats, always with a decimal point. A missing argument prints nothing, %n does nothing.
template <class... A> std::string Format(std::string_view format, const A&... args) {
    const FormatArg list[sizeof...(A) + 1] = {FormatArg(args)..., FormatArg(0)};
    return FormatList(format, {list, sizeof...(A)});
}
template <class... A> std::u16string Format16(std::u16string_view format, const A&... args) {
    const FormatArg list[sizeof...(A) + 1] = {FormatArg(args)..., FormatArg(0)};
    return FormatList16(format, {list, sizeof...(A)});
}
// Cuts what does not fit and always ends the text; answers the number of characters written.
template <class... A> int FormatTo(char* buffer, size_t size, std::string_view format, const A&... args) {
    const FormatArg list[sizeof...(A) + 1] = {FormatArg(args)..., FormatArg(0)};
    return FormatListTo(buffer, size, format, {list, sizeof...(A)});
}

bool CopyText(std::string_view text, char* buffer, int size); // always ended; false when it was cut

// For address and menu templates that come from files: the first "%s" marks take the values in turn, "%%" is "%", all else is copied.
std::string FillTemplate(std::string_view text, const std::vector<std::string>& values);
std::string UrlEncode(std::string_view value);
std::string UrlDecode(std::string_view value);

std::string Upper(std::string_view text);
std::string Lower(std::string_view text);
char ToUpper(char c);
char ToLower(char c);
int CompareNoCase(std::string_view a, std::string_view b);
std::string Trim(std::string_view text);
std::string TrimLeft(std::string_view text);
std::string TrimRight(std::string_view text);
std::vector<std::string> Split(std::string_view text, char separator, bool keepEmpty = true);

int32_t ParseInt(std::string_view text); // the leading number, saturated; 0 when there is none
int64_t ParseInt64(std::string_view text);
double ParseDouble(std::string_view text); // always with a decimal point
bool IsNumber(std::string_view text);      // the whole text is one number
std::string ShortestDouble(double value);  // at most 15 digits, reads back equal

int32_t ToInt32(double value); // toward zero; NaN and everything outside give 0x80000000, which callers use as a mark
int32_t ToCoord(double value); // saturates, NaN gives 0: for pixels
int32_t MulDiv(int32_t a, int32_t b, int32_t divisor); // rounds half away from zero; -1 for a divisor of 0 or an overflow

// Letters that code page 1252 lacks are spelled (Letters.h), and its five free bytes keep their values: every text survives a round trip.
std::u16string To16(std::string_view text);
std::string From16(std::u16string_view text);
std::string ToUtf8(std::string_view text);
std::string FromUtf8(std::string_view utf8);
