#include "ravolt/alerts/MailQueue.h"

#include "platform/core/include/Text.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/StreamBlock.h"

static constexpr int kRetryMinutes[] = {1, 5, 15};
static constexpr uint64_t kMsPerMinute = 60000;

MailServer AlertMailServer() {
    constexpr int32_t kShortestTimeoutMs = 1000; // none at all would stop the queue for good
    const Preferences& prefs = Prefs();
    return {.host = Trim(prefs.m_strMailServer),
            .port = uint16_t(prefs.m_nMailPort),
            .authenticate = prefs.m_bMailAuthenticate != 0,
            .user = prefs.m_strMailUser,
            .password = prefs.m_strMailPassword,
            .encrypt = prefs.m_bMailUseSsl != 0,
            .timeoutMs = DWORD(std::max(prefs.m_nMailTimeoutMs, kShortestTimeoutMs))};
}

MailQueue::MailQueue(std::string path, Report report) : m_path(std::move(path)), m_report(std::move(report)) { Load(); }

MailQueue::~MailQueue() {
    if (m_job && m_job->Finish())
        RemoveCurrent();
    else if (!m_saved)
        Save();
}

// ---- The file: a block that holds a block for each mail

void MailQueue::Load() {
    StreamData stream;
    if (!stream.Open(m_path, false)) return;
    const StreamBlock all(stream);
    while (stream.BytesLeft()) {
        const StreamBlock block(stream);
        MailMessage message;
        message.id = stream.GetString();
        message.time = stream.GetDWord();
        message.subject = stream.GetString();
        message.body = stream.GetString();
        if (block && !message.subject.empty()) m_items.push_back({std::move(message)});
    }
}

void MailQueue::Save() {
    StreamData stream;
    m_saved = stream.Open(m_path, true);
    if (!m_saved) return;
    stream.OpenBlock();
    for (const CMailItem& item : m_items) {
        const StreamBlock block(stream);
        stream.PutString(item.message.id);
        stream.PutDWord(uint32_t(item.message.time));
        stream.PutString(item.message.subject);
        stream.PutString(item.message.body);
    }
    m_saved = stream.Commit();
}

// ---- Sending

void MailQueue::Add(std::vector<MailMessage> messages) {
    std::set<std::string> waiting;
    for (const CMailItem& item : m_items) waiting.insert(item.message.id);
    for (MailMessage& message : messages)
        if (!waiting.contains(message.id)) m_items.push_back({std::move(message)});
    Save();
}

void MailQueue::Step(uint64_t nowMs) {
    m_nowMs = nowMs;
    if (!m_saved) Save();
    if (m_job) return;
    const auto due = std::ranges::find_if(m_items, [&](const CMailItem& item) { return item.dueMs <= nowMs; });
    if (due == m_items.end()) return;
    m_current = size_t(due - m_items.begin());
    MailMessage message = due->message;
    message.sender = Trim(Prefs().m_strMailSender);
    message.recipients = Prefs().m_strMailRecipients;
    m_job = SendSmtpMail(AlertMailServer(), std::move(message), [this](const MailResult& result) { OnResult(result); });
}

void MailQueue::OnResult(const MailResult& result) {
    m_job.reset();
    CMailItem& item = m_items[m_current];
    if (result.outcome == MailResult::kFailed && item.failures < std::size(kRetryMinutes)) {
        const int minutes = kRetryMinutes[item.failures++];
        item.dueMs = m_nowMs + uint64_t(minutes) * kMsPerMinute;
        std::string reason = Split(result.status, '\n').back();
        if (!reason.ends_with('.')) reason += '.';
        return m_report(kWillRetry, Format("Alert email not sent yet: %s Next try in %d min.", reason, minutes));
    }
    const std::string subject = item.message.subject;
    RemoveCurrent();
    if (result.outcome != MailResult::kSent)
        m_report(kGivenUp, Format("This alert email could not be sent:\r\n%s\r\n\r\n%s", subject, result.status));
}

void MailQueue::RemoveCurrent() {
    m_items.erase(m_items.begin() + ptrdiff_t(m_current));
    Save();
}
