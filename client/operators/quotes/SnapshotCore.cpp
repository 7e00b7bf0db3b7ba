#include "client/operators/quotes/SnapshotCore.h"

#include "ECommon/Currency.h"
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/QuoteAge.h"
#include "client/include/SnapshotUnits.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/SessionServices.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <array>
#include <bit>

namespace {

constexpr uint16_t kRegionalCategory = 94;
// Rises of these carry a plus.
constexpr uint8_t kSigned[] = {Snap::Net,        Snap::TickMagnitude, Snap::YearNet, Snap::TwentyDayNet,
                               Snap::FiveDayNet, Snap::NetSinceOpen,  Snap::Gap};
template <size_t n> bool IsOneOf(const uint8_t (&fields)[n], int16_t field) { return std::ranges::find(fields, field) != std::end(fields); }

} // namespace

// The symbol

ServerKey SnapshotCore::GetEaServerSymbol() const { return m_session.GetServerKey(m_symbol); }

bool SnapshotCore::Parse(const OpRequest& request) {
    m_request = request;
    m_symbol = m_session.GetEASymbol(request.GetSymbol(), &m_delayed, this);
    m_createdDelayed = m_delayed;
    return true;
}

bool SnapshotCore::OnSymbolNotif(const char*, SymbolHandle symbol, uint8_t delayed) {
    m_symbol = symbol;
    m_notFound = !symbol;
    m_delayed = m_createdDelayed = delayed;
    std::string text;
    if (symbol && m_session.GetSymbolExpr(symbol, text, true) && Upper(text).starts_with("RV:") && !Value(Sum::Category))
        m_quote.summary.SetValue(Sum::Category, kRegionalCategory);
    const uint8_t fields[] = {Snap::Symbol, Snap::Title, Snap::Currency};
    m_sets.ForEach(*this, [&](SnapshotSet& set) { set.SkFieldChange(fields); });
    return true;
}

// Formulas with the same operands have the same symbol.
const char* SnapshotCore::GetName() const {
    const char* symbol = m_request.GetSymbol();
    return std::strchr(symbol, ',') ? m_request.GetExpression() : symbol;
}

int SnapshotCore::Compare(const Operator& other) const {
    const auto& quote = static_cast<const SnapshotCore&>(other);
    const bool same = m_symbol && m_symbol == quote.m_symbol; // with and without its exchange
    if (const int order = same ? 0 : std::strcmp(quote.GetName(), GetName())) return order;
    return int(quote.m_createdDelayed) - int(m_createdDelayed);
}

uint8_t SnapshotCore::GetMinutesDelayed() const { return m_delayed && m_symbol ? m_session.GetDelayMinutes(m_symbol) : uint8_t(0); }

std::string SnapshotCore::WithDelay(std::string title) const {
    const uint8_t minutes = GetMinutesDelayed();
    return minutes ? title + Format(" {D%d}", minutes) : title;
}

std::string SnapshotCore::GetTitle() const {
    std::string title;
    if (m_symbol && m_session.GetSymbolTitle(m_symbol, title)) return WithDelay(title);
    return GetName() + std::string(m_notFound ? " (Not Found!)" : " (Looking up..)");
}

std::string SnapshotCore::GetExpr(bool regionalPrefix) const {
    std::string text;
    return m_symbol && m_session.GetSymbolExpr(m_symbol, text, regionalPrefix) ? text : m_request.GetSymbol();
}

std::string SnapshotCore::GetExchangeList() {
    uint8_t delayed;
    const SymbolHandle symbol = m_session.GetEASymbol(m_request.GetSymbol(), &delayed, nullptr);
    std::string text;
    for (const uint16_t code : m_session.GetExchangeList(symbol)) text += m_session.GetExchangeText(code, symbol) + ",";
    return text;
}

void SnapshotCore::Dump(std::string& text) const {
    Operator::Dump(text);
    text += "\n";
    for (size_t i = 0; i < m_sets.All().size(); ++i) text += Format("     %2d '%s' '%s'\n", i, "", GetExpr(false));
}

// Sets

bool SnapshotCore::AttachSet(SnapshotSet* set) {
    OnUserAttached(m_sets.Add(set));
    return true;
}

void SnapshotCore::OnUserDetached(int left) {
    if (left == 0) StartKeepAlive(Param::CacheSnapshots, Param::SnapshotCacheSeconds);
}

