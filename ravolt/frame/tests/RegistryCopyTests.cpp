#include "ravolt/frame/RegistryCopy.h"

#include "platform/core/include/Registry.h"

#include <gtest/gtest.h>

TEST(RegistryCopy, RenamesKeysAtEveryDepthButNoValues) {
    const std::vector<uint8_t> large(5000, 7);
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "From\\old-old\\an old"));
    ASSERT_EQ(key.SetBinary("old", large.data(), DWORD(large.size())), kRegOk);

    ASSERT_TRUE(CopyRegistryTree(kRegUser, "From", kRegMachine, "To", "old", "older"));
    std::vector<uint8_t> copied;
    EXPECT_TRUE(key.Open(kRegMachine, "To\\older-older\\an older") && key.GetBinary("old", copied));
    EXPECT_EQ(copied, large);
    EXPECT_FALSE(CopyRegistryTree(kRegUser, "Missing", kRegUser, "To", "", ""));
}
