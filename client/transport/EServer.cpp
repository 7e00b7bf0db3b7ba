#include "client/transport/EServer.h"

#include "ECommon/Globals.h"
#include "client/transport/EClientLocal.h"
#include "client/transport/McQueue.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace {

void AnswerEcho(EServer& server, std::span<const uint8_t>) {
    static constexpr uint8_t kEcho[] = {KWOMSG_ECHO_ZENTRIK};
    server.Answer(std::span(kEcho));
}

void AnswerLogon(EServer& server, std::span<const uint8_t>) {
    static constexpr uint8_t kLoggedOn[] = {ZTMSG_LOGON_ZENTRIK};
    server.Answer(std::span(kLoggedOn));
}

const RequestHandler s_echo(KWOMSG_ECHO_ZENTRIK, AnswerEcho);
const RequestHandler s_logon(KWOMSG_REQUEST_LOGGED_ON_MSG_ZENTRIK, AnswerLogon);
// Sent by sessions that keep daily bars themselves; here the data manager does.
const RequestHandler s_newDailyBar(KWOMSG_ADD_NEW_DAILY_BAR_ZENTRIK, [](EServer&, std::span<const uint8_t>) {});

} // namespace

EServer::EServer(McQueue& answers, std::function<void()> announce)
    : m_answers(answers), m_announce(std::move(announce)), m_queue(std::make_unique<EIPCQueue>()) {}

EServer::~EServer() { Shutdown(); }

bool EServer::InitLocal() {
    m_queue->Create(kLocalChannel, Globals().m_nLocalQueue_ReadSize, Globals().m_nLocalQueue_WriteSize);
    return m_reader.Start([this] { return WatchRequests(); });
}

int EServer::WatchRequests() {
    CWaitable* events[] = {&m_wake, m_queue->ReadEvent()};
    while (!m_stopRequested && !Globals().m_bClientClosing) {
        const int ready = WaitAny(events, DWORD(Globals().m_nWakeUpCheckDataAlarmClockMsec));
        // Also after the time alone: a request may have come while nobody was to be told.
        if (!m_stopRequested && (ready == 1 || HasRequests()) && Globals().m_bMaintainZentrikConnection) m_announce();
    }
    return 0;
}

bool EServer::HasRequests() const { return m_queue->BytesToRead() > 0; }

void EServer::ProcessRequests() {
    std::vector<uint8_t> request; // a copy: a handler may run the message loop and come back here
    uint32_t size = 0;
    while (!m_stopRequested && !Globals().m_bClientClosing) {
        const uint8_t* packet = m_queue->OpenReadPkt(size);
        if (!packet) return;
        request.assign(packet, packet + size);
        m_queue->CloseReadPkt(true);
        ProcessRequest(request);
    }
}

bool EServer::ProcessRequest(std::span<const uint8_t> request) {
    if (request.empty() || !UnpackGuardablePacket(request) || request.empty()) return false;
    const Handler handler = Handlers()[request[0]];
    if (!handler) {
        const MessageRow* row = FindMessage(request[0]);
        E_LOG("EServer NOT_HANDLED %s (%d)", row ? row->name : "unknown", int(request[0]));
        return E_ASSERT(!"a request that nobody serves");
    }
    handler(*this, request);
    return true;
}

void EServer::Answer(std::span<const uint8_t> packet) { m_answers.Put(packet); }

void EServer::Shutdown() {
    m_stopRequested = true;
    m_wake.Set();
    m_reader.Join();
}
