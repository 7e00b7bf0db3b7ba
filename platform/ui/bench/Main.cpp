#include "platform/ui/include/WinApp.h"
#include "tests/support/TestHome.h"

#include <benchmark/benchmark.h>

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    TestHome home;
    CWindowApplication application(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
