#include "ECommon/RobotInternet.h"

#include "tests/support/OneRequestServer.h"

#include <gmock/gmock.h>

namespace {

std::string Fetched(const CRobotInternet& robot, const std::string& url) {
    std::string text, resultText;
    int result = -1;
    const bool done = robot.GetUrlText(url, text, result, resultText);
    EXPECT_EQ(done, result == 0);
    return resultText + '|' + text;
}

TEST(RobotInternet, TellsHowItWent) {
    const std::pair<const char*, const char*> cases[] = {
        {"200 OK\r\nContent-Length: 4\r\n\r\nbody", "Successful|body"},
        {"404 No\r\nContent-Length: 4\r\n\r\nbody", "Not found|"},
        {"403 No\r\nContent-Length: 0\r\n\r\n", "Not authorized|"},
        {"500 No\r\nContent-Length: 0\r\n\r\n", "Connection failed|"},
    };
    for (const auto& [answer, told] : cases) {
        OneRequestServer server({std::string("HTTP/1.1 ") + answer});
        EXPECT_EQ(Fetched({}, " http://" + server.Address() + "/list?a=1 "), told);
    }
    EXPECT_EQ(Fetched({}, ""), "Invalid parameter|");
    EXPECT_EQ(Fetched({}, "https://127.0.0.1/"), "Invalid URL|");
    EXPECT_EQ(CRobotInternet::ResultText(8), "CRobotInternet error 8");
}

TEST(RobotInternet, LogsOn) {
    CRobotInternet robot{.m_proxyScheme = "other", .m_proxyUser = "p", .m_user = "user", .m_password = "pw"};
    OneRequestServer server({"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n"});
    EXPECT_EQ(Fetched(robot, "http://" + server.Address()), "Successful|");
    ASSERT_TRUE(server.received.Wait(10000));
    EXPECT_THAT(server.head, testing::AllOf(testing::StartsWith("GET / "), testing::HasSubstr("Authorization: Basic dXNlcjpwdw==\r\n"),
                                            testing::Not(testing::HasSubstr("Proxy"))));
    robot.m_proxyScheme = "basic";
    robot.m_user.clear();
    EXPECT_EQ(robot.BuildRequestHeaders(), "Accept: */*\r\nProxy-authorization: Basic cDo=\r\n\r\n");
}

} // namespace
