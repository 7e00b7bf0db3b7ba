// Makes an operator the sink of its input sets. The owner deletes the sets first, then the assistant.
#pragma once
#include "client/operators/TimedOperator.h"

class OperatorAssistant : private InputSink {
public:
    explicit OperatorAssistant(TimedOperator& owner) : m_owner(owner) {}
    void Attach(TRecordSet* input) { input->SetSink(this); }

private:
    void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) override;
    TimedOperator& Reader() override { return m_owner; }
    TimedOperator& m_owner;
};
