#include "platform/ui/drawing/PixelLoops.h"

#include <algorithm>
#include <cstring>

using Wide = __int128;

static void FillRow(uint32_t* p, int count, Ink ink) {
    if (ink.IsPlain())
        std::fill_n(p, count, ink.flip);
    else
        for (int i = 0; i < count; ++i) p[i] = (p[i] & ink.keep) ^ ink.flip;
}

// Large fills are bound by the width of a store: the same loop once more for processors that have wider ones.
static void FillPlain(uint32_t* row, int width, int height, int step, uint32_t color) {
    for (; height > 0; --height, row += step)
        for (int i = 0; i < width; ++i) row[i] = color;
}
#if defined(__x86_64__)
__attribute__((target("avx2"))) static void FillWide(uint32_t* row, int width, int height, int step, uint32_t color) {
    for (; height > 0; --height, row += step)
        for (int i = 0; i < width; ++i) row[i] = color;
}
static const auto s_fill = __builtin_cpu_supports("avx2") ? FillWide : FillPlain;
#else
static constexpr auto s_fill = FillPlain;
#endif

void loops::Fill(PixelImage& image, const CRect& rect, Ink ink) {
    const int width = rect.Width();
    if (width <= 0) return;
    uint32_t* row = image.Row(rect.top) + rect.left;
    if (width == 1) {
        for (int y = rect.top; y < rect.bottom; ++y, row += image.width) *row = (*row & ink.keep) ^ ink.flip;
        return;
    }
    if (ink.IsPlain()) return s_fill(row, width, rect.Height(), image.width, ink.flip);
    for (int y = rect.top; y < rect.bottom; ++y, row += image.width) FillRow(row, width, ink);
}

static int Modulo(int64_t value, int by) {
    const int rest = int(value % by);
    return rest < 0 ? rest + by : rest;
}

void loops::Pattern(PixelImage& image, const CRect& rect, const PixelImage& pattern, CPoint origin, int rop2) {
    if (!pattern.width || !pattern.height) return;
    for (int y = rect.top; y < rect.bottom; ++y) {
        const uint32_t* from = pattern.Row(Modulo(int64_t(y) - origin.y, pattern.height));
        uint32_t* to = image.Row(y);
        int column = Modulo(int64_t(rect.left) - origin.x, pattern.width);
        for (int x = rect.left; x < rect.right; ++x) {
            const Ink ink = rop2 == R2_COPYPEN ? Ink{0, from[column]} : MakeInk(rop2, FromPixel(from[column]));
            to[x] = ((to[x] & ink.keep) ^ ink.flip) | 0xFF000000;
            if (++column == pattern.width) column = 0;
        }
    }
}

static int64_t FloorDivide(Wide a, Wide b) { // b above 0
    Wide q = a / b;
    if (a % b < 0) --q;
    return int64_t(q);
}

template <bool plain>
static void Step(uint32_t* p, int64_t count, ptrdiff_t major, ptrdiff_t minor, int64_t error, int64_t rise, int64_t run, Ink ink) {
    for (; count > 0; --count) {
        *p = plain ? ink.flip : (*p & ink.keep) ^ ink.flip;
        p += major;
        error += rise;
        if (error >= run) error -= run, p += minor;
    }
}

// The minor coordinate of step i is the nearest whole one, halves upward: floor((2 * i * minor + major) / (2 * major)). The first
// step inside the clip is worked out from that, so a clipped line has exactly the pixels of the whole one.
uint32_t loops::Line(PixelImage& image, const CRect& clip, CPoint from, CPoint to, const Stroke& stroke, uint32_t phase) {
    int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
    const bool steep = std::abs(dy) > std::abs(dx);
    int64_t u = from.x, v = from.y, uLow = clip.left, uHigh = clip.right, vLow = clip.top, vHigh = clip.bottom;
    ptrdiff_t uStep = 1, vStep = image.width;
    if (steep) std::swap(dx, dy), std::swap(u, v), std::swap(uLow, vLow), std::swap(uHigh, vHigh), std::swap(uStep, vStep);
    const int64_t length = std::abs(dx), slope = dy;
    const int direction = dx < 0 ? -1 : 1;
    if (!length) return 0;

    int64_t first = direction > 0 ? uLow - u : u - (uHigh - 1);
    int64_t last = direction > 0 ? uHigh - 1 - u : u - uLow;
    first = std::max<int64_t>(first, 0);
    last = std::min(last, length - 1);
    int64_t offset = 0, error = length; // as they are at the line's beginning
    const auto isShown = [&](int64_t place) { return place >= vLow && place < vHigh; };
    const bool isWhole = first == 0 && last == length - 1 && isShown(v) && isShown(v + slope);
    if (!isWhole) { // the pieces of a curve mostly are, and the divisions would take longer than their few pixels
        // v + floor((2 i slope + length) / (2 length)) must lie in [vLow, vHigh)
        const auto stepReaching = [&](int64_t offset) { // the first i whose minor offset is at least this, for a rising line
            return FloorDivide(Wide(2 * offset - 1) * length + 2 * slope - 1, Wide(2) * slope);
        };
        if (slope > 0) {
            first = std::max(first, stepReaching(vLow - v));
            last = std::min(last, stepReaching(vHigh - v) - 1);
        } else if (slope < 0) {
            const auto lastAbove = [&](int64_t offset) { // the last i whose offset is at least this, for a falling one
                return FloorDivide(Wide(length) - Wide(2 * offset) * length, Wide(-2) * slope);
            };
            last = std::min(last, lastAbove(vLow - v));
            first = std::max(first, lastAbove(vHigh - v) + 1);
        } else if (v < vLow || v >= vHigh)
            return uint32_t(length);
        if (first > last) return uint32_t(length);

        const Wide numerator = Wide(2) * first * slope + length;
        offset = FloorDivide(numerator, Wide(2) * length);
        error = int64_t(numerator - Wide(offset) * 2 * length); // 0 <= error < 2 * length
    }
    const int64_t startU = u + direction * first, startV = v + offset;
    uint32_t* p = image.pixels.data() + startU * uStep + startV * vStep;
    const int64_t count = last - first + 1, run = 2 * length;
    int64_t rise = 2 * slope;
    if (stroke.dashes.empty()) {
        if (!slope && uStep == 1) {
            FillRow(direction > 0 ? p : p - (count - 1), int(count), stroke.ink);
            return uint32_t(length);
        }
        ptrdiff_t minor = vStep;
        if (rise < 0) { // mirrored, so that one loop serves: the error counts down to below 0
            minor = -vStep;
            rise = -rise;
            error = run - 1 - error;
        }
        (stroke.ink.IsPlain() ? Step<true> : Step<false>)(p, count, uStep * direction, minor, error, rise, run, stroke.ink);
        return uint32_t(length);
    }
    uint32_t total = 0;
    for (uint8_t n : stroke.dashes) total += n;
    uint32_t place = uint32_t((uint64_t(phase) + uint64_t(first)) % total);
    size_t dash = 0;
    while (place >= stroke.dashes[dash]) place -= stroke.dashes[dash++];
    for (int64_t i = 0; i < count; ++i) {
        const Ink& ink = dash & 1 ? stroke.gaps : stroke.ink;
        *p = (*p & ink.keep) ^ ink.flip;
        if (++place == stroke.dashes[dash]) place = 0, dash = (dash + 1) % stroke.dashes.size();
        p += uStep * direction;
        error += rise;
        if (error >= run)
            error -= run, p += vStep;
        else if (error < 0)
            error += run, p -= vStep;
    }
    return uint32_t(length);
}

