// What a quote sheet keeps in layouts, workspaces and lists, as plain values. Reading fills values of its own, so a file that turns out to
// be no good leaves the window as it was.
#pragma once
#include "ECommon/OptionSymbolSetRequest.h"
#include "ravolt/base/TableWriter.h"
#include "ravolt/grid/ColorRows.h"
#include "ravolt/grid/ColumnStrip.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/sheet/HotListChoice.h"
#include "ravolt/sheet/SheetChains.h"
#include "ravolt/sheet/SheetRows.h"

#include <map>

struct CQsColFormat {
    ValueRanges<double> ranges;
    bool IsOn() const { return ranges[0].on || ranges[1].on || ranges[2].on; }
    bool operator==(const CQsColFormat&) const = default;
};

struct SheetSwitches {
    bool leadingZeros = true, abbreviations = false, titlesRight = false, sortLocked = false;
    bool followsCursorTime = false;
    int decimals = -1; // of prices: 0 to 4, or as the quote has them
    std::map<FieldId, CQsColFormat> formats;
    bool operator==(const SheetSwitches&) const = default;
};

struct SheetLayout {
    LOGFONT font = FactoryGridFont();
    std::vector<GridColumn> columns;
    int standardWidth = 0;
    bool grid = true;
    GridColors colors = GridColors::Factory();
    SheetSwitches switches;
    bool operator==(const SheetLayout&) const = default;
};

struct SheetOrder {
    bool sorted = false, ascending = true;
    FieldId field = Snap::Last;
    bool operator==(const SheetOrder&) const = default;
};

struct SheetState {
    SheetLayout layout;
    SheetOrder order;
    std::string title;
    HotListChoice hotList;
    int topLine = 0, firstColumn = 0, chosenLine = -1;
    bool chosenIsLatest = true;           // the expression bar named it
    int headerHeight = 0, lineHeight = 0; // written for older readers; they follow from the font
    COptionSymbolSetRequest listRequest;  // the last chain that was asked for
    std::vector<SheetChain> chains;
    std::vector<int> ownLines; // of the rows, before they were sorted
    bool operator==(const SheetState&) const = default;
};

// The readers keep what an older file doesn't have, and answer false for one that is cut or foreign.
void WriteSheetLayout(StreamData& stream, const SheetLayout& layout);
[[nodiscard]] bool ReadSheetLayout(StreamData& stream, SheetLayout& layout);
void WriteSheetState(StreamData& stream, const SheetState& state, const SheetRows& rows);
[[nodiscard]] bool ReadSheetState(StreamData& stream, SheetState& state, SheetRows& maker, std::vector<SheetRows::Row>& rows);

// Symbol lists have a line for each row: "IBM,comment,comment", "#divider", "Subtotal", "Total", or nothing.
enum class SymbolList { Symbols, WithTotals, OneComment };
constexpr size_t kMostListLines = 20000;
std::string WriteSymbolList(const SheetRows& rows, SymbolList kind);
std::optional<std::vector<std::string>> SplitListLines(std::string_view text); // nothing when it is no text
std::vector<std::string> PartSymbols(std::vector<std::string> lines);          // of another maker's list that has them side by side
std::vector<std::string> WithSymbolsFirst(std::vector<std::string> lines); // of a table that has another column before them, such as names
std::vector<SheetRows::Row> ReadSymbolList(std::span<const std::string> lines, SymbolList kind, SheetRows& maker);

TableWriter WriteSheetData(const SheetRows& rows, std::span<const FieldId> fields, char separator, const ExportStyle& style);
