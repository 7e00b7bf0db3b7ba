// How a chart divides its window between the scales and the panes, and how it is painted and printed.
#include "ECommon/Globals.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/MixColors.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/PrintPage.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/BarPane.h"
#include "ravolt/panes/StudyPane.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

// ---- Places

void EChartView::LayoutPanes() {
    const CRect client = m_hWnd ? GetClientRect() : CRect();
    LayoutPanes(client.Width(), client.Height());
}

void EChartView::LayoutPanes(int width, int height) {
    if (m_arrPanes.empty()) return;
    const int timeTop = height - GetTimeScaleHeight();
    const int right = width - m_sizeVScale.cx - 1;
    const int free = timeTop - PaneSeparators::kHeight * (int(m_arrPanes.size()) - 1);
    const int oldRecords = m_pHScale ? m_pHScale->ComputeNRecs() : 0;
    if (m_pHScale) m_pHScale->SetRect({0, timeTop, width, height});

    const auto heightOf = [&](const CDataPane& pane) { return free * pane.GetHeightPercent() / 100; };
    int priceHeight = free; // what the others leave
    for (size_t i = 1; i < m_arrPanes.size(); ++i) priceHeight -= heightOf(*m_arrPanes[i]);
    int top = 0;
    for (auto& pane : m_arrPanes) {
        const int bottom = top + (pane == m_arrPanes.front() ? priceHeight : heightOf(*pane));
        pane->SetRect({0, top, right, bottom});
        pane->GetVScale()->SetRect({right, top, width, bottom});
        top = bottom + PaneSeparators::kHeight;
    }
    if (m_pHScale && m_pHScale->ComputeNRecs() != oldRecords) SetNRecsAll(); // also when the price scales leave more or less room
}

void EChartView::OnSize(UINT kind, int cx, int cy) {
    CQView::OnSize(kind, cx, cy);
    if (kind == SIZE_MINIMIZED) return;
    m_scroll.KeepCommonTime(ChartScroll::Room::kWindow, [&] { LayoutPanes(cx, cy); });
    const CFrameWnd* frame = GetParentFrame();
    const bool isMaximized = frame && frame->IsZoomed();
    if (std::exchange(m_isMaximized, isMaximized) != isMaximized) ExchangePlaces();
    m_cursor.KeepVisible();
    KeepChildVisible(m_pSnapshotBar.get());
}

void EChartView::OnSpacingChanged() {
    m_scroll.KeepCommonTime(ChartScroll::Room::kSpacing, [this] { SetNRecsAll(); });
}

void EChartView::MeasureLabels() {
    m_font.CreateFontIndirect(m_lfChart);
    CDC dc;
    dc.CreateCompatibleDC();
    const CSelect<CFont> font(dc, m_font);
    TEXTMETRIC metrics;
    if (!dc.GetTextMetrics(metrics)) return;
    m_sizeLabel = dc.GetTextExtent("000000000");
    m_sizeVScale = Prefs().m_bMinimizeVScaleWidth ? dc.GetTextExtent("00") : m_sizeLabel;
    m_sizeLabel.cy -= metrics.tmInternalLeading + std::max(metrics.tmDescent - 2, 0);
}

// ---- Panes

bool EChartView::AddPane(int curve, bool studyPane, int studyType) {
    std::unique_ptr<CDataPane> pane;
    if (studyPane) {
        pane = std::make_unique<CStudyPane>(*this, curve, studyType);
        if (pane->Studies().IsEmpty()) return false;
    } else {
        pane = std::make_unique<CBarPane>(*this, curve);
        pane->GetVScale()->SetLog(m_bLogScale != 0);
    }

    // A large price pane gives a quarter of the chart away, else the others share what they have.
    int share = 100;
    if (CDataPane* price = GetPricePane()) {
        const int rest = 100 - price->GetHeightPercent(), count = int(m_arrPanes.size());
        share = rest >= 50 ? rest / count + rest % count : 25;
        if (rest >= 50)
            for (int i = 1; i < count; ++i) m_arrPanes[size_t(i)]->SetHeightPercent(rest / count);
        else
            price->SetHeightPercent(price->GetHeightPercent() - share);
    }
    pane->SetHeightPercent(share);
    m_arrPanes.push_back(std::move(pane));
    if (!studyPane) return true;

    LayoutPanes();
    if (std::string expression; GetCurveExpr(curve, expression)) m_arrPanes.back()->ChangeExpr(expression, curve, m_bTickChart);
    if (m_hWnd) SafeInvalidate();
    return true;
}

