#include "quillmod/tables/PriceFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

namespace {

constexpr double kEpsilon = 1e-8;

// Prices are formatted all day. They are so short that none of this takes memory.
class PriceText {
public:
    std::string Take() { return std::move(m_text); }

    PriceText& Add(std::string_view text) {
        m_text += text;
        return *this;
    }
    PriceText& Add(char c) { return Add(std::string_view(&c, 1)); }
    PriceText& Number(int64_t value, int digits = 1) {
        char text[24];
        const char* const end = std::to_chars(text, std::end(text), std::abs(value)).ptr;
        if (value < 0) Add('-');
        for (auto missing = digits - (end - text); missing > 0; --missing) Add('0');
        return Add(std::string_view(text, end));
    }
    PriceText& Decimals(double value, int width, int precision) {
        char text[std::numeric_limits<double>::max_exponent10 + 32];
        const char* const end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, precision).ptr;
        for (auto missing = width - (end - text); missing > 0; --missing) Add(' ');
        return Add(std::string_view(text, end));
    }
    PriceText& General(double value) {
        char text[32];
        return Add(std::string_view(text, std::to_chars(text, std::end(text), value, std::chars_format::general, 6).ptr));
    }
    void CutZeros() { // one digit stays behind the point
        const size_t kept = std::min(m_text.find('.'), m_text.size()) + 2;
        while (m_text.size() > kept && m_text.back() == '0') m_text.pop_back();
    }

private:
    std::string m_text;
};

using Options = PriceFormatOptions;
using Writer = void (*)(PriceText& out, double price, int letter, const Options& options);

template <Writer writer> std::string FormatWith(double price, int baseCode, const Options& options) {
    PriceText out;
    writer(out, price, baseCode, options);
    return out.Take();
}

// Beyond 2^53 a double has no units any more.
int64_t Whole(double value) { return std::abs(value) < 9e15 ? int64_t(value) : 0; }

// A price as whole units and rounded parts of one; the parts never reach a full unit.
struct Fraction {
    Fraction(double price, int parts) : negative(price < 0) {
        const double size = std::abs(price);
        whole = Whole(size + kEpsilon);
        part = int(Whole((size - double(whole)) * parts + kEpsilon + 0.5));
        if (part >= parts) {
            part -= parts;
            ++whole;
        }
    }
    int64_t Signed(int64_t value) const { return negative ? -value : value; }
    bool negative;
    int64_t whole;
    int part;
};
bool IsZero(double price) { return !(std::abs(price) >= kEpsilon); }

// 101'16, or 10116 without the mark; below one 0'08 and 8.
void WriteTicks(PriceText& out, const Fraction& price, int part, int digits, const Options& options) {
    if (options.m_omitSeparator) {
        if (price.whole)
            out.Number(price.Signed(price.whole)).Number(part, digits);
        else
            out.Number(price.Signed(part));
        return;
    }
    if (price.negative) out.Add('-');
    out.Number(price.whole).Add('\'').Number(part, digits);
}

void WriteGeneral(PriceText& out, double price, int, const Options&) { out.General(price); }

int DecimalsOf(double price) {
    char text[32];
    const char* const end = std::to_chars(text, std::end(text), price, std::chars_format::general, 9).ptr;
    const char* const point = std::find<const char*>(text, end, '.');
    return point == end ? 0 : int(end - point) - 1;
}

void WriteDecimals(PriceText& out, double price, int decimals, const Options& options) {
    const int shown = options.m_extraDecimals ? std::max(DecimalsOf(price), decimals) : decimals;
    out.Decimals(price, std::min(decimals + 3, 9), shown);
}
template <int decimals> void WriteFl(PriceText& out, double price, int, const Options& options) {
    WriteDecimals(out, price, decimals, options);
}
void WriteFr2(PriceText& out, double price, int, const Options&) { out.Decimals(price, 5, 2); }

void WriteScaled(PriceText& out, double price, int decimals, const Options& options) {
    const double scale = std::pow(10, decimals);
    if (decimals >= 1 && decimals <= 5 && !options.m_omitSeparator) {
        out.Decimals(price + std::copysign(kEpsilon, price), 0, decimals);
        return;
    }
    // What makes up for binary fractions must stay far below one in the result.
    out.Number(Whole(price * scale + std::copysign(std::min(kEpsilon * scale, 0.1), price)));
}
template <int decimals> void WriteI(PriceText& out, double price, int, const Options& options) {
    WriteScaled(out, price, decimals, options);
}

// What a quote's price letter says of its decimals: 0 for whole numbers, -1 for the letters of fractions.
int DecimalsOfLetter(int letter) {
    if (letter <= 0 || letter > 'z') return -1;
    if (std::strchr("ABCDEIMNOPWXYZabcde", letter)) return 0;
    const char* const found = std::strchr("imnopwxyz", letter);
    return found ? int(found - "imnopwxyz") + 1 : -1;
}

