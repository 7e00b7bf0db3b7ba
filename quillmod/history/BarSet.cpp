#include "quillmod/history/BarSet.h"

#include "platform/core/include/NearSearch.h"
#include "quillmod/base/Logging.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cmath>

static void LogChange(const char* operation) { LogLine(LogSwitch::BarSetProc, __FILE__, __LINE__, 3, "%s", operation); }

BarSet::BarSet(Quillmod* manager, const char* symbol, IBar::EINTERVAL interval, bool useSettlement, int32_t wantedStart, int32_t wantedEnd)
    : IBarSet(manager->IsSingleThreaded()), useSettlement(useSettlement), m_manager(manager), m_symbol(symbol ? symbol : ""),
      m_interval(interval), m_wantedStart(wantedStart), m_wantedEnd(wantedEnd) {}

int BarSet::GetCount() const {
    IAutoLock lock(this);
    return int(m_bars.size());
}

IBar* BarSet::GetBar(int index) const {
    IAutoLock lock(this);
    return index >= 0 && size_t(index) < m_bars.size() ? &m_bars[size_t(index)] : nullptr;
}

IBar* BarSet::GetLastBar() const {
    IAutoLock lock(this);
    return m_bars.empty() ? nullptr : &m_bars.back();
}

size_t BarSet::IndexAt(int32_t time) const { // mostly among the newest
    return FindNear(m_bars.size(), m_bars.size(), [&](size_t i) { return m_bars[i].GetStartTime() < time; });
}

const CGenericBar* BarSet::FindBar(int32_t start) const {
    const size_t index = IndexAt(start);
    return index < m_bars.size() && m_bars[index].GetStartTime() == start ? &m_bars[index] : nullptr;
}

int BarSet::AddBar(const CGenericBar& bar) {
    IAutoLock lock(this);
    if (m_interval == 0) m_interval = bar.GetInterval();
    const int32_t time = bar.GetStartTime();
    if (time == GetLastBarTime()) return m_bars.empty() ? 0 : MergeBar(m_bars.back(), bar);
    if (time > GetLastBarTime()) {
        m_bars.push_back(bar);
        return 1;
    }
    if (time < GetFirstBarTime()) {
        m_bars.push_front(bar);
        ++m_historyCount;
        return 1;
    }
    const size_t index = IndexAt(time);
    if (m_bars[index].GetStartTime() == time) return MergeBar(m_bars[index], bar);
    m_bars.insert(m_bars.begin() + ptrdiff_t(index), bar);
    if (index < m_historyCount) ++m_historyCount;
    return 0;
}

int BarSet::MergeBar(CGenericBar& stored, const CGenericBar& update) const {
    if (stored.isComplete() || update.isComplete()) {
        if (!update.isAuthoritative() || update.IsSame(stored)) return 0;
        stored = update;
        return 1;
    }
    const bool followsLast = stored.GetFlags() & CGenericBar::kFollowsLast;
    stored.SetHigh(followsLast ? update.GetLast() : std::max(stored.GetHigh(), update.GetHigh()));
    stored.SetLow(followsLast ? update.GetLast() : std::min(stored.GetLow(), update.GetLow()));

    int32_t minutesOnly = 0;
    m_manager->GetIntSetting(kSettingBarVolumeRule, &minutesOnly);
    if (!minutesOnly && stored.GetInterval() == IBar::kDaily) {
        if (update.GetFullVolume() != 0) stored.SetVolume(update.GetFullVolume()); // live days carry the day's total, but those of funds
    } else if (!minutesOnly || m_interval >= 0) {
        stored.SetVolume(stored.GetFullVolume() + update.GetFullVolume());
    }

    const bool liveIntoHistory = stored.isAuthoritative() && !update.isAuthoritative();
    const bool historyIntoLive = !stored.isAuthoritative() && update.isAuthoritative();
    if (liveIntoHistory || followsLast) stored.SetLast(update.GetLast());
    if (liveIntoHistory && update.GetOpenInterest() != 0) stored.SetOpenInterest(update.GetOpenInterest());
    if (historyIntoLive || followsLast) stored.SetOpen(update.GetOpen());
    return 1;
}

