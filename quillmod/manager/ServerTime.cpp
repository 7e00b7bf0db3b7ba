#include "quillmod/manager/ServerTime.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/manager/InternalManager.h"

#include <utility>

void ZtTime::Detach() {
    Unsubscribe();
    m_manager = nullptr;
}

void ZtTime::SetEnabled(int on) {
    if (!on == !m_enabled) return;
    if (!on) Unsubscribe(); // does nothing once the clock is off
    m_enabled = on;
    if (on) Subscribe();
}

void ZtTime::Subscribe() {
    if (m_enabled && !m_quote && m_manager) m_quote = m_manager->SubscribeQuote("$TIME", this, 1);
}

void ZtTime::Unsubscribe() {
    if (m_enabled && m_quote && m_manager) m_manager->UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
}

int32_t ZtTime::GetServerTime() const { return SaturateTime(Now() + (m_enabled ? m_ahead.load() : 0)); }

void ZtTime::OnQuoteUpdate(IQuote*) {
    // The quote carries the time in two prices, since one would lose digits on its way.
    double thousands, rest;
    if (!m_quote || !m_quote->GetDouble(IQuote::FIELD_LAST, thousands) || !m_quote->GetDouble(IQuote::FIELD_NET_CHANGE, rest)) return;
    const int32_t reported = ToInt32(thousands * 1000 + rest);
    if (reported <= 0) return;
    const int64_t ahead = reported - Now();
    // A report that lies behind the estimate came late: the clock never goes back for it.
    if (m_synchronised && ahead < m_ahead) return;
    m_ahead = SaturateTime(ahead);
    m_synchronised = true;
}
