#include "client/operators/quotes/OpSnapshot.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/Property.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"

static OperatorMakerFor<OpSnapshot> s_quotes(OP_SNAPSHOT, DataPath::Server);

// What a trade may set directly: the second byte of its indicators names the place.
static bool IsDirectUpdate(uint8_t index) {
    return index == Sum::Vwap || index == Sum::ContractHigh || index == Sum::ContractLow || index == Sum::ExtendedLast
           || (index >= Sum::OpenTime && index <= Sum::RollTime);
}

bool OpSnapshot::Parse(const OpRequest& request) {
    m_firstParts = uint8_t(GetPropertyInt(request.GetParms(), "&Chunk", 1));
    SnapshotCore::Parse(request);
    if (Globals().m_bAssertDelayed) E_ASSERT(!m_delayed);
    return true;
}

// Requests

bool OpSnapshot::Init() {
    if (m_symbol) RequestParts(m_firstParts);
    MarkAll(); // a set that joins late hears of everything, too
    return true;
}

void OpSnapshot::RequestParts(uint8_t parts) {
    if (parts & (m_quote.summary.GetChunkMap() | m_pendingParts | m_answeredParts)) return;
    if (m_session.RqSnapshot(m_symbol, *this, m_delayed, parts)) m_pendingParts |= parts;
}

void OpSnapshot::NeedPart(uint8_t index) {
    if (index >= 32 && m_symbol) RequestParts(uint8_t(1 << index / 32));
}

void OpSnapshot::SetWatching(SnapshotSet* set, bool watching) {
    SnapshotCore::SetWatching(set, watching);
    if (watching) RequestWatchedParts(*set);
}

// Reading a field asks for its part. Without that a watched field would never arrive.
void OpSnapshot::RequestWatchedParts(const SnapshotSet& set) {
    for (const FieldWatch& watch : set.Watches()) RetDWord(watch.id);
}

void OpSnapshot::RequestChunkData() {
    const uint8_t parts = m_quote.summary.GetChunkMap() | m_firstParts;
    if (m_symbol && m_session.RqSnapshot(m_symbol, *this, m_delayed, parts)) m_pendingParts |= parts;
}

bool OpSnapshot::OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) {
    if (Globals().m_bAssertDelayed) E_ASSERT(!delayed);
    if (Globals().m_bEnableTraceOpSnapshotSymbolNotif) E_LOG("Symbol notif %s (%d,%d)", m_request.GetSymbol(), symbol, delayed);
    SnapshotCore::OnSymbolNotif(lookup, symbol, delayed);
    if (symbol) RequestParts(m_firstParts);
    for (const SnapshotSet* set : m_sets.All()) RequestWatchedParts(*set);
    return true;
}

void OpSnapshot::OnTimer(uint32_t clock) {
    if (m_refresh && m_symbol) {
        m_refresh = false;
        m_answeredParts = 0;
        RequestChunkData();
    }
    ExpireOnTimer(*this, m_deleteTimer, clock);
}

// Data

bool OpSnapshot::OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) {
    if (!m_symbol) return E_LOG("OMDR: we've been deleted"), false;
    switch (type) {
    case KWOMSG_SNAPSHOT_FIX: m_refresh = true; return true;
    case KWOMSG_SNAPSHOT: return TakeSummary(data, length);
    case KWOMSG_BASALE:
        if (length == sizeof(ETrade)) {
            ETrade trade;
            std::memcpy(&trade, data, sizeof trade);
            TakeTrade(trade);
        }
        return true;
    default: return true;
    }
}

// Times without a date, or far from now, are those of the trade's arrival.
void OpSnapshot::PatchTime(ETrade& trade) {
    constexpr uint32_t kTolerance = 2;
    const CGlobals& globals = Globals();
    const ETime now = m_session.GetServerETime(), delay = GetMinutesDelayed() * ETime::kMinute, time = trade.GetETime();
    const bool logs = globals.m_bEnableQuillmodRawDataLog;
    if (time >= ETime::MinValue() && time + delay + kTolerance >= now && time + delay <= now + kTolerance) {
        if (logs && globals.m_bEnableLogTimestampsNormal)
            m_session.PostText(Format("%-14s  TIME WAS OK = %s  at = %s", m_request.GetSymbol(), time.Format(), now.Format()), 0);
        return;
    }
    trade.SetETime(now - delay);
    m_refresh = true;
    if (logs && globals.m_bEnableLogTimestampsAdjusted)
        m_session.PostText(Format("%-14s  time was = %s  at = %s  BECAME = %s", m_request.GetSymbol(), time.Format(), now.Format(),
                                  trade.GetETime().Format()),
                           0);
}

