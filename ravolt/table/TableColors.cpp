#include "ravolt/table/TableColors.h"

#include "client/include/ETrade.h"
#include "ravolt/base/ReadableColor.h"

using namespace dlg;

TableColors TableColors::TintsOf(const GridColors& factory) {
    constexpr COLORREF kAmber = RGB(0xE0, 0x9A, 0x1F);
    constexpr int kSidePercent = 14, kExtremePercent = 42;
    constexpr double kSequenceContrast = 5;
    const auto tint = [&](COLORREF color, int percent) { return MixColors(factory.back, color, percent); };
    TableColors colors;
    static_cast<GridColors&>(colors) = factory;
    colors.high = tint(factory.high, kExtremePercent);
    colors.low = tint(factory.low, kExtremePercent);
    colors.bid = tint(factory.change, kSidePercent);
    colors.ask = tint(kAmber, kSidePercent);
    colors.atBid = tint(factory.low, kSidePercent);
    colors.atAsk = tint(factory.high, kSidePercent);
    colors.canceled = factory.low;
    colors.filtered = kAmber;
    colors.sequence = ReadableOn(factory.back, factory.change, kSequenceContrast);
    return colors;
}

// A high at the bid, or a low at the ask, is unusual enough to show both.
static RowLook LookOfPrice(uint16_t flags, const TableColors& colors) {
    if (!(flags & kTradeLast)) return {{colors.back, colors.text}};
    if (flags & kTradeHigh) return {{colors.text, colors.high}, flags & kTradeAtBid ? colors.atBid : kNoColor};
    if (flags & kTradeLow) return {{colors.text, colors.low}, flags & kTradeAtAsk ? colors.atAsk : kNoColor};
    if (flags & kTradeAtBid) return {{colors.text, colors.atBid}};
    return {{colors.text, flags & kTradeAtAsk ? colors.atAsk : colors.back}};
}

RowLook LookOfTick(uint16_t flags, const TableColors& colors) {
    if ((flags & kTradeKind) == kTradeBid) return {{colors.text, colors.bid}};
    if ((flags & kTradeKind) == kTradeAsk) return {{colors.text, colors.ask}};
    RowLook look = LookOfPrice(flags, colors);
    if (flags & kTradeCancel) {
        look.strike = colors.canceled;
        if (flags & kTradeInsert) look.colors = {colors.text, colors.back};
    } else if (flags & kTradeInsert)
        look.colors.text = colors.sequence;
    else if (flags & kTradeFiltered)
        look.strike = colors.filtered;
    return look;
}

// clang-format off
static const DlgRows& TickColorRows() {
    using C = TableColors;
    static const DlgRows rows = DlgRows{
        Group("Cells"),
            Line("Text:"), Colour(1107, "", &C::text), Colour(1100, "Back:", &C::back),
                           Colour(1099, "Empty:", &C::empty), Colour(1109, "Grid:", &C::grid),
        Group("Quotes"),
            Line("Bid:"), Colour(1117, "", &C::bid), Colour(1118, "Ask:", &C::ask),
        Group("Trades"),
            Line("High:"), Colour(1157, "", &C::high), Colour(1120, "Trade at or above Ask:", &C::atAsk),
            Line("Low:"), Colour(2359, "", &C::low), Colour(1119, "Trade at or below Bid:", &C::atBid),
        Group("Corrections"),
            Line("Canceled:"), Colour(1121, "", &C::canceled), Colour(1104, "Filtered:", &C::filtered),
                               Colour(1123, "Sequence:", &C::sequence)}
        + ValueRangeRows("Trade Size Highlights", "Size", &C::sizes, {{1, C::kLargestSize}}) + OkCancelRows();
    return rows;
}
// clang-format on

static const DlgRows& BarColorRows() {
    static const DlgRows rows = CellColorRows({.empty = false, .grid = true}) + OkCancelRows();
    return rows;
}

CDlgTSColor::CDlgTSColor(TableColors& colors, CWnd* parent) : CDialog(1551, "Colors", TickColorRows(), &colors, parent) {}
CDlgBarColor::CDlgBarColor(TableColors& colors, CWnd* parent) : CDialog(1550, "Colors", BarColorRows(), &colors, parent) {}
