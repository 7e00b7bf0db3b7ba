#include "quillmod/plugins/continuous/ServerCCQuote.h"

#include "platform/core/include/Text.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/quotes/QuoteMgr.h"

namespace {

constexpr auto kExpirationTime = IQuote::FIELD_FORWARD_TIME;
constexpr int kRollGrace = 10, kAskAgainAfter = 60; // seconds

} // namespace

ServerRollRule ServerRollRule::Of(std::string_view symbol) {
    std::vector<std::string> tokens;
    SplitTokens(symbol, tokens, ";");
    for (size_t i = 1; i < tokens.size(); ++i) {
        if (tokens[i].find_first_of("eE") != std::string::npos) return {Before::Expiration, ParseInt(tokens[i])};
        if (tokens[i].find_first_of("mM") != std::string::npos) return {Before::ExpirationMonth, ParseInt(tokens[i])};
    }
    return {};
}

int64_t ServerRollRule::RollTime(int32_t expiration, int32_t zoneMinutes) const {
    int64_t back = days;
    if (before == Before::ExpirationMonth) back += EpochSecondsToYyyymmdd(SaturateTime(expiration + int64_t(zoneMinutes) * 60)) % 100 - 1;
    return expiration - back * kSecondsPerDay;
}

bool CServerCCQuote::Start() {
    if (!CQuoteMgr::FitsInCommand(m_symbol)) {
        TellErrorSoon(kErrorUnknownSymbol);
        return true;
    }
    m_manager.AddStatusListener(this, false);
    RequestTranslation();
    return true;
}

void CServerCCQuote::Close() {
    if (IsClosed()) return;
    m_rollTimer.Stop();
    m_manager.RemoveStatusListener(this);
    m_manager.CancelOptionCommand(this);
    ForwardingQuote::Close();
}

void CServerCCQuote::RequestTranslation() {
    m_asking = true;
    m_manager.SendOptionCommand(m_symbol.c_str(), this);
}

// A question that was asked without a connection, or lost with one, is not answered.
void CServerCCQuote::OnFeedConnected(IFeed* feed, int) {
    if (m_asking && feed->GetFeedKind() == kFeedQuotes) RequestTranslation();
}

void CServerCCQuote::OnSymbolTranslated(const char* symbol, const char* translation) {
    if (m_symbol != symbol || IsClosed()) return;
    IAutoLock lock(this);
    const bool asked = std::exchange(m_asking, false);
    if (*translation && translation != GetContract()) {
        m_expiration = 0;
        CheckRollAt(0);
        if (!Follow(translation, RouteOf(Serves(translation)))) TellError(kErrorNoData);
    } else if (!GetContract().empty()) {
        if (asked) CheckRollAt(std::max<int64_t>(m_rollCheck, m_manager.GetServerTime()) + kAskAgainAfter);
    } else if (asked) {
        TellError(kErrorUnknownSymbol);
    }
}

void CServerCCQuote::TakeExpiration(int32_t expiration) {
    m_expiration = expiration;
    int32_t zoneMinutes = 0, noSummerTime = 0;
    m_manager.GetMarketInfo()->GetSymbolExchangeOffsets(GetContract().c_str(), zoneMinutes, noSummerTime);
    const int64_t roll = ServerRollRule::Of(m_symbol).RollTime(expiration, zoneMinutes), now = m_manager.GetServerTime();
    const int64_t next = roll < now ? expiration : roll; // the service may stay with it on purpose, but not beyond its end
    CheckRollAt(next < now ? now + kAskAgainAfter : next + kRollGrace);
}

void CServerCCQuote::CheckRollAt(int64_t time) {
    m_rollCheck = time;
    m_rollTimer.Stop();
    if (time && !m_snapshot) m_rollTimer.Start(SaturateTime(time - m_manager.GetServerTime() + 1));
}

void CServerCCQuote::OnRollTime() {
    if (!m_asking) RequestTranslation();
}

void CServerCCQuote::OnInnerUpdate() {
    int32_t expiration = 0, time = 0;
    if (GetLong(kExpirationTime, expiration) && expiration != m_expiration) TakeExpiration(expiration);
    if (!GetLong(FIELD_RECORD_TIME, time)) return;
    if (!m_rollCheck || time <= m_rollCheck)
        TellUpdate();
    else if (!m_asking)
        RequestTranslation();
}
