// The trading session of a symbol in UTC, as the market tables give it.
#pragma once
#include <cstdint>
#include <string>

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
