#include "client/operators/bars/OpTimeBins.h"

#include "client/refdata/SessionInfo.h"

#include "ECommon/EPrice.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>
#include <iterator>

namespace {

const OperatorMakerFor<OpTimeBins> s_maker(OP_TIMEBINS);

constexpr const char* kFields[] = {"Close Time", "Open Time", "From Open", "Info"};

ETime InCalendar(ETime time) { return std::clamp(time, ETime::MinValue(), ETime::MaxValue() - ETime(ETime::kDay)); }

} // namespace

bool OpTimeBins::Create() {
    HoursQuery hours = m_request.GetHoursQuery();
    if (GetIntervalDWord() == ETime::kDaily && hours.kindMask & 1) hours.kindMask = 1; // a daily bar holds no extended hours
    SessionInfo sessions;
    if (!E_ASSERT(sessions.Init(hours))) return false;
    m_bins = TimeBins::Make(GetIntervalDWord(), InCalendar(m_request.GetTimeRange().eTime0), sessions);
    return true;
}

void OpTimeBins::OnTimer(uint32_t clock) { ExpireOnTimer(*this, m_deleteTimer, clock); }

int OpTimeBins::Compare(const Operator& other) const {
    const auto order = m_request.GetInterval() <=> other.GetRequest().GetInterval();
    return order < 0 ? -1 : order > 0;
}

int OpTimeBins::OnSize(int mode, int32_t first, int32_t last) {
    if (mode == Calculate) OnDataChanged(first, last, 1);
    return Waiting;
}

int32_t OpTimeBins::GetIndex(ETime time, bool* approximate) {
    time = InCalendar(time);
    const int32_t record = m_bins->Find(time);
    TimeBin bin;
    if (approximate) *approximate = !m_bins->GetBin(record, bin) || time < bin.open || time >= bin.close;
    return record;
}

bool OpTimeBins::GetRecDWord(int32_t record, int16_t field, uint32_t* out) const {
    TimeBin bin;
    if (field < 0 || field >= GetNFields() || !m_bins->GetBin(record, bin)) return false;
    const uint32_t values[] = {bin.close.GetValue(), bin.open.GetValue(), bin.fromOpen, bin.info};
    *out = values[field];
    return true;
}

bool OpTimeBins::GetRecDouble(int32_t record, int16_t field, double* out) const {
    uint32_t value = 0;
    if (!GetRecDWord(record, field, &value)) return false;
    *out = value;
    return true;
}

uint8_t OpTimeBins::GetPriceType(int16_t) const { return kPriceWhole; }

int16_t OpTimeBins::GetNFields() const { return int16_t(std::size(kFields)); }

int16_t OpTimeBins::GetFieldIx(const char* name) const {
    const auto found = std::ranges::find(kFields, std::string_view(name));
    return found == std::end(kFields) ? int16_t(-1) : int16_t(found - kFields);
}
