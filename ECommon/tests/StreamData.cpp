#include "ECommon/StreamData.h"

#include "platform/core/include/SuiteFolder.h"

#include <gtest/gtest.h>

#include <functional>

static std::string Path() { return TempFolder() + "stream.dat"; } // the test's own, once there is one

static std::string Written(const std::function<void(StreamData&)>& fill) {
    StreamData out;
    EXPECT_TRUE(out.Open(Path(), true));
    EXPECT_EQ(out.OpenBlock(), 1);
    fill(out);
    EXPECT_TRUE(out.Commit());
    std::string bytes;
    EXPECT_TRUE(ReadWholeFile(Path(), bytes));
    return bytes;
}

static std::string Bytes(std::initializer_list<int> bytes) { return {bytes.begin(), bytes.end()}; }

TEST(StreamData, KeepsTheFileFormat) {
    EXPECT_EQ(Written([](StreamData& out) {
                  out.PutLong(100);
                  out.PutString("AB");
                  out.PutDouble(1.5);
              }),
              Bytes({1, 0, 0xB8, 22, 0, 0, 0, 2, 100, 0, 0, 0, 1, 3, 0, 8, 3, 'A', 'B', 0, 4, 0, 0, 0, 0, 0, 0, 0xF8, 0x3F}));
    EXPECT_EQ(Written([](StreamData& out) {
                  out.PutLong(100);
                  out.OpenBlock();
                  const int16_t words[] = {-2, 7};
                  out.PutShort(words, 2);
              }),
              Bytes({1, 0, 0xB8, 16, 0, 0, 0, 2, 100, 0, 0, 0, 0xB8, 6, 0, 0, 0, 9, 2, 0xFE, 0xFF, 7, 0}));
    EXPECT_EQ(Written([](StreamData& out) { out.PutString(""); }), Bytes({1, 0, 0xB8, 5, 0, 0, 0, 1, 1, 0, 0, 0}));
    for (const auto& [count, header] : {std::pair(0, 2), {255, 2}, {256, 3}, {65535, 3}, {65536, 5}}) {
        const std::string values(size_t(count), 'x');
        EXPECT_EQ(Written([&](StreamData& out) { out.PutChar(values.data(), uint32_t(count)); }).size(), 7 + size_t(header + count))
            << count;
    }
}

TEST(StreamData, ConvertsAndGivesDefaults) {
    Written([](StreamData& out) {
        const int16_t words[] = {-2, 3, 4};
        out.PutShort(words, 3);
        out.PutLong(0x12345678);
        out.PutLong(-1);
        out.PutDouble(2.9);
        out.PutDouble(-2.9);
        const int32_t five[] = {1, 2, 3, 4, 5};
        out.PutLong(five, 5);
        out.PutString(std::string(40000, 'x'));
        out.PutByte(7);
    });
    StreamData in;
    ASSERT_TRUE(in.Open(Path(), false));
    ASSERT_EQ(in.OpenBlock(), 1);
    int32_t longs[5];
    in.GetLong(longs, 5, 9);
    EXPECT_EQ(std::vector<int32_t>(longs, longs + 5), (std::vector<int32_t>{65534, 3, 4, 9, 9}));
    EXPECT_EQ(in.GetShort(), 0x5678);
    EXPECT_EQ(in.GetDouble(), 4294967295.0);
    EXPECT_EQ(in.GetLong(), 2);
    EXPECT_EQ(in.GetLong(), -2);
    in.GetLong(longs, 2);
    EXPECT_EQ(longs[1], 2);
    EXPECT_EQ(in.GetString().size(), 32766u);
    EXPECT_EQ(in.GetByte(), 7);
    EXPECT_EQ(in.BytesLeft(), 0u);
    EXPECT_EQ(in.GetLong(42), 42);
    EXPECT_EQ(in.OpenBlock(), 0); // nothing is left: defaults, and it still closes
    EXPECT_EQ(in.GetLong(43), 43);
    EXPECT_TRUE(in.CloseBlock());
    EXPECT_TRUE(in.CloseBlock());
    EXPECT_FALSE(in.CloseBlock());
}

TEST(StreamData, SkipsWhatItsReaderDoesNotKnow) {
    Written([](StreamData& out) {
        for (int i = 1; i <= 3; ++i) {
            const int block = out.OpenBlock();
            out.PutLong(i);
            out.PutString("newer");
            out.OpenBlock();
            out.PutLong(99);
            out.CloseBlock(block); // the inner one too
        }
        out.PutLong(4);
    });
    StreamData in;
    ASSERT_TRUE(in.Open(Path(), false));
    in.OpenBlock();
    for (int i = 1; i <= 3; ++i) {
        EXPECT_NE(in.OpenBlock(), 0);
        EXPECT_EQ(in.GetLong(), i);
        in.CloseBlock();
    }
    EXPECT_EQ(in.OpenBlock(), 0); // an element, no block
    in.CloseBlock();
    EXPECT_EQ(in.BytesLeft(), 0u);
}

TEST(StreamData, BearsDamagedFiles) {
    const std::string whole = Written([](StreamData& out) {
        out.PutString("some text");
        out.OpenBlock();
        const double values[] = {1, 2, 3};
        out.PutDouble(values, 3);
        out.CloseBlock();
        out.PutLong(5);
    });
    for (size_t i = 0; i < whole.size(); ++i) {
        for (int change : {-1, 0xFF, 0x00, 0x7F}) {
            std::string bytes = whole;
            if (change < 0)
                bytes.resize(i); // cut off
            else
                bytes[i] = char(change);
            ASSERT_TRUE(WriteWholeFile(Path(), bytes));
            StreamData in;
            EXPECT_TRUE(in.Open(Path(), false));
            in.OpenBlock();
            in.GetString();
            in.OpenBlock();
            double values[3];
            in.GetDouble(values, 3);
            in.CloseBlock();
            for (int rounds = 0; in.BytesLeft(); ++rounds) {
                ASSERT_LT(rounds, 100);
                in.GetLong();
            }
        }
    }
}

TEST(StreamData, LeavesTheOldFileUntilTheNewOneIsComplete) {
    const std::string old = Written([](StreamData& out) { out.PutLong(1); });
    {
        StreamData out;
        ASSERT_TRUE(out.Open(Path(), true));
        out.OpenBlock();
        out.PutLong(2);
    }
    std::string bytes;
    EXPECT_TRUE(ReadWholeFile(Path(), bytes));
    EXPECT_EQ(bytes, old);
    StreamData out;
    EXPECT_FALSE(out.Open(TempFolder() + "missing/stream.dat", true));
    EXPECT_FALSE(out.Open(TempFolder() + "missing/stream.dat", false));
}