// By words, since a search for the next bit begins anew each time.
template <class Work> static void ForEachSetBit(const std::bitset<256>& bits, Work work) {
    constexpr std::bitset<256> kWord(UINT64_MAX);
    for (size_t first = 0; first < bits.size(); first += 64)
        for (uint64_t word = (bits >> first & kWord).to_ullong(); word; word &= word - 1)
            work(uint8_t(first + size_t(std::countr_zero(word))));
}

void SnapshotCore::FlushChanges() {
    m_isToldToHost = false;
    std::array<uint8_t, 256> fields; // one call tells them all
    size_t count = 0;
    ForEachSetBit(std::exchange(m_changed, {}), [&](uint8_t field) { fields[count++] = field; });
    if (count) m_sets.ForEach(*this, [&](SnapshotSet& set) { set.SkFieldChange({fields.data(), count}); });
}

void SnapshotCore::MarkFieldsOf(const SummaryChanges& places) {
    ForEachSetBit(places, [&](uint8_t i) { m_changed |= SnapshotFieldsOfIndex(i) | ComputedFieldsOfIndex(i); });
}

void SnapshotCore::MarkAll() {
    MarkFieldsOf(m_quote.summary.GetPresent());
    Mark({Snap::Title, Snap::Symbol, Snap::Currency, Snap::TickHistory, Snap::Delay});
}

// Changes

void SnapshotCore::TellHost() {
    if (m_changed.any() && !std::exchange(m_isToldToHost, true)) m_session.GetOperatorMgr().NoteSnapshotChange(m_id);
}

std::optional<int32_t> SnapshotCore::Value(uint8_t index) const {
    int32_t value;
    return m_quote.summary.GetField(index, &value) ? std::optional(value) : std::nullopt;
}

uint8_t SnapshotCore::ConvertedPriceType(uint8_t type) const {
    return type == kPriceDecimal4 && m_session.GetParam(Param::ConvertPrices) ? uint8_t(kPriceDecimal2) : type;
}

void SnapshotCore::BeginChange() { m_before = {Value(Sum::Last), Value(Sum::BestBid), Value(Sum::BestAsk), OriginOfPlace(Sum::Last)}; }

static int32_t Difference(int32_t a, int32_t b) { return int32_t(uint32_t(a) - uint32_t(b)); } // prices may be nonsense

void SnapshotCore::EndChange(const SummaryChanges& changed, const ETrade* trade) {
    if (changed.none() && !trade) return;
    const FieldSet untold = std::exchange(m_changed, {});
    MarkFieldsOf(changed);
    if (changed[Sum::Open]) Mark({Snap::CurrentDay}); // the last price is today's now, perhaps behind trades before the open

    const auto step = [&](uint8_t index, const std::optional<int32_t>& before, std::optional<int32_t>& tick) {
        if (const auto now = Value(index); changed[index] && now && before) tick = Difference(*now, *before);
    };
    step(Sum::BestBid, m_before.bestBid, m_quote.bidTick);
    step(Sum::BestAsk, m_before.bestAsk, m_quote.askTick);
    CheckPrices(trade != nullptr);
    if (trade && Value(Sum::Last)) OnTrade(*trade, changed[Sum::Last]);
    // Behind an outage the day's high, low and open come before the first trade that dates them, and not again. Before the next change they
    // may still be those of the day before.
    const ETime traded = OriginOfPlace(Sum::Last);
    const bool isLater = IsWatched() && m_before.traded + ETime::kHour < traded; // the days aren't looked up with each quote
    const bool hasBegun = std::exchange(m_hasDayBegun, isLater && IsOfEarlierDay(m_before.traded) && !IsOfEarlierDay(traded));
    NoteWatched(hasBegun ? m_changed | FieldsOfSession() : m_changed);
    m_changed |= untold;
    TellHost();
}

void SnapshotCore::SetWatching(SnapshotSet* set, bool watching) {
    std::erase(m_watchers, set);
    if (watching) m_watchers.push_back(set);
}

FieldSet SnapshotCore::FieldsOfSession() const {
    FieldSet fields;
    for (size_t field = 0; field < fields.size(); ++field)
        if (OriginOf(int16_t(field)) != ETime()) fields.set(field);
    return fields;
}

void SnapshotCore::NoteWatched(const FieldSet& arrived) {
    for (SnapshotSet* set : m_watchers)
        for (const FieldWatch& watch : set->Watches()) {
            if (size_t(watch.id) >= arrived.size() || !arrived[size_t(watch.id)]) continue;
            const auto value = GetExactValue(watch.id);
            if (!value || (*value > watch.low && *value < watch.high) || set->IsClearedDown(watch.id) || IsFromEarlierDay(watch.id))
                continue;
            set->AddReading({watch.id, *value});
            m_changed.set(size_t(watch.id)); // its sink is called even when the value is the old one
        }
    TellHost();
}

