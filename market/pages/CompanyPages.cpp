// The pages that only the stock of a company has.
#include "market/pages/SymbolPages.h"
#include "market/rules/Company.h"
#include "market/rules/Research.h"
#include "market/rules/Sectors.h"
#include "market/rules/TradingDay.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

enum Stream : uint64_t { kAnalystDraws = 91, kInsiderDraws };
constexpr int kMonthsPerQuarter = 3, kQuartersPerYear = 4;

std::string Decimal(double value) { return Format("%.2f", value); }
std::string Percent(double value) { return Format("%.2f%%", value); }

int QuarterEnd(const Company& company, int quartersLater) {
    const Date date = DateOfDay(company.reportDay);
    return DayOfDate(date.year, date.month + 1 + quartersLater * kMonthsPerQuarter, 0);
}

// Not those that only touch the company: its own begin with its symbol.
HeadlineFilter OwnNews(const Subject& stock, std::vector<std::string> categories) {
    return {.symbols = {stock.listing.root}, .categories = std::move(categories), .keywords = {stock.listing.root + ' '}};
}

// One dataset of the content service.
class Dataset {
public:
    Dataset(std::string_view name, const Subject& stock) : m_values(Research(name, stock.listing, stock.now)) {}
    double operator[](std::string_view code) const {
        const auto found = std::ranges::find(m_values, code, &ResearchValue::code);
        return found == m_values.end() ? 0 : ParseDouble(found->text);
    }

private:
    std::vector<ResearchValue> m_values;
};

} // namespace

void WriteProfile(Page& page, const Subject& stock) {
    const Company company(stock.listing, stock.day);
    const Industry& industry = IndustryOf(stock.listing.root);
    page.Facts({{"Sector", industry.SectorName()},
                {"Industry", industry.name},
                {"Shares outstanding", CountText(company.shares)},
                {"Average volume", CountText(company.averageVolume)},
                {"Beta", Decimal(company.beta)},
                {"Latest report", DayText(company.reportDay)}});
    page.Heading("Per share, and ratios");
    page.Facts({{"Earnings", Decimal(company.earnings)},
                {"Annual dividend", Decimal(company.annualDividend)},
                {"Cash flow", Decimal(company.cashFlow)},
                {"Book value", Decimal(company.bookValue)},
                {"Current ratio", Decimal(company.currentRatio)},
                {"Earnings growth", Cell::Signed(company.earningsGrowth, "%.2f%%")},
                {"Revenue growth", Cell::Signed(company.revenueGrowth, "%.2f%%")},
                {"Return on equity", Percent(company.returnOnEquity)},
                {"Return on assets", Percent(company.returnOnAssets)},
                {"Long-term debt to equity", Decimal(company.longDebtToEquity)}});
}

void WritePremiumProfile(Page& page, const Subject& stock) {
    WriteProfile(page, stock);
    const YearRange year(stock.listing, stock.day);
    const Dataset returns("Returns", stock), ownership("Ownership", stock);
    constexpr struct {
        const char *name, *price, *prefix;
    } kSpans[] = {{"This month", "MonthEndPrice", "MTD"},
                  {"This quarter", "QtrEndPrice", "QTD"},
                  {"This year", "YearEndPrice", "YTD"},
                  {"52 weeks", "_52WkPrice", "_52Wk"}};
    std::vector<Row> rows;
    for (const auto& span : kSpans) {
        const auto value = [&](const char* code) { return returns[std::string(span.prefix) + code]; };
        rows.push_back({span.name, Decimal(returns[span.price]), Decimal(value("Dividend")), Cell::Signed(value("Return1"), "%.2f%%"),
                        Cell::Signed(value("Return2"), "%.2f%%")});
    }
    page.Heading("Returns");
    page.Table("qrrrr", {"", "First price", "Dividends", "Price return", "Total return"}, rows);
    page.Heading("The year's range, and ownership");
    page.Facts({{"52-week high", stock.Price(year.high)},
                {"52-week low", stock.Price(year.low)},
                {"Float", CountText(int64_t(ownership["FLOAT"]))},
                {"Held by institutions", Percent(ownership["IOTSHR0"])},
                {"Held by insiders", Percent(ownership["ITTLSHRCS"])},
                {"Short interest", CountText(int64_t(ownership["ShortInterest"]))}});
}

