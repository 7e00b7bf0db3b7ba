#include "client/include/SnapshotSet.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/QuoteAge.h"
#include "client/operators/OpSnapshotBase.h"
#include "client/recsets/HostTexts.h"

#include <algorithm>

SnapshotSet::SnapshotSet(OpSnapshotBase* source) : m_operator(source) {
    if (m_operator) m_operator->AttachSet(this);
}
SnapshotSet::~SnapshotSet() { Detach(); }

void SnapshotSet::Detach() {
    if (!m_operator) return;
    for (const int16_t id : m_serverFields) m_operator->UnsubscribeServerDefinedField(id);
    m_operator->SetWatching(this, false);
    m_operator->DetachSet(this);
}

bool SnapshotSet::Init() {
    m_started = true;
    return m_operator && m_operator->Init();
}
bool SnapshotSet::Init(OpSnapshotBase* source) {
    Detach();
    m_operator = source;
    m_operator->AttachSet(this);
    for (const int16_t id : m_serverFields) m_operator->SubscribeServerDefinedField(id);
    m_operator->SetWatching(this, !m_watches.empty());
    return !m_started || m_operator->Init();
}
void SnapshotSet::EnterRead() const {
    if (m_operator) m_operator->EnterRead();
}
void SnapshotSet::LeaveRead() const {
    if (m_operator) m_operator->LeaveRead();
}

void SnapshotSet::SkFieldChange(std::span<const uint8_t> ids) {
    ++m_counter;
    if (m_sink && m_started) m_sink->OnUpdate(this, uint8_t(ids.size()), ids.data()); // the set may be gone behind it
}

// Fields

bool SnapshotSet::GetDWord(int16_t id, uint32_t* out) const {
    if (id == Snap::NoticeCount) return *out = m_counter, true;
    return m_operator && m_operator->GetDWord(id, out);
}
bool SnapshotSet::GetDouble(int16_t id, double* out) const {
    if (id == Snap::NoticeCount) return *out = m_counter, true;
    return m_operator && m_operator->GetDouble(id, out);
}
double SnapshotSet::RetDouble(int16_t id) const {
    double value = 0;
    return GetDouble(id, &value) ? value : 0;
}
bool SnapshotSet::FillBuff(int16_t id, char* buffer, int size) const {
    if (id == Snap::NoticeCount) return CopyText(std::to_string(m_counter), buffer, size);
    std::string text;
    const bool known = m_operator && m_operator->FillBuff(id, text);
    CopyText(known ? text : "", buffer, size);
    return known;
}
uint8_t SnapshotSet::GetPriceType(int16_t id) const { return m_operator ? m_operator->GetPriceType(id) : uint8_t(kPriceDecimal4); }
bool SnapshotSet::GetSummary(ESummary* out) const { return m_operator && m_operator->GetSummary(out); }

// Watched fields

void SnapshotSet::Watch(std::vector<FieldWatch> watches) {
    const std::vector<FieldWatch> before = std::exchange(m_watches, std::move(watches));
    if (m_operator) m_operator->SetWatching(this, !m_watches.empty());
    for (const FieldWatch& watch : std::vector(m_watches))
        if (watch.id >= Snap::FirstServerDefined) SubscribeServerDefinedField(watch.id);
    for (const FieldWatch& watch : before)
        if (watch.id >= Snap::FirstServerDefined) UnsubscribeServerDefinedField(watch.id);
}

std::optional<double> SnapshotSet::GetExactValue(int16_t id) const {
    const auto value = m_operator ? m_operator->GetExactValue(id) : std::nullopt;
    return value && !IsClearedDown(id) ? value : std::nullopt;
}

bool IsFromEarlierDay(const SnapshotSet& quote, int16_t field) {
    return quote.GetOperator() && quote.GetOperator()->IsFromEarlierDay(field);
}
bool IsOfEarlierDay(const SnapshotSet& quote, ETime time) { return quote.GetOperator() && quote.GetOperator()->IsOfEarlierDay(time); }
bool WasKnownAt(const SnapshotSet& quote, int16_t field, ETime time) {
    return quote.GetOperator() && quote.GetOperator()->WasKnownAt(field, time);
}
bool IsFollowed(const SnapshotSet* quote) { return !quote || !quote->GetOperator() || quote->GetOperator()->IsFollowed(); }
std::optional<double> ValueAfterOpening(const SnapshotSet& quote, int16_t field, double price) {
    return quote.GetOperator() ? quote.GetOperator()->GetValueAfterOpening(field, price) : std::nullopt;
}

// The symbol

bool SnapshotSet::GetTitle(char* buffer, int size) const { return GiveName(m_operator ? m_operator->GetTitle() : "", buffer, size); }
bool SnapshotSet::GetExpr(char* buffer, int size, bool flag, uint32_t*) const {
    return GiveName(m_operator ? m_operator->GetExpr(flag) : "", buffer, size);
}
uint32_t SnapshotSet::GetETime() const { return m_operator ? m_operator->GetEDate() * ETime::kDay : 0; }
SymbolStatus SnapshotSet::GetSymbolStatus() const { return m_operator ? m_operator->GetSymbolStatus() : SymbolStatus::LookingUp; }
ServerKey SnapshotSet::GetEaServerSymbol() const { return m_operator ? m_operator->GetEaServerSymbol() : 0; }

// Its data

bool SnapshotSet::IsRequestPending() const { return m_operator && m_operator->IsRequestPending(); }
void SnapshotSet::ForceRefresh() {
    if (m_operator) m_operator->ForceRefresh();
}
void SnapshotSet::RequestChunkData() {
    if (m_operator) m_operator->RequestChunkData();
}
void SnapshotSet::SubscribeServerDefinedField(int16_t id) {
    m_serverFields.push_back(id);
    if (m_operator) m_operator->SubscribeServerDefinedField(id);
}
void SnapshotSet::UnsubscribeServerDefinedField(int16_t id) {
    const auto held = std::ranges::find(m_serverFields, id);
    if (held == m_serverFields.end()) return;
    m_serverFields.erase(held);
    if (m_operator) m_operator->UnsubscribeServerDefinedField(id);
}
bool SnapshotSet::IsClearedDown(int16_t id) const {
    uint32_t cleared = 0;
    return DoesCleardownFilterApplyToThisField(id) && GetDWord(Snap::ClearDown, &cleared) && cleared;
}
int SnapshotSet::DoesCleardownFilterApplyToThisField(int16_t id) const {
    const auto& cleared = Globals().m_abClearField;
    return id >= 0 && size_t(id) < cleared.size() ? cleared[size_t(id)] : 0;
}
