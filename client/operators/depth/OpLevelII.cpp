#include "client/operators/depth/OpLevelII.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/SessionServices.h"
#include "client/transport/Messages.h"
#include "client/transport/TradeCompression.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>
#include <cstring>

using namespace LevelII;

static OperatorMakerFor<OpLevelII> s_books(OP_LEVELII);

namespace {

enum Changed {
    kTimeChanged = 1,
    kPriceChanged = 2,
    kSizeChanged = 4,
    kIdChanged = 8,
    kTypeChanged = 0x10,
    kIndicatorChanged = 0x20,
    kAll = 63
};
enum Direction : uint16_t {
    kPriceUp = 0x10,
    kPriceDown = 0x20,
    kSizeUp = 0x40,
    kSizeDown = 0x80,
    kDirections = 0xF0
}; // in the flags of a row

int32_t ChangesOf(const ETrade& row, const ETrade& record) {
    return (row.dwTime != record.dwTime || row.ySeconds != record.ySeconds ? kTimeChanged : 0)
           | (row.lPrice != record.lPrice ? kPriceChanged : 0) | (row.dwSize != record.dwSize ? kSizeChanged : 0)
           | (row.dwCoExg != record.dwCoExg ? kIdChanged : 0) | (row.yPriceType != record.yPriceType ? kTypeChanged : 0)
           | (row.GetIndc() != record.GetIndc() ? kIndicatorChanged : 0);
}

} // namespace

bool OpLevelII::Parse(const OpRequest& request) { return Globals().m_bEnableLevelII && DepthOperator::Parse(request); }

void OpLevelII::Request() {
    m_pending = true;
    m_refresh = false;
    m_session.RqLevelII(m_symbol, *this, m_marketMakers);
}

bool OpLevelII::Start() {
    if (!m_symbol) return true;
    if (m_refresh)
        Request();
    else
        ReplayBook();
    return true;
}

bool OpLevelII::OnSymbolNotif(const char*, SymbolHandle symbol, uint8_t) {
    m_symbol = symbol;
    m_notFound = !symbol;
    AskByShortName(symbol);
    if (symbol && !m_pending) Request();
    NotifySets(kState, 0, 0, 0);
    return true;
}

void OpLevelII::OnTimer(uint32_t clock) {
    if (m_deleteTimer.IsActive() && m_deleteTimer.IsExpired(clock, false))
        m_marketMakers ? m_session.UnsubscribeLevelII(m_symbol, *this) : m_session.UnsubscribeRTMsgs(m_symbol, *this);
    else if (m_refresh && m_symbol)
        Request();
    ExpireOnTimer(*this, m_deleteTimer, clock);
}

// The book

bool OpLevelII::OnMsgDataRcv(uint8_t type, const void* data, uint32_t length) {
    if (type == KWOMSG_LEVELII_INFO) {
        TakeBook(data, length);
    } else if (type == KWOMSG_BASALE && length == sizeof(ETrade)) {
        ETrade record;
        std::memcpy(&record, data, sizeof record);
        if (m_inParts) {
            m_waiting.push_back(record);
            return true;
        }
        const Change change = Apply(record);
        NotifySets(kRow, (record.wFlags & kTradeKind) == kTradeBid, change.position, change.flags);
    } else {
        NotifySets(kState, 0, 0, 0);
    }
    return true;
}

