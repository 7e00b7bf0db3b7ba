#include "quillmod/playback/BarHistoryPlaybackBarSet.h"

#include "platform/core/include/Calendar.h"
#include "quillmod/base/SubscriptionOptions.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

static bool StartsBefore(const BarHistoryPlaybackBar& bar, int32_t time) { return bar.GetStartTime() < time; }

BarHistoryPlaybackBarSet::BarHistoryPlaybackBarSet(ManagerServices& manager, std::shared_ptr<const Series> recorded, const char* symbol,
                                                   IBar::EINTERVAL interval, const IBarSubscriptionOptions* options)
    : IBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(&manager), m_recorded(std::move(recorded)),
      m_symbol(symbol), m_interval(interval), m_options(std::make_unique<BarSubscriptionOptions>(options)) {
    manager.AddLiveSet(this);
    Load();
    ReportSoon();
}

BarHistoryPlaybackBarSet::~BarHistoryPlaybackBarSet() { BarHistoryPlaybackBarSet::Close(); }

void BarHistoryPlaybackBarSet::Close() {
    ManagerServices* const manager = std::exchange(m_manager, nullptr);
    if (!manager) return;
    manager->RemoveLiveSet(this);
    CloseNotifier();
}

IBar* BarHistoryPlaybackBarSet::GetBar(int index) const {
    return index >= 0 && size_t(index) < m_bars.size() ? &m_bars[size_t(index)] : nullptr;
}

// The bars' times are the file's clock times taken as UTC, so the session is a time of day there too. It may pass midnight. Charts only
// align their bars to it: at 0:00 Tokyo opens, and all bars count.
bool BarHistoryPlaybackBarSet::IsInSession(const BarHistoryPlaybackBar& bar) const {
    if (!m_options->GetSessionFilter()) return true;
    const int start = (m_options->GetSessionStartHour() * 60 + m_options->GetSessionStartMinute()) * 60,
              end = (m_options->GetSessionEndHour() * 60 + m_options->GetSessionEndMinute()) * 60, length = std::abs(end - start);
    if (!IsIntraday(m_interval) || length <= 60 || kSecondsPerDay - length <= 60) return true;
    const int time = (bar.GetStartTime() % kSecondsPerDay + kSecondsPerDay) % kSecondsPerDay;
    return start < end ? time >= start && time <= end : time >= start || time <= end;
}

void BarHistoryPlaybackBarSet::TakeBars(size_t first, size_t last) {
    Series taken;
    std::copy_if(m_recorded->begin() + ptrdiff_t(first), m_recorded->begin() + ptrdiff_t(last), std::back_inserter(taken),
                 [this](const BarHistoryPlaybackBar& bar) { return IsInSession(bar); });
    m_bars.insert(m_bars.begin(), taken.begin(), taken.end());
    m_oldest = first;
}

void BarHistoryPlaybackBarSet::Load() {
    const size_t available = m_recorded->size();
    const int count = m_options->GetBarCount();
    const int32_t start = m_options->GetStartTime(), end = m_options->GetEndTime();
    m_loaded = count > 0 || (start > 0 && start <= end);
    if (count > 0) {
        TakeBars(available - std::min(available, size_t(count)), available);
    } else if (m_loaded) {
        const auto place = [&](int32_t time) {
            return size_t(std::lower_bound(m_recorded->begin(), m_recorded->end(), time, StartsBefore) - m_recorded->begin());
        };
        TakeBars(place(start), std::max(place(start), place(end)));
    }
}

void BarHistoryPlaybackBarSet::ReportSoon() {
    ITimerHeap* const timers = m_manager ? m_manager->GetTimerHeap() : nullptr;
    if (timers) timers->AddTimer(1, this, 0);
}

void BarHistoryPlaybackBarSet::OnTimerHeapEvent(intptr_t) {
    if (m_loaded)
        BNFireOnBarBackFillComplete(this);
    else
        BNFireOnBarError(this, 0);
}

int BarHistoryPlaybackBarSet::RequestMoreBars(int count) {
    if (count < 1 || m_oldest == 0) return 0;
    TakeBars(m_oldest - std::min(m_oldest, size_t(count)), m_oldest);
    m_loaded = true;
    ReportSoon();
    return 1;
}

void BarHistoryPlaybackBarSet::Refresh() {
    m_bars.clear();
    m_oldest = 0;
    Load();
    ReportSoon();
}

void BarHistoryPlaybackBarSet::DropOldest(size_t count) {
    if (count == 0) return;
    BNFireOnBeforeShrink(this);
    const auto kept = m_bars.begin() + ptrdiff_t(count);
    const auto oldest = kept == m_bars.end() ? m_recorded->end()
                                             : std::lower_bound(m_recorded->begin(), m_recorded->end(), kept->GetStartTime(), StartsBefore);
    m_oldest = size_t(oldest - m_recorded->begin());
    m_bars.erase(m_bars.begin(), kept);
    BNFireOnAfterShrink(this);
}

void BarHistoryPlaybackBarSet::ShrinkToTime(int32_t time, int) {
    DropOldest(size_t(std::lower_bound(m_bars.begin(), m_bars.end(), time, StartsBefore) - m_bars.begin()));
}

void BarHistoryPlaybackBarSet::ShrinkToCount(uint32_t count, int) { DropOldest(m_bars.size() - std::min<size_t>(m_bars.size(), count)); }
