// Layouts, pictures and tests of other rooms count on these values wherever there is no desktop to follow.
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/WndTypes.h"

#include <gtest/gtest.h>

TEST(Look, HasFixedColorsWithoutADesktop) {
    const struct {
        std::initializer_list<int> which;
        uint32_t rgb;
    } rows[] = {{{4, 15}, 0xF3F4F6}, {{5, 14, 2}, 0xFFFFFF}, {{7, 8, 9, 18}, 0x1D2329},
                {{12}, 0xDEDFE2},    {{13}, 0x2468D8},       {{3}, 0xEDEEF0},
                {{17}, 0x93969A},    {{19}, 0x61666B},       {{0, 1, 6, 10, 11, 16, 20, 21, 22}, 0xAFB1B4}};
    for (const auto& row : rows)
        for (int which : row.which) EXPECT_EQ(ToPixel(GetSysColor(which)) & 0xFFFFFF, row.rgb) << which;
}
