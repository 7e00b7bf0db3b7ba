// The plain store behind all bar series: one queue, oldest bar first, whose front part is history. No two bars start at the same time.
#pragma once
#include "quillmod/history/Bar.h"

#include <deque>
#include <string>

class ISymbolSplitContainer;
class Quillmod;

class BarSet : public IBarSet {
public:
    BarSet(Quillmod* manager, const char* symbol, IBar::EINTERVAL interval, bool useSettlement, int32_t wantedStart, int32_t wantedEnd);

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    IBar::EINTERVAL GetInterval() const override { return m_interval; }
    double GetMultiplierValue() const override { return 1; }
    int GetCount() const override;
    IBar* GetLastBar() const override;
    int32_t GetLastBarTime() const override { return m_bars.empty() ? 0 : m_bars.back().GetStartTime(); }
    int32_t GetFirstBarTime() const override { return m_bars.empty() ? 0 : m_bars.front().GetStartTime(); }
    IBar* GetBar(int index) const override;
    int IsComplete() const override { return m_complete; }
    int IsCIDPending() const override { return 0; }
    int RequestMoreBars(int) override { return 0; }
    void Refresh() override {}
    void ShrinkToTime(int32_t time, int compact) override;
    void ShrinkToCount(uint32_t count, int compact) override;
    void AddListener(IBarListener*) override {}
    void RemoveListener(IBarListener*) override {}
    int HasMoreData() const override { return m_moreData; }
    int GetErrorCode() const override { return 0; }
    virtual int GetIntMultiplier() const { return 1; }
    virtual void SetMoreData(int moreData) { m_moreData = moreData; }

    int AddBar(const CGenericBar& bar); // 1 when it went to either end or changed the bar of its time
    int MergeBar(CGenericBar& stored, const CGenericBar& update) const;
    void TakeBars(BarSet& other); // leaves it empty
    void MergeBarSet(const BarSet& other);
    bool AddLiveBar(const CGenericBar& bar); // the newest bar stays open for the next one; false when nothing changed
    // The rest takes no lock: the caller holds it, or nobody else sees the set yet. A bar at `from` stays when it is history.
    void RemoveRange(int32_t from, int32_t to);
    void Clear();
    const CGenericBar* FindBar(int32_t start) const; // null when none starts then
    CInternalBar* getLastBarInternal() { return m_bars.empty() ? nullptr : &m_bars.back(); }
    const CGenericBar& At(size_t index) const { return m_bars[index]; }
    void ApplySplitAdjustment(const ISymbolSplitContainer& splits);
    void ShiftPrices(double difference);
    template <class Test> void RemoveIf(Test test) {
        size_t index = 0, history = m_historyCount;
        std::erase_if(m_bars, [&](const CGenericBar& bar) {
            const bool removed = test(bar);
            if (index++ < history && removed) --m_historyCount;
            return removed;
        });
    }

    void SetSymbol(std::string symbol) { m_symbol = std::move(symbol); }
    void SetInterval(IBar::EINTERVAL interval) { m_interval = interval; }
    void SetComplete(int complete) { m_complete = complete; }
    int32_t GetWantedStart() const { return m_wantedStart; }
    int32_t GetWantedEnd() const { return m_wantedEnd; }
    // The span that an answer speaks for, which may be wider than its bars.
    int32_t GetDeliveredBegin() const { return m_deliveredBegin; }
    int32_t GetDeliveredEnd() const { return m_deliveredEnd; }
    void SetDeliveredBegin(int32_t time) { m_deliveredBegin = time; }
    void SetDeliveredEnd(int32_t time) { m_deliveredEnd = time; }

    int32_t adjustFactor = 0;   // of a history answer; goes with the requests for more
    bool useSettlement = false; // history bars close with the settlement price

private:
    size_t IndexAt(int32_t time) const; // of the first bar that starts then or later
    void Erase(size_t first, size_t last);

    Quillmod* m_manager;
    std::string m_symbol;
    IBar::EINTERVAL m_interval;
    int32_t m_wantedStart, m_wantedEnd;
    int32_t m_deliveredBegin = 0, m_deliveredEnd = 0;
    int m_complete = 0, m_moreData = 0;
    mutable std::deque<CGenericBar> m_bars; // handed out for reading through const operations
    size_t m_historyCount = 0;
};
