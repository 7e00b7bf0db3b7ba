#include "ravolt/chart/ChartLines.h"

#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/drawing/LinesDialogs.h"
#include "ravolt/drawing/ToolDialogs.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/DataPane.h"

static std::vector<EChartView*> CollectChartViews(const CDocManager& documents) {
    std::vector<EChartView*> charts;
    for (const auto& kind : documents.Templates())
        for (const CDocument* document : kind->Documents())
            for (CView* view : document->Views())
                if (auto* chart = dynamic_cast<EChartView*>(view)) charts.push_back(chart);
    return charts;
}

// ---- Commands

static void EditGroupProperties(PaneLines& lines) {
    const CLine* hit = lines.GetHitLine();
    const auto alive = lines.Watch();
    CDlgLinesProperties dialog;
    if (!hit) return;
    const std::string symbol = lines.GetCurrentGroup()->m_strSymbol;
    if (dialog.DoModal() == IDOK && !alive.expired())
        lines.ChangeGroup(lines.FindLineGroup(symbol), [&](CLineGroup& group) { dialog.ApplyTo(group); });
}

template <bool Minimized> static void SetGroupMinimized(PaneLines& lines) {
    lines.ChangeGroup(lines.GetCurrentGroup(), [](CLineGroup& group) { group.SetMinimizedAll(Minimized); });
}

enum class Panes { kActive, kAll };
// clang-format off
static constexpr struct {
    UINT id;
    Panes panes;
    void (*run)(PaneLines& lines);
} kLineCommands[] = {
    {ID_HIT_LINE_REMOVE,          Panes::kActive, [](PaneLines& lines) { lines.DeleteHitLine(); }},
    {ID_HIT_LINE_CLONE,           Panes::kActive, [](PaneLines& lines) { lines.CopyHitLine(); }},
    {ID_HIT_LINE_PREFERENCES,     Panes::kActive, [](PaneLines& lines) { lines.EditHitLineProperties(); }},
    {ID_NOTE_DISPLAY,             Panes::kActive, [](PaneLines& lines) { lines.SetHitLineMinimized(false); }},
    {ID_NOTE_MINIMIZE,            Panes::kActive, [](PaneLines& lines) { lines.SetHitLineMinimized(true); }},
    {ID_LINES_OF_TYPE,            Panes::kActive, [](PaneLines& lines) { lines.EditSameTypeLines(true); }},
    {ID_LINES_OF_SYMBOL_AND_TYPE, Panes::kActive, [](PaneLines& lines) { lines.EditSameTypeLines(false); }},
    {ID_LINES_OF_SYMBOL,          Panes::kActive, EditGroupProperties},
    {ID_REMOVE_LINES_SYMBOL,      Panes::kAll,    [](PaneLines& lines) { lines.DeleteCurrentLineGroup(); }},
    {ID_REMOVE_LINES_ALL,         Panes::kAll,    [](PaneLines& lines) { lines.ClearLineGroups(); }},
    {ID_NOTES_DISPLAY_ALL,        Panes::kAll,    SetGroupMinimized<false>},
    {ID_NOTES_MINIMIZE_ALL,       Panes::kAll,    SetGroupMinimized<true>},
};
// clang-format on

// Most of them may belong to symbols or days that the chart doesn't show now.
bool ChartLines::MayRemove(const std::string& whose) {
    const HWND self = m_view.m_hWnd;
    const int answer = m_view.MessageBox(Format("Are you sure you want to remove the lines and notes of %s from this chart?", whose), "",
                                         MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION);
    return answer == IDYES && CWnd::FromWindowHandle(self);
}

ChartLines::ChartLines(EChartView& view) : ChartPart(view) {
    for (const auto& row : kLineCommands)
        Bind(row.id, [this, &row] {
            if (row.id == ID_REMOVE_LINES_ALL) {
                if (!MayRemove("all symbols")) return;
                m_view.m_files.ForgetDrawings();
            }
            if (row.id == ID_REMOVE_LINES_SYMBOL) {
                const auto shown = [this] { return m_view.GetPricePane() ? m_view.GetPricePane()->Lines().ShownSymbol() : ""; };
                const std::string symbol = shown();
                if (symbol.empty() || !MayRemove(symbol) || shown() != symbol) return; // another one may have come meanwhile
                m_view.m_files.ForgetDrawings(symbol);
            }
            if (row.panes == Panes::kAll)
                for (auto& pane : m_view.m_arrPanes) row.run(pane->Lines());
            else if (CDataPane* pane = m_view.GetPane(m_view.m_nActivePane))
                row.run(pane->Lines());
        });
    const auto take = [this](UINT tool) {
        ChooseTool(tool);
        m_view.OnSetCursor(&m_view, HTCLIENT, 0); // the mouse rests when the keys chose it
    };
    for (const ToolRow& row : ToolRows()) {
        Bind(row.command, [take, &row] { take(row.command); });
        BindCheck(row.command, [&row] { return row.IsCurrent(); });
    }
    Bind(ID_TOOL_POINTER, [take] { take(ID_TOOL_POINTER); });
    BindCheck(ID_TOOL_POINTER, [] { return !CurrentTool(); });
    Bind(ID_PRICE_MAGNET, ToggleMagnet);
    BindCheck(ID_PRICE_MAGNET, [] { return AllCharts().m_bMagnet != 0; });
    Bind(ID_LINE_PREFERENCES, [] { EditLineDefaults(0); });
    Bind(ID_LINE_ALERT, [this] {
        if (CDataPane* pane = m_view.GetPane(m_view.m_nActivePane)) pane->AddLineAlert();
    });
    OnCommand(ID_EDIT_LINES, &ChartLines::OnEditLines);
}

