#include "quillmod/base/ListenerList.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

using testing::ElementsAre;

namespace {

struct Listener {
    int number;
    std::function<void()> then;
};

class Listeners : public testing::Test {
protected:
    Listeners() {
        for (Listener* listener : {&a, &b, &c, &a}) list->Add(listener);
    }
    std::vector<int> Tell() {
        told.clear();
        list->ForEach([&](Listener* listener) {
            told.push_back(listener->number);
            if (listener->then) listener->then();
        });
        return told;
    }
    std::unique_ptr<ListenerList<Listener>> list = std::make_unique<ListenerList<Listener>>();
    Listener a{1, {}}, b{2, {}}, c{3, {}}, d{4, {}};
    std::vector<int> told;
};

TEST_F(Listeners, AreToldOnceInTheOrderTheyCame) {
    EXPECT_FALSE(list->Add(nullptr));
    EXPECT_THAT(Tell(), ElementsAre(1, 2, 3));
    EXPECT_TRUE(list->Remove(&a));
    EXPECT_FALSE(list->Remove(&a));
    list->Add(&a);
    EXPECT_THAT(Tell(), ElementsAre(2, 3, 1));
}

TEST_F(Listeners, WhoLeavesDuringAWalkIsSkippedAndWhoComesWaits) {
    a.then = [&] {
        list->Remove(&a);
        list->Remove(&b);
        list->Add(&d);
    };
    EXPECT_THAT(Tell(), ElementsAre(1, 3));
    EXPECT_THAT(Tell(), ElementsAre(3, 4));
}

TEST_F(Listeners, MayEndTheListDuringAWalk) {
    b.then = [&] { list.reset(); };
    EXPECT_THAT(Tell(), ElementsAre(1, 2));
}

} // namespace
