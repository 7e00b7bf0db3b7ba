#include "ECommon/EArray.h"
#include "ECommon/Globals.h"
#include "ECommon/Tokenizer.h"
#include "platform/core/include/MsgWnd.h"
#include "tests/support/Pump.h"

#include <gtest/gtest.h>

#include <thread>

TEST(CTokenizer, CutsAtDelimiters) {
    CTokenizer time("9:30:5", "/-\\: ");
    EXPECT_STREQ(time.NextToken(), "9");
    EXPECT_STREQ(time.NextToken(), "30");
    EXPECT_STREQ(time.NextToken(), "5");
    EXPECT_EQ(time.NextToken(), nullptr);

    CTokenizer study("RSI(XYZ,14),D", ",");
    EXPECT_STREQ(study.NextTokenOutsideParens(), "RSI(XYZ,14)");
    EXPECT_EQ(study.GetPosition(), 12);
    EXPECT_STREQ(study.NextToken(), "D");

    CTokenizer gaps("a,,b,c,d", ",");
    EXPECT_STREQ(gaps.NextToken(), "a");
    EXPECT_EQ(gaps.NextToken(), nullptr);
    EXPECT_STREQ(gaps.NextToken(2), "b,c");
    gaps.SetReturnEmpty(true);
    gaps.NextToken();
    EXPECT_STREQ(gaps.NextToken(), "");
}

TEST(EArray, RefusesWhatIsOutside) {
    static int reports = 0;
    SetCheckHook([](const char*, int, const char*, const char*) { ++reports; });
    EArray<int> numbers;
    EXPECT_TRUE(numbers.SetAtGrow(7, 70));
    EXPECT_EQ(numbers.GetSize(), 8);
    EXPECT_EQ(numbers[3], 0);
    EXPECT_TRUE(numbers.InsertAt(10, 5, 2)); // with a gap of zeros
    EXPECT_EQ(numbers.GetSize(), 12);
    numbers.RemoveAt(0, 7);
    EXPECT_EQ(numbers[0], 70);
    EXPECT_EQ(reports, 0);
    numbers.RemoveAt(4, 2);
    EXPECT_FALSE(numbers.SetAtGrow(-1, 0));
    EXPECT_FALSE(numbers.InsertAt(0, 1, 0));
    EXPECT_FALSE(numbers.Copy(numbers));
    EXPECT_EQ(numbers.GetSize(), 5);
    EXPECT_EQ(reports, 4);

    ESortedArray<std::pair<int, int>, int> keyed([](int key, const std::pair<int, int>* item, void*) { return key - item->first; });
    EXPECT_EQ(keyed.Insert(5, {5, 1}), 0);
    EXPECT_EQ(keyed.Insert(3, {3, 1}), 1);
    EXPECT_EQ(keyed.Insert(5, {5, 2}), 0); // no duplicates: the one that is there
    EXPECT_EQ(keyed.GetSize(), 2);
    EXPECT_EQ(keyed.Insert(3, {3, 2}, -1, true), 1);
    EXPECT_EQ(keyed.FindLinear(3)->second, 2);

    EStringArray<> texts;
    texts.SetAtGrow(4, "e");
    texts.SetSize(2);
    texts.SetSize(5);
    EXPECT_EQ(texts[4], nullptr);
    SetCheckHook(nullptr);
}

TEST(Globals, AnswerAlsoWithoutABlock) {
    EXPECT_EQ(pGlobals, nullptr);
    EXPECT_EQ(Globals().m_bOption21, 0);
    EXPECT_EQ(Globals().m_nPacketPad, 0);
    {
        CGlobals block;
        EXPECT_EQ(&Globals(), &block);
    }
    EXPECT_EQ(pGlobals, nullptr);
}

TEST(Globals, AreFitForRelease) {
    const CGlobals block;
    const struct {
        int32_t value, wanted;
    } checks[] = {
        {block.m_nZentrikHotlistRefreshInterval, 30},
        {block.m_bReleasableToInternalTesters, 1},
        {block.m_bUseA2ZSymbolMapper, 1},
        {block.m_bEnableOrvaneCyclesStudy, 0},
        {block.m_bEnableWipStudies, 0},
        {block.m_bDebugTestHScalePane, 0},
        {block.m_bImmediatelyUnsubscribeSnapshot, 0},
        {block.m_bDoNotKillModelessMessageBox, 0},
    };
    for (const auto& c : checks) EXPECT_EQ(c.value, c.wanted) << &c - checks;
}

