#include "client/include/SymbolSet.h"

#include "client/operators/SymbolSetOperator.h"
#include "client/recsets/HostTexts.h"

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
bool SymbolSet::GetTitle(char* buffer, int size) const {
    return GiveText(m_operator ? std::optional(m_operator->GetTitle()) : std::nullopt, buffer, size);
}
bool SymbolSet::GetExpr(char* buffer, int size, bool flag, uint32_t*) const {
    return GiveText(m_operator ? std::optional(m_operator->GetExpr(flag)) : std::nullopt, buffer, size);
}
bool SymbolSet::IsRequestPending() const { return m_operator && m_operator->IsRequestPending(); }
