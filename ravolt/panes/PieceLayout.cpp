#include "ravolt/panes/PieceLayout.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

enum LabelKind { kNoLabel, kPercent, kValue, kPercentAndValue, kValueAndPercent }; // the value is a level's price, else a number of bars
constexpr int kGap = 2;                                                            // between a line and its label
constexpr CSize kStay{0, 0}, kLeft{-1, 0}, kRight{1, 0}, kUp{0, -1}, kDown{0, 1};  // where a label steps when its place is taken

PieceLayout::PieceLayout(Figures& figures, const ChartAxes& axes, const CChartLine& first, const Piece& piece)
    : m_figures(figures), m_axes(axes), m_first(first), m_line(piece.line), m_piece(piece),
      m_pen(m_line.penStyle, m_line.width + m_line.Has(CChartLine::kThicker), piece.color), m_a{axes.XOnSheet(piece.bar1),
                                                                                                std::round(axes.Y(m_line.anchor1.pr))},
      m_b{axes.XOnSheet(piece.bar2), std::round(axes.Y(m_line.anchor2.pr))}, m_half(m_line.width / 2) {}

void PieceLayout::AddFigures() {
    if (m_line.IsLevel()) return AddLevel();
    switch (m_line.kind) {
    case CChartLine::kRay:
    case CChartLine::kExtended: return AddEndlessLine();
    case CChartLine::kTimeLine: return AddTimeLine();
    case CChartLine::kEllipse: return AddEllipse();
    case CChartLine::kHalfEllipse:
        return m_figures.AddArc({(m_a.x + m_b.x) / 2, m_a.y}, (m_b.x - m_a.x) / 2, m_a.y - m_b.y, 2, m_pen, m_piece.index);
    default: return AddSegment(m_a, m_b);
    }
}

void PieceLayout::AddHandles() {
    if (m_line.Has(CChartLine::kNoHandles) || m_line.width == 0) return;
    m_figures.AddHandle(m_a, m_line.width, Figures::kNoPoint);
    if (m_line.anchor2.IsSet()) m_figures.AddHandle(m_b, m_line.width, Figures::kNoPoint);
}

// The slope comes from the exact places: rounded ones would bend a ray that has come a long way.
void PieceLayout::AddEndlessLine() {
    const CRect sheet = m_axes.Sheet();
    const Place a{m_a.x, m_axes.Y(m_line.anchor1.pr)}, b{m_b.x, m_axes.Y(m_line.anchor2.pr)};
    Place before, beyond;
    if (a.x == b.x && m_line.anchor1.pr != m_line.anchor2.pr) {
        if (!m_line.anchor1.SameTime(m_line.anchor2)) return AddSegment(m_a, m_b); // this chart's bars are too long to tell its slope
        before = {a.x, std::min<double>(sheet.top, a.y)};
        beyond = {a.x, std::max<double>(sheet.bottom, a.y)};
        if (b.y < a.y) std::swap(before, beyond);
    } else {
        const auto at = [&](double x) { return Place{x, a.x == b.x ? a.y : a.y + (x - a.x) * (b.y - a.y) / (b.x - a.x)}; };
        before = at(std::min<double>(sheet.left, a.x));
        beyond = at(std::max<double>(sheet.right, a.x));
        if (b.x < a.x) std::swap(before, beyond);
    }
    AddSegment(m_line.kind == CChartLine::kRay ? a : before, beyond);
}

bool PieceLayout::HasLabelAtEnd() const {
    if (m_line.kind == CChartLine::kLabelledLevel)
        return m_first.GetLabelCode(CChartLine::kCodeB) || m_first.GetLabelCode(CChartLine::kCodeC);
    return m_line.Has(CChartLine::kOtherSide) && m_line.Has(CChartLine::kPriceLabel | CChartLine::kPercentLabel);
}

