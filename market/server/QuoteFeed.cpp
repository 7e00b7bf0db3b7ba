#include "market/server/QuoteFeed.h"

#include "formats/records/FieldIds.h"
#include "formats/records/Fields.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"

#include <cmath>

namespace {

// Each character has bit 0x40 besides its own bits: real time, and what the record brings.
constexpr char kImageStatus[] = "C@@@@@", kTradeStatus[] = "B@@@@H", kQuoteStatus[] = "C@@@@p";
constexpr char kSessionOpen = 4, kSettled = 8; // of the first character
constexpr int32_t kFormTBit = INT32_MIN;
constexpr int64_t kCorrectAfter = 60;
constexpr int kCorrect = 2;

void AddTime(CLastRecType& record, int id, int64_t time) { record.AddIntField(id, kFieldTime, int32_t(time)); }

} // namespace

QuoteFeed::QuoteFeed(Listing listing, std::string asked, int64_t now) : m_listing(std::move(listing)), m_asked(std::move(asked)) {
    Restart(now);
}

void QuoteFeed::Restart(int64_t now) {
    m_values = {};
    m_trade = m_outerTrade = {};
    m_quote = {};
    m_uncorrected.clear();
    m_time = now;
    m_number = 0;
    if (m_listing.kind == Kind::Clock) return;

    const int today = m_listing.exchange->DayAt(now);
    m_day.emplace(m_listing, today);
    const History history(m_listing, now);
    const int shown = history.ShownDay();
    m_newSession = shown != today;
    const int before = TradingDayBefore(shown);
    m_trade = history.LastTrade(before).value_or(Trade());
    m_values.previous = PreviousClose(m_listing, shown, m_trade.price);
    if (m_listing.kind == Kind::Stock) LookUpCompany(shown);
    TradingDay day(m_listing, shown);
    const auto takePast = [&](Trade trade) {
        if (trade.corrected && trade.time + kCorrectAfter <= now) --trade.price;
        TakeTrade(trade);
    };
    if (shown != today) day.Trades(day.Open(), std::min(now + 1, day.Close()), false, takePast);

    // Thousands of symbols are asked for at once, so today is walked only this once.
    m_day->Trades(m_day->First(), now + 1, true, [&](const Trade& trade) {
        ++m_number;
        if (shown == today && !trade.formT) takePast(trade);
        if (trade.corrected && trade.time > now - kCorrectAfter) m_uncorrected.push_back({trade, m_number});
    });
    if (!m_values.trades && m_trade.time) {
        const Bar session = history.DayBar(before);
        m_values = UntilFirstTrade(shown, {.open = session.open, .high = session.high, .low = session.low, .last = session.last});
    }
    // Before the open today has quotes and trades already, though no session that is shown.
    for (TradingDay* each : {&*m_day, &day}) {
        for (int64_t to = std::min(now + 1, each->Last()), from; !m_quote.time && to > each->First(); to = from) {
            from = std::max(each->First(), to - 60);
            each->Quotes(from, to, [&](const Quote& quote) { m_quote = quote; });
        }
        const int64_t first = std::max(each->First(), m_trade.time + 1);
        for (int64_t to = std::min(now + 1, each->Last()), from; !m_outerTrade.time && to > first; to = from) {
            from = std::max(first, to - 600);
            each->Trades(from, to, true, [&](const Trade& trade) {
                if (trade.formT) m_outerTrade = trade;
            });
        }
    }
}

void QuoteFeed::TakeTrade(const Trade& trade) {
    if (!m_values.trades++) m_values.open = m_values.high = m_values.low = trade.price;
    m_values.high = std::max(m_values.high, trade.price);
    m_values.low = std::min(m_values.low, trade.price);
    m_values.last = trade.price;
    m_values.volume += trade.size;
    m_values.turnover += trade.size * trade.price;
    m_trade = trade;
}

void QuoteFeed::Begin(CLastRecType& record) const {
    record.AddByteField(fields::Letter, uint8_t(m_listing.Letter()));
    record.AddStringField(fields::Key, m_listing.alias.empty() ? m_asked : m_listing.symbol);
    if (!m_listing.alias.empty()) record.AddStringField(fields::Alias, m_asked);
    record.AddByteField(fields::Unit, uint8_t(m_listing.UnitCode()));
}

