// The bars of "XYZ,100,T,false". History is walked from the newest tick back, so the oldest day, which is loaded in part, is cut backward;
// a day that turns out to be whole is cut again, forward from its start. Live ticks go on from the newest bar.
#pragma once
#include "quillmod/bars/BarsetNotifier.h"
#include "quillmod/plugins/OneShotTimer.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/ticks/TickBasedSymbol.h"
#include "quillmod/plugins/ticks/TickReader.h"

class TickBasedBarset final : public IBarSet, public BarsetNotifier, private ITicListener {
public:
    static bool Serves(std::string_view symbol, IBar::EINTERVAL) { return ParseTickBasedSymbol(symbol).has_value(); }
    // The symbol decides the interval; its value is written into the host's options.
    TickBasedBarset(ManagerServices& manager, const char* symbol, IBar::EINTERVAL, IBarSubscriptionOptions& options)
        : TickBasedBarset(manager, *ParseTickBasedSymbol(symbol), options) {}

    bool Start();
    void Close();
    bool IsClosed() const { return m_closed; }

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    IBar::EINTERVAL GetInterval() const override { return m_interval; }
    int GetMultiplier() const override;
    double GetMultiplierValue() const override { return m_value; }
    int GetCount() const override { return int(m_bars.size()); }
    IBar* GetLastBar() const override { return GetBar(GetCount() - 1); }
    int32_t GetLastBarTime() const override { return m_bars.empty() ? 0 : m_bars.back().startTime; }
    int32_t GetFirstBarTime() const override { return m_bars.empty() ? 0 : m_bars.front().startTime; }
    IBar* GetBar(int index) const override { return index >= 0 && index < GetCount() ? &m_bars[size_t(index)] : nullptr; }
    int IsComplete() const override { return !m_loading; }
    int IsCIDPending() const override { return 0; }
    int RequestMoreBars(int count) override;
    void Refresh() override;
    void ShrinkToTime(int32_t time, int compact) override;
    void ShrinkToCount(uint32_t count, int compact) override;
    void AddListener(IBarListener* listener) override { BarsetNotifier::AddListener(listener); }
    void RemoveListener(IBarListener* listener) override { BarsetNotifier::RemoveListener(listener); }
    int HasMoreData() const override { return m_ticks ? m_ticks->IsMoreAvailable() : 0; }
    int GetErrorCode() const override { return m_error; }

private:
    TickBasedBarset(ManagerServices& manager, const TickBasedSymbol& symbol, IBarSubscriptionOptions& options);
    void ReleaseTicks();
    void ForgetBars();
    void DropOldest(size_t count);

    void OnTicBackFill(ITicSet*) override;
    void OnTicBackFillComplete(ITicSet*) override { GoOn(); }
    void OnTicUpdate(ITicSet*, ITic* tick) override;
    void OnTicError(ITicSet*, int code) override;

    bool WantsMore() const;
    void WalkBack();
    void RebuildOldestDay(const TickReader& ticks);
    void GoOn();
    void TellChangedBars(size_t first);

    ManagerServices& m_manager;
    const std::string m_symbol;
    const IBar::EINTERVAL m_interval;
    const double m_value;
    BarSubscriptionOptions m_options;
    TickFilter m_filter;
    std::unique_ptr<ITickBasedBarBuilder> m_builder;
    mutable TickBasedBars m_bars; // handed out for reading through const operations

    ITicSet* m_ticks = nullptr; // may be shared with other sets, which ask it for more too
    int m_barLimit = 0;         // 0: back to the start time
    int m_walked = 0;           // ticks, from the newest one back
    int m_walkedAtRequest = -1; // while a request of this set is out
    int32_t m_dayStart = 0;     // of the oldest tick that was walked
    int m_dayTicks = 0;         // of that day so far
    int m_builtDayTicks = 0;    // of them in its range bars
    bool m_shrunk = false;      // the bars no longer reach as far as the walk

    bool m_loading = true, m_reachedStart = false, m_endOfData = false, m_closed = false;
    int m_error = 0;
    int m_run = 0; // changes when a listener refreshes or closes the set
    OneShotTimer m_nextPump{m_manager, [this] { GoOn(); }};
};

using TickBasedBarsetPlugin = BarSetPluginOf<TickBasedBarset>;