bool BarSet::AddLiveBar(const CGenericBar& bar) {
    IAutoLock lock(this);
    const size_t before = m_bars.size();
    const bool changed = AddBar(bar);
    if (m_bars.size() == before) return changed;
    CGenericBar& added = m_bars[IndexAt(bar.GetStartTime())]; // of a trade that is reported late it isn't the newest
    added.setComplete(false);
    added.setAuthoritative(true);
    return true;
}

// Not even a set that spans this one replaces it: the last piece of an answer holds the oldest bars and today's.
void BarSet::MergeBarSet(const BarSet& other) {
    IAutoLock lock(this);
    if (other.m_bars.empty()) return;
    // The pieces of an answer fill a hole one after the other; bar by bar, each would move all that came before it.
    if (const size_t at = IndexAt(other.GetFirstBarTime());
        at > 0 && at < m_bars.size() && m_bars[at].GetStartTime() > other.GetLastBarTime()) {
        m_bars.insert(m_bars.begin() + ptrdiff_t(at), other.m_bars.begin(), other.m_bars.end());
        if (at < m_historyCount) m_historyCount += other.m_bars.size();
        return;
    }
    // What is older than this set goes in front in one piece, the rest bar by bar.
    const size_t older = m_bars.empty() ? other.m_bars.size() - 1 : other.IndexAt(GetFirstBarTime());
    for (size_t i = older; i < other.m_bars.size(); ++i) AddBar(other.m_bars[i]);
    m_bars.insert(m_bars.begin(), other.m_bars.begin(), other.m_bars.begin() + ptrdiff_t(older));
    m_historyCount += older;
}

void BarSet::TakeBars(BarSet& other) {
    IAutoLock lock(this);
    if (m_bars.empty()) {
        m_bars.swap(other.m_bars);
        m_historyCount = 0;
    } else {
        MergeBarSet(other);
    }
    other.Clear();
}

void BarSet::Erase(size_t first, size_t last) {
    m_bars.erase(m_bars.begin() + ptrdiff_t(first), m_bars.begin() + ptrdiff_t(last));
    m_historyCount -= std::min(m_historyCount, last) - std::min(m_historyCount, first);
}

void BarSet::RemoveRange(int32_t from, int32_t to) {
    LogChange("RemoveRange");
    if (from >= to) return;
    size_t first = IndexAt(from);
    if (first < m_historyCount && m_bars[first].GetStartTime() == from) ++first;
    Erase(first, std::max(first, IndexAt(to)));
}

void BarSet::Clear() {
    m_bars.clear();
    m_historyCount = 0;
}

void BarSet::ShrinkToTime(int32_t time, int compact) {
    LogChange("ShrinkToTime");
    IAutoLock lock(this);
    Erase(0, IndexAt(time));
    if (compact) m_bars.shrink_to_fit();
}

void BarSet::ShrinkToCount(uint32_t count, int compact) {
    LogChange("ShrinkToCount");
    IAutoLock lock(this);
    if (count >= m_bars.size()) return;
    Erase(0, m_bars.size() - count);
    if (compact) m_bars.shrink_to_fit();
}

void BarSet::ShiftPrices(double difference) {
    for (CGenericBar& bar : m_bars) {
        bar.SetOpen(bar.GetOpen() + difference);
        bar.SetHigh(bar.GetHigh() + difference);
        bar.SetLow(bar.GetLow() + difference);
        bar.SetLast(bar.GetLast() + difference);
    }
}

void BarSet::ApplySplitAdjustment(const ISymbolSplitContainer& splits) {
    for (CGenericBar& bar : m_bars) {
        double prices[] = {bar.GetOpen(), bar.GetLast(), bar.GetHigh(), bar.GetLow()};
        splits.AdjustValues(prices, 4, bar.GetStartTime());
        bar.SetOpen(prices[0]);
        bar.SetLast(prices[1]);
        bar.SetHigh(prices[2]);
        bar.SetLow(prices[3]);
        double quantities[] = {bar.GetFullVolume(), bar.GetOpenInterest()};
        splits.UnadjustValues(quantities, 2, bar.GetStartTime());
        bar.SetVolume(std::trunc(quantities[0]));
        bar.SetOpenInterest(std::trunc(quantities[1]));
    }
}
