// Keys and wheel of a chart, and symbols that are dropped on it.
#include "ECommon/Globals.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"

#include <algorithm>
#include <utility>

void EChartView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    const bool shift = IsKeyPressed(VK_SHIFT), control = IsKeyPressed(VK_CONTROL);
    const auto movesLine = [&] {
        return !control && !shift && !m_lastGesture.HasScrolled() && Globals().m_bEnable_CursorKeysToMoveLines
               && m_lines.Ask([&](PaneLines& lines) { return lines.OnKey(key); });
    };
    const int step = key == VK_LEFT || key == VK_UP ? -1 : 1;
    switch (key) {
    case VK_RETURN:
        if (shift)
            Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kRescaleViews);
        else
            RefreshPanes(true);
        return;
    case VK_CONTROL: OnSetCursor(this, HTCLIENT, 0); return;
    case VK_HOME:
        m_lastGesture.TakeScroll();
        m_scroll.ScrollToNewest();
        m_mouse.TrackSoon(); // another bar lies under it
        m_scroll.BroadcastTime(MiddleIndex(), 0, true);
        return;
    case VK_LEFT:
    case VK_RIGHT:
        if (movesLine()) return;
        m_lastGesture.TakeScroll();
        if (control)
            m_scroll.ScrollPages(step);
        else
            m_scroll.ScrollRecords(step);
        m_mouse.TrackSoon();
        return;
    case VK_UP:
    case VK_DOWN:
        if (movesLine()) return;
        if (shift)
            Frame().SendMessageToAllViews(WM_VIEW_COMMAND, control ? kScrollPricePages : kScrollPriceSteps, step);
        else
            m_scroll.ScrollPrice(step * (control ? 25 : 5));
        return;
    case VK_ESCAPE: // as a right click
        if (!PaneLines::AbandonNewLine()) ChooseTool(ID_TOOL_POINTER);
        OnSetCursor(this, HTCLIENT, 0);
        return;
    case VK_DELETE: // what goes does so when it is released, and once however long it was held
        m_deletes |= !(flags & KF_REPEAT);
        return;
    default: CQView::OnKeyDown(key, repeat, flags);
    }
}

void EChartView::OnKeyUp(UINT key, UINT repeat, UINT flags) {
    if (key == VK_CONTROL) OnSetCursor(this, HTCLIENT, 0);
    if (key == VK_DELETE && std::exchange(m_deletes, false)) {
        // Who has a tool in hand means his lines, never a pane, and who has typed a symbol doesn't think of the mouse until he moves it.
        constexpr CSize kTremor{4, 4}; // of a hand that rests on it
        const CPoint mouse = GetCursorPos();
        const auto before = std::exchange(m_restingMouse, mouse);
        const bool meansMouse = !(before && mouse.IsNear(*before, kTremor)) && !CurrentTool() && (before || GetFocus() == this);
        int pane = meansMouse ? PaneInSight() : -1;
        const auto& pullEnd = m_lastGesture.PullEnd();
        const bool isPulledThere = pullEnd && mouse.IsNear(*pullEnd, kTremor);
        if (pane > 0 && isPulledThere && HasSelectionOutside(*GetPane(pane))) pane = -1; // he means that
        const bool hasDrawnThere = pane > 0 && GetPane(pane)->Lines().HasDrawnLine();
        if (!AgreesToRemoveChosen()) return CQView::OnKeyUp(key, repeat, flags);
        const bool mayMeanPane = pane > 0 && (HasSelectionOutside(*GetPane(pane)) || (HasClickOutside(*GetPane(pane)) && !hasDrawnThere));
        if (mayMeanPane ? AgreesToRemovePane(*GetPane(pane))
                        : !m_lines.Ask(&PaneLines::DeleteSelectedLine) && !m_studies.DeleteSelectedInSight() && pane > 0) {
            m_nActivePane = pane;
            m_studies.RemoveActivePane();
        }
    }
    CQView::OnKeyUp(key, repeat, flags);
}

bool EChartView::DeletesUnderMouse(CPoint client) const {
    const int pane = PaneAt(client);
    return pane > 0 || (pane == 0 && GetPricePane()->Lines().HitTestLines(client));
}

bool EChartView::FollowExpression(const std::string& expression) {
    if (GetFocus() != this) m_restingMouse = GetCursorPos(); // the keys stay in the bar, which hands on Delete
    SetExpression(expression, false, false);
    return true;
}

void EChartView::OnSetFocus(CWnd* old) {
    m_restingMouse = GetCursorPos();
    CQView::OnSetFocus(old);
}

int EChartView::OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) {
    m_comesByPress = !Frame().IsTopView(this);
    return CQView::OnMouseActivate(desktopWindow, hit, message);
}

void EChartView::OnLButtonDown(UINT flags, CPoint point) {
    TakePress();
    m_mouse.OnLButtonDown(flags, point);
}

void EChartView::OnLButtonDblClk(UINT flags, CPoint point) {
    if (m_lastGesture.PullEnd()) return OnLButtonDown(flags, point); // who pulls hand over hand doesn't click
    TakePress();
    m_mouse.OnLButtonDblClk(flags, point);
}

void EChartView::TakePress() {
    m_restingMouse.reset();
    CPoint place = PressPlace();
    ScreenToClient(place);
    const CDataPane* pane = GetPane(PaneAt(place));
    if (const auto* seen = m_seenPanes.MeantByClick()) // another one may have stood there as he set out
        for (const SeenPane& before : *seen)
            if (before.place.PtInRect(place)) pane = before.pane;
    m_lastGesture.TakePress(pane);
    if (std::exchange(m_comesByPress, false)) m_lastGesture.TakeScroll(); // he has only fetched the chart, perhaps by one of its lines
}

