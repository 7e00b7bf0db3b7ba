// A session on the sample market whose first password is wrong.
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/tests/LiveFrame.h"

#include <gtest/gtest.h>

TEST(Account, ARefusedPasswordIsAskedForAgain) {
    constexpr UINT kLogon = 1771, kPassword = 1002;
    LiveFrame live("outdated");
    drive::OnNextDialog(kLogon, [](CDialog& dialog) {
        drive::Set(dialog, kPassword, "secret");
        drive::Click(dialog, IDOK);
    });
    EXPECT_TRUE(live.WaitUntilReady());
    ASSERT_EQ(live.boxes.size(), 1u);
    EXPECT_NE(live.boxes[0].find("password"), std::string::npos) << live.boxes[0];
}
