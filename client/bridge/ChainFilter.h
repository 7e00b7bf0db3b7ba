// Which contracts of a chain a host wants, as its request text tells: root, lowest and highest strike, "Puts" or "Calls", expirations,
// strike range, price of the underlying, serial number, exercise style.
#pragma once
#include <bitset>
#include <string>
#include <vector>

struct ChainContract {
    std::string symbol;
    int expiry = 0; // yyyymmdd
    double strike = 0;
    char side = 0;             // 'C', 'P' or 0
    bool onNextFuture = false; // not asked for, but its price tells the volatility when that of the others doesn't
};

class ChainFilter {
public:
    explicit ChainFilter(const std::string& argument);
    const std::string& GetRoot() const { return m_root; } // without its exchange

    // By expiration and strike, calls before puts. Contracts near the price come once more as lines that begin with ";", those of the next
    // month behind the first.
    std::vector<std::string> Select(std::vector<ChainContract> contracts, int today) const; // yyyymmdd

private:
    enum StrikeRange { InTheMoney = 0, AtTheMoney = 1, NearTheMoney = 2, OutOfTheMoney = 3, AllStrikes = 4 };
    bool IsExpiryWanted(const ChainContract& contract, const std::vector<int>& months, int today) const;
    void KeepNearest(std::vector<ChainContract>& contracts, size_t eachSide) const; // of every expiration
    void AddVolatilityLines(const std::vector<ChainContract>& contracts, int today, std::vector<std::string>& lines) const;

    std::string m_root;
    double m_lowest = 0, m_highest = 0; // 0: any
    char m_side = 0;
    std::bitset<20> m_expirations; // 0 later than a year, 1 all others, 2 to 13 the months of this year, 14 and 15 the next two
    int m_range = AllStrikes;
    double m_price = 0; // 0: not told
};
