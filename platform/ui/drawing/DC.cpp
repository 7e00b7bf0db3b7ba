#include "platform/ui/include/DC.h"

#include "platform/core/include/Text.h"
#include "platform/ui/drawing/DenseCanvas.h"
#include "platform/ui/drawing/DrawState.h"
#include "platform/ui/drawing/PixelLoops.h"
#include "platform/ui/drawing/Shapes.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Wnd.h"

#include <algorithm>
#include <cmath>

static constexpr uint8_t kDash[] = {18, 6}, kDot[] = {3, 3}, kDashDot[] = {9, 6, 3, 6}, kDashDotDot[] = {9, 3, 3, 3, 3, 3};
static constexpr std::span<const uint8_t> kDashes[] = {{}, kDash, kDot, kDashDot, kDashDotDot};

DrawState::DrawState() {
    now.penObject = StockPen(BLACK_PEN);
    now.brushObject = StockBrush(WHITE_BRUSH);
    now.fontObject = StockFont();
    now.font = now.fontObject->Face();
}

static int32_t Scale(int64_t value, int64_t by, int64_t through) {
    return ToCoord(std::floor(double(value) * double(by) / double(through) + 0.5));
}

CPoint DrawState::ToDevice(CPoint p) const {
    const DrawSettings& s = now;
    int64_t x = int64_t(p.x) - s.windowOrg.x, y = int64_t(p.y) - s.windowOrg.y;
    if (IsScaled()) x = Scale(x, s.viewportExt.cx, s.windowExt.cx), y = Scale(y, s.viewportExt.cy, s.windowExt.cy);
    return {int32_t(std::clamp<int64_t>(x + s.viewportOrg.x, INT32_MIN, INT32_MAX)),
            int32_t(std::clamp<int64_t>(y + s.viewportOrg.y, INT32_MIN, INT32_MAX))};
}

CPoint DrawState::ToLogical(CPoint p) const {
    const DrawSettings& s = now;
    int64_t x = int64_t(p.x) - s.viewportOrg.x, y = int64_t(p.y) - s.viewportOrg.y;
    if (IsScaled()) x = Scale(x, s.windowExt.cx, s.viewportExt.cx), y = Scale(y, s.windowExt.cy, s.viewportExt.cy);
    return {int32_t(std::clamp<int64_t>(x + s.windowOrg.x, INT32_MIN, INT32_MAX)),
            int32_t(std::clamp<int64_t>(y + s.windowOrg.y, INT32_MIN, INT32_MAX))};
}

CRect DrawState::ToDevice(const CRect& r) const {
    const CPoint a = ToDevice(r.TopLeft()), b = ToDevice(r.BottomRight());
    CRect device(a.x, a.y, b.x, b.y);
    device.NormalizeRect();
    return device;
}

int DrawState::Length(int logical) const {
    return IsScaled() ? std::max(1, std::abs(Scale(logical, now.viewportExt.cx, now.windowExt.cx))) : logical;
}

const Stroke& DrawState::PenStroke() {
    if (strokeValid) return stroke;
    const CPen& pen = now.pen;
    stroke = {};
    stroke.width = pen.Style() == PS_NULL ? 0 : std::max(1, Length(pen.Width()));
    stroke.color = pen.Color();
    stroke.style = pen.Style();
    stroke.ink = MakeInk(now.rop2, pen.Color());
    if (pen.Width() <= 1 && pen.Style() >= PS_DASH && pen.Style() <= PS_DASHDOTDOT) {
        stroke.dashes = kDashes[pen.Style()];
        stroke.gaps = now.bkMode == OPAQUE ? MakeInk(now.rop2, now.bkColor) : Ink{0xFFFFFFFF, 0};
    }
    strokeValid = true;
    return stroke;
}

CDC::CDC() : m_state(std::make_unique<DrawState>()) {}
CDC::~CDC() = default;

bool CDC::CreateCompatibleDC(const CDC* like) {
    m_state = std::make_unique<DrawState>();
    if (like) m_state->resolution = like->m_state->resolution;
    return true;
}

bool CDC::IsPrinting() const { return m_state->printing; }

