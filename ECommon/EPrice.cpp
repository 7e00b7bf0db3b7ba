#include "ECommon/EPrice.h"

#include "ECommon/ExactPrice.h"
#include "ECommon/Globals.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <regex>

namespace {

constexpr const char* kNames[] = {"Whole",
                                  "Halves",
                                  "Quarters",
                                  "8ths",
                                  "16ths",
                                  "32nds",
                                  "64ths",
                                  "128ths",
                                  "256ths",
                                  "512ths",
                                  "1024ths",
                                  "Decimal1",
                                  "Decimal2",
                                  "Decimal3",
                                  "Decimal4",
                                  "Decimal5",
                                  "Decimal6",
                                  "Decimal7",
                                  "Decimal8",
                                  "Decimal9",
                                  "Decimal10",
                                  "Times10",
                                  "Times100",
                                  "Times1000",
                                  "Times10000",
                                  "Times100000",
                                  "Times1000000",
                                  "Times10000000",
                                  "Times100000000",
                                  "Times1000000000",
                                  "Times10000000000",
                                  "256thsAs64thsAndHalf64ths",
                                  "256thsAs32ndsAndHalf32nds",
                                  "256thsAs32ndsAndQuarter32nds",
                                  nullptr,
                                  "256thsAs256",
                                  "256thsAs64ths",
                                  "256thsAs32nds",
                                  "256thsAs8ths",
                                  "400ths",
                                  "Date",
                                  "Time",
                                  "Commas",
                                  "ASCII"};

constexpr std::array<double, 256> kUnits = [] {
    std::array<double, 256> units{};
    for (double& unit : units) unit = 1.0 / 256;
    units[0] = units[42] = units[255] = 1;
    double power = 1;
    for (int i = 1; i <= 10; ++i) {
        power *= 10;
        units[size_t(i)] = 1.0 / (1 << i);
        units[size_t(10 + i)] = 1 / power;
        units[size_t(20 + i)] = power;
    }
    units[44] = 1e-6;
    return units;
}();

constexpr uint64_t Power10(int n) { return n <= 0 ? 1 : 10 * Power10(n - 1); }
constexpr bool IsBinary(uint8_t type) { return type >= 1 && type <= 10; }
constexpr bool IsDecimal(uint8_t type) { return type >= 11 && type <= 20; }

constexpr int32_t Held(double value) { return int32_t(std::clamp(value, -2147483648.0, 2147483647.0)); }
constexpr int64_t Denominator(uint8_t type) {
    return IsBinary(type) ? 1 << type : type >= 11 && type <= 19 ? int64_t(Power10(type - 10)) : 1;
}

// A short text that grows at its end; prices are written on every paint, so nothing here allocates.
struct Buffer {
    char text[64];
    char* end = text;
    void Add(char c) { *end++ = c; }
    void Add(const char* s) {
        while (*s) *end++ = *s++;
    }
    void Number(uint64_t value, int width = 1) { // with leading zeros
        char digits[20];
        const int count = int(std::to_chars(digits, digits + 20, value).ptr - digits);
        for (int i = count; i < width; ++i) Add('0');
        end = std::copy(digits, digits + count, end);
    }
    void Signed(int64_t value) {
        if (value < 0) Add('-');
        Number(Magnitude(value));
    }
    static uint64_t Magnitude(int64_t value) { return value < 0 ? 0 - uint64_t(value) : uint64_t(value); }
    std::string Text() const { return {text, size_t(end - text)}; }
};

// `value` has `places` decimals; zeros behind the second one go.
void Decimals(Buffer& out, uint64_t value, int places) {
    while (places > 2 && value % 10 == 0) {
        value /= 10;
        --places;
    }
    const uint64_t unit = Power10(places);
    out.Number(value / unit);
    out.Add('.');
    out.Number(value % unit, places);
}

// Whole part and fraction of the notations in quarters of 64ths, 32nds and so on. Without a whole part each has its own form.
void Fraction256(Buffer& out, int64_t value, uint8_t type) {
    const uint64_t magnitude = Buffer::Magnitude(value), whole = magnitude / 256, rest = magnitude % 256;
    const bool thirds = type == 32 || type == 33;
    if (value < 0) out.Add('-');
    if (whole)
        out.Number(whole);
    else if (thirds)
        out.Add('0');
    const int width = whole || thirds ? 2 : 1;
    switch (type) {
    case 31:
        out.Add(" ^");
        out.Number(rest / 2, width);
        break;
    case 32:
    case 33: {
        constexpr char kQuarters[] = "02275070"; // by the eighths of a 32nd
        out.Add('\'');
        out.Number(rest / 8, width);
        out.Add(type == 32 ? (rest % 8 ? '5' : '0') : kQuarters[rest % 8]);
        break;
    }
    case 36:
        out.Add(" \"");
        out.Number(rest / 4, width);
        break;
    default: out.Add(" '"); out.Number(rest / 8, width);
    }
}

void Commas(Buffer& out, int64_t value) {
    const uint64_t magnitude = Buffer::Magnitude(value);
    if (value < 0) out.Add('-');
    if (Globals().m_bEnableVolumeAbbreviation) {
        constexpr std::pair<uint64_t, char> kSteps[] = {{1000000000, 'B'}, {1000000, 'M'}, {1000, 'K'}};
        for (const auto& [step, letter] : kSteps) {
            if (magnitude < step) continue;
            out.Number(magnitude / step);
            out.Add('.');
            out.Number(magnitude % step * 100 / step, 2);
            out.Add(letter);
            return;
        }
        out.Number(magnitude);
        return;
    }
    char digits[20];
    const int count = int(std::to_chars(digits, digits + 20, magnitude).ptr - digits);
    for (int i = 0; i < count; ++i) {
        if (i && (count - i) % 3 == 0) out.Add(',');
        out.Add(digits[i]);
    }
}

void Millionths(Buffer& out, int64_t value) {
    uint64_t magnitude = Buffer::Magnitude(value);
    const int places = value ? std::clamp(1 - int(std::log10(double(magnitude) * 1e-6)), 2, 6) : 2;
    const uint64_t dropped = Power10(6 - places);
    magnitude = (magnitude + dropped / 2) / dropped;
    if (value < 0) out.Add('-');
    out.Number(magnitude / Power10(places));
    out.Add('.');
    out.Number(magnitude % Power10(places), places);
}

std::string DateOrTime(int64_t value, bool date) {
    const ETime time = ToDisplayTime(uint32_t(value));
    int a, b, c;
    if (!date) {
        time.GetHMS(a, b, c);
        return Format("%02d:%02d:%02d", a, b, c);
    }
    time.GetYMD(a, b, c);
    return Format("%02d/%02d/%02d", b, c, a % 100);
}

} // namespace

