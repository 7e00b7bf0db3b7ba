#include "client/operators/OpTraces.h"

#include "ECommon/EPrice.h"
#include "client/operators/SeriesParameters.h"
#include "client/operators/SessionServices.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <utility>

static OperatorMakerFor<OpTraces> s_traces(OP_TRACES);

namespace {

constexpr uint32_t kGroupMs = 3000; // blocks of a long answer are shown together
constexpr uint32_t kHistoricAfter = 300 / 2;
constexpr int64_t kOldest = 14 * int64_t(ETime::kDay); // of live trades, also behind holidays

uint8_t DirectUpdateIndex(const ETrade& trade) { return uint8_t(trade.dwIndcs_Container >> 8); }

void ConvertTrade(ETrade& trade) {
    if (trade.yPriceType != kPriceDecimal4) return;
    ConvertPrice(kPriceDecimal4, kPriceDecimal2, trade.lPrice, true);
    trade.yPriceType = kPriceDecimal2;
}

void ConvertStore(RTOpTrade& store) {
    for (int32_t i = 0; i < store.GetNItems(); ++i) {
        if (store.GetPriceType(i) != kPriceDecimal4) continue;
        int32_t price = store.GetPrice(i);
        ConvertPrice(kPriceDecimal4, kPriceDecimal2, price, true);
        store.SetPrice(i, price);
        store.SetPriceType(i, kPriceDecimal2);
    }
}

uint64_t SecondOf(const RTOpTrade& store, int32_t i) { return store.GetMinutes(i) * uint64_t(60) + store.GetSeconds(i); }

// The first record at or after a second.
int32_t FindSecond(const RTOpTrade& store, uint64_t second) {
    return std::max(store.SearchTime(uint32_t(second / 60), uint8_t(second % 60)), 0);
}

void AddFrom(RTOpTrade& history, const RTOpTrade& live, uint64_t second) {
    if (const int32_t i = FindSecond(live, second); i < live.GetNItems()) history.AddRange(live, i);
}

// Live trades that came while the history was on its way. It may have the first of them already. Behind an earlier history they can't be
// told from it within the minute of a trace, so that minute is then the new history's alone.
void AddLater(RTOpTrade& history, const RTOpTrade& live, bool onlyLive, uint16_t minutes) {
    const int32_t known = history.GetNItems();
    if (known == 0) return history.AddRange(live);
    const uint64_t newest = SecondOf(history, known - 1);
    if (history.GetKind() == RTOpTrade::Traces) return AddFrom(history, live, onlyLive ? newest : newest + minutes * 60u);
    const int32_t second = FindSecond(history, newest);
    for (int32_t i = FindSecond(live, newest); i < live.GetNItems(); ++i) {
        const ETrade trade = live.GetRecord(i);
        const auto isKnown = [&] {
            for (int32_t k = second; k < known; ++k)
                if (history.GetPrice(k) == trade.lPrice && history.GetSize(k) == trade.dwSize
                    && (history.GetFlags(k) & kTradeKind) == (trade.wFlags & kTradeKind))
                    return true;
            return false;
        };
        if (HistoryEnd::IsBehind(int64_t(SecondOf(live, i)), int64_t(newest), isKnown)) history.AddRecord(trade);
    }
}

} // namespace

bool OpTraces::Parse(const OpRequest& request) {
    m_request = request;
    m_symbol = m_session.GetEASymbol(request.GetSymbol(), &m_delayed, nullptr);
    if (!m_symbol) return false;
    m_delayMinutes = m_delayed ? m_session.GetDelayMinutes(m_symbol) : uint8_t(0);
    m_minutes = uint16_t(request.GetInterval().eTime / ETime::kMinute);
    if (m_minutes && m_session.IsFastNetwork()) m_minutes = 1; // serves bars of any length
    m_filter.Parse(request.GetParms());
    m_filters = m_filter.FilterByType || m_filter.MinVolume || m_filter.nExchanges || m_filter.Filtered;
    const ETimeRange& range = request.GetTimeRange();
    m_live = range.type == ETimeRange::ETRT_NRECS && range.eTimeZ + kHistoricAfter > m_session.GetServerETime();
    return true;
}

// What another filter lets through, or what ended long ago, is no answer to this request.
int OpTraces::Compare(const Operator& other) const {
    const auto key = [](const OpTraces& op) {
        const ETimeRange& range = op.m_request.GetTimeRange();
        return std::tuple(op.m_symbol, op.m_minutes, op.m_delayed, op.m_filter.GetKeyText(), op.m_live, op.m_live ? ETime() : range.eTimeA,
                          op.m_live ? ETime() : range.eTimeZ);
    };
    const auto order = key(*this) <=> key(static_cast<const OpTraces&>(other));
    return order < 0 ? -1 : order > 0;
}

