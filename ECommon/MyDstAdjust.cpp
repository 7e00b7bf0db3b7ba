#include "ECommon/MyDstAdjust.h"

#include <algorithm>
#include <chrono>

static constexpr int kFirstYear = 1801, kLastYear = 2072; // of all dates

static int DayOf(const std::chrono::year_month_weekday& date) {
    return int(unsigned(std::chrono::year_month_day(std::chrono::sys_days(date)).day()));
}

MyDstAdjust::MyDstAdjust() {
    using namespace std::chrono;
    m_items.reserve(size_t(kLastYear - kFirstYear + 1));
    for (int y = kFirstYear; y <= kLastYear; ++y) {
        if (y <= 2006) {
            const year_month_day end(sys_days(year(y) / October / Sunday[last]));
            m_items.push_back({4, DayOf(year(y) / April / Sunday[1]), 10, int(unsigned(end.day()))});
        } else {
            m_items.push_back({3, DayOf(year(y) / March / Sunday[2]), 11, DayOf(year(y) / November / Sunday[1])});
        }
    }
}

const MyDstAdjustItem* MyDstAdjust::GetItem(int year) const {
    return &m_items[size_t(std::clamp(year - kFirstYear, 0, int(m_items.size()) - 1))];
}
