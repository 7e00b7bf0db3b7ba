#include "platform/ui/drawing/PixelImage.h"

#include <algorithm>
#include <cstring>

void PixelImage::Resize(int w, int h, uint32_t ground) {
    w = std::max(w, 0), h = std::max(h, 0);
    if (w == width && h == height) return;
    std::vector<uint32_t> old(size_t(w) * size_t(h), ground);
    old.swap(pixels);
    const int rows = std::min(h, height), columns = std::min(w, width);
    for (int y = 0; y < rows; ++y)
        std::memcpy(pixels.data() + size_t(y) * size_t(w), old.data() + size_t(y) * size_t(width), size_t(columns) * 4);
    width = w, height = h;
    for (CRect& box : changed) box.IntersectRect(box, {0, 0, w, h});
    std::erase_if(changed, [](const CRect& box) { return box.IsRectEmpty(); });
}

static QImage Wrap(const PixelImage& image) {
    const QImage::Format format = image.alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32;
    return QImage(reinterpret_cast<uchar*>(const_cast<uint32_t*>(image.pixels.data())), image.width, image.height, image.width * 4, format);
}

QImage PixelImage::Header() const { return Wrap(*this); }
QImage PixelImage::Canvas() { return Wrap(*this); }

static int64_t Area(const CRect& r) { return int64_t(r.Width()) * r.Height(); }

void PixelImage::Touch(const CRect& box) {
    if (!onChange) return;
    if (!changed.empty()) {
        CRect& last = changed.back();
        if (box.left >= last.left && box.top >= last.top && box.right <= last.right && box.bottom <= last.bottom) return;
    }
    CRect clipped;
    if (!clipped.IntersectRect(box, {0, 0, width, height})) return;
    // Neighbours grow together as long as little is shown that has not changed; when all eight are taken, the cheapest pair does.
    size_t best = 0;
    int64_t least = INT64_MAX;
    for (size_t i = 0; i < changed.size(); ++i) {
        CRect both;
        both.UnionRect(changed[i], clipped);
        const int64_t waste = Area(both) - Area(changed[i]) - Area(clipped);
        if (waste < least) least = waste, best = i;
    }
    if (!changed.empty() && (least <= 4096 || changed.size() >= 8)) {
        changed[best].UnionRect(changed[best], clipped);
        std::swap(changed[best], changed.back());
        return;
    }
    const bool first = changed.empty();
    changed.push_back(clipped);
    if (first) onChange();
}
