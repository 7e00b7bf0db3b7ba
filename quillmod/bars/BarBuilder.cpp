#include "quillmod/bars/BarBuilder.h"

#include "platform/core/include/Clock.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cmath>
#include <utility>

QuoteSample::QuoteSample(Quillmod* manager, const IQuote* quote) : quote(quote) {
    quote->GetDouble(IQuote::FIELD_TRADE, price);
    quote->GetLong(IQuote::FIELD_TRADING_DAY, date);
    quote->GetLong(IQuote::FIELD_RECORD_TIME, time);

    double total = 0, ticks = 0;
    quote->GetDouble(IQuote::FIELD_TOTAL_VOLUME, total);
    quote->GetDouble(IQuote::FIELD_TICK_VOLUME, ticks);
    if (quote->GetDouble(IQuote::FIELD_TRADE_SIZE, tradeSize) && tradeSize == 0) tradeSize = 1;
    char category = 0, subcategory = 0;
    quote->GetChar(IQuote::FIELD_CATEGORY, category);
    quote->GetChar(IQuote::FIELD_SUBCATEGORY, subcategory);
    // Where trades have no sizes, their number is the volume.
    if ((category == 'H' && subcategory == 'F') || (total == 0 && tradeSize == 0)) {
        total = ticks;
        tradeSize = 1;
    } else if (tradeSize == 0) {
        int32_t countSizeless = 0;
        manager->GetIntSetting(kSettingCountSizelessTrades, &countSizeless);
        if (countSizeless) tradeSize = 1;
    }
    totalVolume = std::trunc(total);
    newVolume = tradeSize = std::trunc(tradeSize);
}

CBarBuilder::CBarBuilder(const char* symbol, IBar::EINTERVAL interval, int sessionHour, int sessionMinute)
    : m_symbol(symbol), m_interval(interval), m_grid(symbol, interval, sessionHour, sessionMinute, SaturateTime(Now())) {}

CGenericBar CBarBuilder::MakeMinuteBar(int32_t time, double price, double size) const {
    CGenericBar bar;
    bar.SetInterval(m_interval);
    bar.SetStartTime(m_grid.BarStart(time));
    bar.SetEndTime(SaturateTime(bar.GetStartTime() + int64_t(m_interval) * 60));
    bar.SetOpen(price);
    bar.SetHigh(price);
    bar.SetLow(price);
    bar.SetLast(price);
    bar.SetVolume(size);
    return bar;
}

CGenericBar CBarBuilder::MakeBar(const QuoteSample& sample) const {
    if (m_interval > 0) return MakeMinuteBar(sample.time, sample.price, sample.tradeSize);
    CGenericBar bar;
    bar.SetInterval(m_interval);
    const double price = sample.quote->IsQuoteOnly() ? sample.price : GetClosePrice(*sample.quote);
    bar.SetOpen(price);
    bar.SetHigh(price);
    bar.SetLow(price);
    bar.SetLast(price);
    bar.SetStartTime(sample.day);
    bar.NormalizeStartTime();
    if (sample.missedTrades) { // the day's range holds theirs
        double open = price, high = price, low = price;
        sample.quote->GetDouble(IQuote::FIELD_OPEN, open);
        sample.quote->GetDouble(IQuote::FIELD_HIGH, high);
        sample.quote->GetDouble(IQuote::FIELD_LOW, low);
        bar.SetOpen(open);
        bar.SetHigh(std::max(high, price));
        bar.SetLow(std::min(low, price));
    }
    bar.SetVolume(m_interval == IBar::kDaily ? sample.totalVolume : sample.newVolume);
    if (double interest; sample.quote->GetDouble(IQuote::FIELD_OPEN_INTEREST, interest)) bar.SetOpenInterest(interest);
    return bar;
}

void CBarBuilder::OnQuote(const QuoteSample& sample) {
    CGenericBar bar = MakeBar(sample);
    if (bar.GetStartTime() <= 0) return;
    for (IBarBuilder* listener : m_listeners) listener->OnBarUpdate(&bar);
}

CAutoBarBuilder::CAutoBarBuilder(Quillmod* manager, const char* symbol, IBar::EINTERVAL interval, int enabled, int sessionHour,
                                 int sessionMinute)
    : CBarBuilder(symbol, interval, sessionHour, sessionMinute), m_manager(manager), m_enabled(enabled) {}

void CAutoBarBuilder::Start() {
    if (m_enabled && !m_quote) m_quote = m_manager->SubscribeQuote(m_symbol.c_str(), this, 0);
    if (!m_quote || !IBarSet::IsDWM(m_interval)) return;
    const CGenericBar today(*m_quote, IBar::kDaily, false); // the history has it up to here
    m_countedDay = today.GetStartTime();
    m_countedVolume = today.GetFullVolume();
    m_awaitsTrade = today.IsValid() && !m_quote->IsTradingSessionClosed();
    m_endedUnheard = false;
}

void CAutoBarBuilder::Stop() {
    if (m_quote) m_manager->UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
}

int32_t CAutoBarBuilder::DayOf(const QuoteSample& sample) const {
    if (sample.date) return YyyymmddToEpochSeconds(sample.date);
    return sample.time ? NormalizeBarTime(ToTradingDay(sample.time, m_symbol), IBar::kDaily) : 0;
}

// Weeks and months add up what comes live, and the data manager may hand out an old image after an outage, so that the next one jumps.
void CAutoBarBuilder::LookForMissedTrades(QuoteSample& sample) {
    const int32_t day = std::exchange(m_countedDay, sample.day);
    const double counted = day == sample.day ? m_countedVolume : 0;
    m_countedVolume = std::max(sample.totalVolume, counted); // a correction may have taken some back
    if (!day || !sample.day) return;
    sample.newVolume = m_countedVolume - counted;
    sample.missedTrades = sample.newVolume > sample.tradeSize;
}

// The data manager first hands out an image that it had already. Until a trade comes, a later one brings what the first one lacked.
bool CAutoBarBuilder::IsLaterImage(const IQuote& quote) {
    if (!m_awaitsTrade) return false;
    m_awaitsTrade = !quote.IsTradingSessionClosed();
    const CGenericBar today(quote, IBar::kDaily, false);
    return today.GetStartTime() == m_countedDay && today.GetFullVolume() > m_countedVolume;
}

void CAutoBarBuilder::OnQuoteUpdate(IQuote* quote) {
    if (m_symbol != quote->GetSymbol()) return;
    int32_t entitled;
    if (quote->GetLong(IQuote::FIELD_ENTITLED, entitled) && !entitled) return;
    if (IBarSet::IsDWM(m_interval) && quote->GetBool(IQuote::FIELD_FORMT)) return;
    const bool isTrade = quote->GetBool(IQuote::FIELD_TRADE_CHANGED);
    const bool quoteOnly = quote->IsQuoteOnly();
    const bool isImage = !isTrade && !quoteOnly;
    if (isImage && !IsLaterImage(*quote)) return;
    QuoteSample sample(m_manager, quote);
    const bool needsBid = quoteOnly && (!isTrade || sample.price == 0);
    if (needsBid && !quote->GetDouble(IQuote::FIELD_BID, sample.price)) return;
    if (IBarSet::IsDWM(m_interval)) {
        sample.day = isImage ? m_countedDay : DayOf(sample);
        if (!isImage && std::exchange(m_awaitsTrade, false)) m_endedUnheard = sample.day > m_countedDay;
        LookForMissedTrades(sample);
    }
    OnQuote(sample);
}
