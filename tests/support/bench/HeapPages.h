#pragma once
#include <benchmark/benchmark.h>

#include <malloc.h>

#include <cstdint>
#include <vector>

// Fresh pages cost more than most of what is measured, and which side gets them is chance. So the heap gets all that a benchmark will need
// at once, and keeps it.
inline void KeepHeapPages() {
    constexpr size_t kMostBytes = 128 << 20;
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, INT32_MAX);
    benchmark::DoNotOptimize(std::vector<char>(kMostBytes, 1).data());
}
