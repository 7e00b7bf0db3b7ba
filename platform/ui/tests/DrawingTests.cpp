// Figures against stored pixels. '#' is the pen, 'o' the brush, 'b' the background colour.
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/PointGrid.h"
#include "tests/support/SourcePath.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <random>

namespace {

constexpr COLORREF kInk = 0x0000FF, kFill = 0x00FF00, kBack = 0xFF0000;

class Sheet : public CDC {
public:
    Sheet(int width, int height, COLORREF ground = 0xFFFFFF) : m_size{width, height} {
        CreateCompatibleDC();
        m_bitmap.CreateCompatibleBitmap(width, height);
        SelectObject(&m_bitmap);
        const CBrush brush(ground);
        FillRect({0, 0, width, height}, &brush);
        SelectObject(&m_pen);
        SelectObject(&m_brush);
        SetBkColor(kBack);
    }
    const CBitmap& Bitmap() const { return m_bitmap; }
    std::string Pixels() const {
        std::string text;
        for (int y = 0; y < m_size.cy; ++y, text += '\n')
            for (int x = 0; x < m_size.cx; ++x) {
                const COLORREF c = GetPixel(x, y);
                text += c == kInk ? '#' : c == kFill ? 'o' : c == kBack ? 'b' : c == 0xFFFFFF ? '.' : '?';
            }
        return text;
    }
    void Use(CPen pen) {
        m_pen = pen;
        SelectObject(&m_pen);
    }
    void Use(CBrush brush) {
        m_brush = brush;
        SelectObject(&m_brush);
    }

private:
    CSize m_size;
    CBitmap m_bitmap;
    CPen m_pen{PS_SOLID, 1, kInk};
    CBrush m_brush{kFill};
};

struct Figure {
    const char* name;
    int width, height;
    std::function<void(Sheet&)> draw;
};

void Line(CDC& dc, CPoint from, CPoint to) {
    dc.MoveTo(from);
    dc.LineTo(to);
}

// clang-format off
const Figure kFigures[] = {
    {"lines of both directions", 24, 8, [](Sheet& s) {
        Line(s, {0, 0}, {5, 0}); Line(s, {10, 0}, {6, 0}); Line(s, {12, 0}, {12, 4}); Line(s, {14, 4}, {14, 0});
        Line(s, {0, 2}, {9, 5}); Line(s, {9, 7}, {0, 4}); Line(s, {16, 0}, {19, 7}); Line(s, {23, 7}, {20, 0}); }},
    {"lines without length", 16, 8, [](Sheet& s) {
        int x = 1;
        for (int width : {0, 1, 2, 3, 5}) { s.Use(CPen(PS_SOLID, width, kInk)); Line(s, {x, 4}, {x, 4}); x += width + 1; } }},
    {"dashes", 64, 10, [](Sheet& s) {
        for (int style : {PS_DASH, PS_DOT, PS_DASHDOT, PS_DASHDOTDOT}) {
            s.Use(CPen(style, 1, kInk));
            s.SetBkMode(style == PS_DOT ? TRANSPARENT : OPAQUE);
            Line(s, {0, 2 * style}, {64, 2 * style}); } }},
    {"dashes go on along a curve", 20, 3, [](Sheet& s) {
        s.Use(CPen(PS_DOT, 1, kInk)); s.SetBkMode(TRANSPARENT); s.MoveTo(0, 1); for (int x = 2; x <= 20; x += 2) s.LineTo(x, 1); }},
    {"wide lines", 24, 12, [](Sheet& s) {
        s.Use(CPen(PS_SOLID, 2, kInk)); Line(s, {2, 2}, {8, 2}); s.Use(CPen(PS_SOLID, 3, kInk)); Line(s, {2, 7}, {8, 7}); Line(s, {12, 2}, {20, 9}); }},
    {"rectangles down to one pixel", 24, 6, [](Sheet& s) {
        s.Rectangle(0, 0, 1, 1); s.Rectangle(2, 0, 3, 5); s.Rectangle(4, 0, 8, 1); s.Rectangle(4, 2, 6, 4); s.Rectangle(9, 0, 14, 5); s.Rectangle(16, 3, 16, 9);
        s.Use(CPen(PS_NULL, 0, 0)); s.Rectangle(18, 0, 23, 4); }},
    {"ellipses", 44, 11, [](Sheet& s) {
        s.Ellipse(0, 0, 1, 1); s.Ellipse(2, 0, 4, 2); s.Ellipse(5, 0, 8, 3); s.Ellipse(9, 0, 13, 4); s.Ellipse(14, 0, 21, 7); s.Ellipse(22, 0, 33, 6);
        s.Use(CPen(PS_NULL, 0, 0)); s.Ellipse(34, 0, 44, 10); }},
    {"arcs run counter-clockwise", 24, 9, [](Sheet& s) {
        s.Arc({0, 0, 9, 9}, {9, 4}, {4, 0}); s.Arc({12, 0, 21, 9}, {16, 0}, {21, 4}); }},
    {"polygons fill every second crossing", 30, 11, [](Sheet& s) {
        const CPoint triangle[] = {{0, 10}, {5, 0}, {10, 10}}, star[] = {{15, 10}, {20, 0}, {25, 10}, {13, 3}, {27, 3}};
        s.Polygon(triangle, 3); s.Polygon(star, 5); }},
    {"pattern brushes stand still under a clip", 16, 8, [](Sheet& s) {
        static const uint16_t rows[] = {0x88, 0x44, 0x22, 0x11, 0x88, 0x44, 0x22, 0x11};
        CBitmap pattern; pattern.CreateBitmap(8, 8, 1, rows);
        s.Use(CBrush(pattern)); s.IntersectClipRect({3, 1, 13, 7}); s.PatBlt(0, 0, 16, 8, PATCOPY); s.SelectClipRgn(nullptr); }},
    {"far coordinates", 16, 8, [](Sheet& s) {
        constexpr int kFar = INT32_MAX, kNear = INT32_MIN;
        Line(s, {kNear, kNear}, {kFar, kFar}); Line(s, {kFar, 1}, {kNear, 1}); Line(s, {4, kNear}, {4, kFar});
        s.Use(CBrush(kFill)); s.Use(CPen(PS_NULL, 0, 0)); s.Rectangle(10, kNear, kFar, kFar); }},
};
// clang-format on

} // namespace

