#include "quillmod/plugins/continuous/CompressionBarSet.h"

#include "quillmod/base/TimeHelpers.h"

#include <algorithm>
#include <ranges>

static int FactorOf(IBar::EINTERVAL interval, int mode) {
    constexpr int kTradingDaysInWeek = 5, kDaysInMonth = 30;
    if (mode & kCompressDays && interval == IBar::kWeekly) return kTradingDaysInWeek;
    if (mode & kCompressDays && interval == IBar::kMonthly) return kDaysInMonth;
    return mode & kCompressMinutes && interval > 1 ? int(interval) : 1;
}

CCompressionBarSubscription::CCompressionBarSubscription(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval,
                                                         const IBarSubscriptionOptions& options, IBarSetPlugin& source, int mode)
    : RelayedBarSet(manager, symbol, interval, options), m_source(source), m_factor(FactorOf(interval, mode)),
      m_wantedCount(options.GetBarCount()), m_periods(&manager, symbol, interval, options.GetUseSettlement(), 0, 0) {}

int CCompressionBarSubscription::InSourceBars(int count) const { return int(std::min<int64_t>(int64_t(count) * m_factor, INT32_MAX)); }

bool CCompressionBarSubscription::Start() {
    BarSubscriptionOptions options(&m_options);
    if (m_wantedCount > 0) options.SetBarCount(InSourceBars(m_wantedCount));
    const IBar::EINTERVAL finer = IBarSet::IsDWM(m_interval) ? IBar::kDaily : IBar::EINTERVAL(1);
    SetInner(m_source.SubscribeBars(m_symbol.c_str(), IsCompressed() ? finer : m_interval, this, &options));
    if (!GetInner()) return false;
    m_complete = GetInner()->IsComplete();
    Rebuild();
    return true;
}

void CCompressionBarSubscription::ReleaseInner() {
    IBarSet* const inner = GetInner();
    SetInner(nullptr);
    if (inner) m_source.UnsubscribeBars(inner, this);
}

int CCompressionBarSubscription::RequestMoreBars(int count) {
    IAutoLock lock(this);
    if (!m_complete) return 0;
    m_wantedCount = SaturateTime(int64_t(std::max(m_wantedCount, GetCount())) + count);
    m_complete = false; // first: a source may answer inside the call
    if (RelayedBarSet::RequestMoreBars(InSourceBars(count))) return 1;
    m_complete = true;
    return 0;
}

void CCompressionBarSubscription::Refresh() {
    IAutoLock lock(this);
    if (!m_complete || !GetInner()) return;
    m_complete = false;
    m_lastAskedAt = 0;
    m_settledBars = -1;
    RelayedBarSet::Refresh();
}

void CCompressionBarSubscription::OnBackFill(IBarSet* source) {
    if (!GetInner()) return;
    Rebuild();
    RelayedBarSet::OnBackFill(source);
}

void CCompressionBarSubscription::OnBackFillComplete(IBarSet* source) {
    if (!GetInner()) return;
    Rebuild();
    if (const int count = GetCount(); count < m_wantedCount && count != m_lastAskedAt) {
        m_lastAskedAt = count;
        m_complete = false;
        if (GetInner()->RequestMoreBars(InSourceBars(m_wantedCount - count))) return;
    }
    m_complete = true;
    RelayedBarSet::OnBackFillComplete(source);
}

void CCompressionBarSubscription::OnCIDApplied(IBarSet* source) {
    m_settledBars = -1;
    OnBackFillComplete(source);
}

void CCompressionBarSubscription::OnBarUpdate(IBarSet* source, IBar* newest) {
    if (!GetInner()) return;
    IAutoLock lock(this);
    if (m_periods.GetCount() && m_settledBars >= 0)
        RebuildNewestPeriods();
    else
        Rebuild();
    if (GetLastBar()) RelayedBarSet::OnBarUpdate(source, newest);
}

void CCompressionBarSubscription::OnBarError(IBarSet* source, int code) {
    m_complete = true; // so that Refresh can try again
    RelayedBarSet::OnBarError(source, code);
}

void CCompressionBarSubscription::OnBeforeShrink(IBarSet* source) {
    m_settledBars = -1;
    m_complete = m_complete && source->IsComplete();
    RelayedBarSet::OnBeforeShrink(source);
}

int32_t CCompressionBarSubscription::PeriodOf(int32_t time) const {
    if (IBarSet::IsDWM(m_interval)) return NormalizeBarTime(time, m_interval);
    return AlignToIntervalStart(time, m_interval, m_options.GetSessionStartHour(), m_options.GetSessionStartMinute());
}

