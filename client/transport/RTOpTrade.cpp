#include "client/transport/RTOpTrade.h"

#include "client/refdata/BASFilter.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>
#include <optional>

std::unique_ptr<RTOpTrade> RTOpTrade::Make(int kind) {
    if (kind == Traces) return std::make_unique<RTOpTraceC>();
    return std::make_unique<RTOpTradeC>();
}

int32_t RTOpTrade::SearchTime(uint32_t minutes, uint8_t seconds) const {
    const auto timeOf = [this](int32_t i) { return std::pair(GetMinutes(i), GetSeconds(i)); };
    const std::pair wanted(minutes, seconds);
    int32_t low = 0, high = GetNItems();
    if (high > 0 && wanted < timeOf(0)) return -1;
    while (low < high) {
        const int32_t middle = low + (high - low) / 2;
        if (timeOf(middle) < wanted)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

ETrade RTOpTrade::GetRecord(int32_t i) const {
    return {GetMinutes(i), GetSeconds(i), GetPriceType(i), GetFlags(i), GetIndc(i), GetCoExg(i), GetPrice(i), GetSize(i)};
}

bool RTOpTrade::GetTrace(ETrade& out, int32_t i) const {
    if (!IsTraceTrade(GetFlags(i))) return false;
    out = {GetMinutes(i), 0, GetPriceType(i), GetFlags(i), 0, 0, GetPrice(i), GetSize(i)};
    return true;
}

void RTOpTrade::SetRecord(const ETrade& trade, int32_t i) {
    const uint32_t place = uint32_t(i);
    m_minutes.SetAt(place, int32_t(trade.dwTime));
    m_flags.SetAt(place, trade.wFlags);
    m_priceType.SetAt(place, trade.yPriceType);
    m_price.SetAt(place, trade.lPrice);
    m_size.SetAt(place, int32_t(trade.dwSize));
}

int32_t RTOpTrade::AddRecord(const ETrade& trade) {
    const int32_t i = GetNItems();
    SetRecord(trade, i);
    return i;
}

bool RTOpTrade::LoadFromBuffer(const ReceivedBuffer& buffer) {
    ByteReader in(buffer.data);
    return Load(in);
}

void RTOpTrade::RemoveAll() {
    m_minutes.RemoveAll();
    for (ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_price, &m_size}) column->RemoveAll();
}

void RTOpTrade::Compact() {
    m_minutes.Compact();
    for (ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_price, &m_size}) column->Compact();
}

void RTOpTrade::Truncate(uint32_t count) {
    m_minutes.Truncate(count);
    for (ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_price, &m_size}) column->Truncate(count);
}

bool RTOpTrade::AreColumnsEqual() const {
    for (const ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_price, &m_size})
        if (column->GetNItems() != m_minutes.GetNItems()) return false;
    return true;
}

void RTOpTradeC::SetRecord(const ETrade& trade, int32_t i) {
    RTOpTrade::SetRecord(trade, i);
    m_seconds.SetValue(uint32_t(i), trade.ySeconds);
    m_indicators.SetAt(uint32_t(i), trade.GetIndc());
    m_exchange.SetAt(uint32_t(i), int32_t(trade.dwCoExg));
}

void RTOpTradeC::AddRange(const RTOpTrade& source, int32_t first, int32_t last, const BASFilter* filter) {
    if (last < 0) last = source.GetNItems() - 1;
    for (int32_t i = first; i <= last; ++i) {
        const ETrade trade = source.GetRecord(i);
        if (!filter || !filter->IsFilteredOut(trade)) AddRecord(trade);
    }
    Compact();
}

// Version 1 has an unused column before the minutes, version 2 hasn't.
void RTOpTradeC::Save(ByteWriter& out) const {
    out.U8(1);
    out.U16(0);
    m_seconds.Save(out);
    ZipArrayDeltaArray().Save(out);
    m_minutes.Save(out);
    for (const ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_indicators, &m_exchange, &m_price, &m_size}) column->Save(out);
}

bool RTOpTradeC::Load(ByteReader& in) {
    RemoveAll();
    const uint8_t version = in.U8();
    in.U16();
    if (in.bad) {
        E_LOG("RTOpTradeC::Load failed\n");
        return false;
    }
    if (version != 1 && version != 2) {
        E_LOG("RTOpTradeC::Load failed ver = %d\n", version);
        return false;
    }
    ZipArrayDeltaArray unused;
    bool loaded = m_seconds.Load(in) && (version == 2 || unused.Load(in)) && m_minutes.Load(in);
    for (ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_indicators, &m_exchange, &m_price, &m_size})
        loaded = loaded && column->Load(in);
    const uint32_t count = m_seconds.GetNItems();
    loaded = loaded && AreColumnsEqual() && m_minutes.GetNItems() == count && m_indicators.GetNItems() == count
             && m_exchange.GetNItems() == count;
    if (!loaded) RemoveAll();
    return loaded;
}

