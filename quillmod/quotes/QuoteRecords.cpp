#include "quillmod/quotes/QuoteRecords.h"

#include "formats/records/BaseCode.h"
#include "formats/records/FieldIds.h"
#include "formats/records/Fields.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/quotes/ContractCode.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/quotes/RecordFields.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <array>

using Quote = IQuote;

static constexpr struct {
    fields::Id record;
    Quote::EFIELD quote;
} kFieldPairs[] = {
    {fields::Letter, Quote::FIELD_CATEGORY},
    {fields::Key, Quote::FIELD_SYMBOL},
    {fields::UpdateTime, Quote::FIELD_SECOND_TIME},
    {fields::TradeTime, Quote::FIELD_RECORD_DATE_TIME},
    {fields::Status, Quote::FIELD_STATUS_TEXT},
    {fields::Last, Quote::FIELD_LAST},
    {fields::Bid, Quote::FIELD_BID},
    {fields::Ask, Quote::FIELD_ASK},
    {fields::High, Quote::FIELD_HIGH},
    {fields::Low, Quote::FIELD_LOW},
    {fields::Open, Quote::FIELD_OPEN},
    {fields::Previous, Quote::FIELD_PREVIOUS_CLOSE},
    {fields::Change, Quote::FIELD_NET_CHANGE},
    {fields::MidPrice, Quote::FIELD_PRICE_15},
    {fields::LastSize, Quote::FIELD_TRADE_SIZE},
    {fields::Volume, Quote::FIELD_TOTAL_VOLUME},
    {fields::BidSize, Quote::FIELD_BID_SIZE},
    {fields::AskSize, Quote::FIELD_ASK_SIZE},
    {fields::BidVenue, Quote::FIELD_BID_EXCHANGE},
    {fields::AskVenue, Quote::FIELD_ASK_EXCHANGE},
    {fields::LastVenue, Quote::FIELD_TRADE_EXCHANGE},
    {fields::Home, Quote::FIELD_EXCHANGE},
    {fields::Unit, Quote::FIELD_BASE_CODE},
    {fields::Ticks, Quote::FIELD_TICK_VOLUME},
    {fields::TickHistory, Quote::FIELD_TICK},
    {fields::HeadlineCount, Quote::FIELD_HEADLINE_COUNT},
    {fields::Delay, Quote::FIELD_DELAY},
    {fields::Subcategory, Quote::FIELD_SUBCATEGORY},
    {fields::YearHigh, Quote::FIELD_YEAR_HIGH},
    {fields::YearLow, Quote::FIELD_YEAR_LOW},
    {fields::EarningsPerShare, Quote::FIELD_EARNINGS_PER_SHARE},
    {fields::Dividend, Quote::FIELD_DIVIDEND},
    {fields::ExDividendDate, Quote::FIELD_EX_DIVIDEND_DATE},
    {fields::DividendYield, Quote::FIELD_DIVIDEND_YIELD},
    {fields::DividendInterval, Quote::FIELD_DIVIDEND_INTERVAL},
    {fields::PriceEarnings, Quote::FIELD_PRICE_EARNINGS},
    {fields::Name, Quote::FIELD_DESCRIPTION},
    {fields::YearHighDate, Quote::FIELD_YEAR_HIGH_DATE},
    {fields::YearLowDate, Quote::FIELD_YEAR_LOW_DATE},
    {fields::Shares, Quote::FIELD_SHARES},
    {fields::Interest, Quote::FIELD_OPEN_INTEREST},
    {fields::Coupon, Quote::FIELD_COUPON},
    {fields::OpenRange1, Quote::FIELD_PRICE_43},
    {fields::OpenRange2, Quote::FIELD_PRICE_23},
    {fields::Yield, Quote::FIELD_YIELD},
    {fields::Underlying, Quote::FIELD_UNDERLYING},
    {fields::Side, Quote::FIELD_SIDE},
    {fields::ExpiryText, Quote::FIELD_EXPIRATION_DATE},
    {fields::Strike, Quote::FIELD_STRIKE},
    {fields::OptionName, Quote::FIELD_INFO_TEXT},
    {fields::Cusip, Quote::FIELD_CUSIP},
    {fields::OuterPrice, Quote::FIELD_FORMT_TRADE},
    {fields::Conditions, Quote::FIELD_MARKET_STATUS},
    {fields::RequestNumber, Quote::FIELD_CHAIN_REQUEST},
    {fields::RelativePriceEarnings, Quote::FIELD_RELATIVE_PRICE_EARNINGS},
    {fields::EarningsGrowth, Quote::FIELD_EARNINGS_GROWTH},
    {fields::Soes, Quote::FIELD_SOES},
    {fields::Pei, Quote::FIELD_PEI},
    {fields::PeiHigh, Quote::FIELD_PEI_HIGH},
    {fields::PeiLow, Quote::FIELD_PEI_LOW},
    {fields::AverageVolume, Quote::FIELD_AVERAGE_VOLUME},
    {fields::HistoryDetail, Quote::FIELD_HISTORY_DETAIL},
    {fields::Currency, Quote::FIELD_HISTORY_DETAIL_ALIAS},
    {fields::SourceId, Quote::FIELD_EXCHANGE_NUMBER},
    {fields::KassaPrice, Quote::FIELD_KASSA_PRICE},
    {fields::Description, Quote::FIELD_SPEC_DESCRIPTION},
    {fields::Close, Quote::FIELD_CLOSE},
    {fields::LastTime, Quote::FIELD_TRADE_TIME},
    {fields::BidTime, Quote::FIELD_BID_TIME},
    {fields::AskTime, Quote::FIELD_ASK_TIME},
    {fields::Beta, Quote::FIELD_BETA},
    {fields::Ebitd, Quote::FIELD_EBITD},
    {fields::DilutedEarnings, Quote::FIELD_DILUTED_EARNINGS},
    {fields::DividendGrowth, Quote::FIELD_DIVIDEND_GROWTH},
    {fields::DividendGrowthYears, Quote::FIELD_DIVIDEND_GROWTH_YEARS},
    {fields::TenDayVolume, Quote::FIELD_TEN_DAY_VOLUME},
    {fields::PriceToBook, Quote::FIELD_PRICE_TO_BOOK},
    {fields::CashFlowPerShare, Quote::FIELD_CASH_FLOW_PER_SHARE},
    {fields::CurrentRatio, Quote::FIELD_CURRENT_RATIO},
    {fields::ReturnOnEquity, Quote::FIELD_RETURN_ON_EQUITY},
    {fields::ReturnOnAssets, Quote::FIELD_RETURN_ON_ASSETS},
    {fields::LongDebtToEquity, Quote::FIELD_LONG_DEBT_TO_EQUITY},
    {fields::RevenueGrowth, Quote::FIELD_REVENUE_GROWTH},
    {fields::DividendTrend, Quote::FIELD_DIVIDEND_TREND},
    {fields::IncomeGrowth, Quote::FIELD_INCOME_GROWTH},
    {fields::IncomeGrowthYears, Quote::FIELD_INCOME_GROWTH_YEARS},
    {fields::AnnualPriceEarnings, Quote::FIELD_ANNUAL_PRICE_EARNINGS},
    {fields::AnnualRevenue, Quote::FIELD_ANNUAL_REVENUE},
    {fields::AnnualDividend, Quote::FIELD_ANNUAL_DIVIDEND},
    {fields::SecondDividend, Quote::FIELD_SECOND_DIVIDEND},
    {fields::SecondDividendDate, Quote::FIELD_SECOND_DIVIDEND_DATE},
    {fields::IssueName, Quote::FIELD_ISSUE_NAME},
    {fields::IssueType, Quote::FIELD_ISSUE_TYPE},
    {fields::Uniqueness, Quote::FIELD_UNIQUENESS},
    {fields::FinancialsDate, Quote::FIELD_FINANCIALS_DATE},
    {fields::ContractHigh, Quote::FIELD_CONTRACT_HIGH},
    {fields::ContractHighDate, Quote::FIELD_CONTRACT_HIGH_DATE},
    {fields::ContractHighVolume, Quote::FIELD_CONTRACT_HIGH_VOLUME},
    {fields::ContractLow, Quote::FIELD_CONTRACT_LOW},
    {fields::ContractLowDate, Quote::FIELD_CONTRACT_LOW_DATE},
    {fields::ContractLowVolume, Quote::FIELD_CONTRACT_LOW_VOLUME},
    {fields::NetAssetValue, Quote::FIELD_LAST_SOURCE},
    {fields::FundOffer, Quote::FIELD_SECOND_ASK},
    {fields::SevenDayYield, Quote::FIELD_LAST_SOURCE_2},
    {fields::EffectiveYield, Quote::FIELD_PRICE_27},
    {fields::Maturity, Quote::FIELD_MATURITY},
    {fields::Assets, Quote::FIELD_ASSETS},
    {fields::LargeVolume, Quote::FIELD_VOLUME_10013},
    {fields::Vwap, Quote::FIELD_VWAP},
    {fields::CloseRange1, Quote::FIELD_PRICE_42},
    {fields::CloseRange2, Quote::FIELD_PRICE_41},
    {fields::SecondVolume, Quote::FIELD_SECOND_VOLUME},
    {fields::Settlement, Quote::FIELD_SETTLEMENT},
    {fields::ExpiryDate, Quote::FIELD_EXPIRATION_DATE},
    {fields::ThirdExpiryDate, Quote::FIELD_THIRD_EXPIRY_DATE},
    {fields::SecondExpiryDate, Quote::FIELD_EXPIRATION_DATE_2},
    {fields::SettlementTime, Quote::FIELD_SETTLEMENT_TIME},
    {fields::VolumeDate, Quote::FIELD_SECOND_VOLUME},
    {fields::OpenTime, Quote::FIELD_OPEN_TIME},
    {fields::NewLast, Quote::FIELD_LAST},
    {fields::NewBid, Quote::FIELD_BID},
    {fields::NewAsk, Quote::FIELD_ASK},
    {fields::OldLast, Quote::FIELD_PAST_LAST},
    {fields::OldBid, Quote::FIELD_PAST_BID},
    {fields::OldAsk, Quote::FIELD_PAST_ASK},
    {fields::NewId, Quote::FIELD_NEW_CIDID},
    {fields::OldId, Quote::FIELD_TARGET_CIDID},
    {fields::CorrectionKind, Quote::FIELD_CID_TYPE},
    {fields::Symbol, Quote::FIELD_CID_SYMBOL},
    {fields::SpecialTrade, Quote::FIELD_SPECIAL_TRADE},
    {fields::DaysToExpiry, Quote::FIELD_EXPIRATION_STATE},
    {fields::TradingDaysToExpiry, Quote::FIELD_TRADING_DAYS_TO_EXPIRY},
    {fields::Carried(350), Quote::FIELD_VALUE_60089},
    {fields::RecentLast1, Quote::FIELD_PRICE_31},
    {fields::RecentLast2, Quote::FIELD_PRICE_32},
    {fields::RecentLast3, Quote::FIELD_PRICE_33},
    {fields::RecentBid1, Quote::FIELD_FURTHER_BID_1},
    {fields::RecentBid2, Quote::FIELD_FURTHER_BID_2},
    {fields::RecentBid3, Quote::FIELD_FURTHER_BID_3},
    {fields::RecentAsk1, Quote::FIELD_FURTHER_ASK_1},
    {fields::RecentAsk2, Quote::FIELD_FURTHER_ASK_2},
    {fields::RecentAsk3, Quote::FIELD_FURTHER_ASK_3},
    {fields::RecentLast1Time, Quote::FIELD_PRICE_31_TIME},
    {fields::RecentLast2Time, Quote::FIELD_PRICE_32_TIME},
    {fields::RecentLast3Time, Quote::FIELD_PRICE_33_TIME},
    {fields::RecentBid1Time, Quote::FIELD_FURTHER_BID_1_TIME},
    {fields::RecentBid2Time, Quote::FIELD_FURTHER_BID_2_TIME},
    {fields::RecentBid3Time, Quote::FIELD_FURTHER_BID_3_TIME},
    {fields::RecentAsk1Time, Quote::FIELD_FURTHER_ASK_1_TIME},
    {fields::RecentAsk2Time, Quote::FIELD_FURTHER_ASK_2_TIME},
    {fields::RecentAsk3Time, Quote::FIELD_FURTHER_ASK_3_TIME},
    {fields::Carried(380), Quote::FIELD_VALUE_60091},
    {fields::ForwardTime, Quote::FIELD_FORWARD_TIME},
    {fields::SecondDescription, Quote::FIELD_SECOND_DESCRIPTION},
    {fields::Alias, Quote::FIELD_SECOND_SYMBOL},
    {fields::TradingDay, Quote::FIELD_TRADING_DAY},
    {fields::NextTradingDay, Quote::FIELD_NEXT_TRADING_DAY},
    {fields::DayRollTime, Quote::FIELD_DAY_ROLL_TIME},
    {fields::PointValue, Quote::FIELD_POINT_VALUE},
    {fields::Carried(411), Quote::FIELD_VALUE_60094},
    {fields::Carried(412), Quote::FIELD_VALUE_60096},
    {fields::Carried(414), Quote::FIELD_VALUE_60093},
    {fields::Carried(417), Quote::FIELD_VALUE_60098},
    {fields::BeaconTime, Quote::FIELD_BEACON_TIME},
};

