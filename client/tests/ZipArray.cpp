#include "client/transport/ZipArray.h"

#include "client/transport/BitStream.h"

#include <gtest/gtest.h>

#include <random>

namespace {

template <class T> std::vector<uint8_t> Saved(const T& array) {
    ByteWriter out;
    array.Save(out);
    return out.Release();
}

using Bytes = std::vector<uint8_t>;

} // namespace

TEST(BitStream, PacksTheHighestBitFirst) {
    EXPECT_EQ(BitsNeeded(0), 1u);
    EXPECT_EQ(BitsNeeded(0x80000000), 32u);
    BitWriter out;
    out.Bit(true);
    out.VarBits(5);
    out.Write(32, 0x12345678);
    const Bytes data = out.Release();
    EXPECT_EQ(data, (Bytes{0b10001010, 0b10001001, 0b00011010, 0b00101011, 0b00111100, 0b00000000}));
    BitReader in(data);
    EXPECT_TRUE(in.Bit());
    EXPECT_EQ(in.VarBits(), 5u);
    EXPECT_EQ(in.Read(32), 0x12345678u);
    EXPECT_FALSE(in.bad);
    EXPECT_EQ(in.Read(8), 0u);
    EXPECT_TRUE(in.bad);
}

TEST(ZipArray2, WidensWithItsValues) {
    ZipArray2 array;
    array.SetValue(299, 0);
    EXPECT_EQ(Saved(array), (Bytes{0x82, 0x2C, 0x01}));
    EXPECT_EQ(array.GetMemSize(), 4u);
    array = {};
    array.SetValue(0, 5);
    EXPECT_EQ(array.GetBits(), 3u);
    array.SetValue(2, 9);
    EXPECT_EQ(Saved(array), (Bytes{0x01, 4, 3, 0x50, 0x90}));
    array.SetSignedValue(1, -2);
    EXPECT_EQ(array.GetBits(), 5u);
    EXPECT_EQ(Saved(array), (Bytes{0x41, 5, 3, 0b00101111, 0b10010010}));
    for (const int32_t value : {INT32_MIN, INT32_MAX, -1, 0}) {
        array.SetSignedValue(3, value);
        EXPECT_EQ(array.GetSigned(3), value);
        EXPECT_EQ(array.GetSigned(1), -2);
    }
    array.Truncate(1);
    array.SetSignedValue(4, 1);
    EXPECT_EQ(array.GetSigned(3), 0);
    EXPECT_EQ(array.GetSigned(0), 5);
}

TEST(ZipArray2, RefusesDamagedForms) {
    const Bytes cases[] = {
        {},           {0x83, 1, 2, 3},    {0x84, 0xFF, 0xFF, 0xFF, 0x7F},       {0x01, 0, 1, 0}, {0x01, 33, 1, 0, 0, 0, 0, 0},
        {0x03, 1, 0}, {0x01, 8, 3, 1, 2}, {0x04, 1, 0xFF, 0xFF, 0xFF, 0xFF, 1}, {0x01, 4}};
    for (const Bytes& bytes : cases) {
        ZipArray2 array;
        ByteReader in(bytes);
        EXPECT_FALSE(array.Load(in)) << bytes.size();
        EXPECT_EQ(array.GetNItems(), 0u);
    }
}

TEST(ZipColumn, KeepsWhateverIsStored) {
    std::mt19937 random(7);
    const auto next = [&](int kind, int i) -> int32_t {
        switch (kind) {
        case 0: return 1000 + i / 10;                                             // times
        case 1: return random() % 50 ? int32_t(random() % 5) : int32_t(random()); // few values and outliers
        case 2: return int32_t(random());
        default: return 0;
        }
    };
    for (int kind = 0; kind < 4; ++kind) {
        SCOPED_TRACE(kind);
        std::vector<int32_t> expected;
        ZipArrayDeltaArray deltas;
        ZipArrayDictArray dicts;
        const auto set = [&](uint32_t i, int32_t value) {
            if (i == expected.size()) expected.push_back(value);
            expected[i] = value;
            deltas.SetAt(i, value);
            dicts.SetAt(i, value);
        };
        for (int i = 0; i < 3000; ++i) {
            set(uint32_t(i), next(kind, i));
            if (i % 3 == 0) set(random() % uint32_t(i + 1), next(kind, i));
        }
        const auto check = [&] {
            ASSERT_EQ(deltas.GetNItems(), expected.size());
            ASSERT_EQ(dicts.GetNItems(), expected.size());
            for (uint32_t i = 0; i < expected.size(); ++i) {
                ASSERT_EQ(deltas.GetAt(i), expected[i]) << i;
                ASSERT_EQ(dicts.GetAt(i), expected[i]) << i;
            }
        };
        check();
        const Bytes first = Saved(deltas), second = Saved(dicts);
        ByteReader in1(first), in2(second);
        ASSERT_TRUE(deltas.Load(in1) && dicts.Load(in2));
        EXPECT_EQ(in1.Left() + in2.Left(), 0u);
        check();
        for (size_t cut = 0; cut < second.size(); cut += 97) { // never leads outside memory
            ByteReader half{std::span(second).first(cut)};
            EXPECT_FALSE(ZipArrayDictArray().Load(half));
        }
        expected.resize(1234);
        deltas.Truncate(1234);
        dicts.Truncate(1234);
        for (int i = 0; i < 50; ++i) set(uint32_t(expected.size()), i);
        check();
    }
}

TEST(ZipColumn, BeginsANewRunForAnOutlierAndReplacesAValueThatNobodyElseHas) {
    ZipArrayDeltaArray times;
    for (uint32_t i = 0; i < 100; ++i) times.SetAt(i, 1000 + int32_t(i % 2));
    times.SetAt(100, 900000);
    const Bytes saved = Saved(times);
    EXPECT_EQ((Bytes(saved.begin(), saved.begin() + 9)), (Bytes{2, 0, 0xE8, 3, 0, 0, 0x01, 1, 100}));

    ZipArrayDictArray sizes;
    for (uint32_t i = 0; i < 3; ++i) sizes.SetAt(i, 4 + int32_t(i));
    sizes.SetAt(1, 7);
    EXPECT_EQ(Saved(sizes), (Bytes{1, 0, 0x01, 2, 3, 0b00011000, 0x01, 3, 3, 0b10011111, 0b00000000}));
}