PriceType::PriceType(int code) : m_code(uint8_t(code)) {
    if (code < 0 || code > 255) ReportCheck("EPrice.h", __LINE__, "PriceType::PriceType", "i >= 0 && i <= 255");
}

std::string PriceTypeToText(int type) {
    const char* name = type >= 0 && type < int(std::size(kNames)) ? kNames[type] : type == 255 ? "Undefined" : nullptr;
    return name ? Format("%s(%d)", name, type) : Format("Unknown(%d)", type);
}

double PriceTypeFactor(uint8_t type) { return kUnits[type]; }
double PriceToDouble(int32_t price, uint8_t type) { return price * kUnits[type]; }
double UPriceToDouble(uint32_t price, uint8_t type) { return price * kUnits[type]; }
double Int64PriceToDouble(int64_t price, uint8_t type) { return double(price) * kUnits[type]; }
double ExactPrice(int64_t price, uint8_t type) {
    static constexpr auto kDivisors = [] {
        std::array<double, 256> divisors{};
        for (size_t i = 0; i < divisors.size(); ++i) divisors[i] = double(int64_t(1 / kUnits[i] + 0.5));
        return divisors;
    }();
    return kUnits[type] < 1 ? double(price) / kDivisors[type] : double(price) * kUnits[type]; // a division rounds only once
}
bool IsFractionalPriceType(uint8_t type) { return IsBinary(type) || (type >= 31 && type <= 37); }

static int64_t ToInt64(double value) {
    if (std::isnan(value)) return 0;
    return value >= 9.2e18 ? INT64_MAX : value <= -9.2e18 ? INT64_MIN : int64_t(value);
}

int64_t PriceToUnits(double price, uint8_t type) {
    const double units = price / kUnits[type];
    return ToInt64(units + std::copysign(1e-8, units));
}

std::string PriceToText(int32_t price, uint8_t type) { return PriceToText64(price, type); }

