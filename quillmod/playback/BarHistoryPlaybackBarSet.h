// A bar set that is filled from recorded bars at once and says so a second later.
#pragma once
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/playback/BarHistorySeries.h"

#include <memory>

class BarHistoryPlaybackBarSet : public IBarSet, public BarsetNotifier {
public:
    BarHistoryPlaybackBarSet(ITimerHeap* timerHeap, std::shared_ptr<const BarHistoryPlaybackDataProvider> provider, const char* symbol,
                             IBar::EINTERVAL interval, const IBarSubscriptionOptions* options);
    ~BarHistoryPlaybackBarSet() override;

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    IBar::EINTERVAL GetInterval() const override { return m_interval; }
    double GetMultiplierValue() const override { return 1; }
    int GetCount() const override { return int(m_bars.size()); }
    IBar* GetLastBar() const override { return GetBar(GetCount() - 1); }
    int32_t GetLastBarTime() const override { return m_bars.empty() ? 0 : m_bars.back().GetStartTime(); }
    int32_t GetFirstBarTime() const override { return m_bars.empty() ? 0 : m_bars.front().GetStartTime(); }
    IBar* GetBar(int index) const override;
    int IsComplete() const override { return m_loaded; }
    int IsCIDPending() const override { return 0; }
    int RequestMoreBars(int count) override;
    void Refresh() override;
    void ShrinkToTime(int32_t time, int compact) override;
    void ShrinkToCount(uint32_t count, int compact) override;
    void AddListener(IBarListener* listener) override { BarsetNotifier::AddListener(listener); }
    void RemoveListener(IBarListener* listener) override { BarsetNotifier::RemoveListener(listener); }
    int HasMoreData() const override;
    int GetErrorCode() const override { return 0; }
    void OnTimerHeapEvent(intptr_t param) override;

private:
    void Load();
    void ReportSoon();

    ITimerHeap* m_timerHeap;
    std::shared_ptr<const BarHistoryPlaybackDataProvider> m_provider;
    std::string m_symbol;
    IBar::EINTERVAL m_interval;
    std::unique_ptr<IBarSubscriptionOptions> m_options;
    mutable std::vector<BarHistoryPlaybackBar> m_bars; // oldest first; handed out for reading through const operations
    uint32_t m_oldestPosition = 0;                     // in the recorded series, counted from its newest bar
    bool m_loaded = false;
};
