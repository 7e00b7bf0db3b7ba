#include "ravolt/panes/Line.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WndTypes.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/commands.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/PieceLayout.h"

#include <algorithm>
#include <cmath>

static LineMaker::Make s_make = nullptr;
LineMaker::LineMaker(Make make) { s_make = make; }
std::unique_ptr<CLine> CreateLine(const CDataPane* pane, UINT tool) { return s_make ? s_make(pane, tool) : nullptr; }

static uint64_t NewId() {
    static uint64_t last = 0;
    return ++last;
}

CLine::CLine(UINT type, const LineTraits& traits) : m_nType(type), m_traits(traits), m_id(NewId()) {}
CLine::CLine(const CLine& other) : m_nType(other.m_nType), m_Lines(other.m_Lines), m_traits(other.m_traits), m_id(NewId()) {}
std::unique_ptr<CLine> CLine::Clone() const { return std::unique_ptr<CLine>(new CLine(*this)); }

int CLine::GetToolType() const {
    if (m_nType == ID_TOOL_LINE && !m_Lines.empty()) {
        if (m_Lines[0].kind == CChartLine::kRay) return ID_TOOL_RAY;
        if (m_Lines[0].kind == CChartLine::kExtended) return ID_TOOL_EXTENDED;
    }
    return int(m_nType);
}

std::vector<CChartLine>& CLine::EditPieces() {
    ForgetLayout();
    m_numberingStamp = kNever;
    return m_Lines;
}

// ---- On a pane

void CLine::SetState(State state) {
    m_state = state;
    ForgetLayout();
    m_numberingStamp = kNever; // legs come and go
}

void CLine::SetHover(bool hovered) {
    for (CChartLine& piece : m_Lines) piece.Set(CChartLine::kThicker, hovered);
    ForgetLayout();
}

bool CLine::IsShown(size_t index) const {
    const CChartLine& piece = m_Lines[index];
    return (piece.Has(CChartLine::kVisible) || (int(index) < m_traits.legs && m_state != kPlain)) && piece.anchor1.IsSet()
           && (piece.anchor2.IsSet() || piece.IsLevel());
}

bool CLine::IsShown(size_t index, const ChartAxes& axes) const {
    return IsShown(index) && axes.CanShow(m_Lines[index].anchor1.pr) && axes.CanShow(m_Lines[index].anchor2.pr);
}

void CLine::FindBars(const ChartAxes& axes) const {
    bool settled = true;
    std::pair<CCharPoint, BarIndex> known[2]; // most pieces share their times with the one before
    const auto find = [&](const CCharPoint& anchor, int end) {
        const auto same = std::ranges::find_if(known, [&](const auto& each) { return each.first.SameTime(anchor); });
        settled &= axes.IsSettled(anchor);
        known[end] = {anchor, same != std::end(known) ? same->second : axes.BarOf(anchor)};
        return known[end].second;
    };
    m_bars.assign(m_Lines.size(), {});
    for (size_t i = 0; i < m_Lines.size(); ++i) {
        const CChartLine& piece = m_Lines[i];
        const bool holdsPoints = i == 0 || (i == 1 && m_traits.points == 3);
        if (!(holdsPoints ? piece.anchor1.IsSet() : IsShown(i))) continue;
        const BarIndex bar1 = find(piece.anchor1, 0), bar2 = piece.anchor2.IsSet() ? find(piece.anchor2, 1) : bar1;
        m_bars[i] = {bar1, bar2};
    }
    m_numberingStamp = settled ? axes.NumberingStamp() : kNever;
}

LineReach CLine::FindReach(const ChartAxes& axes) const {
    using Span = Region::Span;
    LineReach reach(axes.IsLog());
    if (m_state != kPlain) { // handles stand also where no piece is shown
        reach.AddRegion({Span::All(), Span::All()});
    } else if (GetNote() && axes.CanShow(GetPoint(0).pr)) { // its text may be of any size
        reach.AddRegion({Span::From(double(BarOfPoint(0))), Span::UpTo(HeightOf(GetPoint(0).pr, axes.IsLog()))});
    } else {
        for (size_t i = 0; i < m_Lines.size(); ++i)
            if (IsShown(i, axes)) reach.AddPiece(m_Lines[i], double(m_bars[i].first), double(m_bars[i].second));
    }
    return reach;
}

