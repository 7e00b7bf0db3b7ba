// Lines whose values have nothing to do with the chart's prices, and are stretched or shifted to lie among them.
#pragma once
#include "ravolt/studies/StudyInstance.h"

enum class Fit {
    kAlignLeftmost,
    kShiftToMiddle, // the middles of both ranges meet
    kUnchanged,
    kMatchRanges,
    kAroundMiddle // 0 lies in the middle of the prices
};

struct VisibleSeries {
    ValueRange range;
    double leftmost; // at the first record where both series have a value
};

LinearTransform FitSeries(Fit fit, const VisibleSeries& series, const VisibleSeries& prices);

// The map follows from what is visible at the moment, so it is right in every pane and scale mode.
class FittedInstance : public StudyInstance {
public:
    using StudyInstance::StudyInstance;
    bool TakeRefitted() override;

protected:
    virtual std::optional<LinearTransform> FindMap() const = 0;
    std::optional<LinearTransform> FitToChart(Fit fit, const StudyCurve& curve, const char* priceField) const; // none: no record in common
    LinearTransform CurrentMap() const;

private:
    mutable LinearTransform m_map;
    mutable bool m_refitted = false;
};
