// HTTP requests, blocking on the caller's thread. No redirect is followed and nothing is cached.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

// What CInternetException::m_dwError tells.
// clang-format off
enum InternetError {
    kInternetTimeout = 12002, kInternetBadUrl = 12005, kInternetNameNotResolved = 12007, kInternetCancelled = 12017,
    kInternetCannotConnect = 12029, kInternetConnectionReset = 12031, kInternetBadResponse = 12152, kInternetNotSecure = 12175
};

// What the status callback hears; only the steps that a request really takes.
enum InternetStatus {
    kResolvingName = 10, kNameResolved = 11, kConnectingToServer = 20, kConnectedToServer = 21, kSendingRequest = 30, kRequestSent = 31,
    kReceivingResponse = 40, kResponseReceived = 41, kClosingConnection = 50, kConnectionClosed = 51, kHandleCreated = 60,
    kHandleClosing = 70, kRequestComplete = 100, kRedirect = 110
};
// clang-format on

class CInternetException : public std::runtime_error {
public:
    CInternetException(int code, const std::string& text) : std::runtime_error(text), m_dwError(code) {}
    int m_dwError;
};

class CHttpFile {
public:
    ~CHttpFile();
    void AddHeader(const std::string& text, bool replace = false); // one or several lines "name: value"
    void SendRequest(const std::string& body = "");                // comes back with the answer's head
    int QueryStatus() const;
    std::string QueryHeader(const std::string& name) const;
    [[nodiscard]] int Read(void* buffer, int size); // 0 at the end
    std::string ReadAll(size_t limit = 64u << 20);
    void Abort(); // from any thread

private:
    friend class CHttpConnection;
    struct Impl;
    explicit CHttpFile(std::shared_ptr<Impl> impl);
    std::shared_ptr<Impl> m_impl;
};

class CHttpConnection {
public:
    enum {
        Secure = 1,    // certificates are always checked
        BasicLogOn = 2 // user and password go with the request, without waiting to be asked for
    };
    std::unique_ptr<CHttpFile> OpenRequest(const std::string& verb, const std::string& object, int flags = 0);

private:
    friend class CInternetSession;
    struct Impl;
    std::shared_ptr<Impl> m_impl;
};

class CInternetSession {
public:
    explicit CInternetSession(const std::string& agent);
    ~CInternetSession();
    CHttpConnection GetHttpConnection(const std::string& server, int port, const std::string& user = "", const std::string& password = "");
    void SetTimeouts(DWORD connectMs, DWORD receiveMs);
    void SetStatusCallback(std::function<void(int status)> callback);

private:
    struct Impl;
    std::shared_ptr<Impl> m_impl;
};

struct UrlParts {
    std::string service; // empty for anything but http and https
    std::string server, object, extra;
    int port = 0;
};
bool ParseUrl(const std::string& text, UrlParts& out, bool decode = false);
bool IsOnline();