void OpLevelII::TakeBook(const void* data, uint32_t length) {
    constexpr uint8_t kFirstPart = 0, kLastPart = 0xFF;
    DepthAnswer answer;
    if (!answer.Read({static_cast<const uint8_t*>(data), length})) return;
    m_pending = false;
    if (answer.itemKind) return NotifySets(kRefused, 0, 0, 0);
    bool changed = !answer.trades.empty();
    if (answer.part == kFirstPart) {
        changed |= GetCount(kBid) || GetCount(kAsk);
        for (std::vector<ETrade>& side : m_rows) side.clear();
        m_waiting.clear();
        m_inParts = true;
    }
    if (answer.part == kLastPart || answer.trades.empty()) m_inParts = false;
    m_marketMakers = answer.marketMakers & 1;

    std::vector<ETrade> records;
    if (!answer.trades.empty() && !DecodeTrades(answer.trades, records)) {
        E_LOG("Dropped a damaged book of %s", m_request.GetSymbol());
        records.clear();
    }
    std::vector<uint16_t> nameless;
    std::for_each(records.rbegin(), records.rend(), [&](const ETrade& record) {
        Apply(record);
        if (m_marketMakers && m_session.GetMarketMakerName(uint16_t(record.dwCoExg)).empty()) nameless.push_back(uint16_t(record.dwCoExg));
    });
    if (!nameless.empty()) m_session.RqMMNames(*this, nameless);
    if (!m_inParts) {
        changed |= !m_waiting.empty();
        for (const ETrade& record : std::exchange(m_waiting, {})) Apply(record);
    }
    if (changed) NotifySets(kBook, 0, 0, 0);
}

OpLevelII::Change OpLevelII::Apply(const ETrade& record) {
    const int side = record.wFlags & kTradeKind;
    if (side != kTradeBid && side != kTradeAsk) return {};
    std::vector<ETrade>& rows = m_rows[side == kTradeBid];
    const bool isThere = record.lPrice && record.dwSize;
    ETrade row = record;
    int32_t flags = kAll;
    if (const auto old = std::ranges::find(rows, record.dwCoExg, &ETrade::dwCoExg); old != rows.end()) {
        flags = ChangesOf(*old, record);
        if (flags == 0) {
            row = *old;
        } else {
            const auto step = [](auto before, auto now, int up, int down) { return now > before ? up : now < before ? down : 0; };
            row.wFlags = uint16_t((record.wFlags & ~kDirections) | step(old->lPrice, record.lPrice, kPriceUp, kPriceDown)
                                  | step(old->dwSize, record.dwSize, kSizeUp, kSizeDown));
        }
        rows.erase(old);
    }
    if (!isThere) return {};
    rows.push_back(row);
    return {int32_t(rows.size()) - 1, flags};
}

// Reading

const ETrade* OpLevelII::FindRow(int side, int32_t row) const {
    return row >= 0 && size_t(row) < Rows(side).size() ? &Rows(side)[size_t(row)] : nullptr;
}

bool OpLevelII::GetRecDWord(int side, int32_t row, int16_t field, uint32_t* out) const {
    const ETrade* record = FindRow(side, row);
    if (!record) return false;
    const auto direction = [&](int up, int down) { return uint32_t(record->wFlags & up ? 1 : record->wFlags & down ? -1 : 0); };
    switch (field) {
    case kTime: return *out = record->GetETime().GetValue(), true;
    case kPrice: return *out = uint32_t(record->lPrice), true;
    case kSize: return *out = record->dwSize, true;
    case kId: return *out = record->dwCoExg, true;
    case kPriceType: return *out = record->yPriceType, true;
    case kIndicator: return *out = uint32_t(int8_t(record->GetIndc())), true;
    case kSizeDirection: return *out = direction(kSizeUp, kSizeDown), true;
    case kPriceDirection: return *out = direction(kPriceUp, kPriceDown), true;
    default: return false;
    }
}

std::string OpLevelII::NameText(uint32_t id) const {
    constexpr size_t kShown = 4;
    if (!m_marketMakers) return m_session.GetExchangeText(uint8_t(id), m_symbol);
    const uint16_t maker = uint16_t(id);
    const std::string name = m_session.GetMarketMakerName(maker).substr(0, kShown);
    if (name.empty()) m_session.RqMMNames(*this, {&maker, 1});
    return name.empty() ? "?" : name;
}

std::optional<std::string> OpLevelII::GetRecString(int side, int32_t row, int16_t field) const {
    const ETrade* record = FindRow(side, row);
    if (!record) return std::nullopt;
    switch (field) {
    case kTime: return TimeText(record->GetETime(), record->ySeconds);
    case kPrice: return PriceToText(record->lPrice, record->yPriceType);
    case kSize: return PriceToText(int32_t(record->dwSize), kPriceCommas);
    case kId: return NameText(record->dwCoExg);
    case kIndicator: return std::string(1, char(record->GetIndc()));
    default: return std::nullopt;
    }
}