// The analysts expect the growth of the latest report to go on, and disagree more the further they look.
void WriteEstimates(Page& page, const Subject& stock) {
    const Company company(stock.listing, stock.day);
    page.Paragraph(Format("The company earned %.2f a share in the year up to %s.", company.earnings, DayText(company.reportDay)));
    std::vector<Row> rows;
    for (int ahead = 1; ahead <= kQuartersPerYear; ++ahead) {
        const uint64_t r = stock.listing.price.own(kAnalystDraws, uint64_t(QuarterEnd(company, ahead)));
        const double mean = company.earnings / kQuartersPerYear * (1 + company.earningsGrowth / 100 * ahead / kQuartersPerYear);
        const double spread = mean * double(3 + r % 4 + 2 * uint64_t(ahead)) / 100;
        rows.push_back({DayText(QuarterEnd(company, ahead)), CountText(int64_t(14 + r / 4 % 5) - 2 * ahead), Decimal(mean - spread),
                        Decimal(mean), Decimal(mean + spread)});
    }
    page.Table("qrrrr", {"Quarter ending", "Analysts", "Low", "Mean", "High"}, rows);
}

void WriteFilings(Page& page, const Subject& stock) {
    constexpr int kReports = 8;
    constexpr size_t kEvents = 4;
    const Company company(stock.listing, stock.day);
    std::multimap<int, Row, std::greater<>> filings;
    for (int ago = 0; ago < kReports; ++ago) {
        const int end = QuarterEnd(company, -ago), filed = TradingDayBefore(end + Company::kDaysToReport + 1);
        const bool isAnnual = DateOfDay(end).month == kMonthsPerYear;
        filings.insert({filed,
                        {DayText(filed), isAnnual ? "10-K" : "10-Q",
                         Format("%s ending %s", isAnnual ? "Annual report for the year" : "Report for the quarter", DayText(end))}});
    }
    for (const Headline& event : stock.news.Find(OwnNews(stock, {"MERG"}), 0, stock.now, kEvents))
        filings.insert({event.day, {DayText(event.day), "8-K", {event.text, "/story/" + event.Key()}}});
    std::vector<Row> rows;
    for (const auto& [day, row] : filings) rows.push_back(row);
    page.Table("qql", {"Filed", "Form", "Content"}, rows);
}

void WriteInsiderTrades(Page& page, const Subject& stock) {
    constexpr int kDays = 180, kOneDayIn = 10;
    constexpr const char* kInsiders[] = {"Chief executive", "Chief financial officer", "Chair of the board", "Director", "General counsel"};
    std::vector<Row> rows;
    for (int day = TradingDayBefore(stock.day); day > stock.day - kDays; day = TradingDayBefore(day)) {
        const uint64_t r = stock.listing.price.own(kInsiderDraws, uint64_t(day));
        if (r % kOneDayIn) continue;
        const int64_t shares = 500 * int64_t(1 + (r >> 16) % 60), price = TradingDay(stock.listing, day).ClosingPrice();
        Cell trade((r >> 32) % 3 ? "Sale" : "Purchase");
        trade.sign = trade.text == "Sale" ? -1 : 1;
        rows.push_back({DayText(day), kInsiders[(r >> 48) % std::size(kInsiders)], trade, CountText(shares), stock.Price(price),
                        CountText(std::llround(double(shares * price) * stock.listing.Unit()))});
    }
    page.Table("qllrrr", {"Day", "Insider", "Trade", "Shares", "Price", "Value"}, rows, "No insider has traded in the last six months.");
}

void WritePressReleases(Page& page, const Subject& stock) {
    WriteHeadlineTable(page, stock.news, OwnNews(stock, {"EARN", "PROD"}), stock.now);
}
