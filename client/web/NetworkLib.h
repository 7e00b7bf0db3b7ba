// Web requests for the GUI thread: answers come from its message loop, and none after a cancel. An address whose host is
// kDataServerPattern means the web port of the market that runs at that moment.
#pragma once
#include "client/web/HttpsLib.h"

#include <optional>
#include <vector>

namespace NetworkLib {

// The one HttpsLib::Library of the client library. Without it every request fails.
class NetworkLibHolder {
public:
    [[nodiscard]] static bool init();
    static void shutdown();
};

struct HttpRequestParams {
    std::string url; // encoded; it may hold a password, so it is never logged
    std::map<std::string, std::string> headers;
    std::string body;
};

enum class NetworkError {
    None, // the server answered with a status of 400 or more
    ProtocolNotSupported,
    HostNotFound,
    ProxyNotFound,
    ConnectionFailed,
    TlsHandshakeFailed,
    AccessDenied,
    ContentNotFound,
    ReceiveFailure,
    Cancelled,
    Other
};

struct HttpError {
    NetworkError kind = NetworkError::None;
    std::string text;
    long status = 0;

    std::string Reason() const; // for a log
};

// Exactly one of the first two is called. Inside, the requester may be used or destroyed.
struct HttpSubscriber {
    std::function<void(const std::string& body)> onDataReady;
    std::function<void(const HttpError&)> onRequestError;
    std::function<void(int64_t done, int64_t total)> onProgress; // may be empty
};

// Holds the requests of one owner, and cancels them when it goes.
class HTTPRequester {
public:
    HTTPRequester();
    ~HTTPRequester();
    HTTPRequester(const HTTPRequester&) = delete;
    HTTPRequester& operator=(const HTTPRequester&) = delete;

    void get(HttpRequestParams params, HttpSubscriber subscriber);
    void post(HttpRequestParams params, HttpSubscriber subscriber);
    void put(HttpRequestParams params, HttpSubscriber subscriber);
    void cancel(const std::string& url);
    void cancelAll();
    bool isBusy() const { return !m_running.empty(); }

private:
    struct Running;
    void Start(HttpsLib::RequestType type, HttpRequestParams params, HttpSubscriber subscriber);
    void Finish(const Running& running, const HttpsLib::Response& response);

    std::vector<std::shared_ptr<Running>> m_running;
};

// For worker threads, which get their answer on the thread of HttpsLib. Null when the listener has heard of a failure already.
[[nodiscard]] std::unique_ptr<HttpsLib::Request> StartRequest(HttpsLib::RequestOptions options, HttpsLib::ProgressListener listener);
std::optional<HttpError> ErrorOf(const HttpsLib::Response& response);

} // namespace NetworkLib
