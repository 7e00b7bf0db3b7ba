// Sends mail over SMTP. Texts are program text; they leave as UTF-8.
#pragma once
#include "platform/core/include/Threads.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

struct MailServer {
    std::string host;
    uint16_t port = 25;
    bool authenticate = false; // without it no login is sent
    std::string user, password;
    bool encrypt = false;    // TLS from the first byte; on the ports of plain mail a required STARTTLS
    DWORD timeoutMs = 30000; // for the whole mail
};

struct MailMessage {
    std::string sender;
    std::string recipients; // "one; two"
    std::string subject, body;
    std::string id;   // of NewMailId, so that a mail which is sent again is the same mail; empty: a new one
    int64_t time = 0; // seconds since 1970; 0: now
};

struct MailResult {
    enum Outcome { kSent, kFailed, kRefused }; // what failed may succeed later; what was refused will be refused again
    Outcome outcome = kFailed;
    std::string status; // what happened, in lines that are joined by "\r\n"
};

// A mail on its way. Its end gives the mail up without waiting, and no result is told after it.
class MailJob {
public:
    virtual ~MailJob() = default;
    // For the program's end: a server that already has the whole mail gets a moment to say so. True when it has taken the mail.
    virtual bool Finish() = 0;
};

// Answers at once. A thread of its own does the work; `done` runs on the GUI thread and may delete the job.
[[nodiscard]] std::unique_ptr<MailJob> SendSmtpMail(MailServer server, MailMessage message, std::function<void(const MailResult&)> done);

std::vector<std::string> SplitRecipients(const std::string& recipients);
std::string NewMailId();
