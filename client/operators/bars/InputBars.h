// Bars that are made of another operator's records, which come from the servers in messages.
#pragma once
#include "client/operators/OperatorAssistant.h"
#include "client/operators/bars/BarOperator.h"

class InputBars : public BarOperator {
public:
    InputBars(uint16_t type, SessionServices& session, OperatorType input) : BarOperator(type, session, kFieldDWords), m_inputType(input) {}
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    void OnSecondFlag(uint8_t lostServices) override { SharedOnSecondFlag(*this, m_deleteTimer, lostServices); }
    bool IsRequestPending() const override { return m_input && m_input->IsRequestPending(); }
    int OnSize(int mode, int32_t first, int32_t last) override;

protected:
    int32_t Convert(int32_t price, uint8_t type); // to the price type of the series; the first price decides it
    BarRecord ReadBar(int32_t record) const;
    void ClearBars(int32_t first, int32_t last);

    std::unique_ptr<TRecordSet> m_input; // null again when the operator ends

private:
    const OperatorType m_inputType;
    OperatorAssistant m_assistant{*this};
};