std::string OpTraces::GetTitle() const {
    std::string title;
    if (!m_session.GetSymbolTitle(m_symbol, title)) return "";
    if (GetMinutesDelayed()) title += Format(" {Delay%d}", m_delayMinutes);
    title += ", Time/Sales";
    if (m_filters) title += " {Filtered}";
    if (!m_live) title += " {Historic}";
    return title;
}

// Requests

int OpTraces::OnSize(int mode, int32_t first, int32_t last) {
    if (mode == AtTime) {
        m_wanted = {uint32_t(first), uint32_t(last)};
        RequestData(m_wanted);
    }
    return Waiting;
}

void OpTraces::Enter(Phase phase) {
    if (phase == m_phase) return;
    E_LOG("%s,%d %s", m_request.GetSymbol(), m_minutes, WhenTaken(kSteps, m_phase, phase));
    m_phase = phase;
}

void OpTraces::RequestData(Span span) {
    if (m_phase == Phase::Loading) {
        if (m_next) {
            span.from = std::min(span.from, m_next->from);
            span.to = span.to == ETime() || m_next->to == ETime() ? ETime() : std::max(span.to, m_next->to);
        }
        m_next = span;
        return;
    }
    const ETimeRange& range = m_request.GetTimeRange();
    bool forward = false;
    if (m_blocks.empty() || m_onlyLive) {
        if (range.type == ETimeRange::ETRT_RANGE)
            span = {range.eTimeA, range.eTimeZ};
        else
            span.to = m_live ? ETime() : range.eTimeZ;
    } else if (const ETime oldest = m_blocks.front().from, newest = m_blocks.back().to; span.from < oldest) {
        span.to = std::max(oldest - 1, span.from);
    } else {
        if (m_live || (span.to != ETime() && span.to <= newest)) return;
        forward = true;
        span.from = span.to == ETime() ? newest + 1 : std::min(newest + 1, span.to);
        span.to = std::max(span.from, span.to);
    }
    Send(span, forward);
}

void OpTraces::RequestAgain(ETime from) {
    if (m_blocks.empty()) {
        if (m_wanted.from != ETime()) RequestData(m_wanted);
        return;
    }
    const auto isOlder = [&](const Block& block) { return block.to < from; };
    const auto block = std::find_if_not(m_blocks.begin(), m_blocks.end() - 1, isOlder);
    Send({block->from, m_live ? ETime() : m_request.GetTimeRange().eTimeZ}, false);
}

void OpTraces::Send(Span span, bool forward) {
    Enter(Phase::Loading);
    HistoryQuery query;
    query.kind = m_minutes ? EDBT_TRACE : EDBT_BASALE;
    query.symbol = m_symbol;
    query.from = span.from;
    query.to = span.to;
    query.minutes = m_minutes;
    query.delayed = m_delayed;
    query.filter = m_filters ? &m_filter : nullptr;
    query.forward = forward;
    query.range = m_request.GetTimeRange().type == ETimeRange::ETRT_RANGE;
    m_session.RqDBMsgs(query, *this);
}

void OpTraces::EndRequest() {
    m_placeTimer.Stop();
    PlaceArrived();
    const bool wasLoading = m_phase == Phase::Loading;
    Enter(Phase::Idle);
    if (!wasLoading) return;
    if (const std::optional<Span> next = std::exchange(m_next, {})) RequestData(*next);
    if (m_phase == Phase::Idle) NotifyReset(true);
}

void OpTraces::OnFirstFlag(bool) {
    m_arrived.clear();
    m_next.reset();
    if (m_phase == Phase::Loading) Enter(Phase::CutOff);
    if (m_live || m_blocks.empty())
        RequestAgain({}); // nobody told what happened meanwhile
    else if (m_phase == Phase::CutOff)
        RequestData(m_wanted);
}

void OpTraces::OnSecondFlag(uint8_t lostServices) {
    if (!IsServiceLost(lostServices)) return;
    m_next.reset();
    if (m_phase == Phase::Loading) Enter(Phase::CutOff);
    SharedOnSecondFlag(*this, m_deleteTimer, lostServices);
}

void OpTraces::OnTimer(uint32_t clock) {
    ExpireOnTimer(*this, m_deleteTimer, clock);
    if (yQueuedForDeletion) return;
    if (m_changedFrom != ETime() && m_phase != Phase::Loading) RequestAgain(std::exchange(m_changedFrom, {}));
    if (m_placeTimer.IsActive() && m_placeTimer.IsExpired(clock, true)) PlaceArrived();
}

