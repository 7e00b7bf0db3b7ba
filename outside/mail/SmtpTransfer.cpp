#include "outside/mail/SmtpTransfer.h"

#include "outside/mail/MailText.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

constexpr uint16_t kRelayPort = 25, kSubmissionPort = 587;
constexpr int kLoginAccepted = 235, kFirstError = 400, kFirstLastingError = 500; // codes of replies

constexpr const char* kNoHost = "Unable to resolve host name.";
constexpr const char* kBadSender = "Sender rejected address: ";
constexpr const char* kBadRecipient = "Recipient address rejected: ";

// The host becomes part of an address, in which other characters would have a meaning of their own.
bool IsHostName(const std::string& host) { return !host.empty() && host.find_first_of("/\\?#@%[] ") == std::string::npos; }

bool BeginsPlain(uint16_t port) { return port == kRelayPort || port == kSubmissionPort; }

bool IsEncryptionError(CURLcode code) {
    return code == CURLE_SSL_CONNECT_ERROR || code == CURLE_PEER_FAILED_VERIFICATION || code == CURLE_USE_SSL_FAILED
           || code == CURLE_SSL_CACERT_BADFILE;
}

} // namespace

SmtpTransfer::SmtpTransfer(MailServer server, MailMessage message)
    : m_server(std::move(server)), m_message(std::move(message)), m_recipients(SplitRecipients(m_message.recipients)) {}

SmtpTransfer::~SmtpTransfer() { Close(); }

MailResult SmtpTransfer::Run() {
    if (!IsHostName(m_server.host)) return {MailResult::kRefused, kNoHost};
    if (m_recipients.empty()) return {MailResult::kRefused, "Recipients needed."};
    if (!IsMailAddress(m_message.sender)) return {MailResult::kRefused, kBadSender + m_message.sender};
    for (const std::string& address : m_recipients)
        if (!IsMailAddress(address)) return {MailResult::kRefused, kBadRecipient + address};

    StartCurl();
    m_handle = curl_easy_init();
    if (const std::lock_guard lock(m_closing); !m_handle || !(m_multi = curl_multi_init())) return Judge(CURLE_FAILED_INIT);
    Prepare();
    return Judge(Perform());
}

void SmtpTransfer::Prepare() {
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(m_handle, option, value); };
    const char* scheme = m_server.encrypt && !BeginsPlain(m_server.port) ? "smtps" : "smtp";
    const std::string host = m_server.host.find(':') == std::string::npos ? ToUtf8(m_server.host) : "[" + m_server.host + "]";
    set(CURLOPT_URL, Format("%s://%s:%d", scheme, host, m_server.port).c_str());
    set(CURLOPT_PROTOCOLS_STR, "smtp,smtps");
    set(CURLOPT_PROXY, ""); // none that the environment names
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L); // a name lookup that hangs is left behind
    set(CURLOPT_TIMEOUT_MS, long(m_server.timeoutMs));
    set(CURLOPT_CONNECTTIMEOUT_MS, long(m_server.timeoutMs));
    if (m_server.encrypt) set(CURLOPT_USE_SSL, long(CURLUSESSL_ALL));
    if (const std::string authorities = Environment("SSL_CERT_FILE"); !authorities.empty()) set(CURLOPT_CAINFO, authorities.c_str());
    if (m_server.authenticate) {
        set(CURLOPT_USERNAME, ToUtf8(m_server.user).c_str());
        set(CURLOPT_PASSWORD, ToUtf8(m_server.password).c_str());
    }

    set(CURLOPT_MAIL_FROM, ToUtf8(m_message.sender).c_str());
    for (const std::string& address : m_recipients) m_envelope = curl_slist_append(m_envelope, ToUtf8(address).c_str());
    set(CURLOPT_MAIL_RCPT, m_envelope);
    m_text = MailText(m_message);
    set(CURLOPT_UPLOAD, 1L);
    set(CURLOPT_READFUNCTION, OnRead);
    set(CURLOPT_READDATA, this);

    // The library's codes don't tell which command was refused, so the talk is followed.
    set(CURLOPT_DEBUGFUNCTION, OnTrace);
    set(CURLOPT_DEBUGDATA, this);
    set(CURLOPT_VERBOSE, 1L);
}

CURLcode SmtpTransfer::Perform() {
    constexpr int kLongestPollMs = 1000;
    if (curl_multi_add_handle(m_multi, m_handle) != CURLM_OK) return CURLE_FAILED_INIT;
    while (!m_cancelled) {
        int count = 0;
        if (curl_multi_perform(m_multi, &count) != CURLM_OK) return CURLE_FAILED_INIT;
        if (const CURLMsg* ended = curl_multi_info_read(m_multi, &count)) return ended->data.result;
        curl_multi_poll(m_multi, nullptr, 0, kLongestPollMs, nullptr);
    }
    return CURLE_ABORTED_BY_CALLBACK;
}

