#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/PointGrid.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

namespace {

constexpr COLORREF kInk = 0x102030, kGround = 0xFFFFFF;

std::shared_ptr<PixelImage> Drawn(int scale, const std::function<void(CDC&)>& draw) {
    auto image = std::make_shared<PixelImage>();
    image->Make({60, 30}, scale, ToPixel(kGround));
    CImageDC dc(image);
    draw(dc);
    return image;
}

void Line(CDC& dc, CPen pen, std::initializer_list<CPoint> points) {
    CPen* old = dc.SelectObject(&pen);
    dc.MoveTo(*points.begin());
    for (const CPoint& point : std::span(points).subspan(1)) dc.LineTo(point);
    dc.SelectObject(old);
}

} // namespace

TEST(Density, UprightFiguresAreThoseOfScaleOneEnlarged) {
    const CPen thin(PS_SOLID, 1, kInk);
    const std::pair<const char*, std::function<void(CDC&)>> figures[] = {
        {"all four directions",
         [&](CDC& dc) {
             Line(dc, thin, {{3, 3}, {20, 3}, {20, 12}, {8, 12}, {8, 6}});
         }},
        {"a dot",
         [&](CDC& dc) {
             Line(dc, thin, {{3, 3}, {3, 3}});
         }},
        {"dashes around a corner",
         [](CDC& dc) {
             Line(dc, CPen(PS_DASHDOT, 1, kInk), {{55, 25}, {2, 25}, {2, 1}});
         }},
        {"far ends",
         [&](CDC& dc) {
             Line(dc, thin, {{INT32_MAX, 4}, {INT32_MIN, 4}});
         }},
        {"a wide line's middle",
         [](CDC& dc) {
             Line(dc, CPen(PS_SOLID, 3, kInk), {{-9, 9}, {99, 9}});
         }},
        {"a clipped rectangle",
         [](CDC& dc) {
             dc.IntersectClipRect({5, 0, 30, 9}), dc.Rectangle(2, 2, 20, 20);
         }},
        {"a pattern, inverted",
         [](CDC& dc) {
             dc.DrawFocusRect({3, 4, 30, 21});
         }},
        {"points of a grid",
         [](CDC& dc) {
             dc.IntersectClipRect({3, 4, 41, 21}), DrawPointGrid(dc, std::array{40, 41, 7, 3, -2}, std::array{-1, 4, 9, 20, 21}, kInk);
         }},
        {"a block moved", [](CDC& dc) { dc.SetPixel(2, 3, kInk), dc.BitBlt(7, 9, 5, 5, &dc, 0, 0, SRCCOPY); }},
        {"a pixel read back", [](CDC& dc) { dc.SetPixel(9, 7, kInk), dc.SetPixel(1, 1, dc.GetPixel(9, 7)); }},
    };
    for (const auto& [name, draw] : figures)
        for (const int scale : {2, 3})
            EXPECT_TRUE(Drawn(scale, draw)->pixels == AtScale(Drawn(1, draw), scale)->pixels) << name << " " << scale;
}

TEST(Density, ASlantedLineInvertsEachOfItsPixelsOnce) {
    const auto draw = [](int rop2) {
        return Drawn(2, [rop2](CDC& dc) {
            dc.SetROP2(rop2);
            Line(dc, CPen(PS_SOLID, 1, 0), {{1, 2}, {50, 21}});
        });
    };
    EXPECT_TRUE(draw(R2_NOT)->pixels == draw(R2_COPYPEN)->pixels);
}

TEST(Density, APartOfAnEllipseFollowsItToThePixel) {
    for (const int style : {PS_SOLID, PS_DOT}) {
        const auto arc = Drawn(2, [style](CDC& dc) {
            CPen pen(style, 1, kInk);
            const CSelect select(dc, pen);
            dc.Arc({5, 3, 55, 27}, {999, 15}, {-999, 15});
        });
        double farthest = 0;
        for (int y = 0; y < arc->height; ++y)
            for (int x = 0; x < arc->width; ++x) {
                if (arc->Row(y)[x] == ToPixel(kGround)) continue;
                const double dx = (x - 59.5) / 49, dy = (y - 29.5) / 23, radius = std::hypot(dx, dy);
                farthest = std::max(farthest, std::abs(radius - 1) * radius / std::hypot(dx / 49, dy / 23));
            }
        EXPECT_GT(farthest, 0);
        EXPECT_LT(farthest, 1.5) << style;
    }
}

TEST(Density, LettersAreFinerAndStandWhereTheyWereMeasured) {
    int width = 0;
    const auto draw = [&](CDC& dc) {
        dc.TextOut(2, 2, "1047.25");
        width = dc.GetTextExtent("1047.25").cx;
    };
    const auto dense = Drawn(2, draw);
    EXPECT_FALSE(dense->pixels == AtScale(Drawn(1, draw), 2)->pixels);
    int rightmost = 0;
    for (int y = 0; y < dense->height; ++y)
        for (int x = 0; x < dense->width; ++x)
            if (dense->Row(y)[x] != ToPixel(kGround)) rightmost = std::max(rightmost, x);
    EXPECT_NEAR(rightmost, 2 * (2 + width), 4);
}