void QuoteFeed::AddPrice(CLastRecType& record, int id, int64_t price) const {
    record.AddPriceField(id, int32_t(price), uint8_t(m_listing.UnitCode()));
}
void QuoteFeed::AddVenue(CLastRecType& record, int id, int venue) const {
    record.AddStringField(id, std::string_view(m_listing.exchange->venues[size_t(venue)].name));
}

void QuoteFeed::AddQuote(CLastRecType& record) const {
    if (!m_quote.time) return;
    AddPrice(record, fields::Bid, m_quote.bid);
    AddPrice(record, fields::Ask, m_quote.ask);
    record.AddLongField(fields::BidSize, m_quote.bidSize);
    record.AddLongField(fields::AskSize, m_quote.askSize);
    AddVenue(record, fields::BidVenue, m_quote.bidVenue);
    AddVenue(record, fields::AskVenue, m_quote.askVenue);
    AddTime(record, fields::BidTime, m_quote.time);
    AddTime(record, fields::AskTime, m_quote.time);
}

void QuoteFeed::AddSession(CLastRecType& record) const {
    if (m_listing.IsFund()) return AddFund(record);
    // Without the zeros readers would keep the numbers of the day before.
    record.AddLongField(fields::Volume, int32_t(std::min<int64_t>(m_values.volume, INT32_MAX)));
    record.AddLongField(fields::Ticks, m_values.trades);
    if (!m_values.HasPrices()) return;
    AddPrice(record, fields::Last, m_values.last);
    AddPrice(record, fields::High, m_values.high);
    AddPrice(record, fields::Low, m_values.low);
    AddPrice(record, fields::Open, m_values.open);
    if (m_values.previous) {
        AddPrice(record, fields::Previous, m_values.previous);
        AddPrice(record, fields::Change, m_values.last - m_values.previous);
    }
    AddTime(record, fields::TradeTime, std::max(m_trade.time, m_outerTrade.time));
    AddTime(record, fields::LastTime, m_trade.time);
    if (m_trade.size) record.AddLongField(fields::LastSize, m_trade.size);
    AddVenue(record, fields::LastVenue, m_trade.venue);
    if (m_company && m_values.volume)
        record.AddDoubleField(fields::Vwap, double(m_values.turnover) / double(m_values.volume) * m_listing.Unit());
}

QuoteFeed::Values QuoteFeed::UntilFirstTrade(int day, const Values& before) const {
    const auto carried = [&](int64_t price) { return PreviousClose(m_listing, day, price); };
    return {.open = carried(before.open),
            .high = carried(before.high),
            .low = carried(before.low),
            .last = carried(before.last),
            .previous = carried(before.last)};
}

void QuoteFeed::BeginSession() {
    m_values = UntilFirstTrade(m_day->Day(), m_values);
    if (IsQuoteOfEarlierDay())
        for (int64_t* price : {&m_quote.bid, &m_quote.ask}) *price = PreviousClose(m_listing, m_day->Day(), *price);
    if (m_company) LookUpCompany(m_day->Day());
    m_newSession = false;
}

void QuoteFeed::AddOuterPrice(CLastRecType& record, const Trade& trade) const {
    AddPrice(record, fields::OuterPrice, trade.price);
    record.AddLongField(fields::Conditions, kFormTBit);
}

void QuoteFeed::LookUpCompany(int day) {
    m_company.emplace(m_listing, day);
    m_year = {m_listing, day};
}

void QuoteFeed::AddYearRange(CLastRecType& record) const {
    AddPrice(record, fields::YearHigh, m_values.trades ? std::max(m_year.high, m_values.high) : m_year.high);
    AddPrice(record, fields::YearLow, m_values.trades ? std::min(m_year.low, m_values.low) : m_year.low);
}

