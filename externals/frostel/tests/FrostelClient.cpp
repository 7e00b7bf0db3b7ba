#include "externals/frostel/include/Frostel/FrostelClient.h"

#include "platform/core/include/SuiteFolder.h"

#include <gmock/gmock.h>

// This program has no settings for the monitor. The tests of the monitor itself show the binding with one that is on.
TEST(FrostelClient, WithTheMonitorOffFormatsNothingAndStillTellsAFailedCheck) {
    const FrostelClient& client = FrostelClient::Instance();
    ASSERT_TRUE(client.entries.WriteToLog) << "the library lies beside every program";
    client.InstallCheckHook();
    struct Unformattable {
        bool& asked;
        operator FormatArg() const { return asked = true; }
    };
    bool formatted = false;
    E_LOG("%d", Unformattable{formatted});
    EXPECT_FALSE(formatted);

    testing::internal::CaptureStderr();
    EXPECT_FALSE(E_ASSERT(1 + 1 == 3));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("check failed: 1 + 1 == 3"));

    int64_t hangs = -1;
    EXPECT_TRUE(client.GetParameterValue("HANGSCOUNT", &hangs) && hangs == 0);
    for (const char* unknown : {"hangs", static_cast<const char*>(nullptr)}) EXPECT_FALSE(client.GetParameterValue(unknown, &hangs));
    EXPECT_EQ(client.entries.DefineLog(u"log", 1), -1);
    EXPECT_EQ(client.entries.GetWorkingFolder(), std::u16string());
    EXPECT_FALSE(client.entries.SetSessionID(u"id"));
    EXPECT_TRUE(FindFiles(AppDataFolder(AppData::Local) + "*").empty());
}
