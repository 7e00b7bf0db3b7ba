// A depth message of one record, from the feed to the listener, in books of few and of many rows a side.
#include "outside/tolbrin/BookRecords.h"
#include "platform/core/include/Bytes.h"
#include "quillmod/depth/MarketDepthMgr.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <benchmark/benchmark.h>

namespace {

struct BookListener : IMarketDepthListener {
    void OnMarketDepthUpdate(IMarketDepth*) override { ++updates; }
    int64_t updates = 0;
};

std::string Order(char side, int number, uint32_t size) {
    constexpr tolbrin::BookRecord kAt = tolbrin::kTotalViewRecord;
    std::string message(size_t(kAt.headSize + kAt.size), '\0');
    char* record = &message[size_t(kAt.headSize)];
    record[kAt.side] = side;
    std::to_string(number).copy(record + kAt.participant, size_t(kAt.participantWidth));
    PutDoubleLe(record + kAt.price, 50 + number / 20 * 0.01);
    Put32le(record + kAt.amount, size);
    return message;
}

void DepthMessageOfOneRecord(benchmark::State& state) {
    FakeTolbrin tolbrin;
    BookListener listener;
    CInternalManager manager;
    manager.SetIntSetting(kSettingFeedMask, kFeedQuotes | kFeedDepth);
    manager.Start("user", "secret", 1, 0);
    manager.SubscribeMarketDepth("XYZ", &listener, Quillmod::kLevel2);
    const std::string quote = FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "B@@@@H").Text(35, "NYSE").Double(19, 10).End().Data();
    manager.GetQuoteMgr()->OnMessage(28, 0, "", 0, quote.data(), int(quote.size()));
    const auto play = [&](const std::string& message) {
        manager.GetMarketDepthMgr()->OnMessage(tolbrin::kTotalViewRecord.kind, 0, "XYZ", 3, message.data(), int(message.size()));
    };
    const int rows = int(state.range(0));
    for (int number = 0; number < rows; ++number)
        for (const char side : {'B', 'A'}) play(Order(side, number, 100));
    std::vector<std::string> changes;
    for (int i = 0; i < 4099; ++i) changes.push_back(Order("BA"[i % 2], i * 37 % rows, uint32_t(100 + i % 13)));

    size_t next = 0;
    for (auto _ : state) play(changes[next++ % changes.size()]);
    if (listener.updates < state.iterations()) state.SkipWithError("the listener has not heard every change");
}

} // namespace

BENCHMARK(DepthMessageOfOneRecord)->Arg(100)->Arg(1000);
