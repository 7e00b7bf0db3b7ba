// Makes an operator the sink of its input sets. The owner deletes the sets first, then the assistant.
#pragma once
#include "client/include/TRecordSet.h"

#include <vector>

class OperatorAssistant : private ITRecSetSink {
public:
    explicit OperatorAssistant(TimedOperator& owner) : m_owner(owner) {}
    bool Attach(TRecordSet* input);

private:
    void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) override;
    TimedOperator& m_owner;
    std::vector<TRecordSet*> m_inputs;
};
