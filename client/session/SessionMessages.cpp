// What the session makes of each message of its servers. Messages of the local service are handled as their Arkwell twins.
#include "ECommon/Globals.h"
#include "client/include/DNS.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "client/session/PacketLog.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cstring>

struct SessionMessages {
    using Packet = std::span<const uint8_t>;

    static bool ToOperator(KwoMain& session, OpId id, uint8_t type, const void* data, size_t size) {
        Operator* op = session.m_operators ? session.m_operators->FindOperator(id) : nullptr;
        if (!op) return false;
        const DispatchGuard guard(*op);
        return op->OnMsgDataRcv(type, data, uint32_t(size));
    }
    static void Join(KwoMain& session, ServerKey key, OpId id, bool delayed) {
        if (const Operator* op = session.m_operators ? session.m_operators->FindOperator(id) : nullptr)
            session.SubscribeRTMsgs(key, *op, delayed ? kDelayedList : kRealTimeList);
    }
    static void Leave(KwoMain& session, ServerKey key, OpId id) {
        for (const int list : {kRealTimeList, kDelayedList}) {
            MsgNotifList& ids = session.m_notifications[size_t(list)];
            if (ids.Remove(key, id) && !ids.Get(key)) session.m_requests.Halt(key, list);
        }
    }

    static void Logoff(KwoMain& session, Packet packet) {
        constexpr uint8_t kFirstForced = 23;
        if (packet.size() < 2 || packet[1] < kFirstForced) return;
        session.m_forcedLogoff = true;
        session.m_logoffReason = packet[1];
    }
    static void Time(KwoMain& session, Packet packet) {
        SystemTimeMsg message;
        if (!message.Read(packet)) return;
        session.m_serverTime.SetFromSystemTime(message.time);
        session.m_serverTimeClock = std::max(uint32_t(ClockMs()), 1u);
    }
    static void History(KwoMain& session, Packet packet) {
        EdbAnswer answer;
        if (!answer.Read(packet)) return Damaged(packet);
        // Also the closing block counts: a symbol without history would else stay silent.
        if (ToOperator(session, answer.pOperator, KWOMSG_EDBDATA, packet.data(), packet.size())
            && (answer.wSeq == 0 || answer.wSeq == EdbAnswer::kLast))
            Join(session, answer.eaServerSym, answer.pOperator, answer.yDelayed);
    }
    static void Snapshot(KwoMain& session, Packet packet) {
        SnapshotAnswer answer;
        if (!answer.Read(packet)) return Damaged(packet);
        if (ToOperator(session, answer.pOperator, KWOMSG_SNAPSHOT, packet.data(), packet.size()))
            Join(session, answer.key, answer.pOperator, answer.yDelay);
        else
            Leave(session, answer.key, answer.pOperator); // its timer asks anew
    }
    static void Trade(KwoMain& session, Packet packet) {
        TradeMsg message;
        if (!message.Read(packet)) return Damaged(packet);
        session.DeliverTrade(message.key, KWOMSG_BASALE, &message.trade, sizeof message.trade,
                             message.m_bDelayed ? kDelayedList : kRealTimeList);
    }
    static void ShortTrade(KwoMain& session, Packet packet) {
        ETradeMsg2 message;
        if (!message.Read(packet)) return Damaged(packet);
        session.DeliverTrade(message.key, KWOMSG_BASALE, &message.trade, sizeof message.trade,
                             message.m_bDelayed ? kDelayedList : kRealTimeList);
    }
    // In the verification mode the whole trade follows the bits of a stream's message.
    static Packet StreamBits(const KwoMain& session, Packet packet) {
        const Packet body = packet.subspan(1);
        return session.m_verifiesStreams ? body.first(body.size() - std::min(body.size(), sizeof(ETrade))) : body;
    }
    static bool FailsVerification(const KwoMain& session, Packet packet, const ETrade& decoded) {
        if (!session.m_verifiesStreams) return false;
        return packet.size() <= sizeof decoded || std::memcmp(packet.last(sizeof decoded).data(), &decoded, sizeof decoded) != 0;
    }
    template <int list> static void StreamBegins(KwoMain& session, Packet packet) {
        auto stream = std::make_unique<ETradeMsgCompress>();
        BitReader in(StreamBits(session, packet));
        if (!stream->LoadState(in)) return Damaged(packet);
        if (FailsVerification(session, packet, stream->trade)) E_LOG("mismatch1\n");
        const ETrade trade = stream->trade; // the delivery may end the stream
        const ServerKey key = stream->serverKey;
        session.m_tradeStreams[list].Set(std::move(stream));
        session.DeliverTrade(key, KWOMSG_BASALE, &trade, sizeof trade, list);
    }
    template <int list> static void StreamTrade(KwoMain& session, Packet packet) {
        BitReader in(StreamBits(session, packet));
        const uint32_t id = in.VarBits();
        ETradeMsgCompress* stream = session.m_tradeStreams[list].Get(id);
        if (!stream) return E_LOG("Invalid dwID index in cRTBASaleC! %08X", id);
        if (!stream->DecodeTrade(in)) return Damaged(packet);
        if (FailsVerification(session, packet, stream->trade)) E_LOG("mismatch2 size = %d\n", packet.size());
        const ETrade trade = stream->trade; // the delivery may bring the stream's next message
        session.DeliverTrade(stream->serverKey, KWOMSG_BASALE, &trade, sizeof trade, list);
    }
    static void Fix(KwoMain& session, Packet packet) {
        FixMsg message;
        if (!message.Read(packet)) return Damaged(packet);
        const uint8_t type = packet[0] == KWOMSG_BASALE_FIX ? KWOMSG_BASALE_FIX : KWOMSG_SNAPSHOT_FIX;
        session.DeliverTrade(message.key, type, message.data.data(), uint32_t(message.data.size()),
                             message.delayed ? kDelayedList : kRealTimeList);
    }
    static void Depth(KwoMain& session, Packet packet) {
        DepthAnswer answer;
        if (!answer.Read(packet)) return Damaged(packet);
        if (answer.itemKind == LII_ITYPE_SYMBOL) {
            const Operator* op = session.m_operators ? session.m_operators->FindOperator(answer.pOperator) : nullptr;
            if (op) session.SubscribeRTMsgs(answer.key, *op, kDepthList); // the request may have gone out without a key
            ToOperator(session, answer.pOperator, KWOMSG_LEVELII_INFO, packet.data(), packet.size());
        } else if (answer.itemKind == LII_ITYPE_INIT) {
            MarketMakerNamesAnswer names;
            if (!names.Read(packet)) return Damaged(packet);
            for (const auto& name : names.names) session.m_names.SetMarketMakerName(name.id, name.text);
        }
    }
    static void DepthChange(KwoMain& session, Packet packet) {
        DepthUpdate update;
        if (!update.Read(packet)) return Damaged(packet);
        ToOperator(session, update.pOperator, KWOMSG_BASALE, &update.row, sizeof update.row);
    }
    static void SymbolList(KwoMain& session, Packet packet) {
        SymbolListAnswer answer;
        if (!answer.Read(packet)) return Damaged(packet);
        ToOperator(session, answer.pOperator, packet[0], packet.data(), packet.size());
    }
    static void SymbolInfo(KwoMain& session, Packet packet) {
        SymbolInfoAnswer answer;
        if (!answer.Read(packet)) return Damaged(packet);
        session.m_symbols.OnSymbolInfo(answer);
    }
    static void Router(KwoMain& session, Packet packet) { // lines "Server=host:port&Name=...&Ping=n"
        RouterMsg message;
        if (!message.Read(packet) || message.kind != 0 || !session.m_registration) return;
        for (const std::string& line : Split(message.lines, '\n')) {
            ServerService service;
            service.kind = 2;
            for (const std::string& part : Split(Trim(line), '&')) {
                const size_t equals = part.find('='), colon = part.find(':');
                const std::string value = equals == std::string::npos ? "" : part.substr(equals + 1);
                if (part.starts_with("Server=") && colon != std::string::npos) {
                    service.address = ParseIpAddress(part.substr(equals + 1, colon - equals - 1));
                    service.port = uint16_t(atoi(part.c_str() + colon + 1));
                } else if (part.starts_with("Ping=")) {
                    service.ping = uint16_t(atoi(value.c_str()));
                }
            }
            if (service.address && service.port) session.m_registration->AddRemoteService(service, false);
        }
    }
    static void Permissions(KwoMain& session, Packet packet) {
        PermissionsMsg message;
        if (!message.Read(packet)) return Damaged(packet);
        session.m_permissions = message.words;
        session.m_host.PostConnection(kPermissions, 0);
    }
    static void Text(KwoMain& session, Packet packet) {
        TextMsg message;
        if (!message.Read(packet)) return Damaged(packet);
        constexpr size_t kMostTexts = 100; // that wait for a user who is away
        std::deque<TextMsg>& texts = session.m_serverTexts;
        if (texts.size() < kMostTexts) texts.push_back(std::move(message));
        if (texts.size() == 1) session.m_host.Queue([&texts] { ShowTexts(texts); }); // never inside a dispatch
    }
    // One after the other, since each box over another one takes its part of the stack.
    static void ShowTexts(std::deque<TextMsg>& texts) {
        for (; !texts.empty(); texts.pop_front())
            if (!Globals().m_bClientClosing) AfxMessageBox(texts.front().text, texts.front().style, texts.front().caption);
    }
    static void RepaintAll(KwoMain& session, Packet) { session.m_host.PostItem(WM_OMBRISKCLIENT_REFRESH, 0, 0); }
    static void LocalEcho(KwoMain& session, Packet) {
        if (!std::exchange(session.m_continueSwitch, false)) return;
        session.m_host.PostStatus("Zentrik feed ready.");
    }
    static void LocalLogoff(KwoMain& session, Packet) {
        session.m_localLoggedOn = false;
        session.OnDisconnected_Zentrik();
    }
    static void Accept(KwoMain&, Packet) {}