void RTOpTradeC::RemoveAll() {
    RTOpTrade::RemoveAll();
    m_seconds = {};
    m_indicators.RemoveAll();
    m_exchange.RemoveAll();
}

void RTOpTradeC::Compact() {
    RTOpTrade::Compact();
    m_seconds.Compact();
    m_indicators.Compact();
    m_exchange.Compact();
}

void RTOpTraceC::SetRecord(const ETrade& trade, int32_t i) {
    const ETime time = trade.GetETime();
    if (m_first == ETime() || time < m_first) m_first = time;
    m_last = std::max(m_last, time);
    RTOpTrade::SetRecord(trade, i);
}

// A minute that both stores have is thinned anew from the records of both.
void RTOpTraceC::AddRange(const RTOpTrade& source, int32_t first, int32_t last, const BASFilter*) {
    if (last < 0) last = source.GetNItems() - 1;
    int32_t end = GetNItems();
    if (end > 0 && first <= last && source.GetMinutes(first) == GetMinutes(end - 1)) {
        const uint32_t minute = GetMinutes(end - 1);
        int32_t begin = end - 1;
        while (begin > 0 && GetMinutes(begin - 1) == minute) --begin;
        std::vector<ETrade> trades;
        for (int32_t i = begin; i < end; ++i) trades.push_back(GetRecord(i));
        for (; first <= last && source.GetMinutes(first) == minute; ++first) trades.push_back(source.GetRecord(first));
        end = BuildTrace(trades, begin);
        Truncate(uint32_t(end));
    }
    for (; first <= last; ++first) SetRecord(source.GetRecord(first), end++);
    if (m_first == ETime()) m_first = source.GetFirstETime();
    m_last = std::max(m_last, source.GetLastETime());
    Compact();
}

namespace {

constexpr size_t kNone = SIZE_MAX;

// What a trace keeps of the trades of one minute.
struct Bucket {
    size_t first = kNone, last = kNone, high = kNone, low = kNone;
    uint64_t volume = 0;
    std::vector<size_t> always; // trades that every trace keeps; they count for nothing else

    void Add(std::span<const ETrade> trades, size_t i) {
        if (trades[i].wFlags & kTradeFiltered) return always.push_back(i);
        if (first == kNone) first = high = low = i;
        last = i;
        if (trades[i].lPrice > trades[high].lPrice) high = i;
        if (trades[i].lPrice < trades[low].lPrice) low = i;
        volume += trades[i].dwSize;
    }
    // The trades to keep, in order, and which of them carries the volume.
    std::vector<size_t> Choose(std::span<const ETrade> trades, size_t& carrier) const {
        std::vector<size_t> chosen = always;
        carrier = always.empty() ? kNone : always.back();
        if (first != kNone) {
            chosen.push_back(first);
            carrier = first;
            if (high != low) {
                const size_t later = std::max(high, low);
                chosen.insert(chosen.end(), {high, low});
                carrier = trades[last].lPrice == trades[later].lPrice ? later : last;
                chosen.push_back(carrier);
            }
        }
        std::ranges::sort(chosen);
        chosen.erase(std::unique(chosen.begin(), chosen.end()), chosen.end());
        return chosen;
    }
};

} // namespace

int32_t RTOpTraceC::BuildTrace(std::span<const ETrade> trades, int32_t at) {
    Bucket bucket;
    const auto emit = [&] {
        size_t carrier = kNone;
        for (const size_t i : bucket.Choose(trades, carrier)) {
            ETrade record = trades[i];
            record.dwSize = i == carrier ? uint32_t(std::min<uint64_t>(bucket.volume, UINT32_MAX)) : 0;
            SetRecord(record, at++);
        }
        bucket = {};
    };
    std::optional<uint32_t> minute;
    for (size_t i = 0; i < trades.size(); ++i) {
        if (!IsTraceTrade(trades[i].wFlags)) continue;
        if (minute && *minute != trades[i].dwTime) emit();
        minute = trades[i].dwTime;
        bucket.Add(trades, i);
    }
    emit();
    return at;
}

void RTOpTraceC::Save(ByteWriter& out) const {
    out.U8(1);
    out.U16(0);
    m_minutes.Save(out);
    for (const ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_price, &m_size}) column->Save(out);
}

bool RTOpTraceC::Load(ByteReader& in) {
    RemoveAll();
    in.U8();
    in.U16();
    bool loaded = !in.bad && m_minutes.Load(in);
    for (ZipArrayDictArray* column : {&m_flags, &m_priceType, &m_price, &m_size}) loaded = loaded && column->Load(in);
    if (loaded && AreColumnsEqual()) return true;
    E_LOG("RTOpTraceC::Load failed\n");
    RemoveAll();
    return false;
}

bool RTOpTraceC::LoadFromBuffer(const ReceivedBuffer& buffer) {
    if (!RTOpTrade::LoadFromBuffer(buffer)) return false;
    m_first = buffer.first;
    m_last = buffer.last;
    return true;
}

void RTOpTraceC::RemoveAll() {
    RTOpTrade::RemoveAll();
    m_first = m_last = {};
}