int CDC::GetDeviceCaps(int which) const {
    const CRect bounds = m_state->canvas ? m_state->canvas->Bounds() : CRect();
    switch (which) {
    case HORZRES:
    case PHYSICALWIDTH: return m_state->printing ? bounds.Width() : GetSystemMetrics(SM_CXSCREEN);
    case VERTRES:
    case PHYSICALHEIGHT: return m_state->printing ? bounds.Height() : GetSystemMetrics(SM_CYSCREEN);
    case RASTERCAPS: return 0x2001 | 0x800; // copies and stretches pictures; no palette
    case LOGPIXELSX: return m_state->resolution.cx;
    case LOGPIXELSY: return m_state->resolution.cy;
    case 12: return 32; // bits a pixel
    case 14: return 1;
    }
    return 0;
}

// ---- State

static std::shared_ptr<const FontFace> FaceOfHeight(const FontFace& face, int pixels) {
    LOGFONT description = face.description;
    description.lfHeight = -pixels;
    return FontFace::Get(description);
}

CPen* CDC::SelectObject(CPen* pen) {
    DrawSettings& s = m_state->now;
    if (!pen) return s.penObject;
    s.pen = *pen;
    m_state->strokeValid = false;
    return std::exchange(s.penObject, pen);
}

CBrush* CDC::SelectObject(CBrush* brush) {
    DrawSettings& s = m_state->now;
    if (!brush) return s.brushObject;
    s.brush = *brush;
    return std::exchange(s.brushObject, brush);
}

CFont* CDC::SelectObject(CFont* font) {
    DrawSettings& s = m_state->now;
    if (!font || !font->IsValid()) return s.fontObject;
    const int pixels = font->Face()->font.pixelSize();
    if (m_state->IsScaled()) // letters are as large as everything else
        s.font = FaceOfHeight(*font->Face(), m_state->Length(pixels));
    else // the same size in points
        s.font = m_state->printing ? FaceOfHeight(*font->Face(), MulDiv(pixels, m_state->resolution.cy, 96)) : font->Face();
    return std::exchange(s.fontObject, font);
}

CBitmap* CDC::SelectObject(CBitmap* bitmap) {
    CBitmap* old = m_state->bitmap;
    if (m_state->window || m_state->printing) return nullptr;
    m_state->bitmap = bitmap;
    m_state->canvas = bitmap && bitmap->IsValid() ? CanvasOn(bitmap->Image()) : nullptr;
    m_state->ClipChanged();
    return old;
}

int CDC::SaveDC() {
    m_state->saved.push_back(m_state->now);
    return int(m_state->saved.size());
}

bool CDC::RestoreDC(int saved) {
    auto& stack = m_state->saved;
    const int level = saved < 0 ? int(stack.size()) + saved + 1 : saved;
    if (level < 1 || level > int(stack.size())) return false;
    m_state->now = std::move(stack[size_t(level) - 1]);
    stack.resize(size_t(level) - 1);
    m_state->strokeValid = false;
    m_state->ClipChanged();
    return true;
}

COLORREF CDC::SetTextColor(COLORREF color) { return std::exchange(m_state->now.textColor, color); }
COLORREF CDC::GetTextColor() const { return m_state->now.textColor; }
COLORREF CDC::SetBkColor(COLORREF color) {
    m_state->strokeValid = false;
    return std::exchange(m_state->now.bkColor, color);
}
COLORREF CDC::GetBkColor() const { return m_state->now.bkColor; }
int CDC::SetBkMode(int mode) {
    m_state->strokeValid = false;
    return std::exchange(m_state->now.bkMode, mode);
}
UINT CDC::SetTextAlign(UINT align) { return std::exchange(m_state->now.align, align); }
int CDC::SetROP2(int mode) {
    m_state->strokeValid = false;
    return std::exchange(m_state->now.rop2, mode);
}

// ---- Space

int CDC::SetMapMode(int mode) {
    m_state->strokeValid = false;
    return std::exchange(m_state->now.mapMode, mode);
}
CPoint CDC::SetWindowOrg(int x, int y) { return std::exchange(m_state->now.windowOrg, CPoint{x, y}); }
CPoint CDC::SetViewportOrg(int x, int y) { return std::exchange(m_state->now.viewportOrg, CPoint{x, y}); }

