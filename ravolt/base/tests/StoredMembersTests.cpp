#include "ravolt/base/StoredMembers.h"

#include "platform/core/include/SuiteFolder.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/StreamBlock.h"

#include <gtest/gtest.h>

namespace {

struct Band {
    int length = 20;
    COLORREF color = 0xFFFFFFFF;
    double upper = 10, lower = 5;
    bool hidden = true;
    std::string name = "band";
    bool operator==(const Band&) const = default;
};

std::vector<StoredMember> Members() {
    return {{{5, 1}, &Band::name},
            {1, &Band::length},
            {2, &Band::upper, 7.5},
            {{3, 1}, &Band::hidden, 0},
            {{3, 2, 1}, &Band::lower, Fallback::Like(&Band::upper)},
            {4, {}},
            {6, &Band::color}};
}

StreamData& Written(StreamData& in, const std::function<void(StreamData&)>& write) {
    const std::string path = TempFolder() + "members";
    StreamData out;
    EXPECT_TRUE(out.Open(path, true));
    write(out);
    EXPECT_TRUE(out.Commit() && in.Open(path, false));
    return in;
}

} // namespace

TEST(StoredMembers, LieInTheOrderAndTheBlocksOfTheirPlaces) {
    const Band band{-3, 0x123456, 1.5, 2.5, false, "other"};
    const auto write = [&](StreamData& out) { StoredMembers(Members()).Write(out, &band); };
    StreamData in;
    const StreamBlock whole(Written(in, write));
    EXPECT_EQ(in.GetLong(), -3);
    EXPECT_EQ(in.GetDouble(), 1.5);
    {
        const StreamBlock third(in);
        EXPECT_EQ(in.GetLong(9), 0);
        const StreamBlock inner(in);
        EXPECT_EQ(in.GetDouble(), 2.5);
    }
    EXPECT_TRUE(StreamBlock(in) && !in.BytesLeft());
    EXPECT_EQ((StreamBlock(in), in.GetString()), "other");
    EXPECT_EQ(in.GetDWord(), 0x123456u);

    StreamData again;
    Band read;
    StoredMembers(Members()).Read(Written(again, write), &read);
    EXPECT_EQ(read, band);
}

TEST(StoredMembers, TakeTheirFallbacksWhereTheBlockEnds) {
    StreamData in;
    const StreamBlock file(Written(in, [](StreamData& out) {
        const StreamBlock outer(out), band(out);
        out.PutLong(8);
    }));
    Band shorter, missing, skipped;
    StoredMembers(Members()).Read(in, &shorter);
    StoredMembers(Members()).Read(in, &missing);
    StoredMembers(Members(), StoredMembers::MissingBlock::kChangeNothing).Read(in, &skipped);
    EXPECT_EQ(shorter, (Band{8, 0xFFFFFFFF, 7.5, 7.5, false, "band"}));
    EXPECT_EQ(missing, (Band{20, 0xFFFFFFFF, 7.5, 7.5, false, "band"}));
    EXPECT_EQ(skipped, Band());
}

TEST(ReadableColor, ChangesOnlyFactoryColours) {
    constexpr COLORREF kDark = 0x1C1815, kWhite = 0xFFFFFF, kBlue = 0xFF0000, kYellow = 0x00FFFF;
    EXPECT_NEAR(ContrastRatio(0, kWhite), 21, 1e-9);
    for (const auto& [color, ground] : {std::pair{kBlue, kDark}, {0, kDark}, {kYellow, kWhite}, {0x00C0FF, kWhite}}) {
        EXPECT_GE(ContrastRatio(AdaptFactoryColor(color, color, ground), ground), 3);
        EXPECT_EQ(AdaptFactoryColor(color, color ^ 1, ground), color);
    }
    EXPECT_EQ(ScreenShade(kBlue, kWhite), RGB(0x2F, 0x62, 0xCF));
    EXPECT_EQ(ScreenShade(RGB(0, 0, 127), kDark), RGB(0x95, 0xA8, 0xF2));
    const COLORREF lighter = ReadableOn(kDark, kBlue);
    EXPECT_TRUE(GetBValue(lighter) == 255 && GetRValue(lighter) == GetGValue(lighter));
    EXPECT_EQ(ReadableOn(kWhite, kBlue), kBlue);
    EXPECT_TRUE(TextOnBlock(kBlue) == kWhite && TextOnBlock(lighter) == kWhite && TextOnBlock(kYellow) == 0);
    EXPECT_EQ(AdaptFactoryColor(0xFFFFFFFF, 0xFFFFFFFF, kWhite), 0xFFFFFFFF);
}
