#include "quillmod/feeds/FeedMgr.h"

#include "quillmod/base/Logging.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/feeds/FeedPool.h"
#include "quillmod/include/Errors.h"

#include <algorithm>
#include <utility>

static constexpr uint32_t kUsualBuffer = 0x190000;
static constexpr uint32_t kBufferStep = 0x8000;
static constexpr uint32_t kLargestMessage = 64 << 20;
static constexpr int kRequestTimeout = 240, kLongestBetweenChecks = 120; // seconds

CFeedMgr::CFeedMgr(FeedOwner& manager, std::string server, std::string user, std::string password, const char* name)
    : m_manager(manager), m_server(std::move(server)), m_user(std::move(user)), m_password(std::move(password)), m_name(name),
      m_requestLock(manager.IsSingleThreaded()) {}

CFeedMgr::~CFeedMgr() = default;

tolbrin::Handle CFeedMgr::GetHandle() const {
    IConnectionProvider* const provider = m_manager.GetConnectionProvider();
    return provider ? provider->GetFeedHandle(GetFeedKind()) : m_handle;
}

int CFeedMgr::OpenConnection(FeedPool& pool, int service, int flags) {
    m_connected = 0;
    if (m_manager.GetConnectionProvider()) return tolbrin::kOk;
    m_pool = &pool;
    m_service = service;
    m_openFlags = flags;
    const bool window = pool.IsWindowMode();
    return tolbrin::Open(m_server.c_str(), m_user.c_str(), m_password.c_str(), service, &m_handle, window ? nullptr : &m_event,
                         window ? pool.GetWindow() : 0, window ? UINT(pool.GetFeedMessageId(this)) : 0, flags);
}

void CFeedMgr::CloseConnection() {
    if (const tolbrin::Handle handle = std::exchange(m_handle, 0)) tolbrin::Close(handle);
}

// The status is told last: a listener may stop the manager, which then closes the new connection too.
void CFeedMgr::ReopenConnection() {
    CloseConnection();
    OpenConnection(*m_pool, m_service, m_openFlags);
    ReportStatus(kStatusRetrying, tolbrin::kTooSmall);
}

void CFeedMgr::LogOnAnew(const std::string& user, const std::string& password) {
    if (!m_pool || (user == m_user && password == m_password && !std::exchange(m_refused, false))) return;
    m_user = user;
    m_password = password;
    m_manager.KeepUntilEnd(std::make_shared<EntitlementLists>(std::exchange(m_entitlements, {}))); // hosts keep pointers to them
    const bool wasConnected = IsConnected();
    CloseConnection();
    OpenConnection(*m_pool, m_service, m_openFlags);
    if (wasConnected) ReportStatus(kStatusDisconnected, 0);
}

void CFeedMgr::ReportStatus(int status, int code) {
    SetStatus(status, code);
    m_connected = status == kStatusConnected;
    if (status == kStatusConnected) {
        {
            IAutoLock lock(&m_requestLock);
            for (auto& [id, waiting] : m_requests) waiting.sent = true;
        }
        m_manager.NotifyFeedConnected(this, code);
    } else if (status == kStatusRetrying) {
        m_manager.NotifyFeedRetry(this, code);
    } else {
        m_manager.NotifyFeedDisconnected(this, code);
    }
}

bool CFeedMgr::TakeConnectionNotice(int kind, int sub) {
    switch (kind) {
    case tolbrin::kConnected:
        m_refused = sub != 0;
        m_refused ? ReportStatus(kStatusDisconnected, sub) : OnConnected();
        return true;
    case tolbrin::kLost: ReportStatus(kStatusDisconnected, sub); return true;
    case tolbrin::kRetrying: ReportStatus(kStatusRetrying, sub); return true;
    }
    return false;
}

int CFeedMgr::ReadMessages(int limit) {
    // A listener may open a dialog, whose message loop reads on: that reading gets a buffer of its own.
    std::unique_ptr<uint8_t[]> usual = std::move(m_buffer), larger;
    if (!usual) usual = std::make_unique_for_overwrite<uint8_t[]>(kUsualBuffer);
    uint8_t* data = usual.get();
    uint32_t capacity = kUsualBuffer;
    int result = -999;
    for (int reads = 0, delivered = 0; limit == 0 || delivered < limit; ++reads) {
        int kind = 0, sub = 0, textLength = 255;
        char text[256];
        uint32_t size = capacity;
        result = tolbrin::Read(m_handle, &kind, &sub, text, &textLength, data, &size, 1);
        if (result == tolbrin::kOk) {
            m_manager.CountMessage();
            OnMessage(kind, sub, text, textLength, data, int(size));
            ++delivered;
            continue;
        }
        if (result == tolbrin::kEmpty && reads == 0) m_manager.CountEmptyDrain();
        if (result != tolbrin::kTooSmall || size < capacity) break;
        if (size > kLargestMessage) {
            TraceMessage("%s: a message of %u bytes, connecting anew\n", m_name, size);
            ReopenConnection();
            break;
        }
        capacity = (size / kBufferStep + 1) * kBufferStep;
        larger = std::make_unique_for_overwrite<uint8_t[]>(capacity);
        data = larger.get();
    }
    m_buffer = std::move(usual);
    return result;
}