// A level that runs on ends at the pane's edge when its label stands there.
void PieceLayout::AddLevel() {
    const bool endless = !m_line.Has(CChartLine::kShort) || !m_line.anchor2.IsSet();
    Place end = m_b;
    if (!endless && m_line.factor > 0)
        end.x = m_a.x + std::trunc(double(m_piece.bar2 - m_piece.bar1) * std::min(m_line.factor, 1e6)) * (m_axes.X(1) - m_axes.X(0));
    double edge = m_axes.Sheet().right - 1;
    if (HasLabelAtEnd() && (endless || end.x >= m_axes.Rect().right)) {
        edge = m_axes.Rect().right - 1 - m_axes.SheetShift();
        m_figures.FollowView();
    }
    if (endless) end.x = std::max(edge, m_a.x);
    if (m_a.x < edge) end.x = std::min(end.x, edge);
    AddSegment(m_a, end);
    const int reach = 2 * m_axes.TextAscent() + m_line.width;
    if (!m_figures.IsNear({double(m_axes.Rect().left), m_a.y}, 0, reach)) return;
    if (m_line.kind != CChartLine::kLabelledLevel) return AddLevelLabel(end.x);

    constexpr int kBeside = 5;
    const double left = std::min(m_a.x, end.x), right = std::max(m_a.x, end.x), y = m_a.y;
    const int above = m_first.GetLabelCode(CChartLine::kCodeE), before = m_first.GetLabelCode(CChartLine::kCodeD);
    const auto width = [&](int code) { return m_axes.TextExtent(LabelText(code)).cx; };
    if (above) AddLabel(above, {InView(left, right, width(above)), y - m_half}, kAfter, kBefore, kRight);
    if (before) { // without room beside the level it stands on it
        const double wanted = left - m_half - kBeside - width(before), place = InView(wanted, right, width(before));
        if (place == wanted)
            AddLabel(before, {left - m_half - kBeside, y}, kBefore, kAround, kLeft);
        else
            AddLabel(before, {std::max(left, place), y - m_half}, kAfter, kBefore, kRight);
    }
    AddLabel(m_first.GetLabelCode(CChartLine::kCodeB), {right + m_half + kBeside, y}, kAfter, kAround, kRight);
    AddLabel(m_first.GetLabelCode(CChartLine::kCodeC), {right, y - m_half}, kBefore, kBefore, kLeft);
}

// A label at the left end of a level that began before the pane stays at the pane's edge, and leaves with the level's other end.
double PieceLayout::InView(double left, double levelEnd, int width) {
    const int first = m_axes.Rect().left, last = m_axes.Sheet().right - m_axes.Rect().Width(); // where the edge comes to lie on this sheet
    if (left >= last || levelEnd <= first) return left;
    m_figures.FollowView();
    return std::max(left, std::min<double>(first - m_axes.SheetShift(), levelEnd - width));
}

// It stands on the level and is no longer than that. Where the pane's edge would cut it, as after a move to the newest bar, it moves left.
void PieceLayout::AddLevelLabel(double end) {
    const bool price = m_line.Has(CChartLine::kPriceLabel), percent = m_line.Has(CChartLine::kPercentLabel);
    const bool atRight = m_line.Has(CChartLine::kOtherSide);
    if (!price && !percent) return;
    const double left = std::min(m_a.x, end), right = std::max(m_a.x, end), start = left + m_line.width + 1;
    const Place base{atRight ? right - m_line.width : InView(start, right, 0), m_a.y - m_half - kGap};
    if (!m_figures.IsNear(base, kLongestLabel, m_axes.TextAscent())) return;
    std::string text = LabelText(!price ? kPercent : percent ? kValueAndPercent : kValue);
    const CSize size = m_axes.TextExtent(text);
    const CPoint wanted = ToPixel({atRight ? base.x - size.cx : InView(start, right, size.cx), base.y - m_axes.TextAscent()});
    std::optional<CRect> place = FreePlace({wanted, size}, atRight ? kLeft : kRight, 0);
    const int paneRight = m_axes.Rect().right, edge = paneRight - m_axes.SheetShift(); // the shift is never positive
    bool cut = false;
    if (!atRight && right >= paneRight - 1 && (!place || place->right > paneRight)) {
        m_figures.FollowView();
        cut = left < edge && right >= edge - 1 && (!place || place->right > edge);
    }
    if (cut) place = FreePlace({{edge - size.cx, wanted.y}, size}, kLeft, 0);
    constexpr int kMostInARow = 2; // farther to the left it would not seem to belong to its level
    if (!place || (cut && place->left < edge - kMostInARow * size.cx)) return;
    CRect box = *place;
    if (!cut) {
        box.left = std::max(box.left, ToPixel({left, 0}).x);
        box.right = std::min(box.right, ToPixel({right, 0}).x);
    }
    m_figures.AddText({std::move(text), place->TopLeft(), box, m_piece.labelColor, 0, m_piece.index});
}

void PieceLayout::AddTimeLine() {
    int left = m_first.GetLabelCode(CChartLine::kCodeB), right = m_first.GetLabelCode(CChartLine::kCodeC);
    const int below = m_first.GetLabelCode(CChartLine::kCodeD), above = m_first.GetLabelCode(CChartLine::kCodeE);
    if (m_first.factor == 0 && m_line.Has(CChartLine::kPercentLabel)) (m_line.Has(CChartLine::kOtherSide) ? left : right) = kPercent;

    const double x = m_a.x, gap = m_half + kGap;
    double top = std::min(m_a.y, m_b.y), bottom = std::max(m_a.y, m_b.y);
    const bool endless = !m_line.Has(CChartLine::kShort);
    if (endless) {
        const double room = m_axes.TextExtent("0").cy + gap;
        top = m_axes.Rect().top + (above ? room : 0);
        bottom = m_axes.Rect().bottom - (below ? room : 0);
    }
    AddSegment({x, bottom}, {x, top});
    AddLabel(above, {x, top - gap}, kAround, kBefore, endless ? kDown : kUp);
    AddLabel(below, {x, bottom + gap}, kAround, kAfter, endless ? kUp : kDown);
    AddLabel(left, {x - m_half, bottom - kGap}, kBefore, kBefore, kUp, 90);
    AddLabel(right, {x + m_half + 1, top + kGap}, kAfter, kAfter, kDown, 270);
}

