#include "quillmod/playback/TickPlaybackQuote.h"

#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

namespace {

using Q = IQuote;
constexpr Q::EFIELD kQuoteFields[] = {Q::FIELD_SECOND_TIME,  Q::FIELD_BID_EXCHANGE, Q::FIELD_BID_TIME, Q::FIELD_BID_SIZE, Q::FIELD_BID,
                                      Q::FIELD_ASK_EXCHANGE, Q::FIELD_ASK_TIME,     Q::FIELD_ASK_SIZE, Q::FIELD_ASK};
constexpr Q::EFIELD kTradeFields[] = {Q::FIELD_SECOND_TIME, Q::FIELD_LAST_EXCHANGE, Q::FIELD_TRADE_TIME, Q::FIELD_TRADE_SIZE,
                                      Q::FIELD_TRADE,       Q::FIELD_LAST_TIME,     Q::FIELD_LAST_SIZE,  Q::FIELD_LAST};
constexpr int kPriceType = 2, kTextType = 4, kWholeType = 32;

template <class Value> int Give(const std::optional<Value>& value, Value& out) {
    out = value.value_or(0);
    return value.has_value();
}

} // namespace

TickPlaybackQuote::TickPlaybackQuote(TickPlaybackPlugin& plugin, ManagerServices& manager, const char* symbol)
    : ForwardingQuote(manager, symbol), m_plugin(plugin) {
    m_flags = 1;
}

void TickPlaybackQuote::AddListener(IQuoteListener* listener, bool oneShot) {
    IAutoLock lock(this);
    if (GetListenerCount()) m_notifyTimer.Start(1); // the first listener has missed nothing
    if (!oneShot) std::erase(m_oneShots, listener);
    if (!listener || HasListener(listener)) return;
    if (oneShot) m_oneShots.push_back(listener);

    // The newest listener is told first, and those that stay before those that leave.
    std::vector<IQuoteListener*> order{listener};
    m_listeners.ForEach([&](IQuoteListener* each) { order.push_back(each); });
    std::ranges::stable_partition(order, [&](IQuoteListener* each) { return !std::ranges::count(m_oneShots, each); });
    m_listeners.Clear();
    for (IQuoteListener* each : order) m_listeners.Add(each);
}

void TickPlaybackQuote::RemoveListener(IQuoteListener* listener) {
    IAutoLock lock(this);
    m_listeners.Remove(listener);
    std::erase(m_oneShots, listener);
}

void TickPlaybackQuote::Close() {
    ++m_run;
    m_playing = false;
    m_passTimer.Stop();
    m_notifyTimer.Stop();
    ForwardingQuote::Close();
}

void TickPlaybackQuote::Reset() {
    m_passTimer.Stop();
    m_notifyTimer.Stop();
    IAutoLock lock(this);
    ++m_run;
    m_playing = m_playedAny = m_innerFailed = false;
    m_waited = 0;
    m_values = {};
    m_changed = {FIELD_NONE};
    ReleaseInner();
    m_file = std::make_unique<TickPlaybackFile>(m_plugin.getFileForSymbol(m_symbol));
    if (!m_file->IsOpen()) return;
    const std::string& live = m_file->GetSymbol();
    if (!live.empty()) SubscribeInner(live, RouteOf(m_plugin.CanHandleSymbol(live.c_str())));
    m_passTimer.Start(1);
}

bool TickPlaybackQuote::IsReady() const { return !GetInner() || m_innerFailed || GetInner()->GetBool(FIELD_FULL_SET); }

void TickPlaybackQuote::ApplyQuote(const PlaybackData& record) {
    if (std::abs(record.GetAsk()) > DBL_EPSILON) m_values.ask = record.GetAsk();
    if (std::abs(record.GetBid()) > DBL_EPSILON) m_values.bid = record.GetBid();
    if (record.GetAskSize() > 0) m_values.askSize = record.GetAskSize();
    if (record.GetBidSize() > 0) m_values.bidSize = record.GetBidSize();
    m_values.quoteTime = int32_t(record.GetTime());
    m_values.askExchange = record.GetAskExchg();
    m_values.bidExchange = record.GetBidExchg();
    MarkChanged(kQuoteFields);
}

void TickPlaybackQuote::ApplyTrade(const PlaybackData& record) {
    m_values.last = record.GetPrice();
    m_values.volume = record.GetVolume();
    m_values.tradeTime = int32_t(record.GetTime());
    m_values.tradeExchange = record.GetTradeExchg();
    MarkChanged(kTradeFields);
}

// Every record is told before the next one is applied.
void TickPlaybackQuote::MarkChanged(std::span<const EFIELD> fields) {
    m_changed.assign(fields.begin(), fields.end());
    m_changed.push_back(FIELD_NONE);
}

void TickPlaybackQuote::Notify() {
    IAutoLock lock(this);
    const std::vector<IQuoteListener*> leaving = std::exchange(m_oneShots, {});
    TellUpdate();
    m_changed.assign(1, FIELD_NONE);
    for (IQuoteListener* listener : leaving)
        if (!IsClosed()) m_plugin.UnsubscribeQuote(this, listener);
}