void WriteIBase(PriceText& out, double price, int letter, const Options& options) {
    const int decimals = DecimalsOfLetter(letter);
    if (decimals < 0)
        out.General(price);
    else
        WriteScaled(out, price, decimals, options);
}

void WriteFlBase(PriceText& out, double price, int letter, const Options& options) {
    const int decimals = DecimalsOfLetter(letter);
    if (decimals > 0)
        WriteDecimals(out, price, decimals, options);
    else if (decimals < 0)
        out.General(price);
    else if (std::abs(price) > 999999.99)
        out.Decimals(price / 1000, 3, 0).Add('K');
    else
        out.Decimals(price, 3, 0);
}

void WriteFlBaseBB(PriceText& out, double price, int letter, const Options& options) {
    WriteFlBase(out, price, letter, options);
    if (DecimalsOfLetter(letter) > 0) out.CutZeros();
}

void Write32nds(PriceText& out, double price, int letter, const Options& options) {
    if (IsZero(price)) return void(out.Add('0'));
    const Fraction fraction(price, letter == 'L' || letter == 'l' ? 64 : 32);
    WriteTicks(out, fraction, fraction.part, 2, options);
}

void WriteGrain(PriceText& out, double price, int, const Options& options) {
    if (IsZero(price)) return void(out.Add('0'));
    const Fraction fraction(price, 8);
    WriteTicks(out, fraction, fraction.part, 1, options);
}

char EighthMark(int eighths) { return " 123+567"[eighths]; }

void WriteTNote(PriceText& out, double price, int, const Options&) {
    if (IsZero(price)) return void(out.Add('0'));
    const Fraction fraction(price, 256);
    if (fraction.whole)
        out.Number(fraction.Signed(fraction.whole));
    else
        out.Add(fraction.negative ? '-' : ' ').Add('0');
    out.Add(' ').Number(fraction.part / 8, 2).Add(EighthMark(fraction.part % 8));
}

void WriteTBill(PriceText& out, double price, int, const Options&) {
    if (IsZero(price)) return void(out.Add('0'));
    const Fraction hundredths(price * 100, 8);
    if (hundredths.whole)
        out.Number(hundredths.Signed(hundredths.whole));
    else
        out.Add(hundredths.negative ? '-' : ' ');
    out.Add(EighthMark(hundredths.part));
}

void WriteNoteFuture(PriceText& out, double price, int letter, const Options& options) {
    const bool quarters = letter == 'U' || letter == 'q'; // of a 32nd
    if (!quarters && letter != 'S' && letter != 'V') return Write32nds(out, price, letter, options);
    if (IsZero(price)) return void(out.Add('0'));
    const Fraction fraction(price, quarters ? 128 : letter == 'S' ? 320 : 640);
    static constexpr int kQuarterDigits[] = {0, 2, 5, 7};
    const int part = quarters ? fraction.part / 4 * 10 + kQuarterDigits[fraction.part % 4] : fraction.part;
    if (const int64_t all = fraction.whole * 1000 + part; options.m_omitSeparator && all > 999999)
        out.Number(fraction.Signed(all) / 1000).Add('K');
    else
        WriteTicks(out, fraction, part, 3, options);
}

void WriteReducedFraction(PriceText& out, double price) {
    const Fraction fraction(price, 256);
    if (!fraction.part) return void(out.Number(fraction.Signed(fraction.whole)));
    int part = fraction.part, parts = 256;
    for (; part % 2 == 0; part /= 2) parts /= 2;
    if (fraction.whole)
        out.Number(fraction.Signed(fraction.whole)).Add(' ').Number(part);
    else
        out.Number(fraction.Signed(part));
    out.Add('/').Number(parts);
}

void WriteFraction(PriceText& out, double price, int letter, const Options& options) {
    if (IsZero(price)) return void(out.Add('0'));
    if (options.m_fractionText) return WriteReducedFraction(out, price);
    if (price < 0) out.Add('-');
    const double size = std::abs(price);
    const auto ticks = [&](int parts, int digits) {
        const Fraction fraction(size, parts);
        out.Number(fraction.whole).Add('\'').Number(fraction.part, digits);
    };
    switch (letter) {
    case 'a':
    case 'b':
    case 'c':
    case 'd':
    case 'e': {
        static constexpr int kUnits[] = {10000, 1000, 100, 10, 1};
        out.Number(Whole(std::trunc(size + kEpsilon) * kUnits[letter - 'a']));
        break;
    }
    case 'f':
    case 'g':
    case 'h': ticks(8, 1); break;
    case 'j': ticks(16, 2); break;
    case 'k':
    case 'l':
    case 'q':
    case 'r': { // the coarsest of eighths, sixteenths and 256ths that says it all
        const int part = Fraction(size, 256).part;
        if (part % 32 == 0)
            ticks(8, 1);
        else if (part % 16 == 0)
            ticks(16, 2);
        else
            ticks(256, 3);
        break;
    }
    default: out.Decimals(size, 0, 6);
    }
}