static void KeepShape(DrawSettings& s) { // one scale in both directions: the smaller one
    if (s.mapMode != MM_ISOTROPIC) return;
    const double x = std::abs(double(s.viewportExt.cx) / s.windowExt.cx), y = std::abs(double(s.viewportExt.cy) / s.windowExt.cy);
    if (x > y)
        s.viewportExt.cx = ToCoord(std::copysign(std::round(std::abs(double(s.windowExt.cx)) * y), s.viewportExt.cx));
    else if (y > x)
        s.viewportExt.cy = ToCoord(std::copysign(std::round(std::abs(double(s.windowExt.cy)) * x), s.viewportExt.cy));
    if (!s.viewportExt.cx) s.viewportExt.cx = 1;
    if (!s.viewportExt.cy) s.viewportExt.cy = 1;
}

CSize CDC::SetWindowExt(int cx, int cy) {
    m_state->strokeValid = false;
    if (!cx || !cy || !m_state->IsScaled()) return m_state->now.windowExt;
    return std::exchange(m_state->now.windowExt, CSize{cx, cy});
}

CSize CDC::SetViewportExt(int cx, int cy) {
    m_state->strokeValid = false;
    if (!cx || !cy || !m_state->IsScaled()) return m_state->now.viewportExt;
    const CSize old = std::exchange(m_state->now.viewportExt, CSize{cx, cy});
    KeepShape(m_state->now);
    return old;
}

void CDC::LPtoDP(CPoint* points, int count) const {
    for (int i = 0; i < count; ++i) points[i] = m_state->ToDevice(points[i]);
}
void CDC::DPtoLP(CPoint* points, int count) const {
    for (int i = 0; i < count; ++i) points[i] = m_state->ToLogical(points[i]);
}
void CDC::LPtoDP(CRect& rect) const {
    const CPoint a = m_state->ToDevice(rect.TopLeft()), b = m_state->ToDevice(rect.BottomRight());
    rect = {a.x, a.y, b.x, b.y};
}
void CDC::DPtoLP(CRect& rect) const {
    const CPoint a = m_state->ToLogical(rect.TopLeft()), b = m_state->ToLogical(rect.BottomRight());
    rect = {a.x, a.y, b.x, b.y};
}

bool CDC::IsFinerThanUnits() const {
    CPoint ignored;
    const PixelImage* image = m_state->canvas ? m_state->canvas->Pixels(ignored) : nullptr;
    return IsPrinting() || (image && image->scale > 1);
}

int CDC::SelectClipRgn(const CRgn* region) {
    m_state->now.clip = region ? std::make_shared<const CRgn>(*region) : nullptr;
    m_state->ClipChanged();
    CRect ignored;
    return GetClipBox(ignored);
}

int CDC::IntersectClipRect(const CRect& rect) {
    const CRgn with(m_state->ToDevice(rect));
    CRgn both;
    if (m_state->now.clip) both.CombineRgn(*m_state->now.clip, with, CRgn::And);
    return SelectClipRgn(m_state->now.clip ? &both : &with);
}

int CDC::ExcludeClipRect(const CRect& rect) {
    CRgn all, rest;
    if (m_state->now.clip)
        all = *m_state->now.clip;
    else if (m_state->canvas)
        all.SetRectRgn(m_state->canvas->Bounds());
    rest.CombineRgn(all, CRgn(m_state->ToDevice(rect)), CRgn::Diff);
    return SelectClipRgn(&rest);
}

int CDC::GetClipBox(CRect& box) const {
    box.SetRectEmpty();
    if (!m_state->canvas) return 1;
    const std::vector<CRect> rects = m_state->canvas->ClipRects();
    for (const CRect& rect : rects) box.UnionRect(box, rect);
    if (m_state->now.mapMode != MM_TEXT || m_state->now.viewportOrg != CPoint() || m_state->now.windowOrg != CPoint()) DPtoLP(box);
    return rects.empty() ? 1 : rects.size() == 1 ? 2 : 3;
}

bool CDC::PtVisible(CPoint point) const { return RectVisible({point, CSize{1, 1}}); }

bool CDC::RectVisible(const CRect& rect) const {
    if (!m_state->canvas) return false;
    const CRect device = m_state->ToDevice(rect);
    CRect common;
    for (const CRect& clip : m_state->canvas->ClipRects())
        if (common.IntersectRect(clip, device)) return true;
    return false;
}