void QuoteFeed::AddCompany(CLastRecType& record) const {
    static constexpr struct {
        int id;
        double Company::*figure;
    } kFigures[] = {{fields::Beta, &Company::beta},
                    {fields::EarningsPerShare, &Company::earnings},
                    {fields::AnnualDividend, &Company::annualDividend},
                    {fields::CashFlowPerShare, &Company::cashFlow},
                    {fields::PriceToBook, &Company::bookValue}, // quote windows show this field as the book value of a share
                    {fields::EarningsGrowth, &Company::earningsGrowth},
                    {fields::RevenueGrowth, &Company::revenueGrowth},
                    {fields::ReturnOnEquity, &Company::returnOnEquity},
                    {fields::ReturnOnAssets, &Company::returnOnAssets},
                    {fields::CurrentRatio, &Company::currentRatio},
                    {fields::LongDebtToEquity, &Company::longDebtToEquity}};
    const Company& company = *m_company;
    AddYearRange(record);
    record.AddDoubleField(fields::AverageVolume, double(company.averageVolume));
    record.AddLongField(fields::Shares, company.shares);
    AddTime(record, fields::FinancialsDate, m_listing.exchange->TimeAt(company.reportDay, m_listing.exchange->close));
    for (const auto& row : kFigures) record.AddDoubleField(row.id, company.*row.figure);
}

// A mutual fund is offered with a load; the price line of a money fund is its yield in percent.
void QuoteFeed::AddFund(CLastRecType& record) const {
    if (!m_values.HasPrices()) return;
    constexpr int kLoadPercent = 5, kWeeks = 52, kMaturityDays = 45, kAssetsInMillions = 1250;
    constexpr double kWhole = 100;
    if (m_listing.kind == Kind::MutualFund) {
        AddPrice(record, fields::NetAssetValue, m_values.last);
        AddPrice(record, fields::Previous, m_values.previous);
        AddPrice(record, fields::FundOffer, m_values.last + m_values.last * kLoadPercent / 100);
    } else {
        const double weekly = double(m_values.last) * m_listing.Unit() / kWhole / kWeeks;
        AddPrice(record, fields::SevenDayYield, m_values.last);
        AddPrice(record, fields::EffectiveYield, std::llround((std::pow(1 + weekly, kWeeks) - 1) * kWhole / m_listing.Unit()));
        record.AddDoubleField(fields::Maturity, kMaturityDays);
        record.AddLongField(fields::Assets, kAssetsInMillions);
    }
    record.AddLongField(fields::FundDay, DateOfDay(m_listing.exchange->DayAt(m_trade.time)).day);
    AddTime(record, fields::TradeTime, m_trade.time);
}

// A future is settled at its last price from the close until the next session opens.
bool QuoteFeed::IsSettled(int64_t time) const { return m_listing.kind == Kind::Future && m_values.trades && !m_day->IsInSession(time); }

void QuoteFeed::AddStatus(CLastRecType& record, const char* subject, int64_t time) const {
    std::string status = subject;
    if (m_day && m_day->IsInSession(time)) status[0] |= kSessionOpen;
    if (IsSettled(time)) status[0] |= kSettled;
    record.AddStringField(fields::Status, status);
    AddTime(record, fields::UpdateTime, time);
    if (!IsSettled(time)) return;
    // With every record that says so: readers take the price from the first one, which may come before the closing image.
    const Exchange& exchange = *m_listing.exchange;
    AddPrice(record, fields::Settlement, m_values.last);
    AddTime(record, fields::SettlementTime, exchange.TimeAt(exchange.DayAt(m_trade.time), exchange.close));
}

// Of the session that is shown, as its daily bar has it.
void QuoteFeed::AddInterest(CLastRecType& record) const {
    const int day = m_values.trades ? m_listing.exchange->DayAt(m_trade.time) : m_day->Day();
    record.AddLongField(fields::Interest, OpenInterest(m_listing, day));
}

// The last price of the newest session that is over. A settled future has it in each record anyway.
void QuoteFeed::AddLastSettlement(CLastRecType& record) const {
    if (m_listing.kind == Kind::Spread || IsSettled(m_time) || !m_trade.time) return;
    const Exchange& exchange = *m_listing.exchange;
    const int shown = exchange.DayAt(m_trade.time);
    const bool running = m_time < exchange.TimeAt(shown, exchange.close);
    const int64_t price = running ? m_values.previous : m_values.last;
    if (!price) return;
    AddPrice(record, fields::Settlement, price);
    AddTime(record, fields::SettlementTime, exchange.TimeAt(running ? TradingDayBefore(shown) : shown, exchange.close));
}

