#include "ravolt/frame/WelcomeWindows.h"

#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/studies/overlays/MovingAverage.h"

#include <algorithm>

constexpr int kSidePercent = 40, kWidestSide = 640; // of the sheet and the depth window, which stand to the right of the chart
constexpr int kSheetPercent = 40, kTallestSheet = 320;

// Both can be read on a light and on a dark ground.
constexpr struct {
    int length;
    COLORREF color;
} kAverages[] = {{20, RGB(0x2F, 0x7F, 0xE8)}, {50, RGB(0xD9, 0x7A, 0x10)}};

static CView* OpenAt(ChildWindowKind kind, const char* text, const CRect& place) {
    const CDocument* document = OpenWindowOfKind(kind, text);
    if (!document || document->Views().empty()) return nullptr;
    CView* view = document->Views().front();
    view->GetParentFrame()->MoveWindow(place.left, place.top, place.Width(), place.Height());
    return view;
}

static void AddStudies(EChartView& chart) {
    chart.AddPane(0, true, kVolumeStudy);
    chart.m_studies.ChangeStudies(0, [&](PaneStudies& studies) {
        for (const auto& [length, color] : kAverages) AddMovingAverage(*chart.GetPricePane(), length, 0, 1, color);
        studies.RequestStudyData(*studies.FindStudy(kMovingAverageStudy));
        return true;
    });
}

static void FillSheet(EQuoteView& sheet, const std::string& first) {
    SheetLayout layout = sheet.GetLayout();
    layout.columns = {{Snap::Symbol}, {Snap::Last}, {Snap::Net}, {Snap::NetPercent}, {Snap::Volume}};
    const int room = sheet.GetClientRect().Width() - GetSystemMetrics(SM_CXVSCROLL); // a longer list needs the bar
    for (GridColumn& column : layout.columns) column.width = room / int(layout.columns.size());
    sheet.SetLayout(layout);
    const std::string symbols[] = {first, "IBM", "MSFT", "ABC", "BUSY", "WIDE", "$INDU"};
    sheet.LoadSymbolList(symbols, "Watch List");
}

bool OpenWelcomeWindows(CSize area) {
    const WithoutDefaultLayouts asDelivered;
    const std::string symbol = NamedUrl("DEFAULT_DEMO_EXPR");
    const int left = area.cx - std::min(area.cx * kSidePercent / 100, kWidestSide);
    const int middle = std::min(area.cy * kSheetPercent / 100, kTallestSheet);

    auto* chart = dynamic_cast<EChartView*>(OpenAt(kChartWindow, (symbol + ",5").c_str(), {0, 0, left, area.cy}));
    if (!chart) return false;
    chart->m_nChartStyle = kStyleBar; // other new charts have the style that he has chosen last
    AddStudies(*chart);
    if (auto* sheet = dynamic_cast<EQuoteView*>(OpenAt(kQuoteWindow, nullptr, {left, 0, area.cx, middle}))) FillSheet(*sheet, symbol);
    auto* depth = dynamic_cast<CQView*>(OpenAt(kMarketDepthWindow, symbol.c_str(), {left, middle, area.cx, area.cy}));
    for (CQView* follower : {static_cast<CQView*>(chart), depth})
        if (follower) follower->SetSymbolLink(kLinkAlways);
    static_cast<CMDIChildWnd*>(chart->GetParentFrame())->MDIActivate();
    return true;
}
