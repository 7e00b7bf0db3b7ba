#include "market/rules/Research.h"

#include "market/rules/Company.h"
#include "market/rules/History.h"
#include "market/rules/Sectors.h"
#include "platform/core/include/Text.h"

#include <cmath>

namespace {

constexpr int kDaysOf52Weeks = 52 * kDaysPerWeek, kMonthsPerQuarter = 3, kQuartersPerYear = 4;
constexpr uint64_t kTraitDraws = 80, kShortDraws = 81;

std::string Decimal(double value) { return Format("%.2f", value); }
std::string Whole(double value) { return Format("%.0f", value); }
std::string DateText(int day) { return std::to_string(NumberOfDay(day)); }
double Growth(double from, double to, int years = 1) { return 100 * (std::pow(to / from, 1.0 / years) - 1); }

// A stock as it is known when a session opens. Prices and volumes are those of that day's shares.
class Past {
public:
    Past(const Listing& stock, int day) : stock(stock), day(day), last(TradingDayBefore(day)), date(DateOfDay(day)) {}

    const Listing& stock;
    const int day, last; // the latter has the newest close
    const Date date;

    int MonthEnd() const { return DayOfDate(date.year, date.month, 0); }
    int QuarterEnd() const { return DayOfDate(date.year, (date.month - 1) / kMonthsPerQuarter * kMonthsPerQuarter + 1, 0); }
    int YearEnd() const { return DayOfDate(date.year, 1, 0); }
    int YearsAgo(int years) const { return last - years * kDaysOf52Weeks; }

    double Close(int past) const { // of that day, or of the session before it
        past = TradingDayBefore(past + 1);
        return double(TradingDay(stock, past).ClosingPrice()) * stock.Unit() / SplitSince(past);
    }
    double Volume(int past) const { return double(TradingDay(stock, past).ExpectedVolume()) * SplitSince(past); }
    double Average(double (Past::*figure)(int) const, int sessions) const {
        double sum = 0;
        for (int i = 0, past = last; i < sessions; ++i, past = TradingDayBefore(past)) sum += (this->*figure)(past);
        return sum / sessions;
    }
    int SessionsSince(int past) const { // at least one
        int sessions = 1;
        for (int each = TradingDayBefore(last); each > past; each = TradingDayBefore(each)) ++sessions;
        return sessions;
    }

    // Dividends go ex once a quarter, in a month and on a day that are the company's own.
    int ExDay(int quartersAgo) const {
        const auto inMonth = [&](int month) { return TradingDayBefore(DayOfDate(date.year, month, int(Trait(0, 5, 25)))); };
        int month = kMonthsPerYear - int(Trait(1, 0, kMonthsPerQuarter));
        while (inMonth(month) > last) month -= kMonthsPerQuarter;
        return inMonth(month - quartersAgo * kMonthsPerQuarter);
    }
    double DividendsSince(int past, const Company& company) const {
        int paid = 0;
        while (paid < kQuartersPerYear && ExDay(paid) > past) ++paid;
        return paid * company.annualDividend / kQuartersPerYear;
    }

