#include "client/operators/OperatorAssistant.h"

void OperatorAssistant::OnChange(TRecordSet* set, int code, int32_t a, int32_t b) {
    if (code == 1) m_owner.OnInputDataChanged(set, a, b);
    if (code != 2) return;
    const bool told = set->GetOperator()->IsResetTold();
    if (!told) m_owner.OnInputReset(set);
    m_owner.NotifyReset(told); // its sets wait for the end of the request too
}
