// The bars of an expression between two times, each of which may be left out: "DT(XYZ,01/04/2016 09:30,01/29/2016 16:00),5".
// Composite symbols are put together of such pieces.
#pragma once
#include "client/operators/ComputedBars.h"

class OpDateTimeFilter : public ComputedBars {
public:
    OpDateTimeFilter(uint16_t type, SessionServices& session) : ComputedBars(type, session, 0) {}

    const char* GetClassName() const override { return ""; }
    bool Parse(const OpRequest& request) override;
    bool Create() override;
    int OnSize(int mode, int32_t first, int32_t last) override;
    bool OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) override;
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;

private:
    struct Limit {
        int32_t record;
        ETime time; // 0: this side is open
        std::string text;
    };
    void DecidePriceType() override;
    Bar Compute(int32_t record) const override;
    bool CutToWindow(int32_t& first, int32_t& last) const; // false when nothing is left

    Limit m_start{INT32_MIN}, m_end{INT32_MAX};
};
