#include "ravolt/table/TableColumns.h"

#include <algorithm>

namespace {

using enum TableColumnKind::Rule;

constexpr TableColumnKind kTickColumns[] = {
    {"Date", kDate},
    {"Time", kTime},
    {"Price", kPrice, "Price"},
    {"Size", kSize, "Size"},
    {"Exchange", kText, "Exchange"},
    {"Indicator", kText, "Indicator", "How the exchange marks the trade or quote, such as Odd lot."},
    {"BATE", kText, "BASCodes", "Tells trades from bids and asks; BBid and BAsk are the best of all exchanges."},
    {"Info", kText, "Flags", "Whether the trade set the last price, a high or a low, and whether it was at the bid or the ask."},
    {"Index", kIndex, nullptr, "The number of the row, higher for newer ones."},
    {"Price Type", kText, "Price Type", "The number of the format in which prices are written."},
};
constexpr TableColumnKind kBarColumns[] = {
    {"Date", kDate},
    {"Time", kTime},
    {"Open", kPrice, "Open"},
    {"High", kPrice, "High"},
    {"Low", kPrice, "Low"},
    {"Close", kPrice, "Close"},
    {"Volume", kText, "Volume"},
    {"Day of Week", kWeekday},
    {"Open Int", kText, "OpenInt", "How many contracts are open."},
};

constexpr const char* kFactoryTickColumns[] = {"Index", "Date", "Time", "Price", "Size", "Exchange", "BATE", "Indicator", "Info"};
constexpr const char* kFactoryBarColumns[] = {"Date", "Time", "Open", "High", "Low", "Close", "Volume"};

} // namespace

std::span<const TableColumnKind> ColumnKinds(TableMode mode) {
    if (mode == TableMode::Bars) return kBarColumns;
    return kTickColumns;
}

int16_t FindColumnKind(TableMode mode, std::string_view title) {
    const auto kinds = ColumnKinds(mode);
    const auto found = std::ranges::find(kinds, title, &TableColumnKind::title);
    return found == kinds.end() ? GridColumn::kEmpty : int16_t(found - kinds.begin());
}

ColumnStrip FactoryColumns(TableMode mode) {
    using Titles = std::span<const char* const>;
    std::vector<GridColumn> columns;
    for (const char* title : mode == TableMode::Bars ? Titles(kFactoryBarColumns) : Titles(kFactoryTickColumns))
        columns.push_back({FindColumnKind(mode, title)});
    ColumnStrip strip(kTableColumns);
    strip.Assign(std::move(columns));
    return strip;
}
