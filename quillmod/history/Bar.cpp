#include "quillmod/history/Bar.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/IQuote.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <cmath>

static constexpr int kSettled = 8; // of FIELD_STATUS

int32_t NormalizeBarTime(int32_t time, IBar::EINTERVAL interval) {
    const int32_t day = time / kSecondsPerDay;
    switch (interval) {
    case IBar::kDaily: return day * kSecondsPerDay;
    case IBar::kWeekly: return SaturateTime((int64_t(day) - (day + 4) % 7 + 1) * kSecondsPerDay); // a Sunday opens the week that follows it
    case IBar::kMonthly: {
        std::tm date;
        return UtcTime(time, date) ? DateToEpochSeconds(date.tm_year + 1900, date.tm_mon + 1, 1) : 0;
    }
    default: return time;
    }
}

int32_t ToTradingDay(int32_t time, std::string_view symbol) {
    const int offset = SymbolDefaults().GetSymbolExchangeOffsetAt(time, symbol);
    if (offset == -1) return time;
    int32_t hour, minute, endHour, endMinute, length;
    DaySet days;
    SymbolDefaults().GetSpecSessionDetails(symbol, hour, minute, endHour, endMinute, length, days, 0, CSpecSession::kTableSide);
    const int open = hour * 60 + minute, beforeMidnight = IsEveningSession(open, length) ? kMinutesPerDay - open : 0;
    return SaturateTime(time + int64_t(offset + beforeMidnight) * 60);
}

IBar::EINTERVAL CTolbrinBar::GetInterval() const { return EINTERVAL(Get32le(&m_record[tolbrin::minute_bar::kInterval])); }
double CTolbrinBar::GetOpen() const { return GetDoubleLe(&m_record[tolbrin::minute_bar::kOpen]); }
double CTolbrinBar::GetHigh() const { return GetDoubleLe(&m_record[tolbrin::minute_bar::kHigh]); }
double CTolbrinBar::GetLow() const { return GetDoubleLe(&m_record[tolbrin::minute_bar::kLow]); }
double CTolbrinBar::GetLast() const { return GetDoubleLe(&m_record[tolbrin::minute_bar::kLast]); }
uint32_t CTolbrinBar::GetVolume() const { return Get32le(&m_record[tolbrin::minute_bar::kVolume]); }
int32_t CTolbrinBar::GetStartTime() const { return int32_t(Get32le(&m_record[tolbrin::minute_bar::kStart])); }
int32_t CTolbrinBar::GetEndTime() const { return SaturateTime(GetStartTime() + int64_t(GetInterval()) * 60); }

void CGenericBar::TakeValues(const IBar& bar) {
    m_interval = bar.GetInterval();
    m_low = bar.GetLow();
    m_last = bar.GetLast();
    m_high = bar.GetHigh();
    m_open = bar.GetOpen();
    m_openInterest = bar.GetOpenInterest();
    m_volume = bar.GetFullVolume();
    m_startTime = bar.GetStartTime();
    m_endTime = bar.GetEndTime();
    m_valid = true;
}

CGenericBar::CGenericBar(const CTolbrinBar& bar) {
    TakeValues(bar);
    setAuthoritative(bar.isAuthoritative());
    setComplete(bar.isComplete());
}

CGenericBar::CGenericBar(const IBar& bar) {
    TakeValues(bar);
    setAuthoritative(true);
    setComplete(true);
}

CGenericBar::CGenericBar(const IQuote& quote, EINTERVAL interval, bool dailySettlement) {
    m_interval = interval;
    if (!ReadQuote(quote, dailySettlement)) *this = CGenericBar();
}

static char CharOf(const IQuote& quote, IQuote::EFIELD field) {
    char value = 0;
    quote.GetChar(field, value);
    return value;
}

// Markets that tell a price and nothing of its day.
static bool HasNoRange(const IQuote& quote, char category) {
    if (category == 'A' || category == 'K' || category == 'L') return true;
    char exchange[17] = {};
    return category == 'B' && quote.GetString(IQuote::FIELD_EXCHANGE, exchange, 16) && CompareNoCase(exchange, "LSE") == 0;
}

