// What a symbol stands for: one instrument, however its name is spelled, and the rules that its prices and trades follow.
#pragma once
#include "market/rules/Price.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class Kind { Stock, Regional, Index, Clock, MutualFund, MoneyFund, Forex, Future, Spread, Option, FutureOption };

struct Contract {
    int year = 0, month = 0;
    int expiry = 0; // the last trading day
};

struct Listing {
    Kind kind = Kind::Stock;
    std::string symbol; // in the feed's own spelling
    std::string root;   // the stock or the futures root behind it
    std::string name;
    std::string alias; // the position that was asked for, like "ES 1!", when that named a contract
    const Exchange* exchange = nullptr;
    PriceRule price;   // of the root
    Draws trades;      // times, sizes and places of its trades
    int venue = -1;    // only trades at this one
    Contract contract; // futures, options and the first leg of a spread
    Contract second;   // the other leg
    double strike = 0;
    double oldStrike = 0; // the same before the stock's split, which halves it like the price
    char side = 0;        // 'C' or 'P'
    bool in32nds = false;
    bool corrected = false; // some of its trades are put right a minute later

    char Letter() const; // the category of its records
    char UnitCode() const;
    double Unit() const;
    bool IsFund() const { return kind == Kind::MutualFund || kind == Kind::MoneyFund; }
    int ValueStep() const; // seconds between the values of what is computed and not traded; else 0
    bool IsBusy() const { return exchange == &NasdaqExchange() && !IsContract(); } // a trade and a quote in every second
    bool IsContract() const { return kind >= Kind::Future; }
    bool IsOption() const { return kind >= Kind::Option; }
    int FirstDay() const; // of its trading; contracts live a while only
    int LastDay() const;
    // Whose midnight ends a contract and lets its name go on to the next one. A night session of the day after would begin before that.
    const Exchange& Calendar() const { return exchange == &NightExchange() ? FuturesExchange() : *exchange; }
    bool HasEnded(int64_t now) const { return Calendar().DayAt(now) > LastDay(); }
};

int64_t PreviousClose(const Listing& listing, int day, int64_t lastOfDayBefore); // in the shares of `day`
int OpenInterest(const Listing& listing, int day);
int64_t PriceOf(const Listing& listing, PriceDay& line, int day, int second); // in units of the listing
