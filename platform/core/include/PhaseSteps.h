// What waits for something has a phase with a name, which one function changes. A table of steps says between which phases, and when.
#pragma once
#include "platform/core/include/Services.h"

#include <cstddef>

template <class Phase> struct PhaseStep {
    Phase from, to;
    const char* when;
};

// For the log.
template <class Phase, size_t count> const char* WhenTaken(const PhaseStep<Phase> (&steps)[count], Phase from, Phase to) {
    for (const auto& step : steps)
        if (step.from == from && step.to == to) return step.when;
    ReportCheck(__FILE__, __LINE__, __func__, "a step between phases stands in their table");
    return "takes a step that its table lacks";
}
