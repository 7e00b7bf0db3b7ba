// Bars, the series that hold them, their options, listeners and plug-ins. Times are seconds since 1970 UTC.
#pragma once
#include "quillmod/include/ILock.h"

class IBar {
public:
    // 0 and more: minutes.
    enum EINTERVAL : int32_t {
        kDaily = -1,
        kWeekly = -2,
        kMonthly = -3,
        kTicks = -100,
        kSeconds = -101,
        kVolume = -102,
        kPriceChange = -103,
        kRange = -104
    };

    virtual ~IBar() = default;
    virtual EINTERVAL GetInterval() const = 0;
    virtual int GetMultiplier() const { return 1; } // the size of the unit, for tick-based bars
    virtual double GetMultiplierValue() const = 0;
    virtual double GetLow() const = 0;
    virtual double GetLast() const = 0;
    virtual double GetHigh() const = 0;
    virtual double GetOpen() const = 0;
    virtual double GetOpenInterest() const { return 0; }
    virtual uint32_t GetVolume() const = 0;                      // saturates
    virtual double GetFullVolume() const { return GetVolume(); } // where a bar knows more than 32 bits hold
    virtual int32_t GetStartTime() const = 0;
    virtual int32_t GetEndTime() const = 0; // 0 when the bar has none
    virtual int GetTickIndex() const = 0;
};

class IBarSet;

class IBarListener {
public:
    virtual void OnBackFill(IBarSet* set) = 0;
    virtual void OnBackFillComplete(IBarSet* set) = 0; // also for a listener that comes later
    virtual void OnCIDApplied(IBarSet* set) = 0;
    virtual void OnCIDPending(IBarSet* set) = 0; // Refresh brings the corrected bars
    virtual void OnBarUpdate(IBarSet* set, IBar* newest) = 0;
    virtual void OnBarError(IBarSet* set, int code) = 0;
    virtual void OnReserved(IBarSet*) {}
    virtual void OnBeforeShrink(IBarSet*) {}
    virtual void OnAfterShrink(IBarSet*) {}

protected:
    ~IBarListener() = default;
};

// A time-ordered series of one symbol; index 0 is the oldest bar. A bar stays valid until the set changes: lock the set meanwhile.
class IBarSet : public ILock {
public:
    explicit IBarSet(int threadModel) : ILock(threadModel) {}
    IBarSet(const IBarSet&) = delete;
    IBarSet& operator=(const IBarSet&) = delete;

    virtual const char* GetSymbol() const = 0;
    virtual IBar::EINTERVAL GetInterval() const = 0;
    virtual int GetMultiplier() const { return 1; }
    virtual double GetMultiplierValue() const = 0;
    virtual int GetCount() const = 0;
    virtual IBar* GetLastBar() const = 0;
    virtual int32_t GetLastBarTime() const = 0; // both times: 0 when empty
    virtual int32_t GetFirstBarTime() const = 0;
    virtual IBar* GetBar(int index) const = 0; // null outside the series
    virtual int IsComplete() const = 0;
    virtual int IsCIDPending() const = 0;
    virtual int RequestMoreBars(int count) = 0; // 1 when a request was made
    virtual void Refresh() = 0;
    virtual void ShrinkToTime(int32_t time, int compact) = 0; // keeps what starts at or after the time
    virtual void ShrinkToCount(uint32_t count, int compact) = 0;
    virtual void AddListener(IBarListener* listener) = 0;
    virtual void RemoveListener(IBarListener* listener) = 0;
    virtual int HasMoreData() const = 0; // of the last answer; those of history say 0
    virtual int GetErrorCode() const = 0;

