#include "client/operators/bars/OpWMQYBar.h"

#include "ECommon/EPrice.h"
#include "client/operators/SessionServices.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

static const OperatorMakerFor<OpWMQYBar> s_maker(OP_WMQYBAR, DataPath::Server);

static constexpr const char* kDayFields[] = {"Open", "High", "Low", "Close", "Volume", "OpenInt"};
static constexpr int kMostDays = 500; // that a changed day is away from the ends of its period

bool OpWMQYBar::Parse(const OpRequest& request) { return BarOperator::Parse(request) && GetSessionID() != 0; }

bool OpWMQYBar::Create() {
    if (!BarOperator::Create()) return false;
    OpRequest days = m_request;
    EInterval interval = days.GetInterval();
    interval.eTime = ETime::kDaily;
    days.SetInterval(interval);
    days.SetType(OP_DAILYBAR);
    m_days.reset(m_session.CreateTRecordSetFromExpr(days, TRecordSet::WholeIndex));
    if (!m_days || !m_days->Init(0, 0)) return false;
    for (size_t i = 0; i < m_dayFields.size(); ++i) {
        m_dayFields[i] = m_days->GetFieldIx(kDayFields[i]);
        if (m_dayFields[i] < 0 && i != kBarOpenInt) return false;
    }
    m_assistant.Attach(m_days.get());
    return true;
}

void OpWMQYBar::OnUserDetached(int left) {
    if (left == 0)
        m_deleteTimer.Start(m_session.GetParam(Param::CacheBars) ? uint32_t(m_session.GetParam(Param::BarCacheSeconds) * 1000) : 100);
}

int OpWMQYBar::OnSize(int mode, int32_t first, int32_t last) {
    int32_t firstDay, lastDay;
    if (!m_loaded && m_days->GetRecRange(&firstDay, &lastDay)) {
        m_loaded = true;
        OnInputDataChanged(m_days.get(), firstDay, lastDay);
    }
    const int answer = m_loaded ? Partly : Waiting;
    uint32_t from, to;
    if (mode == AtTime)
        m_days->RqDataAtTime(uint32_t(first), uint32_t(last));
    else if (GetETime(first, TRecordSet::OpenTime, &from) && GetETime(last, TRecordSet::CloseTime, &to))
        m_days->RqDataAtTime(from, to);
    return answer;
}

BarRecord OpWMQYBar::ReadDay(int32_t day) {
    BarRecord bar;
    uint32_t value, close;
    if (!m_days->GetRecDWord(day, m_dayFields[kBarClose], &value) || !m_days->GetETime(day, TRecordSet::CloseTime, &close)) return bar;
    bar.time = close - 1; // a session that ends at midnight still belongs to its own day
    bar.record = GetIndex(bar.time, nullptr);
    bar.close = int32_t(value);
    for (const auto& [field, member] : {std::pair(kBarOpen, &BarRecord::open), {kBarHigh, &BarRecord::high}, {kBarLow, &BarRecord::low}})
        if (m_days->GetRecDWord(day, m_dayFields[field], &value)) bar.*member = int32_t(value);
    if (m_days->GetRecDWord(day, m_dayFields[kBarVolume], &value)) bar.volume = value;
    if (m_days->GetRecDWord(day, m_dayFields[kBarOpenInt], &value)) bar.openInterest = value;
    bar.Average();
    return bar;
}

bool OpWMQYBar::OnInputDataChanged(TRecordSet*, int32_t first, int32_t last) {
    // To whole periods at both ends.
    const auto widen = [this](int32_t day, int step, const char* trace) {
        uint32_t time;
        if (!m_days->GetETime(day, TRecordSet::CloseTime, &time)) return day;
        const int32_t period = GetIndex(time - 1, nullptr);
        for (int i = 0; i < kMostDays; ++i, day += step)
            if (!m_days->GetETime(day + step, TRecordSet::CloseTime, &time) || GetIndex(time - 1, nullptr) != period) return day;
        E_LOG("%s\n", trace);
        return day;
    };
    first = widen(first, -1, "OpWMQYBar1");
    last = widen(last, 1, "OpWMQYBar2");
    if (m_priceType == kPriceUndefined) m_priceType = m_days->GetPriceType(m_dayFields[kBarClose]);

    Range changed;
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        BarWriter writer(*this);
        for (int32_t day = last; day >= first; --day) writer.Add(ReadDay(day));
        changed = writer.Finish();
    }
    if (changed.first != kNoRecord) OnDataChanged(changed.first, changed.last, 0);
    return true;
}

uint8_t OpWMQYBar::GetPriceType(int16_t field) const { return m_days ? m_days->GetPriceType(field) : BarOperator::GetPriceType(field); }