const Figures& CLine::LayOutAgain(const ChartAxes& axes) const {
    if (m_sheetStamp != axes.SheetStamp() || m_figures.FollowsView()) FillSheet(axes);
    m_pictureStamp = axes.PictureStamp();
    m_sheetStamp = axes.SheetStamp();
    m_figures.PutUnder(axes.Rect(), axes.SheetShift());
    return m_figures;
}

void CLine::FillSheet(const ChartAxes& axes) const {
    m_figures.Reset(axes.Sheet());
    if (!axes.IsReady() || m_state == kBeingTyped) return;
    const bool renumbered = m_numberingStamp != axes.NumberingStamp();
    if (renumbered) FindBars(axes);
    if (renumbered || m_reach.IsLog() != axes.IsLog()) m_reach = FindReach(axes);
    if (!m_reach.Misses(axes.Surroundings())) AddFigures(m_figures, axes);
}

BarIndex CLine::BarOfPoint(int point) const { return point == 0 ? m_bars[0].first : m_bars[size_t(point - 1)].second; }

COLORREF CLine::ShownColor(const ChartAxes& axes, size_t piece) const {
    const COLORREF color = m_Lines[piece].color;
    if (!HasFactoryColor(piece)) return color;
    return axes.Readable(color, GetNote() ? kTextContrast : kLineContrast);
}

COLORREF CLine::LabelColor(const ChartAxes& axes, size_t piece) const {
    const COLORREF color = m_Lines[piece].color;
    return HasFactoryColor(piece) ? axes.Readable(color, kLabelContrast) : color;
}

void CLine::AddFigures(Figures& figures, const ChartAxes& axes) const {
    const auto [earlier, later] = std::minmax(m_bars[0].first, m_bars[0].second);
    const BarIndex origin = CountsFromLaterPoint() ? later : earlier;
    for (size_t i = 0; i < m_Lines.size(); ++i) {
        const CChartLine& line = m_Lines[i];
        if (!IsShown(i, axes)) continue;
        const auto [bar1, bar2] = m_bars[i];
        const PieceLayout::Piece piece{line, int(i), bar1, bar2, ShownColor(axes, i), LabelColor(axes, i), bar1 - origin};
        PieceLayout layout(figures, axes, m_Lines[0], piece);
        layout.AddFigures();
        if (m_state == kSelected) layout.AddHandles();
    }
    for (int point = 0; point < m_traits.points && m_state != kPlain; ++point)
        if (const double price = GetPoint(point).pr; axes.CanShow(price))
            figures.AddHandle({axes.XOnSheet(BarOfPoint(point)), axes.Y(price)}, m_Lines[point == 2].width, point);
}

void CLine::DrawFigures(CDC& dc, const ChartAxes&, const CRect& paint) const { m_figures.Draw(dc, paint); }

int CLine::HitTestSegments(const ChartAxes& axes, CPoint point) const {
    const auto hit = Layout(axes).HitTest(point);
    return hit ? hit->piece : -1;
}

bool CLine::IsVerticalTrendLine() const {
    return GetToolType() == ID_TOOL_EXTENDED && m_Lines[0].anchor1.SameTime(m_Lines[0].anchor2)
           && m_Lines[0].anchor1.pr != m_Lines[0].anchor2.pr;
}

// ---- The user's points: the ends of the first piece, and of the second one when there are three

const CCharPoint& CLine::GetPoint(int point) const { return point == 0 ? m_Lines[0].anchor1 : m_Lines[size_t(point - 1)].anchor2; }

