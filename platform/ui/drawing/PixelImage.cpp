#include "platform/ui/drawing/PixelImage.h"

#include <QGuiApplication>

#include <algorithm>
#include <cmath>
#include <cstring>

int WholeScale(double pixelRatio) { return std::max(int(std::ceil(pixelRatio - 0.01)), 1); }
int ScreenScale() { return qGuiApp ? WholeScale(qGuiApp->devicePixelRatio()) : 1; }

// Far coordinates stay clear of the ends of 32 bits, so that a pen's offset can still be added.
CPoint PixelImage::ToPixels(CPoint units) const {
    static constexpr int64_t kFarthest = INT32_MAX - 0xFFFF;
    if (scale == 1) return units;
    const auto times = [this](int64_t value) { return int32_t(std::clamp(value * scale, -kFarthest, kFarthest)); };
    return {times(units.x), times(units.y)};
}

CRect PixelImage::ToPixels(const CRect& units) const {
    const CPoint from = ToPixels(units.TopLeft()), to = ToPixels(units.BottomRight());
    return {from.x, from.y, to.x, to.y};
}

CRect PixelImage::ToUnits(const CRect& box) const {
    if (scale == 1) return box;
    const auto down = [this](double value) { return int32_t(std::floor(value / scale)); };
    const auto up = [this](double value) { return int32_t(std::ceil(value / scale)); };
    return {down(box.left), down(box.top), up(box.right), up(box.bottom)};
}

void PixelImage::Make(CSize units, int newScale, uint32_t ground) {
    if (std::exchange(scale, newScale) != newScale) Resize(0, 0);
    Resize(units.cx * scale, units.cy * scale, ground);
}

void PixelImage::Resize(int w, int h, uint32_t ground) {
    w = std::max(w, 0), h = std::max(h, 0);
    if (w == width && h == height) return;
    std::vector<uint32_t> old(size_t(w) * size_t(h), ground);
    old.swap(pixels);
    const int rows = std::min(h, height), columns = std::min(w, width);
    for (int y = 0; y < rows; ++y) std::copy_n(old.data() + size_t(y) * size_t(width), columns, pixels.data() + size_t(y) * size_t(w));
    width = w, height = h;
    for (CRect& box : changed) box.IntersectRect(box, {CPoint(), Size()});
    std::erase_if(changed, [](const CRect& box) { return box.IsRectEmpty(); });
    std::erase_if(texts, [this](const ShownText& shown) { return !CRect(CPoint(), Size()).PtInRect(shown.place.CenterPoint()); });
}

static QImage Wrap(const PixelImage& image) {
    const QImage::Format format = image.alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32;
    QImage header(reinterpret_cast<uchar*>(const_cast<uint32_t*>(image.pixels.data())), image.width, image.height, image.width * 4, format);
    header.setDevicePixelRatio(image.scale);
    return header;
}

QImage PixelImage::Header() const { return Wrap(*this); }
QImage PixelImage::Canvas() { return Wrap(*this); }

std::shared_ptr<PixelImage> AtScale(const std::shared_ptr<PixelImage>& image, int scale) {
    if (image->scale == scale) return image;
    const CSize size = image->Size();
    const Qt::TransformationMode mode = scale % image->scale ? Qt::SmoothTransformation : Qt::FastTransformation;
    QImage scaled = image->Header().scaled(size.cx * scale, size.cy * scale, Qt::IgnoreAspectRatio, mode);
    scaled.setDevicePixelRatio(scale);
    return ImageFrom(scaled);
}

static int64_t Area(const CRect& r) { return int64_t(r.Width()) * r.Height(); }

void PixelImage::Touch(const CRect& touched) {
    if (!onChange) return;
    const CRect box = ToUnits(touched);
    if (!changed.empty()) {
        CRect& last = changed.back();
        if (box.left >= last.left && box.top >= last.top && box.right <= last.right && box.bottom <= last.bottom) return;
    }
    CRect clipped;
    if (!clipped.IntersectRect(box, {CPoint(), Size()})) return;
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
