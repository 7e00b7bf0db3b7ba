// An operator that computes from an input set while it holds both locks: the input's first, then its own.
#pragma once
#include "client/operators/TimedOperator.h"

#include <atomic>

class MultiThreadedOperator : public TimedOperator {
public:
    using TimedOperator::TimedOperator;
    virtual void CalculateFromInput(TRecordSet* /*input*/, int32_t /*first*/, int32_t /*last*/) {}
    virtual void ProcessInput(TRecordSet* input, int32_t first, int32_t last);
    void decreaseCalcCount();

private:
    std::atomic<int> m_calculating = 0; // calculations under way
};
