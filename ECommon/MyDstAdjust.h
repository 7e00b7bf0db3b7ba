// The days on which U.S. summer time starts and ends, year by year from 1801 to 2072.
#pragma once
#include <vector>

struct MyDstAdjustItem {
    int startMonth, startDay, endMonth, endDay;
};

class MyDstAdjust {
public:
    MyDstAdjust();
    const MyDstAdjustItem* GetItem(int year) const; // years outside get the nearest one's rule

private:
    std::vector<MyDstAdjustItem> m_items;
};