// ---- Figures

static void AddToPath(DrawState& s, CPoint from, CPoint to) {
    auto& path = s.path;
    if (path.points.empty() || path.points.back() != from) path.points.push_back(from), path.kinds.push_back(6);
    path.points.push_back(to), path.kinds.push_back(2);
}

static void AddFigure(DrawState& s, std::span<const CPoint> points) {
    for (size_t i = 0; i < points.size(); ++i) s.path.points.push_back(points[i]), s.path.kinds.push_back(i ? 2 : 6);
    if (!points.empty()) s.path.kinds.back() |= 1;
}

CPoint CDC::MoveTo(int x, int y) {
    m_state->phase = 0;
    return std::exchange(m_state->now.position, CPoint{x, y});
}

void CDC::LineTo(int x, int y) {
    DrawState& s = *m_state;
    const CPoint from = s.ToDevice(s.now.position), to = s.ToDevice(CPoint{x, y});
    s.now.position = {x, y};
    if (s.inPath)
        AddToPath(s, from, to);
    else if (s.canvas)
        s.canvas->Line(from, to, s.PenStroke(), s.phase);
}

static void Outline(DrawState& s, std::span<const CPoint> device, bool closed) {
    if (!s.canvas) return;
    const Stroke& stroke = s.PenStroke();
    uint32_t phase = 0;
    bool any = false;
    for (size_t i = 0; i + 1 < device.size(); ++i)
        if (device[i] != device[i + 1]) s.canvas->Line(device[i], device[i + 1], stroke, phase), any = true;
    if (closed && device.size() > 1 && device.back() != device.front())
        s.canvas->Line(device.back(), device.front(), stroke, phase), any = true;
    if (!any && !device.empty()) s.canvas->Line(device[0], device[0], stroke, phase);
}

static std::vector<CPoint> Device(const DrawState& s, const CPoint* points, int count) {
    std::vector<CPoint> device(points, points + std::max(count, 0));
    for (CPoint& p : device) p = s.ToDevice(p);
    return device;
}

void CDC::Polyline(const CPoint* points, int count) {
    if (count < 2) return;
    const auto device = Device(*m_state, points, count);
    if (m_state->inPath)
        for (size_t i = 1; i < device.size(); ++i) AddToPath(*m_state, device[i - 1], device[i]);
    else
        Outline(*m_state, device, false);
}

void CDC::Polygon(const CPoint* points, int count) {
    if (count < 2) return;
    DrawState& s = *m_state;
    const auto device = Device(s, points, count);
    if (s.inPath) return AddFigure(s, device);
    if (!s.canvas) return;
    s.canvas->Polygon(device, s.now.brush, s.now.rop2, s.now.brushOrigin);
    Outline(s, device, true);
}

void CDC::Rectangle(const CRect& rect) {
    DrawState& s = *m_state;
    const CRect r = s.ToDevice(rect);
    if (r.IsRectEmpty()) return;
    const CPoint corners[] = {{r.left, r.top}, {r.right - 1, r.top}, {r.right - 1, r.bottom - 1}, {r.left, r.bottom - 1}};
    if (s.inPath) return AddFigure(s, corners);
    if (!s.canvas) return;
    const Stroke& stroke = s.PenStroke();
    const int64_t edge = stroke.width > 1 ? (stroke.width + 1) / 2 : stroke.width;
    if (int64_t(r.right) - r.left > 2 * edge && int64_t(r.bottom) - r.top > 2 * edge)
        s.canvas->Fill({int32_t(r.left + edge), int32_t(r.top + edge), int32_t(r.right - edge), int32_t(r.bottom - edge)}, s.now.brush,
                       s.now.rop2, s.now.brushOrigin);
    if (!stroke.width) return;
    if (stroke.width == 1 && (int64_t(r.right) - r.left == 1 || int64_t(r.bottom) - r.top == 1)) { // one line, else inverted pixels cancel
        const CBrush line(stroke.color);
        return s.canvas->Fill(r, line, s.now.rop2, {});
    }
    Outline(s, corners, true);
}

