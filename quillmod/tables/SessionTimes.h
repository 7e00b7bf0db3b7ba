// The trading session of a symbol in UTC, as the market tables give it, and what follows from it: trading days and session tests.
#pragma once
#include <cstdint>
#include <string>

class Quillmod;

class SymbolSessionTimes {
public:
    explicit SymbolSessionTimes(const char* symbol);
    const char* GetSymbol() const { return m_symbol.c_str(); }
    int IsOvernight() const { return m_overnight; }
    void GetOpenTime(int32_t* hour, int32_t* minute) const;
    bool IsInSession(int32_t time) const;

private:
    int32_t m_openHour = 0, m_openMinute = 0, m_closeHour = 0, m_closeMinute = 0;
    std::string m_symbol;
    int m_open = 0, m_close = 0; // hour x 100 + minute
    int m_overnight = 0;
};

int IsSymbolHoliday(Quillmod* manager, const char* symbol, int32_t time);
bool IsBusinessDay(Quillmod* manager, const char* symbol, int32_t time); // neither weekend nor holiday
// The session's start on the day of that time, or so many days earlier; never on a weekend or holiday. 0 when there is none.
int32_t TradingDayStart(Quillmod* manager, const SymbolSessionTimes& session, int32_t time, int daysBack);

// What hosts ask for when they want no limit.
constexpr bool IsWholeDay(int openHour, int openMinute, int closeHour, int closeMinute) {
    return openHour == 0 && openMinute == 0 && closeHour == 23 && closeMinute == 59;
}
// The session's hours hold at the reference time; `cachedOffset` (kNoOffset at first) spares its lookup at the next call.
constexpr int32_t kNoOffset = 123456789;
int IsTimeInSession(int32_t time, const char* symbol, int openHour, int openMinute, int closeHour, int closeMinute, int32_t reference,
                    int32_t* cachedOffset);
