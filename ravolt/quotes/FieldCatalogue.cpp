#include "ravolt/quotes/FieldCatalogue.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/SnapshotFieldFilter.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

namespace {

using enum FieldFormat;
using enum QuoteField::Flag;

// The place in the menus of a field that the service may define under this name.
constexpr QuoteField Defined(const char* name, const char* meaning) {
    return {Snap::FirstServerDefined, name, "", meaning, ServerDefined, kZentrikOnly};
}

// id, name, abbreviation, meaning, format, flags
// clang-format off
constexpr QuoteField kInstrument[] = {
    {Snap::Symbol, "Symbol", "Sym", "The symbol.", Text},
    {Snap::Title, "Title", "Ttl", "The name of the company, index or contract.", Text},
    {Field::Exchange, "Exchange", "Ex", "The exchange that the symbol names.", Text},
    {Snap::Category, "Category", "Cat", "The kind of instrument, such as stock or future.", Unsorted, kZentrikOnly},
    {Field::Comment, "Comment", "Com", "A text of your own.", Text},
    {Field::Comment2, "Comment #2", "Com2", "A second text of your own.", Text},
    {Field::Comment3, "Comment #3", "Com3", "A third text of your own.", Text},
    {Field::Comment4, "Comment #4", "Com4", "A fourth text of your own.", Text},
    {Field::Comment5, "Comment #5", "Com5", "A fifth text of your own.", Text},
    {Snap::Currency, "Currency", "CU", "The currency of the prices.", Text},
    {Snap::Delay, "Delay", "DL", "By how many minutes the quote is delayed.", Count},
    {Field::PriceType, "Price Type", "PT", "The number of the format in which prices are written.", Count},
    {Field::Index, "Index", "IX", "The number of the line.", Unsorted},
    {Snap::SymbolHandle, "EASym", "EAS", "A number that the program uses inside.", Count},
    {Snap::ServerKey, "EASvSym", "EASS", "A number that the program uses inside.", Count},
    {Snap::Serial, "SSSerial", "SSS", "A number that the program uses inside.", Count, kZentrikOnly},
    {Snap::PointValue, "PtValue", "PtVal", "What a move of one point is worth.", Number, kZentrikOnly},
    {Snap::MarketStatus, "MStatus", "MST", "The state of the market, as the service writes it.", Number, kZentrikOnly},
    {Snap::InPreMarket, "InPreMkt", "Pmkt", "Y before the session.", Number, kZentrikOnly},
    {Snap::Status, "Status0", "S0", "The state of the symbol, as the service writes it.", Number, kZentrikOnly},
    {Snap::IsOpen, "IsOpen", "IsOpn", "Y while the session is open.", Number, kZentrikOnly},
    {Snap::CurrentDay, "CurrDay", "CurDy", "The trading day of the quote.", Number, kZentrikOnly},
    {Snap::NextDay, "NextDay", "NxtDy", "The trading day after that of the quote.", Number, kZentrikOnly},
    {Snap::RollTime, "TradingDayRollTime", "TdDyRlTm", "When the next trading day begins.", Number, kZentrikOnly},
    {Snap::OpenTime, "OpenTime", "OT", "When the session opens.", Number, kZentrikOnly},
    {Snap::CloseTime, "CloseTime", "CT", "When the session closes.", Number, kZentrikOnly},
    {Snap::ClearDown, "Cleardown", "CD", "Y while the numbers of the day before are blanked.", Number, kZentrikOnly},
    {Snap::TradingDay, "Eff Trad Day", "ETD", "The trading day at this moment.", Number, kZentrikOnly},
    {Snap::NoticeCount, "LockCt", "LC", "How often this quote has changed since the row was made.", Number},
    {Snap::HotlistRank, "Hotlist Rank", "HR", "The place in the hot list that the sheet follows.", Number},
    {Snap::HotlistValue, "Hotlist Value", "HV", "The number by which the hot list ranks.", Number},
};
constexpr QuoteField kPrices[] = {
    {Snap::Open, "Open", "O", "The first price of the day.", Number, kAlerts},
    {Snap::High, "High", "H", "The highest price of the day.", Number, kAlerts},
    {Snap::Low, "Low", "L", "The lowest price of the day.", Number, kAlerts},
    {Snap::Last, "Last", "T", "The price of the last trade in regular hours; see also Last/ExtHrs.", Number, kAlerts},
    {Snap::ExtendedLast, "Last/ExtHrs", "LEH", "The price of the last trade, also outside regular hours.", Number, kAlerts | kZentrikOnly},
    {Snap::AverageHL, "AvgHL", "AHL", "The mean of the day's high and low.", Number, kAlerts},
    {Snap::AverageHLC, "AvgHLC", "AHLC", "The mean of the day's high and low and the last price.", Number, kAlerts},
    {Snap::AverageOHLC, "AvgOHLC", "AOHLC", "The mean of the day's open, high and low and the last price.", Number, kAlerts},
    {Snap::AverageOC, "AvgOC", "AOC", "The mean of the day's open and the last price.", Number, kAlerts},
    {Snap::Settlement, "Settlement", "S", "The price at which the exchange settles the contract.", Number},
    {Snap::Net, "Net", "N", "The last price less the previous close, once the day has opened; funds need no open.", Number, kAlerts},
    {Snap::NetPercent, "Net%", "%", "Net in percent of the previous close, cut off behind the second decimal.", Number, kAlerts},
    {Snap::NetSinceOpen, "NetSinceOpen", "NSO", "The last price less the day's open.", Number, kAlerts},
    {Snap::NetSinceOpenPercent, "NetSinceOpen%", "NSO%", "NetSinceOpen in percent of the day's open.", Number, kAlerts},
    {Snap::FiveDayNet, "5DyNet", "5DN", "The last price less the close of 5 days ago.", Number, kAlerts},
    {Snap::FiveDayNetPercent, "5DyNet%", "5DN%", "5DyNet in percent of the close of 5 days ago.", Number, kAlerts},
    {Snap::TwentyDayNet, "20DyNet", "20DN", "The last price less the close of 20 days ago.", Number, kAlerts},
    {Snap::TwentyDayNetPercent, "20DyNet%", "20DN%", "20DyNet in percent of the close of 20 days ago.", Number, kAlerts},
    {Snap::YearNet, "YrNet", "YN", "The last price less last year's close.", Number, kAlerts},
    {Snap::YearNetPercent, "YrNet%", "YN%", "YrNet in percent of last year's close.", Number, kAlerts},
    {Snap::Volume, "Volume", "V", "How many shares or contracts have been traded today.", Count, kAlerts},
    {Snap::OpenInterest, "Open Int", "OI", "How many contracts are open.", Count, kAlerts},
    {Snap::ContractHigh, "Contr. High", "CHi", "The highest price since the contract began.", Number, kAlerts | kZentrikOnly},
    {Snap::ContractLow, "Contr. Low", "CLo", "The lowest price since the contract began.", Number, kAlerts | kZentrikOnly},
};
constexpr QuoteField kTrades[] = {
    {Snap::TradeTime, "Trade Time", "TT", "The time of the last trade, also outside regular hours.", Text},
    {Snap::TradeDate, "Trade Date", "TD", "The day of the last trade, also outside regular hours.", Text},
    {Snap::SinceTrade, "Time Since Trade", "TST", "How long ago the last trade was, also outside regular hours.", Text},
    {Snap::TradeSize, "Trd Size", "TS", "The size of the last trade, if you have seen it or none came after the close.", Count, kAlerts},
    {Snap::TradeExchange, "Trd Exg", "TX", "The exchange of the last trade, if you have seen it or none came after the close.", Text},
    {Snap::TickHistory, "Tick", "Ti", "The last 16 trades, newest right: + above the one before, - below it, = at the same price.", Tick},
    {Snap::TickMagnitude, "Tick Magnitude", "TiMag", "The last price less that of the trade before.", Number},
    {Snap::Ticks, "Tick Vol", "TiV", "How many trades there have been today.", Count, kAlerts},
    {Snap::UpVolume, "UpTickVol", "UTVol", "The volume of trades above the price before.", Count, kAlerts},
    {Snap::UpTicks, "UpTicks", "UT", "The number of trades above the price before.", Count, kAlerts},
    {Snap::UpValue, "UpTickVal", "UTVal", "The money in trades above the price before.", Number, kAlerts},
    {Snap::DownVolume, "DnTickVol", "DTVol", "The volume of trades below the price before.", Count, kAlerts},
    {Snap::DownTicks, "DnTicks", "DT", "The number of trades below the price before.", Count, kAlerts},
    {Snap::DownValue, "DnTickVal", "DTVal", "The money in trades below the price before.", Number, kAlerts},
    {Snap::AverageTradeSize, "Av Trd Siz", "ATS", "The day's volume divided by the number of its trades.", Count, kAlerts},
};
constexpr QuoteField kBidAsk[] = {
    {Snap::Bid, "Bid", "B", "The highest price that a buyer offers.", Number, kAlerts},
    {Snap::BestBid, "B Bid", "BB", "The best bid of all exchanges.", Number, kAlerts},
    {Snap::BidSize, "Bid Size", "BS", "How much is wanted at the bid.", Count, kAlerts},
    {Snap::BestBidSize, "BBid Size", "BBS", "How much is wanted at the best bid.", Count, kAlerts},
    {Snap::BidTime, "Bid Time", "BTm", "When the best bid came.", Text},
    {Snap::BidExchange, "Bid Exg", "BX", "The exchange of the bid.", Text},
    {Snap::BestBidExchange, "BBid Exg", "BBX", "The exchange of the best bid.", Text},
    {Snap::VolumeAtBid, "Vol@Bid", "V@B", "The day's volume at the bid or below.", Count, kAlerts},
    {Snap::TicksAtBid, "TickVol@Bid", "TV@B", "The number of trades at the bid or below.", Count, kAlerts},
    {Snap::ValueAtBid, "Value@Bid", "P@B", "The money in trades at the bid or below.", Number, kAlerts},
    {Snap::UpMinusDownVolume, "UpTkVol-DnTkVol", "UTV-DTV", "UpTickVol less DnTickVol.", Number, kAlerts},
    {Snap::UpToDownVolume, "UpTkVol/DnTkVol", "UTV/DTV", "UpTickVol divided by DnTickVol.", Number, kAlerts},
    {Snap::Sizes, "SizeBidxAsk", "SBxA", "The sizes at the best bid and the best ask; in hundreds when both are 100 or more.", Unsorted},
    {Snap::BestBidTick, "BBid Tick", "BBT", "By how much the best bid has moved last.", Number},
    {Snap::AskToBidVolume, "VolA/VolB", "VA/VB", "Vol@Ask divided by Vol@Bid.", Number},
    {Snap::Ask, "Ask", "A", "The lowest price that a seller asks.", Number, kAlerts | kNewMenuColumn},
    {Snap::BestAsk, "B Ask", "BA", "The best ask of all exchanges.", Number, kAlerts},
    {Snap::AskSize, "Ask Size", "AS", "How much is offered at the ask.", Count, kAlerts},
    {Snap::BestAskSize, "BAsk Size", "BAS", "How much is offered at the best ask.", Count, kAlerts},
    {Snap::AskTime, "Ask Time", "ATm", "When the best ask came.", Text},
    {Snap::AskExchange, "Ask Exg", "AX", "The exchange of the ask.", Text},
    {Snap::BestAskExchange, "BAsk Exg", "BAX", "The exchange of the best ask.", Text},
    {Snap::VolumeAtAsk, "Vol@Ask", "V@A", "The day's volume at the ask or above.", Count, kAlerts},
    {Snap::TicksAtAsk, "TickVol@Ask", "TV@A", "The number of trades at the ask or above.", Count, kAlerts},
    {Snap::ValueAtAsk, "Value@Ask", "P@A", "The money in trades at the ask or above.", Number, kAlerts},
    {Snap::Spread, "Bid/Ask Spread", "BASpr", "The best ask less the best bid.", Number, kAlerts},
    {Snap::BestAskTick, "BAsk Tick", "BAT", "By how much the best ask has moved last.", Number},
};
constexpr QuoteField kRecentQuotes[] = {
    {Snap::PreviousClose, "Yest", "Y", "The close of the day before; of a money fund only when the program has seen it.", Number, kAlerts},
    {Snap::FiveDaysAgo, "5DyAgo", "5DA", "The close of 5 days ago.", Number, kAlerts},
    {Snap::TwentyDaysAgo, "20DyAgo", "20DA", "The close of 20 days ago.", Number, kAlerts},
    {Snap::LastYear, "LastYr", "LY", "The close of last year.", Number, kAlerts},
    {Snap::Trade2, "Trade 2", "T2", "The price of the trade before the last.", Number, kAlerts},
    {Snap::Trade3, "Trade 3", "T3", "The price two trades before the last.", Number, kAlerts},
    {Snap::Trade4, "Trade 4", "T4", "The price three trades before the last.", Number, kAlerts},
    {Snap::Trade5, "Trade 5", "T5", "The price four trades before the last.", Number, kAlerts},
    Defined("12 Month Beginning Price", "The price of 12 months ago."),
    Defined("Month (Prev) Closing Price", "The close of last month."),
    Defined("Year Beginning Price Adj", "The price at the beginning of the year, adjusted for splits."),
};
constexpr QuoteField kIndicators[] = {
    {Snap::Gap, "Gap", "G", "The day's open less the previous close.", Number, kAlerts},
    {Snap::GapPercent, "GapPct", "G%", "The gap in percent of the previous close.", Number, kAlerts},
    {Snap::UnfilledGap, "GapUnFld%", "GUnF%", "How much of the gap no price of the day has closed, in percent.", Number, kAlerts},
    {Snap::Range, "Range", "RG", "The day's high less its low.", Number, kAlerts},
    {Snap::InRange, "% In Range", "%R", "Where the last price stands between the day's low (0) and high (100).", Number, kAlerts},
    {Snap::RangePercent, "Range % Yest", "R%Y", "The range in percent of the day's open.", Number, kAlerts},
    {Snap::TrueRange, "TrueRange", "TR", "The range, widened to the previous close.", Number, kAlerts},
    {Snap::TrueRangePercent, "TrueRange % Yest", "TR%Y", "The true range in percent of the previous close.", Number, kAlerts},
    {Snap::InYearRange, "% In Yearly Range", "%Y", "Where the last price stands between the year's low (0) and high (100).", Number, kAlerts},
    {Snap::YearHigh, "1-Year High", "YH", "The highest price of a year.", Number, kAlerts},
    {Snap::YearLow, "1-Year Low", "YL", "The lowest price of a year.", Number, kAlerts},
    {Snap::Carried(159), "Year*Day %", "Y*D%", "A number that this service doesn't send.", Number, kAlerts},
    {Snap::BlockVolume, "Block Vol", "BlkV", "The volume of trades of 10,000 shares or more.", Count, kAlerts},
    {Snap::BlockTrades, "Block Trades", "BlkT", "The number of trades of 10,000 shares or more.", Count, kAlerts},
    {Snap::DayValue, "Day Val.", "DV", "The money in all trades of the day.", Count, kAlerts},
    {Snap::MoneyFlow, "Money Flow", "MF", "Value@Ask less Value@Bid.", Number, kAlerts},
    {Snap::Vwap, "VWAP", "VWAP", "The average price of the day, each trade weighed by its volume.", Number, kAlerts},
    {Snap::TickIndex, "QTRIN", "QT", "TickVol@Ask / TickVol@Bid, divided by Vol@Ask / Vol@Bid. Below 1, the trades at the ask are the larger ones.", Number, kAlerts},
    {Snap::AverageVolume, "Avg Vol", "AvV", "The usual volume of a day.", Count, kAlerts},
    {Field::Tidx, "TIDX - Tarrow Index", "TIDX", "The way from open to high less the way from open to low, in percent of the open.", Number},
    {Field::Kod, "KOD - Key Of Day", "KOD", "The last price less the mean of open, high and low.", Number},
    {Field::Tkod, "TKOD - Tarrow Key of Day", "TKOD", "TIDX and KOD added up; in color when both have the same sign.", Number},
    {Snap::UnusualVolume, "Unusual Volume", "UV", "Today's volume divided by that of a usual day.", Number, kAlerts},
    {Snap::FloatRate, "Float Rate", "FR", "The part of the float that changes hands on a usual day.", NonZero},
    {Snap::FloatDays, "Float Days", "FD", "How many usual days it takes until the whole float has changed hands.", NonZero},
    {Snap::ShortInterestToFloat, "SI/Float", "SI/F", "The short interest in percent of the float.", Number},
    Defined("Moving Average, 50 Day", "The mean of the last 50 closes."),
    Defined("Moving Average, 150 Day", "The mean of the last 150 closes."),
    Defined("Moving Average, 200 Day", "The mean of the last 200 closes."),
    Defined("Volume, 10 Day Average", "The mean volume of the last 10 days."),
    Defined("Volume, 25 Day Average", "The mean volume of the last 25 days."),
    Defined("Volume, 50 Day Average", "The mean volume of the last 50 days."),
    Defined("Volume, 3 Month Average", "The mean daily volume of the last 3 months."),
    Defined("Volume, MTD Average", "The mean daily volume of this month."),
};
constexpr QuoteField kBalanceSheet[] = {
    {Snap::AssetTurnover, "Asset Turnover", "AT", "Sales divided by assets.", Number},
    {Snap::BookValuePerShare, "Book Val/Share", "BV/S", "What a share is worth in the books.", Number},
    {Snap::CurrentRatio, "Current  Ratio (QTR)", "CRQ", "Current assets divided by current liabilities, last quarter.", Number},
    {Snap::FinancialsDate, "Financials Date", "FD", "The day of these figures.", Count},
    {Snap::DebtToEquity, "Debt Equity Ratio (QTR)", "DERQ", "Debt divided by equity, last quarter.", Number},
    {Snap::MarketCapitalization, "Market Capitalization", "MktCap", "All shares at the last price, in millions.", Number},
    {Snap::LongDebtToEquity, "LT Debt Equity Ratio (QTR)", "LTDERQ", "Long-term debt divided by equity, last quarter.", Number},
    Defined("LT debt/cap", "Long-term debt divided by capital."),
    Defined("Current Ratio, Year End", "Current assets divided by current liabilities, at the end of the year."),
    Defined("Book Value, MRQ", "The book value of the most recent quarter."),
    Defined("Price / Book Value", "The price divided by the book value of a share."),
    {Snap::Carried(84), "Inventory Turnover", "IT", "Cost of sales divided by inventory.", Number, kArkwellOnly},
    {Snap::Carried(94), "Quick  Ratio (QTR)", "QRQ", "Current assets without inventory divided by current liabilities, last quarter.", Number, kArkwellOnly},
    {Snap::Carried(86), "Receivables Turnover", "RT", "Sales divided by receivables.", Number, kArkwellOnly},
};
constexpr QuoteField kCorporate[] = {
    {Snap::Beta, "Beta", "Beta", "How strongly the price moves with the market; 1 is as much.", Number},
    Defined("Industry", "The company's industry."),
    Defined("Sector", "The company's sector."),
    {Snap::IndustryCode, "Industry Code", "IC", "The number of the company's industry.", Count, kArkwellOnly},
    {Snap::Industry, "Industry Name", "IN", "The company's industry.", Text, kArkwellOnly},
    {Snap::Sector, "Sector Name", "SN", "The company's sector.", Text, kArkwellOnly},
};
constexpr QuoteField kEarnings[] = {
    {Snap::Dividend, "Dividend", "Div", "The dividend of a share in a year.", Number},
    {Snap::DividendYield, "Dividend Yield", "DivYld", "The yearly dividend in percent of the price.", Number},
    {Snap::AnnualDividend, "Dividend Annual", "AnnDiv", "The dividend of a share in a year.", Number},
    {Snap::EarningsPerShare, "EPS", "EPS", "Earnings per share.", Number},
    {Snap::EarningsGrowth, "E/S Growth Rate", "E/SGR", "How fast the earnings per share grow, in percent.", Number},
    {Snap::PriceEarnings, "P/E Ratio", "P/E", "The price divided by the earnings per share.", Number},
    Defined("12 Month Dividend", "The dividends of the last 12 months."),
    Defined("Dividend, Announced Date", "When the last dividend was announced."),
    Defined("Dividend, Pay Date", "When the last dividend is paid."),
    Defined("Dividend, Previous Ex-Date", "From this day on the shares were traded without the last dividend."),
    Defined("Dividend, Record Date", "Who held the shares on this day gets the dividend."),
    Defined("MTD Dividends Paid", "The dividends of this month."),
    Defined("QTD Dividends Paid", "The dividends of this quarter."),
    Defined("YTD Cash Dividends Paid", "The dividends of this year."),
    Defined("PE Ratio, 5 Year High", "The highest P/E ratio of 5 years."),
    Defined("PE Ratio, 5 Year Low", "The lowest P/E ratio of 5 years."),
    Defined("P/E Ratio, Historical Relative", "The P/E ratio against its own past."),
    Defined("EPS Growth Rate, 1 year", "How much the earnings per share have grown in a year, in percent."),
    Defined("EPS Growth Rate, 3 year", "How much the earnings per share have grown a year, over 3 years."),
    Defined("EPS Growth Rate, 5 year", "How much the earnings per share have grown a year, over 5 years."),
    Defined("Dividend Growth Rate, 1 year", "How much the dividend has grown in a year, in percent."),
};
constexpr QuoteField kOperations[] = {
    {Snap::CashFlowPerShare, "Cash Flow/Share", "CF/S", "The cash flow of a share.", Number},
    {Snap::ReturnOnAssets, "Return On Assets", "ROA", "Profit in percent of the assets.", Number},
    {Snap::ReturnOnEquity, "Return On Equity", "ROE", "Profit in percent of the equity.", Number},
    {Snap::RevenueGrowth, "Revenue Growth Rate", "RGR", "How fast the revenue grows, in percent.", Number},
    Defined("Net Profit Margin %", "What is left of the sales as profit, in percent."),
    Defined("Revenue Growth Rate, 1 year", "How much the revenue has grown in a year, in percent."),
    Defined("Revenue Growth Rate, 3 year", "How much the revenue has grown a year, over 3 years."),
    Defined("Sales per Share", "The sales of a share."),
    Defined("Cash per Share", "The cash of a share."),
    {Snap::Carried(78), "Gross Margin", "GM", "Sales less the cost of the goods, in percent of the sales.", Number, kArkwellOnly},
    {Snap::Carried(79), "Operating Margin", "OM", "Sales less all running costs, in percent of the sales.", Number, kArkwellOnly},
    {Snap::Carried(80), "Pretax Margin", "PTM", "Profit before taxes, in percent of the sales.", Number, kArkwellOnly},
    {Snap::Carried(87), "Revenue/Employee", "R/E", "The revenue divided by the number of employees.", Number, kArkwellOnly},
    {Snap::Carried(75), "Sales/Share", "S/S", "The sales of a share.", Number, kArkwellOnly},
};
constexpr QuoteField kOwnership[] = {
    Defined("Short Interest, YTD % Change", "How much the short interest has changed this year, in percent."),
    Defined("Short Interest, Monthly Change", "How much the short interest has changed in a month."),
    Defined("Short Interest, Monthly % Chg", "How much the short interest has changed in a month, in percent."),
    Defined("Short Interest, Ratio", "How many usual days it takes to buy back all shares sold short."),
    Defined("Short Interest, YTD Change", "How much the short interest has changed this year."),
    Defined("Short Interest, Current Month", "How many shares are sold short."),
    Defined("Float", "How many shares can be traded freely."),
    Defined("Short Interest, Previous Month", "How many shares were sold short a month ago."),
    Defined("Institutional Owned %", "The part of the shares that funds and other institutions hold."),
    Defined("Insider Owned %", "The part of the shares that the company's own people hold."),
    {Snap::SharesOut, "Shares Out.", "SO", "All shares of the company, in millions.", Number},
};
constexpr QuoteField kPerformance[] = {
    Defined("12 Month % Price Return", "How much the price has risen in 12 months, in percent."),
    Defined("12 Month % Total Return", "What price and dividends have brought in 12 months, in percent."),
    Defined("MTD % Price Return Adj", "How much the price has risen this month, in percent, adjusted for splits."),
    Defined("MTD % Total Return Adj", "What price and dividends have brought this month, in percent."),
    Defined("QTD % Price Return Adj", "How much the price has risen this quarter, in percent, adjusted for splits."),
    Defined("QTD % Total Return Adj", "What price and dividends have brought this quarter, in percent."),
    Defined("YTD % Price Return Adj", "How much the price has risen this year, in percent, adjusted for splits."),
    Defined("YTD % Total Return Adj", "What price and dividends have brought this year, in percent."),
    {Snap::Float, "Float", "Flt", "All shares in millions: the service doesn't tell how many are traded freely.", Number, kNewMenuColumn},
    {Snap::InsiderPercent, "Inside Owned %", "InsO%", "The part of the shares that the company's own people hold.", Number},
    {Snap::InsiderPurchased, "Insider Purchased", "IP", "How many shares the company's own people have bought lately.", Number},
    {Snap::InsiderSold, "Insider Sold", "IS", "How many shares the company's own people have sold lately.", Number},
    {Snap::InstitutionalPercent, "Institutional Owned %", "IntO%", "The part of the shares that funds and other institutions hold.", Number},
    {Snap::ShortInterest, "Short Int", "SI", "How many shares are sold short, in millions.", Number},
    {Snap::PreviousShortInterest, "Short Int Prev", "SIP", "How many shares were sold short a month ago, in millions.", Number},
    {Snap::ShortInterestRatio, "Short Int Ratio", "SIR", "How many usual days it takes to buy back all shares sold short.", Number},
};
constexpr QuoteField kPosition[] = {
    {Field::Shares, "#Shares", "#Sh", "How many you hold; below 0, how many you have sold short.", Number},
    {Field::Basis, "Basis", "Ba", "The price at which you bought.", Number},
    {Field::PositionDate, "Pos Date", "PD", "The day on which you bought.", Number},
    {Field::Profit, "Profit/Loss", "PL", "The value less the cost.", Number},
    {Field::ProfitPercent, "P/L %", "PL%", "The profit or loss in percent of the cost. A total counts the costs of short positions as positive.", Number},
    {Field::ProfitToday, "P/L Today", "PTod", "What the position has gained or lost today.", Number},
    {Field::Commission, "Commission", "PCos", "What you paid to the broker.", Number},
    {Field::Multiplier, "Contract Multiplier", "PMul", "How much of the underlying a contract stands for.", Number},
    {Field::Value, "Value", "PVal", "What the position is worth at the present price.", Number},
    {Field::Cost, "Cost", "PPV", "What you paid for it, with the commission.", Number},
    {Field::Stop, "Stop", "PSt", "The price at which you would give up.", Number},
    {Field::Risk, "Risk($)", "PRisk", "What you would lose from here to the stop, with the commission.", Number},
    {Field::RiskPoints, "Risk(Points)", "PR", "The present price less the stop.", Number},
    {Field::RiskPercent, "Risk(%)", "PR%", "The risk in percent of the value.", Number},
};
constexpr QuoteField kOption[] = {
    {Field::Strike, "Strike", "Stk", "The price at which the option can be exercised.", Number},
    {Field::TimeValue, "Time Val.", "TiV", "What the option cost at its last trade beyond its intrinsic value now.", Number},
    {Field::IntrinsicValue, "Intrin.Val.", "IntV", "What exercising it now would bring.", Number},
    {Field::TheoreticalValue, "Theor. Val.", "FTV", "The price that the model gives.", Number},
    {Field::DaysLeft, "Dys Left", "DL", "The days until the option expires.", Number},
    {Field::Theta, "Theta", "Th", "What a day adds to the option's value, usually a loss.", Number},
    {Field::Vega, "Vega", "Ve", "What the option gains when volatility rises by one percent.", Number},
    {Field::Gamma, "Gamma", "Ga", "By how many percent delta rises when the underlying rises by 1.", Number},
    {Field::Delta, "Delta", "De", "How much the option follows the underlying, in percent.", Number},
    {Field::Rho, "Rho", "Rh", "What the option gains when interest rises by one percent.", Number},
    {Field::Expiration, "ExpMo", "ExM", "The month in which the option expires.", Number},
    {Field::OptionType, "Type", "CP", "C for a call, P for a put.", Number},
    {Field::ImpliedVolatility, "Impl. Vol.", "ImpV", "The yearly volatility that explains the option's price, in percent.", Number},
    {Field::PreviousVolatility, "Yday IV", "YImpV", "The implied volatility of the day before.", Number},
    {Field::VolatilityChange, "% Chg.IV", "DImpV", "How much the implied volatility has changed since the day before, in percent.", Number},
    {Field::InTheMoneyChance, "PrITM@Exp", "Trg", "The chance that the option will be in the money when it expires.", Number},
    {Field::BidEdge, "Bid Edge", "", "The bid less the theoretical value.", Number},
    {Field::AskEdge, "Ask Edge", "", "The theoretical value less the ask.", Number},
    {Field::AllOptionFields, "Insert All Fields", "", "", Number},
    {Field::GreeksValid, "GrksValid", "", "1 when the Greeks could be computed.", Number},
};
// clang-format on

// In the order of FieldGroup.
constexpr std::span<const QuoteField> kGroups[] = {kInstrument, kPrices,       kTrades,    kBidAsk,   kRecentQuotes,
                                                   kIndicators, kBalanceSheet, kCorporate, kEarnings, kOperations,
                                                   kOwnership,  kPerformance,  kPosition,  kOption};
static_assert(std::size(kGroups) == size_t(FieldGroup::Option) + 1);

constexpr QuoteField kNoField;
constexpr int kLowestId = Field::Comment5;

} // namespace

