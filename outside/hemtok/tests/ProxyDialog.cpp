#include "outside/hemtok/hemtok.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"

#include <gtest/gtest.h>

TEST(ProxyDialog, SavesWhatWasEnteredAndInsistsOnAHost) {
    std::string complaint;
    drive::OnNextDialog(kProxyDialog, [&](CDialog& dialog) {
        drive::Click(dialog, 1001);
        drive::OnNextMessageBox(IDOK, &complaint);
        drive::Click(dialog, IDOK);
        drive::Set(dialog, 1002, " gate.localhost ");
        drive::Set(dialog, 1004, "anne");
        drive::Set(dialog, 1005, "s3cret");
        drive::Click(dialog, IDOK);
    });
    ASSERT_TRUE(EditProxySettings(0));
    EXPECT_EQ(complaint, "Enter the host of the proxy server.");
    const ProxySettings read = ReadProxySettings();
    EXPECT_EQ(std::tie(read.use, read.host, read.port, read.user, read.password),
              std::tuple(true, "gate.localhost", 1080, "anne", "s3cret"));
}

TEST(ProxySettings, ValuesOfTheWrongFormCountAsMissing) {
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegMachine, "Software\\Kvr"));
    EXPECT_EQ(key.SetText("UseProxy", "1"), kRegOk);
    EXPECT_EQ(key.SetDword("ProxyPort", 0x00010050), kRegOk);
    EXPECT_EQ(key.SetBinary("ProxyPassword", "rubbish", 7), kRegOk);
    const ProxySettings read = ReadProxySettings();
    EXPECT_FALSE(read.use);
    EXPECT_EQ(read.port, 80);
    EXPECT_EQ(read.password, "");
}
