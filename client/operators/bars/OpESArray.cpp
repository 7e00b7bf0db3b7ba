#include "client/operators/bars/OpESArray.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/SessionServices.h"
#include "client/transport/Messages.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <utility>

static OperatorMakerFor<OpESArray> s_days(OP_ESARRAY);

bool OpESArray::Parse(const OpRequest& request) {
    m_request = request;
    m_symbol = m_session.GetEASymbol(request.GetSymbol(), &m_delayed, nullptr);
    return m_symbol != 0;
}

bool OpESArray::Create() {
    const ETimeRange& range = m_request.GetTimeRange();
    if (IsLive()) { // as many trading days
        const int days = std::max(Globals().m_nDailyBar_DefaultInitialRequest, 1) * 7 / 5;
        Request(range.eTimeZ - uint32_t(days) * ETime::kDay, {});
    } else {
        Request(range.eTimeA, range.eTimeZ);
    }
    return true;
}

int OpESArray::Compare(const Operator& other) const {
    const auto key = [](const OpESArray& op) {
        const ETimeRange& range = op.m_request.GetTimeRange();
        return std::tuple(op.m_symbol, op.m_delayed, op.IsLive(), op.IsLive() ? ETime() : range.eTimeA,
                          op.IsLive() ? ETime() : range.eTimeZ);
    };
    const auto order = key(*this) <=> key(static_cast<const OpESArray&>(other));
    return order < 0 ? -1 : order > 0;
}

void OpESArray::Dump(std::string& text) const {
    TimedOperator::Dump(text);
    if (Globals().m_bReportOpESArray) text += m_days.ToString();
}

// Requests

void OpESArray::Request(ETime from, ETime to) {
    m_requesting = true; // also when there is no connection: the next logon asks again
    m_askedFrom = m_askedFrom == ETime() ? from : std::min(m_askedFrom, from);
    HistoryQuery query;
    query.kind = EDBT_SUMMARY;
    query.symbol = m_symbol;
    query.from = from;
    query.to = to;
    query.delayed = m_delayed;
    query.range = !IsLive();
    m_session.RqDBMsgs(query, *this);
}

int OpESArray::OnSize(int mode, int32_t first, int32_t) {
    const ETime from = uint32_t(first);
    if (mode == AtTime && IsLive() && !m_requesting && from < m_askedFrom) Request(from, m_askedFrom - 1);
    return Waiting;
}

void OpESArray::OnFirstFlag(bool) { Request(m_askedFrom, IsLive() ? ETime() : m_request.GetTimeRange().eTimeZ); }

void OpESArray::OnSecondFlag(uint8_t lostServices) {
    if (IsServiceLost(lostServices)) m_requesting = false;
    SharedOnSecondFlag(*this, m_deleteTimer, lostServices);
}

void OpESArray::OnTimer(uint32_t clock) {
    ExpireOnTimer(*this, m_deleteTimer, clock);
    if (m_changedFrom != ETime() && !m_requesting && !yQueuedForDeletion) Request(std::exchange(m_changedFrom, {}), {});
}

void OpESArray::OnUserDetached(int left) {
    if (left == 0) m_session.UnsubscribeRTMsgs(m_symbol, *this);
    TimedOperator::OnUserDetached(left);
}

// Data

bool OpESArray::OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) {
    if (type == KWOMSG_BASALE && length >= sizeof(ETrade)) {
        ETrade trade;
        std::memcpy(&trade, data, sizeof trade);
        TakeTrade(trade);
    } else if (type == KWOMSG_BASALE_FIX && length >= sizeof(uint32_t)) {
        uint32_t from;
        std::memcpy(&from, data, sizeof from);
        m_changedFrom = m_changedFrom == ETime() ? ETime(from) : std::min(m_changedFrom, ETime(from));
    } else if (type == KWOMSG_EDBDATA) {
        EdbAnswer answer;
        ESummaryArray days;
        if (!answer.Read({static_cast<const uint8_t*>(data), length})) return false;
        if (answer.wSeq == EdbAnswer::kLast) {
            m_requesting = false;
            m_changed = 0;
            if (m_days.GetNItems()) OnDataChanged(0, 0, 0);
            NotifyReset(true);
            return IsLive();
        }
        ByteReader in(answer.payload);
        if (!days.Load(in)) return false;
        const MultiThreading::AutoLockWrite lock(&m_lock);
        m_days.Merge(days);
        return IsLive();
    }
    return IsLive();
}

void OpESArray::TakeTrade(const ETrade& trade) {
    const bool counts = trade.wFlags & kTradeVolume;
    if (trade.wFlags & (kTradeKind | kTradeExtended) || !(trade.wFlags & (kTradeLast | kTradeVolume)) || m_requesting) return;
    const uint32_t day = trade.GetETime().GetValue() / ETime::kDay;
    int32_t i = m_days.GetNItems() - 1;
    if (i >= 0 && m_days.GetDate(i) > day) return;
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        if (i < 0 || m_days.GetDate(i) < day) i = m_days.AddDay(day, trade.yPriceType);
        int32_t price = trade.lPrice;
        if (m_days.GetPriceType(i) != trade.yPriceType) ConvertPrice(trade.yPriceType, m_days.GetPriceType(i), price, true);
        const auto set = [&](ESummaryArray::Field field, int flag, auto isBetter) {
            int32_t old;
            if (!m_days.GetValue(i, field, &old) || trade.wFlags & flag || isBetter(price, old)) m_days.SetValue(i, field, price);
        };
        if (trade.wFlags & kTradeLast) {
            set(ESummaryArray::Open, kTradeOpen, [](int32_t, int32_t) { return false; });
            set(ESummaryArray::High, kTradeHigh, std::greater<>());
            set(ESummaryArray::Low, kTradeLow, std::less<>());
            m_days.SetValue(i, ESummaryArray::Trade, price);
        }
        if (int32_t volume = 0; counts) {
            m_days.GetValue(i, ESummaryArray::Volume, &volume);
            const int64_t sum = uint32_t(volume) + (trade.wFlags & kTradeTakenBack ? -int64_t(trade.dwSize) : int64_t(trade.dwSize));
            m_days.SetValue(i, ESummaryArray::Volume, int32_t(uint32_t(std::clamp<int64_t>(sum, 0, UINT32_MAX))));
        }
    }
    m_changed = i;
    OnDataChanged(0, 0, 0);
}

// Reading

bool OpESArray::GetETime(int32_t record, int16_t which, uint32_t* out) {
    return GetRecDWord(record, which == TRecordSet::OpenTime ? TimeA : TimeZ, out);
}

bool OpESArray::GetRecDWord(int32_t record, int16_t field, uint32_t* out) const {
    const int32_t count = m_days.GetNItems();
    if (record != 0 || count == 0) return false;
    switch (field) {
    case TimeA: *out = std::min(m_askedFrom, ETime(m_days.GetDate(0) * ETime::kDay)).GetValue(); return true;
    case TimeZ: *out = m_days.GetDate(count - 1) * ETime::kDay; return true;
    case Changed: *out = uint32_t(m_changed); return true;
    default: return false;
    }
}

void* OpESArray::GetRecPointer(int32_t record, int16_t field) const {
    return record == 0 && field == Days && m_days.GetNItems() ? &m_days : nullptr;
}

int16_t OpESArray::GetFieldIx(const char* name) const {
    constexpr std::string_view kNames[FieldCount] = {"ESummaryArray", "TimeA", "TimeZ", "Changed"};
    const auto found = std::find(std::begin(kNames), std::end(kNames), name);
    return found == std::end(kNames) ? int16_t(-1) : int16_t(found - std::begin(kNames));
}
