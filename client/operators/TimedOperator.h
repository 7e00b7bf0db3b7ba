// Base of everything that serves a time series. Record numbers here are the operator's own; the offset of a set exists in TRecordSet alone.
#pragma once
#include "client/include/TRecordSet.h"
#include "client/operators/AttachedSets.h"
#include "client/refdata/MT/ReadWriteLock.h"

#include <mutex>
#include <optional>
#include <vector>

class TimedOperator;

// The sink of an operator that reads another one's records.
struct InputSink : ITRecSetSink {
    virtual TimedOperator& Reader() = 0;

protected:
    ~InputSink() = default;
};

class TimedOperator : public Operator {
public:
    TimedOperator(uint16_t type, SessionServices& session);

    enum SizeMode { Calculate = 1, AtTime = 2 };               // AtTime: first and last are times
    enum SizeAnswer { Waiting = 1, Partly = 2, Complete = 3 }; // after Complete every set is reset
    virtual int OnSize(int mode, int32_t first, int32_t last) = 0;
    virtual bool OnInputDataChanged(TRecordSet*, int32_t /*first*/, int32_t /*last*/) { return true; }
    virtual void OnInputReset(TRecordSet* input);     // all of its records may be new or gone
    virtual bool IsHistoric() const { return false; } // a span that is over, or has both ends: it gets no new records
    virtual bool IsNumber() const { return false; }   // has no times, and the same value in every record
    virtual int32_t GetIndex(ETime time, bool* approximate) = 0;
    virtual bool GetETime(int32_t record, int16_t which, uint32_t* out) = 0;
    virtual bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const = 0;
    virtual bool GetRecDouble(int32_t record, int16_t field, double* out) const = 0;
    virtual void ReadColumn(int32_t first, int16_t field, std::span<double> out) const; // not-a-number where there is no value
    virtual std::optional<std::string> GetRecString(int32_t record, int16_t field) const;
    virtual int GetLeastTitle() const { return 0; } // a host with less room than this gets none
    virtual uint8_t GetPriceType(int16_t field) const = 0;
    virtual int16_t GetNFields() const = 0;
    virtual int16_t GetFieldIx(const char* name) const = 0;
    virtual void OnDataChanged(int32_t first, int32_t last, int mode);            // without any lock
    double GetMaxDoubleInField(int32_t first, int32_t last, int16_t field) const; // 0: no values
    double GetMinDoubleInField(int32_t first, int32_t last, int16_t field) const;
    virtual int32_t GetMaxLongInField(int32_t first, int32_t last, int16_t field) const;
    virtual int32_t GetMinLongInField(int32_t first, int32_t last, int16_t field) const;
    virtual int RequestCalcRange(int32_t first, int32_t last); // only what was not asked before reaches OnSize
    // Forgets requests for older records at which nobody looks any more. Answers from when on somebody looks: a host's window, or whoever
    // looks at an operator that reads this one. Where nobody does, that is now.
    virtual ETime NarrowToView();
    virtual bool GetRecTrade(int32_t, ETrade*) const { return false; }
    virtual bool GetRecSummary(int32_t, BarSummary*) const { return false; }
    virtual void* GetRecPointer(int32_t, int16_t) const { return nullptr; }

    int32_t GetRecordOfDay(ETime day); // of a daily series; kNoRecord for a day without a session

    void AttachRecordSet(TRecordSet* set);
    void DetachRecordSet(TRecordSet* set);
    bool IsAttached(const TRecordSet* set) const { return m_sets.Contains(set); }
    // Resets every set; skipped while they are being reset. `told`: all changes have been reported, this only ends the waiting for
    // them, so that nobody need compute anything again.
    void NotifyReset(bool told = false);
    bool IsResetTold() const { return m_resetTold; }
    void SetLastRecord(int32_t last); // the data shrank
    int RequestDataAtTime(uint32_t from, uint32_t to) { return OnSize(AtTime, int32_t(from), int32_t(to)); }
    MultiThreading::ReadWriteLock& GetLock() const { return m_lock; }
    virtual uint16_t GetSessionID() const { return m_request.GetInterval().wSessionID; }
    uint32_t GetIntervalDWord() const { return m_request.GetInterval().eTime; }
    int32_t GetDataCount() const { return m_count; } // 0: no data yet, the range below says nothing
    int32_t GetDataFirst() const { return m_dataFirst; }
    int32_t GetDataLast() const { return m_dataLast; }
    virtual int32_t GetLead() const { return 0; } // by how many records a value stands before the newest bar that it is made of

private:
    struct Extremes { // of the values that exist in a range
        int32_t first, last;
        int16_t field;
        double min, max;
    };
    Extremes ReadExtremes(int32_t first, int32_t last, int16_t field) const;
    Extremes ExtremesOf(int32_t first, int32_t last, int16_t field) const;
    void ForgetExtremes(int32_t changedFrom);
    mutable std::mutex m_extremesLock; // hosts ask from threads of their own
    mutable std::vector<Extremes> m_extremes;

protected:
    AttachedSets<TRecordSet> m_sets;
    int32_t m_calcFirst = 0, m_calcLast = 0;
    int32_t m_dataFirst = 0, m_dataLast = 0, m_count = 0;
    bool m_resetting = false, m_resetTold = false;
    mutable MultiThreading::ReadWriteLock m_lock; // over the records; held for changing them, never while the sets are told
};

// Of an operator's input, which may have none any more
std::string TitleOf(const TRecordSet* input);
std::string ExprOf(const TRecordSet* input, bool regionalPrefix = false);
