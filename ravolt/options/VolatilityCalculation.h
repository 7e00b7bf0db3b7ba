// The mean volatility of an underlying, from the live quotes of three calls and three puts near the money, which its chain names in lines
// that begin with a semicolon. When these cost only cents, the next three of each speak. Owned by the chain.
#pragma once
#include "ravolt/options/OptionRecord.h"

#include <memory>

struct MyVolatilityCalculationItem {
    explicit MyVolatilityCalculationItem(LiveRows& rows) : m_quote(rows) {}
    double Price(FieldId field) const { return PriceOf(m_quote, field); }
    std::string Describe() const;

    LiveRow m_quote;
    char m_type = 0;
    double m_strike = 0, m_distance = 0;
    double m_underlyingTrade = 0; // 0: of another future, whose price isn't known
    int m_daysLeft = 0;
};

class MyVolatilityCalculationObject {
public:
    explicit MyVolatilityCalculationObject(LiveRows& rows) : m_rows(rows) {}

    void SetLines(const std::vector<std::string>& lines); // ";C_XYZ AB_50_30_48.5_1.5": type, symbol, strike, days, price, distance
    void SubscribeAll();                                  // those that were refused before
    std::optional<double> MeanVolatility(const OptionMarket& market) const; // percent; none until the first six have their quotes
    bool HasExpired() const { return !m_Calls.empty() && DaysLeft() < 0; }
    std::string OwnOption() const; // one on the underlying itself; empty when none is known
    std::vector<std::string> Dump() const;

private:
    using Items = std::vector<std::unique_ptr<MyVolatilityCalculationItem>>;
    void AddLine(const std::string& line);
    int DaysLeft() const; // of the options that the lines name

    LiveRows& m_rows;
    std::vector<std::string> m_lines;
    Items m_Calls, m_Puts;
    int m_dayOfLines = 0;
};
