#include "client/operators/quotes/QuoteReader.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/Categories.h"
#include "client/include/SplitShares.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/SessionServices.h"
#include "client/operators/quotes/ClearDown.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kMillion = 1000000;

uint16_t ExchangeCode(const IQuote& quote, IQuote::EFIELD field) {
    const std::string name = GetQuoteText(quote, field);
    return name.empty() ? uint16_t(0) : Symbology::EnsureExchangePresence(name.c_str(), 255, 255);
}

// The trades that were seen since the subscription are only a part of the day, so the value is known only where the VWAP is.
void ReadDayValue(const IQuote& quote, ESummary& summary, SummaryChanges& changed) {
    constexpr double kUnit = 100; // of the currency
    double vwap, volume;
    if (quote.GetDouble(IQuote::FIELD_VWAP, vwap) && quote.GetDouble(IQuote::FIELD_TOTAL_VOLUME, volume))
        summary.SetField(Sum::DayValue, ToCoord(vwap * volume / kUnit), changed);
    else
        summary.ClearField(Sum::DayValue, changed);
}

// A first record tells only the newest trade, which may have come after the close and is no last sale then.
bool IsNewestLast(const IQuote& quote) {
    double last, trade;
    return !quote.GetDouble(IQuote::FIELD_LAST, last) || !quote.GetDouble(IQuote::FIELD_TRADE, trade) || last == trade;
}

bool GetSizeOfLast(const IQuote& quote, double& size) { return IsNewestLast(quote) && quote.GetDouble(IQuote::FIELD_TRADE_SIZE, size); }

uint16_t ExchangeOfLast(const IQuote& quote) {
    const uint16_t known = ExchangeCode(quote, IQuote::FIELD_LAST_EXCHANGE);
    return known || !IsNewestLast(quote) ? known : ExchangeCode(quote, IQuote::FIELD_TRADE_EXCHANGE);
}

uint32_t DayOfNumber(int32_t yyyymmdd) {
    ETime day;
    day.SetYMDFromNumber(yyyymmdd);
    return day.GetValue() / ETime::kDay;
}

bool IsTradingDay(ETime date, const char* symbol) {
    constexpr int kSunday = 0, kSaturday = 6;
    if (date.GetDayOfWeek() == kSunday || date.GetDayOfWeek() == kSaturday) return false;
    IMarketInfo* market = Globals().m_pQuillmod ? Globals().m_pQuillmod->GetMarketInfo() : nullptr;
    int year, month, day;
    date.GetYMD(year, month, day);
    return !market || !IsHoliday(market->GetSymbolCalendar(symbol), year * 10000 + month * 100 + day);
}

bool IsNextTradingDay(ETime date, ETime before, const char* symbol) {
    constexpr uint32_t kLongestBreak = 7 * ETime::kDay;
    if (date <= before || date - before > kLongestBreak) return false;
    do before += ETime::kDay;
    while (before < date && !IsTradingDay(before, symbol));
    return before == date;
}

} // namespace

void QuoteReader::Read(const IQuote& quote, ESummary& summary, SummaryChanges& changed) {
    const bool isFollowed = !m_everything; // a new day or price type changes everything, too, but comes with a trade
    uint8_t type = kPriceDecimal4;
    GetQuotePriceType(quote, type);
    if (type == kPriceDecimal4 && m_session.GetParam(Param::ConvertPrices)) type = kPriceDecimal2;
    if (type != summary.GetPriceType()) {
        m_everything = true; // prices that no field brings again are converted
        if (!summary.ConvertPriceType(summary.GetPriceType(), type)) summary.SetPriceType(type);
    }
    FollowDay(quote, summary, changed);

    m_records.clear();
    if (isFollowed) MakeRecords(quote, summary);
    // A trade counts here; the quote's own numbers come after it. They don't have those from outside the session.
    for (const ETrade& record : m_records) {
        if (record.wFlags & (kTradeKind | kTradeExtended)) continue;
        CountTodaysShares(quote, summary);
        summary.Update(record, changed);
    }

    for (const IQuote::EFIELD* id = quote.GetClearedFields(); *id != IQuote::FIELD_NONE; ++id)
        for (const uint8_t row : SnapshotFieldsOfQuoteField(*id))
            if (SnapshotFields()[row].index != kNoIndex) summary.ClearField(SnapshotFields()[row].index, changed);
    if (std::exchange(m_everything, false)) {
        for (const SnapshotField& field : SnapshotFields()) ReadField(quote, field, summary, changed);
    } else {
        for (const IQuote::EFIELD* id = quote.GetChangedFields(); *id != IQuote::FIELD_NONE; ++id)
            for (const uint8_t row : SnapshotFieldsOfQuoteField(*id)) ReadField(quote, SnapshotFields()[row], summary, changed);
    }
    ReadDayRange(quote, summary, changed);
    FollowFund(quote, summary, changed);
    ReadDayValue(quote, summary, changed);
    ReadStates(quote, summary, changed);
}

