#include "outside/mail/Mail.h"

#include "outside/mail/SmtpTransfer.h"
#include "platform/core/include/MsgWnd.h"

namespace {

// The job and its thread share it, since the thread may outlive the job.
struct Sending {
    SmtpTransfer transfer;
    std::function<void(const MailResult&)> done; // only the GUI thread touches it
    MailResult result;                           // complete once `ended` is set
    CEvent ended{true};
};

class ThreadedJob : public MailJob {
public:
    explicit ThreadedJob(std::shared_ptr<Sending> sending) : m_sending(std::move(sending)) {
        m_thread.Start([sending = m_sending] {
            sending->result = sending->transfer.Run();
            sending->ended.Set();
            PostFunction([sending] {
                if (const auto done = std::exchange(sending->done, nullptr)) done(sending->result);
            });
            sending->transfer.Close();
            return 0;
        });
    }

    ~ThreadedJob() override {
        GiveUp();
        m_thread.Abandon();
    }

    bool Finish() override {
        constexpr DWORD kAnswerMs = 3000, kGoodbyeMs = 500;
        if (m_sending->transfer.IsHandedOver()) m_sending->ended.Wait(kAnswerMs);
        GiveUp();
        m_thread.Join(kGoodbyeMs);
        return m_sending->ended.Test() && m_sending->result.outcome == MailResult::kSent;
    }

private:
    void GiveUp() {
        m_sending->done = nullptr;
        m_sending->transfer.Cancel();
    }

    const std::shared_ptr<Sending> m_sending;
    CThread m_thread;
};

} // namespace

std::unique_ptr<MailJob> SendSmtpMail(MailServer server, MailMessage message, std::function<void(const MailResult&)> done) {
    return std::make_unique<ThreadedJob>(std::shared_ptr<Sending>(new Sending{{std::move(server), std::move(message)}, std::move(done)}));
}
