// All that a table keeps in workspaces and layout files. A plain value, so that a file is read whole before the window changes.
#pragma once
#include "ravolt/base/BASFilterDialog.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/table/DateTimeDialogs.h"
#include "ravolt/table/TableColors.h"
#include "ravolt/table/TableColumns.h"

// What goes into the request beside the expression.
struct TableRequestOptions {
    BidAskSalesFilteringOptions filter = BidAskSalesFilteringOptions::OfNewWindow();
    DateTimeChoice goTo;
    DateTimeRange range;

    std::string Parameters() const;
    std::string Description() const; // of the filter, for the caption
};

struct TableTracking {
    int32_t sendsCursor = 0, receivesCursor = 0;
    int32_t pairLeg = 0; // which symbol of a pair request is shown; 0: none
};

struct TableLayout {
    ExprLink link;
    std::string expression; // only in workspaces
    TableRequestOptions options;
    LOGFONT font;
    bool gridLines = true;
    std::vector<GridColumn> columns;
    TableColors colors;
    TableTracking tracking;
    int32_t lastDay = 0; // of an option; only in workspaces, see LastDay

    void Write(StreamData& stream, TableMode mode) const;
    // False for a cut or foreign record. Columns and size ranges that an older one lacks stay as they are.
    [[nodiscard]] bool Read(StreamData& stream, TableMode mode);
};