template <class Test> std::vector<std::shared_ptr<CRequest>> CFeedMgr::TakeRequests(Test test) {
    std::vector<std::shared_ptr<CRequest>> taken;
    IAutoLock lock(&m_requestLock);
    for (auto it = m_requests.begin(); it != m_requests.end();) {
        if (!test(it->second)) {
            ++it;
            continue;
        }
        taken.push_back(std::move(it->second.request));
        it = m_requests.erase(it);
    }
    return taken;
}

int CFeedMgr::checkTimeout() {
    const int32_t now = m_manager.GetServerTime(), before = std::exchange(m_lastCheckTime, now);
    {
        IAutoLock lock(&m_requestLock);
        TraceMessage("CFeedMgr::checkTimeout() outstanding=%d\n", int(m_requests.size()));
        // Any longer, and the clock was set forward: no request is as old as it looks.
        if (const int64_t skipped = int64_t(now) - before - kLongestBetweenChecks; before && skipped > 0)
            for (auto& [id, waiting] : m_requests)
                waiting.request->m_lastActivity = int32_t(std::min<int64_t>(waiting.request->m_lastActivity + skipped, now));
    }
    const auto forgotten = TakeRequests(
        [&](const Waiting& waiting) { return waiting.sent && int64_t(now) - waiting.request->m_lastActivity > kRequestTimeout; });
    for (const auto& request : forgotten) {
        TraceMessage("Kvr Server appears to have forgotten about us\n");
        request->OnError(kErrorNoAnswer);
        request->Detach();
    }
    return int(forgotten.size());
}

void CFeedMgr::CancelAllRequests(int code) {
    for (const auto& request : TakeRequests([](const Waiting&) { return true; })) request->OnError(code);
}

void CFeedMgr::CancelSentRequests(int code) {
    for (const auto& request : TakeRequests([](const Waiting& waiting) { return waiting.sent; })) request->OnError(code);
}

bool CFeedMgr::RegisterRequest(int32_t id, std::shared_ptr<CRequest> request) {
    IAutoLock lock(&m_requestLock);
    return m_requests.insert({id, {std::move(request), m_connected != 0}}).second;
}

std::shared_ptr<CRequest> CFeedMgr::FindRequest(int32_t id) const {
    IAutoLock lock(&m_requestLock);
    const auto found = m_requests.find(id);
    return found == m_requests.end() ? nullptr : found->second.request;
}

int CFeedMgr::RemoveRequest(int32_t id) {
    std::shared_ptr<CRequest> removed; // ends after the lock
    IAutoLock lock(&m_requestLock);
    const auto found = m_requests.find(id);
    if (found == m_requests.end()) return 0;
    removed = std::move(found->second.request);
    m_requests.erase(found);
    return 1;
}

std::vector<std::pair<int32_t, std::shared_ptr<CRequest>>> CFeedMgr::ReportConnected() {
    std::vector<std::pair<int32_t, std::shared_ptr<CRequest>>> requests;
    {
        IAutoLock lock(&m_requestLock);
        for (const auto& [id, waiting] : m_requests) requests.emplace_back(id, waiting.request);
    }
    ReportStatus(kStatusConnected, 0);
    std::erase_if(requests, [this](const auto& entry) { return FindRequest(entry.first) != entry.second; });
    return requests;
}

int CFeedMgr::GetEntitlementCount(int list) const { return int(GetEntitlementList(list).size()); }

const IEntitlement* CFeedMgr::GetEntitlement(int list, int index) const {
    const EntitlementList& entries = GetEntitlementList(list);
    return index >= 0 && size_t(index) < entries.size() ? &entries[size_t(index)] : nullptr;
}

const IEntitlement* CFeedMgr::FindEntitlement(int list, const char* name) const {
    if (!name) return nullptr;
    for (const CEntitlement& entry : GetEntitlementList(list))
        if (std::string_view(entry.GetName()) == name) return &entry;
    return nullptr;
}

void CFeedMgr::LoadEntitlements(tolbrin::Block* block, int list) {
    int size = tolbrin::FieldSize(block);
    if (size <= 0) return;
    std::vector<const char*> buffer(size_t(size) / sizeof(char*) + 1); // the answer begins with an array of pointers
    const char* const* text = tolbrin::FieldList(block, buffer.data(), &size);
    auto& entries = const_cast<EntitlementList&>(GetEntitlementList(list));
    for (; text && *text; ++text) {
        std::vector<std::string> parts;
        SplitTokens(*text, parts, ",");
        if (parts.size() >= 2) entries.emplace_back(std::move(parts[0]), std::move(parts[1]));
    }
    m_manager.NotifyFeedEntitlements(this, list);
}
