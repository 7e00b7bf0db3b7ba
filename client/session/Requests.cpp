#include "client/session/Requests.h"

#include "ECommon/Globals.h"
#include "client/operators/Operator.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"

#include <cstring>
#include <utility>

namespace {

// The Arkwell servers drop requests that follow each other faster.
constexpr uint32_t kHistoryPauseMs = 200, kSnapshotPauseMs = 50;
constexpr uint32_t kAskNameAgainMs = 60000;

} // namespace

Requests::Target Requests::FindTarget(SymbolHandle symbol) const {
    Target target;
    target.key = m_session.GetServerKey(symbol);
    target.local = target.key & kLocalServiceFlag;
    if (target.key) return target;
    const char* internal = TheRefData().atoms.GetString(symbol);
    target.local = m_session.Symbols().IsLocal(Symbology::InternalSymbolToUserSymbol(internal));
    target.symbol = std::string("~") + internal;
    return target;
}

bool Requests::RqSnapshot(SymbolHandle symbol, const Operator& op, bool delayed, uint8_t chunks) {
    const Target target = FindTarget(symbol);
    SnapshotRequest request;
    request.type = target.local ? KWOMSG_SNAPSHOT_ZENTRIK : KWOMSG_SNAPSHOT;
    request.yDelay = delayed;
    request.yChunk = chunks;
    request.key = target.key;
    request.pOperator = op.GetId();
    request.symbol = target.symbol;
    return Send(request.Bytes(), target.local, Globals().m_bSleepAfterRequestingSnapshot ? kSnapshotPauseMs : 0);
}

bool Requests::RqLevelII(SymbolHandle symbol, const Operator& op, bool marketMakers) {
    const Target target = FindTarget(symbol);
    DepthRequest request;
    request.type = target.local ? KWOMSG_LEVELII_INFO_ZENTRIK : KWOMSG_LEVELII_INFO;
    request.marketMakers = marketMakers;
    request.key = target.key;
    request.pOperator = op.GetId();
    request.symbol = target.symbol;
    if (!Send(request.Bytes(), target.local)) return false;
    return m_session.SubscribeRTMsgs(target.key, op, kDepthList) || !target.key;
}

bool Requests::RqDBMsgs(const HistoryQuery& query, const Operator& op) {
    const Target target = FindTarget(query.symbol);
    EdbRequest request;
    request.type = target.local ? KWOMSG_EDBDATA_ZENTRIK : KWOMSG_EDBDATA;
    request.edbType = query.kind;
    request.yDelayed = query.delayed;
    request.yRequestFlag = query.forward;
    request.eaServerSymbol = target.key;
    request.etLast = query.to;
    request.etFirst = query.from;
    request.wResolution = query.minutes;
    request.wFlags =
        uint16_t((query.range ? EdbRequest::RqTimeA : 0) | (query.updates || query.to == ETime() ? EdbRequest::RqstUpdate : 0));
    request.pOperator = op.GetId();
    request.symbol = target.symbol;
    if (query.filter) request.filter = *query.filter;
    return Send(request.Bytes(), target.local, kHistoryPauseMs);
}

bool Requests::RqSymbolSet(uint8_t setType, const char* argument, const Operator& op) {
    const CGlobals& globals = Globals();
    const bool local = globals.m_LogonSettings.UseZentrik;
    if (!(local ? globals.m_bMaintainZentrikConnection : globals.m_bMaintainArkwellConnection)) return false;
    SymbolListRequest request;
    request.type = local ? KWOMSG_SYMBOL_LIST_ZENTRIK : KWOMSG_SYMBOL_LIST;
    request.setType = setType;
    request.pOperator = op.GetId();
    request.argument = std::string(argument) + '\0';
    std::vector<uint8_t> packet = request.Bytes();
    if (m_session.IsLoggedOn(local)) return Send(std::move(packet), local);
    m_untilLogon.push_back({std::move(packet), local, 0});
    return true;
}

void Requests::RqMMNames(const Operator& op, std::span<const uint16_t> ids) {
    if (Globals().m_LogonSettings.UseZentrik) return; // the depth adapter fills the table itself
    const uint32_t clock = uint32_t(ClockMs());
    MarketMakerNamesRequest request;
    request.pOperator = op.GetId();
    for (const uint16_t id : ids) {
        const auto [asked, isNew] = m_namesAsked.try_emplace(id, clock);
        if (!isNew && clock - asked->second < kAskNameAgainMs) continue;
        asked->second = clock;
        request.ids.push_back(id);
    }
    request.count = uint16_t(request.ids.size());
    if (request.count) Send(request.Bytes(), false);
}

bool Requests::Halt(ServerKey key, int list) {
    const bool local = key & kLocalServiceFlag;
    HaltRequest request;
    request.type = local ? KWOMSG_HALTRTDATA_ZENTRIK : KWOMSG_HALTRTDATA;
    request.kind = uint8_t(list);
    request.key = key;
    return Send(request.Bytes(), local);
}

bool Requests::Send(std::vector<uint8_t> packet, bool local, uint32_t pause) {
    if (!m_session.IsLoggedOn(local)) return false;
    m_queues[local].push_back({std::move(packet), local, local ? 0 : pause});
    SendQueued();
    return true;
}

// Sends what may go now. The rest goes with the thread's timer, or when the ring has room again.
void Requests::SendQueued() {
    const uint32_t clock = uint32_t(ClockMs());
    for (std::deque<Waiting>& queue : m_queues) {
        while (!queue.empty()) {
            const Waiting& next = queue.front();
            EClient* client = m_session.GetClient(next.local);
            if (!client || !m_session.IsLoggedOn(next.local)) {
                queue.clear(); // operators ask again after the next logon
                break;
            }
            if (!next.local && int32_t(m_nextSend - clock) > 0) {
                if (!m_timer)
                    m_timer = SetThreadTimer(m_nextSend - clock, [this] {
                        EndPause();
                        SendQueued();
                    });
                break;
            }
            uint8_t* place = client->OpenWritePkt(uint32_t(next.packet.size()));
            if (!place) break;
            std::memcpy(place, next.packet.data(), next.packet.size());
            client->CloseWritePkt(false, 0);
            if (next.pause) m_nextSend = clock + next.pause;
            queue.pop_front();
        }
    }
}

void Requests::EndPause() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
}

void Requests::OnTimer() { SendQueued(); }

void Requests::OnLoggedOn() {
    m_namesAsked.clear(); // another server numbers the market makers anew
    std::deque<Waiting> waiting;
    waiting.swap(m_untilLogon);
    for (Waiting& item : waiting) {
        if (m_session.IsLoggedOn(item.local))
            Send(std::move(item.packet), item.local);
        else
            m_untilLogon.push_back(std::move(item));
    }
}
