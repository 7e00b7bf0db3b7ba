#include "ravolt/chart/ChartMenus.h"

#include "ECommon/Globals.h"
#include "client/include/MapSymbol.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/LinkList.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"

constexpr int kNewWindowsPopup = 1; // of the price pane's menu; the links follow there

static LinkList& ChartLinks() {
    static LinkList links{kBrowserLinks};
    return links;
}

static void InsertChartLinks(CCmdUI& placeholder) {
    CMenu* menu = MenuOf(placeholder);
    if (!menu) return;
    menu->DeleteMenu(ID_CHART_URLS_PLACEHOLDER);
    ChartLinks().AppendTo(*menu, ID_CHART_URL_FIRST);
}

ChartMenus::ChartMenus(EChartView& view) : ChartPart(view) {
    BindUpdate(ID_CHART_URLS_PLACEHOLDER, ID_CHART_URLS_PLACEHOLDER, InsertChartLinks);
    OnCommandRange(ID_CHART_URL_FIRST, ID_CHART_URL_LAST, &ChartMenus::OnChartURL);
    BindUpdate(ID_CHART_URL_FIRST, ID_CHART_URL_LAST, [](CCmdUI& ui) { ui.Enable(OpenedKind(kBrowserWindow) != kNoWindow); });
}

void ChartMenus::DisplayMenuOf(int index, CPoint point) {
    m_view.m_nActivePane = m_nMenuPane = index;
    const CDataPane& pane = *m_view.GetPane(index);
    const CStudy* study = pane.Studies().SelectedStudy();
    const UINT menu = study                 ? (study->GetType() == kParabolicSarStudy ? kTradingStudyMenu : kStudyMenu)
                      : index == 0          ? kPricePaneMenu
                      : pane.IsVolumePane() ? kVolumePaneMenu
                                            : kStudyPaneMenu;
    const HWND self = m_view.m_hWnd; // the chart may be closed while its menu is open
    ShowMenu(menu, point);
    if (menu != kPricePaneMenu) ::PostMessage(self, WM_FORGET_MENU_PANE); // behind the chosen command
}

void ChartMenus::DisplayMenuOfSelection() {
    if (m_view.m_arrPanes.empty() || m_view.m_lines.DisplaySelectedLineMenu()) return;
    int chosen = 0;
    for (int i = 0; i < int(m_view.m_arrPanes.size()); ++i)
        if (m_view.GetPane(i)->Studies().SelectedStudy()) chosen = i;
    DisplayMenuOf(chosen, m_view.GetPane(chosen)->GetRect().CenterPoint());
}

void ChartMenus::ShowMenu(UINT resource, CPoint point) {
    CMenu menu;
    CMenu* popup = menu.LoadMenu(resource) ? menu.GetSubMenu(0) : nullptr;
    if (!popup) return;
    CMenu* windows = popup->GetSubMenu(kNewWindowsPopup);
    if (resource == kPricePaneMenu && windows && OpenedKind(kBrowserWindow) != kNoWindow)
        ChartLinks().AppendTo(*windows, ID_CHART_URL_FIRST);
    if (resource == kPricePaneMenu && Globals().m_bEnableWipStudies) popup->AppendMenu(MF_STRING, ID_SCALE_DEBUG, "Debug");
    m_view.ClientToScreen(point);
    popup->TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, &m_view);
}

void ChartMenus::OnChartURL(UINT id) {
    const auto& links = ChartLinks().Links();
    const size_t index = id - ID_CHART_URL_FIRST;
    const std::string symbol = m_view.m_expression.Symbol(true);
    if (index < links.size() && !symbol.empty()) OpenBrowserWindow(ChartLinks().Address(links[index], symbol));
}
