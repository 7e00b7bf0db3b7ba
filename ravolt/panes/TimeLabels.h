// Labels and grid columns of the time scale: which ones depends on the interval of the bars and on how many pixels a label has.
#pragma once
#include "ECommon/ETime.h"
#include "client/include/TRecordSet.h"
#include "ravolt/panes/HScalePane.h"

class TimeLabels {
public:
    TimeLabels(CHScalePane& scale, const TRecordSet& set, CDC& dc); // the set is locked and has data
    void Build();

private:
    struct Periods { // between labels and between grid columns, in units of ETime
        uint32_t label, minor, major;
    };
    void BuildFineGrid();
    void BuildTicks();
    bool BuildTicks(const Periods& periods, bool mayFail);
    void BuildIntraday(const Periods& periods);
    void BuildRunningLabels();
    void BuildHours(int64_t minutesPerLabel);
    void BuildSessions(bool weekly);
    void BuildWeeks();
    void BuildMonths(bool everyMonth);
    void BuildYears(int minorStep, int majorStep);
    void SkipEmptyPast();
    void BuildCalendar(int minutes);

    uint32_t Time(int32_t record, int kind) const;
    ETime Shown(int32_t record, int kind) const; // as the user reads it
    ETime Day(int32_t record);                   // to which its session belongs: the exchange's, as in daily bars
    bool StartsSession(int32_t record) const;
    uint32_t SessionStart(int32_t record) const;
    int32_t LastOfSession(int32_t record) const;
    int FittingSessions() const; // side by side in the window
    struct Bar {
        uint32_t open, close;
        bool Holds(uint32_t period) const; // does a period begin within the bar?
    };
    Bar At(int32_t record) const { return {Time(record, TRecordSet::OpenTime), Time(record, TRecordSet::CloseTime)}; }
    int X(int32_t record) const { return m_scale.XFromIndex(record) + m_scale.m_rect.left; }
    int Width(const std::string& text) const { return m_dc.GetTextExtent(text).cx; }

    // From the right to the left; false when there is no room
    enum Align { Centred, FromX };
    bool AddUpper(int x, const std::string& text, Align align, int more = 0);
    bool AddLower(int x, const std::string& text);
    void Store(int left, int width, bool upper, const std::string& text);
    bool AddMonth(int32_t record);
    void AddDays();

    CHScalePane& m_scale;
    const TRecordSet& m_set;
    CDC& m_dc;
    int32_t m_first, m_last; // from one column beyond the left edge on
    int m_height = 0, m_gap = 0;
    int m_upperLimit, m_lowerLimit; // where the labels to the right begin
    bool m_intraday = false;
    uint32_t m_sessionStart = 0; // of the session that Day was last asked for
    ETime m_sessionDay;
};
