#include "platform/core/include/Http.h"

#include "platform/core/include/Curl.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/Deadline.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <utility>
#include <vector>

struct HttpSession { // shared by its connections and requests, which may outlive it
    std::string agent;
    DWORD connectMs = 60000, receiveMs = 30000;
    std::function<void(int)> status;

    void Tell(int step) const {
        if (status) status(step);
    }
};
struct CInternetSession::Impl : HttpSession {};

struct CHttpConnection::Impl {
    std::shared_ptr<HttpSession> session;
    std::string server, user, password;
    int port = 0;
};

// One request. The transfer is driven from the caller's own calls; only Abort comes from elsewhere.
struct CHttpFile::Impl {
    static constexpr size_t kPauseAt = 1 << 20; // what is kept while nobody reads

    std::shared_ptr<HttpSession> session;
    CURLM* multi = curl_multi_init();
    CURL* transfer = curl_easy_init();
    curl_slist* headerList = nullptr;
    std::vector<std::pair<std::string, std::string>> headers, answer;
    std::string body;
    char problem[CURL_ERROR_SIZE] = "";
    std::string received;
    size_t read = 0;
    bool headCame = false, paused = false, ended = false;
    std::optional<CInternetException> failure;
    std::atomic<bool> aborted = false;

    ~Impl() {
        session->Tell(kHandleClosing);
        curl_multi_remove_handle(multi, transfer);
        curl_easy_cleanup(transfer);
        curl_multi_cleanup(multi);
        curl_slist_free_all(headerList);
    }
    template <class V> void Set(CURLoption option, V value) { curl_easy_setopt(transfer, option, value); }

    static size_t TakeHeader(char* data, size_t, size_t size, void* context) {
        auto& self = *static_cast<Impl*>(context);
        const std::string line = Trim({data, size});
        if (line.starts_with("HTTP/")) {
            self.answer.clear(); // an intermediate one stood before
            self.session->Tell(kRequestSent);
            self.session->Tell(kReceivingResponse);
        }
        if (line.empty()) {
            long code = 0;
            curl_easy_getinfo(self.transfer, CURLINFO_RESPONSE_CODE, &code);
            self.headCame = code >= 200;
        }
        if (const size_t colon = line.find(':'); colon != std::string::npos)
            self.answer.emplace_back(line.substr(0, colon), Trim(line.substr(colon + 1)));
        return size;
    }
    static size_t TakeBody(char* data, size_t, size_t size, void* context) {
        auto& self = *static_cast<Impl*>(context);
        self.headCame = true;
        if (self.received.size() - self.read >= kPauseAt) {
            self.paused = true;
            return CURL_WRITEFUNC_PAUSE;
        }
        self.received.append(data, size);
        return size;
    }
    static int Connected(void* context, char*, char*, int, int) {
        const auto& session = *static_cast<Impl*>(context)->session;
        for (const int step : {kNameResolved, kConnectedToServer, kSendingRequest}) session.Tell(step);
        return CURL_PREREQFUNC_OK;
    }

    // Drives the transfer until `enough` or its end; silence longer than the session allows ends it as well.
    template <class F> void DriveUntil(F enough) {
        Deadline silence(session->receiveMs);
        curl_off_t moved = -1;
        bool connected = false;
        while (!ended && !enough()) {
            int running = 0, left = 0;
            curl_multi_perform(multi, &running);
            if (aborted) Fail(kInternetCancelled, "The request was cancelled.");
            while (const CURLMsg* message = curl_multi_info_read(multi, &left))
                if (message->msg == CURLMSG_DONE) Ended(message->data.result);
            if (ended || enough()) break;
            // Connecting has its own limit, which curl keeps.
            curl_off_t down = 0, up = 0;
            double connectTime = 0;
            curl_easy_getinfo(transfer, CURLINFO_SIZE_DOWNLOAD_T, &down);
            curl_easy_getinfo(transfer, CURLINFO_SIZE_UPLOAD_T, &up);
            curl_easy_getinfo(transfer, CURLINFO_PRETRANSFER_TIME, &connectTime);
            if (down + up != moved || connected != (connectTime > 0) || connectTime <= 0) silence = Deadline(session->receiveMs);
            moved = down + up;
            connected = connectTime > 0;
            if (silence.Passed()) Fail(kInternetTimeout, "The server did not answer in time.");
            curl_multi_poll(multi, nullptr, 0, int(std::min<DWORD>(silence.Left(), 1000)), nullptr);
        }
        if (failure && !enough()) throw *failure; // what came before it is still handed out
    }
    void Ended(CURLcode result) {
        ended = true;
        for (const int step : {kResponseReceived, kRequestComplete}) session->Tell(step);
        if (result != CURLE_OK) failure.emplace(ErrorOf(result), *problem ? problem : curl_easy_strerror(result));
    }
    static int ErrorOf(CURLcode result) {
        switch (result) {
        case CURLE_URL_MALFORMAT: return kInternetBadUrl;
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_RESOLVE_PROXY: return kInternetNameNotResolved;
        case CURLE_COULDNT_CONNECT: return kInternetCannotConnect;
        case CURLE_OPERATION_TIMEDOUT: return kInternetTimeout;
        case CURLE_SSL_CONNECT_ERROR:
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_SSL_CERTPROBLEM: return kInternetNotSecure;
        case CURLE_SEND_ERROR:
        case CURLE_RECV_ERROR:
        case CURLE_PARTIAL_FILE:
        case CURLE_GOT_NOTHING: return kInternetConnectionReset;
        default: return kInternetBadResponse;
        }
    }
    [[noreturn]] void Fail(int code, const char* text) {
        ended = true;
        curl_multi_remove_handle(multi, transfer);
        throw CInternetException(code, text);
    }
};