std::string PriceToText64(int64_t price, uint8_t type) {
    Buffer out;
    if (type == kPriceWhole || type == kPriceUndefined) {
        out.Signed(price);
    } else if (IsBinary(type)) {
        const uint64_t magnitude = Buffer::Magnitude(price), whole = magnitude >> type, rest = magnitude & ((1u << type) - 1);
        if (whole)
            out.Signed(price < 0 ? -int64_t(whole) : int64_t(whole));
        else
            out.Add(rest == 0 ? "0" : price < 0 ? "-0" : " 0"); // the blank aligns it with negative ones
        out.Add('\'');
        out.Number(rest, rest == 0 ? 1 : type <= 3 ? 1 : type <= 6 ? 2 : type <= 9 ? 3 : 4);
    } else if (IsDecimal(type)) {
        if (price < 0) out.Add('-');
        Decimals(out, Buffer::Magnitude(price), type - 10);
    } else if (type >= 21 && type <= 30) {
        out.Signed(price);
        for (int i = 20; price && i < type; ++i) out.Add('0');
    } else {
        switch (type) {
        case 31:
        case 32:
        case 33:
        case 36:
        case 37: Fraction256(out, price, type); break;
        case kPriceDate:
        case kPriceTime: return DateOrTime(price, type == kPriceDate);
        case kPriceCommas: Commas(out, price); break;
        case 44: Millionths(out, price); break;
        default: { // 256ths with two decimals, halves to the even neighbour
            const uint64_t magnitude = Buffer::Magnitude(price), part = magnitude % 256 * 100, half = part % 256;
            uint64_t hundredths = magnitude / 256 * 100 + part / 256;
            if (half > 128 || (half == 128 && hundredths % 2)) ++hundredths;
            if (price < 0) out.Add('-');
            Decimals(out, hundredths, 2);
        }
        }
    }
    return out.Text();
}

std::string PriceDoubleToText(double price, uint8_t type) { return PriceToText64(ToInt64(std::round(price / kUnits[type])), type); }

std::string ExactPriceToText(double price, uint8_t type) {
    const std::string text = PriceDoubleToText(price, type);
    return ReadExactPrice(text, type) == price ? text : ShortestDouble(price);
}

int ConvertPrice(uint8_t from, uint8_t to, int32_t& price, bool rounding) {
    if (to == kPriceUndefined || from == to) return 1;
    if (from == kPriceUndefined) {
        if (to >= 10 && to <= 20) return 1;
        from = kPriceWhole;
    }
    if (from > 31) from = kPrice256ths;
    if (to > 31) to = kPrice256ths;
    if (from == to) return 1;

    const int64_t value = price;
    if (IsDecimal(from)) {
        if (IsBinary(to)) {
            price = Held(std::round(double(value) * kUnits[from] * double(Denominator(to))));
            return 1;
        }
        if (to != kPriceWhole && !IsDecimal(to)) return 0;
        if (to > from) {
            price = Held(double(value) * double(Power10(to - from)));
            return -1;
        }
        const double exact = double(value) / double(Power10(from - (to == kPriceWhole ? 10 : to)));
        price = Held(rounding ? std::round(exact) : exact);
        return 1;
    }
    if (from > 10) return 0;
    if (IsDecimal(to)) {
        if (from == kPriceWhole) {
            price = Held(double(value) * double(Power10(to - 10)));
            return -1;
        }
        const int64_t d = Denominator(from), magnitude = std::abs(value);
        const double scale = double(Power10(to - 10));
        const double result = double(magnitude / d) * scale + std::floor(scale * double(magnitude % d) / double(d));
        price = Held(value < 0 ? -result : result);
        return 1;
    }
    if (to > 10) return 0;
    if (to > from) {
        price = Held(double(value) * (1 << (to - from)));
        return -1;
    }
    price = int32_t(value >> (from - to));
    return 1;
}

double ParsePriceFraction(const char* text) {
    const std::string fraction = TrimLeft(text);
    const size_t slash = fraction.find('/', 1);
    const double denominator = slash == std::string::npos ? 8 : ParseDouble(fraction.substr(slash + 1));
    return denominator == 0 ? 0 : ParseDouble(fraction) / denominator;
}

namespace {

// The text of a fraction notation, taken apart: 101'16, 101 1/2, -0'16, 5/8.
class FractionText {
public:
    FractionText(const std::string& text, uint8_t type) : m_text(text), m_type(type) {}

