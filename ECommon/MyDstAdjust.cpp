#include "ECommon/MyDstAdjust.h"

#include "ECommon/ETime.h"

#include <algorithm>
#include <chrono>

static int DayOf(const std::chrono::year_month_weekday& date) {
    return int(unsigned(std::chrono::year_month_day(std::chrono::sys_days(date)).day()));
}

MyDstAdjust::MyDstAdjust() {
    using namespace std::chrono;
    int lastYear, month, day;
    GetLocalETime().GetYMD(lastYear, month, day);
    lastYear = std::max(lastYear, 2006);
    m_items.reserve(size_t(lastYear - 1800));
    for (int y = 1801; y <= lastYear; ++y) {
        if (y <= 2006) {
            const year_month_day end(sys_days(year(y) / October / Sunday[last]));
            m_items.push_back({4, DayOf(year(y) / April / Sunday[1]), 10, int(unsigned(end.day()))});
        } else {
            m_items.push_back({3, DayOf(year(y) / March / Sunday[2]), 11, DayOf(year(y) / November / Sunday[1])});
        }
    }
}

const MyDstAdjustItem* MyDstAdjust::GetItem(int year) const {
    return &m_items[size_t(std::clamp(year - 1801, 0, int(m_items.size()) - 1))];
}
