#include "daskel/tests/DeliveryRig.h"
#include "platform/core/include/Text.h"

#include <benchmark/benchmark.h>

#include <unordered_map>

namespace {

// A trade as the market sends it.
std::vector<uint8_t> Trade(const std::string& symbol) {
    using namespace fields;
    FeedRecord trade('B', symbol, FeedRecord::kTrade);
    trade.AddRawField(NewLast, kFieldCorrection, std::array<uint8_t, kCorrectionSize>{});
    for (const int id : {Last, High, Low, Open, Previous, Change}) trade.Price(id, 10000 + id);
    for (const int id : {Volume, Ticks, LastSize, Conditions}) trade.Whole(id, 100);
    for (const int id : {TradeTime, LastTime}) trade.AddIntField(id, kFieldTime, int32_t(Now()));
    return trade.Text(LastVenue, "NYSE").ToBlock();
}

template <class Work> double SecondsOf(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The twin walks the fields and looks the symbol up. The ratio may be 15.
void LoadAndMerge(benchmark::State& state) {
    DeliveryRig rig;
    std::vector<std::vector<uint8_t>> blocks;
    std::unordered_map<std::string, int> twin;
    for (int64_t n = 0; n < state.range(0); ++n) {
        const std::string symbol = Format("S%dA", n);
        blocks.push_back(Trade(symbol));
        rig.vesk.SubscribeSymbol(symbol, 0);
        twin[symbol] = 0;
    }
    const auto load = [&] {
        for (const auto& block : blocks) rig.db.LoadFlatDB(block, kFromLink);
    };
    const auto walk = [&] {
        for (const auto& block : blocks) {
            FieldCursor cursor{std::span(block).subspan(kBlockHeadSize + kGroupHeadSize)};
            for (TypedField field; cursor.Next(field);)
                if (field.id == fields::Key) ++twin.find(std::string(field.Text()))->second;
        }
    };
    load();
    double loading = 0, walking = 0;
    for (auto _ : state) {
        loading += SecondsOf(load);
        walking += SecondsOf(walk);
    }
    state.counters["ratio"] = loading / walking;
    state.counters["ns_a_trade"] = loading * 1e9 / double(state.iterations()) / double(blocks.size());
    state.counters["records"] = rig.db.Count(kStock);
}
BENCHMARK(LoadAndMerge)->Arg(100)->Arg(100000);

} // namespace
