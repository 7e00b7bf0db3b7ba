#include "externals/statlib/HttpReportUploader.h"

#include "platform/core/include/Registry.h"
#include "tests/support/OneRequestServer.h"

#include <gmock/gmock.h>

using namespace statlib;
using namespace testing;

namespace {

struct Listener : StatusCallbackStub {
    bool IsCancelled() override { return progress.size() >= cancelAfter; }
    void OnProgress(uint32_t done, uint32_t total) override { progress.push_back(total - done); }
    void OnFinished() override { ++finished; }

    size_t cancelAfter = SIZE_MAX;
    std::vector<uint32_t> progress; // bytes still to go
    int finished = 0;
};

std::string Outcome(const std::string& url, DWORD patience = HttpReportUploader::kUsualPatience) {
    Listener listener;
    HttpReportUploader("body", listener, patience).Upload(url);
    EXPECT_EQ(listener.finished, 1);
    return listener.text;
}

void SetProxy(bool enabled, const std::string& text) {
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings"));
    ASSERT_EQ(key.SetDword("ProxyEnable", enabled), kRegOk);
    ASSERT_EQ(key.SetText("ProxyServer", text), kRegOk);
}

} // namespace

TEST(HttpReportUploader, ReadsAddresses) {
    const std::pair<const char*, const char*> cases[] = {{"http://host/path:1", "host:8080"},
                                                         {"ftp=f:1;http=p1:81;https=s:2", "p1:81"},
                                                         {"http=p1;https=s:2", "p1:8080"},
                                                         {"host:65534", "host:65534"},
                                                         {"host:65535", "none"},
                                                         {"", "none"}};
    for (const auto& [text, expected] : cases) EXPECT_EQ(ParseAddress(text) ? ParseAddress(text)->Text() : "none", expected) << text;
}

TEST(HttpReportUploader, SendsItsFixedRequestInChunks) {
    OneRequestServer server({"HTTP/1.", "1 20", "0 OK\r\n"}, OneRequestServer::kStaysOpen);
    const std::string url = "http://" + server.Address() + "/a", body(20000, 'x');
    Listener listener;
    EXPECT_TRUE(HttpReportUploader(body, listener).Upload(url));
    EXPECT_EQ(server.head, "PUT " + url + " HTTP/1.1\r\nHost: " + server.Address()
                               + "\r\nContent-Length: 20000\r\nContent-Type: application/binary\r\nUser-Agent: Frostel/1.00\r\n\r\n");
    EXPECT_EQ(server.body, body);
    EXPECT_THAT(listener.progress, ElementsAre(20000, 11808, 3616, 0));
    EXPECT_EQ(listener.text, "no errors");
}

TEST(HttpReportUploader, TellsWhatWentWrong) {
    const std::pair<std::string, std::string> answers[] = {
        {"HTTP/1.0 404 Not Found\r\n", "Report upload failed\nHttpErr=404"},
        {"hello\r\n", "Report upload failed: Can`t recognize server response"},
        {std::string(9000, 'x'), "Report upload failed: Can`t recognize server response"},
        {"", "No response from server"},
    };
    for (const auto& [answer, error] : answers) EXPECT_EQ(Outcome("http://" + OneRequestServer({answer}).Address()), error);

    const OneRequestServer silent({}, OneRequestServer::kStaysOpen);
    EXPECT_THAT(Outcome("http://" + silent.Address(), 1000), EndsWith("\nWinErr=0x0000274C"));
    EXPECT_EQ(Outcome("http://127.0.0.1:1"), "Can`t connect to server\nHost=127.0.0.1:1\nWinErr=0x0000274D");
    EXPECT_THAT(Outcome("https://127.0.0.1/"), StartsWith("Invalid host address\nHost=https://127.0.0.1/\n"));
    EXPECT_THAT(Outcome(kBuiltInReportServer), StartsWith("Can`t resolve address\nHost=reports.zentrik.example:8080\n"));
}

TEST(HttpReportUploader, StopsWithoutAnErrorWhenCancelled) {
    OneRequestServer server({});
    Listener listener;
    listener.cancelAfter = 2;
    EXPECT_FALSE(HttpReportUploader(std::string(50000, 'x'), listener).Upload("http://" + server.Address()));
    EXPECT_EQ(listener.progress.size(), 2u);
    EXPECT_EQ(listener.text, "undefined error");
    EXPECT_EQ(listener.finished, 1);
}

TEST(HttpReportUploader, GoesThroughTheUsersProxy) {
    OneRequestServer proxy({"HTTP/1.1 200 OK\r\n"});
    SetProxy(true, "https=me:secret@other:1;http=me:secret@" + proxy.Address() + ";ftp=me:secret@other:1");
    EXPECT_THAT(Outcome(kBuiltInReportServer), StartsWith("Can`t resolve address"));
    EXPECT_EQ(Outcome("http://127.0.0.1:1/x"), "no errors");
    EXPECT_THAT(proxy.head, StartsWith("PUT http://127.0.0.1:1/x HTTP/1.1\r\nHost: 127.0.0.1:1\r\n"));
    SetProxy(true, "socks://me:secret@127.0.0.1:2");
    EXPECT_THAT(Outcome("http://127.0.0.1:1/x"), StartsWith("Invalid proxy address\nHost=127.0.0.1:2\n"));
    SetProxy(false, "");
}