// To store new pixels after a change that was meant, run with RAVOLT_STORE_PIXELS=1 and look at what has changed.
TEST(Drawing, MatchesStoredPixels) {
    std::string drawn;
    for (const Figure& figure : kFigures) {
        Sheet sheet(figure.width, figure.height);
        figure.draw(sheet);
        drawn += std::string(figure.name) + "\n" + sheet.Pixels() + "\n";
    }
    const std::string path = SourcePath("platform/ui/tests/data/figures.txt");
    if (getenv("RAVOLT_STORE_PIXELS")) std::ofstream(path) << drawn;
    std::ifstream file(path);
    const std::string stored((std::istreambuf_iterator<char>(file)), {});
    EXPECT_EQ(drawn, stored);
}

// What a clip leaves of a line is exactly what the whole line has there.
TEST(Drawing, ClipsChangeNoPixelOfALine) {
    std::mt19937 random(1);
    const auto at = [&](int range) { return int(random() % unsigned(range)) - range / 4; };
    for (int i = 0; i < 300; ++i) {
        const CPoint from{at(80), at(80)}, to{at(80), at(80)};
        const CRect clip(5 + int(random() % 10), 5 + int(random() % 10), 20 + int(random() % 15), 20 + int(random() % 15));
        Sheet whole(40, 40), part(40, 40);
        for (Sheet* s : {&whole, &part}) s->Use(CPen(i % 5, 1, kInk));
        Line(whole, from, to);
        part.IntersectClipRect(clip);
        Line(part, from, to);
        part.SelectClipRgn(nullptr);
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 40; ++x)
                ASSERT_EQ(part.GetPixel(x, y), clip.PtInRect({x, y}) ? whole.GetPixel(x, y) : 0xFFFFFF) << i << " at " << x << "," << y;
    }
}