int CCompressionBarSubscription::FindSourceBar(int32_t period) const {
    const auto indices = std::views::iota(0, GetInner()->GetCount());
    const auto isEarlier = [&](int index) {
        const IBar* const bar = GetInner()->GetBar(index);
        return !bar || PeriodOf(bar->GetStartTime()) < period;
    };
    return int(std::ranges::partition_point(indices, isEarlier) - indices.begin());
}

void CCompressionBarSubscription::AddPeriods(int first, int last) {
    std::vector<CGenericBar> periods;
    for (int i = first; i < last; ++i) {
        const IBar* const bar = GetInner()->GetBar(i);
        if (!bar) continue;
        const int32_t start = PeriodOf(bar->GetStartTime());
        if (periods.empty() || periods.back().GetStartTime() != start) {
            CGenericBar& period = periods.emplace_back(*bar);
            period.SetInterval(m_interval);
            period.SetStartTime(start);
            if (m_interval > 0) period.SetEndTime(SaturateTime(start + int64_t(m_interval) * kSecondsPerMinute));
            continue;
        }
        CGenericBar& period = periods.back();
        period.SetHigh(std::max(period.GetHigh(), bar->GetHigh()));
        period.SetLow(std::min(period.GetLow(), bar->GetLow()));
        period.SetLast(bar->GetLast());
        period.SetVolume(period.GetFullVolume() + bar->GetFullVolume());
        if (bar->GetOpenInterest() != 0) period.SetOpenInterest(bar->GetOpenInterest());
    }
    if (!periods.empty() && periods.back().GetStartTime() < m_periods.GetFirstBarTime())
        std::ranges::reverse(periods); // each goes in front
    for (const CGenericBar& period : periods) m_periods.AddBar(period);
}

void CCompressionBarSubscription::RebuildNewestPeriods() {
    const int count = GetInner()->GetCount();
    const auto beginOf = [&](int32_t period) { // it lies a few bars from the end, however long the series is
        int index = count;
        for (const IBar* bar; index > 0 && (!(bar = GetInner()->GetBar(index - 1)) || PeriodOf(bar->GetStartTime()) >= period);) --index;
        return index;
    };
    const int32_t newest = m_periods.GetLastBarTime();
    const int first = beginOf(newest);
    m_periods.RemoveRange(newest - 1, INT32_MAX);
    AddPeriods(first, count);
    if (m_periods.GetLastBarTime() > newest) m_settledBars += beginOf(m_periods.GetLastBarTime()) - first;
}

// A back-fill changes the ends only; when the source has other bars between them than before, all is made anew.
void CCompressionBarSubscription::Rebuild() {
    if (!IsCompressed()) return;
    IAutoLock lock(this);
    const auto countSettled = [&] { return FindSourceBar(m_periods.GetLastBarTime()) - FindSourceBar(m_periods.GetFirstBarTime()); };
    if (m_periods.GetCount() && countSettled() != m_settledBars) m_periods.Clear();

    const int whole = FindSourceBar(PeriodOf(GetInner()->GetFirstBarTime()) + 1); // the first period may lack its beginning
    if (m_periods.GetCount()) {
        const int known = FindSourceBar(m_periods.GetFirstBarTime());
        RebuildNewestPeriods();
        AddPeriods(whole, known);
    } else {
        AddPeriods(whole, GetInner()->GetCount());
    }
    m_settledBars = countSettled();
}

CCompressionBarSetPlugin::CCompressionBarSetPlugin(ManagerServices& manager, IBarSetPlugin* source, int mode)
    : m_manager(manager), m_source(source), m_mode(mode), m_sets(manager) {}

int CCompressionBarSetPlugin::CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) {
    return m_source && !IBarSet::IsTick(interval) && m_source->CanHandleSymbol(symbol, interval);
}

IBarSet* CCompressionBarSetPlugin::SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                                 IBarSubscriptionOptions* given) {
    if (!m_source || !symbol) return nullptr;
    BarSubscriptionOptions defaults;
    IBarSubscriptionOptions& options = given ? *given : defaults;
    if (options.GetBarCount() == -1 && options.GetStartTime() == -1) options.SetBarCount(defaults.GetBarCount());
    auto* const set = m_sets.Add(std::make_unique<CCompressionBarSubscription>(m_manager, symbol, interval, options, *m_source, m_mode));
    set->AddListener(listener);
    if (set->Start()) return set;
    m_sets.Release(set);
    return nullptr;
}

int CCompressionBarSetPlugin::UnsubscribeBars(IBarSet* set, IBarListener*) {
    if (!m_sets.Find(set)) return 0;
    m_sets.Release(set);
    return 1;
}
