#include "quillmod/history/TickMgr.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/history/PastAnswer.h"
#include "quillmod/include/Errors.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>

namespace {

enum Kind {
    kTickNotice = 2,
    kShortTicks = tolbrin::kShortTicksAnswer.kind,
    kShortBars = tolbrin::kShortBarsAnswer.kind,
    kShortTicksWithIds = tolbrin::kLongTicksAnswer.kind,
    kTicks = tolbrin::kTicksAnswer.kind,
    kBars = tolbrin::kBarsAnswer.kind
};
constexpr char kProbe[] = "$TSDAYS"; // its answer tells what the server can do
constexpr int kCanCountBars = 1, kCanContinue = 0x10;
constexpr int kNotEntitled = -14;

template <class... A> void Log(int level, std::string_view format, const A&... args) {
    LogLine(LogSwitch::TickMgr, "tickmgr", 0, level, format, args...);
}

std::string LocalTimeText(int32_t time) {
    std::tm fields;
    return LocalTime(time, fields) ? FormatTime("%d/%m/%y %H:%M:%S", fields) : "";
}

} // namespace

CTickMgr::CTickMgr(FeedOwner& manager, std::string server, std::string user, std::string password, int secondFeed)
    : CFeedMgr(manager, std::move(server), std::move(user), std::move(password), "TickMgr"), m_secondFeed(secondFeed) {}

CTickMgr::~CTickMgr() = default;

int CTickMgr::GetFeedKind() const { return m_secondFeed ? kFeedSecondTicks : kFeedTicks; }

int CTickMgr::Connect(FeedPool& pool) { return OpenConnection(pool, m_secondFeed ? tolbrin::kSecondTicks : tolbrin::kTicks) ? -1 : 0; }

int CTickMgr::Disconnect() {
    CloseConnection();
    ReportStatus(kStatusDisconnected, 0);
    return 0;
}

int CTickMgr::OnMessage(int kind, int sub, const char*, int, const void* data, int length) {
    const std::span message(static_cast<const uint8_t*>(data), size_t(std::max(length, 0)));
    switch (kind) {
    case tolbrin::kConnected: Log(3, "TOLBRIN_NOTIFY_CONNECT %d", sub); break;
    case tolbrin::kLost: Log(2, "TOLBRIN_NOTIFY_DISCONNECT %d", sub); break;
    case tolbrin::kRetrying: Log(2, "received TOLBRIN_NOTIFY_RETRY"); break;
    case kTickNotice: Log(2, "TOLBRIN_NOTIFY_TIC_RESPONSE"); break;
    case kShortTicks:
    case kShortTicksWithIds:
    case kTicks:
    case kShortBars:
    case kBars:
        if (const auto answer = PastAnswer::Read(kind, message)) {
            if (kind == kBars || kind == kShortBars)
                OnBarAnswer(*answer);
            else if (std::string_view(answer->GetSymbol()) == kProbe)
                OnProbeAnswer(message);
            else
                OnTicAnswer(*answer);
        } else {
            Log(0, "message of type %d has only %d bytes", kind, length);
        }
        break;
    default: Log(0, "received unknown message type %d", kind);
    }
    TakeConnectionNotice(kind, sub);
    return 0;
}

void CTickMgr::OnConnected() {
    if (m_probe && !m_manager.GetConnectionProvider()) tolbrin::RequestTicks(GetHandle(), kProbe, 0, 0, "SEGMENT=T", 0);
    for (const auto& [id, request] : ReportConnected()) {
        if (auto* const ticks = dynamic_cast<CTicRequest*>(request.get()))
            SendTicRequest(*ticks, id);
        else if (auto* const bars = dynamic_cast<CBarRequest*>(request.get()))
            SendBarRequest(*bars, id);
    }
}

void CTickMgr::OnProbeAnswer(std::span<const uint8_t> message) {
    constexpr size_t kTextWidth = 256;
    std::vector<std::string> words;
    SplitTokens(ByteReader(message.subspan(tolbrin::kCapabilitiesAt)).Text(kTextWidth), words, " ");
    const auto word = std::find_if(words.begin(), words.end(), [](const std::string& each) { return each.find("TSCAPS=") != each.npos; });
    if (word == words.end()) return;
    const int abilities = ParseInt(std::string_view(*word).substr(7));
    m_extendedRequests = abilities & kCanContinue;
    m_barCounts = abilities & kCanCountBars;
}

// What both kinds of requests do before they are sent.
int32_t CTickMgr::Prepare(CRequest& request, const std::string& symbol) {
    request.m_splits = request.m_adjust ? SymbolDefaults().CreateSplitContainer(symbol) : nullptr;
    return NextRequestId();
}

