#include "client/operators/quotes/ESummary.h"

#include "ECommon/EPrice.h"
#include "client/operators/quotes/SnapshotFields.h"
#include "client/transport/ZipArray.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>

namespace {

constexpr uint8_t kPrices[] = {Sum::Open,        Sum::High,       Sum::Low,      Sum::Last,        Sum::PreviousClose,
                               Sum::Bid,         Sum::Ask,        Sum::BestBid,  Sum::BestAsk,     Sum::Trade2,
                               Sum::Trade3,      Sum::Trade4,     Sum::Trade5,   Sum::YearHigh,    Sum::YearLow,
                               Sum::Carried(32), Sum::Settlement, Sum::LastYear, Sum::FiveDaysAgo, Sum::TwentyDaysAgo};

// What a new day begins at 0 with.
constexpr uint8_t kDayCounts[] = {Sum::BlockVolume, Sum::BlockTrades, Sum::VolumeAtAsk, Sum::TicksAtAsk, Sum::VolumeAtBid,
                                  Sum::TicksAtBid,  Sum::DayValue,    Sum::ValueAtBid,  Sum::ValueAtAsk};
constexpr uint32_t kKeptOverNight = 0xF; // of the second chunk: 32 to 35

constexpr uint8_t kVersion = 2; // the first one has no volume of its own
constexpr uint8_t kVolumeCorrection = 24, kSettlementTrade = 28;
constexpr uint32_t kBlockSize = 10000;
constexpr int kLastMerged = 126;

int32_t Held(double value) { return int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX))); }

} // namespace

ESummary& ESummary::operator=(const ESummary& other) {
    if (this == &other) return *this;
    for (size_t i = 0; i < m_chunks.size(); ++i) m_chunks[i] = other.m_chunks[i] ? std::make_unique<Chunk>(*other.m_chunks[i]) : nullptr;
    m_date = other.m_date;
    m_flags = other.m_flags;
    m_priceType = other.m_priceType;
    return *this;
}

ESummary::Chunk& ESummary::MakeChunk(size_t i) {
    if (!m_chunks[i]) m_chunks[i] = std::make_unique<Chunk>();
    return *m_chunks[i];
}

void ESummary::SetValue(uint8_t index, int32_t value) {
    Chunk& chunk = MakeChunk(index / 32);
    chunk.mask |= 1u << (index % 32);
    chunk.values[index % 32] = value;
}

bool ESummary::SetField(uint8_t index, int32_t value, SummaryChanges& changed) {
    if (int32_t old; GetField(index, &old) && old == value) return false;
    SetValue(index, value);
    changed.set(index);
    return true;
}

void ESummary::AddField(uint8_t index, int64_t delta, SummaryChanges& changed) {
    int32_t old = 0;
    GetField(index, &old);
    SetValue(index, int32_t(std::clamp<int64_t>(old + delta, INT32_MIN, INT32_MAX)));
    changed.set(index);
}

void ESummary::ClearField(uint8_t index, SummaryChanges& changed) {
    if (!HasField(index)) return;
    m_chunks[index / 32]->mask &= ~(1u << (index % 32));
    changed.set(index);
}

uint8_t ESummary::GetChunkMap() const {
    unsigned map = 0;
    for (size_t i = 0; i < m_chunks.size(); ++i) map |= unsigned(m_chunks[i] != nullptr) << i;
    return uint8_t(map);
}

SummaryChanges ESummary::GetPresent() const {
    SummaryChanges present;
    for (size_t i = 0; i < m_chunks.size(); ++i)
        if (m_chunks[i]) present |= SummaryChanges(m_chunks[i]->mask) << (32 * i);
    return present;
}

// Trades and quotes

void ESummary::Update(const ETrade& trade, SummaryChanges& changed) {
    if (m_priceType == kPriceUndefined)
        m_priceType = trade.yPriceType;
    else
        ConvertPriceType(m_priceType, trade.yPriceType);
    switch (trade.wFlags & kTradeKind) {
    case 0: return UpdateTrade(trade, changed);
    case kTradeBid:
    case kTradeAsk: return UpdateQuote(trade, changed);
    default: return;
    }
}

