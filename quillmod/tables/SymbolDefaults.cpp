#include "quillmod/tables/SymbolDefaults.h"

#include "platform/core/include/Clock.h"
#include "quillmod/base/Logging.h"
#include "quillmod/tables/SessionManager.h"
#include "quillmod/tables/TableFileWatcher.h"

#include <cmath>

static int32_t CurrentTime() { return int32_t(std::min<int64_t>(Now(), INT32_MAX)); }

template <class Map> static auto Find(Map& map, std::string_view key) -> decltype(&map.begin()->second) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

static CSOLSymbolDefaultCollection* s_tables;

void UseSymbolDefaults(CSOLSymbolDefaultCollection* tables) { s_tables = tables; }

CSOLSymbolDefaultCollection& SymbolDefaults() {
    if (s_tables) return *s_tables;
    static CSOLSymbolDefaultCollection& none = *new CSOLSymbolDefaultCollection;
    return none;
}

CSOLSymbolDefaultCollection::CSOLSymbolDefaultCollection() = default;

CSOLSymbolDefaultCollection::~CSOLSymbolDefaultCollection() {
    m_watchers.clear(); // they read tables until they have ended
}

const SymbolSpec* CSOLSymbolDefaultCollection::FindSpecEntry(std::string_view symbol) {
    CSingleLock lock(m_section);
    if (const auto* known = Find(m_specs->matches, symbol)) return *known;
    const SymbolSpec* spec = Find(m_specs->instruments, symbol);
    if (!spec) {
        if (m_unmatched.contains(symbol)) return nullptr;
        const auto found = std::find_if(m_specs->classes.begin(), m_specs->classes.end(),
                                        [&](SymbolSpecClass& each) { return each.m_expression.MatchAt(symbol) != 0; });
        if (found == m_specs->classes.end()) {
            m_unmatched.emplace(symbol);
            return nullptr;
        }
        spec = &*found;
    }
    m_specs->matches.emplace(symbol, spec);
    return spec;
}

std::optional<SymbolSpec> CSOLSymbolDefaultCollection::FindSpec(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? std::optional<SymbolSpec>(*spec) : std::nullopt;
}

const ExchangeZone* CSOLSymbolDefaultCollection::FindZone(std::string_view exchange) const {
    return HasZones() ? Find(m_zonesByExchange, exchange) : nullptr;
}
const SummerTimeRule* CSOLSymbolDefaultCollection::FindRule(const ExchangeZone& zone) const {
    return Find(m_summerTimeRules, zone.m_ruleName);
}

int CSOLSymbolDefaultCollection::GetExchangeOffset(std::string_view exchange) {
    CSingleLock lock(m_section);
    if (HasZones()) return FindZone(exchange) ? GetExchangeOffsetAt(CurrentTime(), exchange) : 0;
    const ExchangeSpec* const spec = GetExchange(exchange);
    const TimeZoneSpec* const zone = spec ? GetTimeZone(spec->m_timeZoneName) : nullptr;
    return zone ? zone->m_offset : 0;
}

int CSOLSymbolDefaultCollection::GetExchangeOffsetAt(int32_t time, std::string_view exchange) {
    CSingleLock lock(m_section);
    const ExchangeZone* const zone = FindZone(exchange);
    if (!zone) return -1;
    const SummerTimeRule* const rule = FindRule(*zone);
    return zone->m_standardOffset + (rule ? rule->Evaluate(time) : 0);
}

int CSOLSymbolDefaultCollection::HasNoSummerTimeRule(std::string_view exchange) {
    CSingleLock lock(m_section);
    if (HasZones()) {
        const ExchangeZone* const zone = FindZone(exchange);
        const SummerTimeRule* const rule = zone ? FindRule(*zone) : nullptr;
        return rule && (rule->begin.m_kind == SummerTimeRule::kNone || rule->end.m_kind == SummerTimeRule::kNone);
    }
    const ExchangeSpec* const spec = GetExchange(exchange);
    const TimeZoneSpec* const zone = spec ? GetTimeZone(spec->m_timeZoneName) : nullptr;
    return zone && !zone->m_summerTimeNamed;
}

int CSOLSymbolDefaultCollection::GetZoneSummerTimeShift(int32_t time, std::string_view zone) {
    CSingleLock lock(m_section);
    const ExchangeZone* const found = Find(m_zonesByTimeZone, zone);
    const SummerTimeRule* const rule = found ? FindRule(*found) : nullptr;
    return rule ? rule->Evaluate(time) : 0;
}

bool CSOLSymbolDefaultCollection::IsSummerTimeAt(int32_t time, std::string_view exchange) {
    CSingleLock lock(m_section);
    const ExchangeZone* const zone = FindZone(exchange);
    const SummerTimeRule* const rule = zone ? FindRule(*zone) : nullptr;
    return rule && rule->Evaluate(time) != 0;
}

const TimeZoneSpec* CSOLSymbolDefaultCollection::GetTimeZone(std::string_view name) {
    CSingleLock lock(m_section);
    return Find(m_specs->timeZones, name);
}

const ExchangeSpec* CSOLSymbolDefaultCollection::GetExchange(std::string_view name) {
    CSingleLock lock(m_section);
    return ExchangeAt(GetExchangeIndex(name));
}

const ICalendar* CSOLSymbolDefaultCollection::GetCalendar(std::string_view name) {
    CSingleLock lock(m_section);
    const auto* const found = Find(m_calendars, name);
    return found ? found->get() : nullptr;
}

