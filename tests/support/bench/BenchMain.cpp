// Benchmarks run like tests: with a suite folder of their own and the layer's message loop.
#include "tests/support/TestHome.h"

#include "platform/core/include/MsgWnd.h"

#include <benchmark/benchmark.h>

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    TestHome home;
    CCoreApplication application(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
