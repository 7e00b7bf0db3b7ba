// What the library knows of markets and symbols from its tables. Texts stay valid until the manager's library ends.
#pragma once
#include <cstdint>

class ICalendar {
public:
    virtual int GetDateCount() const = 0;
    // The description; null outside the list.
    virtual const char* GetDate(int index, int32_t& year, int32_t& month, int32_t& day) const = 0;

protected:
    ~ICalendar() = default;
};

// By a calendar of holidays; null: none are known.
inline bool IsHoliday(const ICalendar* holidays, int32_t yyyymmdd) {
    for (int index = holidays ? holidays->GetDateCount() : 0; index-- > 0;) {
        int32_t year, month, day;
        if (holidays->GetDate(index, year, month, day) && year * 10000 + month * 100 + day == yyyymmdd) return true;
    }
    return false;
}

// Rescales old prices to today's shares. Values are prices; quantities take the Unadjust forms.
class ISymbolSplitContainer {
public:
    virtual double AdjustValue(double value, int32_t time) const = 0;
    virtual void AdjustValues(double* values, int count, int32_t time) const = 0;
    virtual double UnadjustValue(double value, int32_t time) const = 0;
    virtual void UnadjustValues(double* values, int count, int32_t time) const = 0;
    virtual int GetSplitCount() const = 0;
    virtual bool GetSplit(int index, int32_t& time, int32_t& numerator, int32_t& denominator) const = 0;

protected:
    ~ISymbolSplitContainer() = default;
};

// A session that lies mostly behind midnight belongs to the day after its opening. Both are minutes, the open in the exchange's time.
constexpr bool IsEveningSession(int open, int length) { return open + length / 2 > 24 * 60; }

class IMarketInfoListener {
public:
    virtual void OnMarketInfo(int value) = 0;

protected:
    ~IMarketInfoListener() = default;
};

// Offsets are minutes to add to UTC. `side` of a session: 0 the exchange's time, else UTC. Day sets begin with bit 0, Sunday.
class IMarketInfo {
public:
    virtual void NotifyListener(int value, IMarketInfoListener* listener) = 0;
    virtual void CancelNotify(int value, IMarketInfoListener* listener) = 0;
    virtual const char* GetTimeZoneName(const char* symbol) = 0; // the exchange that keys the symbol's time zone
    virtual double GetMinimumTick(const char* symbol) = 0;
    virtual int GetSessionCount(const char* symbol) = 0;
    virtual void GetSessionTimes(const char* symbol, int session, int32_t& startHour, int32_t& startMinute, int32_t& endHour,
                                 int32_t& endMinute, int side) = 0;
    virtual void GetSessionDetails(const char* symbol, int session, int32_t& startHour, int32_t& startMinute, int32_t& endHour,
                                   int32_t& endMinute, int32_t& length, int32_t& days, int side) = 0;
    virtual void GetPriceFormatText(const char* symbol, char* buffer, int size) = 0;
    virtual void GetSpecDescription(const char* symbol, char* buffer, int size) = 0;
    virtual const ICalendar* GetSymbolCalendar(const char* symbol) = 0;
    virtual void Refresh(int value) = 0;
    virtual void GetSymbolExchangeOffsets(const char* symbol, int32_t& offset, int32_t& noSummerTime) = 0;
    virtual int GetExchangeOffsetAt(int32_t time, const char* exchange) = 0;
    virtual int IsSummerTimeForSymbol(int32_t time, const char* symbol) = 0;
    virtual int GetExchangeIndex(const char* exchange) = 0;
    virtual int GetExchangeCount() = 0;
    virtual const char* GetExchangeName(int index, int declaredOnly) = 0; // this and the next texts: "" for -1, null past the end
    virtual const char* GetExchangeDescription(int index) = 0;
    virtual const char* GetExchangeTimeZoneName(int index) = 0;
    virtual void GetExchangeZone(int index, int32_t& offset, int32_t& summerTime) = 0; // leaves both alone when unknown
    virtual const char* GetExchangeCalendarName(int index) = 0;
    virtual int GetExchangeDelay(int index) = 0; // minutes
    virtual const char* GetExchangeExtra(int index) = 0;
    virtual const ICalendar* GetExchangeCalendarByName(const char* exchange) = 0;
    virtual int GetEntitledExchangeCount() = 0;
    virtual const char* GetEntitledExchange(int index) = 0;
    virtual ISymbolSplitContainer* CreateSplitContainer(const char* symbol) = 0;
    virtual void DeleteSplitContainer(ISymbolSplitContainer* container) = 0;
    virtual bool GetTsxBrokerName(int number, char* buffer, int size) = 0;
    virtual int GetSymbolPriceFormatIndex(const char* symbol) = 0;
    virtual double GetMinimumTickValue(const char* symbol) = 0; // 0 when the tables give none

protected:
    ~IMarketInfo() = default;
};
