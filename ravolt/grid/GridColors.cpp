#include "ravolt/grid/GridColors.h"

#include "platform/ui/include/LookColors.h"
#include "platform/ui/include/WndTypes.h"
#include "ravolt/base/ReadableColor.h"

#include <cstring>

namespace {

struct Palette {
    COLORREF text, back, line, accent, up, down;
};
constexpr Palette kLight{RGB(0x1D, 0x23, 0x29), RGB(0xFF, 0xFF, 0xFF), RGB(0xDB, 0xDD, 0xDF),
                         RGB(0x24, 0x68, 0xD8), RGB(0x0F, 0x8A, 0x5F), RGB(0xD4, 0x3A, 0x4A)};
constexpr Palette kDark{RGB(0xE4, 0xE7, 0xEB), RGB(0x15, 0x18, 0x1C), RGB(0x39, 0x3C, 0x42),
                        RGB(0x2F, 0x6F, 0xE0), RGB(0x3F, 0xB6, 0x8B), RGB(0xF0, 0x61, 0x6D)};
constexpr double kDigitContrast = 4.5;
constexpr int kBandPercent = 4, kLabelPercent = 8, kChangePercent = 10, kExtremePercent = 20, kSecondaryPercent = 32,
              kHeaderLinePercent = 16;

GridColors FromPalette(const Palette& palette) {
    const COLORREF band = MixColors(palette.back, palette.text, kBandPercent), label = MixColors(palette.back, palette.text, kLabelPercent);
    return {.text = palette.text,
            .back = palette.back,
            .alternate = band,
            .empty = palette.back,
            .grid = palette.line,
            .change = palette.accent,
            .high = palette.up,
            .low = palette.down,
            .labelText = palette.text,
            .labelBack = label,
            .divider = label,
            .subtotalBack = band,
            .totalBack = label};
}

// Both columns count, since a workspace that was saved on a light desktop may be opened on a dark one.
bool IsFactoryHighlight(COLORREF color) {
    const auto isOf = [color](const Palette& palette) { return color == palette.up || color == palette.down || color == palette.accent; };
    return isOf(kLight) || isOf(kDark) || color == GetSysColor(COLOR_HIGHLIGHT);
}

GridChrome ChromeOf(COLORREF text, COLORREF back, COLORREF accent) {
    return {MixColors(text, back, kSecondaryPercent / 2), back, MixColors(back, text, kHeaderLinePercent), accent};
}

} // namespace

GridColors GridColors::Factory() {
    return FromPalette({GetSysColor(COLOR_WINDOWTEXT), GetSysColor(COLOR_WINDOW), GetLookColor(LookColor::Line),
                        GetSysColor(COLOR_HIGHLIGHT), GetLookColor(LookColor::Good), GetLookColor(LookColor::Bad)});
}

GridColors GridColors::Light() { return FromPalette(kLight); }
GridColors GridColors::Dark() { return FromPalette(kDark); }

GridColors GridColors::ForPaper(bool alwaysWhite) const {
    constexpr int kMiddleGrey = 128;
    const bool darkFactory = GetGValue(back) < kMiddleGrey && (back == GetSysColor(COLOR_WINDOW) || high == kDark.up);
    GridColors paper = alwaysWhite || darkFactory ? Light() : *this;
    paper.highlightMode = highlightMode;
    paper.alternateEvery = alternateEvery;
    paper.colorSelected = 0;
    return paper;
}

RowColors GridColors::OfLine(int line, const RowColors& own) const {
    // Where empty cells look like others they do so in every row, or bands and coloured rows would have holes.
    const COLORREF ground = ColorOr(own.back, BandBack(line));
    return {ColorOr(own.text, text),
            ground,
            ColorOr(own.empty, empty == back ? ground : empty),
            ColorOr(own.change, change),
            ColorOr(own.high, high),
            ColorOr(own.low, low)};
}

RowColors GridColors::AsSelected(RowColors line) const {
    if (!colorSelected) return line;
    line.text = ColorOr(selectedText, GetSysColor(COLOR_HIGHLIGHTTEXT));
    line.back = ColorOr(selectedBack, GetSysColor(COLOR_HIGHLIGHT));
    line.empty = ColorOr(selectedEmpty, line.back);
    return line;
}

CellColors GridColors::Highlighted(CellColors plain, COLORREF highlight) const {
    if (highlightMode == HighlightMode::Text) {
        if (!IsFactoryHighlight(highlight)) return {highlight, plain.back};
        const bool selected = plain.back == GetSysColor(COLOR_HIGHLIGHT);
        return {selected ? plain.text : ReadableOn(plain.back, highlight, kDigitContrast), plain.back};
    }
    return {plain.text, IsFactoryHighlight(highlight) ? QuietGround(plain.back, highlight) : highlight};
}

CellColors Recolored(CellColors plain, COLORREF text, COLORREF back) {
    if (back == kNoColor) return {ColorOr(text, plain.text), plain.back};
    return {ColorOr(text, ContrastRatio(back, plain.text) < kDigitContrast ? TextOnBlock(back) : plain.text), back};
}

// Changes are many, so they are paler than highs and lows.
COLORREF QuietGround(COLORREF back, COLORREF highlight) {
    const bool ofChange = highlight == kLight.accent || highlight == kDark.accent || highlight == GetSysColor(COLOR_HIGHLIGHT);
    return MixColors(back, highlight, ofChange ? kChangePercent : kExtremePercent);
}

CellColors NotReady(CellColors plain) { return {MixColors(plain.text, plain.back, kSecondaryPercent), plain.back}; }

GridChrome GridChrome::OfDesktop() {
    return ChromeOf(GetSysColor(COLOR_BTNTEXT), GetSysColor(COLOR_BTNFACE), GetSysColor(COLOR_HIGHLIGHT));
}

GridChrome GridChrome::OfPaper() { return ChromeOf(kLight.text, MixColors(kLight.back, kLight.text, kLabelPercent), kLight.accent); }

LOGFONT FactoryGridFont() {
    LOGFONT font{.lfHeight = -12};
    std::strcpy(font.lfFaceName, "Arial");
    return font;
}
