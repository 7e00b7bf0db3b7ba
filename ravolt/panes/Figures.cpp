#include "ravolt/panes/Figures.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

CPoint ToPixel(Place place) {
    constexpr double kFar = 1 << 24;
    const auto pixel = [&](double value) { return int32_t(std::floor(std::clamp(value, -kFar, kFar) + 0.5)); };
    return {pixel(place.x), pixel(place.y)};
}

static CRect BoxOf(CPoint a, CPoint b, int margin) {
    return {std::min(a.x, b.x) - margin, std::min(a.y, b.y) - margin, std::max(a.x, b.x) + margin + 1, std::max(a.y, b.y) + margin + 1};
}

static int MarginOf(const CPen& pen) { return pen.Width() / 2 + 1; }

// ---- Making them

void Figures::Reset(const CRect& sheet) {
    m_sheet = m_pane = sheet;
    m_shift = 0;
    m_followsView = false;
    m_bounds = m_area = {};
    m_strokes.clear();
    m_points.clear();
    m_texts.clear();
    m_handles.clear();
}

void Figures::PutUnder(const CRect& pane, int shift) {
    m_pane = pane;
    const int dx = shift - std::exchange(m_shift, shift);
    if (dx == 0) return;
    for (CRect* box : {&m_bounds, &m_area}) box->OffsetRect(dx, 0);
    for (CPoint& point : m_points) point.x += dx;
    for (Stroke& stroke : m_strokes) {
        for (CRect* box : {&stroke.box, &stroke.ellipse}) box->OffsetRect(dx, 0);
        for (CPoint* end : {&stroke.start, &stroke.end}) end->x += dx;
    }
    for (Text& text : m_texts) {
        text.at.x += dx;
        text.box.OffsetRect(dx, 0);
    }
    for (Handle& handle : m_handles) handle.at.x += dx;
}

void Figures::Cover(const CRect& box) { m_bounds.UnionRect(CRect(m_bounds), box); }

bool Figures::IsNear(Place place, double dx, double dy) const {
    return place.x >= m_sheet.left - dx && place.x <= m_sheet.right + dx && place.y >= m_sheet.top - dy && place.y <= m_sheet.bottom + dy;
}

// Moves both ends along their line to between two values of one coordinate. False when the line has no part there.
static bool Cut(Place& a, Place& b, double Place::*along, double Place::*across, double low, double high) {
    if (std::max(a.*along, b.*along) < low || std::min(a.*along, b.*along) > high) return false;
    const Place from = a, to = b;
    for (Place* end : {&a, &b}) {
        const double inside = std::clamp(end->*along, low, high);
        if (inside == end->*along) continue;
        const Place& near = std::abs(from.*along - inside) < std::abs(to.*along - inside) ? from : to; // loses fewer digits
        end->*across = near.*across + (inside - near.*along) * (to.*across - from.*across) / (to.*along - from.*along);
        end->*along = inside;
    }
    return true;
}

void Figures::AddLine(Place a, Place b, const CPen& pen, int piece) {
    const int margin = MarginOf(pen);
    if (!Cut(a, b, &Place::x, &Place::y, m_sheet.left - margin, m_sheet.right + margin)
        || !Cut(a, b, &Place::y, &Place::x, m_sheet.top - margin, m_sheet.bottom + margin))
        return;
    const CPoint from = ToPixel(a), to = ToPixel(b);
    if (from == to) return;
    if (m_strokes.empty() || m_strokes.back().piece != piece || m_points.back() != from) {
        m_strokes.push_back({pen, uint32_t(m_points.size()), 1, {}, piece});
        m_points.push_back(from);
    }
    Stroke& stroke = m_strokes.back();
    m_points.push_back(to);
    ++stroke.count;
    stroke.box.UnionRect(CRect(stroke.box), BoxOf(from, to, margin));
    Cover(stroke.box);
}

// A line is drawn without its last pixel, so it gets one more. That also leaves a dot of one that has no length on this chart.
void Figures::AddSegment(Place a, Place b, const CPen& pen, int piece) {
    const double steps = std::max(std::abs(b.x - a.x), std::abs(b.y - a.y));
    AddLine(a, steps > 0 ? Place{b.x + (b.x - a.x) / steps, b.y + (b.y - a.y) / steps} : Place{b.x + 1, b.y}, pen, piece);
}