void SnapshotCore::NoteRetold(FieldSet arrived) {
    for (const int16_t field : kHighsAndLows) arrived.reset(size_t(field));
    NoteWatched(arrived);
}

static bool WantsDiagnostics() {
    const CGlobals& globals = Globals();
    return globals.m_bRavoltDiagnosticPanelAvailable && globals.m_bDumpDebugEventsToRavoltDiagnosticPanel;
}

// Tells who watches the feed of a trade beyond the day's high or low.
void SnapshotCore::CheckPrices(bool wasTrade) {
    if (!WantsDiagnostics()) return;
    const auto last = Value(Sum::Last), high = Value(Sum::High), low = Value(Sum::Low);
    if (!last || !high || !low || (*last >= *low && *last <= *high)) return;
    m_session.PostDiagnosticText(Format("Bad SST_Trade arrived %s trade=%d high=%d low=%d bLast=%d bTrade=%d Time=%s\n", GetShortText(),
                                        *last, *high, *low, 1, wasTrade, m_session.GetServerETime().Format()),
                                 0);
}

void SnapshotCore::OnTrade(const ETrade& trade, bool newLast) {
    if (!newLast) Mark({Snap::Last, Snap::ExtendedLast});
    Mark({Snap::TradeTime, Snap::SinceTrade});
    int year, month, day;
    ToDisplayTime(m_quote.trade.time).GetYMD(year, month, day);
    if (const int before = std::exchange(m_tradeDay, day); before && before != day) Mark({Snap::TradeDate, Snap::CurrentDay});

    const auto previous = Value(Sum::Trade2);
    if (!previous || !ESummary::IsLastSale(trade)) return; // one outside the session leaves both prices as they are
    const int32_t step = Difference(*Value(Sum::Last), *previous);
    if (std::exchange(m_quote.tickMagnitude, step) != step || !m_quote.tickHistory) Mark({Snap::TickMagnitude});
    m_quote.tickHistory = m_quote.tickHistory << 2 | (step < 0 ? 1u : step == 0 ? 2u : 3u);
    Mark({Snap::TickHistory, Snap::TickIndex, Snap::MoneyFlow});
    if (step) Mark({Snap::InRange, Snap::InYearRange});
}

// Numbers

uint8_t SnapshotCore::GetPriceType(int16_t field) const {
    if (field >= Snap::FirstServerDefined) return kPriceUndefined;
    const SnapshotField* row = FindSnapshotField(field);
    if (!row) return kPriceDecimal4;
    return row->priceType == kOwnPriceType ? m_quote.summary.GetPriceType() : row->priceType;
}

uint32_t SnapshotCore::GetCurrentTradingEDate() const {
    const auto number = Value(Sum::CurrentDay);
    if (!number || *number < 18020101 || *number > 20721231) return GetEDate();
    ETime day;
    day.SetYMDFromNumber(*number);
    return day.GetValue() / ETime::kDay;
}

bool SnapshotCore::GetSummary(ESummary* out) const {
    *out = m_quote.summary;
    return true;
}

void SnapshotCore::ReportMissingRange() {
    const auto last = Value(Sum::Last), high = Value(Sum::High), low = Value(Sum::Low);
    if (last && high && low && *high != *low && *high != 0)
        m_session.PostDiagnosticText(Format("Bad SST_TradeInRangePct %s trade=%d high=%d low=%d\n", GetShortText(), *last, *high, *low), 0);
}

bool SnapshotCore::GetDWord(int16_t field, uint32_t* out) {
    if (const ComputedField* computed = FindComputedField(field)) {
        for (const uint8_t input : computed->inputs)
            if (input != kNoIndex) NeedPart(input);
        const auto value = computed->compute(m_quote);
        if (value) *out = uint32_t(int32_t(std::clamp<int64_t>(*value, INT32_MIN, INT32_MAX)));
        if (!value && field == Snap::InRange && WantsDiagnostics()) ReportMissingRange();
        return value.has_value();
    }
    const SnapshotField* row = FindSnapshotField(field);
    if (!row) return *out = 0, false;
    switch (field) {
    case Snap::Currency: return (*out = m_session.GetCurrencyCode(m_symbol)) != 0;
    case Snap::Delay: return *out = GetMinutesDelayed(), true;
    default: break;
    }
    if (row->index == kNoIndex) return false;
    NeedPart(row->index);
    const auto value = Value(row->index);
    if (!value) return false;
    switch (field) {
    case Snap::FinancialsDate: *out = uint32_t(*value) * ETime::kDay; break;
    case Snap::ValueAtBid: *out = uint32_t(m_quote.summary.HasWholeUnits() ? *value : *value / 10); break;
    case Snap::ValueAtAsk:
    case Snap::DayValue:
    case Snap::UpValue:
    case Snap::DownValue: *out = uint32_t(*value / 10); break;
    default: *out = uint32_t(*value);
    }
    return true;
}

