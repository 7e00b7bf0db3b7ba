// What happens to an account that the data service refuses.
#include "client/include/SnapshotIds.h"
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

TEST(Account, QuotesGoOnWithAnother) {
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    SnapshotSet* const quote = pArkwellClient->CreateSnapshotSet("BUSY");
    ASSERT_NE(quote, nullptr);
    quote->Init();
    const auto trades = [quote, volume = 0.0]() mutable { // since the last call that said yes
        const double now = quote->RetDouble(Snap::Volume);
        return now > volume && (volume = now) > 0;
    };
    ASSERT_TRUE(PumpFor(20000, trades));
    EXPECT_TRUE(WritePrivateProfileString("users", "trader", "changed", "market.ini"));
    CGlobalsHelper::ChangeAccount("trader", "changed");
    EXPECT_FALSE(Frame().IsReady());
    ASSERT_TRUE(live.WaitUntilReady());
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(PumpFor(20000, trades)); // the first may have waited since before
    pArkwellClient->DeleteSnapshotSet(quote);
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
    listener.OnFeedConnected(&ticks, 0); // as when the data manager hangs at the start
    EXPECT_FALSE(lamps.lit[kPanePassword] || lamps.lit[kPaneDataManager]);
    listener.OnFeedConnected(&quotes, 0);
    listener.OnFeedDisconnected(&quotes, -100);
    listener.OnFeedConnected(&ticks, 0);
    EXPECT_TRUE(lamps.lit[kPaneDomesticTicks]);
    EXPECT_FALSE(lamps.lit[kPanePassword] || lamps.lit[kPaneDataManager]);
    listener.OnFeedConnected(&quotes, 0);
    EXPECT_TRUE(lamps.lit[kPanePassword] && lamps.lit[kPaneDataManager]);
    SetFrame(nullptr);
}
