// Blocks of pixels: between contexts, and from and to the rows that files and the clipboard hold.
#include "platform/ui/drawing/DrawState.h"
#include "platform/ui/drawing/PixelLoops.h"
#include "platform/ui/include/Pictures.h"

#include <algorithm>

static bool NeedsSource(DWORD rop) {
    return rop != PATCOPY && rop != PATINVERT && rop != DSTINVERT && rop != BLACKNESS && rop != WHITENESS;
}

bool CDC::PatBlt(int x, int y, int width, int height, DWORD rop) {
    DrawState& s = *m_state;
    if (!s.canvas) return false;
    const int mode = rop == PATCOPY     ? R2_COPYPEN
                     : rop == PATINVERT ? R2_XORPEN
                     : rop == DSTINVERT ? R2_NOT
                     : rop == BLACKNESS ? R2_BLACK
                     : rop == WHITENESS ? R2_WHITE
                                        : 0;
    if (!mode) return false;
    const CRect rect = s.ToDevice(CRect(CPoint{x, y}, {width, height}));
    const bool plain = mode != R2_COPYPEN && mode != R2_XORPEN;
    s.canvas->Fill(rect, plain ? CBrush() : s.now.brush, mode, s.now.brushOrigin);
    return true;
}

bool CDC::BitBlt(int x, int y, int width, int height, const CDC* source, int xs, int ys, DWORD rop) {
    return StretchBlt(x, y, width, height, source, xs, ys, width, height, rop);
}

static bool Copy(DrawState& to, const CRect& target, const CDC* source, const CRect& from, DWORD rop, COLORREF leaveOut) {
    if (!to.canvas || !source || !source->State()->canvas) return false;
    CPoint origin;
    const PixelImage* image = source->State()->canvas->Pixels(origin);
    if (!image) return false;
    const CPoint a = source->State()->ToDevice(from.TopLeft()) + origin, b = source->State()->ToDevice(from.BottomRight()) + origin;
    const CPoint c = to.ToDevice(target.TopLeft()), d = to.ToDevice(target.BottomRight());
    to.canvas->Image({c.x, c.y, d.x, d.y}, *image, image->ToPixels(CRect(a.x, a.y, b.x, b.y)), rop, leaveOut, to.now.brush,
                     to.now.brushOrigin);
    return true;
}

bool CDC::StretchBlt(int x, int y, int width, int height, const CDC* source, int xs, int ys, int widthSource, int heightSource, DWORD rop) {
    if (!NeedsSource(rop)) return PatBlt(x, y, width, height, rop);
    return Copy(*m_state, {CPoint{x, y}, CSize{width, height}}, source, {CPoint{xs, ys}, CSize{widthSource, heightSource}}, rop, kNoColor);
}

bool CDC::TransparentBlt(int x, int y, int width, int height, const CDC* source, int xs, int ys, int widthSource, int heightSource,
                         COLORREF leaveOut) {
    return Copy(*m_state, {CPoint{x, y}, CSize{width, height}}, source, {CPoint{xs, ys}, CSize{widthSource, heightSource}}, SRCCOPY,
                leaveOut);
}

void CDC::DrawBitmap(int x, int y, const CBitmap& bitmap) {
    if (!bitmap.IsValid() || !m_state->canvas) return;
    CPoint origin;
    const CPoint at = m_state->ToDevice(CPoint{x, y});
    PixelImage* image = m_state->canvas->Pixels(origin);
    const CSize size = bitmap.Size();
    const auto picture = image ? AtScale(bitmap.Image(), image->scale) : bitmap.Image();
    if (!image || !bitmap.HasAlpha()) {
        m_state->canvas->Image({at, size}, *picture, {0, 0, picture->width, picture->height}, SRCCOPY, kNoColor, m_state->now.brush, {});
        return;
    }
    for (CRect clip : m_state->canvas->ClipRects()) {
        clip.OffsetRect(origin);
        loops::BlendImage(*image, image->ToPixels(clip), image->ToPixels(at + origin), *picture);
    }
    image->Touch(image->ToPixels(CRect(at + origin, size)));
}

void CDC::DrawIcon(int x, int y, const CIcon& icon) { DrawBitmap(x, y, icon.bitmap); }

