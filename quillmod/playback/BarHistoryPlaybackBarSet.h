// A bar set that is filled from recorded bars at once and says so a second later.
#pragma once
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/include/Playback.h"

#include <memory>

class BarHistoryPlaybackBarSet : public IBarSet, public BarsetNotifier, public ILiveSet {
public:
    using Series = std::vector<BarHistoryPlaybackBar>; // oldest first

    BarHistoryPlaybackBarSet(ManagerServices& manager, std::shared_ptr<const Series> recorded, const char* symbol, IBar::EINTERVAL interval,
                             const IBarSubscriptionOptions* options);
    ~BarHistoryPlaybackBarSet() override;
    void Close() override;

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
    int HasMoreData() const override { return m_oldest > 0; }
    int GetErrorCode() const override { return 0; }
    void OnTimerHeapEvent(intptr_t param) override;

private:
    void Load();
    void TakeBars(size_t first, size_t last); // in front of the others
    bool IsInSession(const BarHistoryPlaybackBar& bar) const;
    void DropOldest(size_t count);
    void ReportSoon();

    ManagerServices* m_manager; // null once closed
    std::shared_ptr<const Series> m_recorded;
    std::string m_symbol;
    IBar::EINTERVAL m_interval;
    std::unique_ptr<IBarSubscriptionOptions> m_options;
    mutable Series m_bars; // handed out for reading through const operations
    size_t m_oldest = 0;   // place in the recorded bars up to which they have been taken, those outside the session included
    bool m_loaded = false;
};
