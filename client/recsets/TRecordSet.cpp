#include "client/include/TRecordSet.h"

#include "client/operators/TimedOperator.h"
#include "client/recsets/HostTexts.h"

#include <algorithm>
#include <cmath>

static int32_t Held(int64_t record) { return int32_t(std::clamp<int64_t>(record, INT32_MIN, INT32_MAX)); }

TRecordSet::TRecordSet(TimedOperator* source, const ETimeRange& range, int mode) : m_operator(source), m_range(range), m_mode(mode) {
    if (m_operator) m_operator->AttachRecordSet(this);
}

TRecordSet::~TRecordSet() {
    if (m_operator) m_operator->DetachRecordSet(this);
}

int32_t TRecordSet::OperatorRecord(int32_t record) const { return Held(int64_t(record) + m_offset); }

// The window

int TRecordSet::Init(int nRecs, uint32_t time) {
    if (!m_operator) return 0;
    if (time) m_range.SetTime0(time);
    if (IsWhole()) return 1;
    m_offset = m_first = m_last = m_followEnd = m_operator->GetIndex(m_range.eTime0, nullptr);
    return nRecs > 0 ? std::max(SetNRecs(nRecs, true), 1) : 1; // data may follow
}

int TRecordSet::SetNRecs(int32_t n, bool keepEnd) {
    if (IsWhole()) return 1;
    n = std::max(n, 1);
    if (keepEnd)
        m_first = Held(int64_t(m_last) - n + 1);
    else
        m_last = Held(int64_t(m_first) + n - 1);
    return OnSize(m_first - m_offset, m_last - m_offset);
}

void TRecordSet::MoveWindow(int64_t delta) {
    m_first = Held(m_first + delta);
    m_last = Held(m_last + delta);
}

void TRecordSet::Scroll(int32_t delta, bool notify) {
    if (IsWhole()) return;
    MoveWindow(delta);
    if (notify && m_operator && m_operator->GetDataCount()) m_operator->RequestCalcRange(m_first, m_last);
}

void TRecordSet::scrollToData(int which) {
    if (IsWhole() || !m_operator || !m_operator->GetDataCount()) return;
    if (which == 0) m_followEnd = m_operator->GetDataLast();
    MoveWindow(which == 0 ? int64_t(m_followEnd) - m_last : int64_t(m_operator->GetDataFirst()) - m_first);
    m_operator->RequestCalcRange(m_first, m_last);
}

int TRecordSet::OnSize(int32_t first, int32_t last) {
    return m_operator ? m_operator->RequestCalcRange(OperatorRecord(first), OperatorRecord(last)) : 0;
}

int TRecordSet::RqDataAtTime(uint32_t from, uint32_t to) { return m_operator ? m_operator->RequestDataAtTime(from, to) : 0; }

// What the operator reports

void TRecordSet::Notify(int code, int32_t a, int32_t b) {
    if (m_sink) m_sink->OnChange(this, code, a, b);
}

void TRecordSet::Update(int32_t first, int32_t last, int mode) {
    if (IsWhole()) return Notify(1, first - m_offset, last - m_offset);
    if (mode != 0) return;
    if (m_mode == Slides && last > m_followEnd) {
        const int32_t shift = last - m_followEnd;
        m_followEnd = last;
        MoveWindow(shift);
        const TimedOperator* source = m_operator;
        Notify(0, shift, 0);
        if (!source->IsAttached(this)) return; // the host has deleted it
    }
    if (m_mode == Extends) m_last = std::max(m_last, last);
    first = std::max(first, m_first);
    last = std::min(last, m_last);
    if (first <= last) Notify(1, first - m_offset, last - m_offset);
}

void TRecordSet::LimitEnd(int32_t last) {
    m_last = std::min(m_last, last);
    m_first = std::min(m_first, m_last);
}

void TRecordSet::Reset() { Notify(2, 0, 0); }

// Reading

int32_t TRecordSet::GetRecRange(int32_t* first, int32_t* last) const {
    if (!m_operator || !m_operator->GetDataCount()) return 0;
    *first = (IsWhole() ? m_operator->GetDataFirst() : m_first) - m_offset;
    *last = (IsWhole() ? m_operator->GetDataLast() : m_last) - m_offset;
    return *last - *first + 1;
}

