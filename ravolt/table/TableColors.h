// The colours of time and sales and of tabular bars, the look that a tick gets from them, and the dialogs that edit them.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/grid/ColorRows.h"

struct TableColors : GridColors {
    static constexpr int32_t kLargestSize = 100'000'000;
    static constexpr ValueRange<int32_t> kUnusedRange{.low = 1, .high = kLargestSize};

    COLORREF bid = 0, ask = 0, canceled = 0, filtered = 0, sequence = 0, atBid = 0, atAsk = 0;
    ValueRanges<int32_t> sizes{kUnusedRange, kUnusedRange, kUnusedRange};

    static TableColors TintsOf(const GridColors& factory); // quiet grounds that keep its text readable
    bool operator==(const TableColors&) const = default;
};

struct RowLook {
    CellColors colors;
    COLORREF strips = kNoColor, strike = kNoColor;
    bool operator==(const RowLook&) const = default;
};
RowLook LookOfTick(uint16_t flags, const TableColors& colors); // of ETradeFlags

class CDlgTSColor : public CDialog {
public:
    CDlgTSColor(TableColors& colors, CWnd* parent);
};

class CDlgBarColor : public CDialog {
public:
    CDlgBarColor(TableColors& colors, CWnd* parent);
};
