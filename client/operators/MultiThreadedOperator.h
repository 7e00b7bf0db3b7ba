// An operator that computes from an input set while it holds both locks: the input's first, then its own.
#pragma once
#include "client/operators/TimedOperator.h"

class MultiThreadedOperator : public TimedOperator {
public:
    using TimedOperator::TimedOperator;
    virtual void CalculateFromInput(TRecordSet* /*input*/, int32_t /*first*/, int32_t /*last*/) {}
    virtual void ProcessInput(TRecordSet* input, int32_t first, int32_t last);
    void decreaseCalcCount();

private:
    CCriticalSection m_section;
    int32_t m_calculating = 0;
};