TEST(Drawing, PointsOfAGridLieWhereSinglePixelsWould) {
    const std::vector<int> columns{70, 33, 30, 12, 11, 5, -3, INT32_MIN}, rows{INT32_MIN, -7, 0, 3, 4, 19, 38, 60};
    for (const int mode : {MM_TEXT, MM_ANISOTROPIC}) {
        Sheet together(40, 40), single(40, 40);
        for (Sheet* sheet : {&together, &single}) {
            sheet->ExcludeClipRect({10, 2, 13, 20});
            sheet->SetMapMode(mode);
            sheet->SetViewportExt(2, 1);
            sheet->SetViewportOrg(2, -1);
        }
        DrawPointGrid(together, columns, rows, kInk);
        for (const int x : columns)
            for (const int y : rows) single.SetPixel(x, y, kInk);
        EXPECT_EQ(together.Pixels(), single.Pixels());
        EXPECT_NE(together.Pixels(), Sheet(40, 40).Pixels());
    }
}

TEST(Drawing, InvertedShapesDrawnTwiceLeaveNothing) {
    Sheet sheet(60, 40, 0x123456);
    sheet.Use(CPen(PS_SOLID, 1, 0xABCDEF));
    sheet.SetROP2(R2_XORPEN);
    for (int turn = 0; turn < 2; ++turn) {
        Line(sheet, {3, 5}, {50, 30});
        sheet.Rectangle(10, 10, 30, 11);
        sheet.Rectangle(5, 12, 40, 30);
        sheet.Ellipse(7, 3, 55, 38);
        sheet.DrawFocusRect({2, 2, 31, 17});
        sheet.InvertRect({20, 20, 50, 35});
        sheet.PatBlt(0, 0, 15, 15, PATINVERT);
        if (!turn) { EXPECT_NE(sheet.GetPixel(25, 21), 0x123456u); }
    }
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x) ASSERT_EQ(sheet.GetPixel(x, y), 0x123456u) << x << "," << y;
}

TEST(Drawing, MeasuresTextAsItDrawsIt) {
    LOGFONT description;
    description.lfHeight = -14;
    CFont font(description);
    for (const char* text : {"1234.50", "AVATAR Wave", "fi\tfl", "$INDU"}) {
        Sheet sheet(200, 40);
        sheet.SelectObject(&font);
        sheet.SetBkColor(kFill);
        sheet.TextOut(5, 5, text); // its ground is as wide as the text
        int right = 5, bottom = 5;
        while (right < 200 && sheet.GetPixel(right, 5) != 0xFFFFFF) ++right;
        while (bottom < 40 && sheet.GetPixel(5, bottom) != 0xFFFFFF) ++bottom;
        EXPECT_EQ(sheet.GetTextExtent(text), (CSize{right - 5, bottom - 5})) << text;
        CRect box;
        sheet.DrawText(text, box, DT_CALCRECT | DT_SINGLELINE);
        EXPECT_EQ(box.Size(), sheet.GetTextExtent(text));
    }
    LOGFONT back;
    ASSERT_TRUE(font.GetLogFont(back));
    EXPECT_EQ(back, description);
}

// In a scaled space, as on a printed page, letters grow with everything else, and their measures stay the same.
TEST(Drawing, LettersAreAsLargeAsTheirSpace) {
    LOGFONT description;
    description.lfHeight = -12;
    CFont font(description);
    Sheet plain(200, 40), scaled(2000, 400);
    scaled.SetMapMode(MM_ISOTROPIC);
    scaled.SetWindowExt(200, 40);
    scaled.SetViewportExt(2000, 400);
    TEXTMETRIC before, after;
    for (Sheet* sheet : {&plain, &scaled}) sheet->SelectObject(&font);
    ASSERT_TRUE(plain.GetTextMetrics(before) && scaled.GetTextMetrics(after));
    EXPECT_NEAR(after.tmHeight, before.tmHeight, 1);
    EXPECT_NEAR(after.tmAscent, before.tmAscent, 1);
    EXPECT_NEAR(scaled.GetTextExtent("1234.50").cx, plain.GetTextExtent("1234.50").cx, 4);

    CRect plainBox, scaledBox;
    plain.DrawText("1234.50\nheld", plainBox, DT_CALCRECT);
    scaled.DrawText("1234.50\nheld", scaledBox, DT_CALCRECT);
    EXPECT_NEAR(scaledBox.Width(), plainBox.Width(), 4);
    EXPECT_NEAR(scaledBox.Height(), plainBox.Height(), 2);
}