TEST(LogonSettings, TravelThroughTheRegistry) {
    LogonSettings settings;
    EXPECT_FALSE(settings.ReadFromProfile());
    EXPECT_EQ(settings.CancelRavolt, 1);
    settings.UseZentrik = 0; // belongs to whoever set it, never written
    settings.CancelRavolt = 0;
    settings.UserSupplied_IntlTicSrv = 1;
    settings.IntlTicSrv = "host.example";
    ASSERT_TRUE(settings.WriteToProfile());

    CRegKey key;
    ASSERT_TRUE(key.Open(kRegUser, LogonSettings::ProfilePath()));
    EXPECT_EQ(key.SetText("TicSrv", std::string(300, 'x')), kRegOk);
    const char16_t expandable[] = u"%HOME%.example";
    EXPECT_EQ(key.SetRaw("HistSrv", kRegExpand, expandable, sizeof expandable), kRegOk);
    EXPECT_EQ(key.SetText("OpenType", "1"), kRegOk);

    LogonSettings read;
    const std::string pattern = read.TicSrv;
    ASSERT_TRUE(read.ReadFromProfile());
    EXPECT_EQ(read.UseZentrik, 1);
    EXPECT_EQ(read.CancelRavolt, 0);
    EXPECT_EQ(read.UserSupplied_IntlTicSrv, 1);
    EXPECT_EQ(read.IntlTicSrv, "host.example");
    EXPECT_EQ(read.TicSrv, pattern);
    EXPECT_EQ(read.HistSrv, "%HOME%.example");
    EXPECT_EQ(read.OpenType, 2);
}

class QueueWindow : public CMsgWnd {
public:
    QueueWindow() {
        CreateMessageWindow("QueueWindow", "");
        for (UINT message : {WM_QMESSAGEQUEUE, kFirstQueueMessage})
            BindMessage(message, [this, message](WPARAM w, LPARAM) {
                received.push_back({message, w});
                return 0;
            });
    }
    std::vector<std::pair<UINT, WPARAM>> received;
};

TEST(MyMessageQueue, WakesTheFrameOnceAndKeepsTheOrder) {
    CGlobals globals;
    QueueWindow window;
    globals.m_hMainWnd = window.m_hWnd;
    MyMessageQueue queue;
    queue.Post(kFirstQueueMessage, 7, 0); // queueing is off: straight to the window
    EXPECT_FALSE(queue.HasPendingItems());
    PumpFor(2000, [&] { return !window.received.empty(); });
    EXPECT_EQ(window.received, (std::vector<std::pair<UINT, WPARAM>>{{kFirstQueueMessage, 7}}));

    window.received.clear();
    globals.m_bEnableWindowsMessageQueueAlternative = 1;
    std::thread([&] {
        for (WPARAM i = 0; i < 250; ++i) queue.Post(kFirstQueueMessage, i, -1);
    }).join();
    PumpUntilIdle();
    EXPECT_EQ(window.received.size(), 1u);
    for (WPARAM i = 0; i < 250; ++i) {
        MyMessageQueueItem* item = queue.GetNextItem();
        ASSERT_TRUE(item);
        ASSERT_EQ(item->wParam, i);
        ASSERT_EQ(item->lParam, -1);
        queue.ReleaseItem(item);
    }
    EXPECT_EQ(queue.GetNextItem(), nullptr);
    queue.Post(kLastQueueMessage, 1, 1); // freed with the queue
}

TEST(MyInterlock, LocksTheApplicationOnce) {
    CGlobals globals;
    const MyInterlock held(1);
    std::thread([] {
        int locked = 9;
        { const MyInterlock other(1, "", true, &locked); }
        EXPECT_EQ(locked, 0);
        { const MyInterlock inert(0, "", true, &locked); }
        EXPECT_EQ(locked, 0);
    }).join();
    int locked = 0;
    const MyInterlock again(1, "", true, &locked);
    EXPECT_EQ(locked, 1);
}