void EChartView::RemovePane(CDataPane& pane) {
    for (size_t i = 1; i < m_arrPanes.size(); ++i)
        if (m_arrPanes[i].get() == &pane) return RemovePaneAt(int(i));
}

void EChartView::RemovePaneAt(int index) {
    if (index <= 0 || index >= int(m_arrPanes.size())) return;
    std::vector<SeenPane> before;
    for (const auto& pane : m_arrPanes) before.push_back({pane->GetRect(), pane.get()});
    m_seenPanes.Keep(std::move(before), true);
    const auto gone = std::move(m_arrPanes[size_t(index)]);
    m_arrPanes.erase(m_arrPanes.begin() + index);
    m_arrPanes[0]->SetHeightPercent(m_arrPanes[0]->GetHeightPercent() + gone->GetHeightPercent());
    RefreshCursorWindow();
    LayoutPanes();
    if (m_hWnd) SafeInvalidate();
}

void EChartView::RemoveStudyPanes(bool relayout) {
    if (m_arrPanes.empty()) return;
    m_arrPanes[0]->SetHeightPercent(100);
    m_arrPanes[0]->Studies().DeleteAllStudies();
    while (m_arrPanes.size() > 1) m_arrPanes.pop_back();
    if (!relayout) return;
    LayoutPanes();
    if (m_hWnd) SafeInvalidate();
}

void EChartView::ApplyScaleModes(bool log, bool autoScale) {
    for (auto& pane : m_arrPanes) {
        if (!pane->IsBarPane()) continue;
        CVScalePane& scale = *pane->GetVScale();
        if (log) scale.SetLog(m_bLogScale != 0);
        if (autoScale) scale.SetAutoScale(m_nAutoScale != 0);
        scale.Refresh(false);
        scale.Invalidate();
        pane->Invalidate();
    }
}

// ---- Painting

void EChartView::OnDraw(CDC& dc) {
    m_expression.OnPrices(); // the user may have scrolled to them
    DrawChart(dc);
    m_mouse.FollowScales();                                                                  // they find their range with a paint
    if (Globals().m_bEnable_ShowRequestingDataOnChartTitleBar) m_expression.UpdateCaption(); // requests begin and end with a paint
}

void EChartView::DrawChart(CDC& dc) {
    const CSelect<CFont> font(dc, m_font);
    dc.SetTextColor(TextColor());
    const auto draw = [&](CPane& pane) {
        if (!dc.IsPrinting() && !dc.RectVisible(pane.GetRect())) return;
        dc.SetBkColor(m_crBack);
        pane.Draw(dc);
    };
    if (m_pHScale) draw(*m_pHScale);
    for (auto& pane : m_arrPanes) {
        draw(*pane->GetVScale());
        draw(*pane);
    }
    m_mouse.Separators().Draw(dc);
    if (!dc.IsPrinting() && GetPricePane()) {
        CRect area = GetPricePane()->GetRect();
        area.top += m_sizeVScale.cy; // the snapshot bar usually lies there
        DrawNotice(dc, area, m_expression.Notice());
    }
    if (!dc.IsPrinting() && Prefs().m_bMinimizeVScaleWidth) NarrowScales(dc);
}