void CDC::RoundRect(const CRect& rect, CPoint corner) {
    const int cx = std::min(std::abs(corner.x), rect.Width()), cy = std::min(std::abs(corner.y), rect.Height());
    if (cx < 2 || cy < 2) return Rectangle(rect);
    std::vector<CPoint> points;
    const auto quarter = [&](int left, int top, CPoint from, CPoint to) {
        const CRect box(left, top, left + cx, top + cy);
        const CPoint c{left + cx / 2, top + cy / 2};
        const auto arc = ArcPoints(box, c + from, c + to);
        points.insert(points.end(), arc.begin(), arc.end());
    };
    const int far = 1 << 20;
    quarter(rect.right - cx, rect.top, {far, 0}, {0, -far});
    quarter(rect.left, rect.top, {0, -far}, {-far, 0});
    quarter(rect.left, rect.bottom - cy, {-far, 0}, {0, far});
    quarter(rect.right - cx, rect.bottom - cy, {0, far}, {far, 0});
    Polygon(points.data(), int(points.size()));
}

void CDC::Ellipse(const CRect& rect) {
    DrawState& s = *m_state;
    const CRect box = s.ToDevice(rect);
    if (box.IsRectEmpty()) return;
    if (s.inPath) { // four curves
        const double rx = (double(box.right) - box.left - 1) / 2, ry = (double(box.bottom) - box.top - 1) / 2;
        constexpr double k = 0.5522847498;
        const double cx = box.left + rx, cy = box.top + ry;
        constexpr double kUnit[13][2] = {{1, 0},   {1, k},   {k, 1},  {0, 1},  {-k, 1}, {-1, k}, {-1, 0},
                                         {-1, -k}, {-k, -1}, {0, -1}, {k, -1}, {1, -k}, {1, 0}};
        for (int i = 0; i < 13; ++i) {
            s.path.points.push_back({ToCoord(std::floor(cx + rx * kUnit[i][0] + 0.5)), ToCoord(std::floor(cy - ry * kUnit[i][1] + 0.5))});
            s.path.kinds.push_back(i ? 4 : 6);
        }
        s.path.kinds.back() |= 1;
        return;
    }
    if (!s.canvas) return;
    const Stroke& stroke = s.PenStroke();
    if (stroke.dashes.empty()) return s.canvas->Ellipse(box, stroke, s.now.brush, s.now.rop2, s.now.brushOrigin);
    s.canvas->Ellipse(box, Stroke{.width = 0}, s.now.brush, s.now.rop2, s.now.brushOrigin);
    s.canvas->Arc(box, {}, {}, stroke);
}

void CDC::Arc(const CRect& rect, CPoint start, CPoint end) {
    DrawState& s = *m_state;
    const CRect box = s.ToDevice(rect);
    if (box.IsRectEmpty()) return;
    if (start == end && s.PenStroke().dashes.empty() && !s.inPath && s.canvas)
        return s.canvas->Ellipse(box, s.PenStroke(), *StockBrush(NULL_BRUSH), s.now.rop2, {});
    if (s.inPath) {
        const auto points = ArcPoints(box, s.ToDevice(start), s.ToDevice(end));
        for (size_t i = 1; i < points.size(); ++i) AddToPath(s, points[i - 1], points[i]);
    } else if (s.canvas) {
        s.canvas->Arc(box, s.ToDevice(start), s.ToDevice(end), s.PenStroke());
    }
}

void CDC::FillRect(const CRect& rect, const CBrush* brush) {
    if (brush && m_state->canvas) m_state->canvas->Fill(m_state->ToDevice(rect), *brush, R2_COPYPEN, m_state->now.brushOrigin);
}

void CDC::FillSolidRect(const CRect& rect, COLORREF color) {
    SetBkColor(color);
    const CBrush brush(color);
    FillRect(rect, &brush);
}

static void Frame(DrawState& s, const CRect& r, const CBrush& brush, int rop2) {
    if (!s.canvas || r.IsRectEmpty()) return;
    const CPoint origin = s.now.brushOrigin;
    s.canvas->Fill({r.left, r.top, r.right, r.top + 1}, brush, rop2, origin);
    if (int64_t(r.bottom) - r.top > 1) s.canvas->Fill({r.left, r.bottom - 1, r.right, r.bottom}, brush, rop2, origin);
    if (int64_t(r.bottom) - r.top <= 2) return;
    s.canvas->Fill({r.left, r.top + 1, r.left + 1, r.bottom - 1}, brush, rop2, origin);
    if (int64_t(r.right) - r.left > 1) s.canvas->Fill({r.right - 1, r.top + 1, r.right, r.bottom - 1}, brush, rop2, origin);
}

