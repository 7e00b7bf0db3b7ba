// What top-list sets ask of the operator behind them.
#pragma once
#include "client/include/TopListSet.h"
#include "client/operators/Operator.h"

class TopListOperator : public Operator {
public:
    using Operator::Operator;
    virtual bool Attach(TopListSet* set) = 0;
    virtual void Detach(TopListSet* set) = 0;
    virtual int GetRowCount() const = 0;
    virtual const char* GetString(int32_t row, int16_t column) const = 0;
    virtual int hotlistIndex(const char* title) const = 0;
    virtual std::pair<int32_t, int32_t> dataAndHotlistIndex(int row) const = 0;
};