static constexpr auto kQuoteFields = [] {
    std::array<int32_t, 1024> map{};
    map.fill(Quote::FIELD_NONE);
    for (const auto& pair : kFieldPairs) map[pair.record] = pair.quote;
    return map;
}();

QuoteRecords::QuoteRecords(FeedOwner& manager, CQuoteMgr& feed) : m_manager(manager), m_feed(feed) {}

int QuoteRecords::ProcessRecordMessage(const void* data, int length) {
    tolbrin::Block* block;
    if (tolbrin::CreateBlock(length, &block) != tolbrin::kOk) return 0;
    const bool loaded = tolbrin::LoadBlock(block, data, length) == tolbrin::kOk;
    if (loaded) ProcessRecordBlock(block);
    tolbrin::FreeBlock(block);
    return loaded;
}

void QuoteRecords::ProcessRecordBlock(tolbrin::Block* block) {
    // A reader leaves the cursor inside or at the end of its record, so the next letter belongs to the next one.
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block)) {
        if (tolbrin::FieldId(block) != fields::Letter) continue;
        const char category = char(tolbrin::FieldChar(block));
        switch (category) {
        case 'A':
        case 'B':
        case 'G':
        case 'H':
        case 'I':
        case 'K':
        case 'L':
        case 'U':
        case 'X':
        case 'Y': ProcessQuoteLrt(block, category); break;
        case 'P': m_feed.ProcessPingRecord(block); break;
        case 'Z': m_feed.GetChains().ProcessInfoLrt(block); break;
        default: TraceMessage("Unknown category %d\n", category);
        }
    }
}

