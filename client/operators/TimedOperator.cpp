#include "client/operators/TimedOperator.h"

#include "ECommon/EPrice.h"
#include "client/operators/SessionServices.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/MsgWnd.h"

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
    ForgetExtremes(INT32_MIN);
    m_resetTold = told;
    m_sets.ForEach(*this, [](TRecordSet& set) { set.Reset(); });
    m_resetting = false;
}

void TimedOperator::OnDataChanged(int32_t first, int32_t last, int mode) {
    E_ASSERT(IsGuiThread()); // which alone changes records; the lock is for hosts that read them on other threads
    ForgetExtremes(first);
    m_dataFirst = m_count ? std::min(m_dataFirst, first) : first;
    m_dataLast = m_count ? std::max(m_dataLast, last) : last;
    m_calcFirst = std::max(m_calcFirst, m_dataFirst);
    m_calcLast = std::min(m_calcLast, m_dataLast);
    m_count = m_dataLast - m_dataFirst + 1;
    m_sets.ForEach(*this, [&](TRecordSet& set) { set.Update(first, last, mode); });
}

void TimedOperator::SetLastRecord(int32_t last) {
    ForgetExtremes(last);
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

ETime TimedOperator::NarrowToView() {
    ETime from = m_session.GetServerETime();
    for (const TRecordSet* set : m_sets.All()) {
        int32_t first = 0, last = 0;
        uint32_t time = 0; // a window without data may look anywhere
        if (auto* input = dynamic_cast<InputSink*>(set->GetSink()))
            time = input->Reader().NarrowToView().GetValue();
        else if (set->GetRecRange(&first, &last))
            set->GetETime(first, TRecordSet::OpenTime, &time);
        from = std::min(from, ETime(time));
    }
    if (m_count) m_calcFirst = std::max(m_calcFirst, std::min(GetIndex(from, nullptr), m_calcLast)); // whoever looks there again asks again
    return from;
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

std::optional<std::string> TimedOperator::GetRecString(int32_t record, int16_t field) const {
    const uint8_t type = GetPriceType(field);
    if (double count; type == kPriceCommas && GetRecDouble(record, field, &count)) // it may need more than 31 bits
        return PriceDoubleToText(count, kPriceCommas);
    uint32_t value;
    if (!GetRecDWord(record, field, &value)) return std::nullopt;
    const bool isBeyond = int32_t(value) == INT32_MAX || int32_t(value) == INT32_MIN; // all units that there are
    if (double exact; isBeyond && GetRecDouble(record, field, &exact)) return PriceDoubleToText(exact, type);
    return PriceToText(int32_t(value), type);
}

namespace {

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

TimedOperator::Extremes TimedOperator::ReadExtremes(int32_t first, int32_t last, int16_t field) const {
    constexpr int64_t kPart = 512;
    double part[kPart];
    Extremes found{first, last, field, kInfinity, -kInfinity};
    EnterRead();
    for (int64_t record = first; record <= last; record += kPart) {
        const std::span<double> values(part, size_t(std::min(kPart, last - record + 1)));
        ReadColumn(int32_t(record), field, values);
        for (const double value : values) { // never one that isn't a number
            found.min = value < found.min ? value : found.min;
            found.max = value > found.max ? value : found.max;
        }
    }
    LeaveRead();
    return found;
}

// Charts ask this of each field with every trade, which changes the newest record alone: the extremes of those before it are kept.
TimedOperator::Extremes TimedOperator::ExtremesOf(int32_t first, int32_t last, int16_t field) const {
    constexpr size_t kMostKept = 32;
    Extremes newest = ReadExtremes(last, last, field);
    if (first >= last) return newest;
    const std::lock_guard guard(m_extremesLock);
    auto kept =
        std::ranges::find_if(m_extremes, [&](const Extremes& e) { return e.first == first && e.last == last - 1 && e.field == field; });
    if (kept == m_extremes.end()) {
        if (m_extremes.size() >= kMostKept) m_extremes.clear();
        kept = m_extremes.insert(m_extremes.end(), ReadExtremes(first, last - 1, field));
    }
    newest.min = std::min(newest.min, kept->min);
    newest.max = std::max(newest.max, kept->max);
    return newest;
}

void TimedOperator::ForgetExtremes(int32_t changedFrom) {
    const std::lock_guard guard(m_extremesLock);
    std::erase_if(m_extremes, [&](const Extremes& e) { return e.last >= changedFrom; });
}

double TimedOperator::GetMaxDoubleInField(int32_t first, int32_t last, int16_t field) const {
    const double max = first > last ? -kInfinity : ExtremesOf(first, last, field).max;
    return max == -kInfinity ? 0 : max;
}
double TimedOperator::GetMinDoubleInField(int32_t first, int32_t last, int16_t field) const {
    const double min = first > last ? kInfinity : ExtremesOf(first, last, field).min;
    return min == kInfinity ? 0 : min;
}
int32_t TimedOperator::GetMaxLongInField(int32_t first, int32_t last, int16_t field) const {
    return SearchLong(*this, first, last, field, INT32_MIN, std::greater<>());
}
int32_t TimedOperator::GetMinLongInField(int32_t first, int32_t last, int16_t field) const {
    return SearchLong(*this, first, last, field, INT32_MAX, std::less<>());
}

std::string TitleOf(const TRecordSet* input) { return input && input->GetOperator() ? input->GetOperator()->GetTitle() : ""; }
std::string ExprOf(const TRecordSet* input, bool regionalPrefix) {
    return input && input->GetOperator() ? input->GetOperator()->GetExpr(regionalPrefix) : "";
}
