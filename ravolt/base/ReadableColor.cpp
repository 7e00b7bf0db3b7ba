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

COLORREF AdaptFactoryColor(COLORREF color, COLORREF factory, COLORREF ground) {
    return color == factory && color <= kWhite ? ReadableOn(ground, color) : color;
}