bool TRecordSet::GetRecDWord(int32_t rec, int16_t field, uint32_t* out) const {
    return m_operator && field >= 0 && m_operator->GetRecDWord(OperatorRecord(rec), field, out);
}
bool TRecordSet::GetRecDouble(int32_t rec, int16_t field, double* out) const {
    return m_operator && field >= 0 && m_operator->GetRecDouble(OperatorRecord(rec), field, out);
}
void TRecordSet::ReadColumn(int32_t first, int16_t field, std::span<double> out) const {
    if (m_operator && field >= 0)
        m_operator->ReadColumn(OperatorRecord(first), field, out);
    else
        std::ranges::fill(out, std::nan(""));
}
bool TRecordSet::GetRecString(int32_t rec, int16_t field, char* buffer, int size) const {
    return GiveText(m_operator && field >= 0 ? m_operator->GetRecString(OperatorRecord(rec), field) : std::nullopt, buffer, size);
}
bool TRecordSet::GetRecTrade(int32_t rec, ETrade* out) const { return m_operator && m_operator->GetRecTrade(OperatorRecord(rec), out); }
bool TRecordSet::GetRecSummary(int32_t rec, BarSummary* out) const {
    return m_operator && m_operator->GetRecSummary(OperatorRecord(rec), out);
}
void* TRecordSet::GetRecPointer(int32_t rec, int16_t field) const {
    return m_operator && field >= 0 ? m_operator->GetRecPointer(OperatorRecord(rec), field) : nullptr;
}

int32_t TRecordSet::GetIndex(uint32_t time, bool* approximate) const {
    return m_operator ? m_operator->GetIndex(time, approximate) - m_offset : kNoRecord;
}
bool TRecordSet::GetETime(int32_t rec, int which, uint32_t* out) const {
    return m_operator && m_operator->GetETime(OperatorRecord(rec), int16_t(which), out);
}

int16_t TRecordSet::GetFieldIx(const char* name) const { return m_operator && name ? m_operator->GetFieldIx(name) : int16_t(-1); }
bool TRecordSet::GetFieldTitle(int16_t field, char* buffer, int size) const {
    return GiveText(m_operator ? m_operator->GetFieldTitle(field) : std::nullopt, buffer, size);
}
uint8_t TRecordSet::GetPriceType(int16_t field) const { return m_operator ? m_operator->GetPriceType(field) : uint8_t(255); }
uint32_t TRecordSet::GetIntervalDWord() const { return m_operator ? m_operator->GetIntervalDWord() : 0; }

double TRecordSet::GetMaxDoubleInField(int16_t field) const {
    int32_t first = 0, last = 0;
    return GetRecRange(&first, &last) ? GetMaxDoubleInField(first, last, field) : 0;
}
double TRecordSet::GetMaxDoubleInField(int32_t first, int32_t last, int16_t field) const {
    return m_operator ? m_operator->GetMaxDoubleInField(OperatorRecord(first), OperatorRecord(last), field) : 0;
}
double TRecordSet::GetMinDoubleInField(int16_t field) const {
    int32_t first = 0, last = 0;
    return GetRecRange(&first, &last) ? GetMinDoubleInField(first, last, field) : 0;
}
double TRecordSet::GetMinDoubleInField(int32_t first, int32_t last, int16_t field) const {
    return m_operator ? m_operator->GetMinDoubleInField(OperatorRecord(first), OperatorRecord(last), field) : 0;
}

bool TRecordSet::IsRequestPending() const { return m_operator && m_operator->IsRequestPending(); }
bool TRecordSet::IsHistoric() const { return m_operator && m_operator->IsHistoric(); }
void TRecordSet::EnterRead() const {
    if (m_operator) m_operator->EnterRead();
}
void TRecordSet::LeaveRead() const {
    if (m_operator) m_operator->LeaveRead();
}
MultiThreading::ReadWriteLock* TRecordSet::getLock() const { return m_operator ? &m_operator->GetLock() : nullptr; }

bool TRecordSet::GetExpr(char* buffer, int size, bool flag, uint32_t*) const { return GiveName(ExprOf(this, flag), buffer, size); }
bool TRecordSet::GetTitle(char* buffer, int size) const {
    return GiveName(m_operator && size >= m_operator->GetLeastTitle() ? m_operator->GetTitle() : "", buffer, size);
}
bool TRecordSet::GetIntervalString(char* buffer, int size, bool longForm) const {
    return m_operator && CopyText(m_operator->GetRequest().GetIntervalString(longForm), buffer, size);
}
bool TRecordSet::GetParameterString(char* buffer, int size, bool) const {
    return m_operator && CopyText(m_operator->GetRequest().GetParms(), buffer, size);
}
bool TRecordSet::GetNewExpr(char* buffer, int size, const char* text) const {
    return GiveName(m_operator && text ? m_operator->GetNewExpr(text) : "", buffer, size);
}
const char* TRecordSet::GetOperatorClassName() const { return m_operator ? m_operator->GetClassName() : ""; }
