// From making a view to its loaded page: the first one, which starts the engine, within two seconds, later ones within half a second.
// Plain HTML is the twin.
#include "platform/ui/include/WebView.h"
#include "tests/support/TestWebServer.h"

#include <benchmark/benchmark.h>

static void Page(benchmark::State& state, WebMaker maker) {
    TestWebServer server;
    server.Put("/", "<title>Quote</title><h1>XYZ</h1>");
    CWnd window;
    window.Create("", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {0, 0, 800, 600}, nullptr);
    for (auto _ : state) {
        CWebView view({.maker = maker});
        if (view.Create(window.GetClientRect(), &window, 1)) view.Navigate(server.Address("/"));
        if (!PumpFor(10000, [&] { return view.GetReadyState() == WebState::Complete; })) return state.SkipWithError("no page");
    }
}
BENCHMARK_CAPTURE(Page, Plain, WebMaker::Plain)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Page, FirstOfEngine, WebMaker::Engine)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Page, LaterOfEngine, WebMaker::Engine)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);
