// What happens to an account that the data service refuses.
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "quillmod/include/Settings.h"
#include "ravolt/frame/StatusListener.h"
#include "ravolt/frame/StatusPanes.h"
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

TEST(Account, OtherFeedsDontCoverItsRefusal) {
    struct Feed : IFeed {
        explicit Feed(int of) : kind(of) {}
        int GetFeedKind() const override { return kind; }
        const char* GetUser() const override { return ""; }
        const char* GetPassword() const override { return ""; }
        const char* GetServer() const override { return ""; }
        int IsConnected() const override { return 0; }
        const IEntitlement* GetEntitlement(int, int) const override { return nullptr; }
        const IEntitlement* FindEntitlement(int, const char*) const override { return nullptr; }
        int GetEntitlementCount(int) const override { return 0; }
        tolbrin::Handle GetHandle() const override { return 0; }
        int kind;
    } quotes{kFeedQuotes}, ticks{kFeedTicks};
    struct Lamps : FrameCalls {
        void SetIndicator(UINT pane, bool on) override { lit[pane] = on; }
        std::map<UINT, bool> lit;
    } lamps;
    SetFrame(&lamps);
    CMyStatusListener listener;
    listener.OnFeedConnected(&quotes, 0);
    listener.OnFeedDisconnected(&quotes, -100);
    listener.OnFeedConnected(&ticks, 0);
    EXPECT_TRUE(lamps.lit[kPaneDomesticTicks]);
    EXPECT_FALSE(lamps.lit[kPanePassword] || lamps.lit[kPaneDataManager]);
    listener.OnFeedConnected(&quotes, 0);
    EXPECT_TRUE(lamps.lit[kPanePassword] && lamps.lit[kPaneDataManager]);
    SetFrame(nullptr);
}