void QuoteFeed::AddContract(CLastRecType& record) const {
    if (!m_listing.IsContract()) return;
    AddInterest(record);
    AddLastSettlement(record);
    AddExpiry(record);
    if (m_listing.kind != Kind::Future) return;
    const Exchange& exchange = *m_listing.exchange;
    AddTime(record, fields::ForwardTime, exchange.TimeAt(m_listing.contract.expiry, exchange.close));
}

void QuoteFeed::AddExpiry(CLastRecType& record) const {
    const Date expiry = DateOfDay(m_listing.contract.expiry);
    if (m_listing.IsOption()) {
        record.AddStringField(fields::Underlying, m_listing.root);
        record.AddByteField(fields::Side, uint8_t(m_listing.side));
        record.AddStringField(fields::ExpiryText, std::to_string(NumberOfDay(m_listing.contract.expiry)));
        record.AddDoubleField(fields::Strike, m_listing.strike);
    } else {
        record.AddLongField(fields::ExpiryDate, expiry.month * 1000000 + expiry.day * 10000 + expiry.year); // month first
    }
}

void QuoteFeed::Image(const Take& take) const {
    CLastRecType record;
    Begin(record);
    record.AddStringField(fields::Name, m_listing.name);
    record.AddStringField(fields::Home, std::string_view(m_listing.exchange->name));
    if (m_listing.kind == Kind::Clock) {
        AddClockFields(record, m_time);
    } else if (m_listing.HasEnded(m_time)) {
        record.AddLongField(fields::DaysToExpiry, -1);
        AddExpiry(record);
    } else {
        AddQuote(record);
        AddSession(record);
        if (m_values.trades && m_outerTrade.time > m_trade.time) AddOuterPrice(record, m_outerTrade);
        if (m_company) AddCompany(record);
        AddContract(record);
    }
    AddStatus(record, kImageStatus, m_time);
    take(record);
}

void QuoteFeed::Advance(int64_t now, const Take& take) {
    if (now <= m_time) return;
    if (m_listing.kind == Kind::Clock) {
        if (now / 10 != m_time / 10) {
            m_time = now;
            Image(take);
        }
        return;
    }
    if (now - m_time > kLongestGap) { // the clock was moved, or the computer slept
        Restart(now);
        Image(take);
        return;
    }
    const bool wasInSession = m_day->IsInSession(m_time), hadEnded = m_listing.HasEnded(m_time);
    for (int day = m_day->Day(); day <= m_listing.exchange->DayAt(now); ++day) {
        if (day != m_day->Day()) {
            m_day.emplace(m_listing, day);
            m_number = 0;
            m_newSession = true;
        }
        // In one second the quote comes before the trade.
        std::vector<Quote> quotes;
        m_day->Quotes(m_time + 1, now + 1, [&](const Quote& quote) { quotes.push_back(quote); });
        auto quote = quotes.begin();
        m_day->Trades(m_time + 1, now + 1, true, [&](const Trade& trade) {
            for (; quote != quotes.end() && quote->time <= trade.time; ++quote) SendQuote(*quote, take);
            SendTrade(trade, take);
        });
        for (; quote != quotes.end(); ++quote) SendQuote(*quote, take);
    }
    bool correctsLast = false;
    for (; !m_uncorrected.empty() && m_uncorrected.front().trade.time + kCorrectAfter <= now; m_uncorrected.pop_front()) {
        SendCorrection(m_uncorrected.front(), take);
        correctsLast |= m_uncorrected.front().trade.time == m_trade.time;
    }
    m_time = now;
    if (correctsLast) { // no trade has told of the new price
        Restart(now);
        Image(take);
    }
    const bool isInSession = m_day->IsInSession(now), beginsWithoutTrade = isInSession && m_newSession;
    if (beginsWithoutTrade) BeginSession();
    const bool ends = m_listing.HasEnded(now) && !hadEnded;
    if (beginsWithoutTrade || ends || (wasInSession && !isInSession)) Image(take); // no trade may follow that would tell of it
}

