// Bars of weeks and longer periods, added up from the symbol's days.
#pragma once
#include "client/operators/OperatorAssistant.h"
#include "client/operators/bars/BarOperator.h"

#include <array>
#include <memory>

class OpWMQYBar : public BarOperator {
public:
    OpWMQYBar(uint16_t type, SessionServices& session) : BarOperator(type, session, kFieldDWords) {}
    const char* GetClassName() const override { return "OpWMQYBar"; }
    bool Parse(const OpRequest& request) override;
    bool Create() override;
    void OnUserDetached(int left) override;
    bool IsRequestPending() const override { return m_days && m_days->IsRequestPending(); }
    int OnSize(int mode, int32_t first, int32_t last) override;
    bool OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) override;
    uint8_t GetPriceType(int16_t field) const override;

private:
    BarRecord ReadDay(int32_t day);

    OperatorAssistant m_assistant{*this}; // outlives the days
    std::unique_ptr<TRecordSet> m_days;
    std::array<int16_t, 6> m_dayFields{}; // open to open interest
    bool m_loaded = false;
};
