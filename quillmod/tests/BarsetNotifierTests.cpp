#include "quillmod/bars/BarsetNotifier.h"

#include "quillmod/history/BarSet.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/tests/BarLog.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Notifier : public testing::Test {
protected:
    Notifier() {
        manager.SetIntSetting(kSettingFeedMask, 0);
        manager.Start("", "", 1, 0);
        notifier.emplace(manager.GetTimerHeap());
    }
    ~Notifier() override { manager.GetTimerHeap()->RemoveTimers(&*notifier); }
    // Long enough for two runs of the timers.
    void Pump() {
        PumpFor(300, [] { return false; });
    }

    struct PlainNotifier : BarsetNotifier {
        using BarsetNotifier::BarsetNotifier;
    };
    CInternalManager manager;
    std::optional<PlainNotifier> notifier;
    BarSet set{&manager, "XYZ", IBar::kDaily, false, 0, 0};
    std::vector<std::string> log;
    BarLog first{log, "1 "}, late{log, "2 "};
};

TEST_F(Notifier, TellsWhoComesLateOnce) {
    notifier->AddListener(&first);
    set.SetComplete(1);
    Pump();
    EXPECT_THAT(log, IsEmpty()); // nothing was ever told
    notifier->BNFireOnBarBackFillComplete(&set);
    notifier->AddListener(&late);
    notifier->AddListener(&late);
    EXPECT_THAT(log, ElementsAre("1 complete"));
    Pump();
    EXPECT_THAT(log, ElementsAre("1 complete", "2 complete"));

    notifier->RemoveListener(&late);
    notifier->AddListener(&late);
    notifier->RemoveListener(&late);
    Pump();
    EXPECT_EQ(log.size(), 2u);
}

TEST_F(Notifier, WhoLeavesHearsNothingMore) {
    notifier->AddListener(&first);
    notifier->AddListener(&late);
    first.then = [&] {
        notifier->RemoveListener(&first);
        notifier->RemoveListener(&late);
    };
    notifier->BNFireOnBarError(&set, 7);
    notifier->BNFireOnBarError(&set, 8);
    EXPECT_THAT(log, ElementsAre("1 error 7"));
}

} // namespace