static int32_t TimeOfQuote(const IQuote& quote, bool quoteOnly, IBar::EINTERVAL interval) {
    int32_t date = 0, time = 0;
    if (quote.GetLong(IQuote::FIELD_TRADING_DAY, date)) return YyyymmddToEpochSeconds(date);
    if (!quote.GetLong(quoteOnly ? IQuote::FIELD_BID_TIME : IQuote::FIELD_TRADE_TIME, time)
        && !quote.GetLong(IQuote::FIELD_RECORD_DATE_TIME, time))
        return 0;
    // A trade before the open doesn't make yesterday's prices today's.
    if (int32_t formT; !quoteOnly && quote.GetLong(IQuote::FIELD_FORMT_TIME, formT) && formT == time)
        quote.GetLong(IQuote::FIELD_LAST_TIME, time);
    return time && IBarSet::IsDWM(interval) ? ToTradingDay(time, quote.GetSymbol()) : time;
}

bool CGenericBar::ReadQuote(const IQuote& quote, bool dailySettlement) {
    if (!quote.GetBool(IQuote::FIELD_HAS_LAST)) return false;
    const bool quoteOnly = quote.IsQuoteOnly();
    const char category = CharOf(quote, IQuote::FIELD_CATEGORY), subcategory = CharOf(quote, IQuote::FIELD_SUBCATEGORY);

    const bool settled = m_interval == kDaily && dailySettlement && CharOf(quote, IQuote::FIELD_STATUS) & kSettled;
    if (!settled || !quote.GetDouble(IQuote::FIELD_SETTLEMENT, m_last) || m_last == 0)
        if (!quote.GetDouble(quoteOnly ? IQuote::FIELD_BID : IQuote::FIELD_LAST, m_last)) return false;

    const int32_t time = TimeOfQuote(quote, quoteOnly, m_interval);
    if (time == 0) return false;

    const std::string_view symbol = quote.GetSymbol();
    const bool ofContracts =
        category == 'H' && subcategory == 'H' && (symbol.find(" #OI") != symbol.npos || symbol.find(" #V") != symbol.npos);
    const struct {
        IQuote::EFIELD field;
        double& value;
    } range[] = {{IQuote::FIELD_OPEN, m_open}, {IQuote::FIELD_HIGH, m_high}, {IQuote::FIELD_LOW, m_low}};
    bool whole = true;
    for (const auto& [field, value] : range) {
        if (quote.GetDouble(field, value)) continue;
        value = m_last;
        whole = false;
    }
    if (!whole && HasNoRange(quote, category)) {
        m_flags = kFollowsLast;
        if (!ofContracts) m_open = m_high = m_low = m_last;
    } else if (!whole && !ofContracts) {
        return false;
    }

    double size;
    quote.GetDouble(category == 'H' && subcategory == 'F' ? IQuote::FIELD_TICK_VOLUME : IQuote::FIELD_TOTAL_VOLUME, m_volume);
    if (m_volume == 0 && (!quote.GetDouble(IQuote::FIELD_TRADE_SIZE, size) || size == 0))
        quote.GetDouble(IQuote::FIELD_TICK_VOLUME, m_volume); // trades without sizes are counted, here as in live updates
    quote.GetDouble(IQuote::FIELD_OPEN_INTEREST, m_openInterest);
    if (m_open == 0 && m_high == 0 && m_low == 0 && m_last == 0) return false;
    m_startTime = NormalizeBarTime(time, m_interval);
    m_valid = true;
    return true;
}

uint32_t CGenericBar::GetVolume() const {
    if (!(m_volume > 0)) return 0;
    return m_volume >= UINT32_MAX ? UINT32_MAX : uint32_t(m_volume);
}

bool CGenericBar::IsSame(const IBar& other) const {
    const auto same = [](double a, double b) { return std::abs(a - b) <= 1e-6 * std::max(std::abs(a), std::abs(b)); };
    return m_interval == other.GetInterval() && m_startTime == other.GetStartTime() && GetFullVolume() == other.GetFullVolume()
           && same(m_low, other.GetLow()) && same(m_last, other.GetLast()) && same(m_high, other.GetHigh())
           && same(m_open, other.GetOpen());
}
