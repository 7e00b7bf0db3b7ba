// A window onto a time series: bars, ticks or studies. Records are counted from the bar of the start time, so that sets which are
// shown together agree on their numbers.
#pragma once
#include "client/include/ETimeRange.h"
#include "client/include/ETrade.h"
#include "client/include/HostRecords.h"

#include <span>

class TimedOperator;
class TRecordSet;
namespace MultiThreading {
class ReadWriteLock;
}

struct ITRecSetSink { // code 0: the window slid by a; 1: records a to b changed; 2: everything is new
    virtual void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) = 0;

protected:
    ~ITRecSetSink() = default;
};

constexpr int32_t kNoRecord = INT32_MIN;

class TRecordSet {
public:
    enum Mode { Fixed = 0, Slides = 1, Extends = 2, WholeIndex = 3, WholeSeries = 4 };
    enum TimeKind { CloseTime = 0, OpenTime = 1, FromOpen = 2, SessionInfo = 3 };

    void SetSink(ITRecSetSink* sink) { m_sink = sink; }
    ITRecSetSink* GetSink() const { return m_sink; }
    int Init(int nRecs, uint32_t time); // time 0: the request's own start time
    int SetNRecs(int32_t n, bool keepEnd);
    void Scroll(int32_t delta, bool notify);
    void scrollToData(int which); // 0 to the newest record, 1 to the oldest
    void SetAutoUpdate(int mode) { m_mode = mode; }
    int OnSize(int32_t first, int32_t last);
    int RqDataAtTime(uint32_t from, uint32_t to);
    bool IsRequestPending() const;
    bool IsHistoric() const; // no new records will come
    void EnterRead() const;  // brackets reading; nests
    void LeaveRead() const;

    // Outputs stay as they are when the answer is false. 0 records: no data yet.
    int32_t GetRecRange(int32_t* first, int32_t* last) const;
    bool GetRecDWord(int32_t rec, int16_t field, uint32_t* out) const;
    bool GetRecDouble(int32_t rec, int16_t field, double* out) const;
    void ReadColumn(int32_t first, int16_t field, std::span<double> out) const; // not-a-number where there is no value
    bool GetRecString(int32_t rec, int16_t field, char* buffer, int size) const;
    bool GetRecTrade(int32_t rec, ETrade* out) const;
    bool GetRecSummary(int32_t rec, BarSummary* out) const;
    void* GetRecPointer(int32_t rec, int16_t field) const;
    int32_t GetIndex(uint32_t time, bool* approximate) const;   // true: only the nearest one
    bool GetETime(int32_t rec, int which, uint32_t* out) const; // also beyond both ends of the data
    uint32_t GetETime0() const { return m_range.eTime0.GetValue(); }
    int16_t GetFieldIx(const char* name) const; // -1 unknown
    bool GetFieldTitle(int16_t field, char* buffer, int size) const;
    uint8_t GetPriceType(int16_t field) const;
    uint32_t GetIntervalDWord() const;
    double GetMaxDoubleInField(int16_t field) const; // over the window
    double GetMaxDoubleInField(int32_t first, int32_t last, int16_t field) const;
    double GetMinDoubleInField(int16_t field) const;
    double GetMinDoubleInField(int32_t first, int32_t last, int16_t field) const;
    bool GetExpr(char* buffer, int size, bool flag, uint32_t* out) const;
    bool GetTitle(char* buffer, int size) const;
    bool GetIntervalString(char* buffer, int size, bool longForm) const;
    bool GetParameterString(char* buffer, int size, bool flag) const;
    bool GetNewExpr(char* buffer, int size, const char* text) const;
    const char* GetOperatorClassName() const;

    // For operators; hosts create sets by ArkwellClient::CreateTRecordSet and delete them by DeleteTRecordSet.
    TRecordSet(TimedOperator* source, const ETimeRange& range, int mode); // attaches itself
    ~TRecordSet();
    TRecordSet(const TRecordSet&) = delete;
    TRecordSet& operator=(const TRecordSet&) = delete;
    TimedOperator* GetOperator() const { return m_operator; }
    MultiThreading::ReadWriteLock* getLock() const;     // null without an operator
    int32_t GetOffset() const { return m_offset; }      // operator record = record + offset
    void Update(int32_t first, int32_t last, int mode); // in operator records, like the next
    void LimitEnd(int32_t last);
    void Reset();
    void OperatorGone() { m_operator = nullptr; } // from now on every read answers its empty result

private:
    bool IsWhole() const { return m_mode >= WholeIndex; }
    int32_t OperatorRecord(int32_t record) const;
    void MoveWindow(int64_t delta);
    void Notify(int code, int32_t a, int32_t b);

    ITRecSetSink* m_sink = nullptr;
    TimedOperator* m_operator;
    ETimeRange m_range;
    int m_mode;
    int32_t m_first = 0, m_last = 0; // operator records; of no meaning for a whole series
    int32_t m_offset = 0;
    int32_t m_followEnd = 0; // the newest record that the window has followed
};
