#include "daskel/dialogs/StatusArea.h"

#include "platform/ui/include/DC.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/LookColors.h"

namespace {

constexpr int kMargin = 16, kGap = 16, kPaddingX = 14, kPaddingY = 10, kCorner = 12;
constexpr int kRow = 22, kLargeRow = 30, kHeadingRow = 26, kNameWidth = 84, kLampWidth = 5;
constexpr int kPlainPixels = 13, kLargePixels = 20, kNormal = 400, kBold = 700;
constexpr UINT kOneLine = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS;

CFont MakeFont(int pixels, int weight) {
    LOGFONT description;
    StockFont()->GetLogFont(description);
    description.lfHeight = -pixels;
    description.lfWeight = weight;
    return CFont(description);
}

void Write(CDC& dc, CFont& font, int color, std::string_view text, const CRect& place, UINT flags = kOneLine) {
    const CSelect selected(dc, font);
    dc.SetTextColor(GetSysColor(color));
    dc.DrawText(text, place, flags);
}

// Answers the room inside its padding.
CRect DrawCard(CDC& dc, const CRect& card, COLORREF border = GetLookColor(LookColor::Line)) {
    CPen pen(PS_SOLID, 1, border);
    CBrush brush(GetLookColor(LookColor::Card));
    const CSelect selectedPen(dc, pen);
    const CSelect selectedBrush(dc, brush);
    dc.RoundRect(card, {kCorner, kCorner});
    return {card.left + kPaddingX, card.top + kPaddingY, card.right - kPaddingX, card.bottom - kPaddingY};
}

CRect Row(const CRect& room, int top, int height) { return {room.left, room.top + top, room.right, room.top + top + height}; }

CRect Column(const CRect& room, int index, int count) {
    const int step = room.Width() + kGap;
    return {room.left + step * index / count, room.top, room.left + step * (index + 1) / count - kGap, room.bottom};
}

} // namespace

bool StatusArea::Create(CWnd& frame) {
    m_plain = MakeFont(kPlainPixels, kNormal);
    m_heading = MakeFont(kPlainPixels, kBold);
    m_large = MakeFont(kLargePixels, kBold);
    return Create("", "", WS_CHILD | WS_VISIBLE, {}, &frame, AFX_IDW_PANE_FIRST);
}

void StatusArea::Show(StatusReport report) {
    if (report == m_report) return;
    m_report = std::move(report);
    Invalidate();
}

void StatusArea::OnPaint() {
    CPaintDC dc(this);
    CRect room = GetClientRect();
    dc.FillSolidRect(room, GetSysColor(COLOR_BTNFACE));
    dc.SetBkMode(TRANSPARENT);
    room.DeflateRect(kMargin, kMargin);

    room.top += DrawState(dc, room) + kGap;
    room.top += DrawFigures(dc, room) + kGap / 2;
    const size_t rows = std::max(m_report.feed.size(), m_report.service.size());
    DrawFacts(dc, Column(room, 0, 2), "Feed", m_report.feed, rows);
    room.top += DrawFacts(dc, Column(room, 1, 2), "Service", m_report.service, rows) + kGap;
    if (!m_report.notice.empty()) DrawNotice(dc, room);
}

int StatusArea::DrawState(CDC& dc, const CRect& room) {
    const int height = kLargeRow + kRow;
    dc.FillSolidRect({room.left, room.top + 4, room.left + kLampWidth, room.top + height - 2},
                     GetLookColor(m_report.dataFlow ? LookColor::Good : LookColor::Bad));
    const CRect text(room.left + kPaddingX + 1, room.top, room.right, room.bottom);
    Write(dc, m_large, COLOR_WINDOWTEXT, m_report.state, Row(text, 0, kLargeRow));
    Write(dc, m_plain, COLOR_INACTIVECAPTIONTEXT, m_report.input, Row(text, kLargeRow, kRow));
    return height;
}

int StatusArea::DrawFigures(CDC& dc, const CRect& room) {
    const int height = kRow + kLargeRow + 2 * kPaddingY, count = int(m_report.figures.size());
    for (int i = 0; i < count; ++i) {
        const CRect inside = DrawCard(dc, Row(Column(room, i, count), 0, height));
        Write(dc, m_plain, COLOR_INACTIVECAPTIONTEXT, m_report.figures[size_t(i)].name, Row(inside, 0, kRow));
        Write(dc, m_large, COLOR_WINDOWTEXT, m_report.figures[size_t(i)].value, Row(inside, kRow, kLargeRow));
    }
    return height;
}

int StatusArea::DrawFacts(CDC& dc, const CRect& room, std::string_view heading, const std::vector<StatusLine>& lines, size_t rows) {
    const int cardHeight = int(rows) * kRow + 2 * kPaddingY;
    Write(dc, m_heading, COLOR_WINDOWTEXT, heading, Row(room, 0, kHeadingRow));
    CRect row = Row(DrawCard(dc, Row(room, kHeadingRow, cardHeight)), 0, kRow);
    for (const StatusLine& line : lines) {
        Write(dc, m_plain, COLOR_INACTIVECAPTIONTEXT, line.name, row);
        Write(dc, m_plain, COLOR_WINDOWTEXT, line.value, {row.left + kNameWidth, row.top, row.right, row.bottom});
        row.OffsetRect(0, kRow);
    }
    return kHeadingRow + cardHeight;
}

void StatusArea::DrawNotice(CDC& dc, const CRect& room) {
    constexpr UINT kWrapped = DT_WORDBREAK | DT_NOPREFIX;
    const CSelect selected(dc, m_plain);
    CRect measured(0, 0, room.Width() - 2 * kPaddingX, 0);
    const int height = dc.DrawText(m_report.notice, measured, kWrapped | DT_CALCRECT) + 2 * kPaddingY;
    const CRect inside = DrawCard(dc, Row(room, 0, height), GetLookColor(LookColor::Bad));
    Write(dc, m_plain, COLOR_WINDOWTEXT, m_report.notice, inside, kWrapped);
}
