// The colours of windows that show cells, and the rules by which a cell gets its own from them. Plain values.
#pragma once
#include "platform/core/include/Geometry.h"
#include "ravolt/base/FactoryColors.h"
#include "ravolt/base/MixColors.h"

#include <functional>

enum class HighlightMode : int32_t { Background, Text };

struct CellColors {
    COLORREF text = 0, back = 0;
    bool operator==(const CellColors&) const = default;
};

// A row's own choice; kNoColor leaves one to the window.
struct RowColors {
    COLORREF text = kNoColor, back = kNoColor, empty = kNoColor, change = kNoColor, high = kNoColor, low = kNoColor;
    bool operator==(const RowColors&) const = default;
};

constexpr COLORREF ColorOr(COLORREF color, COLORREF fallback) { return color == kNoColor ? fallback : color; }

// A window stores and offers those that it uses.
struct GridColors {
    COLORREF text = 0, back = 0, alternate = 0, empty = 0, grid = 0, change = 0, high = 0, low = 0;
    COLORREF labelText = 0, labelBack = 0, divider = 0;
    COLORREF selectedText = kNoColor, selectedBack = kNoColor, selectedEmpty = kNoColor;                     // kNoColor: the desktop's
    COLORREF subtotalBack = kNoColor, subtotalEmpty = kNoColor, totalBack = kNoColor, totalEmpty = kNoColor; // kNoColor: as other rows
    HighlightMode highlightMode = HighlightMode::Background;
    int32_t alternateEvery = 0; // lines in a band; 0: no bands
    int32_t colorSelected = 0;

    static constexpr int kMostBandLines = 100;
    static GridColors Factory(); // fit the desktop as it is now
    static GridColors Light();   // the factory colours of a light desktop
    static GridColors Dark();
    GridColors ForPaper(bool alwaysWhite) const; // the light ones in place of a dark ground; the switches stay

    COLORREF BandBack(int line) const { return alternateEvery > 0 && line / alternateEvery % 2 ? alternate : back; }
    RowColors OfLine(int line, const RowColors& own = {}) const; // all six filled in
    RowColors AsSelected(RowColors line) const;                  // unchanged while colorSelected is off
    // As a ground a factory highlight only tints the cell's own; any other colour is taken as it is.
    CellColors Highlighted(CellColors plain, COLORREF highlight) const;

    bool operator==(const GridColors&) const = default;
};

// `Make` makes a window's own colours of plain ones.
template <class Colors, class Members, class Make = std::identity>
void FollowDesktop(Colors& read, const Members& members, const Make& make = {}) {
    FollowDesktop(read, members, {make(GridColors::Light()), make(GridColors::Dark())}, make(GridColors::Factory()));
}

// Grounds that set a column or a row apart, in percent of the text colour.
enum class Tint { SortedColumn = 4, SharedColumn = 6, Marked = 12 };
constexpr COLORREF Tinted(CellColors cell, Tint tint) { return MixColors(cell.back, cell.text, int(tint)); }
COLORREF QuietGround(COLORREF back, COLORREF highlight);              // what a factory highlight makes of a ground
CellColors Recolored(CellColors plain, COLORREF text, COLORREF back); // kNoColor leaves one; the text stays readable on another ground
CellColors NotReady(CellColors plain);                                // while the data services are away

// What no file stores.
struct GridChrome {
    COLORREF headerText = 0, headerBack = 0, headerLine = 0, accent = 0;
    static GridChrome OfDesktop();
    static GridChrome OfPaper();
};

LOGFONT FactoryGridFont();
