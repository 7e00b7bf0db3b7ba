// The mails of alerts until a server has taken them. They are kept in a file, so that they outlast the program. The main frame owns it.
#pragma once
#include "outside/mail/Mail.h"

#include <deque>

MailServer AlertMailServer(); // of the preferences

class MailQueue {
public:
    enum Trouble { kWillRetry, kGivenUp };
    using Report = std::function<void(Trouble, const std::string& text)>;

    MailQueue(std::string path, Report report);
    ~MailQueue();
    MailQueue(const MailQueue&) = delete;
    MailQueue& operator=(const MailQueue&) = delete;

    // Sender and recipients are those of the preferences at the time of sending. A mail whose id waits already is left out.
    void Add(std::vector<MailMessage> messages);
    void Step(uint64_t nowMs); // each second: begins the oldest mail that is due

    size_t Size() const { return m_items.size(); }
    bool IsSending() const { return m_job != nullptr; }
    bool IsSaved() const { return m_saved; }
    bool IsSafe() const { return m_saved || m_items.empty(); } // the program's end would lose no mail
    const std::string& Path() const { return m_path; }

private:
    struct CMailItem {
        MailMessage message;
        size_t failures = 0; // in this run
        uint64_t dueMs = 0;
    };

    void Load();
    void Save();
    void OnResult(const MailResult& result);
    void RemoveCurrent();

    const std::string m_path;
    const Report m_report;
    std::deque<CMailItem> m_items;
    std::unique_ptr<MailJob> m_job;
    size_t m_current = 0; // the job's item
    uint64_t m_nowMs = 0;
    bool m_saved = true;
};
