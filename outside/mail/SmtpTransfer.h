// One talk with a mail server, and what came of it in words. Made and run by one thread; Cancel and IsHandedOver are for any other.
#pragma once
#include "outside/mail/Mail.h"
#include "platform/core/include/Curl.h"

#include <atomic>

class SmtpTransfer {
public:
    SmtpTransfer(MailServer server, MailMessage message);
    ~SmtpTransfer();
    SmtpTransfer(const SmtpTransfer&) = delete;
    SmtpTransfer& operator=(const SmtpTransfer&) = delete;

    MailResult Run();
    void Close(); // says goodbye, which may take as long as the time-out

    void Cancel();
    bool IsHandedOver() const { return m_handedOver; } // only the server's answer is missing

private:
    enum class Step { Greeting, Encryption, Login, Sender, Recipient, Message };

    void Prepare();
    CURLcode Perform();
    void OnCommand(std::string_view command);
    void OnReply(std::string_view reply);
    MailResult Judge(CURLcode code) const;
    MailResult Failure(CURLcode code) const;
    static int OnTrace(CURL*, curl_infotype kind, char* data, size_t size, void* self);
    static size_t OnRead(char* buffer, size_t size, size_t count, void* self);

    const MailServer m_server;
    const MailMessage m_message;
    const std::vector<std::string> m_recipients;
    std::string m_text;
    size_t m_sent = 0;

    std::mutex m_closing; // Cancel must not wake what Close has freed
    CURLM* m_multi = nullptr;
    CURL* m_handle = nullptr;
    curl_slist* m_envelope = nullptr;
    std::atomic<bool> m_cancelled = false, m_handedOver = false;

    // How far the talk came
    Step m_step = Step::Greeting;
    bool m_connected = false, m_encrypted = false, m_authenticated = false, m_leaving = false;
    size_t m_recipientsNamed = 0;
    std::string m_reply; // the last one to the step's command
};