const std::vector<QuoteField>& BuiltInQuoteFields() {
    static const auto all = [] {
        std::vector<QuoteField> fields;
        for (size_t group = 0; group < std::size(kGroups); ++group)
            for (QuoteField field : kGroups[group]) {
                field.group = FieldGroup(group);
                fields.push_back(field);
            }
        return fields;
    }();
    return all;
}

namespace {

bool ServiceHas(const QuoteField& field) { return !(field.flags & (Globals().m_LogonSettings.UseZentrik ? kArkwellOnly : kZentrikOnly)); }

// Asked for until the service has defined some; from then on they stay, since windows keep their ids.
const std::vector<QuoteField>& ServerDefinedFields() {
    static std::vector<QuoteField> fields;
    if (!fields.empty() || !pArkwellClient) return fields;
    std::vector<QuoteSheetField> defined;
    pArkwellClient->getServerDefinedFields(defined);
    for (const QuoteSheetField& record : defined) {
        const auto id = FieldId(Snap::FirstServerDefined + fields.size());
        if (id > kLastServerDefinedField) {
            OutputDebugString(Format("The server-defined field \"%s\" is left out: there are too many.\n", record.name));
            continue;
        }
        QuoteField field{id, record.name, record.abbreviation, "", ServerDefined, uint8_t(record.alertsAllowed ? kAlerts : 0)};
        const auto place = std::ranges::find_if(
            BuiltInQuoteFields(), [&](const QuoteField& row) { return row.format == ServerDefined && !std::strcmp(row.name, field.name); });
        if (place != BuiltInQuoteFields().end()) {
            field.group = place->group;
            field.meaning = place->meaning;
        }
        fields.push_back(field);
    }
    return fields;
}

} // namespace

