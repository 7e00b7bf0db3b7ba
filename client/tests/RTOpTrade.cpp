#include "client/transport/RTOpTrade.h"

#include "client/refdata/BASFilter.h"
#include "client/transport/ESummaryArray.h"

#include <gtest/gtest.h>

#include <random>

namespace {

ETrade Trade(uint32_t minute, int32_t price, uint32_t size, uint16_t flags = 0x8000) { return {minute, 0, 12, flags, 0, 0, price, size}; }

std::vector<uint8_t> Saved(const auto& store) {
    ByteWriter out;
    store.Save(out);
    return out.Release();
}

std::string Records(const RTOpTrade& store) {
    std::string text;
    for (int32_t i = 0; i < store.GetNItems(); ++i)
        text +=
            std::to_string(store.GetMinutes(i)) + ":" + std::to_string(store.GetPrice(i)) + "x" + std::to_string(store.GetSize(i)) + " ";
    return text;
}

} // namespace

TEST(RTOpTradeC, KeepsEveryFieldOfEveryTrade) {
    std::mt19937 random(3);
    RTOpTradeC store;
    std::vector<ETrade> trades;
    for (uint32_t i = 0; i < 2000; ++i)
        trades.push_back({1000 + i / 20, uint8_t(random() % 60), uint8_t(11 + random() % 3), uint16_t(random() % 4 ? 0x8100 : random()),
                          uint32_t(random() % 256), uint32_t(random() % 200), int32_t(random() % 300),
                          uint32_t(random() % 2 ? 100 : random())});
    for (const ETrade& trade : trades) store.AddRecord(trade);
    const std::vector<uint8_t> bytes = Saved(store);
    const std::unique_ptr<RTOpTrade> loaded = RTOpTrade::Make(RTOpTrade::Trades);
    ASSERT_TRUE(loaded->LoadFromBuffer({bytes, {}, {}}));
    ASSERT_EQ(loaded->GetNItems(), 2000);
    for (size_t i = 0; i < trades.size(); ++i) ASSERT_EQ(loaded->GetRecord(int32_t(i)), trades[i]);
    EXPECT_EQ(loaded->GetFirstETime(), trades.front().GetETime());
    EXPECT_EQ(loaded->GetLastETime(), trades.back().GetETime());

    // A block from outside may be anything.
    for (int i = 0; i < 3000; ++i) {
        std::vector<uint8_t> damaged = bytes;
        damaged[random() % 400] = uint8_t(random());
        damaged.resize(damaged.size() - random() % 3);
        if (!loaded->LoadFromBuffer({damaged, {}, {}})) {
            EXPECT_EQ(loaded->GetNItems(), 0);
            continue;
        }
        for (int32_t record = 0; record < std::min(loaded->GetNItems(), 100); ++record) loaded->GetRecord(record);
    }
    std::vector<uint8_t> other = bytes;
    other[0] = 3;
    EXPECT_FALSE(loaded->LoadFromBuffer({other, {}, {}}));
}

TEST(RTOpTradeC, CopiesWhatAFilterLetsThrough) {
    RTOpTradeC source, target;
    for (uint32_t i = 0; i < 10; ++i) source.AddRecord(Trade(100 + i, 1000, 100 * i));
    BASFilter filter;
    filter.MinVolume = 300;
    target.AddRange(source, 2, 6, &filter);
    EXPECT_EQ(Records(target), "103:1000x300 104:1000x400 105:1000x500 106:1000x600 ");
    target.AddRange(source, 9);
    EXPECT_EQ(target.GetNItems(), 5);
}

