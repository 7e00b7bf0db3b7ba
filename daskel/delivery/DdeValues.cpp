#include "daskel/delivery/DdeValues.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/records/Headline.h"
#include "daskel/records/NAlert.h"
#include "daskel/records/QuoteRecord.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Text.h"

namespace {

// clang-format off
constexpr std::string_view kTopics[] = {
    "Last", "Bid", "Ask", "High", "Low", "Prev", "Open", "OpenRange", "TradeSize", "TradeExg",
    "BidSize", "BidExg", "AskSize", "AskExg", "TotalVol", "ListExg", "OpenInt", "Nav", "Offer", "Day",
    "Time", "DayYield7", "EffYield", "Maturity", "Assets", "NewsCount", "NewsTime", "NewsDay", "Vesk", "VeskFloat",
    "Change", "Sheet", "Tick", "Ticks", "Base", "TimeUpdate", "DateUpdate", "TimeRealTime", "DateRealTime", "HeadlineCount",
    "BidOrder", "AskOrder", "Nominal", "Turnover", "TimeExg", "DateExg", "Yield", "Coupon", "Status", "C",
    "MidPrice", "Lrt", "52WHigh", "52WLow", "EPS", "PE", "Dividend", "DivInt", "XDate", "52HDate",
    "52LDate", "Shares", "Name", "Cusip", "FormT", "MStatus", "MarketTier", "oaGrade", "histRelPE", "epsTrendGR",
    "soes", "PEI", "PEIhigh", "PEIlow", "CurrencyCode", "KassaPrice", "AveVol", "Description", "Beta", "TTMEBITD",
    "TTMDEPSCF", "DIVGR", "DIVGYRS", "VOL10DAVG", "APRICE2BK", "TTMCFSHR", "ACURRATIO", "TTMROE", "TTMROA", "ALTD2EQ",
    "REVTRENDGR", "DIVTRENDGR", "IACGR", "IACGRYRS", "APEPSINCXORZ", "AREV", "STATUSTYPE", "DIVANN", "DIVPTC", "DIVPOSF",
    "DIV2AMT", "DIV2DATE", "DIV2PTC", "DIV2POSF", "DIV2FREQ", "ISSUENAME", "ISSUETYPE", "UNIQUENESS", "DATEUPDATED", "CNTRHIGH",
    "CNTRHIGHDATE", "CNTRHIGHVOL", "CNTRLOW", "CNTRLOWDATE", "CNTRLOWVOL", "UNK3", "OPENINTDATE", "VOLDATE", "FIRSTTRADINGDATE", "ENDTRADINGDATE",
    "NOTICEDATE", "EXPIRATIONDATE", "SETTLEMENTDATE", "SETTLEMENT", "HIGHLIMIT", "LOWLIMIT", "ACCVOLUME", "UNDERLYING", "CLOSE", "CLOSE1",
    "CLOSE2", "OPEN1", "DTE", "DTETD", "OPTIONFLAGS", "STRIKE", "EXERCISESTYLE", "STRIKEQUAL", "SPECIALTRADE", "FORWARD",
    "FORWARDTIME", "UNK2", "DISPLAYKEY", "DELIVERYDATE", "UNK1", "TRADINGDAY", "NINMOVE", "POINTVALUE", "FRACTIONID", "GAMMAEXP",
    "FORMATTINGCODE", "System"};
// clang-format on

constexpr uint32_t kRawLine = kOutSeparator | kOutValues, kDecimalLine = kRawLine | kOutDecimal, kSheetLine = kDecimalLine | kOutComma;
constexpr struct {
    std::string_view topic;
    uint32_t outputFlags;
} kWholeRecordTopics[] = {{"Vesk", kRawLine}, {"VeskFloat", kDecimalLine}, {"Sheet", kSheetLine}, {"Lrt", kRawLine}};

constexpr size_t kLongestText = 600, kLongestRecord = 1000;

// The kinds of records that answer a topic.
enum Family : uint32_t { Stock = 1, Future = 2, Spread = 4, Option = 8, Index = 0x10, Mutual = 0x20, Money = 0x40, Gainer = 0x80 };
constexpr uint32_t Contracts = Future | Spread, Traded = Stock | Contracts | Option, Funds = Mutual | Money;
constexpr uint32_t Quotes = Traded | Index | Funds | Gainer;

uint32_t FamilyOf(int kind) {
    switch (kind) {
    case kStock: return Stock;
    case kFuture:
    case kFutureOption:
    case kCurrencyOption: return Future;
    case kSpread: return Spread;
    case kIndex: return Index;
    case kMutualFund: return Mutual;
    case kMoneyFund: return Money;
    case kGainer: return Gainer;
    default: return IsOptionKind(kind) ? uint32_t(Option) : 0;
    }
}

// The ways to show a value. Each gives an empty text when it is absent.
using Quote = const CQuoteRecord&;
using fields::Id;

VeskText Bare() { return VeskText(kOutDecimal | kOutValues); }
std::string Real(Quote quote, Id id) { return Bare().Double(quote.Number(id)).Text(); }
std::string Count(Quote quote, Id id) { return Bare().Unsigned(quote.Number(id)).Text(); }
std::string Rounded(Quote quote, Id id) { return Bare().WholeNumber(quote.Number(id)).Text(); }
std::string Words(Quote quote, Id id) { return std::string(quote.Text(id)); }
std::string Entitled(Quote quote, Id id) { return std::string(EntitledText(quote.Text(id))); }
std::string BaseCode(Quote quote, Id) { return quote.baseCode ? std::string(1, quote.baseCode) : ""; }

template <int units> std::string InUnits(Quote quote, Id id) {
    const MaybeNumber value = quote.Number(id);
    return value ? Bare().Unsigned(std::round(*value * units)).Text() : "";
}

std::string Hexadecimal(Quote quote, Id id) {
    const MaybeNumber value = quote.Number(id);
    return value ? Format("%x", uint32_t(int64_t(*value))) : "";
}

template <TimeText mode> std::string ValidTime(Quote quote, Id id) {
    const auto time = int64_t(quote.Number(id).value_or(0));
    return IsValidTimeValue(time) ? FormatDateTime(time, mode) : "";
}
std::string AnyDate(Quote quote, Id id) { return FormatDateTime(int64_t(quote.Number(id).value_or(0)), TimeText::Date); }

std::string Change(Quote quote, Id last) {
    const MaybeNumber now = quote.Number(last), before = quote.Number(fields::Previous);
    return now && before ? Bare().Double(*now - *before).Text() : "";
}

// Indices of the sub type "^" carry other values in place of last, high and low.
template <Id other> std::string IndexValue(Quote quote, Id id) { return Real(quote, quote.subType == '^' ? other : id); }

template <Id price> std::string Venue(Quote quote, Id id) {
    const char regional = quote.kind == kStock ? GetRegionalSuffix(quote.GetSymbol()) : 0;
    if (!regional) return Words(quote, id);
    return quote.Has(price) ? std::string(GetExchangeName(regional)) : "";
}

std::string Listing(Quote quote, Id id) {
    return std::string(quote.Text(id).empty() ? GetExchangeName(quote.exchangeCode, ExchangeTable::Listing) : quote.Text(id));
}

std::string ExchangeLetter(Quote quote, Id id) { return quote.Text(id).empty() ? "" : std::string(1, ExchangeNameToCode(quote.Text(id))); }

std::string Description(Quote quote, Id id) { return Words(quote, quote.Text(id).size() > 1 ? id : fields::SecondDescription); }

// Every "x" of the pattern is that status character of the record.
std::string Status(Quote quote, std::string_view pattern) {
    VeskText text = Bare();
    text.FlagByte(quote.statusBytes[0]);
    for (size_t i = 1; i < pattern.size(); ++i)
        text.Char(pattern[i] == 'x' ? char((quote.statusBytes[i] & 0x7F) | kStatusMark) : pattern[i]);
    return text.Text();
}
std::string StockStatus(Quote quote, Id) { return Status(quote, "xx@xxx"); }
std::string ContractStatus(Quote quote, Id) { return Status(quote, "xxxxx"); }
std::string OptionStatus(Quote quote, Id) { return Status(quote, "xxx@@"); }
std::string ShortStatus(Quote quote, Id) { return Status(quote, "xx@@@"); }

std::string OpenOrClosed(Quote quote, Id) {
    if (quote.statusBytes[0] & kOpenBit) return "o";
    return (FamilyOf(quote.kind) & Contracts) && (quote.statusBytes[0] & kSettledBit) ? "s" : "c";
}

std::string Expiry(Quote quote, Id) {
    constexpr int kFirstYear = 1981, kLastYear = 2034;
    const int date = quote.GetChainValues().expiry.value_or(0), year = date / 10000, month = date / 100 % 100, day = date % 100;
    if (year < kFirstYear || year > kLastYear || !IsValidDateTime(year, month, day, 0, 0, 0)) return "";
    return Format(" %02d/%02d/%04d", month, day, year);
}

// A regional quote has the headlines of its stock.
std::string Headlines(const CND& db, Quote quote) {
    const std::string symbol(Before(quote.GetSymbol(), '='));
    const CQuoteRecord* stock = symbol == quote.GetSymbol() ? &quote : db.FindQuote(symbol);
    const bool counted = Options().IsInternetTcpInput() && stock && stock->HasValues();
    return Format("%d", counted ? int(stock->Number(fields::HeadlineCount).value_or(0)) : GetHeadlineCount(db, symbol));
}

constexpr struct {
    std::string_view topic;
    uint32_t families;
    Id field;
    std::string (*show)(Quote, Id);
} kValues[] = {
    {"Last", Traded | Gainer, fields::Last, Real},
    {"Last", Index, fields::Last, IndexValue<fields::Pei>},
    {"Last", Mutual, fields::NetAssetValue, Real},
    {"Last", Money, fields::SevenDayYield, Real},
    {"Bid", Traded, fields::Bid, Real},
    {"Ask", Traded, fields::Ask, Real},
    {"High", Traded, fields::High, Real},
    {"High", Index, fields::High, IndexValue<fields::PeiHigh>},
    {"Low", Traded, fields::Low, Real},
    {"Low", Index, fields::Low, IndexValue<fields::PeiLow>},
    {"Prev", Quotes & ~Money, fields::Previous, Real},
    {"Open", Traded | Index, fields::Open, Real},
    {"OpenRange", Contracts, fields::OpenRange2, Real},
    {"Change", Traded | Index | Gainer, fields::Last, Change},
    {"Change", Mutual, fields::NetAssetValue, Change},
    {"TradeSize", Traded, fields::LastSize, Count},
    {"BidSize", Traded, fields::BidSize, Count},
    {"AskSize", Traded, fields::AskSize, Count},
    {"TradeExg", Traded, fields::LastVenue, Venue<fields::Last>},
    {"TradeExg", Gainer, fields::LastVenue, ExchangeLetter},
    {"BidExg", Traded, fields::BidVenue, Venue<fields::Bid>},
    {"AskExg", Traded, fields::AskVenue, Venue<fields::Ask>},
    {"ListExg", Traded, fields::Home, Listing},
    {"TotalVol", Traded | Gainer, fields::Volume, Count},
    {"TotalVol", Index, fields::Volume, Rounded},
    {"OpenInt", Contracts | Option, fields::Interest, Count},
    {"Time", Stock | Funds, fields::ExchangeTime, Count},
    {"Base", Quotes, fields::Unit, BaseCode},
    {"C", Quotes, fields::Status, OpenOrClosed},
    {"Status", Stock, fields::Status, StockStatus},
    {"Status", Contracts, fields::Status, ContractStatus},
    {"Status", Option, fields::Status, OptionStatus},
    {"Status", Index | Funds | Gainer, fields::Status, ShortStatus},
    {"Cusip", Stock | Contracts, fields::Cusip, Entitled},

    {"Yield", Contracts, fields::Yield, InUnits<1000>},
    {"Coupon", Contracts, fields::Coupon, InUnits<8>},
    {"CNTRHIGH", Contracts, fields::ContractHigh, Real},
    {"CNTRHIGHDATE", Contracts, fields::ContractHighDate, ValidTime<TimeText::DateAndTime>},
    {"CNTRHIGHVOL", Contracts, fields::ContractHighVolume, Count},
    {"CNTRLOW", Contracts, fields::ContractLow, Real},
    {"CNTRLOWDATE", Contracts, fields::ContractLowDate, ValidTime<TimeText::DateAndTime>},
    {"CNTRLOWVOL", Contracts, fields::ContractLowVolume, Count},
    {"DTE", Future, fields::DaysToExpiry, Count},
    {"DTETD", Future, fields::TradingDaysToExpiry, Count},
    {"STRIKE", Future | Option, fields::Strike, Real},
    {"EXPIRATIONDATE", Future | Option, fields::ExpiryDate, Expiry},

    {"Nav", Mutual, fields::NetAssetValue, Real},
    {"Offer", Mutual, fields::FundOffer, Real},
    {"Day", Funds, fields::FundDay, Count},
    {"DayYield7", Money, fields::SevenDayYield, Real},
    {"EffYield", Money, fields::EffectiveYield, Real},
    {"Maturity", Money, fields::Maturity, Real},
    {"Assets", Money, fields::Assets, Count},

    {"DateExg", Index, fields::ExchangeTime, ValidTime<TimeText::Date>},
    {"TimeExg", Index, fields::ExchangeTime, ValidTime<TimeText::Time>},
    {"MarketTier", Stock | Index, fields::MarketTier, Words},
    {"histRelPE", Stock | Index, fields::RelativePriceEarnings, Real},
    {"epsTrendGR", Stock | Index, fields::EarningsGrowth, Real},
    {"soes", Stock | Index, fields::Soes, Real},
    {"PEI", Stock | Index, fields::Pei, Real},
    {"PEIhigh", Stock | Index, fields::PeiHigh, Real},
    {"PEIlow", Stock | Index, fields::PeiLow, Real},

    {"52WHigh", Stock, fields::YearHigh, Real},
    {"52WLow", Stock, fields::YearLow, Real},
    {"52HDate", Stock, fields::YearHighDate, AnyDate},
    {"52LDate", Stock, fields::YearLowDate, AnyDate},
    {"XDate", Stock, fields::ExDividendDate, AnyDate},
    {"FormT", Stock, fields::OuterPrice, Real},
    {"MidPrice", Stock, fields::MidPrice, Real},
    {"KassaPrice", Stock, fields::KassaPrice, Real},
    {"MStatus", Stock, fields::Conditions, Hexadecimal},
    {"Name", Stock, fields::Name, Words},
    {"CurrencyCode", Stock, fields::Currency, Words},
    {"Description", Stock, fields::Description, Description},
    {"EPS", Stock, fields::EarningsPerShare, Real},
    {"PE", Stock, fields::PriceEarnings, Real},
    {"Dividend", Stock, fields::Dividend, Real},
    {"Yield", Stock, fields::DividendYield, Real},
    {"DivInt", Stock, fields::DividendInterval, Count},
    {"Shares", Stock, fields::Shares, Count},
    {"oaGrade", Stock, fields::OaGrade, Real},
    {"AveVol", Stock, fields::AverageVolume, Real},
    {"Beta", Stock, fields::Beta, Real},
    {"TTMEBITD", Stock, fields::Ebitd, Real},
    {"TTMDEPSCF", Stock, fields::DilutedEarnings, Real},
    {"DIVGR", Stock, fields::DividendGrowth, Real},
    {"DIVGYRS", Stock, fields::DividendGrowthYears, Count},
    {"VOL10DAVG", Stock, fields::TenDayVolume, Real},
    {"APRICE2BK", Stock, fields::PriceToBook, Real},
    {"TTMCFSHR", Stock, fields::CashFlowPerShare, Real},
    {"ACURRATIO", Stock, fields::CurrentRatio, Real},
    {"TTMROE", Stock, fields::ReturnOnEquity, Real},
    {"TTMROA", Stock, fields::ReturnOnAssets, Real},
    {"ALTD2EQ", Stock, fields::LongDebtToEquity, Real},
    {"REVTRENDGR", Stock, fields::RevenueGrowth, Real},
    {"DIVTRENDGR", Stock, fields::DividendTrend, Real},
    {"IACGR", Stock, fields::IncomeGrowth, Real},
    {"IACGRYRS", Stock, fields::IncomeGrowthYears, Count},
    {"APEPSINCXORZ", Stock, fields::AnnualPriceEarnings, Real},
    {"AREV", Stock, fields::AnnualRevenue, Real},
    {"DIVANN", Stock, fields::AnnualDividend, Real},
    {"DIVPTC", Stock, fields::DividendPayType, Words},
    {"DIVPOSF", Stock, fields::DividendPosition, Words},
    {"DIV2AMT", Stock, fields::SecondDividend, Real},
    {"DIV2DATE", Stock, fields::SecondDividendDate, ValidTime<TimeText::DateAndTime>},
    {"DIV2PTC", Stock, fields::SecondDividendPayType, Words},
    {"DIV2POSF", Stock, fields::SecondDividendPosition, Words},
    {"ISSUETYPE", Stock, fields::IssueType, Words},
    {"UNIQUENESS", Stock, fields::Uniqueness, Words},
    {"DATEUPDATED", Stock, fields::FinancialsDate, ValidTime<TimeText::DateAndTime>},
};

constexpr struct {
    std::string_view topic;
    int NewsCounts::*value;
} kNewsValues[] = {{"NewsCount", &NewsCounts::count}, {"NewsTime", &NewsCounts::time}, {"NewsDay", &NewsCounts::day}};

constexpr struct {
    std::string_view topic;
    int64_t CIssueRecord::*time;
    bool CIssueRecord::*isSet;
    TimeText mode;
} kStamps[] = {{"DateRealTime", &CIssueRecord::tradeTime, &CIssueRecord::tradeTimeSet, TimeText::Date},
               {"TimeRealTime", &CIssueRecord::tradeTime, &CIssueRecord::tradeTimeSet, TimeText::Time},
               {"DateUpdate", &CIssueRecord::updateTime, &CIssueRecord::updateTimeSet, TimeText::Date},
               {"TimeUpdate", &CIssueRecord::updateTime, &CIssueRecord::updateTimeSet, TimeText::Time}};

std::string SingleValue(const CND& db, const CDBBase& record, std::string_view topic) {
    const uint32_t family = FamilyOf(record.kind);
    if (!family && record.kind != kNewsAlert) return "";
    if (const auto* quote = dynamic_cast<const CQuoteRecord*>(&record)) {
        if (family == Stock && topic == "HeadlineCount") return Headlines(db, *quote);
        for (const auto& row : kValues)
            if ((row.families & family) && row.topic == topic) return row.show(*quote, row.field);
    }

    const auto* alert = dynamic_cast<const CNAlert*>(&record);
    for (const auto& row : kNewsValues)
        if (row.topic == topic && (alert || family == Stock))
            return Format("%d", (alert ? alert->Counts() : GetNewsAlertCounts(db, Before(record.GetSymbol(), '='))).*row.value);

    const CIssueRecord& issue = record.issue;
    for (const auto& row : kStamps)
        if (row.topic == topic && issue.*row.isSet) return FormatDateTime(issue.*row.time, row.mode);
    if (topic == "Tick") return Format("%d", issue.tickCount);
    return topic == "Ticks" ? issue.GetTickHistory() : "";
}

std::string WholeRecord(const DdeSubject& subject, std::string_view topic, uint32_t outputFlags) {
    const bool typed = topic == "Lrt", binary = outputFlags & kOutBinary;
    std::array<uint8_t, kLongestRecord> buffer;
    int length = 0;
    if (subject.message) {
        length = MakeMessageVesk(*subject.message, subject.symbol, '1', typed && !binary ? kSheetLine : outputFlags, buffer);
    } else if (subject.record) {
        if (typed && subject.record->kind == kStock) outputFlags |= kOutTyped | kOutDecimal;
        length = subject.record->MakeVesk(outputFlags, buffer, {.letter = subject.record->kind == kSpread ? 'H' : '\0'});
    } else if (binary && !subject.bytes.empty() && (typed || topic == "Vesk")) {
        FlatBlockWriter block;
        if (block.AddGroup(kRawRecord, subject.symbol, subject.bytes))
            length = CopyBlock(block.Block(), std::span(buffer).first(kLongestText));
    }
    return {buffer.begin(), buffer.begin() + length};
}

} // namespace

std::span<const std::string_view> DdeTopicNames() { return kTopics; }

bool IsWholeRecordTopic(std::string_view topic) {
    return std::ranges::any_of(kWholeRecordTopics, [&](const auto& row) { return row.topic == topic; });
}

std::string MakeVeskItems(const CND& db, const DdeSubject& subject, std::string_view topic, bool binary) {
    if (subject.text) {
        const std::string line = *subject.text + "\r\n";
        return line.size() <= kLongestText ? line : subject.text->substr(0, kLongestText);
    }
    for (const auto& row : kWholeRecordTopics)
        if (row.topic == topic) return WholeRecord(subject, topic, binary ? row.outputFlags | kOutBinary : row.outputFlags);
    return subject.record ? SingleValue(db, *subject.record, topic) : "";
}
