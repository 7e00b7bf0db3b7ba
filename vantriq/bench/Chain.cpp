// One pass over an option chain as a trader sees it: 1,000 options with all their numbers, within 60 ms.
#include "vantriq/include/Requests.h"
#include "vantriq/include/Vantriq.h"

#include <benchmark/benchmark.h>

#include <initializer_list>
#include <vector>

static void Ask(benchmark::State& state, std::initializer_list<VantriqRequest> requests) {
    Kvr_VantriqInit(7);
    std::vector<VantriqData> chain;
    for (int i = 0; i < 1000; ++i) {
        const double strike = 50 + i % 100;
        const char type = i % 2 ? 'c' : 'p';
        const int days = 5 + 30 * (i / 100);
        const double price = CVantriq().GBlackScholes(type, 100, strike, days / 365.0, 0.05, 0.05, 0.15 + 0.004 * (i % 100));
        chain.push_back({99.99, 100.01, 100, price * 0.99, price * 1.01, 0.05, 0.035, strike, 30, days, type, 3});
    }
    for (auto _ : state)
        for (VantriqData& option : chain)
            for (const VantriqRequest request : requests) {
                double out;
                Kvr_VantriqRequestAnalytics(request, &option, &out);
                benchmark::DoNotOptimize(out);
            }
    state.SetItemsProcessed(state.iterations() * int64_t(chain.size()));
}

static void Chain(benchmark::State& state) { Ask(state, {kTheoreticalPrice, kDelta, kGamma, kTheta, kVega, kRho, kImpliedVolatility}); }
static void PriceAndGreeks(benchmark::State& state) { Ask(state, {kTheoreticalPrice, kDelta, kGamma, kTheta, kVega, kRho}); }
static void PriceAlone(benchmark::State& state) { Ask(state, {kTheoreticalPrice}); }

BENCHMARK(Chain)->Unit(benchmark::kMillisecond);
BENCHMARK(PriceAndGreeks)->Unit(benchmark::kMicrosecond);
BENCHMARK(PriceAlone)->Unit(benchmark::kMicrosecond);
