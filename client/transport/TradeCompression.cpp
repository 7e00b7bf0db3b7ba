#include "client/transport/TradeCompression.h"

#include "platform/core/include/Text.h"

namespace {

constexpr uint32_t kInsertMark = 7;

int64_t Seconds(const ETrade& trade) { return int64_t(trade.dwTime) * 60 + trade.ySeconds; }

void AddSeconds(ETrade& trade, int32_t step) {
    const int64_t seconds = std::max<int64_t>(Seconds(trade) + step, 0);
    trade.dwTime = uint32_t(seconds / 60);
    trade.ySeconds = uint8_t(seconds % 60);
}

// The fields of a whole trade in the order in which both kinds of message begin, price and size apart.
template <class F> void StateFields(ETrade& trade, F&& field) {
    field(trade.dwTime);
    field(trade.ySeconds);
    field(trade.wFlags);
    field(trade.dwIndcs_Container);
    field(trade.yPriceType);
    field(trade.dwCoExg);
    field(trade.lPrice);
    field(trade.dwSize);
}
template <class F> void ArrayFields(ETrade& trade, F&& field) {
    field(trade.dwTime);
    field(trade.ySeconds);
    field(trade.wFlags);
    field(trade.lPrice);
    field(trade.dwSize);
    field(trade.dwIndcs_Container);
    field(trade.dwCoExg);
    field(trade.yPriceType);
}

constexpr uint32_t kStateValues = 11, kArrayValues = 10; // how many a header tells; a later version may have more

} // namespace

void TradeDict::Use(uint32_t i) {
    if (i > 0) std::swap(m_values[i], m_values[i - 1]);
}

void TradeDict::Insert(uint32_t value) {
    if (m_count < m_values.size()) ++m_count;
    m_values[m_count - 1u] = value;
}

uint32_t TradeDict::ReadValue(BitReader& in) {
    const uint32_t i = in.Read(3);
    if (i == kInsertMark) {
        const uint32_t value = in.VarBits();
        Insert(value);
        return value;
    }
    const uint32_t value = m_values[i];
    Use(i);
    return value;
}

void TradeDict::WriteValue(BitWriter& out, uint32_t value) {
    for (uint32_t i = 0; i < m_count; ++i)
        if (m_values[i] == value) {
            Use(i);
            return out.Write(3, i);
        }
    Insert(value);
    out.Write(3, kInsertMark);
    out.VarBits(value);
}

void TradeDict::Load(BitReader& in) {
    m_values = {};
    m_count = uint8_t(in.Read(3));
    const unsigned width = m_count ? in.Read(5) + 1 : 0;
    for (unsigned i = 0; i < m_count; ++i) m_values[i] = in.Read(width);
}

void TradeDict::Save(BitWriter& out) const {
    out.Write(3, m_count);
    if (!m_count) return;
    unsigned width = 1;
    for (unsigned i = 0; i < m_count; ++i) width = std::max(width, BitsNeeded(m_values[i]));
    out.Write(5, width - 1);
    for (unsigned i = 0; i < m_count; ++i) out.Write(width, m_values[i]);
}

// 1 to 7 seconds take three bits; everything else follows the mark 7 with its width, negative steps with their sign.
int32_t ReadTimeStep(BitReader& in) {
    const uint32_t step = in.Read(3);
    if (step < 7) return int32_t(step) + 1;
    const unsigned width = in.Read(5) + 1;
    const uint32_t value = in.Read(width);
    if (!(value >> (width - 1) & 1)) return int32_t(value + 8);
    const unsigned unused = 32 - width;
    return int32_t(value << unused) >> unused;
}

void WriteTimeStep(BitWriter& out, int32_t step) {
    if (step >= 1 && step <= 7) return out.Write(3, uint32_t(step - 1));
    const int32_t value = step < 0 ? step : step - 8;
    const unsigned width = std::min(BitsNeeded(value < 0 ? 0 - uint32_t(value) : uint32_t(value)) + 1, 32u);
    out.Write(3, 7);
    out.Write(5, width - 1);
    out.Write(width, uint32_t(value));
}

bool ETradeMsgCompress::LoadState(BitReader& in) {
    const uint32_t values = in.Read(4);
    streamId = in.VarBits();
    serverKey = in.VarBits();
    priceUnit = in.VarBits();
    sizeUnit = in.VarBits();
    StateFields(trade, [&]<class T>(T& field) { field = T(in.VarBits()); });
    for (uint32_t i = kStateValues; i < values; ++i) in.VarBits();
    for (TradeDict& dict : dicts) dict.Load(in);
    return !in.bad;
}

void ETradeMsgCompress::SaveState(BitWriter& out) const {
    out.Write(4, kStateValues);
    for (const uint32_t value : {streamId, serverKey, priceUnit, sizeUnit}) out.VarBits(value);
    ETrade copy = trade;
    StateFields(copy, [&](auto field) { out.VarBits(uint32_t(field)); });
    for (const TradeDict& dict : dicts) dict.Save(out);
}

