// How a depth window comes onto the screen and the paper. Its rows change only in ApplySettings and ShowNews, which also see to the screen;
// a paint just draws them.
#include "ravolt/base/PendingExpression.h"
#include "ravolt/base/PrintPage.h"
#include "ravolt/depth/LevelIIView.h"

void CLevelIIView::OnSize(UINT kind, int cx, int cy) {
    CQView::OnSize(kind, cx, cy);
    Relayout();
}

void CLevelIIView::ApplySettings() {
    m_font = std::make_unique<CFont>(m_settings.font);
    m_book.ForgetTexts();
    m_book.Sort(m_settings);
    m_notice = m_book.WhyEmpty();
    Relayout();
}

void CLevelIIView::Relayout() {
    if (!m_scrollBar.m_hWnd) return;
    const FontRuler ruler(m_settings.font);
    const int scroll = m_layout.Scroll();
    m_layout = DepthLayout(m_settings, {ruler->TextHeight(), ruler->Width("n"), m_pane.GetHeight(), GetSystemMetrics(SM_CXVSCROLL)},
                           GetClientRect().Size());
    m_pane.SetEnabled(m_settings.showQuote);
    m_pane.SetRect(m_layout.Pane());
    m_scrollBar.MoveWindow(m_layout.ScrollBar());
    ScrollTo(scroll);
    SafeInvalidate(FALSE);
}

void CLevelIIView::ScrollTo(int position) {
    m_layout.ScrollTo(position, Counts());
    UpdateScrollBar();
    RepaintRows();
}

void CLevelIIView::UpdateScrollBar() {
    const auto [first, end] = m_layout.ScrollRange(Counts());
    const int page = std::max(m_layout.VisibleRows(), 1);
    const SCROLLINFO wanted{SIF_ALL | SIF_DISABLENOSCROLL, first, end + page - 2, UINT(page), m_layout.Scroll()};
    SCROLLINFO shown;
    m_scrollBar.GetScrollInfo(shown);
    const auto state = [](const SCROLLINFO& info) { return std::tie(info.nMin, info.nMax, info.nPage, info.nPos); };
    if (state(shown) != state(wanted)) m_scrollBar.SetScrollInfo(wanted);
}

void CLevelIIView::RepaintRows() {
    for (const BookSide side : kBookSides) {
        m_shownRows[side].clear();
        for (auto [position, end] = m_layout.VisiblePositions(side); position < end; ++position) {
            const LevelIIFooer* row = m_book.Side(side).At(position);
            m_shownRows[side].push_back(row ? std::optional(*row) : std::nullopt);
        }
    }
    m_shownSizes = Sizes();
    InvalidateArea({0, m_layout.Meter().top, m_layout.Meter().right, m_layout.Rows().bottom});
}

void CLevelIIView::Emphasize(DepthEmphasis emphasis) {
    m_emphasis = std::move(emphasis);
    RepaintRows();
}

void CLevelIIView::ShowNews() {
    m_newsPosted = false;
    if (LeaveUnknownSymbol()) return;
    m_book.Sort(m_settings);
    const int scroll = m_layout.Scroll();
    m_layout.ScrollTo(scroll, Counts());
    UpdateScrollBar();
    const std::string notice = std::exchange(m_notice, m_book.WhyEmpty());
    if (scroll != m_layout.Scroll() || notice != m_notice || m_bSuppressRedraw)
        RepaintRows();
    else
        DrawChanges();
}

// At once, since the layer would unite the scattered rectangles of the meter and some rows into one large.
void CLevelIIView::DrawChanges() {
    CClientDC dc(this);
    DepthPainter painter(dc, *m_font, m_settings, m_layout, m_emphasis);
    if (std::exchange(m_shownSizes, Sizes()) != Sizes()) painter.DrawMeter(m_shownSizes);
    for (const BookSide side : kBookSides) {
        int position = m_layout.VisiblePositions(side).first;
        for (std::optional<LevelIIFooer>& shown : m_shownRows[side]) {
            if (const LevelIIFooer* row = m_book.Side(side).At(position); row ? shown != *row : shown.has_value()) {
                shown = row ? std::optional(*row) : std::nullopt;
                painter.DrawRows(side, m_book.Side(side), {position, position + 1});
            }
            ++position;
        }
    }
}

void CLevelIIView::OnDraw(CDC& dc) {
    if (dc.RectVisible(m_layout.Pane())) m_pane.Draw(dc);
    DepthPainter painter(dc, *m_font, m_settings, m_layout, m_emphasis);
    if (dc.RectVisible(m_layout.Meter())) painter.DrawMeter(Sizes());
    painter.DrawHeader();
    for (const BookSide side : kBookSides) painter.DrawRows(side, m_book.Side(side), m_layout.VisiblePositions(side));
    DrawNotice(dc, m_layout.Rows(), m_notice);
}

BOOL CLevelIIView::OnPreparePrinting(CPrintInfo& info) {
    info.SetMaxPage(1);
    return DoPreparePrinting(info);
}

void CLevelIIView::OnPrint(CDC& dc, CPrintInfo&) {
    PrintPage(dc, GetDocument() ? GetDocument()->GetTitle() : "", GetClientRect().Size(), [this](CDC& page) { OnDraw(page); });
}