    static constexpr int IsIntraday(IBar::EINTERVAL interval) { return interval >= 0; }
    static constexpr int IsDaily(IBar::EINTERVAL interval) { return interval == IBar::kDaily; }
    static constexpr int IsWeekly(IBar::EINTERVAL interval) { return interval == IBar::kWeekly; }
    static constexpr int IsMonthly(IBar::EINTERVAL interval) { return interval == IBar::kMonthly; }
    static constexpr int IsDWM(IBar::EINTERVAL interval) { return interval >= IBar::kMonthly && interval <= IBar::kDaily; }
    static constexpr int IsTick(IBar::EINTERVAL interval) { return interval >= IBar::kRange && interval <= IBar::kTicks; }
    int IsIntraday() const { return IsIntraday(GetInterval()); }
    int IsDaily() const { return IsDaily(GetInterval()); }
    int IsWeekly() const { return IsWeekly(GetInterval()); }
    int IsMonthly() const { return IsMonthly(GetInterval()); }
    int IsDWM() const { return IsDWM(GetInterval()); }
    int IsTick() const { return IsTick(GetInterval()); }
};

// What part of the history is wanted, and how. Setters answer the object, for chaining. Start time and bar count exclude each other:
// setting one makes the other -1.
class IBarSubscriptionOptions {
public:
    virtual ~IBarSubscriptionOptions() = default;
    virtual void Clone(IBarSubscriptionOptions** out) const = 0;
    virtual int32_t GetStartTime() const = 0;
    virtual IBarSubscriptionOptions& SetStartTime(int32_t time) = 0;
    virtual int32_t GetEndTime() const = 0;
    virtual IBarSubscriptionOptions& SetEndTime(int32_t time) = 0;
    virtual int GetBarCount() const = 0;
    virtual IBarSubscriptionOptions& SetBarCount(int count) = 0;
    virtual int GetOptionSwitch() const = 0;
    virtual IBarSubscriptionOptions& SetOptionSwitch(int on) = 0;
    virtual IBarSubscriptionOptions& SetSessionStart(int hour, int minute) = 0;
    virtual int GetSessionStartHour() const = 0;
    virtual int GetSessionStartMinute() const = 0;
    virtual IBarSubscriptionOptions& SetSessionEnd(int hour, int minute) = 0;
    virtual int GetSessionEndHour() const = 0;
    virtual int GetSessionEndMinute() const = 0;
    virtual int GetSessionFilter() const = 0;
    virtual IBarSubscriptionOptions& SetSessionFilter(int on) = 0;
    virtual int GetRealTime() const = 0;
    virtual IBarSubscriptionOptions& SetRealTime(int on) = 0;
    virtual int GetMidnightSwitch() const = 0;
    virtual IBarSubscriptionOptions& SetMidnightSwitch(int on) = 0;
    virtual int GetMultiplier() const = 0;
    virtual IBarSubscriptionOptions& SetMultiplier(int multiplier) = 0;
    virtual double GetMultiplierValue() const = 0;
    virtual IBarSubscriptionOptions& SetMultiplierValue(double multiplier) = 0;
    virtual uint8_t GetSplitAdjust() const = 0;
    virtual IBarSubscriptionOptions& SetSplitAdjust(uint8_t on) = 0; // of minutes; days and longer bars come as they were traded
    virtual uint8_t GetUseSettlement() const = 0;
    virtual IBarSubscriptionOptions& SetUseSettlement(uint8_t on) = 0;
};

class IBarSetPlugin {
public:
    virtual ~IBarSetPlugin() = default;
    virtual int CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) = 0;
    virtual IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                   IBarSubscriptionOptions* options) = 0;
    virtual int UnsubscribeBars(IBarSet* set, IBarListener* listener) = 0; // not 0: the set was the plug-in's own
};

// Bars that the user has edited, laid over the feed's.
class IBarEditMap {
public:
    virtual ~IBarEditMap() = default;
    virtual IBar* FindBar(int32_t time) = 0;
    virtual int IsEmpty() = 0;
};

class IBarEditContainer {
public:
    virtual ~IBarEditContainer() = default;
    virtual IBarEditMap* GetEditMap(const char* symbol, IBar::EINTERVAL interval, int multiplier) = 0;
};