// Hosts that read many symbols of one program want only their own.
bool QuoteRecords::IsWanted(tolbrin::Block* block) {
    if (tolbrin::FindField(block, fields::Key, kFieldText) != tolbrin::kOk || m_feed.FindQuote(ReadText(block))) return true;
    if (tolbrin::FindField(block, fields::Alias, kFieldText) == tolbrin::kOk && m_feed.FindQuote(ReadText(block))) return true;
    return tolbrin::FindField(block, fields::RequestNumber, kFieldLong) == tolbrin::kOk;
}

int QuoteRecords::ProcessQuoteLrt(tolbrin::Block* block, char category) {
    if (m_manager.GetIntSettingOrZero(kSettingSubscribedOnly) && !IsWanted(block)) return 0;
    m_record.Clear();
    std::vector<uint8_t> regionals;
    std::vector<std::string> contracts;
    bool hasFields = false, strikesTaken = false;
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block)) {
        const int id = tolbrin::FieldId(block), format = tolbrin::FieldFormat(block);
        if (id == 0) break;
        if (id == fields::Regionals) {
            regionals = ReadBytes(block);
            continue;
        }
        if (id == fields::ContractList) {
            contracts = ReadTexts(block);
            continue;
        }
        if (id == fields::Strikes || id == fields::OtherStrikes) {
            if (const std::string key(m_record.TextOf(Quote::FIELD_SYMBOL)); !key.empty()) {
                strikesTaken = m_feed.GetChains().ProcessStrikes(ReadBytes(block), key, contracts);
                break;
            }
            TraceMessage("CQuoteMgr::ProcessQuoteLrt - option strikes LRT received w/o LRT_TYPE_KEY\n");
        }
        if (!ApplySpecialField(block, id, format, category)) ApplyField(block, id, format);
        hasFields = hasFields || id != fields::Letter;
    }
    ApplyQuoteOnlyRule();
    DeriveStatusFlags(m_record);
    ApplyQuoteTimeRule();
    ApplyLaterTradeRule();
    ApplyOtherLastRule(category);
    ApplyContractMonthRule(category);
    if (char code; m_record.GetChar(Quote::FIELD_BASE_CODE, code)) m_record.SetDouble(Quote::FIELD_UNIT_VALUE, BaseCodeUnit(code));

    std::string symbol;
    int taken = 0;
    // A listener's dialog may read the next messages into the same record, so the regional entries get a copy.
    const FieldStore parent = regionals.empty() ? FieldStore() : m_record;
    if (hasFields && !strikesTaken) {
        const UpdateKind kind = GetRecordSymbol(m_record, symbol);
        taken = m_feed.DeliverRecord(symbol, kind, m_record, false);
    }
    if (!regionals.empty()) ProcessRegionalEntries(symbol, parent, regionals);
    return taken;
}

