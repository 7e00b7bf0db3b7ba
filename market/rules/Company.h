// What a stock's quote tells beyond the day: figures from its past prices and its latest quarterly report.
#pragma once
#include "market/rules/Listing.h"

struct Company {
    static constexpr int kDaysToReport = 30; // from the end of a quarter

    Company() = default;
    Company(const Listing& stock, int day); // as it is known when that day opens

    int64_t averageVolume = 0; // of 20 days

    int reportDay = 0; // the end of the quarter
    int32_t shares = 0;
    double beta = 0;
    double earnings = 0, annualDividend = 0, cashFlow = 0, bookValue = 0;                 // a share
    double earningsGrowth = 0, revenueGrowth = 0, returnOnEquity = 0, returnOnAssets = 0; // percent
    double currentRatio = 0, longDebtToEquity = 0;
};

// The highest and the lowest trade in the sessions of the 52 weeks before a day, in units and in the shares of that day.
struct YearRange {
    YearRange() = default;
    YearRange(const Listing& stock, int day);

    int64_t high = 0, low = 0;
};
