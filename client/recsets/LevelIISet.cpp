#include "client/include/LevelIISet.h"

#include "client/include/LevelIIIds.h"
#include "client/operators/LevelTwoOperator.h"
#include "client/recsets/HostTexts.h"

using LevelII::kAsk, LevelII::kBid;

LevelIISet::LevelIISet(LevelTwoOperator* source) : m_operator(source) {
    if (m_operator) m_operator->AttachSet(this);
}
LevelIISet::~LevelIISet() {
    if (m_operator) m_operator->DetachSet(this);
}

bool LevelIISet::Init() { return m_operator && m_operator->Start(); }
void LevelIISet::EnterRead() const {
    if (m_operator) m_operator->EnterRead();
}
void LevelIISet::LeaveRead() const {
    if (m_operator) m_operator->LeaveRead();
}

int LevelIISet::GetNBids() const { return m_operator ? m_operator->GetCount(kBid) : 0; }
int LevelIISet::GetNAsks() const { return m_operator ? m_operator->GetCount(kAsk) : 0; }
int LevelIISet::GetNFields() const { return m_operator ? m_operator->GetNFields() : 0; }

bool LevelIISet::GetBidRecDWord(int32_t row, int16_t field, uint32_t* out) const {
    return m_operator && m_operator->GetRecDWord(kBid, row, field, out);
}
bool LevelIISet::GetAskRecDWord(int32_t row, int16_t field, uint32_t* out) const {
    return m_operator && m_operator->GetRecDWord(kAsk, row, field, out);
}
bool LevelIISet::GetBidRecString(int32_t row, int16_t field, char* buffer, int size) const {
    return GiveText(m_operator ? m_operator->GetRecString(kBid, row, field) : std::nullopt, buffer, size);
}
bool LevelIISet::GetAskRecString(int32_t row, int16_t field, char* buffer, int size) const {
    return GiveText(m_operator ? m_operator->GetRecString(kAsk, row, field) : std::nullopt, buffer, size);
}

bool LevelIISet::GetTitle(char* buffer, int size) const { return GiveName(m_operator ? m_operator->GetTitle() : "", buffer, size); }
bool LevelIISet::GetExpr(char* buffer, int size, bool flag, uint32_t*) const {
    return GiveName(m_operator ? m_operator->GetExpr(flag) : "", buffer, size);
}
bool LevelIISet::IsRequestPending() const { return m_operator && m_operator->IsRequestPending(); }