void QuoteRecords::ApplyField(tolbrin::Block* block, int id, int format) {
    const int32_t field = size_t(id) < kQuoteFields.size() ? kQuoteFields[size_t(id)] : int32_t(Quote::FIELD_NONE);
    if (field == Quote::FIELD_NONE) return;
    const auto report = [](const char* fault) { TraceMessage("quotemgr: %s\n", fault); };
    switch (format) {
    case kFieldEnd: return;
    case kFieldByte: return m_record.SetInt(field, tolbrin::FieldChar(block));
    case kFieldText: {
        char text[256];
        int size = sizeof text;
        if (tolbrin::FieldText(block, text, &size) == tolbrin::kOk) m_record.SetText(field, {text, size_t(size)});
        return;
    }
    case kFieldShort:
    case kFieldInt:
    case kFieldLong:
    case kFieldPrice: return m_record.SetInt(field, tolbrin::FieldInt(block));
    case kFieldDouble: return m_record.SetDouble(field, tolbrin::FieldDouble(block));
    case kFieldTime: return m_record.SetInt(field, tolbrin::FieldTime(block));
    case kFieldRecordId:
    case kFieldCorrection:
    case kFieldShortCorrection: return ApplyCorrectionField(block, field, format);
    case kFieldTexts: return report("LRT_FMT_CSTRINGARRAY not implemented.");
    case kFieldBytes: return report("LRT_FMT_BYTEARRAY not implemented.");
    case kFieldUnsigned64: return report("LRT_FMT_UI64 not implemented.");
    default: return report("LRT format not handled. Handle all cases.");
    }
}

