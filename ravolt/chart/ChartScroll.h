// How a chart moves through time and prices, by itself or together with others: those with time synchronisation have the same time in their
// middle, or where the user has put a date, or their newest bars at the right. Owned by the chart's window.
#pragma once
#include "ravolt/panes/ChartHost.h"

#include <functional>
#include <optional>

class ChartScroll {
public:
    explicit ChartScroll(ChartHost& chart) : m_chart(chart) {}

    void ScrollRecords(int records); // by the wheel and the keys: with Shift all charts do
    void ScrollPages(int pages);
    void ScrollAlone(int records); // unless it goes with others
    int RecordsOfPage() const;
    void ScrollPrice(int percent); // the price scale, which then stays where the user puts it
    void ScrollToNewest();
    bool FollowNewestPrices(); // a formula's may lie hours back; false when they are in sight, or there are none
    enum Position { kLeft, kCenter, kRight };
    bool GoToDate(uint32_t date, Position position); // false without records

    void SetTimeSync(bool on);
    bool IsTimeSync() const { return m_bTimeSync; }
    // The others go there too, as this chart has done already when it was pulled. To rescale: a scale set by hand was meant for other
    // prices.
    void BroadcastTime(int32_t record, int32_t pulled = 0, bool rescales = false);
    void OnSyncTime(bool rescales);        // nothing without synchronisation, like the next two
    void FollowSoon();                     // the chart has new records
    enum class Room { kWindow, kSpacing }; // what gives the chart more or fewer bars
    void KeepCommonTime(Room room, const std::function<void()>& change);

private:
    struct Goal;
    static Goal s_shared; // of those with time synchronisation
    bool ScrollTo(const Goal& goal);
    bool IsLinked() const { return m_bTimeSync && !m_chart.m_bTickChart; } // one of ticks waits until it has bars again
    int32_t ToNewest() const;                                              // records to scroll
    int32_t RecordAt(Position position) const;                             // kNoRecord without any
    int32_t IndexOfTime(uint32_t time) const;                              // the next record when there is none of that time

    ChartHost& m_chart;
    bool m_bTimeSync = false;
    std::optional<int32_t> m_missing; // records from where it stands to the common time, for want of newer bars; none: it isn't there
};
