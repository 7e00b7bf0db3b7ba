// The parts of the feed that are taken as a whole: news, gainers and the like.
#pragma once
#include <string_view>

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
