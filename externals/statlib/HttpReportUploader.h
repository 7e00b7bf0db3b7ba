// Sends one block of bytes to a report server with one HTTP PUT. Blocks the caller's thread, on which the callback is called too.
#pragma once
#include "platform/core/include/Sockets.h"

#include <optional>

namespace statlib {

// Stands for the maker's server in delivered settings. It is never looked up and never connected to.
constexpr char kBuiltInReportServer[] = "http://reports.zentrik.example";
constexpr char kAlternativeReportAddress[] = "";

class UploadStatusCallback {
public:
    virtual ~UploadStatusCallback() = default;
    virtual bool IsCancelled() = 0;
    virtual void OnProgress(uint32_t done, uint32_t total) = 0; // bytes of header and body
    virtual void OnError(const std::string& text) = 0;          // not after a cancellation
    virtual void OnSuccess() = 0;
    virtual void OnFinished() = 0; // always, and last
};

class StatusCallbackStub : public UploadStatusCallback {
public:
    bool IsCancelled() override { return false; }
    void OnProgress(uint32_t, uint32_t) override {}
    void OnError(const std::string& error) override { text = error; }
    void OnSuccess() override {
        success = true;
        text = "no errors";
    }
    void OnFinished() override {}

    bool success = false;
    std::string text = "undefined error";
};

struct NetworkAddress {
    std::string host;
    int port = 0;

    std::string Text() const { return host + ":" + std::to_string(port); }
    bool operator==(const NetworkAddress&) const = default;
};
// From an http URL, a list of proxies with an http entry, or "host:port". Without a port it is 8080.
std::optional<NetworkAddress> ParseAddress(std::string_view text);

class HttpReportUploader {
public:
    static constexpr DWORD kUsualPatience = 30000; // ms without progress after which an upload fails

    // Body and callback are the caller's.
    HttpReportUploader(std::string_view body, UploadStatusCallback& callback, DWORD patience = kUsualPatience)
        : m_body(body), m_callback(callback), m_patience(patience) {}

    bool Upload(const std::string& url, const std::string& alternativeAddress = kAlternativeReportAddress, bool useProxy = true);

private:
    bool Connect(const NetworkAddress& target, const std::string& alternativeAddress, bool useProxy);
    bool Dial(const NetworkAddress& address, const std::optional<NetworkAddress>& alternative);
    bool Await(CWaitable& ready, DWORD ms); // false after that time, or when cancelled
    bool Send(std::string_view bytes);
    bool SendRequest(const std::string& url, const NetworkAddress& target);
    bool ReceiveAnswer();
    bool Fail(std::string text);
    bool FailInTransport(const char* message, int error, const std::string& host = "");

    std::string_view m_body;
    UploadStatusCallback& m_callback;
    DWORD m_patience;
    std::shared_ptr<CStreamSocket> m_socket = std::make_shared<CStreamSocket>(); // shared with the thread that connects
    std::string m_error;
};

} // namespace statlib
