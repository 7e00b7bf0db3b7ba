#include "ravolt/base/WindowKinds.h"

#include "ravolt/chart/ChartView.h"

// One row a kind that can be opened; whoever writes a view adds its row here.
std::span<const WindowKind> WindowKinds() {
    static const WindowKind kinds[] = {
        {kChartWindow, 129, MakeDoc<EDocument>(), MakeView<EChartView>()},
    };
    return kinds;
}

ChildWindowKind OpenedKind(int storedKind) {
    const int kind = storedKind == kQuoteWindow5 ? kQuoteWindow : storedKind == kOldMarketDepthWindow ? kMarketDepthWindow : storedKind;
    for (const WindowKind& row : WindowKinds())
        if (row.kind == kind) return row.kind;
    return kNoWindow;
}
