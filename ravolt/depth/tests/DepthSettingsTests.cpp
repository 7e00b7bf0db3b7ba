#include "ravolt/base/StreamBlock.h"
#include "ravolt/depth/DepthSettings.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

namespace {

std::string Path() { return TestHome::Folder() + "layout.MD"; }

void Write(const std::function<void(StreamData&)>& write) {
    StreamData stream;
    ASSERT_TRUE(stream.Open(Path(), true));
    write(stream);
    ASSERT_TRUE(stream.Commit());
}

bool Read(DepthSettings& settings, std::string* expression = nullptr) {
    StreamData stream;
    std::string ignored;
    return stream.Open(Path(), false) && settings.Load(stream, expression ? *expression : ignored, [] {});
}

DepthSettings Unusual() {
    DepthSettings settings{.link = {kLinkAlways},
                           .showQuote = false,
                           .traditional = false,
                           .sortByTime = true,
                           .showStaling = false,
                           .forceDecimals = true,
                           .decimals = 4,
                           .pairMode = 2,
                           .trackers = {{"HRPL", 1, 2}, {"hrpl", 3, 4}}};
    settings.font.lfHeight = -20;
    settings.colors.third = 0x123456;
    std::swap(settings.columns.ask[1], settings.columns.ask[4]);
    settings.SetVisible(DepthField::Size, false);
    return settings;
}

auto Values(const DepthSettings& s) {
    return std::tie(s.link.m_nSymbolLink, s.font.lfHeight, s.showQuote, s.showMeter, s.traditional, s.sortByTime, s.showStaling,
                    s.forceDecimals, s.decimals, s.pairMode, s.colors, s.columns, s.trackers);
}

} // namespace

TEST(DepthSettings, ComeBackAsTheyWereAndTrackersOnlyOnce) {
    const DepthSettings saved = Unusual();
    Write([&](StreamData& stream) { saved.Save(stream, "NASDAQ:BUSY", [&] { stream.PutLong(7); }); });
    DepthSettings loaded;
    std::string expression;
    for (int time = 0; time < 2; ++time) ASSERT_TRUE(Read(loaded, &expression));
    EXPECT_TRUE(Values(loaded) == Values(saved));
    EXPECT_EQ(expression, "NASDAQ:BUSY");
}

TEST(DepthSettings, ACutOrForeignFileChangesNothing) {
    Write([](StreamData& stream) { Unusual().Save(stream, "", [] {}); });
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(Path(), bytes));
    const auto expectRefused = [] {
        DepthSettings loaded;
        EXPECT_FALSE(Read(loaded));
        loaded.link = {};
        EXPECT_TRUE(Values(loaded) == Values(DepthSettings()));
    };
    for (size_t length = 0; length < bytes.size(); length += 7) {
        ASSERT_TRUE(WriteWholeFile(Path(), bytes.substr(0, length)));
        expectRefused();
    }
    Write([](StreamData& stream) {
        for (int block = 0; block < 2; ++block) {
            const StreamBlock other(stream);
            for (int i = 0; i < 60; ++i) stream.PutLong(100 + i);
            const StreamBlock inner(stream);
        }
    });
    expectRefused();
}

TEST(DepthSettings, AnOldRecordShowsAllColumnsAndWhatIsImpossibleGetsItsDefault) {
    Write([](StreamData& stream) {
        StreamBlock{stream};
        const StreamBlock state(stream);
        stream.PutShort(int16_t(100));
        stream.PutLong(0);
        const LOGFONT font{.lfHeight = INT32_MAX};
        stream.PutChar(reinterpret_cast<const char*>(&font), sizeof font);
        for (int i = 0; i < 4 + 9; ++i) stream.PutLong(1);
        for (const int field : {0, 1, 2, 3, 5, 1, 1, 4, 99, -7}) stream.PutShort(int16_t(field));
        stream.PutLong(-5); // trackers
        const StreamBlock pane(stream);
    });
    DepthSettings loaded = Unusual();
    ASSERT_TRUE(Read(loaded));
    EXPECT_EQ(loaded.columns.bid[0].field, DepthField::Time);
    EXPECT_EQ(loaded.columns.ask, kFactoryDepthColumns);
    EXPECT_TRUE(loaded.IsVisible(DepthField::Size));
    EXPECT_LE(loaded.font.lfHeight, 200);
    EXPECT_EQ(loaded.trackers.size(), 2u);
    EXPECT_FALSE(loaded.sortByTime || loaded.forceDecimals || loaded.pairMode || loaded.showStaling);
}