    static void Damaged(Packet packet) {
        for (const std::string& line : PacketLog::Damaged(Globals(), packet)) E_LOG("%s", line);
    }

    struct Row {
        uint8_t type;
        void (*handle)(KwoMain&, Packet);
    };
    static constexpr Row kRows[] = {
        {ZTMSG_LOGOFF_ARKWELL, Logoff},
        {ZTMSG_SYSTEMTIME, Time},
        {KWOMSG_EDBDATA, History},
        {KWOMSG_SNAPSHOT, Snapshot},
        {KWOMSG_BASALE, Trade},
        {KWOMSG_BASALE2, ShortTrade},
        {KWOMSG_BASALEC_DELAY_INIT, StreamBegins<kDelayedList>},
        {KWOMSG_BASALEC_RT_INIT, StreamBegins<kRealTimeList>},
        {KWOMSG_LEVELI__INIT, StreamBegins<kDepthList>},
        {KWOMSG_BASALEC_DELAY_UPDATE, StreamTrade<kDelayedList>},
        {KWOMSG_BASALEC_RT_UPDATE, StreamTrade<kRealTimeList>},
        {KWOMSG_LEVELII_UPDATE, StreamTrade<kDepthList>},
        {KWOMSG_BASALE_FIX, Fix},
        {KWOMSG_SNAPSHOT_FIX, Fix},
        {KWOMSG_SYMBOL_LIST, SymbolList},
        {KWOMSG_SYMBOL_LIST_ZENTRIK, SymbolList},
        {KWOMSG_LEVELII_INFO, Depth},
        {KWOMSG_LEVELII_UPDATE_ZENTRIK, DepthChange},
        {KWOMSG_SYMBOLINFO, SymbolInfo},
        {KWOMSG_TOPNLIST, Accept}, // top lists come from the web
        {KWOMSG_TOPNLIST_ZENTRIK, Accept},
        {ZTMSG_ROUTER, Router},
        {ZTMSG_PERMISSIONS, Permissions},
        {KWOMSG_TEXT_MSG, Text},
        {KWOMSG_FORCE_INVALIDATE_UI, RepaintAll},
        {KWOMSG_ECHO_ZENTRIK, LocalEcho},
        {KWOMSG_LOGOFF_ZENTRIK, LocalLogoff},
        {KWOMSG_LOGOFF_PREV_ZENTRIK, LocalLogoff},
    };
    static const Row* Find(uint8_t type) {
        static const auto table = [] {
            std::array<const Row*, 256> rows{};
            for (const Row& row : kRows) rows[row.type] = &row;
            for (int i = 0; i < 256; ++i)
                if (const MessageRow* message = FindMessage(uint8_t(i)); !rows[size_t(i)] && message && IsZentrikMessage(uint8_t(i)))
                    rows[size_t(i)] = message->twin ? rows[message->twin] : nullptr;
            return rows;
        }();
        return table[type];
    }
};

bool KwoMain::OnProcessMsg(std::span<const uint8_t> packet) {
    if (!UnpackGuardablePacket(packet) || packet.empty()) return true;
    if (const std::string line = PacketLog::Received(Globals(), packet); !line.empty()) E_LOG("%s", line);
    if (packet[0] != ZTMSG_LOGON_ARKWELL) CapturePacket(packet);
    const SessionMessages::Row* row = SessionMessages::Find(packet[0]);
    if (!row) return false;
    const MessageRow* message = FindMessage(packet[0]);
    if (message && packet.size() < message->minSize)
        SessionMessages::Damaged(packet);
    else
        row->handle(*this, packet);
    return true;
}
