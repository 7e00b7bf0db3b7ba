// What a field of a row reads on the screen and in an export, and what it is sorted by.
#pragma once
#include "ravolt/grid/SortRuns.h"
#include "ravolt/quotes/FieldCatalogue.h"

#include <string>

class LiveRow;

enum class QuoteWindow : uint8_t { Sheet, OptionView, SingleQuote, SnapshotBar }; // they differ in small things
enum class Accent : uint8_t { None, Change, High, Low };                          // which highlight colour a cell takes

struct FieldStyle {
    QuoteWindow window = QuoteWindow::Sheet;
    bool leadingZeros = true;
    int decimals = -1; // of prices: 0 to 4, or as the quote has them
    bool titleRight = false;
};

struct FieldText {
    std::string text;
    bool left = false;        // else it is aligned right
    bool fraction = false;    // of a price type that is written as "12 1/2"
    bool hasSignRule = false; // then `sign` colours the cell, and it never flashes
    Accent sign = Accent::None;

    Accent AccentOf(FieldId field, bool flashing) const;
    bool operator==(const FieldText&) const = default;
};

// `line` counts from 0 and is what "Index" shows, plus 1.
FieldText ScreenText(const LiveRow& row, FieldId field, const FieldStyle& style, int line = 0);

struct ExportStyle {
    QuoteWindow window = QuoteWindow::Sheet;
    bool decimal = false; // "Output Decimal": no fractions
};
std::string ExportText(const LiveRow& row, FieldId field, const ExportStyle& style, int line = 0); // unquoted

SortKey FieldSortKey(const LiveRow& row, FieldId field); // the value that is shown; ties go by the key of Snap::Symbol

char GetSignChar(const std::string& number); // '+', '-' or 0
std::string FormatThousands(double amount);  // -1,234.50
// Never abbreviated, as the target of an alert is typed.
std::string EditableText(const std::string& symbol, FieldId field, int64_t units, uint8_t priceType);
std::string EditableValue(const std::string& symbol, FieldId field, double value, uint8_t priceType);
