// What symbol sets ask of the operator behind them.
#pragma once
#include "client/include/SymbolSet.h"
#include "client/operators/Operator.h"

class SymbolSetOperator : public Operator {
public:
    using Operator::Operator;
    virtual bool Attach(SymbolSet* set) = 0;
    virtual void Detach(SymbolSet* set) = 0;
    virtual void Start() = 0;
    virtual uint32_t GetNSymbols() const = 0;
    virtual const char* GetString(int32_t record, int16_t field) = 0; // may look a text up
};