void QuoteFeed::SendQuote(const Quote& quote, const Take& take) {
    m_quote = quote;
    CLastRecType record;
    Begin(record);
    AddQuote(record);
    AddStatus(record, kQuoteStatus, quote.time);
    take(record);
}

void QuoteFeed::SendTrade(const Trade& trade, const Take& take) {
    ++m_number;
    if (trade.corrected) m_uncorrected.push_back({trade, m_number});
    CLastRecType record;
    Begin(record);
    // Before the price itself, which readers keep in whole units; this one is only to bring the trade's id, size and place.
    if (trade.size) AddCorrection(record, trade.formT ? fields::OuterPrice : fields::NewLast, trade, m_number, trade.price);
    if (trade.formT) {
        m_outerTrade = trade;
        AddOuterPrice(record, trade);
        record.AddLongField(fields::LastSize, trade.size);
        AddVenue(record, fields::LastVenue, trade.venue);
        AddTime(record, fields::TradeTime, trade.time);
    } else {
        const bool isFirst = m_newSession;
        if (isFirst) BeginSession();
        TakeTrade(trade);
        AddSession(record);
        if (m_listing.IsContract() && m_values.trades == 1) {
            AddInterest(record);
            AddLastSettlement(record); // a split has changed it
            if (m_day->Day() == m_listing.price.splitDay && IsQuoteOfEarlierDay()) AddQuote(record);
        }
        if (m_company && isFirst)
            AddCompany(record);
        else if (m_company && (trade.price > m_year.high || trade.price < m_year.low))
            AddYearRange(record);
        record.AddLongField(fields::Conditions, 0);
    }
    AddStatus(record, kTradeStatus, trade.time);
    take(record);
}

// A trade as corrections carry it: 36 bytes with its price, size, time, place and the id by which it is found again.
void QuoteFeed::AddCorrection(CLastRecType& record, int id, const Trade& trade, int number, int64_t price) const {
    constexpr uint8_t kPrice = 1, kSize = 2, kPlace = 4, kTime = 8, kCode = 0x10, kHasId = 0x20;
    uint8_t bytes[kCorrectionSize] = {};
    ByteWriter out(bytes, sizeof bytes);
    out.Double(double(price) * m_listing.Unit());
    out.Double(trade.size);
    out.U32(uint32_t(trade.time));
    out.U32(uint32_t(number));
    out.U16(uint16_t(trade.time / kSecondsPerDay));
    out.U8(0);
    out.U8(kPrice | kSize | kPlace | kTime | kCode | kHasId);
    out.Zeros(4);
    const std::string_view venue = m_listing.exchange->venues[trade.venue].name;
    out.Write(venue.data(), std::min<size_t>(venue.size(), 4));
    record.AddRawField(id, kFieldCorrection, bytes);
}

void QuoteFeed::SendCorrection(const Named& named, const Take& take) const {
    CLastRecType record;
    Begin(record);
    record.AddStringField(fields::Symbol, m_asked);
    record.AddLongField(fields::CorrectionKind, kCorrect);
    AddCorrection(record, fields::NewLast, named.trade, named.number, named.trade.price - 1);
    AddCorrection(record, fields::OldLast, named.trade, named.number, named.trade.price);
    uint8_t id[kRecordIdSize] = {};
    ByteWriter out(id, sizeof id);
    out.U32(uint32_t(named.number));
    out.U16(uint16_t(named.trade.time / kSecondsPerDay));
    out.U8(0);
    out.U8(1); // valid
    out.U32(uint32_t(named.trade.time));
    out.U32(uint32_t(named.trade.time));
    record.AddRawField(fields::NewId, kFieldRecordId, id); // the trade keeps its id
    record.AddRawField(fields::OldId, kFieldRecordId, id);
    take(record);
}

// The time in two prices, since these are what a reader of quotes gets whole: thousands of seconds, and the rest.
void AddClockFields(CLastRecType& record, int64_t now) {
    record.AddPriceField(fields::Last, int32_t(now / 1000), 'E');
    record.AddPriceField(fields::Change, int32_t(now % 1000), 'E');
    AddTime(record, fields::TradeTime, now);
}
