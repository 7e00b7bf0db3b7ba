// HTTP and HTTPS transfers, all driven by one worker thread. Certificates are always checked, and no redirect is followed.
#pragma once
#include "client/web/HttpsErrors.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

namespace HttpsLib {

enum class RequestType { Get, Post, Put };

struct RequestOptions {
    std::string url;
    RequestType type = RequestType::Get;
    std::map<std::string, std::string> headers;
    std::string body;
    std::string ownCertificate; // see PrepareTransfer
    uint32_t silenceMs = 30000; // a server that sends and takes no byte for so long is given up
};

struct Response {
    Result result; // a status of 400 or more is no failure here
    long status = 0;
    std::string body;
};

// Called on the worker thread, which they must neither hold up nor ask to abort a request.
struct ProgressListener {
    std::function<void(Response)> onFinished;
    std::function<void(int64_t done, int64_t total)> onProgress; // of the download for GET, else of the upload; may be empty
};

class Transfer;
class RequestManager;

// A started transfer; it ends with this object at the latest.
class Request {
public:
    explicit Request(std::shared_ptr<Transfer> transfer) : m_transfer(std::move(transfer)) {}
    ~Request() { abort(); }
    Request(const Request&) = delete;
    Request& operator=(const Request&) = delete;

    // Ends it with kAborted unless it has ended. Doesn't wait for the network, but for a listener that is just being called.
    void abort();

private:
    std::shared_ptr<Transfer> m_transfer;
};

// May be used from any thread. What still runs when it goes ends with kAborted.
class Library {
public:
    explicit Library(int maxTransfers); // further ones wait their turn
    ~Library();

    const Result& result() const { return m_result; } // of libcurl's start
    // The listener hears of the end exactly once.
    [[nodiscard]] std::unique_ptr<Request> start(RequestOptions options, ProgressListener listener);

private:
    Result m_result;
    std::shared_ptr<RequestManager> m_manager;
};

} // namespace HttpsLib
