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
constexpr QuoteField Defined(const char* name) { return {Snap::FirstServerDefined, name, "", ServerDefined, kZentrikOnly}; }

// id, name, abbreviation, format, flags
// clang-format off
constexpr QuoteField kInstrument[] = {
    {Snap::Symbol, "Symbol", "Sym", Text},
    {Snap::Title, "Title", "Ttl", Text},
    {Field::Exchange, "Exchange", "Ex", Text},
    {Snap::Category, "Category", "Cat", Unsorted, kZentrikOnly},
    {Field::Comment, "Comment", "Com", Text},
    {Field::Comment2, "Comment #2", "Com2", Text},
    {Field::Comment3, "Comment #3", "Com3", Text},
    {Field::Comment4, "Comment #4", "Com4", Text},
    {Field::Comment5, "Comment #5", "Com5", Text},
    {Snap::Currency, "Currency", "CU", Text},
    {Snap::Delay, "Delay", "DL", Count},
    {Field::PriceType, "Price Type", "PT", Count},
    {Field::Index, "Index", "IX", Unsorted},
    {Snap::SymbolHandle, "EASym", "EAS", Count},
    {Snap::ServerKey, "EASvSym", "EASS", Count},
    {Snap::Serial, "SSSerial", "SSS", Count, kZentrikOnly},
    {Snap::PointValue, "PtValue", "PtVal", Number, kZentrikOnly},
    {Snap::MarketStatus, "MStatus", "MST", Number, kZentrikOnly},
    {Snap::InPreMarket, "InPreMkt", "Pmkt", Number, kZentrikOnly},
    {Snap::Status, "Status0", "S0", Number, kZentrikOnly},
    {Snap::IsOpen, "IsOpen", "IsOpn", Number, kZentrikOnly},
    {Snap::CurrentDay, "CurrDay", "CurDy", Number, kZentrikOnly},
    {Snap::NextDay, "NextDay", "NxtDy", Number, kZentrikOnly},
    {Snap::RollTime, "TradingDayRollTime", "TdDyRlTm", Number, kZentrikOnly},
    {Snap::OpenTime, "OpenTime", "OT", Number, kZentrikOnly},
    {Snap::CloseTime, "CloseTime", "CT", Number, kZentrikOnly},
    {Snap::ClearDown, "Cleardown", "CD", Number, kZentrikOnly},
    {Snap::TradingDay, "Eff Trad Day", "ETD", Number, kZentrikOnly},
    {Snap::NoticeCount, "LockCt", "LC", Number},
    {Snap::HotlistRank, "Hotlist Rank", "HR", Number},
    {Snap::HotlistValue, "Hotlist Value", "HV", Number},
};
constexpr QuoteField kPrices[] = {
    {Snap::Open, "Open", "O", Number, kAlerts},
    {Snap::High, "High", "H", Number, kAlerts},
    {Snap::Low, "Low", "L", Number, kAlerts},
    {Snap::Last, "Last", "T", Number, kAlerts},
    {Snap::ExtendedLast, "Last/ExtHrs", "LEH", Number, kAlerts | kZentrikOnly},
    {Snap::AverageHL, "AvgHL", "AHL", Number, kAlerts},
    {Snap::AverageHLC, "AvgHLC", "AHLC", Number, kAlerts},
    {Snap::AverageOHLC, "AvgOHLC", "AOHLC", Number, kAlerts},
    {Snap::AverageOC, "AvgOC", "AOC", Number, kAlerts},
    {Snap::Settlement, "Settlement", "S", Number},
    {Snap::Net, "Net", "N", Number, kAlerts},
    {Snap::NetPercent, "Net%", "%", Number, kAlerts},
    {Snap::NetSinceOpen, "NetSinceOpen", "NSO", Number, kAlerts},
    {Snap::NetSinceOpenPercent, "NetSinceOpen%", "NSO%", Number, kAlerts},
    {Snap::FiveDayNet, "5DyNet", "5DN", Number, kAlerts},
    {Snap::FiveDayNetPercent, "5DyNet%", "5DN%", Number, kAlerts},
    {Snap::TwentyDayNet, "20DyNet", "20DN", Number, kAlerts},
    {Snap::TwentyDayNetPercent, "20DyNet%", "20DN%", Number, kAlerts},
    {Snap::YearNet, "YrNet", "YN", Number, kAlerts},
    {Snap::YearNetPercent, "YrNet%", "YN%", Number, kAlerts},
    {Snap::Volume, "Volume", "V", Count, kAlerts},
    {Snap::OpenInterest, "Open Int", "OI", Count, kAlerts},
    {Snap::ContractHigh, "Contr. High", "CHi", Number, kAlerts | kZentrikOnly},
    {Snap::ContractLow, "Contr. Low", "CLo", Number, kAlerts | kZentrikOnly},
};
constexpr QuoteField kTrades[] = {
    {Snap::TradeTime, "Trade Time", "TT", Text},
    {Snap::TradeDate, "Trade Date", "TD", Text},
    {Snap::SinceTrade, "Time Since Trade", "TST", Text},
    {Snap::TradeSize, "Trd Size", "TS", Count, kAlerts},
    {Snap::TradeExchange, "Trd Exg", "TX", Text},
    {Snap::TickHistory, "Tick", "Ti", Tick},
    {Snap::TickMagnitude, "Tick Magnitude", "TiMag", Number},
    {Snap::Ticks, "Tick Vol", "TiV", Count, kAlerts},
    {Snap::UpVolume, "UpTickVol", "UTVol", Count, kAlerts},
    {Snap::UpTicks, "UpTicks", "UT", Count, kAlerts},
    {Snap::UpValue, "UpTickVal", "UTVal", Number, kAlerts},
    {Snap::DownVolume, "DnTickVol", "DTVol", Count, kAlerts},
    {Snap::DownTicks, "DnTicks", "DT", Count, kAlerts},
    {Snap::DownValue, "DnTickVal", "DTVal", Number, kAlerts},
    {Snap::AverageTradeSize, "Av Trd Siz", "ATS", Count, kAlerts},
};
constexpr QuoteField kBidAsk[] = {
    {Snap::Bid, "Bid", "B", Number, kAlerts},
    {Snap::BestBid, "B Bid", "BB", Number, kAlerts},
    {Snap::BidSize, "Bid Size", "BS", Count, kAlerts},
    {Snap::BestBidSize, "BBid Size", "BBS", Count, kAlerts},
    {Snap::BidTime, "Bid Time", "BTm", Text},
    {Snap::BidExchange, "Bid Exg", "BX", Text},
    {Snap::BestBidExchange, "BBid Exg", "BBX", Text},
    {Snap::VolumeAtBid, "Vol@Bid", "V@B", Count, kAlerts},
    {Snap::TicksAtBid, "TickVol@Bid", "TV@B", Count, kAlerts},
    {Snap::ValueAtBid, "Value@Bid", "P@B", Number, kAlerts},
    {Snap::UpMinusDownVolume, "UpTkVol-DnTkVol", "UTV-DTV", Number, kAlerts},
    {Snap::UpToDownVolume, "UpTkVol/DnTkVol", "UTV/DTV", Number, kAlerts},
    {Snap::Sizes, "SizeBidxAsk", "SBxA", Unsorted},
    {Snap::BestBidTick, "BBid Tick", "BBT", Number},
    {Snap::AskToBidVolume, "VolA/VolB", "VA/VB", Number},
    {Snap::Ask, "Ask", "A", Number, kAlerts | kNewMenuColumn},
    {Snap::BestAsk, "B Ask", "BA", Number, kAlerts},
    {Snap::AskSize, "Ask Size", "AS", Count, kAlerts},
    {Snap::BestAskSize, "BAsk Size", "BAS", Count, kAlerts},
    {Snap::AskTime, "Ask Time", "ATm", Text},
    {Snap::AskExchange, "Ask Exg", "AX", Text},
    {Snap::BestAskExchange, "BAsk Exg", "BAX", Text},
    {Snap::VolumeAtAsk, "Vol@Ask", "V@A", Count, kAlerts},
    {Snap::TicksAtAsk, "TickVol@Ask", "TV@A", Count, kAlerts},
    {Snap::ValueAtAsk, "Value@Ask", "P@A", Number, kAlerts},
    {Snap::Spread, "Bid/Ask Spread", "BASpr", Number, kAlerts},
    {Snap::BestAskTick, "BAsk Tick", "BAT", Number},
};
constexpr QuoteField kRecentQuotes[] = {
    {Snap::PreviousClose, "Yest", "Y", Number, kAlerts},
    {Snap::FiveDaysAgo, "5DyAgo", "5DA", Number, kAlerts},
    {Snap::TwentyDaysAgo, "20DyAgo", "20DA", Number, kAlerts},
    {Snap::LastYear, "LastYr", "LY", Number, kAlerts},
    {Snap::Trade2, "Trade 2", "T2", Number, kAlerts},
    {Snap::Trade3, "Trade 3", "T3", Number, kAlerts},
    {Snap::Trade4, "Trade 4", "T4", Number, kAlerts},
    {Snap::Trade5, "Trade 5", "T5", Number, kAlerts},
    Defined("12 Month Beginning Price"),
    Defined("Month (Prev) Closing Price"),
    Defined("Year Beginning Price Adj"),
};
constexpr QuoteField kIndicators[] = {
    {Snap::Gap, "Gap", "G", Number, kAlerts},
    {Snap::GapPercent, "GapPct", "G%", Number, kAlerts},
    {Snap::UnfilledGap, "GapUnFld%", "GUnF%", Number, kAlerts},
    {Snap::Range, "Range", "RG", Number, kAlerts},
    {Snap::InRange, "% In Range", "%R", Number, kAlerts},
    {Snap::RangePercent, "Range % Yest", "R%Y", Number, kAlerts},
    {Snap::TrueRange, "TrueRange", "TR", Number, kAlerts},
    {Snap::TrueRangePercent, "TrueRange % Yest", "TR%Y", Number, kAlerts},
    {Snap::InYearRange, "% In Yearly Range", "%Y", Number, kAlerts},
    {Snap::YearHigh, "1-Year High", "YH", Number, kAlerts},
    {Snap::YearLow, "1-Year Low", "YL", Number, kAlerts},
    {Snap::Carried(159), "Year*Day %", "Y*D%", Number, kAlerts},
    {Snap::BlockVolume, "Block Vol", "BlkV", Count, kAlerts},
    {Snap::BlockTrades, "Block Trades", "BlkT", Count, kAlerts},
    {Snap::DayValue, "Day Val.", "DV", Count, kAlerts},
    {Snap::MoneyFlow, "Money Flow", "MF", Number, kAlerts},
    {Snap::Vwap, "VWAP", "VWAP", Number, kAlerts},
    {Snap::TickIndex, "QTRIN", "QT", Number, kAlerts},
    {Snap::AverageVolume, "Avg Vol", "AvV", Count, kAlerts},
    {Field::Tidx, "TIDX - Tarrow Index", "TIDX", Number},
    {Field::Kod, "KOD - Key Of Day", "KOD", Number},
    {Field::Tkod, "TKOD - Tarrow Key of Day", "TKOD", Number},
    {Snap::UnusualVolume, "Unusual Volume", "UV", Number, kAlerts},
    {Snap::FloatRate, "Float Rate", "FR", NonZero},
    {Snap::FloatDays, "Float Days", "FD", NonZero},
    {Snap::ShortInterestToFloat, "SI/Float", "SI/F", Number},
    Defined("Moving Average, 50 Day"),
    Defined("Moving Average, 150 Day"),
    Defined("Moving Average, 200 Day"),
    Defined("Volume, 10 Day Average"),
    Defined("Volume, 25 Day Average"),
    Defined("Volume, 50 Day Average"),
    Defined("Volume, 3 Month Average"),
    Defined("Volume, MTD Average"),
};
constexpr QuoteField kBalanceSheet[] = {
    {Snap::AssetTurnover, "Asset Turnover", "AT", Number},
    {Snap::BookValuePerShare, "Book Val/Share", "BV/S", Number},
    {Snap::CurrentRatio, "Current  Ratio (QTR)", "CRQ", Number},
    {Snap::FinancialsDate, "Financials Date", "FD", Count},
    {Snap::DebtToEquity, "Debt Equity Ratio (QTR)", "DERQ", Number},
    {Snap::MarketCapitalization, "Market Capitalization", "MktCap", Number},
    {Snap::LongDebtToEquity, "LT Debt Equity Ratio (QTR)", "LTDERQ", Number},
    Defined("LT debt/cap"),
    Defined("Current Ratio, Year End"),
    Defined("Book Value, MRQ"),
    Defined("Price / Book Value"),
    {Snap::Carried(84), "Inventory Turnover", "IT", Number, kArkwellOnly},
    {Snap::Carried(94), "Quick  Ratio (QTR)", "QRQ", Number, kArkwellOnly},
    {Snap::Carried(86), "Receivables Turnover", "RT", Number, kArkwellOnly},
};
constexpr QuoteField kCorporate[] = {
    {Snap::Beta, "Beta", "Beta", Number},
    Defined("Industry"),
    Defined("Sector"),
    {Snap::IndustryCode, "Industry Code", "IC", Count, kArkwellOnly},
    {Snap::Industry, "Industry Name", "IN", Text, kArkwellOnly},
    {Snap::Sector, "Sector Name", "SN", Text, kArkwellOnly},
};
constexpr QuoteField kEarnings[] = {
    {Snap::Dividend, "Dividend", "Div", Number},
    {Snap::DividendYield, "Dividend Yield", "DivYld", Number},
    {Snap::AnnualDividend, "Dividend Annual", "AnnDiv", Number},
    {Snap::EarningsPerShare, "EPS", "EPS", Number},
    {Snap::EarningsGrowth, "E/S Growth Rate", "E/SGR", Number},
    {Snap::PriceEarnings, "P/E Ratio", "P/E", Number},
    Defined("12 Month Dividend"),
    Defined("Dividend, Announced Date"),
    Defined("Dividend, Pay Date"),
    Defined("Dividend, Previous Ex-Date"),
    Defined("Dividend, Record Date"),
    Defined("MTD Dividends Paid"),
    Defined("QTD Dividends Paid"),
    Defined("YTD Cash Dividends Paid"),
    Defined("PE Ratio, 5 Year High"),
    Defined("PE Ratio, 5 Year Low"),
    Defined("P/E Ratio, Historical Relative"),
    Defined("EPS Growth Rate, 1 year"),
    Defined("EPS Growth Rate, 3 year"),
    Defined("EPS Growth Rate, 5 year"),
    Defined("Dividend Growth Rate, 1 year"),
};
constexpr QuoteField kOperations[] = {
    {Snap::CashFlowPerShare, "Cash Flow/Share", "CF/S", Number},
    {Snap::ReturnOnAssets, "Return On Assets", "ROA", Number},
    {Snap::ReturnOnEquity, "Return On Equity", "ROE", Number},
    {Snap::RevenueGrowth, "Revenue Growth Rate", "RGR", Number},
    Defined("Net Profit Margin %"),
    Defined("Revenue Growth Rate, 1 year"),
    Defined("Revenue Growth Rate, 3 year"),
    Defined("Sales per Share"),
    Defined("Cash per Share"),
    {Snap::Carried(78), "Gross Margin", "GM", Number, kArkwellOnly},
    {Snap::Carried(79), "Operating Margin", "OM", Number, kArkwellOnly},
    {Snap::Carried(80), "Pretax Margin", "PTM", Number, kArkwellOnly},
    {Snap::Carried(87), "Revenue/Employee", "R/E", Number, kArkwellOnly},
    {Snap::Carried(75), "Sales/Share", "S/S", Number, kArkwellOnly},
};
constexpr QuoteField kOwnership[] = {
    Defined("Short Interest, YTD % Change"),
    Defined("Short Interest, Monthly Change"),
    Defined("Short Interest, Monthly % Chg"),
    Defined("Short Interest, Ratio"),
    Defined("Short Interest, YTD Change"),
    Defined("Short Interest, Current Month"),
    Defined("Float"),
    Defined("Short Interest, Previous Month"),
    Defined("Institutional Owned %"),
    Defined("Insider Owned %"),
    {Snap::SharesOut, "Shares Out.", "SO", Number},
};
constexpr QuoteField kPerformance[] = {
    Defined("12 Month % Price Return"),
    Defined("12 Month % Total Return"),
    Defined("MTD % Price Return Adj"),
    Defined("MTD % Total Return Adj"),
    Defined("QTD % Price Return Adj"),
    Defined("QTD % Total Return Adj"),
    Defined("YTD % Price Return Adj"),
    Defined("YTD % Total Return Adj"),
    {Snap::Float, "Float", "Flt", Number, kNewMenuColumn},
    {Snap::InsiderPercent, "Inside Owned %", "InsO%", Number},
    {Snap::InsiderPurchased, "Insider Purchased", "IP", Number},
    {Snap::InsiderSold, "Insider Sold", "IS", Number},
    {Snap::InstitutionalPercent, "Institutional Owned %", "IntO%", Number},
    {Snap::ShortInterest, "Short Int", "SI", Number},
    {Snap::PreviousShortInterest, "Short Int Prev", "SIP", Number},
    {Snap::ShortInterestRatio, "Short Int Ratio", "SIR", Number},
};
constexpr QuoteField kPosition[] = {
    {Field::Shares, "#Shares", "#Sh", Number},
    {Field::Basis, "Basis", "Ba", Number},
    {Field::PositionDate, "Pos Date", "PD", Number},
    {Field::Profit, "Profit/Loss", "PL", Number},
    {Field::ProfitPercent, "P/L %", "PL%", Number},
    {Field::ProfitToday, "P/L Today", "PTod", Number},
    {Field::Commission, "Commission", "PCos", Number},
    {Field::Multiplier, "Contract Multiplier", "PMul", Number},
    {Field::Value, "Value", "PVal", Number},
    {Field::Cost, "Cost", "PPV", Number},
    {Field::Stop, "Stop", "PSt", Number},
    {Field::Risk, "Risk($)", "PRisk", Number},
    {Field::RiskPoints, "Risk(Points)", "PR", Number},
    {Field::RiskPercent, "Risk(%)", "PR%", Number},
};
constexpr QuoteField kOption[] = {
    {Field::Strike, "Strike", "Stk", Number},
    {Field::TimeValue, "Time Val.", "TiV", Number},
    {Field::IntrinsicValue, "Intrin.Val.", "IntV", Number},
    {Field::TheoreticalValue, "Theor. Val.", "FTV", Number},
    {Field::DaysLeft, "Dys Left", "DL", Number},
    {Field::Theta, "Theta", "Th", Number},
    {Field::Vega, "Vega", "Ve", Number},
    {Field::Gamma, "Gamma", "Ga", Number},
    {Field::Delta, "Delta", "De", Number},
    {Field::Rho, "Rho", "Rh", Number},
    {Field::Expiration, "ExpMo", "ExM", Number},
    {Field::OptionType, "Type", "CP", Number},
    {Field::ImpliedVolatility, "Impl. Vol.", "ImpV", Number},
    {Field::PreviousVolatility, "Yday IV", "YImpV", Number},
    {Field::VolatilityChange, "% Chg.IV", "DImpV", Number},
    {Field::InTheMoneyChance, "PrITM@Exp", "Trg", Number},
    {Field::BidEdge, "Bid Edge", "", Number},
    {Field::AskEdge, "Ask Edge", "", Number},
    {Field::AllOptionFields, "Insert All Fields", "", Number},
    {Field::GreeksValid, "GrksValid", "", Number},
};
// clang-format on