void ChartLines::OnEditLines() {
    if (!m_view.GetPricePane()) return;
    PaneLines::AbandonNewLine();
    CDlgLines dialog;
    const auto add = [&](const EChartView& chart) {
        if (chart.GetPricePane()) dialog.AddChart(chart.GetDocument() ? chart.GetDocument()->GetTitle() : "", *chart.GetPricePane());
    };
    add(m_view);
    if (const CWinApp* app = AfxGetApp(); app && app->m_pDocManager)
        for (const EChartView* chart : CollectChartViews(*app->m_pDocManager))
            if (chart != &m_view) add(*chart);
    dialog.DoModal();
}

bool ChartLines::Ask(const std::function<bool(PaneLines&)>& question) {
    return std::ranges::any_of(m_view.m_arrPanes, [&](const auto& pane) { return question(pane->Lines()); });
}

// ---- The mouse

// The pane under the mouse comes first, then the price pane, whose vertical lines run through the others.
bool ChartLines::Offer(CPoint point, const std::function<bool(PaneLines&)>& offer) {
    const int under = m_view.PaneAt(point);
    const HWND self = m_view.m_hWnd;
    for (const int index : {under, under > 0 ? 0 : -1}) {
        CDataPane* pane = m_view.GetPane(index);
        if (!pane || !offer(pane->Lines())) continue;
        if (!CWnd::FromWindowHandle(self)) return true; // it was closed under a new note's dialog
        m_view.m_nActivePane = index;
        m_view.m_mouse.ForgetPane();
        ReleaseSelected(pane);
        for (auto& each : m_view.m_arrPanes) each->Studies().ClearSelection();
        return true;
    }
    return false;
}

void ChartLines::ReleaseSelected(const CDataPane* except) {
    for (auto& pane : m_view.m_arrPanes)
        if (pane.get() != except && (!except || pane->Lines().GetSelectedLine())) pane->Lines().ReleaseSelectedLine();
}

bool ChartLines::HitAt(CPoint point) {
    return Offer(point, [&](PaneLines& lines) { return lines.TakeHitLine(point) != nullptr; });
}

bool ChartLines::ClickAt(CPoint point) {
    if (!HitAt(point)) return false;
    m_view.GetPane(m_view.m_nActivePane)->Lines().ClickHitLine();
    return true;
}

bool ChartLines::DisplayLineMenu(CPoint point) {
    if (!HitAt(point)) return false;
    m_view.GetPane(m_view.m_nActivePane)->Lines().SelectHitLine();
    ShowHitLineMenu(point);
    return true;
}

bool ChartLines::DisplaySelectedLineMenu() {
    for (int i = 0; i < int(m_view.m_arrPanes.size()); ++i)
        if (const auto place = m_view.GetPane(i)->Lines().HitSelectedLine()) {
            m_view.m_nActivePane = i;
            ShowHitLineMenu(*place);
            return true;
        }
    return false;
}

// The line stays selected behind the menu, for the next key.
void ChartLines::ShowHitLineMenu(CPoint point) {
    CMenu bar;
    if (!bar.LoadMenu(kLineMenu)) return;
    const PaneLines& lines = m_view.GetPane(m_view.m_nActivePane)->Lines();
    const CLine& line = *lines.GetHitLine();
    CMenu& menu = *bar.GetSubMenu(0);
    if (!line.IsMinimized()) menu.DeleteMenu(ID_NOTE_DISPLAY);
    if (line.IsMinimized() || !line.GetNote()) menu.DeleteMenu(ID_NOTE_MINIMIZE);
    if (m_view.m_nActivePane == 0) {
        FormatLineMenu(menu, lines.GetCurrentGroup()->m_strSymbol, line);
        if (line.Traits().hasAlerts) {
            menu.AppendMenu(MF_SEPARATOR);
            menu.AppendMenu(MF_STRING, ID_LINE_ALERT, "Add Alert");
        }
    } else {
        for (const UINT id : {ID_LINES_OF_SYMBOL, ID_LINES_OF_TYPE, ID_LINES_OF_SYMBOL_AND_TYPE}) menu.DeleteMenu(id);
        menu.DeleteMenu(UINT(menu.GetMenuItemCount() - 1), MF_BYPOSITION); // the separator before them
    }
    m_view.ClientToScreen(point);
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, &m_view);
}