int CTickMgr::ResultOf(int result) const {
    if (result == tolbrin::kNotConnected) Log(0, "not connected to tick server (NOTCONNECTED)");
    if (result == tolbrin::kNoSuchHandle) Log(0, "not connected to tick server (INVALIDSID)");
    return result && !WaitsForConnection(result) ? -1 : 0;
}

int CTickMgr::SubmitTicRequest(std::shared_ptr<CTicRequest> request, int32_t* id) {
    const int32_t number = *id = Prepare(*request, request->m_symbol);
    return RegisterRequest(number, request) ? SendTicRequest(*request, number) : -1;
}

int CTickMgr::SendTicRequest(CTicRequest& request, int32_t id) {
    request.m_lastActivity = m_manager.GetServerTime();
    Log(3, " %s start time: %s end time: %s", request.m_symbol, FormatGmtTime(request.m_startTime), FormatGmtTime(request.m_endTime));
    std::string options = request.m_options;
    if (options.empty()) {
        const auto add = [&](bool wanted, const char* text) {
            if (wanted) options += text;
        };
        options = request.m_filter ? "FILTER=T " : "FILTER=F ";
        add(request.m_formT, "FORMT=T ");
        add(request.m_cid, "CID=T ");
        add(m_manager.GetIntSettingOrZero(kSettingSealedTics), "NTICSEAL=T ");
        add(request.m_quotesOnly, "QUOTESONLY=T ");
        add(request.m_tradesOnly || m_manager.GetIntSettingOrZero(kSettingTradesOnly), "TRADESONLY=T ");
        if (request.m_count >= 1) options += Format("NTICS=%d ", request.m_count);
    }
    const uint64_t key = request.m_continued ? request.m_continuationKey : 0;
    const char* const symbol = request.m_symbol.c_str();
    const int result = m_extendedRequests
                           ? tolbrin::RequestTicks(GetHandle(), symbol, request.m_startTime, request.m_endTime, options.c_str(), id,
                                                   uint32_t(key), uint32_t(key >> 32))
                           : tolbrin::RequestTicks(GetHandle(), symbol, request.m_startTime, request.m_endTime, options.c_str(), id);
    Log(3, "KvrRequestTicDataEx: options=%s turnaround=%d", options, id);
    return ResultOf(result);
}

void CTickMgr::OnTicAnswer(PastAnswer answer) {
    const int32_t id = answer.GetTurnaround();
    const auto request = std::dynamic_pointer_cast<CTicRequest>(FindRequest(id));
    if (!request) return;
    if (request->m_splits) answer.SetSplits(request->m_splits.get());
    if (const int count = answer.GetCount(); count && IsLogged(LogSwitch::TickMgr))
        Log(3, "count=%d, %s -> %s", count, LocalTimeText(answer.GetTic(0).GetTime()), LocalTimeText(answer.GetTic(count - 1).GetTime()));
    if (!request->HasCallback()) {
        Log(1, "client abandoned their callback.");
        return;
    }

    const int status = answer.GetStatus();
    const bool served = status == 0 || status == kErrorServed || (!answer.IsExtendedAnswer() && status >= 1 && status <= 3);
    if (!served) {
        if (status == kErrorAskLater && answer.IsExtendedAnswer()) RemoveRequest(id);
        return request->OnError(status == kNotEntitled ? int(kErrorNotEntitled) : status);
    }
    const bool askMore = answer.IsExtendedAnswer() && answer.IsLast() && answer.HasMoreData();
    if (answer.IsLast() && !askMore) {
        RemoveRequest(id);
        return request->Deliver(answer, 1);
    }
    request->m_continued = answer.IsExtendedAnswer();
    request->m_continuationKey = answer.GetKey();
    request->m_lastActivity = m_manager.GetServerTime();
    request->Deliver(answer, 0);
    if (askMore && FindRequest(id) == request) AskMoreTics(*request, id, answer.GetRangeStart());
}

// The key stands for the whole request, options included.
void CTickMgr::AskMoreTics(CTicRequest& request, int32_t id, int32_t oldest) {
    request.Init(std::string(request.m_symbol).c_str(), request.m_startTime, oldest - 1);
    const uint64_t key = request.m_continuationKey;
    if (tolbrin::RequestTicks(GetHandle(), request.m_symbol.c_str(), request.m_startTime, request.m_endTime, request.m_options.c_str(), id,
                              uint32_t(key), uint32_t(key >> 32))
        == tolbrin::kOk)
        return;
    Log(1, "unsubscribe: ERROR: could not make MORE DATA request");
    const auto ended = FindRequest(id);
    RemoveRequest(id);
    if (ended) ended->OnError(kErrorFeedLost);
}
