#include "client/operators/TimedOperator.h"

#include "ECommon/EPrice.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

TimedOperator::TimedOperator(uint16_t type, SessionServices& session) : Operator(type, session) {}

void TimedOperator::AttachRecordSet(TRecordSet* set) { OnUserAttached(m_sets.Add(set)); }
void TimedOperator::DetachRecordSet(TRecordSet* set) { OnUserDetached(m_sets.Remove(set)); }

void TimedOperator::OnInputReset(TRecordSet* input) {
    int32_t first = 0, last = 0;
    if (input->GetRecRange(&first, &last) > 0) OnInputDataChanged(input, first, last);
}

void TimedOperator::NotifyReset(bool told) {
    if (m_resetting) return; // a host that asks for records while it is told so would never come to an end
    m_resetting = true;
    m_resetTold = told;
    m_sets.ForEach(*this, [](TRecordSet& set) { set.Reset(); });
    m_resetting = false;
}

void TimedOperator::OnDataChanged(int32_t first, int32_t last, int mode) {
    m_dataFirst = m_count ? std::min(m_dataFirst, first) : first;
    m_dataLast = m_count ? std::max(m_dataLast, last) : last;
    m_calcFirst = std::max(m_calcFirst, m_dataFirst);
    m_calcLast = std::min(m_calcLast, m_dataLast);
    m_count = m_dataLast - m_dataFirst + 1;
    m_sets.ForEach(*this, [&](TRecordSet& set) { set.Update(first, last, mode); });
}

void TimedOperator::SetLastRecord(int32_t last) {
    m_dataLast = last;
    m_count = m_dataLast - m_dataFirst + 1;
    for (TRecordSet* set : m_sets.All()) set->LimitEnd(last);
}

int TimedOperator::RequestCalcRange(int32_t first, int32_t last) {
    int answer = Complete;
    if (m_count == 0) {
        m_calcFirst = first;
        m_calcLast = last;
        answer = OnSize(Calculate, first, last);
    } else {
        if (first < m_calcFirst) {
            const int32_t end = std::exchange(m_calcFirst, first) - 1;
            answer = OnSize(Calculate, first, end);
        }
        if (last > m_calcLast) {
            const int32_t begin = std::exchange(m_calcLast, last) + 1;
            answer = OnSize(Calculate, begin, last);
        }
    }
    if (answer == Complete) NotifyReset(true);
    return answer;
}

int32_t TimedOperator::GetRecordOfDay(ETime day) {
    bool approximate = false;
    day = day.GetDate();
    const int32_t record = GetIndex(day + ETime(ETime::kDay / 2), &approximate); // noon lies in the day's session or behind it
    uint32_t close = 0;
    if (approximate && (!GetETime(record, TRecordSet::CloseTime, &close) || ETime(close).GetDate() != day)) return kNoRecord;
    return record;
}

void TimedOperator::ReadColumn(int32_t first, int16_t field, std::span<double> out) const {
    int64_t record = first;
    for (double& value : out) {
        if (record > INT32_MAX || !GetRecDouble(int32_t(record), field, &value)) value = std::nan("");
        ++record;
    }
}

bool TimedOperator::GetRecString(int32_t record, int16_t field, char* buffer, int size) const {
    if (double count; GetPriceType(field) == kPriceCommas && GetRecDouble(record, field, &count)) { // it may need more than 31 bits
        CopyText(PriceDoubleToText(count, kPriceCommas), buffer, size);
        return true;
    }
    uint32_t value;
    if (!GetRecDWord(record, field, &value)) return false;
    CopyText(PriceToText(int32_t(value), GetPriceType(field)), buffer, size);
    return true;
}

namespace {

// The best of the values that exist in a range, or 0. Charts ask this of each field with every trade, so columns are read and not records.
template <class Better> double Search(const TimedOperator& op, int32_t first, int32_t last, int16_t field, double worst, Better better) {
    constexpr int64_t kPart = 512;
    double part[kPart], best = worst;
    op.EnterRead();
    for (int64_t record = first; record <= last; record += kPart) {
        const std::span<double> values(part, size_t(std::min(kPart, last - record + 1)));
        op.ReadColumn(int32_t(record), field, values);
        for (const double value : values) best = better(value, best) ? value : best; // never one that isn't a number
    }
    op.LeaveRead();
    return best == worst ? 0 : best;
}

template <class Better>
int32_t SearchLong(const TimedOperator& op, int32_t first, int32_t last, int16_t field, int32_t worst, Better better) {
    int32_t best = worst;
    op.EnterRead();
    for (int64_t record = first; record <= last; ++record)
        if (uint32_t value; op.GetRecDWord(int32_t(record), field, &value) && better(int32_t(value), best)) best = int32_t(value);
    op.LeaveRead();
    return best;
}

constexpr double kInfinity = std::numeric_limits<double>::infinity();

} // namespace

double TimedOperator::GetMaxDoubleInField(int32_t first, int32_t last, int16_t field) const {
    return Search(*this, first, last, field, -kInfinity, std::greater<>());
}
double TimedOperator::GetMinDoubleInField(int32_t first, int32_t last, int16_t field) const {
    return Search(*this, first, last, field, kInfinity, std::less<>());
}
int32_t TimedOperator::GetMaxLongInField(int32_t first, int32_t last, int16_t field) const {
    return SearchLong(*this, first, last, field, INT32_MIN, std::greater<>());
}
int32_t TimedOperator::GetMinLongInField(int32_t first, int32_t last, int16_t field) const {
    return SearchLong(*this, first, last, field, INT32_MAX, std::less<>());
}
