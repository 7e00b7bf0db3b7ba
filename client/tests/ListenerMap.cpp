#include "client/bridge/MyListenerMap.h"

#include <gtest/gtest.h>

#include <utility>

// The host destroys the data manager next, whose books and quotes they would go on reading.
TEST(ListenerMap, UnsubscribesAlsoThoseThatWaitToBeFreed) {
    struct Adapter : MyListener {
        explicit Adapter(int& subscribed) : MyListener("XYZ", 0, 0, ""), subscribed(subscribed) { ++subscribed; }
        void Subscribe() override {}
        void Unsubscribe() override { subscribed -= std::exchange(isSubscribed, false); }
        void Refresh() override {}
        bool IsSubscribed() const override { return isSubscribed; }
        int& subscribed;
        bool isSubscribed = true;
    };
    int subscribed = 0;
    ListenerMap map("Test", false);
    map.Add("XYZ", std::make_unique<Adapter>(subscribed));
    map.Add("IBM", std::make_unique<Adapter>(subscribed));
    map.Remove(map.Find("XYZ"));
    map.UnsubscribeAll();
    EXPECT_EQ(subscribed, 0);
}
