#include "daskel/feed/PelmorSetup.h"

#include "daskel/Daskel.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "platform/core/include/Text.h"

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

int64_t DailyTime::NextFrom(int64_t time) const {
    const int64_t today = TimeOfDayOnDate(time, hour, minute);
    return today >= time ? today : ShiftTimeByDays(today, 1);
}

const CategorySwitch& GetCategorySwitch(Category category) { return kCategories[size_t(category)]; }

const CategorySwitch* FindCategoryOfList(std::string_view name) {
    for (const CategorySwitch& row : kCategories)
        if (!row.word.empty() && Contains(name, row.word)) return &row;
    return nullptr;
}

bool CPelmorSetup::IsOn(Category category) const {
    if (const auto setting = GetCategorySwitch(category).setting) return Options().*setting != 0;
    return category == Category::Sports ? m_sports : m_pass;
}

// Only switching on outlasts the run: a client that leaves must not change what the next start takes in.
void CPelmorSetup::Switch(Category category, bool on) {
    if (on == IsOn(category)) return;
    const auto setting = GetCategorySwitch(category).setting;
    if (!setting)
        (category == Category::Sports ? m_sports : m_pass) = on;
    else if (!on)
        g_options->*setting = 0;
    else if (!g_options->Store(setting, 1))
        WriteLog("A category switch could not be written to daskel.ini");
}

void CPelmorSetup::ParseFeed(std::string_view text) {
    constexpr std::pair<std::string_view, FeedBand> kBands[] = {
        {"FMCABLE", FeedBand::FmCable}, {"SAT", FeedBand::Satellite}, {"FMWIDE", FeedBand::FmWide}};
    const auto named = std::ranges::find_if(kBands, [upper = Upper(text)](const auto& row) { return Contains(upper, row.first); });
    band = named == std::end(kBands) ? FeedBand::FmCable : named->second;
}