bool SnapshotCore::GetDouble(int16_t field, double* out) {
    uint32_t value;
    if (!GetDWord(field, &value)) return false;
    *out = PriceToDouble(int32_t(value), GetPriceType(field));
    return true;
}

std::optional<double> SnapshotCore::GetExactValue(int16_t field) {
    uint32_t value;
    if (!GetDWord(field, &value)) return std::nullopt;
    const uint8_t type = GetPriceType(field);
    const bool isCount = int32_t(value) < 0 && type == kPriceCommas && !FindComputedField(field); // servers send them without a sign
    return ExactPrice(isCount ? int64_t(value) : int32_t(value), type);
}

static bool BeginsWithSession(uint8_t index) {
    constexpr uint8_t kFirstOfCompany = 64,
                      kOthers[] = {Sum::Bid,          Sum::BidSize,  Sum::BestBid,     Sum::BestBidSize,   Sum::Ask,
                                   Sum::AskSize,      Sum::BestAsk,  Sum::BestAskSize, Sum::PreviousClose, Sum::LastClose,
                                   Sum::OpenInterest, Sum::YearHigh, Sum::YearLow,     Sum::Settlement,    Sum::AverageVolume};
    return index < kFirstOfCompany && std::ranges::find(kOthers, index) == std::end(kOthers);
}

// The time of the trade, bid or ask that a place of the summary follows; none for what outlasts the night.
ETime SnapshotCore::OriginOfPlace(uint8_t index) const {
    switch (index) {
    case Sum::Bid:
    case Sum::BidSize:
    case Sum::BestBid:
    case Sum::BestBidSize: return m_quote.bid.time;
    case Sum::Ask:
    case Sum::AskSize:
    case Sum::BestAsk:
    case Sum::BestAskSize: return m_quote.ask.time;
    case Sum::ExtendedLast: return m_quote.trade.time;
    default:
        if (!BeginsWithSession(index)) return {};
        return m_quote.last ? m_quote.last.time : ETime(uint32_t(Value(Sum::TradeTime).value_or(0)));
    }
}

// Of several the oldest.
ETime SnapshotCore::OriginOf(int16_t field) const {
    ETime oldest;
    if (const ComputedField* computed = FindComputedField(field)) {
        for (const uint8_t index : computed->inputs)
            if (const ETime origin = OriginOfPlace(index); origin != ETime() && (oldest == ETime() || origin < oldest)) oldest = origin;
    } else if (const SnapshotField* row = FindSnapshotField(field)) {
        oldest = OriginOfPlace(row->index);
    }
    return oldest;
}

// Markets that don't close at midnight have none: what was traded a moment ago is news.
bool SnapshotCore::IsOfEarlierDay(ETime origin) const {
    const ETime now = m_session.GetServerETime();
    return origin != ETime() && origin + ETime::kHour < now && DayAtExchange(origin) < DayAtExchange(now);
}

bool SnapshotCore::WasKnownAt(int16_t field, ETime time) const {
    const ETime origin = OriginOf(field);
    return origin != ETime() && origin + GetMinutesDelayed() * ETime::kMinute <= time;
}

// The formulas of the computed fields answer for a quote as it will be then.
std::optional<double> SnapshotCore::GetValueAfterOpening(int16_t field, double price) {
    QuoteState next = m_quote;
    const auto last = Value(Sum::Last);
    if (!last) return GetExactValue(field);
    for (int index = 0; index < 256; ++index)
        if (BeginsWithSession(uint8_t(index)) && next.summary.HasField(uint8_t(index))) next.summary.SetValue(uint8_t(index), 0);
    next.summary.SetValue(Sum::PreviousClose, *last);
    for (const uint8_t index :
         {Sum::Last, Sum::ExtendedLast, Sum::Open, Sum::High, Sum::Low, Sum::Vwap, Sum::Trade2, Sum::Trade3, Sum::Trade4, Sum::Trade5})
        next.summary.SetValue(index, int32_t(PriceToUnits(price, next.summary.GetPriceType())));
    std::swap(m_quote, next);
    const auto value = GetExactValue(field);
    std::swap(m_quote, next);
    return value;
}

