#include "quillmod/tables/SessionTimes.h"

#include "platform/core/include/Calendar.h"
#include "quillmod/base/Logging.h"
#include "quillmod/manager/Environment.h"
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