CHttpFile::CHttpFile(std::shared_ptr<Impl> impl) : m_impl(std::move(impl)) {}
CHttpFile::~CHttpFile() = default;

void CHttpFile::AddHeader(const std::string& text, bool replace) {
    for (const std::string& each : Split(text, '\n')) {
        const std::string line = Trim(each);
        const size_t colon = line.find(':');
        if (colon == std::string::npos) continue; // an empty line would end the head
        const std::string name = Trim(line.substr(0, colon));
        if (replace) std::erase_if(m_impl->headers, [&](const auto& header) { return CompareNoCase(header.first, name) == 0; });
        m_impl->headers.emplace_back(name, Trim(line.substr(colon + 1)));
    }
}

void CHttpFile::SendRequest(const std::string& body) {
    Impl& impl = *m_impl;
    impl.body = body;
    const auto add = [&](const std::string& line) { impl.headerList = curl_slist_append(impl.headerList, line.c_str()); };
    for (const auto& [name, value] : impl.headers) add(value.empty() ? name + ";" : name + ": " + value);
    // Left to itself, the transfer would add these.
    for (const char* name : {"Expect", "Content-Type"}) {
        const auto given = [&](const auto& header) { return CompareNoCase(header.first, name) == 0; };
        if (std::ranges::none_of(impl.headers, given)) add(std::string(name) + ":");
    }
    impl.Set(CURLOPT_HTTPHEADER, impl.headerList);
    if (!body.empty()) {
        impl.Set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
        impl.Set(CURLOPT_POSTFIELDS, impl.body.c_str());
    }
    for (const int step : {kResolvingName, kConnectingToServer}) impl.session->Tell(step);
    curl_multi_add_handle(impl.multi, impl.transfer);
    impl.DriveUntil([&] { return impl.headCame; });
}

int CHttpFile::QueryStatus() const {
    long status = 0;
    curl_easy_getinfo(m_impl->transfer, CURLINFO_RESPONSE_CODE, &status);
    return int(status);
}

std::string CHttpFile::QueryHeader(const std::string& name) const {
    for (const auto& [key, value] : m_impl->answer)
        if (CompareNoCase(key, name) == 0) return value;
    return "";
}

int CHttpFile::Read(void* buffer, int size) {
    Impl& impl = *m_impl;
    if (impl.read == impl.received.size()) {
        impl.received.clear();
        impl.read = 0;
        if (std::exchange(impl.paused, false)) curl_easy_pause(impl.transfer, CURLPAUSE_CONT);
        impl.DriveUntil([&] { return !impl.received.empty(); });
    }
    const size_t count = std::min(size_t(std::max(size, 0)), impl.received.size() - impl.read);
    impl.received.copy(static_cast<char*>(buffer), count, impl.read);
    impl.read += count;
    return int(count);
}

std::string CHttpFile::ReadAll(size_t limit) {
    std::string text;
    char buffer[1 << 14];
    for (int got; (got = Read(buffer, sizeof buffer)) > 0;) {
        text.append(buffer, size_t(got));
        if (text.size() > limit) m_impl->Fail(kInternetBadResponse, "The answer is too long.");
    }
    return text;
}

void CHttpFile::Abort() {
    m_impl->aborted = true;
    curl_multi_wakeup(m_impl->multi);
}

static bool IsServerName(const std::string& name) {
    return !name.empty() && std::ranges::all_of(name, [](unsigned char c) { return isalnum(c) || c == '.' || c == '-' || c == '_'; });
}

