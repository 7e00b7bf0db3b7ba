#include "ravolt/studies/panes/DlgDownloadingOptionChain.h"

#include <gtest/gtest.h>

TEST(OptionList, HoldsTheNearestStrikesOfTheNextMonths) {
    std::tm today = {};
    today.tm_year = 108;
    today.tm_mon = 10; // November 2008
    const std::vector<TitledOption> options = {
        {"far", "XYZ NOV 40 Call"},    {"second", "XYZ Jan09 56 call"}, {"above", "XYZ NOV 50.3 Call"},  {"below", "XYZ APR 49.9 Call"},
        {"late", "XYZ MAY 50.1 Call"}, {"next", "XYZ OCT 50.1 Call"},   {"past", "XYZ OCT08 50.1 Call"}, {"put", "XYZ DEC 10 Put"},
        {"odd", "XYZ ABC 50.1 Put"},   {"lost", "lost (Not Found!)"},   {"future", "XYZ DEC 50 Future"}, {"untitled", ""}};
    EXPECT_EQ(OptionListText(options, 50.1, {.distances = 2}, today),
              "#PUTS\r\r\nput,XYZ DEC 10 Put  \r\r\n#CALLS\r\r\nabove,XYZ NOV 50.3 Call  \r\r\nbelow,XYZ APR 49.9 Call  \r\r\n"
              "second,XYZ Jan09 56 call  \r\r\n");
    EXPECT_EQ(OptionListText({}, 50, {}, today), "#PUTS\r\r\n#CALLS\r\r\n");
}
