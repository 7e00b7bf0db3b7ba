#include "platform/core/include/Secrets.h"

#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"

#include <gmock/gmock.h>

static std::string Secret() { return GetPrivateProfileSecret("Account", "Password", "none", "secrets.ini"); }

static std::string FileText() {
    std::string text;
    EXPECT_TRUE(ReadWholeFile(WindowsFolder() + "secrets.ini", text));
    return text;
}

TEST(Secrets, ComeBackButNeverStandInTheFile) {
    for (const char* secret : {" open; \"sesame\" ", "protected:sesame", ""}) {
        ASSERT_TRUE(WritePrivateProfileSecret("Account", "Password", secret, "secrets.ini"));
        EXPECT_EQ(Secret(), secret);
        EXPECT_THAT(FileText(), testing::Not(testing::HasSubstr("sesame")));
    }
}

TEST(Secrets, APlainOneIsProtectedWhenItIsRead) {
    ASSERT_TRUE(WritePrivateProfileString("Account", "Password", "sesame", "secrets.ini"));
    EXPECT_EQ(Secret(), "sesame");
    EXPECT_THAT(FileText(), testing::Not(testing::HasSubstr("sesame")));
    EXPECT_EQ(Secret(), "sesame");
}

TEST(Secrets, ADamagedOneCountsAsMissing) {
    ASSERT_TRUE(WritePrivateProfileString("Account", "Password", "protected:AVJQMQ==", "secrets.ini"));
    EXPECT_EQ(Secret(), "none");
}

TEST(Secrets, ADamagedKeyIsMadeAnewAndTheSecretAskedForAgain) {
    for (const std::string& damaged : {std::string(), std::string("short"), std::string(32, 0)}) {
        ASSERT_TRUE(WritePrivateProfileSecret("Account", "Password", "lost", "secrets.ini"));
        ASSERT_TRUE(WriteWholeFile(SuiteFolder() + "key", damaged));
        EXPECT_EQ(Secret(), "none");
        ASSERT_TRUE(WritePrivateProfileSecret("Account", "Password", "sesame", "secrets.ini"));
        EXPECT_EQ(Secret(), "sesame");
    }
}
