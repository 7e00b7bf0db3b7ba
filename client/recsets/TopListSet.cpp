#include "client/include/TopListSet.h"

#include "client/operators/TopListOperator.h"
#include "client/recsets/HostTexts.h"

TopListSet::TopListSet(TopListOperator* source) : m_operator(source) {
    if (m_operator) m_operator->Attach(this);
}
TopListSet::~TopListSet() {
    if (m_operator) m_operator->Detach(this);
}

bool TopListSet::Init() {
    m_started = true;
    return true;
}
void TopListSet::EnterRead() const {
    if (m_operator) m_operator->EnterRead();
}
void TopListSet::LeaveRead() const {
    if (m_operator) m_operator->LeaveRead();
}

int TopListSet::GetNRecs() const { return m_operator ? m_operator->GetRowCount() : 0; }
const char* TopListSet::GetString(int32_t row, int16_t column) const { return m_operator ? m_operator->GetString(row, column) : nullptr; }
bool TopListSet::GetTitle(char* buffer, int size) const {
    return GiveText(m_operator ? std::optional(m_operator->GetTitle()) : std::nullopt, buffer, size);
}
bool TopListSet::IsRequestPending() const { return m_operator && m_operator->IsRequestPending(); }
int TopListSet::hotlistIndex(const char* title) const { return m_operator && title ? m_operator->hotlistIndex(title) : kNoList; }
std::pair<int32_t, int32_t> TopListSet::dataAndHotlistIndex(int row) const {
    return m_operator ? m_operator->dataAndHotlistIndex(row) : std::pair<int32_t, int32_t>(-1, -1);
}
