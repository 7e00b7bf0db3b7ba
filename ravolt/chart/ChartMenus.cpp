// The menus behind the right button, and the web pages for the chart's symbol.
#include "ECommon/Globals.h"
#include "client/include/MapSymbol.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LinkList.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"

constexpr int kNewWindowsPopup = 1; // of the price pane's menu; the links follow there

static LinkList& ChartLinks() {
    static LinkList links{kBrowserLinks};
    return links;
}

void InsertChartLinks(CCmdUI& placeholder) {
    CMenu* menu = MenuOf(placeholder);
    if (!menu) return;
    menu->DeleteMenu(ID_CHART_URLS_PLACEHOLDER);
    ChartLinks().AppendTo(*menu, ID_CHART_URL_FIRST);
}

void EChartView::ShowMenu(UINT resource, CPoint point) {
    CMenu menu;
    CMenu* popup = menu.LoadMenu(resource) ? menu.GetSubMenu(0) : nullptr;
    if (!popup) return;
    CMenu* windows = popup->GetSubMenu(kNewWindowsPopup);
    if (resource == kPricePaneMenu && windows && OpenedKind(kBrowserWindow) != kNoWindow)
        ChartLinks().AppendTo(*windows, ID_CHART_URL_FIRST);
    if (resource == kPricePaneMenu && Globals().m_bEnableWipStudies) popup->AppendMenu(MF_STRING, ID_SCALE_DEBUG, "Debug");
    ClientToScreen(point);
    popup->TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, this);
}

void EChartView::OnInitMenuPopup(CMenu& menu, UINT, BOOL) { // each level as it opens
    Frame().PruneFeatureMenu(menu);
    UpdateMenu(menu, *this);
}

void EChartView::DisplayBarPaneMenu(CPoint point) { ShowMenu(kPricePaneMenu, point); }

void EChartView::DisplayPaneMenu(CPoint point) {
    const CDataPane* pane = GetPane(m_nActivePane);
    const HWND self = m_hWnd; // the chart may be closed while its menu is open
    ShowMenu(pane && pane->IsVolumePane() ? kVolumePaneMenu : kStudyPaneMenu, point);
    ::PostMessage(self, WM_FORGET_MENU_PANE); // behind the chosen command
}

void EChartView::OnChartURL(UINT id) {
    const auto& links = ChartLinks().Links();
    const size_t index = id - ID_CHART_URL_FIRST;
    std::string symbol;
    if (index >= links.size() || !GetCurve() || !GetCurve()->GetExpr(symbol, false)) return;
    if (m_pSymbolMap) symbol = m_pSymbolMap->getOutFront();
    OpenBrowserWindow(ChartLinks().Address(links[index], symbol));
}