void PieceLayout::AddEllipse() {
    const Place centre{(m_a.x + m_b.x) / 2, (m_a.y + m_b.y) / 2};
    m_figures.AddArc(centre, (m_b.x - m_a.x) / 2, (m_b.y - m_a.y) / 2, 4, m_pen, m_piece.index);
    // A label that stepped aside would seem to belong to another ellipse around the same centre, so it goes to the opposite edge.
    const int atSide = m_first.GetLabelCode(CChartLine::kCodeE), below = m_first.GetLabelCode(CChartLine::kCodeD);
    const double top = std::min(m_a.y, m_b.y) + m_line.width, bottom = std::max(m_a.y, m_b.y) - m_line.width;
    if (!AddLabel(atSide, {m_a.x, centre.y + m_half}, kAround, kAfter, kStay))
        AddLabel(atSide, {m_b.x, centre.y + m_half}, kAround, kAfter, kStay);
    if (!AddLabel(below, {centre.x, bottom}, kAround, kBefore, kStay)) AddLabel(below, {centre.x, top}, kAround, kAfter, kStay);
}

// ---- Labels

// A text's box has blank rows above and below its digits, and neighbours in one row need a gap.
static CRect RoomOfLetters(CRect box, int degrees) {
    const int blank = (degrees ? box.Width() : box.Height()) / 6;
    box.InflateRect(degrees ? -blank : kGap, degrees ? kGap : -blank);
    return box;
}

// Close levels would write their labels over each other. A label steps past those of its drawing that are in its way. One that finds no
// place near its line is left out, until the chart is stretched.
std::optional<CRect> PieceLayout::FreePlace(CRect box, CSize aside, int degrees) const {
    constexpr int kMostTries = 6;
    const auto& texts = m_figures.Texts();
    for (int i = 0; i < kMostTries; ++i) {
        const CRect own = RoomOfLetters(box, degrees);
        const auto other =
            std::ranges::find_if(texts, [&](const Figures::Text& text) { return Overlap(own, RoomOfLetters(text.box, text.degrees)); });
        if (other == texts.end()) return box;
        const CRect taken = RoomOfLetters(other->box, other->degrees);
        box.OffsetRect(aside.cx * (aside.cx > 0 ? taken.right - own.left : own.right - taken.left),
                       aside.cy * (aside.cy > 0 ? taken.bottom - own.top : own.bottom - taken.top));
    }
    return {};
}

bool PieceLayout::AddLabel(int code, Place at, Side across, Side down, CSize aside, int degrees) {
    if (code == kNoLabel || !m_figures.IsNear(at, kLongestLabel, degrees ? kLongestLabel : 2 * m_axes.TextAscent())) return false;
    std::string text = LabelText(code);
    CSize size = m_axes.TextExtent(text);
    if (degrees) size = {size.cy, size.cx + 2}; // turned letters are placed by their middle, to within a pixel
    const auto start = [](Side side, int length) { return side == kBefore ? -length : side == kAround ? -length / 2 : 0; };
    const CPoint corner = ToPixel(at) + CSize{start(across, size.cx), start(down, size.cy)};
    const std::optional<CRect> box = FreePlace({corner, size}, aside, degrees);
    if (box) m_figures.AddText({std::move(text), box->TopLeft(), *box, m_piece.labelColor, degrees, m_piece.index});
    return box.has_value();
}

std::string PieceLayout::PriceText() const {
    if (!m_line.Has(CChartLine::kPriceLabel)) return "";
    const bool isPlain = m_line.Has(CChartLine::kPlainNumber) && !m_axes.HasFractions(); // 32nds stay such
    const std::string plain = isPlain ? Format("%g", m_line.anchor1.pr) : "";
    const bool isReadable = !plain.empty() && plain.find('e') == std::string::npos; // volumes would show as 5.03238e+06
    return isReadable ? plain : m_axes.PriceText(m_line.anchor1.pr);
}

std::string PieceLayout::LabelText(int code) const {
    const auto percent = [&] { return Format("%g%%", m_line.percent); };
    const auto value = [&] { return m_line.IsLevel() ? PriceText() : std::to_string(m_piece.barsFromOrigin); };
    switch (code) {
    case kPercent: return percent();
    case kValue: return value();
    case kPercentAndValue: return percent() + " (" + value() + ")";
    case kValueAndPercent: return value() + " (" + percent() + ")";
    default: return "";
    }
}
