#include "client/operators/ticks/TicReader.h"

#include "client/operators/CustomPriceTypeOperator.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/Symbology.h"

#include <algorithm>

uint32_t TicReader::GetExchange(const ITic& tic, ExchangeText text) {
    char name[8] = {};
    (tic.*text)(name, sizeof name);
    if (!*name) return 0;
    const auto known = m_exchanges.find(std::string_view(name));
    if (known != m_exchanges.end()) return known->second;
    return m_exchanges[name] = Symbology::EnsureExchangePresence(name, 255, 255);
}

ETrade TicReader::Make(const ITic& tic, int flags, double price, int32_t size, ExchangeText exchange) {
    ETrade record;
    bool odd = false;
    const ETime time = UtcToMarket(tic.GetTime(), &odd);
    record.SetETime(time, odd);
    record.yPriceType = m_priceType;
    record.wFlags =
        uint16_t(flags | (tic.GetCIDType() & CID::kDelete ? kTradeCancel : 0) | (tic.GetCIDType() & CID::kInsert ? kTradeInsert : 0));
    record.dwCoExg = GetExchange(tic, exchange);
    record.lPrice = DoubleToPrice(price, m_priceType);
    record.dwSize = uint32_t(std::max(size, 0));
    return record;
}

void TicReader::Read(const ITic& tic, std::vector<ETrade>& out) {
    if (tic.IsQuote()) {
        if (tic.GetBid() != 0) {
            m_bid = tic.GetBid();
            out.push_back(Make(tic, kTradeBid | kTradeBest, m_bid, tic.GetBidSize(), &ITic::GetBidExchg));
        }
        if (tic.GetAsk() != 0) {
            m_ask = tic.GetAsk();
            out.push_back(Make(tic, kTradeAsk | kTradeBest, m_ask, tic.GetAskSize(), &ITic::GetAskExchg));
        }
        return;
    }
    const double price = tic.GetPrice();
    int flags = kTradeVolume | (tic.IsFormT() ? kTradeExtended : kTradeLast);
    if (m_bid != 0 && price <= m_bid) flags |= kTradeAtBid;
    if (m_ask != 0 && price >= m_ask) flags |= kTradeAtAsk;
    out.push_back(Make(tic, flags, price, tic.GetTradeSize(), &ITic::GetTradeExchg));
    if (tic.IsFormT()) out.back().dwIndcs_Container = kExtHoursIndicator;
}
