#include "client/operators/quotes/OpFastSnapshot.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/SplitShares.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/include/Quillmod.h"

#include <chrono>

static OperatorMakerFor<OpFastSnapshot> s_quotes(OP_SNAPSHOT, DataPath::DataManager);

// Subscription

bool OpFastSnapshot::IsServed() const { return m_manager && m_manager == Globals().m_pQuillmod; }

void OpFastSnapshot::ReleaseDataManager() {
    if (IsServed() && m_quoteSource) m_manager->UnsubscribeQuote(m_quoteSource, this);
    m_quoteSource = nullptr;
    m_manager = nullptr;
}

bool OpFastSnapshot::Init() {
    m_wanted = true;
    if (IsServed())
        MarkAll(); // a set that joins late hears of everything, too
    else
        Subscribe();
    return true;
}

void OpFastSnapshot::Subscribe() {
    Quillmod* manager = Globals().m_pQuillmod;
    if (!manager || Globals().m_bClientClosing) return; // the timer tries again
    m_manager = manager;
    m_reader.Restart();
    m_quoteSource = manager->SubscribeQuote(DataManagerSymbol(m_request.GetSymbol()).c_str(), this, 1);
}

void OpFastSnapshot::OnTimer(uint32_t clock) {
    if (m_wanted && !IsServed()) Subscribe();
    if (const IQuote* quote = Source(); quote && m_complete) {
        if (IsSplitSince(*quote)) {
            m_quote = {};
            ForceRefresh();
            m_session.AskAnew(m_symbol);
        }
        SummaryChanges changed;
        BeginChange();
        m_reader.ReadStates(*quote, m_quote.summary, changed);
        EndChange(changed);
    }
    ExpireOnTimer(*this, m_deleteTimer, clock);
}

void OpFastSnapshot::ForceRefresh() {
    const IQuote* quote = Source();
    if (!quote) return;
    m_reader.Restart();
    if (m_complete) Take(*quote);
    MarkAll();
}

// What the library reports

// As it comes after a reconnect.
static bool IsWholeRecord(const IQuote& quote) {
    constexpr IQuote::EFIELD kPartial[] = {IQuote::FIELD_TRADE_CHANGED, IQuote::FIELD_SPECIAL_TRADE_CHANGED, IQuote::FIELD_BID_CHANGED,
                                           IQuote::FIELD_ASK_CHANGED};
    return std::ranges::none_of(kPartial, [&](IQuote::EFIELD flag) { return quote.GetBool(flag); });
}

void OpFastSnapshot::OnQuoteUpdate(IQuote* quote) {
    if (!m_complete && Symbology::HasTextBeforeExchange(m_request.GetSymbol(), GetQuoteText(*quote, IQuote::FIELD_EXCHANGE)))
        return OnQuoteError(quote, kErrorUnknownSymbol);
    m_notFound = false;
    m_complete = m_complete || quote->GetBool(IQuote::FIELD_FULL_SET);
    Take(*quote);
    if (std::exchange(m_isDropped, false)) MarkAll();
    if (IsWatched()) NoteUnmarked(*quote);
}

// Values that have arrived without changing the summary: those of a whole record, and a volume that has outgrown it.
void OpFastSnapshot::NoteUnmarked(const IQuote& quote) {
    if (m_reader.GetRecords().empty() && IsWholeRecord(quote))
        NoteRetold(FieldSet().set());
    else if (int32_t volume; m_quote.summary.GetField(Sum::Volume, &volume) && volume == INT32_MAX)
        NoteWatched(FieldSet().set(Snap::Volume));
}

void OpFastSnapshot::OnQuoteError(IQuote*, int code) {
    if (!EndsQuote(code)) return;
    if (m_complete) {
        if (!std::exchange(m_isDropped, true)) MarkAll(); // each value looks different now
        return;
    }
    if (!std::exchange(m_notFound, true)) Mark({Snap::Title, Snap::Symbol}); // the title tells it
}

// "ES 1!" goes on to the next contract, whose first trade is no step from the last one of the old contract.
void OpFastSnapshot::FollowContract(const IQuote& quote, SummaryChanges& changed) {
    const int32_t date = GetQuoteLong(quote, IQuote::FIELD_EXPIRATION_DATE), before = std::exchange(m_expiryDate, date);
    double strike = m_strike;
    quote.GetDouble(IQuote::FIELD_STRIKE, strike);
    const double strikeBefore = std::exchange(m_strike, strike);
    if (before == date && strikeBefore == strike) return;
    if (before) {
        changed = m_quote.summary.GetPresent();
        m_quote = {};
        m_reader.Restart();
        Mark({Snap::TickHistory, Snap::TickMagnitude, Snap::Title});
    }
    if (date && IsKnownAsOtherOption(quote)) m_session.AskAnew(m_symbol);
}