void OpSnapshot::TakeTrade(ETrade trade) {
    if (Globals().m_bEnable_PatchTimestamps) PatchTime(trade);
    SummaryChanges changed;
    BeginChange();
    bool isTrade = false;
    if (const auto index = uint8_t(trade.dwIndcs_Container >> 8); IsDirectUpdate(index)) {
        m_quote.summary.SetField(index, trade.lPrice, changed);
    } else {
        const QuoteTime time{trade.GetETime(), trade.ySeconds % 2 != 0};
        switch (trade.wFlags & kTradeKind) {
        case 0:
            m_quote.trade = time;
            isTrade = true;
            break;
        case kTradeBid: m_quote.bid = time; break;
        case kTradeAsk: m_quote.ask = time; break;
        default: break;
        }
        if (const uint8_t type = ConvertedPriceType(trade.yPriceType); type != trade.yPriceType) {
            ConvertPrice(trade.yPriceType, type, trade.lPrice, true);
            trade.yPriceType = type;
        }
        m_quote.summary.Update(trade, changed);
    }
    EndChange(changed, isTrade ? &trade : nullptr);
}

bool OpSnapshot::TakeSummary(const void* data, uint32_t length) {
    SnapshotAnswer answer;
    if (!answer.Read({static_cast<const uint8_t*>(data), length})) return true;
    const bool sameDelay = answer.yDelay == m_delayed;
    if (!sameDelay) {
        E_LOG("switching %d %d->%d..", m_symbol, m_delayed, answer.yDelay);
        if (m_session.IsRegistered(m_symbol, *this, false)) E_LOG("was registered for RT");
        if (m_session.IsRegistered(m_symbol, *this, true)) E_LOG("was registered for Delayed");
        m_delayed = answer.yDelay;
        if (Globals().m_bAssertDelayed) E_ASSERT(!m_delayed);
        m_refresh = true;
    }
    m_pendingParts &= uint8_t(~answer.yChunk);
    m_answeredParts |= answer.yChunk;
    if (answer.summary.empty()) return sameDelay;

    ESummary summary;
    ByteReader in(answer.summary);
    if (!summary.Load(in)) { // asked for again with the next timer step
        m_pendingParts = 0;
        m_refresh = true;
        return sameDelay;
    }
    const uint8_t parts = summary.GetChunkMap();
    m_pendingParts &= uint8_t(~parts);
    if (Globals().m_bEnableTraceOpSnapshotChunksReceived)
        E_LOG("SS: %s %d bytes (CMap %x) (Date %s)", m_request.GetSymbol(), answer.summary.size(), parts,
              ETime(summary.GetDate() * ETime::kDay).Format());
    summary.ConvertPriceType(summary.GetPriceType(), ConvertedPriceType(summary.GetPriceType()));

    SummaryChanges changed;
    BeginChange();
    const uint8_t own = m_quote.summary.GetPriceType();
    if (own == kPriceUndefined || own == summary.GetPriceType()) {
        if (GetEDate() && GetEDate() != summary.GetDate()) m_refresh = true; // a new day drops what the other parts held
        m_quote.summary.Merge(summary, changed);
    } else {
        m_quote.summary = std::move(summary);
        changed = m_quote.summary.GetPresent();
    }
    EndChange(changed);
    FieldSet arrived;
    for (const SnapshotField& field : SnapshotFields()) {
        if (!(field.chunks & (answer.yChunk | parts))) continue;
        Mark({field.id});
        arrived.set(field.id);
    }
    NoteRetold(arrived); // also those that are as before, as after a reconnect
    return sameDelay;
}