void EChartView::OnChar(UINT character, UINT, UINT) { Frame().ForwardKeyToToolbar(character); }

// Under the mouse; -1 also while it pulls a separator, and where a dialog hides the pane.
int EChartView::PaneInSight() {
    const CWnd* top = WindowFromPoint(GetCursorPos());
    if (m_mouse.Separators().IsDragged() || (top != this && !IsChild(top))) return -1;
    const auto pane = std::ranges::find(m_arrPanes, PaneUnderMouse(), &std::unique_ptr<CDataPane>::get);
    return pane == m_arrPanes.end() ? -1 : int(pane - m_arrPanes.begin());
}

bool EChartView::HasSelectionOutside(const CDataPane& pane) const {
    return std::ranges::any_of(m_arrPanes, [&](const auto& each) {
        return each.get() != &pane && (each->Lines().GetSelectedLine() || each->Studies().SelectedStudy());
    });
}

// Behind a pane that he has clicked and removed he may go on with the next.
bool EChartView::HasClickOutside(const CDataPane& pane) const {
    const CDataPane* clicked = m_lastGesture.ClickedPane();
    if (!m_lastGesture.IsLatest() || !clicked) return true;
    return clicked != &pane && (m_lastGesture.PullEnd() || std::ranges::count(m_arrPanes, clicked, &std::unique_ptr<CDataPane>::get));
}

bool EChartView::AgreesToRemovePane(const CDataPane& pane) {
    const std::string where = HasSelectionOutside(pane) ? "What you have selected in another one stays." : "Your last click was elsewhere.";
    const auto& studies = pane.Studies().List();
    const std::string name = studies.empty() ? "this pane" : "the pane " + studies.front()->GetTitle();
    const HWND self = m_hWnd;
    return AfxMessageBox("Remove " + name + "? " + where, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES && FromWindowHandle(self);
}

// He may mean an alert that has just fired, or what he has chosen in another program. A line that he has only drawn shows no handles, and
// is forgotten soon.
bool EChartView::AgreesToRemoveChosen() {
    constexpr uint64_t kMemory = 10'000; // ms
    const auto isSelected = [](const auto& pane) { return pane->Lines().GetSelectedLine() || pane->Studies().SelectedStudy(); };
    const auto isDrawn = [](const auto& pane) { return pane->Lines().HasDrawnLine(); };
    const bool hasSelected = std::ranges::any_of(m_arrPanes, isSelected), hasDrawn = std::ranges::any_of(m_arrPanes, isDrawn);
    const bool isForgotten = !hasSelected && TickCount64() - m_lastGesture.Time() > kMemory;
    if (!(hasSelected || hasDrawn) || !(isForgotten || m_lastGesture.IsLongAgo() || m_lastGesture.PointsPast(*this))) return true;
    const HWND self = m_hWnd;
    constexpr char kQuestion[] = "Remove what you have selected or drawn in the chart?";
    return AfxMessageBox(kQuestion, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES && FromWindowHandle(self);
}

BOOL EChartView::OnMouseWheel(UINT flags, short delta, CPoint) {
    constexpr int kNotch = 120;
    const int steps = delta / -kNotch;
    m_lastGesture.TakeScroll();
    if (flags & MK_CONTROL)
        m_scroll.ScrollPages(steps);
    else
        m_scroll.ScrollRecords(steps);
    m_mouse.TrackSoon();
    return TRUE;
}

// The menu key
void EChartView::OnContextMenu(CWnd* window, CPoint screen) {
    if (screen != CPoint(-1, -1)) return CQView::OnContextMenu(window, screen);
    m_menus.DisplayMenuOfSelection();
}

void EChartView::OnInitMenuPopup(CMenu& menu, UINT, BOOL) { // each level as it opens
    Frame().PruneFeatureMenu(menu);
    UpdateMenu(menu, *this);
}

// The cursor window turns with the right button into its menu; over the panes the pointer is that of the drawing tool.
BOOL EChartView::OnSetCursor(CWnd* window, UINT hit, UINT message) {
    if (!message && WindowFromPoint(GetCursorPos()) != this) return TRUE; // a key or command has changed it while the mouse is elsewhere
    if (hit == HTCLIENT && (!window || window == this) && m_mouse.ShowPointer()) return TRUE;
    return CQView::OnSetCursor(window, hit, message);
}

// ---- Dropped texts

DROPEFFECT EChartView::OnDragEnter(CDataObject& data, DWORD, CPoint) {
    return data.IsDataAvailable(CF_TEXT) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}
DROPEFFECT EChartView::OnDragOver(CDataObject& data, DWORD keys, CPoint point) { return OnDragEnter(data, keys, point); }

BOOL EChartView::OnDrop(CDataObject& data, DROPEFFECT effect, CPoint) {
    const std::string text = Trim(data.GetData(CF_TEXT));
    if (effect != DROPEFFECT_COPY || text.empty()) return FALSE;
    std::string next;
    if (!IsKeyPressed(VK_CONTROL))
        m_expression.TakeParts({.symbol = true, .interval = false}, text, true);
    else if (!MergeExprParts(true, next, text, m_expression.Asked()))
        return TRUE;
    else if (m_bTickChart) // where it would come to light with the next interval
        Frame().SetNote("A chart of ticks takes no overlay.");
    else
        m_studies.ChangeStudies(0, [&](PaneStudies& studies) { return studies.AddStudyFromText(kOverlayExpressionStudy, next); });
    return TRUE;
}
