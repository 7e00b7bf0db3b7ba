// Daily bars from the day records that the servers send.
#pragma once
#include "client/operators/bars/InputBars.h"

class OpDailyBar : public InputBars {
public:
    OpDailyBar(uint16_t type, SessionServices& session) : InputBars(type, session, OP_ESARRAY) {}
    const char* GetClassName() const override { return "OpDailyBar"; }
    bool Parse(const OpRequest& request) override;
    bool OnInputDataChanged(TRecordSet* days, int32_t first, int32_t last) override;
};
