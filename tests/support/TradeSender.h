// The sending side of a live trade stream, as a remote server has it.
#pragma once
#include "client/transport/TradeCompression.h"

#include <utility>

class TradeSender {
public:
    TradeSender(uint32_t streamId, ServerKey key, const ETrade& first) {
        m_stream.streamId = streamId;
        m_stream.serverKey = key;
        m_stream.trade = first;
    }
    std::vector<uint8_t> Begin() const { // body of the message that opens the stream
        BitWriter out;
        m_stream.SaveState(out);
        return out.Release();
    }
    std::vector<uint8_t> Next(const ETrade& trade) { // body of an update
        const ETrade last = std::exchange(m_stream.trade, trade);
        BitWriter out;
        out.VarBits(m_stream.streamId);
        const int64_t step = (int64_t(trade.dwTime) - last.dwTime) * 60 + trade.ySeconds - last.ySeconds;
        out.Bit(step != 0);
        if (step) WriteTimeStep(out, int32_t(step));
        const int64_t price = int64_t(trade.lPrice) - last.lPrice;
        out.Bit(price != 0);
        if (price) {
            out.Bit(price < 0);
            m_stream.dicts[kDictPriceSteps].WriteValue(out, uint32_t(price < 0 ? -price : price));
        }
        Write(out, kDictFlags, trade.wFlags, last.wFlags);
        Write(out, kDictSizes, trade.dwSize, last.dwSize);
        Write(out, kDictExchanges, trade.dwCoExg, last.dwCoExg);
        Write(out, kDictIndicators, trade.dwIndcs_Container, last.dwIndcs_Container);
        out.Bit(trade.yPriceType != last.yPriceType);
        if (trade.yPriceType != last.yPriceType) out.VarBits(trade.yPriceType);
        return out.Release();
    }

private:
    void Write(BitWriter& out, TradeDictKind kind, uint32_t value, uint32_t last) {
        out.Bit(value != last);
        if (value != last) m_stream.dicts[kind].WriteValue(out, value);
    }
    ETradeMsgCompress m_stream;
};