uint32_t SnapshotCore::RetDWord(int16_t field) {
    uint32_t value = 0;
    return GetDWord(field, &value) ? value : 0;
}

// Texts

std::string SnapshotCore::ClockText(const QuoteTime& time) const {
    int hours, minutes, seconds;
    ToDisplayTime(time.time).GetHMS(hours, minutes, seconds);
    return Format("%02d:%02d:%02d", hours, minutes, seconds + time.odd);
}

static std::string TickText(uint32_t history) {
    std::string text;
    for (int shift = 30; shift >= 0; shift -= 2)
        if (const uint32_t tick = history >> shift & 3) text += " -=+"[tick];
    return text;
}

static std::string CharacterText(uint32_t value) { // four characters, zeros between them are blanks
    std::string text(reinterpret_cast<const char*>(&value), sizeof value);
    text.resize(text.find_last_not_of('\0') + 1);
    std::replace(text.begin(), text.end(), '\0', ' ');
    return text;
}

bool SnapshotCore::FillBuff(int16_t field, std::string& text) {
    switch (field) {
    case Snap::Title: return text = GetTitle(), true;
    case Snap::Symbol: return text = GetExpr(false), true;
    case Snap::Sizes: {
        const auto bid = Value(Sum::BestBidSize), ask = Value(Sum::BestAskSize);
        if (!bid || !ask) return false;
        const int unit = *bid > 99 && *ask > 99 ? 100 : 1;
        return text = Format("%d x %d", *bid / unit, *ask / unit), true;
    }
    case Snap::Category: return text = m_session.GetCategoryName(uint16_t(Value(Sum::Category).value_or(0))), true;
    default: break;
    }

    uint32_t value;
    if (!GetDWord(field, &value)) return false;
    const auto number = int32_t(value);
    const uint8_t own = m_quote.summary.GetPriceType(), type = GetPriceType(field);
    const bool local = Globals().m_LogonSettings.UseZentrik;
    switch (field) {
    case Snap::TradeTime: text = ClockText(m_quote.trade ? m_quote.trade : QuoteTime{value}); return true;
    case Snap::BidTime: text = ClockText(m_quote.bid); return true;
    case Snap::AskTime: text = ClockText(m_quote.ask); return true;
    case Snap::SinceTrade: { // a span, so no zone matters, and over a weekend it has more than 24 hours
        const ETime now = m_session.GetServerETime(), trade = m_quote.trade ? m_quote.trade.time : ETime(value);
        const uint32_t span = now > trade ? (now - trade).GetValue() : 0;
        return text = Format("%02d:%02d:%02d", span / ETime::kHour, span % ETime::kHour / ETime::kMinute, span % ETime::kMinute * 2), true;
    }
    case Snap::TradeDate: {
        int year, month, day;
        ToDisplayTime(m_quote.trade ? m_quote.trade.time : ETime(value)).GetYMD(year, month, day);
        return text = Format(m_quote.trade ? "%04d%02d%02d" : "%04d.%02d.%02d", year, month, day), true;
    }
    case Snap::Currency: return text = value == kNoCurrency ? "" : CurrencyName(value), true;
    case Snap::TickHistory: return text = TickText(value), true;
    case Snap::Industry:
    case Snap::Sector: {
        const int code = field == Snap::Sector ? number / 100 * 100 : number;
        text = m_session.GetIndustryName(code);
        if (text.empty()) text = Format("%04d", code);
        return true;
    }
    default: break;
    }
    const SnapshotField* row = FindSnapshotField(field);
    if (local && row && row->value == QuoteValue::Exchange) {
        text = m_session.GetExchangeText(uint16_t(value), m_symbol);
        return !text.empty();
    }
    if (IsOneOf(kSigned, field)) {
        text = PriceToText(number, own);
        if (number > 0) text = "+" + Trim(text); // a fraction begins with a blank in place of the sign
    } else if (type == kPriceAscii) {
        text = CharacterText(value);
    } else if ((field == Snap::FloatDays || field == Snap::FloatRate) && value == 0) {
        text.clear(); // no float is known
    } else {
        text = PriceToText(number, type);
        // An abbreviated number has a letter of its own, which must tell the whole amount.
        if (Snap::IsInThousands(field)) text = IsDigit(text.back()) ? text + "k" : PriceToText64(int64_t(number) * 1000, type);
    }
    return true;
}
