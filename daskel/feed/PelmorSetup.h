// What is known of the receiver, which categories of the feed are wanted, and the daily schedule. Part of the receiver link; whatever
// else the ini file sets stands in the option set.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// A local time of day.
struct DailyTime {
    int hour = 0, minute = 0;
    int64_t NextFrom(int64_t time) const; // when it is that time of day next, `time` itself included
};

struct CSchedule {
    DailyTime dailyReset{23, 0};
    DailyTime purge{0, 8};
};

enum class Category { Headlines, NewsStories, NewsAlerts, Gainers, Sports, Pass };

struct Settings;
struct CategorySwitch {
    Category category;
    std::string_view word; // in the name of its list
    std::string_view onCommand, offCommand;
    int Settings::*setting; // none for those that only subscriptions turn on
};
const CategorySwitch& GetCategorySwitch(Category category);
const CategorySwitch* FindCategoryOfList(std::string_view name);

enum class FeedBand { FmCable, Satellite, FmWide };

class CPelmorSetup : public CSchedule {
public:
    static constexpr int kKindWithChannelList = 8, kFastKind = 19;

    bool IsOn(Category category) const;
    void Switch(Category category, bool on);
    void ParseFeed(std::string_view text);
    bool IsNewerReceiver() const { return level >= 30; } // wants time after a reset, and "/B"

    int level = -1, kind = 0;
    FeedBand band = FeedBand::FmCable;
    std::string channel = "96", channelList;

private:
    bool m_sports = false, m_pass = false;
};
