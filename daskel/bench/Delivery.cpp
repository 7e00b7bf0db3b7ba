// Fan-out beside a bare loop of send(), a DDE tick with few and with many links, and the longest slice of the disk tasks.
#include "daskel/tasks/DiskRecord.h"
#include "daskel/tests/DeliveryRig.h"
#include "platform/core/include/Text.h"

#include <benchmark/benchmark.h>

namespace {

using Clock = std::chrono::steady_clock;
constexpr int kClients = 100;

template <class Work> double Seconds(Work work) {
    const auto start = Clock::now();
    work();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// The arguments: whether the clients are remote, and so get coded blocks; how many clients of other symbols there are.
void TradeToHundredClients(benchmark::State& state) {
    DeliveryRig rig;
    if (state.range(0)) rig.TreatAllClientsAsRemote();
    std::vector<std::unique_ptr<RecordClient>> clients;
    std::vector<CDkSockSv*> sockets;
    for (int i = 0; i < kClients + state.range(1); ++i) {
        const std::string user = Format("user%d", i);
        rig.users.AddUserLine(user + ",word,,,,,,2,1|");
        clients.push_back(rig.Connect({i < kClients ? "IBM" : Format("S%dA", i)}, {.program = user, .user = user, .password = "word"}));
        for (const auto& [name, client] : rig.server.AllClients())
            if (i < kClients && client->Program() == user) sockets.push_back(client.get());
    }

    const std::vector<uint8_t> trade = StockTrade("IBM", 10050).Price(fields::High, 10100).Whole(fields::Volume, 12000).ToBlock();
    std::array<uint8_t, 4096> bytes;
    int length = 0;
    const auto read = [&] {
        for (int i = 0; i < kClients; ++i) length = clients[size_t(i)]->Socket().Receive(bytes.data(), int(bytes.size()));
    };
    double delivery = 0, bare = 0;
    for (auto _ : state) {
        const double once = Seconds([&] { rig.db.LoadFlatDB(trade, kFromLink); });
        read();
        bare += Seconds([&] {
            for (CDkSockSv* socket : sockets) benchmark::DoNotOptimize(socket->Send(bytes.data(), length));
        });
        read();
        delivery += once;
        state.SetIterationTime(once);
    }
    if (rig.server.totals.recordsSent < state.iterations() || length <= 0) state.SkipWithError("the trades did not arrive");
    state.counters["timesBareSend"] = delivery / bare;
}
BENCHMARK(TradeToHundredClients)->Args({0, 0})->Args({1, 0})->Args({0, 300})->UseManualTime()->Iterations(2000);

// The arguments: the links, and the names that change between two ticks.
void DdeTick(benchmark::State& state) {
    DeliveryRig rig;
    CDDE dde(rig.delivery, "daskel");
    const HCONV conversation = DdeConnect("daskel", "Last");
    int64_t values = 0, expected = 0;
    for (int i = 0; i < state.range(0); ++i) DdeAdvise(conversation, Format("S%dA", i), CF_TEXT, [&](const std::string&) { ++values; });
    for (auto _ : state) {
        for (int i = 0; i < state.range(1); ++i) StockTrade(Format("S%dA", i), int32_t(++expected)).Load();
        state.SetIterationTime(Seconds([&] {
            dde.PostPendingAdvises();
            dde.ServeListTopics();
        }));
        if (!PumpFor(DeliveryRig::kPatience, [&] { return values == expected; })) state.SkipWithError("values were lost");
        DdeRequest(conversation, "S0A"); // its answer comes behind the server's reading of all confirmations
    }
    DdeDisconnect(conversation);
}
BENCHMARK(DdeTick)->Args({10, 10})->Args({2000, 10})->Args({2000, 100})->Args({2000, 0})->UseManualTime()->Iterations(300);

void LongestDiskSlice(benchmark::State& state) {
    constexpr int kRecords = 100000;
    DeliveryRig rig;
    for (int i = 0; i < kRecords; ++i) {
        rig.vesk.SubscribeSymbol(Format("S%dA", i), 0);
        StockTrade(Format("S%dA", i), 10050).Load();
    }
    const std::pair<const char*, DiskTask> steps[] = {
        {"saveSymbols", DiskTask::SaveSymbols}, {"save", DiskTask::SaveDatabase},           {"newDay", DiskTask::NewDay},
        {"erase", DiskTask::EraseDatabase},     {"removeSymbols", DiskTask::RemoveSymbols}, {"loadSymbols", DiskTask::LoadSymbols},
        {"load", DiskTask::LoadDatabase}};
    TaskHost host;
    DiskTaskQueue tasks({rig.db, rig.vesk, host});
    for (auto _ : state)
        for (const auto& [name, task] : steps) {
            double longest = 0;
            for (tasks.QueueTask(task); !tasks.IsEmpty();) longest = std::max(longest, Seconds([&] { tasks.RunSlice(); }));
            state.counters[std::string(name) + "Ms"] = longest * 1000;
        }
    if (rig.db.Count(kStock) != kRecords) state.SkipWithError("records were lost");
}
BENCHMARK(LongestDiskSlice)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