void ESummary::UpdateQuote(const ETrade& quote, SummaryChanges& changed) {
    const bool bid = (quote.wFlags & kTradeKind) == kTradeBid;
    const auto set = [&](uint8_t price, uint8_t size, uint8_t exchange) {
        SetField(price, quote.lPrice, changed);
        SetField(size, int32_t(quote.dwSize), changed);
        SetField(exchange, int32_t(quote.dwCoExg), changed);
    };
    bid ? set(Sum::Bid, Sum::BidSize, Sum::BidExchange) : set(Sum::Ask, Sum::AskSize, Sum::AskExchange);
    if (!(quote.wFlags & kTradeBest)) return;
    bid ? set(Sum::BestBid, Sum::BestBidSize, Sum::BestBidExchange) : set(Sum::BestAsk, Sum::BestAskSize, Sum::BestAskExchange);
}

void ESummary::UpdateTrade(const ETrade& trade, SummaryChanges& changed) {
    const uint16_t flags = trade.wFlags;
    const int sign = flags & kTradeTakenBack ? -1 : 1;
    const bool last = flags & kTradeLast, counts = IsLastSale(trade);
    if (counts) {
        for (int i = Sum::Trade5; i >= Sum::Trade2; --i)
            if (int32_t value; GetField(i == Sum::Trade2 ? uint8_t(Sum::Last) : uint8_t(i - 1), &value))
                SetField(uint8_t(i), value, changed);
        if (trade.dwSize) SetField(Sum::TradeSize, Held(sign * double(trade.dwSize)), changed); // the prices of indices and funds have none
        SetField(Sum::TradeExchange, int32_t(trade.dwCoExg), changed);
    }
    if (last) {
        SetField(Sum::Last, trade.lPrice, changed);
        SetField(Sum::TradeTime, int32_t(trade.GetETime().GetValue()), changed);
        if (trade.GetIndc() == kSettlementTrade) SetField(Sum::Settlement, trade.lPrice, changed);
    }
    if (!(flags & kTradeExtended)) {
        if (flags & kTradeOpen) SetField(Sum::Open, trade.lPrice, changed);
        if (flags & kTradeHigh) SetField(Sum::High, trade.lPrice, changed);
        if (flags & kTradeLow) SetField(Sum::Low, trade.lPrice, changed);
    }

    int64_t volume = 0;
    int32_t value = 0;
    if (flags & kTradeVolume) {
        volume = sign * int64_t(trade.dwSize);
        const bool correction = trade.GetIndc() == kVolumeCorrection, block = trade.dwSize >= kBlockSize;
        if (!last && !correction) AddField(Sum::Ticks, sign, changed);
        if (m_chunks[1] && correction) { // it has no price of its own, so it changes the turnover by the day's average
            const auto scale = [&](uint8_t turnover, uint8_t count) {
                int32_t sum, shares;
                if (GetField(turnover, &sum) && GetField(count, &shares) && shares != 0)
                    SetField(turnover, Held(sum + double(sum) / shares * double(volume)), changed);
            };
            scale(Sum::DayValue, Sum::Volume);
            if (block) scale(Sum::BlockValue, Sum::BlockVolume);
        } else if (m_chunks[1]) {
            value = Held(PriceToDouble(trade.lPrice, trade.yPriceType) / (HasWholeUnits() ? 1 : 100) * double(volume));
            AddField(Sum::DayValue, value, changed);
            if (block) {
                AddField(Sum::BlockVolume, volume, changed);
                AddField(Sum::BlockTrades, sign, changed);
                AddField(Sum::BlockValue, value, changed);
            }
        }
        AddField(Sum::Volume, volume, changed);
    }

    if (!counts) return;
    AddField(Sum::Ticks, sign, changed);
    if (!m_chunks[1]) return;
    const auto count = [&](uint8_t volumes, uint8_t ticks, uint8_t values) {
        AddField(volumes, volume, changed);
        AddField(ticks, sign, changed);
        AddField(values, value, changed);
    };
    if (int32_t before; GetField(Sum::Trade2, &before) && before != trade.lPrice)
        trade.lPrice > before ? count(Sum::UpVolume, Sum::UpTicks, Sum::UpValue) : count(Sum::DownVolume, Sum::DownTicks, Sum::DownValue);
    if (flags & kTradeAtBid) count(Sum::VolumeAtBid, Sum::TicksAtBid, Sum::ValueAtBid);
    if (flags & kTradeAtAsk) count(Sum::VolumeAtAsk, Sum::TicksAtAsk, Sum::ValueAtAsk);
}

