#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/WndTypes.h"
#include "platform/ui/style/Style.h"

#include <gmock/gmock.h>

using testing::Contains;

TEST(Pictures, AreDrawnAtTheWantedSizeInTheColorsOfTheDesktop) {
    for (const bool dark : {true, false}) {
        UsePalette(dark);
        const CBitmap* candle = LoadBitmap("candle", 60);
        ASSERT_TRUE(candle);
        EXPECT_EQ(candle->Size(), (CSize{60, 60}));
        EXPECT_THAT(candle->Image()->pixels, Contains(ToPixel(GetSysColor(COLOR_BTNTEXT))));
        EXPECT_THAT(candle->Image()->pixels, Contains(ToPixel(GetSysColor(COLOR_HIGHLIGHT))));
    }
    EXPECT_EQ(LoadBitmap("link-never")->Size(), (CSize{50, 20}));
    EXPECT_FALSE(LoadBitmap("no-such-picture"));
    EXPECT_FALSE(LoadIcon("no-such-picture"));
}
