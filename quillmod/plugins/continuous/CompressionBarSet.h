// A plug-in in front of another one: makes weeks and months from its days, or bars of several minutes from its single ones, and passes
// every other series through.
#pragma once
#include "quillmod/history/BarSet.h"
#include "quillmod/plugins/OwnedSets.h"
#include "quillmod/plugins/RelayedBarSet.h"

enum CompressionMode { kCompressDays = 1, kCompressMinutes = 2 }; // bits

class CCompressionBarSubscription final : public RelayedBarSet {
public:
    CCompressionBarSubscription(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval,
                                const IBarSubscriptionOptions& options, IBarSetPlugin& source, int mode);
    bool Start();

    int GetMultiplier() const override { return 1; }
    double GetMultiplierValue() const override { return 1; }
    int GetCount() const override { return Shown().GetCount(); }
    IBar* GetLastBar() const override { return Shown().GetLastBar(); }
    int32_t GetLastBarTime() const override { return Shown().GetLastBarTime(); }
    int32_t GetFirstBarTime() const override { return Shown().GetFirstBarTime(); }
    IBar* GetBar(int index) const override { return Shown().GetBar(index); }
    int IsComplete() const override { return m_complete; }
    int RequestMoreBars(int count) override;
    void Refresh() override;
    void ShrinkToTime(int32_t time, int compact) override { Shown().ShrinkToTime(time, compact); }
    void ShrinkToCount(uint32_t count, int compact) override { Shown().ShrinkToCount(count, compact); }

private:
    bool IsCompressed() const { return m_factor > 1; }
    IBarSet& Shown() const { return IsCompressed() || !GetInner() ? m_periods : *GetInner(); }
    int InSourceBars(int count) const;
    void ReleaseInner() override;

    void OnBackFill(IBarSet* source) override;
    void OnBackFillComplete(IBarSet* source) override;
    void OnCIDApplied(IBarSet* source) override;
    void OnCIDPending(IBarSet* source) override { OnCIDApplied(source); }
    void OnBarUpdate(IBarSet* source, IBar* newest) override;
    void OnBarError(IBarSet* source, int code) override;
    void OnBeforeShrink(IBarSet* source) override;

    int32_t PeriodOf(int32_t time) const;
    int FindSourceBar(int32_t period) const; // the index of the first one in that period or later
    void AddPeriods(int first, int last);    // made of the source's bars from `first` up to before `last`
    void RebuildNewestPeriods();
    void Rebuild();

    IBarSetPlugin& m_source;
    const int m_factor; // about how many of the source's bars make one
    int m_wantedCount;
    int m_lastAskedAt = 0; // the count at which more was asked for
    bool m_complete = false;
    mutable BarSet m_periods;
    int m_settledBars = -1; // of the source, in all periods but the newest; -1 when they may have changed
};

class CCompressionBarSetPlugin : public IBarSetPlugin {
public:
    CCompressionBarSetPlugin(ManagerServices& manager, IBarSetPlugin* source, int mode); // the source, if any, outlives it

    int CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) override;
    IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener, IBarSubscriptionOptions* options) override;
    int UnsubscribeBars(IBarSet* set, IBarListener* listener) override;

private:
    ManagerServices& m_manager;
    IBarSetPlugin* const m_source;
    const int m_mode;
    OwnedSets<CCompressionBarSubscription> m_sets;
};
