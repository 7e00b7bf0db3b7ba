#include "client/session/Permissions.h"

#include <gtest/gtest.h>

TEST(Permissions, TheReportNamesWhatIsGranted) {
    const uint32_t words[] = {1u << 30 | 3u << 10 | 2u << 4, 2u << 30 | 3u << 10 | 3}; // codes 0, 10, 13; 16, 26, 31
    EXPECT_EQ(FormatPermissionsReport(words, '\n'),
              "  INDEX:  Delayed (1)\n  NYSE:  Realtime (2)\n  VSE:  Realtime (2)\n  TRAMEL:  Premium (3)\n  KELFEED:  Premium (3)\n");
    EXPECT_EQ(FormatPermissionsReport(std::span(words, 1), ';').find("VSE"), std::string::npos);
    EXPECT_EQ(GetPermissionLevel(words, 31), PermissionLevel::None);
    EXPECT_TRUE(FormatPermissionsReport({}, '\n').starts_with("This ArkwellClient.dll cannot"));
}