void WriteStock(PriceText& out, double price, int letter, const Options& options) {
    (DecimalsOfLetter(letter) < 0 ? WriteFraction : WriteFlBase)(out, price, letter, options);
}

struct FormatRow {
    std::string_view text;
    int32_t denominator;
    PriceFormatter formatter; // null: stays as it was
    int index = -1;           // for hosts
};
// clang-format off
constexpr FormatRow kFormats[] = {
    {"0.5", 2, nullptr},         {"0.25", 4, nullptr},         {"0.125", 8, nullptr},     {"0.0625", 16, nullptr},
    {"0.03125", 32, nullptr},    {"0.015625", 64, nullptr},    {"0.0078125", 128, nullptr}, {"0.025", 40, nullptr},
    {"0.05", 20, nullptr},       {"0.005", 200, nullptr},      {"0.2", 5, nullptr},       {"0.02", 50, nullptr},
    {"0.002", 500, nullptr},     {"0.1", 10, nullptr},         {"0.01", 100, nullptr},    {"0.001", 1000, nullptr},
    {"0.0001", 10000, nullptr},  {"0.00001", 100000, nullptr},
    {"GENERAL", 1, nullptr, 0},
    {"I0", 10, FormatWith<WriteI<0>>, 1},
    {"I1", 10, FormatWith<WriteI<1>>, 2},
    {"I2", 100, FormatWith<WriteI<2>>, 3},
    {"I3", 1000, FormatWith<WriteI<3>>, 4},
    {"I4", 10000, FormatWith<WriteI<4>>, 5},
    {"I5", 100000, FormatWith<WriteI<5>>, 6},
    {"I6", 1000000, FormatWith<WriteI<6>>, 7},
    {"I7", 10000000, FormatWith<WriteI<7>>, 8},
    {"I8", 100000000, FormatWith<WriteI<8>>, 9},
    {"I9", 1000000000, FormatWith<WriteI<9>>, 10},
    {"IBASE", 1, FormatWith<WriteIBase>, 11},
    {"FL0", 1, nullptr, 12},
    {"FL1", 10, FormatWith<WriteFl<1>>, 13},
    {"FL2", 100, FormatWith<WriteFl<2>>, 14},
    {"FL3", 1000, FormatWith<WriteFl<3>>, 15},
    {"FL4", 10000, FormatWith<WriteFl<4>>, 16},
    {"FL5", 100000, FormatWith<WriteFl<5>>, 17},
    {"FL6", 1000000, FormatWith<WriteFl<6>>, 18},
    {"FL7", 10000000, FormatWith<WriteFl<7>>, 19},
    {"FL8", 100000000, FormatWith<WriteFl<8>>, 20},
    {"FL9", 1000000000, FormatWith<WriteFl<9>>, 21},
    {"FLBASE", 1, FormatWith<WriteFlBase>, 22},
    {"FLBASEBB", 1, FormatWith<WriteFlBaseBB>, 23},
    {"GRAIN", 8, FormatWith<WriteGrain>, 24},
    {"32ND", 1, nullptr, 25},
    {"32NDS", 32, FormatWith<Write32nds>, 25},
    {"NOTEFUT", 320, FormatWith<WriteNoteFuture>, 26},
    {"FRACTION", 1000000, FormatWith<WriteFraction>, 27},
    {"STOCK", 1000, FormatWith<WriteStock>, 28},
    {"TBILL", 320, FormatWith<WriteTBill>, 29},
    {"TNOTE", 320, FormatWith<WriteTNote>, 30},
    {"STOCKOPTION", 1000, FormatWith<WriteFraction>},
    {"FR2", 320, FormatWith<WriteFr2>},
};
// clang-format on

const FormatRow* FindFormat(std::string_view text) {
    for (const FormatRow& row : kFormats)
        if (row.text == text) return &row;
    return nullptr;
}

} // namespace

std::string FormatGeneralPrice(double price, int baseCode, const PriceFormatOptions& options) {
    return FormatWith<WriteGeneral>(price, baseCode, options);
}

void SetPriceFormat(PriceFormat& format, std::string_view text) {
    const FormatRow* const row = text.find("1.") == text.npos ? FindFormat(text) : nullptr;
    format.denominator = text.empty() ? 0 : row ? row->denominator : 1;
    if (row && row->formatter) format.formatter = row->formatter;
}

int GetPriceFormatIndex(std::string_view text) {
    const FormatRow* const row = FindFormat(text);
    return row ? row->index : -1;
}