int CDC::StretchDIBits(const CRect& target, const CRect& source, const void* bits, const BITMAPINFO& info, DWORD rop) {
    const int width = info.biWidth, height = std::abs(info.biHeight);
    if (!bits || width <= 0 || height <= 0 || info.biHeight == INT32_MIN || int64_t(width) * height > 1 << 28) return 0;
    PixelImage image;
    image.Resize(width, height);
    const auto* bytes = static_cast<const uint8_t*>(bits);
    const size_t step = info.RowBytes();
    const auto color = [&](size_t i) { return ToPixel(i < info.colors.size() ? info.colors[i] : 0); };
    for (int y = 0; y < height; ++y) {
        const uint8_t* from = bytes + step * size_t(info.biHeight < 0 ? y : height - 1 - y);
        uint32_t* to = image.Row(y);
        for (int x = 0; x < width; ++x) {
            switch (info.biBitCount) {
            case 1: to[x] = color(from[x / 8] >> (7 - x % 8) & 1); break;
            case 4: to[x] = color(x % 2 ? from[x / 2] & 15 : from[x / 2] >> 4); break;
            case 8: to[x] = color(from[x]); break;
            case 16: {
                const uint32_t v = uint32_t(from[2 * x]) | uint32_t(from[2 * x + 1]) << 8;
                const auto wide = [](uint32_t five) { return five << 3 | five >> 2; };
                to[x] = 0xFF000000 | wide(v >> 10 & 31) << 16 | wide(v >> 5 & 31) << 8 | wide(v & 31);
                break;
            }
            case 24: to[x] = 0xFF000000 | uint32_t(from[3 * x + 2]) << 16 | uint32_t(from[3 * x + 1]) << 8 | from[3 * x]; break;
            case 32: to[x] = 0xFF000000 | uint32_t(from[4 * x + 2]) << 16 | uint32_t(from[4 * x + 1]) << 8 | from[4 * x]; break;
            default: return 0;
            }
        }
    }
    if (!m_state->canvas) return 0;
    const CPoint a = m_state->ToDevice(target.TopLeft()), b = m_state->ToDevice(target.BottomRight());
    m_state->canvas->Image({a.x, a.y, b.x, b.y}, image, source, rop, kNoColor, m_state->now.brush, m_state->now.brushOrigin);
    return height;
}

static int Nearest(const std::vector<COLORREF>& colors, COLORREF wanted) {
    int best = 0, least = INT32_MAX;
    for (size_t i = 0; i < colors.size(); ++i) {
        const int r = GetRValue(colors[i]) - GetRValue(wanted), g = GetGValue(colors[i]) - GetGValue(wanted),
                  b = GetBValue(colors[i]) - GetBValue(wanted);
        const int distance = r * r + g * g + b * b;
        if (distance < least) least = distance, best = int(i);
    }
    return best;
}

int CDC::GetDIBits(const CBitmap& bitmap, int firstRow, int rows, void* bits, BITMAPINFO& info) const {
    if (!bitmap.IsValid()) return 0;
    const auto inUnits = AtScale(bitmap.Image(), 1);
    const PixelImage& image = *inUnits;
    const bool downward = info.biHeight < 0;
    info.biWidth = image.width;
    info.biHeight = downward ? -image.height : image.height;
    if (info.biBitCount <= 8 && info.colors.empty()) { // black and white, the sixteen and the twenty known ones, else a cube of 6 steps
        if (info.biBitCount == 1)
            info.colors = {0, 0xFFFFFF};
        else if (info.biBitCount == 4)
            for (int i : {0, 1, 2, 3, 4, 5, 6, 12, 7, 13, 14, 15, 16, 17, 18, 19}) info.colors.push_back(DefaultPaletteColor(i));
        else {
            for (int i = 0; i < 20; ++i) info.colors.push_back(DefaultPaletteColor(i));
            for (int i = 0; i < 216; ++i) info.colors.push_back(RGB(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
        }
    }
    if (!bits) return 1;
    const size_t step = info.RowBytes();
    int done = 0;
    COLORREF last = kNoColor;
    int index = 0;
    for (int i = 0; i < rows && firstRow + i < image.height; ++i, ++done) {
        if (firstRow + i < 0) return 0;
        uint8_t* to = static_cast<uint8_t*>(bits) + step * size_t(i);
        std::fill_n(to, step, uint8_t(0));
        const uint32_t* from = image.Row(downward ? firstRow + i : image.height - 1 - firstRow - i);
        for (int x = 0; x < image.width; ++x) {
            const uint32_t p = from[x];
            if (info.biBitCount <= 8 && FromPixel(p) != last) last = FromPixel(p), index = Nearest(info.colors, last);
            switch (info.biBitCount) {
            case 1: to[x / 8] |= uint8_t(index << (7 - x % 8)); break;
            case 4: to[x / 2] |= uint8_t(x % 2 ? index : index << 4); break;
            case 8: to[x] = uint8_t(index); break;
            case 16: {
                const uint32_t v = (p >> 19 & 31) << 10 | (p >> 11 & 31) << 5 | (p >> 3 & 31);
                to[2 * x] = uint8_t(v), to[2 * x + 1] = uint8_t(v >> 8);
                break;
            }
            case 24: to[3 * x] = uint8_t(p), to[3 * x + 1] = uint8_t(p >> 8), to[3 * x + 2] = uint8_t(p >> 16); break;
            case 32: to[4 * x] = uint8_t(p), to[4 * x + 1] = uint8_t(p >> 8), to[4 * x + 2] = uint8_t(p >> 16); break;
            default: return 0;
            }
        }
    }
    return done;
}