// From the open to a day's first trade the feed repeats the prices of the day before. Of them only the last one still stands.
void QuoteReader::ReadDayRange(const IQuote& quote, ESummary& summary, SummaryChanges& changed) const {
    double volume, trades;
    const bool hasNotTraded = quote.GetDouble(IQuote::FIELD_TOTAL_VOLUME, volume) && volume == 0
                              && quote.GetDouble(IQuote::FIELD_TICK_VOLUME, trades) && trades == 0;
    for (const Snap::Id id : {Snap::Open, Snap::High, Snap::Low}) {
        const SnapshotField& field = *FindSnapshotField(id);
        if (hasNotTraded)
            summary.ClearField(field.index, changed);
        else if (!summary.HasField(field.index))
            ReadField(quote, field, summary, changed);
    }
}

// Counters run from the first update of a day on.
void QuoteReader::FollowDay(const IQuote& quote, ESummary& summary, SummaryChanges& changed) {
    const int32_t number = GetQuoteLong(quote, IQuote::FIELD_TRADING_DAY);
    const uint32_t day = number ? DayOfNumber(number) : m_session.GetServerETime().GetValue() / ETime::kDay;
    if (day == summary.GetDate()) return;
    summary.SetValue(Sum::DayValue, 0); // makes the part that holds them
    summary.StartNewDay(day, changed);
    m_everything = true;
}

// The feed tells no previous close of a money fund. It is the last value of the trading day before, when the market's close was seen with
// it: behind days asleep the newest value that is known here may be any older one.
void QuoteReader::FollowFund(const IQuote& quote, ESummary& summary, SummaryChanges& changed) {
    char category = 0;
    double value;
    quote.GetChar(IQuote::FIELD_CATEGORY, category);
    if (!IsFund(uint8_t(category)) || quote.GetDouble(IQuote::FIELD_PREVIOUS_CLOSE, value)) return;
    const int32_t time = TimeOfLastPrice(quote);
    if (time && quote.GetDouble(IQuote::FIELD_LAST, value)) {
        const ETime day = UtcToMarket(time).GetDate();
        if (day != m_fund.day) {
            const bool isKnown = m_fund.isFinal && IsNextTradingDay(day, m_fund.day, quote.GetSymbol());
            m_fund = {.day = day, .previousClose = isKnown ? std::optional(m_fund.value) : std::nullopt};
        }
        // The next session begins with this value, too.
        m_fund.isFinal = quote.IsTradingSessionClosed() || (m_fund.isFinal && value == m_fund.value);
        m_fund.value = value;
    }
    if (m_fund.previousClose)
        summary.SetField(Sum::PreviousClose, DoubleToPrice(*m_fund.previousClose, summary.GetPriceType()), changed);
    else
        summary.ClearField(Sum::PreviousClose, changed);
}

// Before the first trade after a split the last price is still that of an old share. The previous close comes in new ones with the trade.
void QuoteReader::CountTodaysShares(const IQuote& quote, ESummary& summary) {
    const ETime today = m_session.GetServerETime().GetDate();
    const int32_t trades = GetQuoteLong(quote, IQuote::FIELD_TICK_VOLUME);
    double close;
    if (int32_t before; summary.GetField(Sum::Ticks, &before) && before && trades >= before) return; // no new day's first
    if (std::exchange(m_countedDay, today) == today) return;                                         // some quotes count no trades
    if (!quote.GetDouble(IQuote::FIELD_PREVIOUS_CLOSE, close) || SharesForOne(quote.GetSymbol(), today - ETime::kDay, today) == 1) return;
    summary.SetValue(Sum::Last, DoubleToPrice(close, summary.GetPriceType()));
}