// What a field means beyond its own value. True when that is all; else ApplyField stores it too.
bool QuoteRecords::ApplySpecialField(tolbrin::Block* block, int id, int format, char category) {
    // From month, day and year.
    const auto setDate = [&](int32_t field) {
        const int32_t date = tolbrin::FieldInt(block);
        m_record.SetInt(field, date % 10000 * 10000 + date / 1000000 * 100 + date / 10000 % 100);
        return true;
    };
    switch (id) {
    case fields::Letter: SetCategoryFlags(m_record, category); return false;
    case fields::UpdateTime: m_record.SetInt(Quote::FIELD_SECOND_DATE, tolbrin::FieldTime(block)); return false;
    case fields::TradeTime: SetRecordTime(m_record, tolbrin::FieldTime(block)); return true;
    case fields::Last:
    case fields::OuterPrice:
        if (id == fields::Last) m_record.SetInt(Quote::FIELD_HAS_LAST, 1);
        if (format == kFieldPrice)
            for (const int32_t field : {Quote::FIELD_TRADE, Quote::FIELD_EXTENDED_LAST}) m_record.SetInt(field, tolbrin::FieldInt(block));
        return false;
    case fields::Unit:
        if (const char code = char(tolbrin::FieldChar(block)); IsBaseCode(code)) m_record.SetInt(Quote::FIELD_BASE_CODE, uint8_t(code));
        return true;
    case fields::Subcategory: m_record.SetInt(Quote::FIELD_SUBCATEGORY_Z, tolbrin::FieldChar(block) == 'Z'); return false;
    case fields::ExpiryText: m_record.SetInt(Quote::FIELD_EXPIRATION_DATE, ParseInt(ReadText(block))); return true;
    case fields::ExpiryDate: return setDate(Quote::FIELD_EXPIRATION_DATE);
    case fields::SecondExpiryDate: return setDate(Quote::FIELD_EXPIRATION_DATE_2);
    case fields::RecordId: ApplyRecordCode(block); return true;
    case fields::CorrectionKind: ApplyCorrectionKind(tolbrin::FieldInt(block)); return true;
    case fields::Symbol:
        if (category == 'U') m_record.SetText(Quote::FIELD_UNDERLYING, ReadText(block));
        return false;
    case fields::BeaconTime: m_record.SetInt(Quote::FIELD_BEACON_TIME, tolbrin::FieldTime(block)); return true;
    default: return false;
    }
}