TEST(Drawing, MovesBlocksOfPixelsInAllDepths) {
    Sheet source(9, 5);
    source.FillSolidRect({2, 1, 7, 4}, kInk);
    source.SetPixel(4, 2, kFill);
    for (int bits : {4, 8, 16, 24, 32}) {
        BITMAPINFO info;
        info.biBitCount = bits;
        ASSERT_EQ(source.GetDIBits(source.Bitmap(), 0, 5, nullptr, info), 1);
        std::vector<uint8_t> rows(info.RowBytes() * 5);
        ASSERT_EQ(source.GetDIBits(source.Bitmap(), 0, 5, rows.data(), info), 5);
        Sheet target(9, 5);
        target.StretchDIBits({0, 0, 9, 5}, {0, 0, 9, 5}, rows.data(), info);
        EXPECT_EQ(target.Pixels(), source.Pixels()) << bits;
    }
    Sheet moved(9, 5);
    moved.BitBlt(0, 0, 9, 5, &source, 0, 0, SRCCOPY);
    moved.BitBlt(1, 1, 8, 4, &moved, 0, 0, SRCCOPY); // onto itself
    EXPECT_EQ(moved.GetPixel(5, 3), kFill);
    EXPECT_EQ(moved.GetPixel(8, 4), 0xFFFFFFu);
    Sheet holes(9, 5, kBack);
    holes.TransparentBlt(0, 0, 9, 5, &source, 0, 0, 9, 5, kInk);
    EXPECT_EQ(holes.GetPixel(2, 1), kBack);
    EXPECT_EQ(holes.GetPixel(4, 2), kFill);
}

TEST(Drawing, RestoresEverything) {
    Sheet sheet(10, 10);
    sheet.SaveDC();
    sheet.SetTextColor(5), sheet.SetBkMode(TRANSPARENT), sheet.SetViewportOrg(3, 3), sheet.IntersectClipRect({0, 0, 2, 2});
    EXPECT_EQ(sheet.GetPixel(4, 4), kNoColor);
    ASSERT_TRUE(sheet.RestoreDC());
    EXPECT_EQ(sheet.GetTextColor(), 0u);
    EXPECT_EQ(sheet.SetBkMode(OPAQUE), OPAQUE);
    CRect box;
    sheet.GetClipBox(box);
    EXPECT_EQ(box, CRect(0, 0, 10, 10));
}

TEST(Drawing, PicturesBesideADialogLeaveItRoom) {
    const std::string file = TestHome::Folder() + "banner.bmp";
    for (const auto& [size, shown] : {std::pair(CSize(300, 200), CSize(300, 200)), {CSize(800, 100), CSize(400, 50)}}) {
        CBitmap picture;
        picture.CreateCompatibleBitmap(size.cx, size.cy);
        ASSERT_TRUE(SavePicture(picture, file, "bmp"));
        EXPECT_EQ(LoadBitmapFile(file, "").Size(), shown);
    }
}

TEST(Drawing, RefusesPicturesWithoutAllTheirRows) {
    const std::string file = TestHome::Folder() + "ground.bmp";
    CBitmap picture;
    picture.CreateCompatibleBitmap(10, 3);
    ASSERT_TRUE(SavePicture(picture, file, "bmp"));
    std::string whole;
    ASSERT_TRUE(ReadWholeFile(file, whole));
    CBitmap loaded;
    EXPECT_TRUE(loaded.LoadFile(file));
    EXPECT_EQ(loaded.Size(), CSize(10, 3));
    for (const size_t length : {whole.size() - 1, size_t(60), size_t(10)}) {
        EXPECT_TRUE(WriteWholeFile(file, whole.substr(0, length)));
        EXPECT_FALSE(CBitmap().LoadFile(file)) << length;
    }
}