const ICalendar* CSOLSymbolDefaultCollection::GetExchangeCalendarByName(std::string_view exchange) {
    const ExchangeSpec* const spec = GetExchange(exchange);
    return spec ? GetCalendar(spec->m_calendarName) : nullptr;
}

int CSOLSymbolDefaultCollection::GetExchangeCount() {
    CSingleLock lock(m_section);
    return int(m_specs->exchanges.size());
}

int CSOLSymbolDefaultCollection::GetExchangeIndex(std::string_view name) {
    CSingleLock lock(m_section);
    const size_t* const number = Find(m_specs->exchangeNumbers, name);
    return number ? int(*number) : -1;
}

const ExchangeSpec* CSOLSymbolDefaultCollection::ExchangeAt(int index) const {
    return unsigned(index) < m_specs->exchanges.size() ? m_specs->exchanges[size_t(index)].get() : nullptr;
}

ExchangeSpec CSOLSymbolDefaultCollection::CopyExchange(std::string_view name) {
    const ExchangeSpec* const known = GetExchange(name);
    ExchangeSpec exchange = known ? *known : ExchangeSpec();
    exchange.m_name = name;
    return exchange;
}

void CSOLSymbolDefaultCollection::PutExchange(ExchangeSpec exchange) {
    auto& exchanges = m_specs->exchanges;
    const auto [number, isNew] = m_specs->exchangeNumbers.try_emplace(exchange.m_name, exchanges.size());
    if (isNew)
        exchanges.emplace_back();
    else
        m_replaced.push_back(exchanges[number->second]);
    exchanges[number->second] = std::make_shared<ExchangeSpec>(std::move(exchange));
}

const char* CSOLSymbolDefaultCollection::ExchangeText(int index, std::string ExchangeSpec::*text) {
    CSingleLock lock(m_section);
    const ExchangeSpec* const exchange = ExchangeAt(index);
    return exchange ? (exchange->*text).c_str() : index == -1 ? "" : nullptr;
}

const char* CSOLSymbolDefaultCollection::GetExchangeName(int index, bool declaredOnly) {
    CSingleLock lock(m_section);
    const ExchangeSpec* const exchange = ExchangeAt(index);
    return exchange && declaredOnly && !exchange->m_declared ? "" : ExchangeText(index, &ExchangeSpec::m_name);
}
const char* CSOLSymbolDefaultCollection::GetExchangeDescription(int index) { return ExchangeText(index, &ExchangeSpec::m_description); }
const char* CSOLSymbolDefaultCollection::GetExchangeTimeZoneName(int index) { return ExchangeText(index, &ExchangeSpec::m_timeZoneName); }
const char* CSOLSymbolDefaultCollection::GetExchangeCalendarName(int index) { return ExchangeText(index, &ExchangeSpec::m_calendarName); }
const char* CSOLSymbolDefaultCollection::GetExchangeExtra(int index) { return ExchangeText(index, &ExchangeSpec::m_extra); }

int CSOLSymbolDefaultCollection::GetExchangeDelay(int index) {
    CSingleLock lock(m_section);
    const ExchangeSpec* const exchange = ExchangeAt(index);
    return exchange ? exchange->m_delay : index == -1 ? -1 : 0;
}

void CSOLSymbolDefaultCollection::GetExchangeZone(int index, int32_t& offset, int32_t& summerTime) {
    CSingleLock lock(m_section);
    const ExchangeSpec* const exchange = ExchangeAt(index);
    const TimeZoneSpec* const zone = exchange && exchange->m_declared ? GetTimeZone(exchange->m_timeZoneName) : nullptr;
    if (!zone) return;
    offset = zone->m_offset;
    summerTime = zone->m_summerTimeNamed;
}

bool CSOLSymbolDefaultCollection::GetTsxBrokerName(int32_t number, std::string& out) {
    CSingleLock lock(m_section);
    const auto found = m_tsxBrokers.find(number);
    if (found == m_tsxBrokers.end()) return false;
    out = found->second;
    return true;
}

std::string CSOLSymbolDefaultCollection::GetMontageActualExchanges(std::string_view virtualExchange) {
    CSingleLock lock(m_section);
    const std::string* const found = Find(m_montageExchanges, virtualExchange);
    return found ? *found : "";
}

bool CSOLSymbolDefaultCollection::IsMontageSourceInLots(std::string_view source) {
    CSingleLock lock(m_section);
    return m_sourcesInLots.contains(source);
}

int CSOLSymbolDefaultCollection::GetRtDelCodeFirst(std::string_view code) {
    CSingleLock lock(m_section);
    const RtDelCodeEntry* const found = Find(m_rtDelCodes, code);
    return found ? found->first : 0;
}

int CSOLSymbolDefaultCollection::GetRtDelCodeSecond(std::string_view code) {
    CSingleLock lock(m_section);
    const RtDelCodeEntry* const found = Find(m_rtDelCodes, code);
    return found ? found->second : 0;
}

std::unique_ptr<InternalSymbolSplitContainer> CSOLSymbolDefaultCollection::CreateSplitContainer(std::string_view symbol) {
    CSingleLock lock(m_section);
    const auto* const splits = Find(m_splits, symbol.substr(0, symbol.find('='))); // a stock's trades on one exchange split with it
    return std::make_unique<InternalSymbolSplitContainer>(splits ? *splits : std::vector<SplitEntry>());
}