// Price scales as wide as their widest label.
void EChartView::NarrowScales(CDC& dc) {
    constexpr int kMargin = 4;
    int widest = 0;
    for (auto& pane : m_arrPanes) widest = std::max(widest, pane->GetVScale()->GetMaxLabelWidth(dc));
    if (!widest || widest + kMargin == m_sizeVScale.cx) return;
    m_sizeVScale.cx = widest + kMargin;
    LayoutPanes();
    SafeInvalidate();
}

void EChartView::OnBeginPrinting(CDC& dc, CPrintInfo& info) {
    m_bSuppressRedraw = true;
    CQView::OnBeginPrinting(dc, info);
}

// The names of the newest levels reach behind the bars, farther in larger letters.
static void MakeRoomForNames(CDataPane& prices, double growth) {
    const CLabelRectArray& labels = prices.GetLabelRects();
    int begin = 0, end = 0;
    for (int i = 0; i < labels.GetCount(); ++i) {
        const CLabelRect& label = *labels.GetLabel(i);
        if (label.from.x > begin) begin = label.from.x, end = 0;
        if (label.from.x == begin) end = std::max(end, begin + int(std::ceil((label.rect.right - begin) * growth)));
    }
    prices.GetHScale()->WantRoomUntil(end - prices.GetRect().left);
    prices.GetHScale()->FitMargin();
}

// A page is narrower than a screen, so letters that keep their share of the chart would be too small to read. They grow, and the chart by
// what its scales need for them; the panes keep their size and their bars.
CSize EChartView::LayoutForPaper(const CDC& dc) {
    constexpr double kPointsPerInch = 72, kReadable = 8, kUnprinted = 0.8; // inches of margins and headline
    const CSize window = GetClientRect().Size(), scale = m_sizeVScale;
    const double width = double(dc.GetDeviceCaps(HORZRES)) / std::max(dc.GetDeviceCaps(LOGPIXELSX), 1) - kUnprinted;
    const double height = double(dc.GetDeviceCaps(VERTRES)) / std::max(dc.GetDeviceCaps(LOGPIXELSY), 1) - kUnprinted;
    const double inchesPerPixel = std::min(width / std::max(window.cx, 1), height / std::max(window.cy, 1));
    const double points = std::abs(m_lfChart.lfHeight) * inchesPerPixel * kPointsPerInch;
    if (!(points > 0) || points >= kReadable) return window;
    const double growth = kReadable / points;
    const int timeScale = GetTimeScaleHeight();
    m_letterGrowth = growth;
    m_lfChart.lfHeight = int32_t(std::round(m_lfChart.lfHeight * growth));
    MeasureLabels();
    m_sizeVScale.cx = int32_t(std::ceil(scale.cx * growth)); // also of scales that are as narrow as their labels
    if (GetPricePane()) MakeRoomForNames(*GetPricePane(), growth);
    const CSize page{window.cx + m_sizeVScale.cx - scale.cx, window.cy + GetTimeScaleHeight() - timeScale};
    LayoutPanes(page.cx, page.cy);
    return page;
}

// Paper is white, and has neither a cursor nor selected bars.
void EChartView::OnPrint(CDC& dc, CPrintInfo&) {
    const ChartSettings onScreen = *this;
    const CSize scaleOnScreen = m_sizeVScale;
    if (m_crBack != kLightGround && (HasFactoryGround() || Prefs().m_bPrintWhiteCharts)) UseFactoryColors(kLightGround, kLightGroundText);
    m_bCursorTracking = 0;
    BarSelection selection = std::exchange(m_selection, {});
    PrintPage(dc, GetDocument() ? GetDocument()->GetTitle() : "", LayoutForPaper(dc), [this](CDC& page) { DrawChart(page); });
    static_cast<ChartSettings&>(*this) = onScreen;
    m_letterGrowth = 1;
    MeasureLabels();
    m_sizeVScale = scaleOnScreen;
    LayoutPanes();
    m_selection = std::move(selection);
}

void EChartView::OnEndPrinting(CDC& dc, CPrintInfo& info) {
    CQView::OnEndPrinting(dc, info);
    m_bSuppressRedraw = false;
    SafeInvalidate(); // the bars go back to their places
}

