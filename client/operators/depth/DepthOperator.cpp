#include "client/operators/depth/DepthOperator.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "client/operators/SessionServices.h"
#include "platform/core/include/Text.h"

#include <cstring>

bool DepthOperator::Parse(const OpRequest& request) {
    m_request = request;
    m_symbol = m_session.GetEASymbol(request.GetSymbol(), nullptr, this);
    AskByShortName(m_symbol);
    return true;
}

int DepthOperator::Compare(const Operator& other) const { return std::strcmp(other.GetRequest().GetSymbol(), m_request.GetSymbol()); }

void DepthOperator::ReplayBook() {
    const DispatchGuard guard(*this);
    NotifySets(LevelII::kBook, 0, 0, 0);
    NotifySets(LevelII::kState, 0, 0, 0);
}

std::string DepthOperator::SymbolTitle() const {
    std::string title;
    if (m_symbol && m_session.GetSymbolTitle(m_symbol, title)) return title;
    return m_request.GetSymbol() + std::string(m_notFound ? " (Not Found!)" : " (Looking up..)");
}

std::string DepthOperator::GetExpr(bool regionalPrefix) const {
    std::string text;
    return m_symbol && m_session.GetSymbolExpr(m_symbol, text, regionalPrefix) ? text : m_request.GetSymbol();
}

std::string DepthOperator::TimeText(ETime time, int second) const {
    constexpr ETime kHalfDay = ETime::kDay / 2;
    const ETime shown = ToDisplayTime(time);
    int year, month, day, hours, minutes, seconds;
    shown.GetYMD(year, month, day);
    shown.GetHMS(hours, minutes, seconds);
    if (time + kHalfDay >= m_session.GetServerETime()) return Format("%02d:%02d:%02d", hours, minutes, second);
    // A date alone has no zone.
    if (GetTimeZoneShift(time) && time == ETime(time.GetDate()) && month == 1 && day == 1) hours = minutes = 0;
    return Format("%02d/%02d %02d:%02d", month, day, hours, minutes);
}
