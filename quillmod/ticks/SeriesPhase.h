// What a series of bars or ticks is waiting for.
#pragma once
#include "platform/core/include/PhaseSteps.h"

enum class SeriesPhase {
    Loading,     // the first history
    Complete,    // and live, where that is wanted
    LoadingMore, // older ones, or some anew, while live ones go on
    Failed       // without a history
};

inline constexpr PhaseStep<SeriesPhase> kSeriesSteps[] = {
    {SeriesPhase::Loading, SeriesPhase::Complete, "has its history"},
    {SeriesPhase::Loading, SeriesPhase::Failed, "gets an error"},
    {SeriesPhase::Complete, SeriesPhase::LoadingMore, "asks for more, or for some anew"},
    {SeriesPhase::LoadingMore, SeriesPhase::Complete, "has what it asked for, or does without it"},
    {SeriesPhase::LoadingMore, SeriesPhase::Failed, "gets an error for days that would leave a hole"},
    {SeriesPhase::Complete, SeriesPhase::Loading, "begins anew"},
    {SeriesPhase::LoadingMore, SeriesPhase::Loading, "begins anew"},
    {SeriesPhase::Failed, SeriesPhase::Loading, "begins anew"},
};
