#include "client/bridge/QSubscriber.h"

#include "client/bridge/MyListenerBase.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"

#include "ECommon/GUtil.h"
#include "platform/core/include/Text.h"

#include <algorithm>

std::string QSubscriber::Dump(const OperatorMgr& operators) const {
    const char* symbol = TheRefData().serverKeys.GetSymbol(m_eaServerSymbol);
    return Format("m_szCreationEvent = %s\n", m_szCreationEvent) + Format("m_pMyQuoteListener=%08X\r\n", uintptr_t(m_pMyQuoteListener))
           + Format("m_hUpdate=%d\r\n", m_hUpdate) + Format("m_yDelayedInverted=%d\r\n", m_yDelayedInverted)
           + Format("m_eaServerSymbol=[EAtom %08X, '%s']\r\n", m_eaServerSymbol,
                    symbol ? Symbology::InternalSymbolToUserSymbol(symbol) : "null")
           + GUtil::IndentBraces("m_pOperator={" + operators.DescribeOperator(m_pOperator) + "}\r\n")
           + Format("m_bOperatorExpectsTics=%d\r\n", m_bOperatorExpectsTics);
}

void QSubscriberArray::Add(std::unique_ptr<QSubscriber> subscriber) {
    const CSingleLock lock(m_section);
    if (!m_owner.GetServerKey()) m_owner.SetServerKey(subscriber->m_eaServerSymbol);
    m_subscribers.push_back(std::move(subscriber));
}

bool QSubscriberArray::AddUnique(std::unique_ptr<QSubscriber> subscriber) {
    const CSingleLock lock(m_section);
    const auto sameOperator = [&](const auto& waiting) { return waiting->m_pOperator == subscriber->m_pOperator; };
    if (std::ranges::any_of(m_subscribers, sameOperator)) return false;
    Add(std::move(subscriber));
    return true;
}

std::unique_ptr<QSubscriber> QSubscriberArray::PopFront() {
    const CSingleLock lock(m_section);
    if (m_subscribers.empty()) return nullptr;
    std::unique_ptr<QSubscriber> first = std::move(m_subscribers.front());
    m_subscribers.pop_front();
    return first;
}

QSubscriber* QSubscriberArray::GetAt(int i) {
    const CSingleLock lock(m_section);
    return i >= 0 && size_t(i) < m_subscribers.size() ? m_subscribers[size_t(i)].get() : nullptr;
}

int QSubscriberArray::GetCount() {
    const CSingleLock lock(m_section);
    return int(m_subscribers.size());
}

void QSubscriberArray::Clear() {
    const CSingleLock lock(m_section);
    m_subscribers.clear();
}
