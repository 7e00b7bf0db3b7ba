#include "daskel/tests/DeliveryRig.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

#include "platform/core/include/Paths.h"

namespace {

const std::string kHeader = "KVR_COMPUTERNAMES_HEADER\n";
const std::string kFlags = "00100000 01000000 00000000 00000000 00000000 00000000 00000000 00000000 00000000 00000000";

struct Users : testing::Test, DeliveryRig {
    void Load(const std::string& content) {
        ASSERT_TRUE(WriteWholeFile(path, content));
        users.LoadComputerNames();
    }
    std::string Content() const {
        std::string content;
        EXPECT_TRUE(ReadWholeFile(path, content));
        return content;
    }
    const std::string path = options.StartFolder() + "DASKEL.CPN";
};

} // namespace

TEST_F(Users, ALineGivesTheServicesOfItsFlagsAndOfItsList) {
    ASSERT_TRUE(users.AddUserLine("ann,secret,,,," + kFlags + ",,3,200|\r\n"));
    EXPECT_EQ(users.FindUser("ann")->serviceList, "3|10|200|");
    EXPECT_EQ(users.CheckUser("ann", "secret"), 3);
    EXPECT_FALSE(users.AddUserLine("ann,other"));
    EXPECT_FALSE(users.AddUserLine(",nameless"));
    EXPECT_FALSE(ServiceRights(CDkAuth{.serviceList = "1|10001|"}).HasService(1));
}

TEST_F(Users, AUserThatTheFileCouldNotHoldIsRefused) {
    EXPECT_FALSE(users.UpdateUser("ann", {.serviceFlags1 = kFlags.substr(1)}, false));
    EXPECT_TRUE(HasLogged("SVR_AUTH->Invalid Services ->ann"));
    EXPECT_FALSE(users.UpdateUser("ann", {.password = "a,b"}, false));
    EXPECT_FALSE(users.UpdateUser("ann\nbob", {}, false));
    EXPECT_EQ(users.Count(), 0);
}

TEST_F(Users, AChangeIsStoredAndEndsTheConnection) {
    TreatAllClientsAsRemote();
    ASSERT_TRUE(users.UpdateUser("ann", {.password = "old"}, true));
    const auto client = Connect({}, {.user = "ann", .password = "old"});
    ASSERT_TRUE(users.UpdateUser("ann", {.password = "old"}, true));
    Drain(*client);
    ASSERT_TRUE(users.UpdateUser("ann", {.password = "new"}, true));
    EXPECT_FALSE(client->Next());
    EXPECT_EQ(users.CheckUser("ann", "new"), 2);
}

TEST_F(Users, TheyComeBackWholeFromAFileThatOnlyItsOwnerReads) {
    std::string services = "3|10|";
    for (int number = 161; number < 400; ++number) services += std::to_string(number) + '|';
    Load(kHeader);
    ASSERT_EQ(chmod(NativePath(path).c_str(), 0644), 0);
    ASSERT_TRUE(users.UpdateUser("ann", {.password = "secret", .serviceFlags1 = kFlags, .serviceList = services, .level = 1}, false));
    ASSERT_TRUE(users.SaveComputerNames());
    struct stat status;
    ASSERT_EQ(stat(NativePath(path).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    users.RemoveUser("ann");
    users.LoadComputerNames();
    ASSERT_EQ(users.CheckUser("ann", "secret"), 1);
    EXPECT_EQ(users.FindUser("ann")->serviceList, services);
}

TEST_F(Users, TheFileIsWrittenOnlyAfterAChange) {
    Load(kHeader + "ann,secret\n");
    EXPECT_TRUE(users.SaveComputerNames());
    EXPECT_EQ(Content(), kHeader + "ann,secret\n");
}

TEST_F(Users, AFileThatCouldNotBeReadIsNeverWrittenOver) {
    for (const std::string& content : {std::string("ann,secret\n"), kHeader + "ann,secret\n" + std::string(100000, '\n')}) {
        Load(content);
        EXPECT_FALSE(users.FindUser("ann"));
        EXPECT_TRUE(HasLogged("DASKEL.CPN cannot be read"));
        ASSERT_TRUE(users.UpdateUser("bob", {.password = content.substr(0, 3)}, false));
        EXPECT_FALSE(users.SaveComputerNames());
        EXPECT_EQ(Content(), content);
    }
}

TEST_F(Users, ADamagedLineIsToldAndKept) {
    Load(kHeader + ",broken\nann,secret\n");
    EXPECT_TRUE(users.FindUser("ann"));
    EXPECT_TRUE(HasLogged("DASKEL.CPN is damaged"));
    users.RemoveUser("ann");
    ASSERT_TRUE(users.SaveComputerNames());
    EXPECT_EQ(Content(), kHeader + ",broken\n");
}

TEST_F(Users, StressUsersNeedTheirPasswordAreFewAndAreNeverSaved) {
    Load(kHeader + "BURDENloadMARK2000000,\n");
    EXPECT_EQ(users.Count(), 0);
    options.stressPassword = "load";
    users.LoadComputerNames();
    EXPECT_EQ(users.Count(), 1000);
    EXPECT_EQ(users.CheckUser("STRESS999", "load"), 3);
    ASSERT_TRUE(users.UpdateUser("ann", {}, false));
    ASSERT_TRUE(users.SaveComputerNames());
    EXPECT_THAT(Content(), testing::Not(testing::HasSubstr("STRESS")));
}
