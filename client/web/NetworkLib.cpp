#include "client/web/NetworkLib.h"

#include "outside/marketline/Dialer.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <mutex>

namespace NetworkLib {
namespace {

constexpr int kMostTransfers = 6;
constexpr long kFirstErrorStatus = 400;

constexpr struct {
    int number;
    NetworkError kind;
} kKinds[] = {{HttpsLib::kNoError, NetworkError::None},
              {HttpsLib::kUnsupportedProtocol, NetworkError::ProtocolNotSupported},
              {HttpsLib::kHostNotResolved, NetworkError::HostNotFound},
              {HttpsLib::kProxyNotResolved, NetworkError::ProxyNotFound},
              {HttpsLib::kCannotConnect, NetworkError::ConnectionFailed},
              {HttpsLib::kFtpAcceptTimedOut, NetworkError::ConnectionFailed},
              {HttpsLib::kTlsConnectFailed, NetworkError::TlsHandshakeFailed},
              {HttpsLib::kAccessDenied, NetworkError::AccessDenied},
              {HttpsLib::kFileNotReadable, NetworkError::ContentNotFound},
              {HttpsLib::kRemoteFileNotFound, NetworkError::ContentNotFound},
              {HttpsLib::kReceiveFailed, NetworkError::ReceiveFailure},
              {HttpsLib::kAborted, NetworkError::Cancelled}};

std::mutex s_libraryLock;
HttpsLib::Library* s_library = nullptr; // no static object: the session shuts it down while the process ends

// False when the market is meant and none runs.
bool AimAtMarket(HttpsLib::RequestOptions& options) {
    const std::string pattern = Format("https://%s/", kDataServerPattern);
    if (!options.url.starts_with(pattern)) return true;
    const int port = marketline::PortOfRunning("market", "web");
    options.url.replace(0, pattern.size(), Format("https://%s:%d/", marketline::kThisComputer, port));
    const std::string certificate = GetPrivateProfileString("market", "certificate", "", 0, RunFolder() + "market");
    return port > 0 && ReadWholeFile(SuiteFolder() + certificate, options.ownCertificate);
}

} // namespace

bool NetworkLibHolder::init() {
    const std::lock_guard lock(s_libraryLock);
    if (!s_library) s_library = new HttpsLib::Library(kMostTransfers);
    return s_library->result().number == HttpsLib::kNoError;
}

void NetworkLibHolder::shutdown() {
    std::unique_ptr<HttpsLib::Library> library; // waits for its worker outside the lock
    const std::lock_guard lock(s_libraryLock);
    library.reset(std::exchange(s_library, nullptr));
}

std::unique_ptr<HttpsLib::Request> StartRequest(HttpsLib::RequestOptions options, HttpsLib::ProgressListener listener) {
    if (!AimAtMarket(options)) {
        listener.onFinished({{HttpsLib::kCannotConnect, "The market is not running"}});
        return nullptr;
    }
    const std::lock_guard lock(s_libraryLock);
    if (s_library) return s_library->start(std::move(options), std::move(listener));
    listener.onFinished({{HttpsLib::kNoHandle, HttpsLib::errorText(HttpsLib::kNoHandle)}});
    return nullptr;
}

std::optional<HttpError> ErrorOf(const HttpsLib::Response& response) {
    if (response.result.number == HttpsLib::kNoError && response.status < kFirstErrorStatus) return std::nullopt;
    HttpError error{NetworkError::Other, response.result.text, response.status};
    for (const auto& row : kKinds)
        if (row.number == response.result.number) error.kind = row.kind;
    return error;
}

std::string HttpError::Reason() const {
    constexpr long kUnauthorized = 401;
    if (kind != NetworkError::None) return text;
    return Format("HTTP status %d%s", status, status == kUnauthorized ? ": the account is refused" : "");
}

// Only the requester owns these; what is on its way through the message loop finds out by a weak pointer that it was cancelled.
struct HTTPRequester::Running {
    std::string url;
    HttpSubscriber subscriber;
    std::unique_ptr<HttpsLib::Request> request;
};

HTTPRequester::HTTPRequester() = default;
HTTPRequester::~HTTPRequester() = default;

void HTTPRequester::get(HttpRequestParams params, HttpSubscriber subscriber) {
    Start(HttpsLib::RequestType::Get, std::move(params), std::move(subscriber));
}
void HTTPRequester::post(HttpRequestParams params, HttpSubscriber subscriber) {
    Start(HttpsLib::RequestType::Post, std::move(params), std::move(subscriber));
}
void HTTPRequester::put(HttpRequestParams params, HttpSubscriber subscriber) {
    Start(HttpsLib::RequestType::Put, std::move(params), std::move(subscriber));
}

void HTTPRequester::cancel(const std::string& url) {
    std::erase_if(m_running, [&](const auto& running) { return running->url == url; });
}
void HTTPRequester::cancelAll() { m_running.clear(); }

void HTTPRequester::Start(HttpsLib::RequestType type, HttpRequestParams params, HttpSubscriber subscriber) {
    const auto running = m_running.emplace_back(std::make_shared<Running>(Running{params.url, std::move(subscriber), nullptr}));
    const std::weak_ptr<Running> weak = running;
    HttpsLib::ProgressListener listener;
    listener.onFinished = [this, weak](HttpsLib::Response response) {
        if (weak.expired()) return;
        PostFunction([this, weak, response = std::move(response)] {
            if (const auto ended = weak.lock()) Finish(*ended, response);
        });
    };
    if (running->subscriber.onProgress)
        listener.onProgress = [weak](int64_t done, int64_t total) {
            PostFunction([=] {
                if (const auto moving = weak.lock()) moving->subscriber.onProgress(done, total);
            });
        };
    running->request = StartRequest({std::move(params.url), type, std::move(params.headers), std::move(params.body)}, std::move(listener));
}

void HTTPRequester::Finish(const Running& running, const HttpsLib::Response& response) {
    std::erase_if(m_running, [&](const auto& each) { return each.get() == &running; });
    if (const auto error = ErrorOf(response))
        running.subscriber.onRequestError(*error);
    else
        running.subscriber.onDataReady(response.body);
}

} // namespace NetworkLib
