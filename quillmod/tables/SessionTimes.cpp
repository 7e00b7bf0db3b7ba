#include "quillmod/tables/SessionTimes.h"

#include "platform/core/include/Calendar.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/tables/SymbolDefaults.h"

SymbolSessionTimes::SymbolSessionTimes(const char* symbol) : m_symbol(symbol ? symbol : "") {
    SymbolDefaults().GetSpecSessionTimes(m_symbol, m_openHour, m_openMinute, m_closeHour, m_closeMinute, 0, CSpecSession::kShiftedSide);
    TraceMessage("session time for %s are m_openHour = %d m_openMinute = %d m_closeHour = %d m_closeMinute = %d\n", m_symbol, m_openHour,
                 m_openMinute, m_closeHour, m_closeMinute);
    m_open = m_openHour * 100 + m_openMinute;
    m_close = m_closeHour * 100 + m_closeMinute;
    m_overnight = m_open >= m_close;
}

void SymbolSessionTimes::GetOpenTime(int32_t* hour, int32_t* minute) const {
    *hour = m_openHour;
    *minute = m_openMinute;
}

bool SymbolSessionTimes::IsInSession(int32_t time) const {
    const int minutes = time / 60 % kMinutesPerDay, now = minutes / 60 * 100 + minutes % 60;
    return m_open <= m_close ? m_open <= now && now < m_close : now >= m_open || now < m_close;
}

int IsSymbolHoliday(Quillmod* manager, const char* symbol, int32_t time) {
    IMarketInfo* const market = manager ? manager->GetMarketInfo() : nullptr;
    return market && IsHoliday(market->GetSymbolCalendar(symbol), EpochSecondsToYyyymmdd(time));
}

bool IsBusinessDay(Quillmod* manager, const char* symbol, int32_t time) {
    return PreviousWeekday(time) == time && !IsSymbolHoliday(manager, symbol, time);
}

int32_t TradingDayStart(Quillmod* manager, const SymbolSessionTimes& session, int32_t time, int daysBack) {
    if (time <= 0) return 0;
    int32_t hour, minute;
    session.GetOpenTime(&hour, &minute);
    int64_t start = int64_t(time) / kSecondsPerDay * kSecondsPerDay + hour * kSecondsPerHour + minute * 60;
    int64_t back = daysBack;
    if (session.IsOvernight() && time < start) ++back;
    if (back > 0) start -= back * kSecondsPerDay;
    while (start > 0) {
        const int32_t day = PreviousWeekday(SaturateTime(start));
        if (!IsSymbolHoliday(manager, session.GetSymbol(), day)) return day;
        start = int64_t(day) - kSecondsPerDay;
    }
    return 0;
}

int IsTimeInSession(int32_t time, const char* symbol, int openHour, int openMinute, int closeHour, int closeMinute, int32_t reference,
                    int32_t* cachedOffset) {
    if (time < 0) return 0;
    CSOLSymbolDefaultCollection& defaults = SymbolDefaults();
    const int32_t referenceOffset =
        cachedOffset && *cachedOffset != kNoOffset ? *cachedOffset : defaults.GetSymbolExchangeOffsetAt(reference, symbol);
    if (cachedOffset) *cachedOffset = referenceOffset;
    const int32_t offset = defaults.GetSymbolExchangeOffsetAt(time, symbol);

    int moved = 0; // minutes by which the session lay later in UTC
    if (referenceOffset != -1 && offset != -1)
        moved = referenceOffset - offset;
    else
        moved = (int(defaults.IsSummerTimeForSymbol(reference, symbol)) - int(defaults.IsSummerTimeForSymbol(time, symbol))) * 60;
    const auto ofDay = [&](int hour, int minute) {
        return ((hour * 60 + minute + moved) % kMinutesPerDay + kMinutesPerDay) % kMinutesPerDay;
    };
    const int open = ofDay(openHour, openMinute), close = ofDay(closeHour, closeMinute), now = time / 60 % kMinutesPerDay;
    return open < close ? open <= now && now < close : now >= open || now < close; // equal hours are the whole day
}