// In the order of FieldGroup.
constexpr std::span<const QuoteField> kGroups[] = {kInstrument, kPrices,       kTrades,    kBidAsk,   kRecentQuotes,
                                                   kIndicators, kBalanceSheet, kCorporate, kEarnings, kOperations,
                                                   kOwnership,  kPerformance,  kPosition,  kOption};
static_assert(std::size(kGroups) == size_t(FieldGroup::Option) + 1);

constexpr QuoteField kNoField;
constexpr int kLowestId = Field::Comment5;

const std::vector<QuoteField>& BuiltInFields() {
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
        QuoteField field{id, record.name, record.abbreviation, ServerDefined, uint8_t(record.alertsAllowed ? kAlerts : 0)};
        const auto place = std::ranges::find_if(
            BuiltInFields(), [&](const QuoteField& row) { return row.format == ServerDefined && !std::strcmp(row.name, field.name); });
        if (place != BuiltInFields().end()) field.group = place->group;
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
        for (const QuoteField& field : BuiltInFields())
            if (field.format != ServerDefined) table[size_t(field.id - kLowestId)] = &field;
        return table;
    }();
    const QuoteField* field = id >= kLowestId ? byId[size_t(id - kLowestId)] : nullptr;
    return field && ServiceHas(*field) ? *field : kNoField;
}

std::vector<const QuoteField*> QuoteFields() {
    const auto& defined = ServerDefinedFields();
    std::vector<const QuoteField*> fields;
    for (const QuoteField& field : BuiltInFields()) {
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
