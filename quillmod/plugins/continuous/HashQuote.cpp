#include "quillmod/plugins/continuous/HashQuote.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <utility>

namespace {

using Values = CHashQuote::SettlementValues;

constexpr struct OwnField {
    IQuote::EFIELD field, source; // the second one: in the update that brings a settlement
    double Values::*value;
} kOwnFields[] = {
    {IQuote::FIELD_TRADE, IQuote::FIELD_SETTLEMENT, &Values::settlement},
    {IQuote::FIELD_LAST, IQuote::FIELD_SETTLEMENT, &Values::settlement},
    {IQuote::FIELD_CLOSE, IQuote::FIELD_SETTLEMENT, &Values::settlement},
    {IQuote::FIELD_OPEN, IQuote::FIELD_OPEN, &Values::open},
    {IQuote::FIELD_HIGH, IQuote::FIELD_HIGH, &Values::high},
    {IQuote::FIELD_LOW, IQuote::FIELD_LOW, &Values::low},
    {IQuote::FIELD_TOTAL_VOLUME, IQuote::FIELD_TOTAL_VOLUME, &Values::volume},
    {IQuote::FIELD_OPEN_INTEREST, IQuote::FIELD_OPEN_INTEREST, &Values::openInterest},
};
constexpr int32_t kPassedFields[] = {IQuote::FIELD_BASE_CODE, IQuote::FIELD_CATEGORY,        IQuote::FIELD_SUBCATEGORY,
                                     IQuote::FIELD_EXCHANGE,  IQuote::FIELD_DESCRIPTION,     IQuote::FIELD_UNIT_VALUE,
                                     IQuote::FIELD_CUSIP,     IQuote::FIELD_SPEC_DESCRIPTION};
constexpr int kPriceTypes = 6, kVolumeTypes = 38;
constexpr int kSettlementQualifier = 69;

const OwnField* FindOwn(IQuote::EFIELD field) {
    const auto found = std::ranges::find(kOwnFields, field, &OwnField::field);
    return found == std::end(kOwnFields) ? nullptr : found;
}
bool IsPassed(IQuote::EFIELD field) { return std::ranges::count(kPassedFields, int32_t(field)); }
bool UsesQualifierSettlement(std::string_view exchange) { return !CompareNoCase(exchange, "MEFV") || !CompareNoCase(exchange, "MX"); }

} // namespace

bool CHashQuote::Start() {
    m_flags = 1;
    m_snapshot = false;
    return SubscribeInner(m_symbol.substr(1));
}

void CHashQuote::Close() {
    ForwardingQuote::Close();
    if (m_days) m_manager.UnsubscribeBars(std::exchange(m_days, nullptr), this);
}

int CHashQuote::GetFieldTypes(EFIELD field) const {
    if (!FindOwn(field)) return ForwardingQuote::GetFieldTypes(field);
    return IsPriceField(field) ? kPriceTypes : kVolumeTypes;
}

int CHashQuote::GetBool(EFIELD field) const { return FindOwn(field) || IsPassed(field); }
int CHashQuote::GetRecordId(EFIELD field, CID::Id& out) const {
    return IsPassed(field) ? ForwardingQuote::GetRecordId(field, out) : Nothing(out);
}
int CHashQuote::GetChar(EFIELD field, char& out) const { return IsPassed(field) && ForwardingQuote::GetChar(field, out); }

int CHashQuote::GetLong(EFIELD field, int32_t& out) const {
    if (IsPassed(field)) return ForwardingQuote::GetLong(field, out);
    double value = 0;
    if (!IsVolumeField(field) || !GetDouble(field, value)) return Nothing(out);
    out = ToCoord(value);
    return 1;
}

int CHashQuote::GetDouble(EFIELD field, double& out) const {
    if (IsPassed(field)) return ForwardingQuote::GetDouble(field, out);
    const OwnField* const own = FindOwn(field);
    if (!own || !m_settlement) return Nothing(out);
    out = *m_settlement.*own->value;
    return 1;
}

int CHashQuote::GetString(EFIELD field, char* buffer, int size) const {
    if (IsPassed(field)) return ForwardingQuote::GetString(field, buffer, size);
    double value = 0;
    if (!buffer || size <= 0 || !GetDouble(field, value)) return 0;
    CopyText(IsVolumeField(field) ? Format("%d", ToCoord(value)) : Format("%g", value), buffer, size);
    return 1;
}

int CHashQuote::HasFieldChanged(EFIELD field) const {
    return FindOwn(field) ? m_tellsBackFill : IsPassed(field) && ForwardingQuote::HasFieldChanged(field);
}

void CHashQuote::OnInnerUpdate() {
    const IQuote& quote = *GetInner();
    char status = 0;
    if (quote.GetChar(FIELD_STATUS, status) && status & kSessionOpen) m_sessionSeenOpen = true;
    if (!m_days) SubscribeDays();
    if (IsSettlementUpdate(quote)) {
        Values values;
        for (const OwnField& own : kOwnFields) quote.GetDouble(own.source, values.*own.value);
        m_settlement = values;
    }
    TellUpdate();
}

void CHashQuote::SubscribeDays() {
    constexpr int kDays = 4;
    BarSubscriptionOptions options;
    options.SetBarCount(kDays).SetRealTime(0).SetSessionFilter(0);
    m_days = m_manager.SubscribeBars(m_symbol.c_str() + 1, IBar::kDaily, this, &options);
}

bool CHashQuote::IsSettlementUpdate(const IQuote& quote) {
    int32_t status = 0;
    switch (m_signal) {
    case Signal::Unknown: {
        constexpr size_t kLongestExchange = 4;
        std::string exchange = TextOf(quote, FIELD_EXCHANGE);
        if (exchange.empty()) exchange = TextOf(quote, FIELD_TRADE_EXCHANGE);
        if (exchange.empty()) return false;
        m_signal = UsesQualifierSettlement(exchange.substr(0, kLongestExchange)) ? Signal::Qualifier : Signal::StatusFlag;
        m_wasSettled = !quote.GetLong(FIELD_STATUS, status) || status & kSettlementPresent;
        return false;
    }
    case Signal::Qualifier:
        return quote.GetBool(FIELD_TRADE_CHANGED) && quote.HasFieldChanged(FIELD_LAST_CODE)
               && Quillmod::HasQualifier(kSettlementQualifier, TextOf(quote, FIELD_LAST_CODE).c_str());
    case Signal::StatusFlag: {
        if (!quote.HasFieldChanged(FIELD_STATUS) || !quote.GetLong(FIELD_STATUS, status)) return false;
        const bool settled = status & kSettlementPresent;
        return !std::exchange(m_wasSettled, settled) && settled;
    }
    }
    return false;
}

void CHashQuote::OnBackFillComplete(IBarSet* days) {
    IAutoLock lock(this);
    if (m_settlement) return;
    const int running = m_sessionSeenOpen ? 1 : 0; // the last bar is then not settled yet
    if (const IBar* const day = days->GetBar(days->GetCount() - 1 - running))
        m_settlement = Values{day->GetOpen(), day->GetHigh(), day->GetLow(), day->GetLast(), day->GetFullVolume(), day->GetOpenInterest()};
    m_tellsBackFill = true;
    TellUpdate();
    m_tellsBackFill = false;
}