    double Value() {
        const size_t start = m_text.find_first_of("-0123456789'^\"");
        if (start == std::string::npos) return 0;
        m_at = start;
        const bool negative = m_text[m_at] == '-';
        if (negative) ++m_at;
        const size_t digits = m_text.find_first_of("0123456789");
        if (digits == std::string::npos) return 0;
        // A mark before the first digit: the whole part is missing, as in '16
        const size_t mark = m_text.find_first_of("'^\"", m_at);
        double value = Units(mark != std::string::npos && mark < digits, digits);
        return negative ? -value : value;
    }

private:
    double Units(bool noWhole, size_t digits) {
        const double d = IsBinary(m_type) ? double(1 << m_type) : 256;
        m_at = digits;
        double whole = 0;
        if (!noWhole) {
            whole = Number();
            if (m_at == m_text.size()) return whole * d;
            if (m_text[m_at] == '.') return std::trunc(ParseDouble(std::string_view(m_text).substr(digits)) * d);
            while (m_at < m_text.size() && m_text[m_at] == ' ') ++m_at;
            if (m_at < m_text.size() && m_text[m_at] == '/') { // it was a plain fraction
                SkipToDigits();
                const double denominator = Number();
                return denominator == 0 ? 0 : std::trunc(d * whole / denominator);
            }
            SkipToDigits();
        }
        if (m_type == 32 || m_type == 33) { // two digits of 32nds and one of their halves or quarters
            std::string part = m_text.substr(m_at, 3);
            part.resize(3, '0');
            const double thirtySeconds = ParseInt(part.substr(0, 2));
            const char third = part[2];
            const double quarters = m_type == 32 ? (third == '5' ? 2 : 0) : third == '2' ? 1 : third == '5' ? 2 : third == '7' ? 3 : 0;
            return whole * 256 + std::trunc(256 * (4 * thirtySeconds + quarters) / 128);
        }
        const double numerator = Number();
        SkipToDigits();
        const double denominator = m_at < m_text.size() ? Number() : Usual();
        return whole * d + (denominator == 0 ? 0 : std::trunc(d * numerator / denominator));
    }
    double Usual() const {
        if (IsBinary(m_type) && m_text.find('\'') != std::string::npos) return double(1 << m_type); // as it is written
        switch (m_type) { // halves, quarters and eighths are typed in eighths
        case 31: return 128;
        case 35: return 256;
        case 36: return 64;
        case 37: return 32;
        default: return m_type >= 4 && m_type <= 10 ? double(1 << m_type) : 8;
        }
    }
    double Number() {
        double value = 0;
        for (; m_at < m_text.size() && IsDigit(m_text[m_at]); ++m_at) value = value * 10 + (m_text[m_at] - '0');
        return value;
    }
    void SkipToDigits() { m_at = std::min(m_text.find_first_of("0123456789", m_at), m_text.size()); }

    const std::string& m_text;
    uint8_t m_type;
    size_t m_at = 0;
};

constexpr bool IsWhole(uint8_t type) { return type == kPriceWhole || type == kPriceCommas || type == kPriceUndefined; }

// The units of a text without a sign.
std::optional<double> TypedUnits(const std::string& text, uint8_t type) {
    static const std::regex kDecimal(R"(\d+\.?\d*|\.\d+)"), kFraction(R"((?:(\d+)[ '^"]+)?(\d+) */ *(\d+))"),
        kNotation(R"((\d*)(?: *['^"] *| +)(\d{1,4}))");
    std::smatch parts;
    if (std::regex_match(text, kDecimal)) return ParseDouble(text) / kUnits[type];
    if (std::regex_match(text, parts, kFraction)) {
        const int numerator = ParseInt(parts.str(2)), denominator = ParseInt(parts.str(3));
        if (denominator < 2 || !std::has_single_bit(unsigned(denominator)) || numerator >= denominator) return {}; // a slip, such as 77/50
        return (ParseDouble(parts.str(1)) + double(numerator) / denominator) / kUnits[type];
    }
    if (!IsFractionalPriceType(type) || !std::regex_match(text, parts, kNotation)) return {};
    const double units = FractionText(text, type).Value();
    if (units * kUnits[type] >= ParseDouble(parts.str(1)) + 1) return {}; // such as 40 32nds
    return units;
}