void OpTraces::OnUserDetached(int left) {
    if (left == 0 && m_live) m_session.UnsubscribeRTMsgs(m_symbol, *this);
    TimedOperator::OnUserDetached(left);
}

// Data

bool OpTraces::OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) {
    switch (type) {
    case KWOMSG_EDBDATA: return TakeBlock(data, length);
    case KWOMSG_BASALE: {
        ETrade trade;
        if (length < sizeof trade) return false;
        std::memcpy(&trade, data, sizeof trade);
        return m_inOneStream ? m_live : TakeTrade(trade);
    }
    case KWOMSG_BASALE_FIX: {
        uint32_t from;
        if (length < sizeof from) return false;
        std::memcpy(&from, data, sizeof from);
        if (m_changedFrom == ETime() || from < m_changedFrom) m_changedFrom = from;
        m_isOtherSeries |= from == kOtherSeries;
        return false;
    }
    default: return false;
    }
}

bool OpTraces::TakeBlock(const void* data, uint32_t length) {
    EdbAnswer answer;
    if (!answer.Read({static_cast<const uint8_t*>(data), length})) return false;
    m_inOneStream = answer.type == KWOMSG_EDBDATA_ZENTRIK && !m_minutes;
    if (answer.wSeq == EdbAnswer::kLast) {
        EndRequest();
        return m_live;
    }
    std::unique_ptr<RTOpTrade> store = MakeStore();
    if (!store->LoadFromBuffer({answer.payload, answer.dwTimeA, answer.dwTimeZ})) return false;
    if (answer.wSeq == EdbAnswer::kLive) {
        for (int32_t i = 0; i < store->GetNItems(); ++i) TakeTrade(store->GetRecord(i));
        return m_live;
    }
    if (const int32_t count = store->GetNItems()) {
        if (m_session.GetParam(Param::ConvertPrices)) ConvertStore(*store);
        m_arrived.push_back({std::move(store), answer.dwTimeA, answer.dwTimeZ, History, count - 1});
    }
    if (!m_placeTimer.IsActive())
        m_placeTimer.Start(kGroupMs);
    else if (m_placeTimer.IsExpiredNow(true))
        PlaceArrived();
    return m_live;
}

bool OpTraces::TakeTrade(ETrade trade) {
    if (DirectUpdateIndex(trade) != 0) return false; // a number of the quote
    if (const int64_t age = int64_t(m_session.GetServerETime().GetValue()) - trade.GetETime().GetValue(); std::abs(age) > kOldest) {
        E_LOG("Dropped a trade of %s", trade.GetETime().Format()); // series would reach as far as its time
        return m_live;
    }
    if (m_filters && m_filter.IsFilteredOut(trade)) return m_live;
    if (m_minutes && !IsTraceTrade(trade.wFlags)) return m_live;
    const uint32_t time = trade.GetETime().GetValue();
    m_history.Reach(time);
    if (m_history.Has(time)) return m_live; // the live trades lag behind the history, which has this one
    if (m_session.GetParam(Param::ConvertPrices)) ConvertTrade(trade);
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        if (m_blocks.empty()) {
            m_onlyLive = true;
            m_blocks.push_back({MakeStore(), trade.GetETime(), trade.GetETime()});
        }
        Block& newest = m_blocks.back();
        newest.update = Live;
        newest.updateIndex = newest.trades->AddRecord(trade);
        newest.to = std::max(newest.to, trade.GetETime());
    }
    const int32_t record = m_count ? m_dataLast : 0;
    OnDataChanged(record, record, 0);
    return m_live;
}

void OpTraces::PlaceArrived() {
    std::vector<Block> arrived = std::exchange(m_arrived, {});
    if (arrived.empty()) return;
    std::reverse(arrived.begin(), arrived.end());
    Place(std::move(arrived));
}

