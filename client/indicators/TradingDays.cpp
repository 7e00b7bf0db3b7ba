#include "client/indicators/TradingDays.h"

#include <algorithm>

ETime TradingDay::Reach(ETime timeOfDay, ETime outside) const {
    ETime time = begin.GetDate() + timeOfDay;
    if (time < begin) time = time + ETime(ETime::kDay);
    return time < end ? time : outside;
}

const TradingDay& TradingDays::Find(ETime time) {
    if (time >= m_day.begin && time < m_day.next) return m_day;
    if (!m_read) m_read = m_hours();
    SessionInfo& sessions = *m_read;
    sessions.Seek(time, false);
    const auto step = [&](void (SessionInfo::*direction)()) { // false at the calendar's end, where stepping stands still
        const ETime open = sessions.GetOpen();
        (sessions.*direction)();
        return sessions.GetOpen() != open;
    };
    while (step(&SessionInfo::StepForward) && sessions.GetOpen() <= time) {}
    if (sessions.GetOpen() > time) step(&SessionInfo::StepBack);

    const ETime date = sessions.GetTradingDay();
    while (step(&SessionInfo::StepBack) && sessions.GetTradingDay() == date) {}
    if (sessions.GetTradingDay() != date) step(&SessionInfo::StepForward);
    m_day = {.date = date, .begin = sessions.GetOpen()};
    do {
        const ETime open = sessions.GetOpen(), close = sessions.GetClose();
        m_day.end = std::max(m_day.end, close);
        if (!(sessions.GetInfo() & 1)) continue;
        if (m_day.open == ETime()) m_day.open = open;
        m_day.close = std::max(m_day.close, close);
    } while (step(&SessionInfo::StepForward) && sessions.GetTradingDay() == date);
    m_day.next = sessions.GetTradingDay() == date ? ETime::MaxValue() : sessions.GetOpen();
    if (m_day.open == ETime()) {
        m_day.open = m_day.begin;
        m_day.close = m_day.end;
    }
    return m_day;
}
