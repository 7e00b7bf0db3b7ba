// What the program costs a host, beside the direct road: argument 0 is that road, 1 the one through the program.
#include "daskel/program/tests/QuoteHost.h"
#include "outside/marketline/Dialer.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"

#include <benchmark/benchmark.h>
#include <ctime>
#include <set>

namespace {

constexpr DWORD kPatience = 20000;

// The market sends to each client in its own rhythm, so the moment of a trade is known only to a server of one's own.
void TradeToHost(benchmark::State& state) {
    InstallSampleSuite();
    CStreamListener listener;
    if (!listener.Listen(0)) return state.SkipWithError("no port");
    const std::string server = Format("127.0.0.1:%d", listener.Port());
    // With another account than the host's the program would connect a second time.
    for (const auto& [key, value] : {std::pair{"InternetUserName", "user"}, {"InternetPassword", "secret"}})
        if (!WritePrivateProfileString("DASKEL", key, value, "daskel.ini")) return state.SkipWithError("no account");
    std::optional<DaskelProcess> daskel;
    if (state.range(0) && WritePrivateProfileString("DASKEL", "InternetServer", server, "daskel.ini")) daskel.emplace("NONEWSSERVER");
    DeletePrivateProfileKey("DASKEL", "InternetServer", "daskel.ini");
    QuoteHost host(daskel ? DaskelProcess::kServer : server);

    CStreamSocket link;
    uint8_t greeting[kConnectionHeaderSize];
    const auto send = [&](const std::vector<uint8_t>& bytes) { return link.SendAll(bytes.data(), int(bytes.size())); };
    if (!listener.Accept(link, kPatience) || !marketline::ReceiveExactly(link, greeting, kPatience)
        || !send(ConnectionHeader{.program = "Bench", .status = kAccepted, .build = 200}.Write()) || host.WaitForLogOn() != 0)
        return state.SkipWithError("no connection");
    host.Subscribe("XYZ");
    Sleep(500);

    uint32_t sequence = 0;
    double slowest = 0;
    for (auto _ : state) {
        CLastRecType trade;
        trade.AddByteField(fields::Letter, 'B');
        trade.AddStringField(fields::Key, "XYZ");
        trade.AddByteField(fields::Unit, 'm');
        trade.AddPriceField(fields::Last, int32_t(5000 + sequence), 'm');
        trade.AddStringField(fields::Status, sequence ? "F@@@@H" : "C@@@@@"); // a host gets no update before the image
        Sleep(13 + sequence % 10);                                            // so that trades meet every moment of the program's tick
        const auto sent = std::chrono::steady_clock::now();
        if (!send(MakeRecord(trade.ToBlock(), ++sequence, uint32_t(Now()))) || host.NextRecord().name != "XYZ")
            return state.SkipWithError("a trade is lost");
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - sent).count();
        state.SetIterationTime(seconds);
        slowest = std::max(slowest, seconds);
    }
    state.counters["slowest ms"] = slowest * 1000;
}

// The second argument is the number of symbols. After a lost block the feed counts as lost, and images stay away.
void ManyImages(benchmark::State& state) {
    const auto count = size_t(state.range(1));
    const auto letter = [](size_t number) { return char('A' + number % 26); };
    const SampleRoad road;
    QuoteHost host(state.range(0) ? SampleRoad::kQuoteServer : road.market.DataServer());
    if (host.WaitForLogOn() != 0) return state.SkipWithError("no connection");
    for (auto _ : state) {
        for (size_t i = 0; i < count; ++i) host.Subscribe({char('Q' + i / 17576), letter(i / 676), letter(i / 26), letter(i)});
        for (std::set<std::string> seen; seen.size() < count;) {
            const ReceivedRecord record = host.NextRecord();
            if (!record.type) return state.SkipWithError("images are missing");
            seen.insert(record.name);
        }
    }
}

// From a market that is up to the list of services, which is what the charting program calls "Ready".
void Ready(benchmark::State& state) {
    InstallSampleSuite();
    const MarketProcess market(SampleRoad::kWednesdayAtEleven);
    std::optional<DaskelProcess> daskel;
    for (auto _ : state) {
        if (state.range(0)) daskel.emplace();
        QuoteHost host(daskel ? DaskelProcess::kServer : market.DataServer());
        if (host.WaitForLogOn() != 0) return state.SkipWithError("no connection");
        host.Subscribe("VESKCOMMAND_OP");
        for (ReceivedRecord record; !record.Has(fields::OtherProfile) || record.fields.at(fields::OtherProfile).texts.empty();) {
            record = host.NextRecord();
            if (!record.type) return state.SkipWithError("no services");
        }
    }
}

void ShareOfACoreWithFourSymbols(benchmark::State& state) {
    constexpr DWORD kWatchTime = 10000;
    const SampleRoad road;
    QuoteHost host;
    clockid_t clock;
    if (host.WaitForLogOn() != 0 || clock_getcpuclockid(pid_t(road.daskel.Id()), &clock) != 0) return state.SkipWithError("no connection");
    for (const char* symbol : {"XYZ", "IBM", "$INDU", "ES M2"}) host.Subscribe(symbol);
    Sleep(2000);
    const auto usedMs = [&] {
        timespec used{};
        clock_gettime(clock, &used);
        return double(used.tv_sec) * 1e3 + double(used.tv_nsec) / 1e6;
    };
    const double before = usedMs();
    for (auto _ : state) Sleep(kWatchTime);
    state.counters["percent"] = (usedMs() - before) / kWatchTime * 100;
}

} // namespace
BENCHMARK(TradeToHost)->Arg(0)->Arg(1)->Iterations(200)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ManyImages)->ArgsProduct({{0, 1}, {1000, 5000, 20000}})->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Ready)->Arg(0)->Arg(1)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ShareOfACoreWithFourSymbols)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