struct Figures::Arc {
    Place centre;
    double radiusX, radiusY;
    const CPen& pen;
    int piece;
    CRect box{}; // empty when it is too large or too flat to be drawn as an ellipse
    Place At(double angle) const { return {centre.x + radiusX * std::cos(angle), centre.y - radiusY * std::sin(angle)}; }
    CPoint Radial(double angle) const { // far out, so that rounding doesn't turn it
        constexpr double kLength = 1 << 23;
        const double stretch = kLength / std::max({std::abs(radiusX), std::abs(radiusY), 1.0});
        return ToPixel({centre.x + stretch * radiusX * std::cos(angle), centre.y - stretch * radiusY * std::sin(angle)});
    }
};

void Figures::AddChord(const Arc& arc, double from, double to, Place a, Place b) {
    const size_t before = m_strokes.size();
    AddLine(a, b, arc.pen, arc.piece);
    if (arc.box.IsRectEmpty() || m_strokes.empty() || m_strokes.back().piece != arc.piece) return;
    Stroke& stroke = m_strokes.back();
    const bool mirrored = arc.radiusX * arc.radiusY < 0; // it runs clockwise
    stroke.ellipse = arc.box;
    if (m_strokes.size() > before) (mirrored ? stroke.end : stroke.start) = arc.Radial(from);
    constexpr double kAllAround = 2 * std::numbers::pi - 1e-9; // then both are the same radial
    (mirrored ? stroke.start : stroke.end) = arc.Radial(to < kAllAround ? to : 0);
}

// Within a quarter an arc stays in the box of its ends. So it is halved only where that box meets the pane, and a huge one costs little.
void Figures::AddArcPart(const Arc& arc, double from, double to, Place a, Place b) {
    constexpr double kFlat = 0.3, kLeastAngle = 1e-9; // pixels between an arc and its chord; where doubles give out
    const int margin = MarginOf(arc.pen);
    if (std::max(a.x, b.x) < m_sheet.left - margin || std::min(a.x, b.x) > m_sheet.right + margin
        || std::max(a.y, b.y) < m_sheet.top - margin || std::min(a.y, b.y) > m_sheet.bottom + margin)
        return;
    const double middle = (from + to) / 2, dx = b.x - a.x, dy = b.y - a.y;
    const Place top = arc.At(middle);
    const double bulge = (top.x - a.x) * dy - (top.y - a.y) * dx; // times the chord's length
    if (bulge * bulge <= kFlat * kFlat * (dx * dx + dy * dy) || to - from < kLeastAngle) return AddChord(arc, from, to, a, b);
    AddArcPart(arc, from, middle, a, top);
    AddArcPart(arc, middle, to, top, b);
}

void Figures::AddArc(Place centre, double radiusX, double radiusY, int quarters, const CPen& pen, int piece) {
    constexpr double kLargest = 1 << 22;
    Arc arc{centre, radiusX, radiusY, pen, piece};
    if (radiusX && radiusY && std::max({std::abs(centre.x), std::abs(centre.y), std::abs(radiusX), std::abs(radiusY)}) < kLargest)
        arc.box = BoxOf(ToPixel({centre.x - radiusX, centre.y - radiusY}), ToPixel({centre.x + radiusX, centre.y + radiusY}), 0);
    for (int quarter = 0; quarter < quarters; ++quarter) {
        const double from = quarter * std::numbers::pi / 2, to = from + std::numbers::pi / 2;
        AddArcPart(arc, from, to, arc.At(from), arc.At(to));
    }
}

void Figures::AddText(Text text) {
    if (text.text.empty() || text.box.IsRectEmpty() || !Overlap(text.box, m_sheet)) return;
    Cover(text.box);
    m_texts.push_back(std::move(text));
}

void Figures::AddHandle(Place at, int penWidth, int point) {
    const Handle handle{ToPixel(at), penWidth / 2 + 3, point};
    const CRect box = BoxOf(handle.at, handle.at, handle.half);
    if (!Overlap(box, m_sheet)) return;
    Cover(box);
    m_handles.push_back(handle);
}

void Figures::SetArea(const CRect& area, int margin) {
    CRect box = m_area = area;
    box.InflateRect(margin, margin);
    if (Overlap(box, m_sheet)) Cover(box);
}

// ---- Painting

void Figures::DrawStroke(CDC& dc, const Stroke& stroke, const CRect& paint) const {
    CPen pen = stroke.pen;
    const CSelect select(dc, pen);
    if (!stroke.ellipse.IsRectEmpty() && (stroke.start == stroke.end || dc.IsFinerThanUnits()))
        return dc.Arc(stroke.ellipse, stroke.start, stroke.end);
    const CPoint* points = &m_points[stroke.first];
    const bool whole = pen.Style() != PS_SOLID; // else its dashes would depend on the paint
    dc.MoveTo(points[0]);
    for (uint32_t i = 1; i < stroke.count; ++i)
        if (whole || Overlap(BoxOf(points[i - 1], points[i], MarginOf(pen)), paint))
            dc.LineTo(points[i]);
        else
            dc.MoveTo(points[i]);
}

