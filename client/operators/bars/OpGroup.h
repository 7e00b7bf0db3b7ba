// A part of an expression in round brackets, so that it can stand wherever a series can.
#pragma once
#include "client/operators/ComputedBars.h"

class OpGroup : public ComputedBars {
public:
    OpGroup(uint16_t type, SessionServices& session) : ComputedBars(type, session, 0) {}
    const char* GetClassName() const override { return "OpGroup"; }
    bool Parse(const OpRequest& request) override; // not for ticks
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;

private:
    void DecidePriceType() override;
    Bar Compute(int32_t record) const override { return m_inputs[0].Read(record); }
};
