// What the market tables say of a symbol. Each question has a fixed answer for one without a specification.
#include "quillmod/base/Logging.h"
#include "quillmod/tables/SymbolDefaults.h"

const char* CSOLSymbolDefaultCollection::GetTimeZoneName(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? spec->m_exchange.c_str() : "";
}

void CSOLSymbolDefaultCollection::GetSpecSessionTimes(std::string_view symbol, int32_t& startHour, int32_t& startMinute, int32_t& endHour,
                                                      int32_t& endMinute, int session, int side) {
    int32_t length;
    DaySet days;
    GetSpecSessionDetails(symbol, startHour, startMinute, endHour, endMinute, length, days, session, side);
    if (!FindSpecEntry(symbol)) TraceMessage("can't get session time for %s", symbol);
}

void CSOLSymbolDefaultCollection::GetSpecSessionDetails(std::string_view symbol, int32_t& startHour, int32_t& startMinute, int32_t& endHour,
                                                        int32_t& endMinute, int32_t& length, DaySet& days, int session, int side) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    if (!spec || unsigned(session) >= std::size(spec->m_sessions)) {
        startHour = 9, startMinute = 30, endHour = 16, endMinute = 0, length = 390, days = kDefaultDays;
        return;
    }
    const CSpecSession& found = spec->m_sessions[session];
    startHour = found.getStartHour(side);
    startMinute = found.getStartMinute(side);
    endHour = found.getEndHour(side);
    endMinute = found.getEndMinute(side);
    length = found.getLength();
    days = found.getDays(side);
}

int CSOLSymbolDefaultCollection::GetSessionCount(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? spec->m_sessionCount : 1;
}

double CSOLSymbolDefaultCollection::GetMinimumTick(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    if (spec && spec->m_minimumTick != 0) return spec->m_minimumTick;
    if (spec && spec->m_priceFormat.denominator != 0) {
        TraceMessage("no mintick set for %s in specs.tab, defaulting to basecode\n", symbol);
        return 1.0 / spec->m_priceFormat.denominator;
    }
    TraceMessage("can't get base code for %s, defaulting to %lf\n", symbol, 0.01);
    return 0.01;
}

double CSOLSymbolDefaultCollection::GetMinimumTickValue(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? spec->m_minimumTick : 0;
}

std::string CSOLSymbolDefaultCollection::FormatSymbolPrice(std::string_view symbol, double price, int baseCode,
                                                           const PriceFormatOptions& options) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    if (!spec) TraceMessage("lookup of %s in specs.tab failed\n", symbol);
    return (spec ? spec->m_priceFormat.formatter : FormatGeneralPrice)(price, baseCode, options);
}

std::string CSOLSymbolDefaultCollection::GetPriceFormatText(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    if (!spec)
        TraceMessage("can't get format description for %s, defaulting to FL2\n", symbol);
    else if (spec->m_priceFormatText.empty())
        TraceMessage("no format set for %s in specs.tab, defaulting to FL2\n", symbol);
    return spec && !spec->m_priceFormatText.empty() ? spec->m_priceFormatText : "FL2";
}

std::string CSOLSymbolDefaultCollection::GetSpecDescription(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? spec->m_description : "";
}

std::string CSOLSymbolDefaultCollection::GetIndexDescription(std::string_view symbol) {
    CSingleLock lock(m_section);
    std::string description;
    m_indices.LookupIndexDescription(symbol, description);
    return description;
}

int CSOLSymbolDefaultCollection::GetSymbolPriceFormatIndex(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? GetPriceFormatIndex(spec->m_priceFormatText) : -1;
}

void CSOLSymbolDefaultCollection::GetSymbolExchangeOffsets(std::string_view symbol, int32_t& offset, int32_t& noSummerTime) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    offset = spec ? GetExchangeOffset(spec->m_exchange) : 0;
    noSummerTime = spec ? HasNoSummerTimeRule(spec->m_exchange) : 0;
}

int CSOLSymbolDefaultCollection::GetSymbolExchangeOffsetAt(int32_t time, std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? GetExchangeOffsetAt(time, spec->m_exchange) : 0;
}

bool CSOLSymbolDefaultCollection::IsSummerTimeForSymbol(int32_t time, std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec && IsSummerTimeAt(time, spec->m_exchange);
}

const ICalendar* CSOLSymbolDefaultCollection::GetSymbolCalendar(std::string_view symbol) {
    const SymbolSpec* const spec = FindSpecEntry(symbol);
    return spec ? GetExchangeCalendarByName(spec->m_exchange) : nullptr;
}
