// The loops over pixels. Their file is always built for speed. Rectangles lie inside the image.
#pragma once
#include "platform/ui/drawing/Canvas.h"

namespace loops {
void Fill(PixelImage& image, const CRect& rect, Ink ink);
void Pattern(PixelImage& image, const CRect& rect, const PixelImage& pattern, CPoint origin, int rop2);
// From `from` up to, not including, `to`; any coordinates. The clip changes no pixel of what is left. Answers the pixels of the whole line.
uint32_t Line(PixelImage& image, const CRect& clip, CPoint from, CPoint to, const Stroke& stroke, uint32_t phase);
// A mask of coverage, one byte a pixel.
void Blend(PixelImage& image, const CRect& clip, CPoint at, const uint8_t* mask, int width, int height, uint32_t color);
void BlendImage(PixelImage& image, const CRect& clip, CPoint at, const PixelImage& picture); // by its transparency
uint32_t Raster(DWORD rop, uint32_t source, uint32_t pattern, uint32_t target);
void CopyRow(DWORD rop, uint32_t* target, const uint32_t* source, int count);
} // namespace loops