bool ETradeMsgCompress::DecodeTrade(BitReader& in) {
    ETrade next = trade;
    const auto changed = [&] { return in.Left() >= 3 && in.Bit(); }; // less can only be the rest of the last byte
    if (changed()) AddSeconds(next, ReadTimeStep(in));
    if (changed()) {
        const bool down = in.Bit();
        const uint32_t step = dicts[kDictPriceSteps].ReadValue(in) * priceUnit;
        next.lPrice = int32_t(uint32_t(next.lPrice) + (down ? 0 - step : step));
    }
    if (changed()) next.wFlags = uint16_t(dicts[kDictFlags].ReadValue(in));
    if (changed()) next.dwSize = dicts[kDictSizes].ReadValue(in) * sizeUnit;
    if (changed()) next.dwCoExg = dicts[kDictExchanges].ReadValue(in);
    if (changed()) next.dwIndcs_Container = dicts[kDictIndicators].ReadValue(in);
    if (changed()) next.yPriceType = uint8_t(in.VarBits());
    if (in.bad) return false;
    trade = next;
    return true;
}

ETradeMsgCompress* ETradeMsgCompressArray::Get(uint32_t id) const {
    const auto found = m_streams.find(id);
    return found == m_streams.end() ? nullptr : found->second.get();
}

std::string ETradeMsgCompressArray::Dump() const {
    std::string arkwell = "\nArkwell...\n", zentrik = "\nZentrik...\n";
    for (const auto& [id, stream] : m_streams) (id & kLocalServiceFlag ? zentrik : arkwell) += Format("  %08X\n", id);
    return arkwell + zentrik;
}

std::vector<uint8_t> EncodeTrades(std::span<const ETrade> trades) {
    BitWriter out;
    out.VarBits(uint32_t(trades.size()));
    if (trades.empty()) return out.Release();

    uint32_t sizeUnit = 100;
    int32_t priceUnit = 16;
    for (const ETrade& trade : trades) {
        if (trade.dwSize % 100) sizeUnit = 1;
        while (trade.lPrice % priceUnit) priceUnit = priceUnit == 16 ? 8 : 1;
    }
    out.VarBits(kArrayValues);
    ETrade last = trades[0];
    ArrayFields(last, [&](auto field) { out.VarBits(uint32_t(field)); });
    out.VarBits(uint32_t(priceUnit));
    out.VarBits(sizeUnit);

    std::array<TradeDict, kDictCount> dicts;
    const auto write = [&](TradeDictKind kind, bool changed, uint32_t value) {
        out.Bit(changed);
        if (changed) dicts[kind].WriteValue(out, value);
    };
    for (const ETrade& trade : trades.subspan(1)) {
        const int32_t step = int32_t(Seconds(trade) - Seconds(last));
        out.Bit(step != 0);
        if (step) WriteTimeStep(out, step);
        const int64_t priceStep = (int64_t(trade.lPrice) - last.lPrice) / priceUnit;
        write(kDictPriceSteps, priceStep != 0, uint32_t(priceStep));
        write(kDictFlags, trade.wFlags != last.wFlags, trade.wFlags);
        write(kDictSizes, trade.dwSize != last.dwSize, trade.dwSize / sizeUnit);
        write(kDictExchanges, trade.dwCoExg != last.dwCoExg, trade.dwCoExg);
        write(kDictIndicators, trade.dwIndcs_Container != last.dwIndcs_Container, trade.dwIndcs_Container);
        last = trade;
    }
    return out.Release();
}

bool DecodeTrades(std::span<const uint8_t> data, std::vector<ETrade>& trades) {
    trades.clear();
    BitReader in(data);
    const uint32_t count = in.VarBits();
    if (count == 0) return !in.bad;
    const uint32_t values = in.VarBits();
    ETrade trade;
    ArrayFields(trade, [&]<class T>(T& field) { field = T(in.VarBits()); });
    uint32_t priceUnit = 16, sizeUnit = 100;
    if (values >= kArrayValues) {
        priceUnit = in.VarBits();
        sizeUnit = in.VarBits();
    }
    for (uint32_t i = kArrayValues; i < values && !in.bad; ++i) in.VarBits();
    if (in.bad || count - 1 > in.Left() / 6) return false; // a trade takes at least six bits

    trades.reserve(count);
    trades.push_back(trade);
    std::array<TradeDict, kDictCount> dicts;
    for (uint32_t i = 1; i < count; ++i) {
        if (in.Bit()) AddSeconds(trade, ReadTimeStep(in));
        if (in.Bit()) trade.lPrice = int32_t(uint32_t(trade.lPrice) + dicts[kDictPriceSteps].ReadValue(in) * priceUnit);
        if (in.Bit()) trade.wFlags = uint16_t(dicts[kDictFlags].ReadValue(in));
        if (in.Bit()) trade.dwSize = dicts[kDictSizes].ReadValue(in) * sizeUnit;
        if (in.Bit()) trade.dwCoExg = dicts[kDictExchanges].ReadValue(in);
        if (in.Bit()) trade.dwIndcs_Container = dicts[kDictIndicators].ReadValue(in);
        trades.push_back(trade);
    }
    if (in.bad) trades.clear();
    return !in.bad;
}
