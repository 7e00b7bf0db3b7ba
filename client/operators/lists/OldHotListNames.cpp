#include "client/operators/lists/OpTopList.h"

static constexpr struct {
    std::string_view old, current;
} kRenamed[] = {
    {"US Stocks Point Gainers", "US Stocks: Point Gainers"},
    {"US Stocks Point Losers", "US Stocks: Point Losers"},
    {"US Stocks Pct Gainers", "US Stocks: Pct Gainers"},
    {"US Stocks Pct Losers", "US Stocks: Pct Losers"},
    {"US Stocks Volume", "US Stocks: Volume"},
    {"US Stocks #Trades", "US Stocks: Trades"},
    {"US Index Pct Gainers", "US Index: Pct Gainers"},
    {"US Index Pct Losers", "US Index: Pct Losers"},
    {"US Stocks Very Short Term Up", "US Stocks: Very Short Term Up"},
    {"US Stocks Very Short Term Down", "US Stocks: Very Short Term Down"},
    {"US Stocks Largest Range", "US Stocks: Largest Range"},
    {"US Stocks Unusual Volume", "US Stocks: Unusual Volume"},
    {"US Stocks Unfilled Gaps", "US Stocks: Unfilled Gaps"},
    {"US Stocks Above VWAP (cents)", "US Stocks: Above VWAP (cents)"},
    {"US Stocks Below VWAP (cents)", "US Stocks: Below VWAP (cents)"},
    {"US Stocks Most Volatile", "US Stocks: Most Volatile"},
    {"AMEX Stocks: #Trades", "AMEX Stocks: Trades"},
    {"AMEX Stocks Largest Range", "AMEX Stocks: Largest Range"},
    {"AMEX New Yearly Lows", "AMEX Stocks: New Yearly Lows"},
    {"AMEX Stocks Most Volatile", "AMEX Stocks: Most Volatile"},
    {"AMEX Stocks Unfilled Gaps", "AMEX Stocks: Unfilled Gaps"},
    {"AMEX Stocks Unusual Volume", "AMEX Stocks: Unusual Volume"},
    {"AMEX Stocks Very Short Term Up", "AMEX Stocks: Very Short Term Up"},
    {"AMEX Very Short Term Down", "AMEX Stocks: Very Short Term Down"},
    {"NYSE Stocks: #Trades", "NYSE Stocks: Trades"},
    {"NYSE Stocks Largest Range", "NYSE Stocks: Largest Range"},
    {"NYSE New Yearly Lows", "NYSE Stocks: New Yearly Lows"},
    {"NYSE Stocks Most Volatile", "NYSE Stocks: Most Volatile"},
    {"NYSE Stocks Unfilled Gaps", "NYSE Stocks: Unfilled Gaps"},
    {"NYSE Stocks Unusual Volume", "NYSE Stocks: Unusual Volume"},
    {"NYSE Stocks Very Short Term Up", "NYSE Stocks: Very Short Term Up"},
    {"NYSE Very Short Term Down", "NYSE Stocks: Very Short Term Down"},
    {"NASDAQ Stocks: #Trades", "NASDAQ Stocks: Trades"},
    {"NASDAQ tocks Largest Range", "NASDAQ Stocks: Largest Range"},
    {"NASDAQ New Yearly Lows", "NASDAQ Stocks: New Yearly Lows"},
    {"NASDAQ Stocks Most Volatile", "NASDAQ Stocks: Most Volatile"},
    {"NASDAQ Stocks Unfilled Gaps", "NASDAQ Stocks: Unfilled Gaps"},
    {"NASDAQ Stocks Unusual Volume", "NASDAQ Stocks: Unusual Volume"},
    {"NASDAQ Stocks Very Short Term Up", "NASDAQ Stocks: Very Short Term Up"},
    {"NASDAQ Very Short Term Down", "NASDAQ Stocks: Very Short Term Down"},
};

std::string CurrentHotListName(const std::string& name) {
    for (const auto& row : kRenamed)
        if (row.old == name) return std::string(row.current);
    return name;
}
