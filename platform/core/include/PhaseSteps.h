// What waits for something has a phase with a name, which one function changes. A table of steps says between which phases, and when.
#pragma once
#include <cstddef>

template <class Phase> struct PhaseStep {
    Phase from, to;
    const char* when;
};

inline constexpr char kNoSuchStep[] = "a step that no table has";

// For the log. Nothing ends over a missing row, but tests look for its text.
template <class Phase, size_t count> constexpr const char* WhenTaken(const PhaseStep<Phase> (&steps)[count], Phase from, Phase to) {
    for (const auto& step : steps)
        if (step.from == from && step.to == to) return step.when;
    return kNoSuchStep;
}
