// Bars of minutes from the trades that the servers send.
#pragma once
#include "client/operators/bars/InputBars.h"

class OpBar : public InputBars {
public:
    OpBar(uint16_t type, SessionServices& session) : InputBars(type, session, OP_TRACES) {}
    const char* GetClassName() const override { return "OpBar"; }
    bool OnInputDataChanged(TRecordSet* blocks, int32_t first, int32_t last) override;

private:
    void AddTrade(BarRecord& bar, const ETrade& trade);
    void TakeLive(const TRecordSet& blocks, int32_t block);
    void Rebuild(const TRecordSet& blocks, int32_t first, int32_t last);
};
