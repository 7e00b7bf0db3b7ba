#include "client/operators/Operator.h"

#include "ECommon/Globals.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/QuoteValues.h"
#include "client/operators/SessionServices.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"

#include <algorithm>

Operator::Operator(uint16_t type, SessionServices& session)
    : m_type(type), m_session(session), m_manager(session.GetOperatorMgr()), m_id(m_manager.AddId(this)),
      m_request(session.GetServerETime()) {
    if (m_type < Globals().m_arrOperatorCounts.size()) ++Globals().m_arrOperatorCounts[m_type];
}

Operator::~Operator() {
    if (m_type < Globals().m_arrOperatorCounts.size()) --Globals().m_arrOperatorCounts[m_type];
    m_session.ForgetOperator(m_id);
    m_manager.RemoveId(m_id);
}

void Operator::Dump(std::string& text) const {
    text += Format("%s %s;%syQueuedForDeletion=%d   %s;yDeleted=%d;yDispatching=%d;", m_request.GetExpression(), OpTypeName(m_type),
                   m_request.ToString(), yQueuedForDeletion, GetClassName(), yDeleted, yDispatching);
    if (m_deleteTimer.IsActive()) text += Format("Times out in %d msec", m_deleteTimer.Remaining(ClockMs()));
}

bool Operator::Parse(const OpRequest& request) {
    m_request = request;
    return true;
}

std::string Operator::GetShortText() const { return m_request.GetExpression(); }

void Operator::OnUserAttached(int) { m_deleteTimer.Stop(); }

void Operator::OnUserDetached(int left) {
    if (left > 0) return;
    m_deleteTimer.Start(1);
    OnTimer(0); // counts as expired
}

int Operator::Compare(const Operator& other) const { return m_id < other.m_id ? -1 : m_id > other.m_id; }

bool Operator::AskByShortName(SymbolHandle symbol) {
    std::string text;
    if (!IsOptionName(m_request.GetSymbol()) || !m_session.GetSymbolText(symbol, text)) return false;
    const std::string typed = DataManagerSymbol(m_request.GetSymbol());
    m_request.SetSymbol(text.c_str());
    return DataManagerSymbol(text.c_str()) != typed;
}

void Operator::StartKeepAlive(Param switchParameter, Param secondsParameter) {
    if (m_session.GetParam(switchParameter))
        m_deleteTimer.Start(uint32_t(m_session.GetParam(secondsParameter) * 1000));
    else
        Operator::OnUserDetached(0);
}

void ExpireOnTimer(Operator& op, ETimer& deleteTimer, uint32_t clock) {
    if (deleteTimer.IsActive() && deleteTimer.IsExpired(clock, true)) op.GetManager().DeleteOperator(&op);
}

bool IsServiceLost(uint8_t lostServices) {
    const CGlobals& globals = Globals();
    return !globals.m_LogonSettings.UseZentrik || (lostServices & globals.m_byFeedMask) == globals.m_byFeedMask;
}

void SharedOnSecondFlag(Operator& op, const ETimer& deleteTimer, uint8_t lostServices) {
    if (IsServiceLost(lostServices) && deleteTimer.IsActive()) op.GetManager().DeleteOperator(&op);
}
