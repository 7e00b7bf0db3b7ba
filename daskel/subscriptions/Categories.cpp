#include "daskel/subscriptions/Categories.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"

namespace {

// In the order of the enumeration. Stories come with the headlines, and have no list of their own at the receiver.
constexpr CategorySwitch kCategories[] = {
    {Category::Headlines, "HEADLINE", "/#H", "/#HS", &Settings::headlineOutput},
    {Category::NewsStories, "", "/#H", "", &Settings::newsStoryOutput},
    {Category::NewsAlerts, "NEWSALERT", "/QGG@@@@@P@@@@@@@@", "/QGN@@@@@P@@", &Settings::newsAlertOutput},
    {Category::Gainers, "GAINER", "/#G", "/#GS", &Settings::gainerOutput},
    {Category::Sports, "SPORT", "/#A", "/#AS", nullptr},
    {Category::Pass, "PASS", "/#P", "/#PS", nullptr},
};

} // namespace

const CategorySwitch& GetCategorySwitch(Category category) { return kCategories[size_t(category)]; }

const CategorySwitch* FindCategoryOfList(std::string_view name) {
    for (const CategorySwitch& row : kCategories)
        if (!row.word.empty() && Contains(name, row.word)) return &row;
    return nullptr;
}