// Days and whole summaries

void ESummary::StartNewDay(uint32_t date, SummaryChanges& changed) {
    changed |= GetPresent();
    m_date = date;
    int32_t last = 0, time = 0;
    const bool hasLast = GetField(Sum::Last, &last), hasTime = GetField(Sum::TradeTime, &time);
    MakeChunk(0).mask = 0;
    SetValue(Sum::Volume, 0);
    if (hasLast)
        for (const uint8_t index : {Sum::PreviousClose, Sum::Last, Sum::LastClose}) SetValue(index, last);
    if (m_chunks[1]) {
        m_chunks[1]->mask &= kKeptOverNight;
        for (const uint8_t index : kDayCounts) SetValue(index, 0);
    }
    for (size_t i = 3; i < m_chunks.size(); ++i) m_chunks[i].reset();
    if (hasTime) SetValue(Sum::TradeTime, time);
    changed |= GetPresent();
}

void ESummary::Merge(const ESummary& newer, SummaryChanges& changed) {
    if (m_date != newer.m_date) StartNewDay(newer.m_date, changed);
    m_flags = newer.m_flags;
    m_priceType = newer.m_priceType;
    for (int i = 0; i <= kLastMerged; ++i)
        if (int32_t value; newer.GetField(uint8_t(i), &value)) SetField(uint8_t(i), value, changed);
}

bool ESummary::ConvertPriceType(uint8_t from, uint8_t to) {
    if (m_priceType != from || from == to) return false;
    for (const uint8_t index : kPrices)
        if (int32_t price; GetField(index, &price)) {
            ConvertPrice(from, to, price, true);
            SetValue(index, price);
        }
    m_priceType = to;
    return true;
}

// The stored form

bool ESummary::Load(ByteReader& in) {
    *this = {};
    const uint8_t version = in.U8();
    m_date = in.U32();
    m_flags = in.U8();
    const uint8_t stored = in.U8(), map = stored ? stored : uint8_t(1);
    m_priceType = in.U8();
    if (in.bad) return E_LOG("ESummary::Load failed"), false;
    const int32_t volume = map & 1 && version >= kVersion ? in.I32() : 0;
    if (in.bad) return E_LOG("ESummary::Load failed2"), false;
    for (size_t i = 0; i < m_chunks.size(); ++i) {
        if (!(map >> i & 1)) continue;
        const uint32_t mask = in.U32();
        ZipArray2 values;
        if (!values.Load(in) || in.bad) return E_LOG("ESummary::Load failed3"), false;
        Chunk& chunk = MakeChunk(i);
        chunk.mask = mask;
        for (uint32_t slot = 0; slot < 32; ++slot) chunk.values[slot] = values.GetSigned(slot);
    }
    if (map & 1) SetValue(Sum::Volume, volume);
    return true;
}

void ESummary::Save(ByteWriter& out, uint8_t chunks) const {
    const uint8_t map = GetChunkMap() & chunks;
    int32_t volume = 0;
    GetField(Sum::Volume, &volume);
    out.U8(kVersion);
    out.U32(m_date);
    out.U8(m_flags);
    out.U8(map);
    out.U8(m_priceType);
    if (map & 1) out.I32(volume);
    for (size_t i = 0; i < m_chunks.size(); ++i) {
        if (!(map >> i & 1)) continue;
        const Chunk& chunk = *m_chunks[i];
        ZipArray2 values;
        for (uint32_t slot = 0; slot < 32; ++slot) values.SetSignedValue(slot, chunk.mask >> slot & 1 ? chunk.values[slot] : 0);
        out.U32(chunk.mask);
        values.Save(out);
    }
}
