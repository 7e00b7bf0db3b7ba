// The road of a quote from the feed's message to its listeners, and what thousands of followed symbols cost.
#include "platform/core/include/Text.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <malloc.h>
#include <new>

static size_t s_allocations = 0, s_bytes = 0; // made, and held now

void* operator new(size_t size) {
    void* const memory = std::malloc(size);
    if (!memory) throw std::bad_alloc();
    ++s_allocations;
    s_bytes += malloc_usable_size(memory);
    return memory;
}
void operator delete(void* memory) noexcept {
    s_bytes -= malloc_usable_size(memory);
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept { operator delete(memory); }

namespace {

struct Listener : IQuoteListener {
    void OnQuoteUpdate(IQuote* quote) override {
        double price;
        if (quote->GetDouble(IQuote::FIELD_LAST, price)) sum += price;
        ++updates;
    }
    double sum = 0;
    int64_t updates = 0;
};

class Market {
public:
    Market() {
        manager.SetIntSetting(kSettingFeedMask, kFeedQuotes);
        manager.Start("user", "secret", 1, 0);
    }
    void Play(const std::string& message) { manager.GetQuoteMgr()->OnMessage(28, 0, "", 0, message.data(), int(message.size())); }

    FakeTolbrin tolbrin;
    CInternalManager manager;
    Listener listener;
};

void AddTrade(FakeRecords& records, const std::string& symbol, double price) {
    records.Char(1, 'B').Text(13, symbol).Time(16, 1456833600).Text(17, "B@@@@H").Double(19, price).Char(36, 'm').Int(28, 100);
    records.Double(29, 1e6).Text(34, "NYSE").Text(35, "NYSE").Int(39, 7).Time(215, 1456833600).End();
}

std::string Image(const std::string& symbol) {
    FakeRecords image;
    image.Char(1, 'B')
        .Text(13, symbol)
        .Time(16, 1456833600)
        .Text(17, "C@@@@@")
        .Char(36, 'm')
        .Text(58, "A company with a name of usual length");
    for (int field = 19; field <= 26; ++field) image.Double(field, field);
    for (int field = 28; field <= 31; ++field) image.Int(field, field);
    for (int field = 32; field <= 35; ++field) image.Text(field, "NYSE");
    return image.End().Data();
}

void RecordsToListener(benchmark::State& state) {
    Market market;
    const int records = int(state.range(0));
    FakeRecords trades;
    for (int i = 0; i < records; ++i) {
        const std::string symbol = Format("SYM%d", i % 500);
        if (i < 500) {
            market.manager.SubscribeQuote(symbol.c_str(), &market.listener, 0);
            market.Play(Image(symbol));
        }
        AddTrade(trades, symbol, 40 + i % 7);
    }
    market.Play(trades.Data());
    market.listener.updates = 0;
    const size_t allocations = s_allocations;
    for (auto _ : state) market.Play(trades.Data());
    state.counters["allocations"] = double(s_allocations - allocations) / double(market.listener.updates);
    state.SetItemsProcessed(market.listener.updates);
}
BENCHMARK(RecordsToListener)->Arg(1)->Arg(1000);

void TenThousandSubscriptions(benchmark::State& state) {
    constexpr int kSymbols = 10000;
    Market market;
    std::vector<std::string> symbols, images;
    for (int i = 0; i < kSymbols; ++i) images.push_back(Image(symbols.emplace_back(Format("SYM%d", i))));
    for (auto _ : state) {
        const size_t before = s_bytes;
        for (const std::string& symbol : symbols) market.manager.SubscribeQuote(symbol.c_str(), &market.listener, 1);
        state.PauseTiming();
        for (const std::string& image : images) market.Play(image);
        market.tolbrin.ForgetCalls();
        state.counters["bytes a quote"] = double(s_bytes - before) / kSymbols; // the fake's own list has its size from the second round on
        state.ResumeTiming();
        for (const std::string& symbol : symbols) market.manager.UnsubscribeQuote(symbol.c_str(), &market.listener);
        state.PauseTiming();
        market.manager.Stop(); // ends what waits for the next pump
        market.manager.Start("user", "secret", 1, 0);
        state.ResumeTiming();
    }
}
BENCHMARK(TenThousandSubscriptions)->Unit(benchmark::kMillisecond)->Iterations(5);

} // namespace