TEST(RTOpTraceC, ThinsTheTradesOfAMinute) {
    const struct {
        const char* what;
        std::vector<ETrade> trades;
        const char* records;
    } cases[] = {
        {"one price", {Trade(1, 5, 10), Trade(1, 5, 20), Trade(1, 5, 30)}, "1:5x60 "},
        {"first, high, low, last", {Trade(1, 10, 1), Trade(1, 12, 1), Trade(1, 9, 1), Trade(1, 11, 1)}, "1:10x0 1:12x0 1:9x0 1:11x4 "},
        {"ends at its low", {Trade(1, 10, 1), Trade(1, 12, 1), Trade(1, 9, 1), Trade(1, 9, 1)}, "1:10x0 1:12x0 1:9x4 "},
        {"begins at its high", {Trade(1, 12, 1), Trade(1, 9, 1), Trade(1, 10, 1)}, "1:12x0 1:9x0 1:10x3 "},
        {"two minutes", {Trade(1, 5, 1), Trade(2, 6, 2)}, "1:5x1 2:6x2 "},
        {"quotes don't count", {Trade(1, 5, 1), Trade(1, 99, 7, 0x8001)}, "1:5x1 "},
        {"kept ones stand beside", {Trade(1, 5, 1), Trade(1, 99, 7, 0x8800), Trade(1, 5, 2)}, "1:5x3 1:99x0 "},
    };
    for (const auto& test : cases) {
        RTOpTraceC store;
        const int32_t end = store.BuildTrace(test.trades, 0);
        EXPECT_EQ(end, store.GetNItems());
        EXPECT_EQ(Records(store), test.records) << test.what;
    }
}

TEST(RTOpTraceC, MergesTheMinuteThatTwoStoresShare) {
    RTOpTraceC store, later;
    store.BuildTrace(std::vector{Trade(1, 5, 1), Trade(2, 10, 1), Trade(2, 12, 1), Trade(2, 9, 1), Trade(2, 11, 1)}, 0);
    later.BuildTrace(std::vector{Trade(2, 20, 5), Trade(3, 7, 2)}, 0);
    store.AddRange(later);
    EXPECT_EQ(Records(store), "1:5x1 2:10x0 2:9x0 2:20x9 3:7x2 ");
    EXPECT_EQ(store.GetLastETime(), ETime(3 * ETime::kMinute));
    const std::vector<uint8_t> bytes = Saved(store);
    RTOpTraceC loaded;
    ASSERT_TRUE(loaded.LoadFromBuffer({bytes, 30, 90}));
    EXPECT_EQ(Records(loaded), Records(store));
    EXPECT_EQ(loaded.GetFirstETime(), ETime(30));
}

TEST(ESummaryArray, MergesBlocksByDay) {
    const auto array = [](std::initializer_list<std::array<int, 3>> days) { // date, last, volume
        ESummaryArray result;
        for (const auto& [date, last, volume] : days) {
            const int32_t i = result.AddDay(uint32_t(date), 12);
            result.SetValue(i, ESummaryArray::Trade, last);
            if (volume) result.SetValue(i, ESummaryArray::Volume, volume);
        }
        return result;
    };
    ESummaryArray all = array({{10, 100, 5}, {12, 120, 6}, {13, 130, 7}});
    all.Merge(array({{9, 90, 4}, {12, 125, 0}, {14, 140, 8}}));
    const std::vector<uint8_t> bytes = Saved(all);
    ESummaryArray loaded;
    ByteReader in(bytes);
    ASSERT_TRUE(loaded.Load(in));
    std::string text;
    for (int32_t i = 0; i < loaded.GetNItems(); ++i) {
        int32_t last = 0, volume = 0;
        EXPECT_TRUE(loaded.GetValue(i, ESummaryArray::Trade, &last));
        EXPECT_TRUE(loaded.GetValue(i, ESummaryArray::Volume, &volume));
        EXPECT_FALSE(loaded.GetValue(i, ESummaryArray::Open, &last));
        text += std::to_string(loaded.GetDate(i)) + ":" + std::to_string(last) + "x" + std::to_string(volume) + " ";
    }
    EXPECT_EQ(text, "9:90x4 10:100x5 12:125x6 13:130x7 14:140x8 ");
    for (size_t cut = 0; cut < bytes.size(); ++cut) {
        ByteReader half{std::span(bytes).first(cut)};
        EXPECT_FALSE(loaded.Load(half));
        EXPECT_EQ(loaded.GetNItems(), 0);
    }
}