// ---- Font

void EChartView::DeriveSymbolFont() {
    constexpr uint8_t kSymbolCharSet = 2;
    m_lfSymbol = m_lfChart;
    m_lfSymbol.lfItalic = 0;
    m_lfSymbol.lfCharSet = kSymbolCharSet;
    std::memset(m_lfSymbol.lfFaceName, 0, sizeof m_lfSymbol.lfFaceName);
    std::strcpy(m_lfSymbol.lfFaceName, "Symbol");
    AllCharts().m_lfLastChart = m_lfChart;
    AllCharts().m_lfLastSymbol = m_lfSymbol;
}

void EChartView::ApplyFont() {
    MeasureLabels();
    LayoutPanes();
    m_cursor.Relayout();
    if (m_hWnd) SafeInvalidate();
}

// ---- The snapshot bar

// A hidden bar goes on following the symbol and keeps its arrangement.
void EChartView::ShowSnapshotBar(int show) {
    if (show && !m_pSnapshotBar && m_hWnd) {
        m_pSnapshotBar = std::make_unique<ESnapshot>();
        m_pSnapshotBar->Create(*this);
        m_pSnapshotBar->SetLeadingZeros(m_bLeadingZeros);
        if (!m_expression.Applied().empty()) m_pSnapshotBar->SetSymbol(SymbolPart(m_expression.Applied()));
    }
    if (m_pSnapshotBar && m_pSnapshotBar->m_hWnd) m_pSnapshotBar->ShowWindow(show ? SW_SHOWNORMAL : SW_HIDE);
    RefreshPane(0, false);
    Frame().MarkWorkspaceDirty();
}

bool EChartView::IsSnapshotBarShown() const { return m_pSnapshotBar && m_pSnapshotBar->IsShown(); }

// The bar covers no highs while it lies at the top. Who drags it into the prices, or stands it up, wants it there.
int EChartView::GetCoveredHeight() const {
    const CDataPane* price = GetPricePane();
    if (!IsSnapshotBarShown() || !price) return 0;
    CRect bar = m_pSnapshotBar->GetWindowRect();
    ScreenToClient(bar);
    return bar.top < bar.Height() && bar.bottom < price->GetRect().Height() / 4 ? std::max(bar.bottom, 0) : 0;
}

// What he moves in a maximized chart is back in its old place when the chart is small again. What he leaves alone has one place for both.
void EChartView::ExchangePlaces() {
    for (CWnd* child : GetChildren()) {
        CRect now = child->GetWindowRect();
        ScreenToClient(now);
        const auto [other, isFirst] = m_otherPlaces.try_emplace(child->m_hWnd, now.TopLeft());
        if (isFirst) continue;
        const CPoint place = std::exchange(other->second, now.TopLeft());
        if (place == now.TopLeft())
            m_otherPlaces.erase(other);
        else
            child->SetWindowPos(nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
}

// Moves a child of the chart so that a part of it can still be seen.
void EChartView::KeepChildVisible(CWnd* child) {
    if (!Globals().m_bCdwAndSnapPane__KeepVisible || !child || !child->m_hWnd) return;
    const int margin = Globals().m_nCdwAndSnapPane__MinUnitsVisible;
    const CRect client = GetClientRect();
    const CRect old = child->GetWindowRect();
    CRect rect = old;
    ScreenToClient(rect);
    const CPoint before = rect.TopLeft();
    if (rect.bottom < margin) rect.OffsetRect(0, margin - rect.bottom);
    if (rect.top > client.bottom - margin) rect.OffsetRect(0, client.bottom - margin - rect.top);
    if (rect.right < margin) rect.OffsetRect(margin - rect.right, 0);
    if (rect.left > client.right - margin) rect.OffsetRect(client.right - margin - rect.left, 0);
    if (rect.TopLeft() != before) child->MoveWindow(rect);
}