void Figures::Draw(CDC& dc, const CRect& paint) const {
    const int oldMode = dc.SetBkMode(TRANSPARENT);
    const UINT oldAlign = dc.SetTextAlign(TA_LEFT | TA_TOP);
    const COLORREF handleColor = dc.GetTextColor();
    for (const Stroke& stroke : m_strokes)
        if (Overlap(stroke.box, paint)) DrawStroke(dc, stroke, paint);
    for (const Text& text : m_texts) {
        if (!Overlap(text.box, paint)) continue;
        dc.SetTextColor(text.color);
        CRect clip = text.box;
        if (dc.IsPrinting()) clip.right += clip.Width() / 8 + 1; // it was measured on the screen, and a printer's letters run wider
        if (text.degrees)
            dc.DrawRotatedText(text.text, text.box, text.degrees);
        else
            dc.ExtTextOut(text.at.x, text.at.y, ETO_CLIPPED, &clip, text.text);
    }
    for (const Handle& handle : m_handles) { // those that can be dragged are filled
        if (dc.IsPrinting()) break;
        const CBrush brush(handleColor);
        const CRect box = BoxOf(handle.at, handle.at, handle.half);
        if (handle.point == kNoPoint)
            dc.FrameRect(box, &brush);
        else
            dc.FillRect(box, &brush);
    }
    dc.SetTextColor(handleColor);
    dc.SetTextAlign(oldAlign);
    dc.SetBkMode(oldMode);
}

// ---- Hits

double DistanceToSegment(CPoint point, CPoint a, CPoint b) {
    const double dx = b.x - a.x, dy = b.y - a.y, px = point.x - a.x, py = point.y - a.y;
    const double along = std::clamp((px * dx + py * dy) / (dx * dx + dy * dy), 0.0, 1.0);
    return std::hypot(px - along * dx, py - along * dy);
}

static double Distance(CPoint point, const CRect& box) {
    return std::hypot(std::max({box.left - point.x, point.x - box.right + 1, 0}),
                      std::max({box.top - point.y, point.y - box.bottom + 1, 0}));
}

std::optional<Figures::Hit> Figures::HitTest(CPoint point) const {
    CRect reach;
    if (!reach.IntersectRect(BoxOf(point, point, kReach), m_pane) || !Overlap(m_bounds, reach)) return {};
    std::optional<Hit> nearest;
    const auto offer = [&](int piece, double distance) {
        constexpr double kRounding = 0.5; // a line's pixels lie that far beside it
        if (distance <= kReach + kRounding && (!nearest || distance < nearest->distance)) nearest = {piece, distance};
    };
    for (const Stroke& stroke : m_strokes)
        if (Overlap(stroke.box, reach))
            for (uint32_t i = stroke.first + 1; i < stroke.first + stroke.count; ++i)
                offer(stroke.piece, std::max(DistanceToSegment(point, m_points[i - 1], m_points[i]) - stroke.pen.Width() / 2, 0.0));
    constexpr double kBehindLines = 0.25; // a line that crosses a text can be had there
    for (const Text& text : m_texts)
        if (Overlap(text.box, reach)) offer(text.piece, Distance(point, text.box) + kBehindLines);
    for (const Handle& handle : m_handles) offer(0, Distance(point, BoxOf(handle.at, handle.at, handle.half)));
    if (!m_area.IsRectEmpty()) offer(0, Distance(point, m_area) + kBehindLines);
    return nearest;
}

int Figures::PointAt(CPoint point) const {
    constexpr int kAround = 3;
    const Handle* nearest = nullptr;
    const auto distance = [&](const Handle& handle) { return std::hypot(point.x - handle.at.x, point.y - handle.at.y); };
    for (const Handle& handle : m_handles)
        if (handle.point != kNoPoint && BoxOf(handle.at, handle.at, handle.half + kAround).PtInRect(point)
            && (!nearest || distance(handle) < distance(*nearest)))
            nearest = &handle;
    return nearest ? nearest->point : kNoPoint;
}

std::vector<CRect> Figures::SelectionMarks() const {
    std::vector<CRect> marks{m_area};
    for (const Handle& handle : m_handles) marks.push_back(BoxOf(handle.at, handle.at, handle.half));
    std::erase_if(marks, [this](CRect& mark) { return !mark.IntersectRect(CRect(mark), m_pane); });
    return marks;
}