void QuoteReader::MakeRecords(const IQuote& quote, const ESummary& summary) {
    const uint8_t type = summary.GetPriceType();
    const auto add = [&](IQuote::EFIELD price, IQuote::EFIELD size, IQuote::EFIELD exchange, IQuote::EFIELD time, int flags) {
        double value;
        if (!quote.GetDouble(price, value)) return;
        ETrade record;
        const QuoteTime at = GetQuoteTime(quote, time);
        record.SetETime(at ? at.time : m_session.GetServerETime(), at.odd);
        record.yPriceType = type;
        record.wFlags = uint16_t(flags);
        record.dwCoExg = ExchangeCode(quote, exchange);
        if (!record.dwCoExg) record.dwCoExg = ExchangeCode(quote, IQuote::FIELD_EXCHANGE); // the short records of spreads name none
        record.lPrice = DoubleToPrice(value, type);
        record.dwSize = uint32_t(std::max(GetQuoteLong(quote, size), 0));
        m_records.push_back(record);
    };
    if (quote.GetBool(IQuote::FIELD_TRADE_CHANGED)) {
        const bool extended = quote.IsFormT();
        add(IQuote::FIELD_TRADE, IQuote::FIELD_TRADE_SIZE, IQuote::FIELD_TRADE_EXCHANGE, IQuote::FIELD_TRADE_TIME,
            kTradeVolume | (extended ? kTradeExtended : kTradeLast));
        if (extended && !m_records.empty()) {
            m_records.back().dwIndcs_Container = kExtHoursIndicator;
        } else if (!m_records.empty()) {
            ETrade& trade = m_records.back();
            const auto mark = [&](uint8_t index, IQuote::EFIELD field, int flag) {
                int32_t before = 0;
                double now;
                const bool known = summary.GetField(index, &before);
                if (quote.GetDouble(field, now) && DoubleToPrice(now, type) == trade.lPrice && (!known || before != trade.lPrice))
                    trade.wFlags = uint16_t(trade.wFlags | flag);
            };
            mark(Sum::Open, IQuote::FIELD_OPEN, kTradeOpen);
            mark(Sum::High, IQuote::FIELD_HIGH, kTradeHigh);
            mark(Sum::Low, IQuote::FIELD_LOW, kTradeLow);
            int32_t bid, ask;
            if (summary.GetField(Sum::BestBid, &bid) && trade.lPrice <= bid) trade.wFlags |= kTradeAtBid;
            if (summary.GetField(Sum::BestAsk, &ask) && trade.lPrice >= ask) trade.wFlags |= kTradeAtAsk;
        }
    }
    if (quote.GetBool(IQuote::FIELD_BID_CHANGED))
        add(IQuote::FIELD_BID, IQuote::FIELD_BID_SIZE, IQuote::FIELD_BID_EXCHANGE, IQuote::FIELD_BID_TIME, kTradeBid | kTradeBest);
    if (quote.GetBool(IQuote::FIELD_ASK_CHANGED))
        add(IQuote::FIELD_ASK, IQuote::FIELD_ASK_SIZE, IQuote::FIELD_ASK_EXCHANGE, IQuote::FIELD_ASK_TIME, kTradeAsk | kTradeBest);
}

void QuoteReader::ReadField(const IQuote& quote, const SnapshotField& field, ESummary& summary, SummaryChanges& changed) const {
    if (field.index == kNoIndex || field.value == QuoteValue::None) return;
    const auto source = IQuote::EFIELD(field.quoteField);
    const auto set = [&](int64_t value) { summary.SetField(field.index, int32_t(value), changed); };
    switch (field.value) {
    case QuoteValue::Number:
    case QuoteValue::Shares: {
        double value;
        if (!quote.GetDouble(source, value) && !(field.index == Sum::TradeSize && GetSizeOfLast(quote, value))) return;
        if (field.value == QuoteValue::Shares) value /= kMillion;
        return set(DoubleToPrice(value, field.priceType == kOwnPriceType ? summary.GetPriceType() : field.priceType));
    }
    case QuoteValue::Average:
        if (double value; quote.GetDouble(source, value)) set(ToCoord(std::round(value / PriceTypeFactor(summary.GetPriceType()))));
        return;
    case QuoteValue::Time:
    case QuoteValue::Day:
    case QuoteValue::TimeOfDay: {
        const QuoteTime time = GetQuoteTime(quote, source);
        if (!time) return;
        if (field.value == QuoteValue::Time) return set(time.time.GetValue());
        if (field.value == QuoteValue::Day) return set(time.time.GetValue() / ETime::kDay);
        int hours, minutes, seconds;
        time.time.GetHMS(hours, minutes, seconds);
        return set(hours * 10000 + minutes * 100 + seconds);
    }
    case QuoteValue::Exchange:
        if (const uint16_t code = field.index == Sum::TradeExchange ? ExchangeOfLast(quote) : ExchangeCode(quote, source)) set(code);
        return;
    case QuoteValue::Character:
        if (char character = 0; quote.GetChar(source, character)) set(uint8_t(character));
        return;
    case QuoteValue::Integer:
        if (int32_t value; quote.GetLong(source, value)) set(value);
        return;
    case QuoteValue::None: return;
    }
}

void QuoteReader::ReadStates(const IQuote& quote, ESummary& summary, SummaryChanges& changed) {
    const ETime now = m_session.GetServerETime();
    summary.SetField(Sum::IsOpen, !quote.IsTradingSessionClosed(), changed);
    summary.SetField(Sum::InPreMarket, quote.IsPremarket(), changed);
    summary.SetField(Sum::ClearDown, IsClearedDown(quote, summary, now), changed);

    // The next day begins at the roll time.
    int32_t day, next, roll;
    if (!summary.GetField(Sum::CurrentDay, &day)) return;
    ETime rollTime;
    rollTime.SetYMDFromNumber(day);
    if (summary.GetField(Sum::NextDay, &next) && summary.GetField(Sum::RollTime, &roll)) {
        rollTime.SetHMS(roll / 10000, roll / 100 % 100, roll % 100);
        if (now >= rollTime) day = next;
    }
    ETime effective;
    effective.SetYMDFromNumber(day);
    summary.SetField(Sum::TradingDay, int32_t(effective.GetValue()), changed);
}
