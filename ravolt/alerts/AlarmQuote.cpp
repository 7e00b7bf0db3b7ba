#include "ravolt/alerts/AlarmQuote.h"

#include "client/include/ArkwellClient.h"
#include "client/include/QuoteAge.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/quotes/SplitSince.h"

namespace {
enum SymbolStatus { kKnown = 0, kNotFound = 2 };
constexpr int kLongestText = 1024;
} // namespace

AlarmQuote::AlarmQuote(const std::string& symbol, std::function<void()> changed)
    : m_set(pArkwellClient->CreateSnapshotSet(symbol.c_str())), m_changed(std::move(changed)) {
    if (!m_set) return;
    m_set->Init();
    if (m_changed) m_set->SetSink(this); // only now, so that nothing is told before the owner has this object
}

AlarmQuote::~AlarmQuote() {
    if (m_set) pArkwellClient->DeleteSnapshotSet(m_set);
}

bool AlarmQuote::IsKnown() const { return m_set->GetSymbolStatus() == kKnown && !m_set->IsRequestPending(); }
bool AlarmQuote::IsNotFound() const { return m_set->GetSymbolStatus() == kNotFound; }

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

// Before a day's first trade the last price is still yesterday's. What was traded or offered since then is nearer to the next one.
std::optional<double> AlarmQuote::PriceBeforeOpen() const {
    const auto todays = [&](int16_t field) { // in today's shares
        return IsFromEarlierDay(*m_set, field) ? std::nullopt : m_set->GetExactValue(field);
    };
    if (const auto traded = todays(Snap::ExtendedLast)) return traded;
    const auto bid = todays(Snap::BestBid), ask = todays(Snap::BestAsk);
    return bid && ask && *bid > 0 && *ask > 0 ? std::optional((*bid + *ask) / 2) : std::nullopt;
}

std::optional<double> AlarmQuote::Present(int16_t field) const {
    if (field == Snap::Last && IsFromEarlierDay(*m_set, field))
        if (const auto price = PriceBeforeOpen()) return price;
    const bool beginsAnew = FindQuoteField(field).format == FieldFormat::Count && IsFromEarlierDay(*m_set, field);
    return beginsAnew ? std::optional(0.0) : ValueInNewShares(Expression(), *m_set, field);
}

void AlarmQuote::OnUpdate(SnapshotSet*, uint8_t, const uint8_t*) {
    const auto changed = m_changed; // it may delete this object
    changed();
}
