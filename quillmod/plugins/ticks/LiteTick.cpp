#include "quillmod/plugins/ticks/LiteTick.h"

#include "quillmod/history/InternalTic.h"
#include "quillmod/include/IQuote.h"

#include <algorithm>

LiteTick::LiteTick(const ITic& source) : m_time(source.GetTime()) {
    const auto take = [&](int isSet, Flag flag) { m_flags |= isSet ? uint32_t(flag) : 0; };
    const auto exchange = [&](void (ITic::*get)(char*, int) const) {
        char text[sizeof(Exchange) + 1] = {}; // the source ends its text within the buffer
        (source.*get)(text, sizeof text);
        return Exchange{text[0], text[1], text[2], text[3]};
    };
    take(source.TestFlag8(), kFlag8);
    take(source.TestFlag9(), kFlag9);
    take(source.HasTypeBits(), kTypeBits);
    take(source.IsTrade(), kTrade);
    if (IsTrade()) {
        take(source.IsFormT(), kFormT);
        m_price = source.GetPrice();
        m_size = source.GetTradeSize();
        m_totalVolume = source.GetTotalVolume();
        m_exchange = exchange(&ITic::GetTradeExchg);
        return;
    }
    take(source.TestFlag12(), kFlag12);
    take(source.TestFlag13(), kFlag13);
    take(source.TestFlag24(), kFlag24);
    take(source.TestFlag25(), kFlag25);
    m_price = source.GetBid();
    m_size = source.GetBidSize();
    m_exchange = exchange(&ITic::GetBidExchg);
    m_ask = source.GetAsk();
    m_askSize = source.GetAskSize();
    m_askExchange = exchange(&ITic::GetAskExchg);
}

std::optional<LiteTick> LiteTick::FromQuote(const IQuote& quote) {
    CInternalTic whole;
    if (!whole.BuildFromQuote(&quote)) return {};
    LiteTick tick(whole);
    quote.GetLong(IQuote::FIELD_SECOND_TIME, tick.m_time); // of the update, also when a side tells none of its own
    return tick;
}

void LiteTick::Copy(const Exchange& exchange, char* buffer, int length) {
    std::copy_n(exchange.begin(), std::clamp(length, 0, int(exchange.size())), buffer);
    if (length > int(exchange.size())) buffer[exchange.size()] = 0;
}