void QuoteRecords::SetCategoryFlags(FieldStore& record, char category) {
    record.SetInt(Quote::FIELD_IS_FUTURE, category == 'H');
    record.SetInt(Quote::FIELD_IS_OPTION, category == 'G' || category == 'I' || category == 'J');
}

void QuoteRecords::SetRecordTime(FieldStore& record, int32_t time) {
    record.SetInt(Quote::FIELD_RECORD_TIME, time);
    record.SetInt(Quote::FIELD_RECORD_DATE_TIME, time);
    if (time >= 0) record.SetInt(Quote::FIELD_RECORD_DATE, EpochSecondsToYyyymmdd(time));
}

// The six bytes of the status text say what the record is; two words of flags follow from them.
void QuoteRecords::DeriveStatusFlags(FieldStore& record) {
    enum Subject { kSpecialTrade = 1, kTrade = 8, kBid = 0x10, kAsk = 0x20 };
    uint8_t status[6] = {};
    record.TextOf(Quote::FIELD_STATUS_TEXT).copy(reinterpret_cast<char*>(status), sizeof status);
    const uint32_t word = uint32_t(record.IntOf(Quote::FIELD_MARKET_STATUS));
    const bool realTime = status[0] & 2;
    const uint8_t subject = realTime ? status[5] : 0;
    const bool unnamed = realTime && !(subject & (kSpecialTrade | kTrade | kBid | kAsk));

    for (int i = 0; i < 6; ++i) record.SetInt(Quote::FIELD_STATUS + i, int8_t(status[i]));
    const struct {
        IQuote::EFIELD field;
        int64_t bits;
    } kFlags[] = {
        {Quote::FIELD_REALTIME, realTime},
        {Quote::FIELD_DELAYED, !realTime},
        {Quote::FIELD_FORMT, subject & kTrade && word >> 31},
        {Quote::FIELD_SPECIAL_TRADE_CHANGED, (subject & (kTrade | kSpecialTrade)) == kSpecialTrade},
        {Quote::FIELD_TRADE_CHANGED, subject & kTrade || (unnamed && !(status[0] & 1))},
        {Quote::FIELD_IS_QUOTE_UPDATE, subject & (kBid | kAsk) || (unnamed && status[0] & 1)},
        {Quote::FIELD_STATUS_3_BIT_8, status[3] & 8},
        {Quote::FIELD_STATUS_4_BIT_4, status[4] & 4},
        {Quote::FIELD_STATUS_4_BIT_2, status[4] & 2},
        {Quote::FIELD_BID_CHANGED, status[5] & kBid},
        {Quote::FIELD_ASK_CHANGED, status[5] & kAsk},
        {Quote::FIELD_MARKET_BIT_12, word & 1 << 12},
        {Quote::FIELD_MARKET_BIT_11, word & 1 << 11},
        {Quote::FIELD_MARKET_BIT_14, word & 1 << 14},
        {Quote::FIELD_MARKET_BIT_13, word & 1 << 13},
        {Quote::FIELD_HAS_SETTLEMENT, status[0] & IQuote::kSettlementPresent},
    };
    for (const auto& flag : kFlags) record.SetInt(flag.field, flag.bits != 0);
}

// A data server may leave out the times of bid and ask. Then they are the record's.
void QuoteRecords::ApplyQuoteTimeRule() {
    for (const auto& [changed, time] :
         {std::pair(Quote::FIELD_BID_CHANGED, Quote::FIELD_BID_TIME), {Quote::FIELD_ASK_CHANGED, Quote::FIELD_ASK_TIME}})
        if (m_record.IntOf(changed) && !m_record.HasValue(time)) m_record.CopyField(Quote::FIELD_SECOND_TIME, time);
}

