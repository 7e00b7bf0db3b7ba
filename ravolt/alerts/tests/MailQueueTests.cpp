#include "ravolt/alerts/MailQueue.h"
#include "ravolt/alerts/tests/TestAlarms.h"
#include "ravolt/base/Preferences.h"
#include "tests/support/TestMailServer.h"

using namespace testing;

namespace {

constexpr uint64_t kMinute = 60000;

class Mails : public Test {
protected:
    Mails() {
        Prefs().m_strMailServer = "127.0.0.1";
        Prefs().m_nMailPort = server.Port();
        Prefs().m_strMailSender = Prefs().m_strMailRecipients = "me@example.org";
        Restart();
    }
    ~Mails() override { Prefs() = {}; }
    void Restart() {
        queue.reset();
        queue.emplace(path, [this](MailQueue::Trouble, const std::string& text) { reports.push_back(text); });
    }
    void Step(uint64_t nowMs) {
        queue->Step(nowMs);
        EXPECT_TRUE(PumpFor(kPatience, [&] { return !queue->IsSending(); }));
    }

    TestMailServer server;
    const std::string path = TempFile("queue");
    std::vector<std::string> reports;
    std::optional<MailQueue> queue;
};

} // namespace

TEST_F(Mails, WaitInTheirFileAndGoOutOnceEach) {
    queue->Add({{.subject = "first", .id = "1"}, {.subject = "second", .id = "2"}});
    Restart();
    queue->Add({{.subject = "second again", .id = "2"}});
    Step(0);
    EXPECT_EQ(server.Mails().size(), 1u);
    Restart();
    for (int second = 0; second < 2; ++second) Step(0);
    EXPECT_THAT(server.Mails(),
                ElementsAre(HasSubstr("Subject: first\n"), AllOf(HasSubstr("Subject: second\n"), HasSubstr("<2@example.org>"))));
    EXPECT_THAT(reports, IsEmpty());
}

TEST_F(Mails, APassingFailureIsTriedThreeMoreTimesAndARefusalNever) {
    Prefs().m_strMailRecipients = "later@example.org";
    queue->Add({{.subject = "put off", .id = "1"}});
    for (const uint64_t now : {0 * kMinute, kMinute - 1, kMinute, 6 * kMinute - 1, 6 * kMinute, 21 * kMinute - 1, 21 * kMinute}) Step(now);
    Prefs().m_strMailRecipients = "nobody@example.org";
    queue->Add({{.subject = "refused", .id = "2"}});
    Step(0);
    EXPECT_THAT(reports, ElementsAre(EndsWith("later@example.org. Next try in 1 min."), EndsWith("in 5 min."), EndsWith("in 15 min."),
                                     HasSubstr("could not be sent:\r\nput off"), HasSubstr("could not be sent:\r\nrefused")));
    Restart();
    EXPECT_EQ(queue->Size(), 0u);
}
