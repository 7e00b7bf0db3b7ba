// Pixels in memory: surfaces of windows, bitmaps, patterns. 0xFFRRGGBB, rows without gaps.
#pragma once
#include "platform/core/include/Geometry.h"

#include <QImage>

#include <functional>
#include <memory>
#include <string>
#include <vector>

struct PixelImage {
    int width = 0, height = 0; // in pixels
    int scale = 1;             // pixels along one unit of the programs
    std::vector<uint32_t> pixels;
    bool alpha = false; // only pictures from files; then 0xAARRGGBB, not premultiplied

    CSize Size() const { return {width / scale, height / scale}; } // in units
    CPoint ToPixels(CPoint units) const;
    CRect ToPixels(const CRect& units) const;
    CRect ToUnits(const CRect& pixels) const; // all units that it touches

    uint32_t* Row(int y) { return pixels.data() + size_t(y) * size_t(width); }
    const uint32_t* Row(int y) const { return pixels.data() + size_t(y) * size_t(width); }
    void Resize(int w, int h, uint32_t ground = 0xFFFFFFFF); // keeps what fits
    void Make(CSize units, int newScale, uint32_t ground);
    QImage Header() const; // for showing: never painted on, so that no copy is made
    QImage Canvas();       // for the toolkit's painter; alive only while it paints

    // What has changed since it was last shown: at most eight boxes, in units.
    std::vector<CRect> changed;
    std::function<void()> onChange; // called when the first box comes
    void Touch(const CRect& pixels);

    struct ShownText {
        CRect place; // in units
        std::string text;
    };
    std::vector<ShownText> texts; // that can be read on it, when a ReadableCanvas notes them
};

std::shared_ptr<PixelImage> ImageFrom(const QImage& image); // null for none; its pixel ratio becomes the scale
std::shared_ptr<PixelImage> AtScale(const std::shared_ptr<PixelImage>& image, int scale); // itself when it has that scale

int WholeScale(double pixelRatio); // at a broken ratio images are finer than the screen, and shown smoothed
int ScreenScale();                 // of the densest screen

inline uint32_t ToPixel(COLORREF c) { return 0xFF000000 | (c & 0xFF) << 16 | (c & 0xFF00) | (c >> 16 & 0xFF); }
inline COLORREF FromPixel(uint32_t p) { return (p & 0xFF) << 16 | (p & 0xFF00) | (p >> 16 & 0xFF); }