void CLine::SetPoint(int point, const CCharPoint& anchor) {
    std::vector<CChartLine>& pieces = EditPieces();
    if (point > 0) pieces[size_t(point - 1)].anchor2 = anchor;
    if (point == 0 || point + 1 < m_traits.points) pieces[size_t(point)].anchor1 = anchor;
    if (m_traits.points == 1) pieces[0].anchor2 = anchor;
}

bool CLine::HasLength(const ChartAxes& axes, int leg) const {
    constexpr double kShortest = 5;
    const CCharPoint &from = GetPoint(leg), &to = GetPoint(leg + 1);
    if (m_traits.length == LineTraits::kAnchors) return from != to;
    if (m_traits.length == LineTraits::kTimes) return !from.SameTime(to);
    const Place a = axes.PlaceOf(from), b = axes.PlaceOf(to);
    return std::abs(a.x - b.x) >= kShortest || std::abs(a.y - b.y) >= kShortest;
}

// A move by no bar keeps the times, which may be finer than this chart's bars.
bool CLine::MoveAll(const ChartAxes& axes, BarIndex bars, const std::function<double(double)>& movedPrice) {
    std::vector<CChartLine> before = m_Lines;
    for (CChartLine& piece : EditPieces())
        for (CCharPoint* anchor : {&piece.anchor1, &piece.anchor2}) {
            anchor->pr = movedPrice(anchor->pr);
            if (bars && anchor->IsSet() && !axes.MoveByBars(*anchor, bars)) anchor->tm = {};
        }
    for (int point = 0; point < m_traits.points; ++point)
        if (const CCharPoint& moved = GetPoint(point); !moved.IsSet() || !std::isfinite(moved.pr) || !axes.CanShow(moved.pr)) {
            m_Lines = std::move(before);
            return false;
        }
    return !bars || m_traits.keepsShape || Derive(axes);
}

// To the next whole step. Counted as such, as 10.01 is a little less than 1001 hundredths.
static double Nudged(double price, int steps, double perPoint) {
    constexpr double kSlack = 1e-6;
    if (steps == 0) return price;
    return ((steps > 0 ? std::floor(price * perPoint + kSlack) : std::ceil(price * perPoint - kSlack)) + steps) / perPoint;
}

bool CLine::OnArrowKey(const ChartAxes& axes, UINT key) {
    const int bars = (key == VK_RIGHT) - (key == VK_LEFT), steps = (key == VK_UP) - (key == VK_DOWN);
    if (!m_traits.straight || !(bars || steps)) return false;
    // By cents, or a currency's smaller steps: whole cents would flatten its lines.
    const double perPoint = std::max(100.0, std::round(1 / PriceTypeFactor(axes.Pane().GetVScale()->GetPriceType())));
    (void)MoveAll(axes, bars, [&](double price) { return Nudged(price, steps, perPoint); }); // at the end of the scale the key does nothing
    return true;
}

// ---- Settings and texts

void CLine::SetMinimized(bool minimized) {
    if (GetNote()) EditPieces()[0].Set(CChartLine::kMinimized, minimized);
}

std::vector<double> CLine::AlertPrices() const {
    std::vector<double> prices;
    for (const CChartLine& piece : m_Lines)
        if (piece.IsLevel() && piece.Has(CChartLine::kVisible) && piece.Has(CChartLine::kAlertLevel)) prices.push_back(piece.anchor1.pr);
    return prices;
}

std::string CLine::GetToolName() const { return Format("Line type %d", GetToolType()); }

std::string CLine::GetDescription(uint8_t priceType) const {
    std::string text = GetToolName();
    for (int point = 0; point < m_traits.points; ++point) {
        const ETime time = ToDisplayTime(GetPoint(point).tm);
        int year, month, day, hour, minute, second;
        time.GetYMD(year, month, day);
        time.GetHMS(hour, minute, second);
        text += Format("%s(%04d/%02d/%02d-%02d:%02d, %s)", point ? " - " : " ", year, month, day, hour, minute,
                       DrawingPriceText(GetPoint(point).pr, priceType));
    }
    return text;
}