    double Trait(uint64_t which, double low, double high) const { return Draw(kTraitDraws, which, low, high); } // never changes
    double ShortPart(int monthsAgo) const {                                                                     // of the float
        return Trait(2, 0.01, 0.06) * Draw(kShortDraws, uint64_t(date.year * kMonthsPerYear + date.month - monthsAgo), 0.85, 1.15);
    }

private:
    int SplitSince(int past) const { return past < stock.price.splitDay && stock.price.splitDay <= day ? 2 : 1; }
    double Draw(uint64_t kind, uint64_t n, double low, double high) const {
        return low + (high - low) * double(stock.price.own(kind, n) % 1000) / 1000;
    }
};

using Values = std::vector<ResearchValue>;

Values Averages(const Past& past) {
    const auto price = [&](int sessions) { return Decimal(past.Average(&Past::Close, sessions)); };
    const auto volume = [&](int sessions) { return Whole(past.Average(&Past::Volume, sessions)); };
    return {{"Price50", price(50)},
            {"Price150", price(150)},
            {"Price200", price(200)},
            {"Volume10", volume(10)},
            {"Volume25", volume(25)},
            {"Volume50", volume(50)},
            {"Volume90", volume(past.SessionsSince(past.last - 90))},
            {"VolumeMonth", volume(past.SessionsSince(past.MonthEnd()))}};
}

Values Returns(const Past& past) {
    const Company company(past.stock, past.day);
    const struct {
        int since;
        const char *price, *priceReturn, *totalReturn, *dividends;
    } spans[] = {{past.YearsAgo(1), "_52WkPrice", "_52WkReturn1", "_52WkReturn2", "_52WkDividend"},
                 {past.MonthEnd(), "MonthEndPrice", "MTDReturn1", "MTDReturn2", "MTDDividend"},
                 {past.QuarterEnd(), "QtrEndPrice", "QTDReturn1", "QTDReturn2", "QTDDividend"},
                 {past.YearEnd(), "YearEndPrice", "YTDReturn1", "YTDReturn2", "YTDDividend"}};
    const int exDay = past.ExDay(0);
    Values values{{"LatestDivAnnceDate", DateText(TradingDayBefore(exDay - 14))},
                  {"LastExDate", DateText(exDay)},
                  {"LastRecordDate", DateText(TradingDayBefore(exDay + 5))},
                  {"LastPayDate", DateText(TradingDayBefore(exDay + 22))}};
    for (const auto& span : spans) {
        const double first = past.Close(span.since), last = past.Close(past.last), dividends = past.DividendsSince(span.since, company);
        values.insert(values.end(), {{span.price, Decimal(first)},
                                     {span.priceReturn, Decimal(Growth(first, last))},
                                     {span.totalReturn, Decimal(Growth(first, last + dividends))},
                                     {span.dividends, Decimal(dividends)}});
    }
    return values;
}

// Earnings follow the price of their quarter's end, so over the years they grow as it does.
Values Ratios(const Past& past) {
    constexpr int kYears = 5, kDaysPerMonth = 30;
    const Company company(past.stock, past.day);
    const double price = past.Close(past.last), reportPrice = past.Close(company.reportDay), priceEarnings = price / company.earnings;
    double highest = priceEarnings, lowest = priceEarnings;
    for (int ago = 0; ago < kYears * kDaysPerYear; ago += kDaysPerMonth) {
        const double then = past.Close(past.last - ago) / past.Close(company.reportDay - ago) * reportPrice / company.earnings;
        highest = std::max(highest, then);
        lowest = std::min(lowest, then);
    }
    const auto growth = [&](int years) { return Growth(past.Close(company.reportDay - years * kDaysPerYear), reportPrice, years); };
    const double margin = past.Trait(3, 4, 22);
    return {{"PEI_HI", Decimal(highest)},
            {"PEI_LO", Decimal(lowest)},
            {"HistRelPE", Decimal(priceEarnings / ((highest + lowest) / 2))},
            {"EPSTRENDGR1", Decimal(company.earningsGrowth)},
            {"EPSTRENDGR3", Decimal(growth(3))},
            {"EPSTRENDGR5", Decimal(growth(kYears))},
            {"DIVTRENDGR1", Decimal(company.earningsGrowth * past.Trait(4, 0.4, 1))},
            {"REVTRENDGR1", Decimal(company.revenueGrowth)},
            {"REVTRENDGR3", Decimal((company.revenueGrowth + growth(3)) / 2)},
            {"TTMNPM%", Decimal(margin)},
            {"TTMSALEPS", Decimal(100 * company.earnings / margin)},
            {"CASHPS", Decimal(company.cashFlow * past.Trait(5, 0.3, 1.5))},
            {"ALTD2CAP", Decimal(100 * company.longDebtToEquity / (1 + company.longDebtToEquity))},
            {"ACURRATIO", Decimal(company.currentRatio)},
            {"BOOKVAL", Decimal(company.bookValue)},
            {"PRICEBOOK", Decimal(price / company.bookValue)}};
}

Values Ownership(const Past& past) {
    const Company company(past.stock, past.day);
    const double insiders = past.Trait(6, 0.5, 20), floating = std::round(company.shares * (1 - insiders / 100));
    const auto sold = [&](int monthsAgo) { return std::round(floating * past.ShortPart(monthsAgo)); };
    const double now = sold(0), monthAgo = sold(1), yearEnd = sold(past.date.month);
    return {{"ShortInterest", Whole(now)},
            {"PSHORTINT", Whole(monthAgo)},
            {"MonthSHINChange", Whole(now - monthAgo)},
            {"MonthSHINPercent", Decimal(Growth(monthAgo, now))},
            {"YearSHINChange", Whole(now - yearEnd)},
            {"YearSHINPercent", Decimal(Growth(yearEnd, now))},
            {"Ratio", Decimal(now / double(company.averageVolume))},
            {"FLOAT", Whole(floating)},
            {"IOTSHR0", Decimal(past.Trait(7, 35, 78))},
            {"ITTLSHRCS", Decimal(insiders)}};
}

Values Profile(const Past& past) {
    const Industry& industry = IndustryOf(past.stock.root);
    return {{"INDUSTRY", industry.name}, {"SECTOR", industry.SectorName()}};
}

constexpr struct {
    std::string_view name;
    Values (*values)(const Past&);
} kDatasets[] = {{"Returns", Returns}, {"Averages", Averages}, {"Ratios", Ratios}, {"Ownership", Ownership}, {"Profile", Profile}};

} // namespace

std::vector<ResearchValue> Research(std::string_view dataset, const Listing& stock, int64_t now) {
    for (const auto& row : kDatasets)
        if (row.name == dataset) return row.values(Past(stock, History(stock, now).ShownDay()));
    return {};
}