// Blocks take the place of what was there in their time; what is older or newer stays.
void OpTraces::Place(std::vector<Block> arrived) {
    const ETime begin = arrived.front().from, end = arrived.back().to;
    const auto addLater = [&](const RTOpTrade& old) { // in one stream the answer has all that came before it
        if (!m_inOneStream) AddLater(*arrived.back().trades, old, m_onlyLive, m_minutes);
    };
    const int32_t count = int32_t(arrived.size()), before = int32_t(m_blocks.size());
    int32_t kept = 0; // blocks in front of the new ones
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        const bool dropsAll = std::exchange(m_isOtherSeries, false);
        while (!dropsAll && kept < before && m_blocks[size_t(kept)].from < begin) ++kept;
        int32_t next = kept; // the first block behind them
        if (kept > 0)
            if (Block& last = m_blocks[size_t(kept) - 1]; last.to >= begin) {
                std::unique_ptr<RTOpTrade> older = MakeStore();
                const int32_t cut = FindSecond(*last.trades, begin.GetValue() * uint64_t(2));
                if (last.to > end) addLater(*last.trades);
                if (cut > 0) older->AddRange(*last.trades, 0, cut - 1);
                last = {std::move(older), last.from, begin - 1, Merge, cut - 1};
            }
        for (; next < before && (dropsAll || m_blocks[size_t(next)].from <= end); ++next)
            if (const Block& old = m_blocks[size_t(next)]; old.to >= end) addLater(*old.trades);
        m_onlyLive = false;
        if (next == before && !m_inOneStream) m_history.Set(end.GetValue());
        Block& newest = arrived.back();
        newest.to = std::max(newest.to, newest.trades->GetLastETime());
        newest.updateIndex = newest.trades->GetNItems() - 1;
        if (next > kept)
            for (Block& block : arrived) block.update = Merge;
        m_blocks.erase(m_blocks.begin() + kept, m_blocks.begin() + next);
        m_blocks.insert(m_blocks.begin() + kept, std::make_move_iterator(arrived.begin()), std::make_move_iterator(arrived.end()));
    }
    const int32_t size = int32_t(m_blocks.size());
    if (before == 0) return OnDataChanged(1 - count, 0, 0);
    if (kept == 0 && size == before + count) return OnDataChanged(m_dataFirst - count, m_dataFirst - 1, 0); // all of them older
    if (const int32_t last = m_dataFirst + size - 1; last < m_dataLast) SetLastRecord(last);
    OnDataChanged(m_dataFirst + std::max(kept - 1, 0), m_dataFirst + size - 1, 0);
}

// Reading

const OpTraces::Block* OpTraces::Find(int32_t record) const {
    const int64_t i = int64_t(record) - m_dataFirst;
    return i >= 0 && i < int64_t(m_blocks.size()) ? &m_blocks[size_t(i)] : nullptr;
}

int32_t OpTraces::GetIndex(ETime time, bool* outside) {
    const auto answer = [&](int32_t record, bool isOutside) {
        if (outside) *outside = isOutside;
        return record;
    };
    if (time == m_request.GetTimeRange().eTime0) return answer(0, false);
    if (m_blocks.empty()) return answer(0, true);
    if (time < m_blocks.front().from) return answer(m_dataFirst, true);
    if (time >= m_blocks.back().to) return answer(m_dataLast, true);
    const auto later = std::find_if(m_blocks.begin(), m_blocks.end(), [&](const Block& block) { return block.to > time; });
    const int32_t record = m_dataFirst + int32_t(later - m_blocks.begin());
    return time >= later->from ? answer(record, false) : answer(record - 1, true);
}

bool OpTraces::GetETime(int32_t record, int16_t which, uint32_t* out) {
    *out = m_request.GetTimeRange().eTime0.GetValue();
    if (record == 0) return true;
    if (m_blocks.empty()) return E_ASSERT(!"OpTraces::GetETime failed");
    const Block& block = *Find(std::clamp(record, m_dataFirst, m_dataLast));
    const bool begin = record < m_dataFirst || (record <= m_dataLast && which == TRecordSet::OpenTime);
    *out = (begin ? block.from : block.to).GetValue();
    return true;
}

bool OpTraces::GetRecDWord(int32_t record, int16_t field, uint32_t* out) const {
    const Block* block = Find(record);
    if (!block) return false;
    switch (field) {
    case UpdateType: *out = uint32_t(block->update); return true;
    case UpdateIndex: *out = uint32_t(block->updateIndex); return true;
    case TimeA: *out = block->from.GetValue(); return true;
    case TimeZ: *out = block->to.GetValue(); return true;
    default: return false;
    }
}

bool OpTraces::GetRecDouble(int32_t record, int16_t field, double* out) const {
    uint32_t value;
    if (!GetRecDWord(record, field, &value)) return false;
    *out = field == UpdateType ? int32_t(value) : double(value);
    return true;
}

void* OpTraces::GetRecPointer(int32_t record, int16_t field) const {
    const Block* block = field == Store ? Find(record) : nullptr;
    return block ? block->trades.get() : nullptr;
}

int16_t OpTraces::GetFieldIx(const char* name) const {
    constexpr std::string_view kNames[FieldCount] = {"UpdateType", "UpdateIndex", "RTOpTrade", "TimeA", "TimeZ"};
    const auto found = std::find(std::begin(kNames), std::end(kNames), name);
    return found == std::end(kNames) ? int16_t(-1) : int16_t(found - std::begin(kNames));
}
