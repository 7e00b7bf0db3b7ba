#include "daskel/feed/FileRequests.h"

#include "daskel/tests/FeedRig.h"
#include "platform/core/include/Clock.h"

using testing::HasSubstr;

namespace {

class Downloads : public FeedRig {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_web.Listen(0));
        m_address = Format("http://127.0.0.1:%d/files/", m_web.Port());
    }

    // Answers one request, hands it back, and waits until the downloader has told its result.
    std::string Serve(const std::string& body, int status = 200, size_t missing = 0) {
        const size_t logged = Log().size();
        CStreamSocket socket;
        std::string request;
        EXPECT_TRUE(WaitUntil([&] { return socket.IsOpen() || m_web.Accept(socket, 0); }));
        for (char byte; !request.ends_with("\r\n\r\n") && socket.Receive(&byte, 1) == 1;) request += byte;
        const std::string answer = Format("HTTP/1.1 %d X\r\nContent-Length: %u\r\n\r\n%s", status, body.size() + missing, body);
        EXPECT_TRUE(socket.SendAll(answer.data(), int(answer.size())));
        socket.Close();
        EXPECT_TRUE(WaitUntil([&] { return Log().find("INTERNETFILE: ", logged) != std::string::npos; }));
        return request;
    }
    std::string Table(const char* name) const {
        std::string text;
        return ReadWholeFile(m_folder + "PelText/" + name, text) ? text : "missing";
    }

    CStreamListener m_web;
    std::string m_address;
};

} // namespace

TEST_F(Downloads, OnlyAWholeTableTakesTheOldOnesPlace) {
    const std::string whole = "# make sure this is first line\r\n|STRING|a|b|\r\n# make sure this last line\r\n";
    const struct {
        std::string body;
        int status;
        size_t missing;
        std::string kept, notice;
    } rows[] = {{whole.substr(0, 50), 200, 0, "old", "Fail renaming file"},
                {whole, 200, 10, "old", "Fail during read"},
                {whole, 404, 0, "old", "File not found."},
                {whole, 200, 0, whole, ""}};
    Connect();
    ASSERT_TRUE(WriteWholeFile(m_folder + "PelText/Specs.tab", "old"));
    for (const auto& row : rows) {
        Shell().Files().OnFileNotice(m_address, "Specs.tab", 0);
        EXPECT_THAT(Serve(row.body, row.status, row.missing), testing::StartsWith("GET /files/Specs.tab "));
        EXPECT_EQ(Table("Specs.tab"), row.kept);
        EXPECT_THAT(Shell().LastNotice(), HasSubstr(row.notice));
        EXPECT_EQ(FindFiles(m_folder + "PelText/*").size(), 1u);
    }
}

TEST_F(Downloads, ANewerLocalCopyIsLeftAlone) {
    Connect();
    ASSERT_TRUE(WriteWholeFile(m_folder + "PelText/misc.tab", "old"));
    Shell().Files().OnFileNotice(m_address, "misc.tab", Now() - 1000);
    Shell().Files().OnFileNotice(m_address, "page.htm", 0);
    EXPECT_THAT(Log(), testing::Not(HasSubstr("INTERNETFILE")));
    Shell().Files().OnFileNotice(m_address, "misc.tab", Now() + 1000);
    Serve("new");
    EXPECT_EQ(Table("misc.tab"), "new");
}

TEST_F(Downloads, TheFeedChoosesNeitherHostNorFolder) {
    Set("Url", m_address);
    Set("AccessAccount", "files");
    Set("AccessWord", "word");
    Connect();
    const std::pair<std::string, std::string> refused[] = {{"misc.tab", "http://127.0.0.2/"},
                                                           {"misc.tab", "http://127.0.0.1@127.0.0.2/"},
                                                           {"misc.tab", "ftp://127.0.0.1/"},
                                                           {"../daskel.ini", m_address},
                                                           {"a\\b.tab", m_address},
                                                           {"", m_address},
                                                           {"misc.tab", m_address + "x,c:\\,y"}};
    for (const auto& [name, address] : refused) EXPECT_FALSE(Shell().Files().RequestFile(name, 0, address)) << name << address;

    ASSERT_TRUE(Shell().Files().RequestFile("misc.tab", 1));
    EXPECT_THAT(Serve("new"), HasSubstr("Authorization: Basic ZmlsZXM6")); // "files:"
    EXPECT_EQ(Table("misc.tab"), "new");
}

TEST_F(Downloads, OtherDataManagersAreToldAWholeAddress) {
    Set("Url", m_address.substr(0, m_address.size() - 1));
    Connect();
    EXPECT_EQ(Options().url, m_address);
    ASSERT_TRUE(Shell().Files().RequestFile("misc.tab", 0, Options().url)); // as they do with what the notice names
    EXPECT_THAT(Serve("new"), testing::StartsWith("GET /files/misc.tab "));
}

TEST_F(Downloads, AServerThatNeverAnswersDoesNotHoldUpTheEnd) {
    Connect();
    ASSERT_TRUE(Shell().Files().RequestFile("misc.tab", 0, m_address));
    CStreamSocket socket;
    ASSERT_TRUE(m_web.Accept(socket, RecordClient::kPatience));
    const uint64_t begun = TickCount64();
    m_shell.reset();
    EXPECT_LT(TickCount64() - begun, 15000u); // the downloader itself would wait twice as long
    EXPECT_EQ(Table("misc.tab"), "missing");
}