static inline uint32_t Mix(uint32_t under, uint32_t over, uint32_t cover) { // cover 0 to 256
    const uint32_t redBlue = (((over & 0xFF00FF) * cover + (under & 0xFF00FF) * (256 - cover)) >> 8) & 0xFF00FF;
    const uint32_t green = (((over & 0x00FF00) * cover + (under & 0x00FF00) * (256 - cover)) >> 8) & 0x00FF00;
    return 0xFF000000 | redBlue | green;
}

void loops::Blend(PixelImage& image, const CRect& clip, CPoint at, const uint8_t* mask, int width, int height, uint32_t color) {
    const int left = std::max(at.x, clip.left), right = int(std::min<int64_t>(int64_t(at.x) + width, clip.right));
    const int top = std::max(at.y, clip.top), bottom = int(std::min<int64_t>(int64_t(at.y) + height, clip.bottom));
    for (int y = top; y < bottom; ++y) {
        const uint8_t* cover = mask + ptrdiff_t(y - at.y) * width - at.x;
        uint32_t* row = image.Row(y);
        for (int x = left; x < right; ++x) {
            const uint32_t c = cover[x];
            if (c) row[x] = c == 255 ? color : Mix(row[x], color, c + (c >> 7));
        }
    }
}

void loops::BlendImage(PixelImage& image, const CRect& clip, CPoint at, const PixelImage& picture) {
    const int left = std::max(at.x, clip.left), right = int(std::min<int64_t>(int64_t(at.x) + picture.width, clip.right));
    const int top = std::max(at.y, clip.top), bottom = int(std::min<int64_t>(int64_t(at.y) + picture.height, clip.bottom));
    for (int y = top; y < bottom; ++y) {
        const uint32_t* from = picture.Row(y - at.y) - at.x;
        uint32_t* row = image.Row(y);
        for (int x = left; x < right; ++x) {
            const uint32_t cover = picture.alpha ? from[x] >> 24 : 255;
            row[x] = Mix(row[x], from[x], cover + (cover >> 7));
        }
    }
}

uint32_t loops::Raster(DWORD rop, uint32_t s, uint32_t p, uint32_t d) {
    switch (rop) {
    case SRCCOPY: return s;
    case SRCPAINT: return s | d;
    case SRCAND: return s & d;
    case SRCINVERT: return s ^ d;
    case NOTSRCCOPY: return ~s;
    case PATCOPY: return p;
    case PATINVERT: return p ^ d;
    case DSTINVERT: return ~d;
    case BLACKNESS: return 0;
    case WHITENESS: return 0xFFFFFFFF;
    }
    return d;
}

void loops::CopyRow(DWORD rop, uint32_t* target, const uint32_t* source, int count) {
    switch (rop) {
    case SRCCOPY: std::memmove(target, source, size_t(count) * 4); break;
    case SRCPAINT:
        for (int i = 0; i < count; ++i) target[i] |= source[i];
        break;
    case SRCAND:
        for (int i = 0; i < count; ++i) target[i] = (target[i] & source[i]) | 0xFF000000;
        break;
    case SRCINVERT:
        for (int i = 0; i < count; ++i) target[i] = (target[i] ^ source[i]) | 0xFF000000;
        break;
    default:
        for (int i = 0; i < count; ++i) target[i] = Raster(rop, source[i], 0, target[i]) | 0xFF000000;
    }
}