std::unique_ptr<CHttpFile> CHttpConnection::OpenRequest(const std::string& verb, const std::string& object, int flags) {
    if (!IsServerName(m_impl->server)) throw CInternetException(kInternetBadUrl, "The server's name is not valid.");
    auto impl = std::make_shared<CHttpFile::Impl>();
    impl->session = m_impl->session;
    impl->session->Tell(kHandleCreated);

    std::string url =
        Format("%s://%s:%d%s", flags & Secure ? "https" : "http", m_impl->server, m_impl->port, object.starts_with('/') ? "" : "/");
    for (const unsigned char c : object.substr(0, object.find('#')))
        url += c <= ' ' || c > '~' ? Format("%%%02X", c) : std::string(1, char(c));
    PrepareTransfer(impl->transfer, url);
    impl->Set(CURLOPT_PATH_AS_IS, 1L);
    impl->Set(CURLOPT_USERAGENT, impl->session->agent.c_str());
    impl->Set(CURLOPT_CONNECTTIMEOUT_MS, long(std::min<DWORD>(impl->session->connectMs, INT32_MAX)));
    impl->Set(CURLOPT_ERRORBUFFER, impl->problem);
    impl->Set(CURLOPT_HEADERFUNCTION, CHttpFile::Impl::TakeHeader);
    impl->Set(CURLOPT_HEADERDATA, impl.get());
    impl->Set(CURLOPT_WRITEFUNCTION, CHttpFile::Impl::TakeBody);
    impl->Set(CURLOPT_WRITEDATA, impl.get());
    impl->Set(CURLOPT_PREREQFUNCTION, CHttpFile::Impl::Connected);
    impl->Set(CURLOPT_PREREQDATA, impl.get());
    if (!m_impl->user.empty()) {
        impl->Set(CURLOPT_HTTPAUTH, long(flags & BasicLogOn ? CURLAUTH_BASIC : CURLAUTH_ANY));
        impl->Set(CURLOPT_USERNAME, m_impl->user.c_str());
        impl->Set(CURLOPT_PASSWORD, m_impl->password.c_str());
    }
    const std::string method = verb.empty() ? "GET" : Upper(verb);
    if (!std::ranges::all_of(method, [](unsigned char c) { return isalpha(c); }))
        throw CInternetException(kInternetBadUrl, "The method is not valid.");
    if (method == "HEAD")
        impl->Set(CURLOPT_NOBODY, 1L);
    else if (method == "POST") {
        impl->Set(CURLOPT_POST, 1L);
        impl->Set(CURLOPT_POSTFIELDS, "");
    } else
        impl->Set(CURLOPT_CUSTOMREQUEST, method.c_str());
    return std::unique_ptr<CHttpFile>(new CHttpFile(std::move(impl)));
}

CInternetSession::CInternetSession(const std::string& agent) : m_impl(std::make_shared<Impl>()) {
    StartCurl();
    m_impl->agent = agent;
}

CInternetSession::~CInternetSession() = default;

CHttpConnection CInternetSession::GetHttpConnection(const std::string& server, int port, const std::string& user,
                                                    const std::string& password) {
    CHttpConnection connection;
    connection.m_impl = std::make_shared<CHttpConnection::Impl>();
    *connection.m_impl = {.session = m_impl, .server = server, .user = user, .password = password, .port = port};
    return connection;
}

void CInternetSession::SetTimeouts(DWORD connectMs, DWORD receiveMs) {
    m_impl->connectMs = connectMs;
    m_impl->receiveMs = receiveMs;
}

void CInternetSession::SetStatusCallback(std::function<void(int)> callback) { m_impl->status = std::move(callback); }

bool ParseUrl(const std::string& text, UrlParts& out, bool decode) {
    out = {};
    const std::string url = Trim(text);
    const size_t colon = url.find("://");
    if (colon == std::string::npos || colon == 0) return false;
    const std::string service = Lower(url.substr(0, colon));
    if (service == "http" || service == "https") out.service = service;
    const size_t begin = colon + 3, end = std::min(url.find_first_of("/?#", begin), url.size());
    std::string server = url.substr(begin, end - begin);
    server.erase(0, server.rfind('@') + 1);
    out.port = service == "https" ? 443 : 80;
    if (const size_t port = server.find(':'); port != std::string::npos) {
        const std::string digits = server.substr(port + 1);
        out.port = ParseInt(digits);
        if (digits.empty() || digits.size() > 5 || digits.find_first_not_of("0123456789") != std::string::npos || out.port > 0xFFFF)
            return false;
        server.resize(port);
    }
    out.server = server;
    const size_t extra = std::min(url.find_first_of("?#", end), url.size());
    out.object = url.substr(end, extra - end);
    out.extra = url.substr(extra);
    if (decode) {
        out.object = UrlDecode(out.object);
        out.extra = UrlDecode(out.extra);
    }
    return !out.server.empty();
}

bool IsOnline() { return true; }
