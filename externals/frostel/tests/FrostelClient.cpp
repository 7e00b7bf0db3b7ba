#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <gtest/gtest.h>

static std::vector<std::u16string> s_lines, s_checks;

TEST(FrostelClient, CostsNothingWithoutAMonitorAndReachesOne) {
    FrostelClient& client = FrostelClient::Instance();
    client.InstallCheckHook();
    E_LOG("nobody hears %d\n", 1);
    EXPECT_FALSE(E_ASSERT(1 + 1 == 3));
    EXPECT_TRUE(E_ASSERT(true));
    EXPECT_EQ(client.GenerateAssert("a", "b", 1, "c", "d"), -1);

    client.entries.DefineLog = [](const char16_t*, uint32_t flags) { return int64_t(flags); };
    client.entries.WriteToLog = [](int64_t log, const char16_t*, uint32_t, const char16_t* file, const char16_t*, int32_t,
                                   const char16_t* text) {
        EXPECT_EQ(log, 237);
        s_lines.push_back(std::u16string(file) + u": " + text);
        return true;
    };
    client.entries.GenerateAssert = [](const char16_t* file, const char16_t*, int32_t, const char16_t*, const char16_t* expression) {
        s_checks.push_back(std::u16string(file) + u": " + expression);
        return 0;
    };
    E_LOG("looking up %s\n", "host");
    E_LOG("%s", std::string(9000, 'x'));
    EXPECT_FALSE(E_ASSERT(s_lines.empty()));
    EXPECT_EQ(s_lines[0], u"FrostelClient: looking up host\n");
    EXPECT_EQ(s_lines[1].size(), 4096 + 15u);
    EXPECT_EQ(s_checks, std::vector<std::u16string>{u"FrostelClient: s_lines.empty()"});
}
