// What the columns of time and sales and of tabular bars can show. A column's field is its place in the table of its mode.
#pragma once
#include "ravolt/grid/ColumnStrip.h"

#include <span>
#include <string_view>

enum class TableMode { TimeAndSales, Bars };

struct TableColumnKind {
    enum Rule { kIndex, kDate, kTime, kWeekday, kText, kPrice, kSize };
    const char* title; // files name a column by it
    Rule rule;
    const char* field = nullptr; // of the record set
    const char* meaning = "";    // a sentence for hints and help, where the title doesn't say it all
};

constexpr int kTableColumns = 15;

std::span<const TableColumnKind> ColumnKinds(TableMode mode);
int16_t FindColumnKind(TableMode mode, std::string_view title); // GridColumn::kEmpty when the mode has none of that title
ColumnStrip FactoryColumns(TableMode mode);