void CDC::FrameRect(const CRect& rect, const CBrush* brush) {
    if (brush) Frame(*m_state, m_state->ToDevice(rect), *brush, R2_COPYPEN);
}
void CDC::InvertRect(const CRect& rect) {
    if (m_state->canvas) m_state->canvas->Fill(m_state->ToDevice(rect), CBrush(), R2_NOT, {});
}

void CDC::DrawFocusRect(const CRect& rect) {
    static const CBrush dots = [] {
        CBitmap pattern;
        const uint16_t rows[] = {0x80, 0x40};
        pattern.CreateBitmap(2, 2, 1, rows);
        return CBrush(pattern);
    }();
    Frame(*m_state, m_state->ToDevice(rect), dots, R2_XORPEN);
}

void CDC::Draw3dRect(const CRect& r, COLORREF topLeft, COLORREF bottomRight) {
    const CBrush light(topLeft), dark(bottomRight);
    FillRect({r.left, r.top, r.right - 1, r.top + 1}, &light);
    FillRect({r.left, r.top, r.left + 1, r.bottom - 1}, &light);
    FillRect({r.right - 1, r.top, r.right, r.bottom}, &dark);
    FillRect({r.left, r.bottom - 1, r.right, r.bottom}, &dark);
}

COLORREF CDC::SetPixel(int x, int y, COLORREF color) {
    const CBrush brush(color);
    FillRect({x, y, x + 1, y + 1}, &brush);
    return GetPixel(x, y);
}

COLORREF CDC::GetPixel(int x, int y) const {
    if (!m_state->canvas || !PtVisible({x, y})) return kNoColor;
    CPoint origin;
    const PixelImage* image = m_state->canvas->Pixels(origin);
    if (!image) return kNoColor;
    const CPoint p = image->ToPixels(m_state->ToDevice(CPoint{x, y}) + origin);
    return FromPixel(image->Row(p.y)[p.x]);
}

// ---- Paths

bool CDC::BeginPath() {
    m_state->path = {};
    return m_state->inPath = true;
}

bool CDC::EndPath() { return std::exchange(m_state->inPath, false); }

bool CDC::FlattenPath() {
    DrawState::Path flat;
    const DrawState::Path& path = m_state->path;
    for (size_t i = 0; i < path.points.size(); ++i) {
        if ((path.kinds[i] & 6) != 4) {
            flat.points.push_back(path.points[i]);
            flat.kinds.push_back(path.kinds[i]);
            continue;
        }
        if (i + 2 >= path.points.size() || flat.points.empty()) return false;
        const CPoint a = path.points[i - 1], b = path.points[i], c = path.points[i + 1], d = path.points[i + 2];
        const double size = std::hypot(double(d.x) - a.x, double(d.y) - a.y);
        const int steps = std::clamp(int(std::sqrt(size)) * 2, 4, 256);
        for (int n = 1; n <= steps; ++n) {
            const double t = double(n) / steps, u = 1 - t, wa = u * u * u, wb = 3 * u * u * t, wc = 3 * u * t * t, wd = t * t * t;
            const CPoint p{ToCoord(std::floor(wa * a.x + wb * b.x + wc * c.x + wd * d.x + 0.5)),
                           ToCoord(std::floor(wa * a.y + wb * b.y + wc * c.y + wd * d.y + 0.5))};
            if (p == flat.points.back() && n < steps) continue;
            flat.points.push_back(p);
            flat.kinds.push_back(2);
        }
        flat.kinds.back() |= path.kinds[i + 2] & 1;
        i += 2;
    }
    m_state->path = std::move(flat);
    return true;
}

int CDC::GetPath(std::vector<CPoint>& points, std::vector<uint8_t>& kinds) const {
    points = m_state->path.points;
    DPtoLP(points.data(), int(points.size()));
    kinds = m_state->path.kinds;
    return int(points.size());
}
