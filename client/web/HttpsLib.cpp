#include "client/web/HttpsLib.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Curl.h"
#include "platform/core/include/Threads.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <utility>

namespace HttpsLib {

static constexpr size_t kLargestBody = 64 << 20;
static constexpr int kBusyWaitMs = 250, kIdleWaitMs = 3600000; // the former bounds how late silence is noticed

static Result ResultOf(int number) { return {number, errorText(number)}; }

// One transfer. But for Finish and HasEnded it belongs to the worker.
class Transfer {
public:
    Transfer(RequestOptions options, ProgressListener listener, std::function<void()> wakeWorker)
        : wakeWorker(std::move(wakeWorker)), m_options(std::move(options)), m_listener(std::move(listener)) {}

    const std::function<void()> wakeWorker;

    CURL* Open();
    void Close();
    bool IsSilent() const { return TickCount64() - m_lastByte > m_options.silenceMs; }
    Response TakeResponse(CURLcode code);

    bool HasEnded() const { return m_ended; }
    // False when it had ended before.
    bool Finish(Response response) {
        const std::lock_guard lock(m_listenerLock);
        if (m_ended.exchange(true)) return false;
        m_listener.onFinished(std::move(response));
        return true;
    }

private:
    template <class V> void Set(CURLoption option, V value) { curl_easy_setopt(m_handle, option, value); }
    static size_t Write(char* data, size_t, size_t size, void* context);
    static int Progress(void* context, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal, curl_off_t up);

    const RequestOptions m_options;
    const ProgressListener m_listener;
    std::mutex m_listenerLock; // once an abort has returned, the listener is not running either
    std::atomic<bool> m_ended = false;
    CURL* m_handle = nullptr;
    curl_slist* m_headers = nullptr;
    char m_problem[CURL_ERROR_SIZE] = "";
    std::string m_received;
    int64_t m_moved = 0, m_reported = -1; // bytes
    uint64_t m_lastByte = 0;
};

CURL* Transfer::Open() {
    m_handle = curl_easy_init();
    if (!m_handle) return nullptr;
    m_lastByte = TickCount64();
    PrepareTransfer(m_handle, m_options.url, m_options.ownCertificate);
    for (const auto& [name, value] : m_options.headers) m_headers = curl_slist_append(m_headers, (name + ": " + value).c_str());
    Set(CURLOPT_HTTPHEADER, m_headers);
    Set(CURLOPT_ERRORBUFFER, m_problem);
    Set(CURLOPT_WRITEFUNCTION, Write);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_NOPROGRESS, 0L);
    Set(CURLOPT_XFERINFOFUNCTION, Progress);
    Set(CURLOPT_XFERINFODATA, this);
    if (m_options.type != RequestType::Get) {
        Set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(m_options.body.size()));
        Set(CURLOPT_POSTFIELDS, m_options.body.c_str());
    }
    if (m_options.type == RequestType::Put) Set(CURLOPT_CUSTOMREQUEST, "PUT");
    return m_handle;
}

void Transfer::Close() {
    curl_easy_cleanup(std::exchange(m_handle, nullptr));
    curl_slist_free_all(std::exchange(m_headers, nullptr));
}

Response Transfer::TakeResponse(CURLcode code) {
    Response response{ResultOf(fromCurlCode(code)), 0, std::move(m_received)};
    if (code != CURLE_OK && *m_problem) response.result.text = m_problem;
    curl_easy_getinfo(m_handle, CURLINFO_RESPONSE_CODE, &response.status);
    return response;
}

size_t Transfer::Write(char* data, size_t, size_t size, void* context) {
    std::string& received = static_cast<Transfer*>(context)->m_received;
    if (received.size() + size > kLargestBody) return 0;
    received.append(data, size);
    return size;
}

int Transfer::Progress(void* context, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal, curl_off_t up) {
    Transfer& self = *static_cast<Transfer*>(context);
    if (std::exchange(self.m_moved, down + up) != down + up) self.m_lastByte = TickCount64();
    const bool downloads = self.m_options.type == RequestType::Get;
    const int64_t done = downloads ? down : up;
    if (done <= self.m_reported || !self.m_listener.onProgress) return 0;
    self.m_reported = done;
    const std::lock_guard lock(self.m_listenerLock);
    if (!self.m_ended) self.m_listener.onProgress(done, downloads ? downTotal : upTotal);
    return 0;
}