// Some names keep their month and strike over a split. They mean another option all the same, which has another past.
bool OpFastSnapshot::IsSplitSince(const IQuote& quote) {
    constexpr uint32_t kClocksDiffer = 10 / 2; // units of ETime; before the feed's own midnight the past would be the old one
    const ETime today = (m_session.GetServerETime() - kClocksDiffer).GetDate(), before = std::exchange(m_namedOn, today);
    if (before == today || before == ETime() || !m_symbol || !quote.GetBool(IQuote::FIELD_IS_OPTION)) return false;
    return SharesForOne(StockOfOption(quote.GetSymbol()), before, today) != 1;
}

// After a split an option's name means another strike, and after its end next year's option, also when nobody followed the quote meanwhile.
bool OpFastSnapshot::IsKnownAsOtherOption(const IQuote& quote) const {
    std::string known;
    return m_symbol && quote.GetBool(IQuote::FIELD_IS_OPTION) && m_session.GetSymbolTitle(m_symbol, known) && known != GetQuoteTitle(quote);
}

void OpFastSnapshot::Take(const IQuote& quote) {
    SummaryChanges changed;
    FollowContract(quote, changed);
    BeginChange();
    m_reader.Read(quote, m_quote.summary, changed);
    m_quote.countsSides = Globals().m_bEnable_ZentrikVolAtASlashB;
    m_quote.trade = GetQuoteTime(quote, IQuote::FIELD_TRADE_TIME);
    const ETime before = std::exchange(m_quote.last, GetQuoteTime(quote, IQuote::FIELD_LAST_TIME)).time;
    if (m_quote.last.time.GetDate() != before.GetDate()) Mark({Snap::CurrentDay});
    m_quote.bid = GetQuoteTime(quote, IQuote::FIELD_BID_TIME);
    m_quote.ask = GetQuoteTime(quote, IQuote::FIELD_ASK_TIME);
    const auto records = m_reader.GetRecords();
    EndChange(changed, !records.empty() && !(records.front().wFlags & kTradeKind) ? &records.front() : nullptr);
}

// The quote serves by itself, whatever the session's own lookup brings.
bool OpFastSnapshot::OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) {
    if (!symbol && m_quoteSource) return true;
    if (AskByShortName(symbol) && IsServed()) {
        ReleaseDataManager();
        Subscribe();
    }
    return SnapshotCore::OnSymbolNotif(lookup, symbol, delayed);
}

// The session may take a text for a symbol that the data manager does not; such a quote stays empty, and must not serve the real one.
int OpFastSnapshot::Compare(const Operator& other) const {
    if (const int order = SnapshotCore::Compare(other)) return order;
    return DataManagerSymbol(m_request.GetSymbol()).compare(DataManagerSymbol(other.GetRequest().GetSymbol()));
}

SymbolStatus OpFastSnapshot::GetSymbolStatus() const {
    return m_complete ? SymbolStatus::Known : m_notFound ? SymbolStatus::NotFound : SymbolStatus::LookingUp;
}

uint8_t OpFastSnapshot::GetMinutesDelayed() const {
    const IQuote* quote = Source();
    return quote && m_complete ? GetQuoteDelay(*quote) : uint8_t(0);
}

std::string OpFastSnapshot::GetTitle() const {
    const IQuote* quote = Source();
    if (!m_complete || !quote) return SnapshotCore::GetTitle();
    const std::string title = GetQuoteTitle(*quote);
    return title.empty() ? SnapshotCore::GetTitle() : WithDelay(title);
}

// "ES #F" goes on to the next contract, and never ends.
static bool NamesContract(const IQuote& quote) {
    if (quote.GetBool(IQuote::FIELD_IS_OPTION)) return true; // the parser knows no "$INDU JUN12300C"
    const auto symbol = ParseSymbol(quote.GetSymbol());
    return symbol && symbol->kind != kSymbolListNumber && symbol->kind != kSymbolListName && symbol->kind != kSymbolContinuous;
}

static IMarketInfo* MarketInfo() { return Globals().m_pQuillmod ? Globals().m_pQuillmod->GetMarketInfo() : nullptr; }

// Tokyo's next morning is the same evening in New York.
int64_t OpFastSnapshot::DayAtExchange(ETime time) const {
    IMarketInfo* market = MarketInfo();
    const IQuote* quote = Source();
    const std::string exchange = market && quote ? market->GetTimeZoneName(quote->GetSymbol()) : "";
    if (exchange.empty()) return SnapshotCore::DayAtExchange(time);
    const int32_t utc = MarketToUtc(time);
    return (int64_t(utc) + market->GetExchangeOffsetAt(utc, exchange.c_str()) * kSecondsPerMinute) / kSecondsPerDay;
}

