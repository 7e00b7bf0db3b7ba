// The kinds of windows that the program has.
#include "ravolt/base/WindowKinds.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/browser/BrowserView.h"
#include "ravolt/chart/ChartDocument.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/options/OptionDocument.h"
#include "ravolt/options/OptionView.h"
#include "ravolt/sheet/HotListView.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/sheet/SheetDocument.h"
#include "ravolt/sheet/SingleQuoteView.h"
#include "ravolt/table/BASView.h"

// One row a kind that can be opened; whoever writes a view adds its row here.
std::span<const WindowKind> WindowKinds() {
    static const WindowKind kinds[] = {
        {kChartWindow, kChartResource, MakeDoc<ChartDocument>(), MakeView<EChartView>()},
        {kTimeAndSalesWindow, kTimeAndSalesResource, MakeDoc<EDocument>(), MakeView<EBASView>()},
        {kBarDataWindow, kBarDataResource, MakeDoc<EDocument>(), MakeView<EBASView>()},
        {kQuoteWindow, kQuoteResource, MakeDoc<SheetDocument>(), MakeView<EQuoteView>()},
        {kMarketDepthWindow, kMarketDepthResource, MakeDoc<EDocument>(), MakeView<CLevelIIView>()},
        {kRegionalsWindow, kRegionalsResource, MakeDoc<EDocument>(), MakeView<CLevelIIView>()},
        {kBrowserWindow, kBrowserResource, MakeDoc<EDocument>(), MakeView<CMSBrowserView>()},
        {kHeadlinesWindow, kHeadlinesResource, MakeDoc<EDocument>(), MakeView<CStreamingHeadlineView>()},
        {kMessageBoardWindow, kMessageBoardResource, MakeDoc<EDocument>(), MakeView<CMessageBoardBrowserView>()},
        {kHotListWindow, kHotListResource, MakeDoc<EDocument>(), MakeView<CHotListView>()},
        {kSingleQuoteWindow, kSingleQuoteResource, MakeDoc<EDocument>(), MakeView<CSingleQuoteView>()},
        {kOptionMontageWindow, kOptionMontageResource, MakeDoc<OptionDocument>(), MakeView<EOptionView>()},
    };
    return kinds;
}
