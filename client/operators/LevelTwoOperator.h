// What depth and regional sets ask of the operator behind them.
#pragma once
#include "client/include/LevelIISet.h"
#include "client/operators/AttachedSets.h"

#include <optional>

class LevelTwoOperator : public Operator {
public:
    using Operator::Operator;
    virtual bool Start() = 0;
    virtual int GetCount(int side) const = 0; // 1 bid, 0 ask
    virtual int GetNFields() const { return 8; }
    virtual bool GetRecDWord(int side, int32_t row, int16_t field, uint32_t* out) const = 0;
    virtual std::optional<std::string> GetRecString(int side, int32_t row, int16_t field) const = 0;

    bool AttachSet(LevelIISet* set);
    void DetachSet(LevelIISet* set); // after the last one the operator stays for 100 ms

protected:
    void NotifySets(int code, int side, int32_t position, int32_t flags);
    AttachedSets<LevelIISet> m_sets;
};
