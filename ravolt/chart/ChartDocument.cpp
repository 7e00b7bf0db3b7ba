#include "ravolt/chart/ChartDocument.h"

#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/PaneLines.h"

#include <algorithm>

std::string ChartDocument::NameEntries() const {
    const auto* chart = Views().empty() ? nullptr : dynamic_cast<const EChartView*>(Views().front());
    const auto hasLines = [](const auto& pane) { return pane->Lines().HasLines(); };
    return chart && std::ranges::any_of(chart->m_arrPanes, hasLines) ? "chart holds lines or notes" : "";
}