void QuoteRecords::ApplyQuoteOnlyRule() {
    const std::string_view exchange = m_record.TextOf(Quote::FIELD_EXCHANGE);
    if (exchange.empty()) return;
    if (!m_quoteOnlyLoaded) {
        std::vector<std::string> names;
        SplitTokens(m_manager.GetStringSettingOr(kTextQuoteOnlyExchanges, ""), names, ",");
        m_quoteOnlyExchanges = {names.begin(), names.end()};
        m_quoteOnlyLoaded = true;
    }
    if (m_quoteOnlyExchanges.contains(exchange)) m_record.SetInt(Quote::FIELD_QUOTE_ONLY, 1);
}

// An image may hold a later trade outside the session beside the last price. The record's own time is then that of the later one, and the
// other fields take the values that they have after such a trade.
void QuoteRecords::ApplyLaterTradeRule() {
    const bool later = m_record.IntOf(Quote::FIELD_MARKET_STATUS) < 0 && m_record.HasValue(Quote::FIELD_FORMT_TRADE);
    if (!later || !m_record.HasValue(Quote::FIELD_LAST) || m_record.IntOf(Quote::FIELD_TRADE_CHANGED)) return;
    m_record.CopyField(Quote::FIELD_TRADE_TIME, Quote::FIELD_LAST_TIME);
    for (const int32_t field : {Quote::FIELD_TRADE_TIME, Quote::FIELD_FORMT_TIME}) m_record.CopyField(Quote::FIELD_RECORD_TIME, field);
}

// Funds and the like have no trades; a price of another kind stands for the last one, and the record's time for that of a trade.
void QuoteRecords::ApplyOtherLastRule(char category) {
    if (category != 'K' && category != 'L') return;
    if (m_record.CopyField(Quote::FIELD_LAST_SOURCE, Quote::FIELD_LAST)
        || m_record.CopyField(Quote::FIELD_LAST_SOURCE_2, Quote::FIELD_LAST))
        m_record.SetInt(Quote::FIELD_HAS_LAST, 1);
    else
        m_record.SetDouble(Quote::FIELD_LAST, 0);
    for (const int32_t field : {Quote::FIELD_LAST_TIME, Quote::FIELD_TRADE_TIME}) m_record.CopyField(Quote::FIELD_RECORD_TIME, field);
}

void QuoteRecords::ApplyContractMonthRule(char category) {
    if (category != 'H' && category != 'I') return;
    const std::string key(m_record.TextOf(Quote::FIELD_SYMBOL));
    const std::string_view code = ContractCode(key);
    if (code.empty()) return;
    const char subcategory = char(m_record.IntOf(Quote::FIELD_SUBCATEGORY));
    const bool period = category == 'H' && (subcategory == 'W' || subcategory == 'F' || key.find("-LME") != key.npos || IsDateCode(code));
    if (period) {
        int32_t offset, noSummerTime;
        SymbolDefaults().GetSymbolExchangeOffsets(key, offset, noSummerTime);
        const std::string text = ContractPeriod(code, offset);
        if (!text.empty()) m_record.SetText(Quote::FIELD_CONTRACT_TEXT, text);
        return;
    }
    constexpr int kLastsTenYears = 3285; // days
    const ContractMonth contract = ReadContractMonth(code, m_record.IntOf(Quote::FIELD_EXPIRATION_STATE) >= kLastsTenYears);
    if (!contract.month) return;
    m_record.SetText(Quote::FIELD_CONTRACT_TEXT, Format("%s'%02d", MonthName(contract.month), contract.year % 100));
    m_record.SetInt(Quote::FIELD_CONTRACT_MONTH, contract.month);
    m_record.SetInt(Quote::FIELD_CONTRACT_YEAR, contract.year);
}

UpdateKind QuoteRecords::GetRecordSymbol(const FieldStore& record, std::string& symbol) {
    symbol = record.TextOf(Quote::FIELD_SYMBOL);
    if (record.HasValue(Quote::FIELD_CID_TYPE)) {
        if (!record.GetText(Quote::FIELD_CID_SYMBOL, symbol)) TraceMessage("CID received, but no LRT_TYPE_SYMBOL was found!\n");
        return UpdateKind::Correction;
    }
    int32_t trade;
    if (record.GetInt(Quote::FIELD_TRADE_CHANGED, trade)) return trade ? UpdateKind::Trade : UpdateKind::Full;
    return record.IntOf(Quote::FIELD_IS_QUOTE_UPDATE) ? UpdateKind::Ordinary : UpdateKind::Full;
}
