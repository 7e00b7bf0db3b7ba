#include "ravolt/base/ReadableColor.h"

#include "ravolt/base/MixColors.h"

#include <algorithm>
#include <cmath>

constexpr COLORREF kBlack = 0, kWhite = 0xFFFFFF;

// The relative luminance of an sRGB colour.
static double Luminance(COLORREF color) {
    const auto linear = [](int channel) {
        const double value = channel / 255.0;
        return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(GetRValue(color)) + 0.7152 * linear(GetGValue(color)) + 0.0722 * linear(GetBValue(color));
}

double ContrastRatio(COLORREF a, COLORREF b) {
    const double first = Luminance(a), second = Luminance(b);
    return (std::max(first, second) + 0.05) / (std::min(first, second) + 0.05);
}

COLORREF ReadableOn(COLORREF ground, COLORREF color, double contrast) {
    constexpr int kStepPercent = 4;
    const COLORREF far = ContrastRatio(ground, kWhite) > ContrastRatio(ground, kBlack) ? kWhite : kBlack;
    for (int percent = 0; percent < 100; percent += kStepPercent)
        if (const COLORREF mixed = MixColors(color, far, percent); ContrastRatio(ground, mixed) >= contrast) return mixed;
    return far;
}

// Black on red has more contrast than white by the figures, but is harder to read.
COLORREF TextOnBlock(COLORREF block) { return ContrastRatio(block, kWhite) < kLineContrast ? kBlack : kWhite; }

COLORREF ScreenShade(COLORREF factory, COLORREF ground, double contrast) {
    struct Shades {
        COLORREF factory, light, dark;
    };
    static constexpr Shades kShades[] = {
        {RGB(0x00, 0x00, 0xFF), RGB(0x2F, 0x62, 0xCF), RGB(0x7A, 0xA5, 0xFF)},
        {RGB(0xFF, 0x00, 0x00), RGB(0xC2, 0x3B, 0x3B), RGB(0xF2, 0x8B, 0x82)},
        {RGB(0xFF, 0x00, 0xFF), RGB(0xA1, 0x3D, 0xB0), RGB(0xD5, 0x8C, 0xE3)},
        {RGB(0x00, 0xFF, 0x00), RGB(0x1F, 0x80, 0x49), RGB(0x6C, 0xCB, 0x95)},
        {RGB(0x00, 0xFF, 0xFF), RGB(0x0B, 0x7C, 0x8C), RGB(0x57, 0xC4, 0xD4)},
        {RGB(0xFF, 0xFF, 0x00), RGB(0x8C, 0x6A, 0x00), RGB(0xE2, 0xBF, 0x52)},
        {RGB(0xFF, 0x80, 0x00), RGB(0xB3, 0x5A, 0x0C), RGB(0xF0, 0xA2, 0x57)},
        {RGB(0x00, 0x00, 0x00), RGB(0x3D, 0x44, 0x4C), RGB(0xC6, 0xCB, 0xD1)},
        {RGB(0x00, 0x00, 0x80), RGB(0x33, 0x43, 0x9B), RGB(0x95, 0xA8, 0xF2)},
        {RGB(0x80, 0x00, 0x00), RGB(0x8E, 0x40, 0x34), RGB(0xDB, 0x9C, 0x8E)},
        {RGB(0x80, 0x00, 0x80), RGB(0x7B, 0x42, 0x9F), RGB(0xBE, 0x93, 0xE2)},
        {RGB(0x00, 0x80, 0x00), RGB(0x2C, 0x7A, 0x3F), RGB(0x7C, 0xC4, 0x8A)},
        {RGB(0x00, 0x80, 0x80), RGB(0x13, 0x77, 0x7A), RGB(0x62, 0xBE, 0xC0)},
        {RGB(0x80, 0x80, 0x00), RGB(0x6F, 0x6A, 0x14), RGB(0xC8, 0xC1, 0x6C)},
        {RGB(0x80, 0x80, 0x80), RGB(0x6A, 0x71, 0x78), RGB(0x9B, 0xA3, 0xAC)},
    };
    const auto isNear = [](int a, int b) { return std::abs(a - b) <= 1; }; // 127 and 128 are both taken for half
    const auto found = std::ranges::find_if(kShades, [&](const Shades& shades) {
        return isNear(GetRValue(factory), GetRValue(shades.factory)) && isNear(GetGValue(factory), GetGValue(shades.factory))
               && isNear(GetBValue(factory), GetBValue(shades.factory));
    });
    if (found == std::end(kShades)) return ReadableOn(ground, factory, contrast);
    const bool isDark = ContrastRatio(ground, kWhite) > ContrastRatio(ground, kBlack);
    return ReadableOn(ground, isDark ? found->dark : found->light, contrast);
}

COLORREF AdaptFactoryColor(COLORREF color, COLORREF factory, COLORREF ground) {
    return color == factory && color <= kWhite ? ScreenShade(color, ground) : color;
}