// Where the feed doesn't tell the trading day, it is that of the last price, in the exchange's own calendar.
static std::optional<uint32_t> DayOfLastPrice(const IQuote& quote) {
    IMarketInfo* market = MarketInfo();
    const int32_t time = TimeOfLastPrice(quote);
    if (!market || !time) return {};
    const char* symbol = quote.GetSymbol();
    const int64_t local = int64_t(time) + market->GetExchangeOffsetAt(time, market->GetTimeZoneName(symbol)) * kSecondsPerMinute;
    int32_t hour = 0, minute = 0, endHour, endMinute, length = 0, days;
    if (market->GetSessionCount(symbol) > 0) market->GetSessionDetails(symbol, 0, hour, minute, endHour, endMinute, length, days, 0);
    const int open = hour * kMinutesPerHour + minute;
    const std::chrono::sys_days date(std::chrono::days(local / kSecondsPerDay));
    const bool isTomorrows = IsEveningSession(open, length) && local % kSecondsPerDay >= open * kSecondsPerMinute;
    const std::chrono::year_month_day day(date + std::chrono::days(isTomorrows));
    return (uint32_t(int(day.year())) * 100 + unsigned(day.month())) * 100 + unsigned(day.day());
}

// Some fields have no place in the summary, but the quote knows them.
bool OpFastSnapshot::GetDWord(int16_t field, uint32_t* out) {
    if (double number; field >= Snap::FirstServerDefined) {
        if (!GetDouble(field, &number)) return false;
        *out = uint32_t(ToCoord(number));
        return true;
    }
    if (SnapshotCore::GetDWord(field, out)) return true;
    const SnapshotField* row = FindSnapshotField(field);
    const IQuote* quote = Source();
    double value;
    if (field == Snap::CurrentDay) {
        const auto day = quote ? DayOfLastPrice(*quote) : std::nullopt;
        if (day) *out = *day;
        return day.has_value();
    }
    if (field == Snap::ExpirationDate) {
        int32_t date = 0;
        if (!quote || !NamesContract(*quote) || !quote->GetLong(IQuote::FIELD_EXPIRATION_DATE, date) || date <= 0) return false;
        *out = uint32_t(date);
        return true;
    }
    if (!quote || !row || row->index != kNoIndex || row->value != QuoteValue::Number
        || !quote->GetDouble(IQuote::EFIELD(row->quoteField), value))
        return false;
    *out = uint32_t(DoubleToPrice(value, GetPriceType(field)));
    return true;
}

// The summary holds a volume only up to the largest signed number; the quote has all of it.
std::optional<double> OpFastSnapshot::GetExactValue(int16_t field) {
    double number;
    if (field >= Snap::FirstServerDefined) return GetDouble(field, &number) ? std::optional(number) : std::nullopt;
    const auto value = SnapshotCore::GetExactValue(field);
    const SnapshotField* row = value == INT32_MAX ? FindSnapshotField(field) : nullptr;
    const bool inQuote =
        row && row->value == QuoteValue::Number && Source() && Source()->GetDouble(IQuote::EFIELD(row->quoteField), number);
    return inQuote ? number : value;
}

// Server-defined fields

void OpFastSnapshot::SubscribeServerDefinedField(int16_t field) {
    if (!m_serverDefined)
        m_serverDefined = std::make_unique<ServerDefinedValues>(DataManagerSymbol(m_request.GetSymbol()), [this](auto changed) {
            FieldSet arrived;
            for (const uint8_t id : changed) arrived.set(id);
            NoteWatched(arrived);
            m_sets.ForEach(*this, [&](SnapshotSet& set) { set.SkFieldChange(changed); });
        });
    m_serverDefined->Subscribe(field);
}

void OpFastSnapshot::UnsubscribeServerDefinedField(int16_t field) {
    if (m_serverDefined) m_serverDefined->Unsubscribe(field);
}

uint8_t OpFastSnapshot::GetPriceType(int16_t field) const {
    return field >= Snap::FirstServerDefined ? ServerDefinedValues::PriceTypeOf(field) : SnapshotCore::GetPriceType(field);
}

bool OpFastSnapshot::GetDouble(int16_t field, double* out) {
    if (field < Snap::FirstServerDefined) return SnapshotCore::GetDouble(field, out);
    const auto number = m_serverDefined ? m_serverDefined->Number(field) : std::nullopt;
    if (number) *out = *number;
    return number.has_value();
}

bool OpFastSnapshot::FillBuff(int16_t field, std::string& text) {
    if (field < Snap::FirstServerDefined) return SnapshotCore::FillBuff(field, text);
    const auto found = m_serverDefined ? m_serverDefined->Text(field) : std::nullopt;
    text = found.value_or("");
    return found.has_value();
}