const QuoteField& FindQuoteField(FieldId id) {
    if (IsServerDefinedQuoteField(id)) {
        const auto& fields = ServerDefinedFields();
        const auto place = size_t(id - Snap::FirstServerDefined);
        return place < fields.size() ? fields[place] : kNoField;
    }
    static const auto byId = [] {
        std::array<const QuoteField*, Snap::FirstServerDefined - kLowestId> table{};
        for (const QuoteField& field : BuiltInQuoteFields())
            if (field.format != ServerDefined) table[size_t(field.id - kLowestId)] = &field;
        return table;
    }();
    const QuoteField* field = id >= kLowestId ? byId[size_t(id - kLowestId)] : nullptr;
    return field && ServiceHas(*field) ? *field : kNoField;
}

std::vector<const QuoteField*> QuoteFields() {
    const auto& defined = ServerDefinedFields();
    std::vector<const QuoteField*> fields;
    for (const QuoteField& field : BuiltInQuoteFields()) {
        if (!ServiceHas(field)) continue;
        if (field.format != ServerDefined)
            fields.push_back(&field);
        else if (const auto found = std::ranges::find(defined, std::string_view(field.name), &QuoteField::name); found != defined.end())
            fields.push_back(&*found);
    }
    return fields;
}

FieldId FindQuoteFieldIdByName(const std::string& name) {
    for (const QuoteField* field : QuoteFields())
        if (name == field->name) return field->id;
    return Field::None;
}

bool IsQuoteFieldAvailable(FieldId id) {
    return id < 0 || (id <= kLastServerDefinedField && MySnapshotFieldFilter().IsQuoteFieldAvailable(uint8_t(id)));
}

FieldId FieldOfStoredId(FieldId stored) {
    constexpr FieldId kOldNet = 5, kOldProfitPercent = -19, kOldTitle = 1024, kOldNetPercent = 1027;
    if (stored == kOldNet) return Snap::Net;
    if (stored == kOldProfitPercent) return Field::ProfitPercent;
    if (stored >= kOldNetPercent) return FieldId(stored - kOldNetPercent + Snap::NetPercent);
    if (stored >= kOldTitle) return FieldId(stored - kOldTitle + Snap::Title);
    return stored;
}
