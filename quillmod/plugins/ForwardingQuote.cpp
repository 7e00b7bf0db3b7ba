#include "quillmod/plugins/ForwardingQuote.h"

#include "quillmod/quotes/QuoteMgr.h"

#include <utility>

ForwardingQuote::ForwardingQuote(ManagerServices& manager, std::string symbol)
    : IQuote(manager.IsSingleThreaded()), m_manager(manager), m_symbol(std::move(symbol)) {}

void ForwardingQuote::AddListener(IQuoteListener* listener, int flags, bool snapshot) {
    m_listeners.Add(listener);
    m_flags = flags;
    m_snapshot = snapshot;
}

void ForwardingQuote::Close() {
    m_closed = true;
    m_errorTimer.Stop();
    ReleaseInner();
}

void ForwardingQuote::FormatPrice(double value, char* buffer, int size) const {
    if (m_inner) m_inner->FormatPrice(value, buffer, size);
}

int ForwardingQuote::FormatValue(EFIELD field, double value, char* buffer, int size) const {
    return m_inner ? m_inner->FormatValue(field, value, buffer, size) : 0;
}

bool ForwardingQuote::SubscribeInner(const std::string& symbol, Route route) {
    const auto ask = [&](auto& source) -> IQuote* {
        return m_snapshot ? source.SnapQuote(symbol.c_str(), this, m_flags) : source.SubscribeQuote(symbol.c_str(), this, m_flags);
    };
    CQuoteMgr* const feed = m_manager.GetQuoteMgr();
    if (m_closed || !feed) return false;
    m_subscribing = true;
    m_inner = route == Route::Feed ? ask(*feed) : ask(m_manager);
    m_subscribing = false;
    if (m_closed) ReleaseInner(); // by a listener, inside the call
    return m_inner;
}

void ForwardingQuote::ReleaseInner() {
    if (m_inner && !m_subscribing) m_manager.UnsubscribeQuote(std::exchange(m_inner, nullptr), this);
}

void ForwardingQuote::OnQuoteUpdate(IQuote* quote) {
    IAutoLock lock(this);
    if (m_subscribing) m_inner = quote; // another plug-in may answer inside the call
    if (quote == m_inner && !m_closed) OnInnerUpdate();
}

void ForwardingQuote::TellUpdate() {
    m_listeners.ForEach([this](IQuoteListener* listener) {
        if (!m_closed) listener->OnQuoteUpdate(this);
    });
}

void ForwardingQuote::TellError(int code) {
    m_listeners.ForEach([&](IQuoteListener* listener) {
        if (!m_closed) listener->OnQuoteError(this, code);
    });
}

void ForwardingQuote::TellErrorSoon(int code) {
    m_errorToTell = code;
    if (!m_closed) m_errorTimer.Start();
}

std::string TextOf(const IQuote& quote, IQuote::EFIELD field) {
    char text[260] = {};
    return quote.GetString(field, text, sizeof text - 1) ? text : "";
}
