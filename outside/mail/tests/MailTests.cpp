#include "outside/mail/Mail.h"
#include "tests/support/TestMailServer.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

const MailMessage kMessage{
    .sender = "me@example.org", .recipients = " one@example.org ;; two@example.org ;", .subject = "Hi", .body = "Text\n"};

MailResult Send(const MailServer& server, const MailMessage& message = kMessage) {
    std::optional<MailResult> result;
    const auto job = SendSmtpMail(server, message, [&](const MailResult& told) { result = told; });
    EXPECT_TRUE(PumpFor(60000, [&] { return result.has_value(); }));
    return result.value_or(MailResult{});
}

MailServer Account(const TestMailServer& server, bool encrypt = false, const char* password = "s3cret") {
    return {.host = "localhost", .port = server.Port(), .authenticate = true, .user = "trader", .password = password, .encrypt = encrypt};
}

constexpr const char* kSecureTalk = "Connected.\r\nEncrypted mail session.\r\nAuthenticated successfully.\r\nMessage sent successfully";

} // namespace

TEST(Mail, ArrivesWholeAtAllRecipientsAndBringsInNoHeaders) {
    TestMailServer server;
    MailServer account = Account(server);
    account.authenticate = false;
    MailMessage message = kMessage;
    const std::string wide(90, '\xE9');
    message.subject = "Caf\xE9\x99 a_b =?x?\r\nBcc: thief@example.org " + wide;
    message.body = "Caf\xE9\x99 = \r\n.\n" + wide + "\n";
    message.id = "17.abc";
    message.time = 1331136090;
    EXPECT_EQ(Send(account, message).status, "Connected.\r\nMessage sent successfully");
    EXPECT_THAT(
        server.Mails(),
        ElementsAre(AllOf(
            StartsWith("sender=me@example.org\nrecipients=one@example.org two@example.org\nlogin=False\nencrypted=False\nascii=True\n"),
            HasSubstr(ToUtf8("\nSubject: Caf\xE9\x99 a_b =?x?  Bcc: thief@example.org " + wide + "\n")),
            HasSubstr("\nDate: Wed, 07 Mar 2012 16:01:30 +0000\nMessage-ID: <17.abc@example.org>\n"),
            EndsWith(ToUtf8("\n\nCaf\xE9\x99 = \n.\n" + wide + "\n")))));
}

TEST(Mail, TlsIsForTheNamedHostOnly) {
    TestMailServer server("tls");
    MailServer account = Account(server, true);
    EXPECT_EQ(Send(account).status, kSecureTalk);
    account.host = "127.0.0.1";
    EXPECT_THAT(Send(account), FieldsAre(MailResult::kRefused, "Connected.\r\nEncryption failed."));
    EXPECT_THAT(server.Mails(), ElementsAre(HasSubstr("login=True\nencrypted=True")));
}

TEST(Mail, OnTheSubmissionPortStartTlsIsRequired) {
    constexpr int kSubmission = 587;
    for (const bool offered : {true, false}) {
        TestMailServer server(offered ? "starttls" : "plain", kSubmission);
        if (!server.Port()) GTEST_SKIP() << "the port is taken, or not for this user";
        EXPECT_EQ(Send(Account(server, true)).status, offered ? kSecureTalk : "Connected.\r\nEncryption failed.");
        EXPECT_EQ(server.Mails().size(), offered);
    }
}

TEST(Mail, EachFailureHasItsText) {
    TestMailServer server;
    const std::string in = "Connected.\r\nAuthenticated successfully.\r\n";
    const struct {
        const char *sender, *recipients;
        MailResult::Outcome outcome;
        std::string status;
    } cases[] = {
        {"me@x.org", " ; ", MailResult::kRefused, "Recipients needed."},
        {"nobody@x.org", "a@x.org", MailResult::kRefused, in + "Sender rejected address: nobody@x.org"},
        {"me@x.org", "a@x.org; nobody@x.org; b@x.org", MailResult::kRefused, in + "Recipient address rejected: nobody@x.org"},
        {"me@x.org", "later@x.org", MailResult::kFailed, in + "Recipient address rejected: later@x.org"},
        {"me@x.org\r\nRSET", "a@x.org", MailResult::kRefused, "Sender rejected address: me@x.org\r\nRSET"},
        {"me@x.org", "a@x.org\nDATA", MailResult::kRefused, "Recipient address rejected: a@x.org\nDATA"},
    };
    for (const auto& c : cases) EXPECT_THAT(Send(Account(server), {c.sender, c.recipients, "Hi", "Text"}), FieldsAre(c.outcome, c.status));
    EXPECT_THAT(Send(Account(server, false, "wrong")),
                FieldsAre(MailResult::kRefused, StartsWith("Connected.\r\nAuthentication failed: 535")));
    EXPECT_THAT(Send({.host = "a@127.0.0.1/"}), FieldsAre(MailResult::kRefused, "Unable to resolve host name."));
    EXPECT_THAT(Send({.host = "127.0.0.1", .port = 1}), FieldsAre(MailResult::kFailed, "Connection failed."));
    EXPECT_THAT(server.Mails(), IsEmpty());
}

TEST(Mail, AHandshakeThatBreaksOffMaySucceedLater) {
    TestMailServer server("broken");
    EXPECT_THAT(Send(Account(server, true)), FieldsAre(MailResult::kFailed, "Connected.\r\nEncryption failed."));
}

TEST(Mail, ASilentServerHoldsNobodyUp) {
    TestMailServer server("silent");
    bool told = false;
    auto abandoned =
        SendSmtpMail({.host = "127.0.0.1", .port = server.Port(), .timeoutMs = 600000}, kMessage, [&](const MailResult&) { told = true; });
    EXPECT_THAT(Send({.host = "127.0.0.1", .port = server.Port(), .timeoutMs = 1500}),
                FieldsAre(MailResult::kFailed, "Connected.\r\nAborted by timeout."));
    EXPECT_FALSE(abandoned->Finish());
    abandoned.reset();
    bool drained = false;
    PostFunction([&] { drained = true; });
    PumpFor(60000, [&] { return drained; });
    EXPECT_FALSE(told);
}