void SmtpTransfer::Cancel() {
    m_cancelled = true;
    const std::lock_guard lock(m_closing);
    if (m_multi) curl_multi_wakeup(m_multi);
}

void SmtpTransfer::Close() {
    std::unique_lock lock(m_closing);
    CURLM* const multi = std::exchange(m_multi, nullptr);
    lock.unlock();
    if (multi) curl_multi_remove_handle(multi, m_handle);
    curl_easy_cleanup(std::exchange(m_handle, nullptr));
    if (multi) curl_multi_cleanup(multi);
    curl_slist_free_all(std::exchange(m_envelope, nullptr));
}

// ---- Following the talk

size_t SmtpTransfer::OnRead(char* buffer, size_t size, size_t count, void* self) {
    auto& transfer = *static_cast<SmtpTransfer*>(self);
    const size_t copied = transfer.m_text.copy(buffer, size * count, transfer.m_sent);
    transfer.m_sent += copied;
    if (transfer.m_sent == transfer.m_text.size()) transfer.m_handedOver = true;
    return copied;
}

int SmtpTransfer::OnTrace(CURL*, curl_infotype kind, char* data, size_t size, void* self) {
    auto& transfer = *static_cast<SmtpTransfer*>(self);
    if (kind == CURLINFO_TEXT || transfer.m_leaving) return 0;
    transfer.m_connected = true;
    if (kind == CURLINFO_HEADER_OUT) transfer.OnCommand({data, size});
    if (kind == CURLINFO_HEADER_IN) transfer.OnReply({data, size});
    return 0;
}

// The lines of a login hold the password, so no command is kept.
void SmtpTransfer::OnCommand(std::string_view command) {
    static constexpr std::pair<std::string_view, Step> kCommands[] = {{"EHLO ", Step::Greeting},    {"STARTTLS\r", Step::Encryption},
                                                                      {"AUTH ", Step::Login},       {"MAIL FROM", Step::Sender},
                                                                      {"RCPT TO", Step::Recipient}, {"DATA\r", Step::Message}};
    m_leaving = command.starts_with("QUIT\r");
    const auto known = std::ranges::find_if(kCommands, [&](const auto& row) { return command.starts_with(row.first); });
    if (known == std::end(kCommands)) return;
    if (m_server.encrypt && (m_step == Step::Encryption || !BeginsPlain(m_server.port))) m_encrypted = true;
    m_step = known->second;
    m_reply.clear();
    if (m_step == Step::Recipient) ++m_recipientsNamed;
}

void SmtpTransfer::OnReply(std::string_view reply) {
    m_reply = Trim(FromUtf8(reply));
    if (m_step == Step::Login && ParseInt(m_reply) == kLoginAccepted) m_authenticated = true;
}

// ---- What came of it

MailResult SmtpTransfer::Judge(CURLcode code) const {
    MailResult result = code == CURLE_OK ? MailResult{MailResult::kSent, "Message sent successfully"} : Failure(code);
    std::string before;
    curl_off_t connectTime = 0;
    if (m_handle) curl_easy_getinfo(m_handle, CURLINFO_CONNECT_TIME_T, &connectTime);
    if (m_connected || connectTime) before += "Connected.\r\n";
    if (m_encrypted) before += "Encrypted mail session.\r\n";
    if (m_authenticated) before += "Authenticated successfully.\r\n";
    result.status.insert(0, before);
    return result;
}

MailResult SmtpTransfer::Failure(CURLcode code) const {
    using enum MailResult::Outcome;
    if (code == CURLE_URL_MALFORMAT) return {kRefused, kNoHost};
    if (code == CURLE_COULDNT_RESOLVE_HOST) return {kFailed, kNoHost};
    if (code == CURLE_OPERATION_TIMEDOUT) return {kFailed, "Aborted by timeout."};
    // A handshake can break off like any connection, whereas a certificate stays the wrong one.
    if (IsEncryptionError(code)) return {code == CURLE_SSL_CONNECT_ERROR ? kFailed : kRefused, "Encryption failed."};

    const int reply = ParseInt(m_reply);
    if (reply < kFirstError && code == CURLE_LOGIN_DENIED)
        return {kRefused, "Authentication failed: the server knows no usual way to log in."};
    if (reply < kFirstError) return {kFailed, "Connection failed."};
    const auto outcome = reply >= kFirstLastingError ? kRefused : kFailed;
    switch (m_step) {
    case Step::Login: return {outcome, "Authentication failed: " + m_reply};
    case Step::Sender: return {outcome, kBadSender + m_message.sender};
    case Step::Recipient: return {outcome, kBadRecipient + m_recipients[std::min(m_recipientsNamed, m_recipients.size()) - 1]};
    default: return {outcome, Format("Mail failed with error: %d", reply)};
    }
}