int TickPlaybackQuote::HasFieldChanged(EFIELD field) const { return field != FIELD_NONE && std::ranges::count(m_changed, field); }

int TickPlaybackQuote::GetFieldTypes(EFIELD field) const {
    switch (field) {
    case FIELD_LAST:
    case FIELD_ASK:
    case FIELD_BID: return kPriceType;
    case FIELD_TOTAL_VOLUME:
    case FIELD_ASK_SIZE:
    case FIELD_BID_SIZE:
    case FIELD_SECOND_TIME: return kWholeType;
    case FIELD_EXCHANGE: return kTextType;
    default: return ForwardingQuote::GetFieldTypes(field);
    }
}

int TickPlaybackQuote::GetBool(EFIELD field) const {
    switch (field) {
    case FIELD_TRADE_CHANGED: return HasFieldChanged(FIELD_TRADE);
    case FIELD_IS_QUOTE_UPDATE: return HasFieldChanged(FIELD_BID);
    case FIELD_BID_CHANGED:
    case FIELD_ASK_CHANGED:
    case FIELD_REALTIME:
    case FIELD_ENTITLED: return 1;
    case FIELD_FULL_SET: return IsReady();
    default: return 0;
    }
}

int TickPlaybackQuote::GetLong(EFIELD field, int32_t& out) const {
    const std::optional<int32_t> time = m_values.quoteTime ? m_values.quoteTime : m_values.tradeTime;
    switch (field) {
    case FIELD_RECORD_TIME:
    case FIELD_SECOND_TIME: return Give(time, out);
    case FIELD_BID_TIME:
    case FIELD_ASK_TIME: return Give(m_values.quoteTime, out);
    case FIELD_TRADE_TIME:
    case FIELD_LAST_TIME: return Give(m_values.tradeTime, out);
    case FIELD_RECORD_DATE: return Give(time ? std::optional(*time - *time % kSecondsPerDay) : time, out);
    case FIELD_TRADE_CHANGED:
    case FIELD_IS_QUOTE_UPDATE:
    case FIELD_BID_CHANGED:
    case FIELD_ASK_CHANGED:
    case FIELD_REALTIME: return Give<int32_t>(GetBool(field), out);
    default: break;
    }
    double size = 0;
    return IsVolumeField(field) && GetDouble(field, size) ? Give<int32_t>(ToCoord(size), out) : Nothing(out);
}

int TickPlaybackQuote::GetChar(EFIELD field, char& out) const {
    if (!IsReady()) return 0;
    out = 0;
    return (field == FIELD_BASE_CODE || field == FIELD_CATEGORY || field == FIELD_SUBCATEGORY) && ForwardingQuote::GetChar(field, out);
}

int TickPlaybackQuote::GetString(EFIELD field, char* buffer, int size) const {
    if (!IsReady() || !buffer || size <= 0) return 0;
    const auto give = [&](const std::string& text) {
        CopyText(text, buffer, size);
        return 1;
    };
    switch (field) {
    case FIELD_EXCHANGE:
    case FIELD_SYMBOL: return ForwardingQuote::GetString(field, buffer, size);
    case FIELD_BID_EXCHANGE: return give(m_values.bidExchange);
    case FIELD_ASK_EXCHANGE: return give(m_values.askExchange);
    case FIELD_LAST_EXCHANGE: return give(m_values.tradeExchange);
    default: break;
    }
    *buffer = 0;
    double value = 0;
    return GetDouble(field, value) && FormatValue(field, value, buffer, size);
}

int TickPlaybackQuote::GetDouble(EFIELD field, double& out) const {
    switch (field) {
    case FIELD_TRADE:
    case FIELD_LAST: return Give(m_values.last, out);
    case FIELD_ASK: return Give(m_values.ask, out);
    case FIELD_BID: return Give(m_values.bid, out);
    case FIELD_TRADE_SIZE:
    case FIELD_LAST_SIZE: return Give(m_values.volume, out);
    case FIELD_ASK_SIZE: return Give(m_values.askSize, out);
    case FIELD_BID_SIZE: return Give(m_values.bidSize, out);
    case FIELD_UNIT_VALUE:
    case FIELD_POINT_VALUE: return ForwardingQuote::GetDouble(field, out);
    default: return Nothing(out);
    }
}

void TickPlaybackQuote::FormatPrice(double value, char* buffer, int size) const {
    if (std::isfinite(value))
        ForwardingQuote::FormatPrice(value, buffer, size);
    else
        CopyText("Error", buffer, size);
}

int TickPlaybackQuote::FormatValue(EFIELD field, double value, char* buffer, int size) const {
    if (!buffer || size <= 0) return 0;
    *buffer = 0;
    if (!IsPriceField(field)) return ForwardingQuote::FormatValue(field, value, buffer, size);
    FormatPrice(value, buffer, size);
    return 1;
}