class RequestManager {
public:
    explicit RequestManager(int maxTransfers) : m_maxTransfers(size_t(maxTransfers)) {
        m_worker.Start([this] { return Run(); });
    }
    ~RequestManager() { curl_multi_cleanup(m_multi); }

    bool IsUsable() const { return m_multi != nullptr; }
    void Wake() { curl_multi_wakeup(m_multi); }
    void Add(std::shared_ptr<Transfer> transfer) {
        const std::lock_guard lock(m_pendingLock);
        m_pending.push_back(std::move(transfer));
        Wake();
    }
    void Stop() {
        m_stop = true;
        Wake();
        m_worker.Join();
    }

private:
    int Run();
    std::shared_ptr<Transfer> TakePending();
    void Begin(const std::shared_ptr<Transfer>& transfer);
    void End(CURL* handle, Response response);
    void EndFinished();

    CURLM* const m_multi = curl_multi_init();
    const size_t m_maxTransfers;
    std::mutex m_pendingLock;
    std::deque<std::shared_ptr<Transfer>> m_pending;
    std::map<CURL*, std::shared_ptr<Transfer>> m_active;
    std::atomic<bool> m_stop = false;
    CThread m_worker;
};

int RequestManager::Run() {
    while (m_multi && !m_stop) {
        int running = 0;
        curl_multi_perform(m_multi, &running);
        EndFinished();
        while (m_active.size() < m_maxTransfers) {
            const auto transfer = TakePending();
            if (!transfer) break;
            if (!transfer->HasEnded()) Begin(transfer);
        }
        // Returns early when one of libcurl's own timers is due, as it is for a transfer that was just added.
        curl_multi_poll(m_multi, nullptr, 0, m_active.empty() ? kIdleWaitMs : kBusyWaitMs, nullptr);
    }
    while (!m_active.empty()) End(m_active.begin()->first, {ResultOf(kAborted)});
    while (const auto transfer = TakePending()) transfer->Finish({ResultOf(kAborted)});
    return 0;
}

std::shared_ptr<Transfer> RequestManager::TakePending() {
    const std::lock_guard lock(m_pendingLock);
    if (m_pending.empty()) return nullptr;
    std::shared_ptr<Transfer> first = std::move(m_pending.front());
    m_pending.pop_front();
    return first;
}

void RequestManager::Begin(const std::shared_ptr<Transfer>& transfer) {
    CURL* const handle = transfer->Open();
    if (!handle) {
        transfer->Finish({ResultOf(kNoHandle)});
        return;
    }
    m_active[handle] = transfer;
    if (const CURLMcode code = curl_multi_add_handle(m_multi, handle)) End(handle, {ResultOf(fromMultiCode(code))});
}

void RequestManager::End(CURL* handle, Response response) {
    const std::shared_ptr<Transfer> transfer = std::move(m_active.extract(handle).mapped());
    transfer->Finish(std::move(response));
    curl_multi_remove_handle(m_multi, handle);
    transfer->Close();
}

void RequestManager::EndFinished() {
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(m_multi, &left))
        if (const auto found = m_active.find(message->easy_handle); found != m_active.end() && message->msg == CURLMSG_DONE)
            End(found->first, found->second->TakeResponse(message->data.result));
    for (auto next = m_active.begin(); next != m_active.end();) {
        const auto& [handle, transfer] = *next++;
        if (transfer->HasEnded() || transfer->IsSilent()) End(handle, {ResultOf(kTimedOut)}); // an aborted one hears nothing more
    }
}

void Request::abort() {
    if (m_transfer->Finish({ResultOf(kAborted)})) m_transfer->wakeWorker();
}

Library::Library(int maxTransfers) : m_result(ResultOf(fromCurlCode(StartCurl()))) {
    if (m_result.number != kNoError) return;
    m_manager = std::make_shared<RequestManager>(maxTransfers);
    if (!m_manager->IsUsable()) m_result = ResultOf(kNoHandle);
}

Library::~Library() {
    if (m_manager) m_manager->Stop();
}

std::unique_ptr<Request> Library::start(RequestOptions options, ProgressListener listener) {
    const auto transfer = std::make_shared<Transfer>(std::move(options), std::move(listener), [weak = std::weak_ptr(m_manager)] {
        if (const auto manager = weak.lock()) manager->Wake();
    });
    if (m_result.number == kNoError)
        m_manager->Add(transfer);
    else
        transfer->Finish({m_result});
    return std::make_unique<Request>(transfer);
}

} // namespace HttpsLib
