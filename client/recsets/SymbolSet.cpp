#include "client/include/SymbolSet.h"

#include "client/operators/SymbolSetOperator.h"

SymbolSet::SymbolSet(SymbolSetOperator* source) : m_operator(source) {
    if (m_operator) m_operator->Attach(this);
}
SymbolSet::~SymbolSet() {
    if (m_operator) m_operator->Detach(this);
}

bool SymbolSet::Init() {
    m_started = true;
    if (m_operator) m_operator->Start();
    return true;
}
void SymbolSet::EnterRead() const {
    if (m_operator) m_operator->EnterRead();
}
void SymbolSet::LeaveRead() const {
    if (m_operator) m_operator->LeaveRead();
}

uint32_t SymbolSet::GetNSymbols() const { return m_operator ? m_operator->GetNSymbols() : 0; }
const char* SymbolSet::GetString(int32_t record, int16_t field) const {
    return m_operator ? m_operator->GetString(record, field) : nullptr;
}
bool SymbolSet::GetTitle(char* buffer, int size) const { return m_operator && m_operator->GetTitle(buffer, size); }
bool SymbolSet::GetExpr(char* buffer, int size, bool flag, uint32_t* out) const {
    return m_operator && m_operator->GetExpr(buffer, size, flag, out);
}
bool SymbolSet::IsRequestPending() const { return m_operator && m_operator->IsRequestPending(); }
