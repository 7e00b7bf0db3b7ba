// A bar set and its options whose bars and events come from the test.
#pragma once
#include "quillmod/include/IBarSet.h"

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

class ScriptedBar : public IBar {
public:
    int32_t start = 0; // UTC
    double open = 0, high = 0, low = 0, last = 0, openInterest = 0;
    uint32_t volume = 0;
    ScriptedBar(int32_t time, double o, double h, double l, double c, uint32_t v, double interest = 0)
        : start(time), open(o), high(h), low(l), last(c), openInterest(interest), volume(v) {}

    EINTERVAL GetInterval() const override { return kDaily; }
    double GetMultiplierValue() const override { return 1; }
    double GetLow() const override { return low; }
    double GetLast() const override { return last; }
    double GetHigh() const override { return high; }
    double GetOpen() const override { return open; }
    double GetOpenInterest() const override { return openInterest; }
    uint32_t GetVolume() const override { return volume; }
    int32_t GetStartTime() const override { return start; }
    int32_t GetEndTime() const override { return 0; }
    int GetTickIndex() const override { return 0; }
};

class ScriptedBarSet : public IBarSet {
public:
    ScriptedBarSet(std::string symbol, IBar::EINTERVAL interval) : IBarSet(1), m_symbol(std::move(symbol)), m_interval(interval) {}

    std::vector<ScriptedBar> bars; // oldest first
    std::vector<IBarListener*> listeners;
    std::vector<int> askedFor;         // counts of RequestMoreBars
    std::vector<ScriptedBar> fromFile; // which has them with the next such request, while its end is told later
    bool complete = false;

    void BackFill(std::vector<ScriptedBar> older, bool end = true) { // in front of those that are there
        bars.insert(bars.begin(), older.begin(), older.end());
        Tell([&](IBarListener& l) { l.OnBackFill(this); });
        if (end) Complete();
    }
    void Complete() {
        complete = true;
        Tell([&](IBarListener& l) { l.OnBackFillComplete(this); });
    }
    void Update(const ScriptedBar& bar) { // a live one: new, or the newest in another state
        if (!bars.empty() && bars.back().start == bar.start) bars.pop_back();
        bars.push_back(bar);
        Tell([&](IBarListener& l) { l.OnBarUpdate(this, &bars.back()); });
    }
    void Tell(const std::function<void(IBarListener&)>& event) {
        for (IBarListener* listener : std::vector(listeners)) event(*listener);
    }

    const char* GetSymbol() const override { return m_symbol.c_str(); }
    IBar::EINTERVAL GetInterval() const override { return m_interval; }
    double GetMultiplierValue() const override { return 1; }
    int GetCount() const override { return int(bars.size()); }
    IBar* GetLastBar() const override { return GetBar(GetCount() - 1); }
    int32_t GetLastBarTime() const override { return bars.empty() ? 0 : bars.back().start; }
    int32_t GetFirstBarTime() const override { return bars.empty() ? 0 : bars.front().start; }
    IBar* GetBar(int index) const override {
        return index >= 0 && index < GetCount() ? const_cast<ScriptedBar*>(&bars[size_t(index)]) : nullptr;
    }
    int IsComplete() const override { return complete; }
    int IsCIDPending() const override { return 0; }
    int RequestMoreBars(int count) override {
        if (!complete) return 0;
        askedFor.push_back(count);
        bars.insert(bars.begin(), fromFile.begin(), fromFile.end());
        fromFile.clear();
        complete = false;
        return 1;
    }
    void Refresh() override {}
    void ShrinkToTime(int32_t, int) override {}
    void ShrinkToCount(uint32_t, int) override {}
    void AddListener(IBarListener* listener) override { listeners.push_back(listener); }
    void RemoveListener(IBarListener* listener) override { std::erase(listeners, listener); }
    int HasMoreData() const override { return 0; }
    int GetErrorCode() const override { return 0; }

private:
    std::string m_symbol;
    IBar::EINTERVAL m_interval;
};
