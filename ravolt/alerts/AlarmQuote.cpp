#include "ravolt/alerts/AlarmQuote.h"

#include "client/include/ArkwellClient.h"
#include "client/include/QuoteAge.h"
#include "ravolt/quotes/SplitSince.h"

#include <algorithm>

constexpr int kLongestText = 1024;

AlarmQuote::AlarmQuote(const std::string& symbol, std::function<void()> changed)
    : m_set(pArkwellClient->CreateSnapshotSet(symbol.c_str())), m_changed(std::move(changed)) {
    if (!m_set) return;
    m_set->Init();
    if (m_changed) m_set->SetSink(this); // only now, so that nothing is told before the owner has this object
}

AlarmQuote::~AlarmQuote() {
    if (m_set) pArkwellClient->DeleteSnapshotSet(m_set);
}

bool AlarmQuote::IsKnown() const { return m_set->GetSymbolStatus() == SymbolStatus::Known && !m_set->IsRequestPending(); }
bool AlarmQuote::IsNotFound() const { return m_set->GetSymbolStatus() == SymbolStatus::NotFound; }

std::string AlarmQuote::Expression() const {
    char text[kLongestText] = "";
    m_set->GetExpr(text, sizeof text, true, nullptr);
    return text;
}

std::string AlarmQuote::Title() const {
    char text[kLongestText] = "";
    m_set->GetTitle(text, sizeof text);
    return text;
}

// Also from outside the session, in today's shares. Where the book has moved on since the last trade, the next one will be within it.
std::optional<double> AlarmQuote::NewestPrice() const {
    const auto known = [&](int16_t field) {
        double value;
        return m_set->GetDouble(field, &value) ? std::optional(InNewShares(value, Expression(), *m_set, field)) : std::nullopt;
    };
    const auto time = [&](int16_t field) {
        uint32_t value;
        return m_set->GetDWord(field, &value) ? value : 0;
    };
    const auto traded = known(Snap::ExtendedLast), last = traded ? traded : known(Snap::Last);
    const auto bid = known(Snap::BestBid), ask = known(Snap::BestAsk);
    const bool isInBook =
        last && bid && ask && 0 < *bid && *bid <= *ask && std::min(time(Snap::BidTime), time(Snap::AskTime)) > time(Snap::TradeTime);
    return isInBook ? std::clamp(*last, *bid, *ask) : last;
}

// An alert that is set between two sessions waits for the next one, which begins where the market stands now, and counts from zero.
std::optional<double> AlarmQuote::Present(int16_t field) const {
    const std::string symbol = Expression();
    uint32_t isOpen;
    const bool isBetween = IsFromEarlierDay(*m_set, Snap::Last) || (m_set->GetDWord(Snap::IsOpen, &isOpen) && !isOpen);
    const auto price = isBetween ? NewestPrice() : std::nullopt;
    const bool isRead = field == Snap::PreviousClose && !m_set->IsClearedDown(field); // by alerts, also before the open
    if (!price || isRead) return ValueInNewShares(symbol, *m_set, field);
    if (field == Snap::ExtendedLast) return price;
    const double newForOld = InNewShares(1, symbol, *m_set, Snap::Last); // on a split's morning the quote still counts old shares
    const auto value = ValueAfterOpening(*m_set, field, *price / newForOld);
    return value ? std::optional(InNewShares(*value, symbol, *m_set, field)) : value;
}

std::optional<double> AlarmQuote::Shown(int16_t field) const { return ValueInNewShares(Expression(), *m_set, field); }

void AlarmQuote::OnUpdate(SnapshotSet*, uint8_t, const uint8_t*) {
    const auto changed = m_changed; // it may delete this object
    changed();
}
