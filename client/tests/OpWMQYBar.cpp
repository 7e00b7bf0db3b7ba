#include "client/operators/bars/OpWMQYBar.h"

#include "client/tests/BarHost.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Weeks are added up from the data manager's days here, as they are from the server's.
struct LongBars : BarHost {
    const OperatorMaker fromManager = FindOperatorMaker(OP_WMQYBAR, DataPath::DataManager);
    LongBars() { AddOperatorMaker(OP_WMQYBAR, DataPath::DataManager, FindOperatorMaker(OP_WMQYBAR, DataPath::Server)); }
    ~LongBars() override { AddOperatorMaker(OP_WMQYBAR, DataPath::DataManager, fromManager); }
};

TEST_F(LongBars, AreAddedUpFromDays) {
    ScriptedBarSet& days = Open("XYZ,W", 3);
    EXPECT_EQ(set->GetOperatorClassName(), std::string("OpWMQYBar"));
    EXPECT_EQ(days.GetInterval(), IBar::kDaily);
    days.BackFill({{Utc(2016, 1, 21), 9, 9, 9, 9, 9},
                   {Utc(2016, 1, 26), 10, 12, 9, 11, 100, 5}, // a week without Monday
                   {Utc(2016, 1, 27), 11, 15, 10, 12, 200, 6},
                   {Utc(2016, 1, 29), 12, 13, 8, 9.99, 300, 7},
                   {Utc(2016, 2, 1), 20, 21, 19, 20, 4000000000}});
    days.BackFill({});
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_THAT(Bar(-1), ElementsAre(10, 15, 8, 9.99, 600, 7));
    EXPECT_THAT(Bar(-2), ElementsAre(9, 9, 9, 9, 9));
    EXPECT_THAT(Read(-1, {"AvgOC"}), ElementsAre(9.99)); // whole units, cut off
    sink.Take();

    days.Update({Utc(2016, 2, 2), 20, 30, 20, 25, 4000000000});
    EXPECT_THAT(Bar(0), ElementsAre(20, 30, 19, 25, 8e9));
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(1, 0, 0)));
    EXPECT_THAT(Bar(1), IsEmpty());
}

} // namespace