int32_t ReadLeadingPrice(const char* typed, uint8_t type, bool fractions, const char* function) {
    std::string text = Trim(typed ? typed : "");
    text = PlainNumber(text, NumberMarks::Point).value_or(text);
    if (IsWhole(type)) {
        std::erase(text, ',');
        return ParseInt(text);
    }
    if (type >= 11 && type <= 30) {
        const size_t mark = fractions ? text.find_first_of("/ .") : std::string::npos;
        if (mark == std::string::npos || text[mark] == '.') return Held(std::round(ParseDouble(text) / kUnits[type]));
        double value = ParsePriceFraction(text.c_str());
        if (text[mark] == ' ') {
            const double fraction = ParsePriceFraction(text.c_str() + mark);
            value = ParseDouble(text) + (text[0] == '-' ? -fraction : fraction);
        }
        return Held(double(PriceToUnits(value, type)));
    }
    if (IsFractionalPriceType(type) || type == 38) {
        if (fractions || type != 34) return Held(FractionText(text, type).Value());
    }
    ReportCheck("..\\ECommon\\EPrice", __LINE__, function, "0");
    return 0;
}

} // namespace

static std::optional<double> ReadUnits(std::string_view typed, uint8_t type, NumberMarks marks) {
    constexpr size_t kLongestText = 64;
    if (typed.size() > kLongestText || type == kPriceDate || type == kPriceTime || type == kPriceAscii) return {};
    const std::string text = PlainNumber(Trim(typed), marks).value_or("");
    const bool negative = text.starts_with('-');
    const std::optional<double> units = TypedUnits(TrimLeft(text.substr(negative || text.starts_with('+'))), type);
    if (!units || std::round(*units) > INT32_MAX) return {};
    return negative ? -*units : *units;
}

NumberMarks TypedMarks(uint8_t type) { return type == kPriceWhole || type == kPriceCommas ? NumberMarks::Whole : DesktopMarks(); }

bool MayMeanThousands(std::string_view typed, uint8_t type, NumberMarks desktop) {
    constexpr double kThousandth = 0.001;
    const bool hasThreeDecimals = PriceTypeFactor(type) <= kThousandth;
    return TypedMarks(type) != NumberMarks::Whole && !hasThreeDecimals && MayMeanThousands(Trim(typed), desktop);
}

std::optional<int32_t> ReadPrice(std::string_view typed, uint8_t type) {
    const auto units = ReadUnits(typed, type, TypedMarks(type));
    return units ? std::optional(int32_t(std::round(*units))) : std::nullopt;
}

std::optional<double> ReadExactPrice(std::string_view typed, uint8_t type) {
    constexpr double kDigits = 1e10; // more than anybody types, and fewer than the units bring errors into
    auto units = ReadUnits(typed, type, TypedMarks(type));
    if (!units) units = ReadUnits(typed, type, DesktopMarks()); // an average may have decimals where prices have none
    return units ? std::optional(std::round(*units * kUnits[type] * kDigits) / kDigits) : std::nullopt;
}

int32_t BuffToPriceEx(const char* text, uint8_t type) { return ReadLeadingPrice(text, type, true, "BuffToPriceEx"); }
int32_t BuffToPrice(const char* text, uint8_t type) { return ReadLeadingPrice(text, type, false, "BuffToPrice"); }

void RoundPriceTextTo2Places(std::string& text) {
    const size_t point = text.find('.');
    if (point == std::string::npos || text.size() < point + 4) return;
    const bool up = text[point + 3] >= '5';
    text.resize(point + 3);
    if (!up) return;
    for (size_t i = text.size(); i-- > 0;) { // carries through the point, up to the sign
        if (text[i] == '.') continue;
        if (text[i] >= '0' && text[i] < '9') {
            ++text[i];
            return;
        }
        if (text[i] != '9') {
            text.insert(i + 1, 1, '1');
            return;
        }
        text[i] = '0';
    }
    text.insert(0, 1, '1');
}

void StripLeadingZeros(std::string& text) {
    const bool sign = !text.empty() && (text[0] == '-' || text[0] == '+');
    const size_t zeros = sign ? 1 : 0;
    if (text.size() <= zeros || text[zeros] != '0') return;
    const size_t rest = text.find_first_not_of('0', zeros); // the point stays: without it 0.05 would read 5
    text.erase(zeros, (rest == std::string::npos ? text.size() : rest) - zeros);
    if (text.size() == zeros) text += '0'; // a price of nothing is still shown
}

void TrimTrailingZeros(std::string& text) {
    const size_t point = text.find('.');
    if (point == std::string::npos) return;
    while (text.size() > point + 3 && text.back() == '0') text.pop_back();
}
