// Everything a drawing context knows.
#pragma once
#include "platform/ui/drawing/Canvas.h"
#include "platform/ui/drawing/FontFace.h"

struct DrawSettings {
    CPen pen{PS_SOLID, 0, 0};
    CBrush brush;
    std::shared_ptr<const FontFace> font;
    CPen* penObject = nullptr; // only to be handed back
    CBrush* brushObject = nullptr;
    CFont* fontObject = nullptr;
    COLORREF textColor = 0, bkColor = 0xFFFFFF;
    int bkMode = OPAQUE, rop2 = R2_COPYPEN, mapMode = MM_TEXT;
    UINT align = 0;
    CPoint brushOrigin, position, windowOrg, viewportOrg;
    CSize windowExt{1, 1}, viewportExt{1, 1};
    std::shared_ptr<const CRgn> clip; // device units; null: none
};

struct DrawState {
    DrawState();
    DrawSettings now;
    std::vector<DrawSettings> saved;
    std::unique_ptr<Canvas> canvas; // null: nothing to draw on, only to measure with
    CBitmap* bitmap = nullptr;
    HWND window = 0;
    bool printing = false;
    CSize resolution{96, 96};
    uint32_t phase = 0; // of dashes, since the last MoveTo

    Stroke stroke; // of the pen, made when it or a mode changes
    bool strokeValid = false;
    const Stroke& PenStroke();
    void ClipChanged() {
        if (canvas) canvas->SetClip(now.clip.get());
    }

    struct Path {
        std::vector<CPoint> points; // device units
        std::vector<uint8_t> kinds;
    } path;
    bool inPath = false;

    bool IsScaled() const { return now.mapMode != MM_TEXT; }
    CPoint ToDevice(CPoint p) const;
    CRect ToDevice(const CRect& r) const;
    CPoint ToLogical(CPoint p) const;
    int Length(int logical) const; // of a width
};
