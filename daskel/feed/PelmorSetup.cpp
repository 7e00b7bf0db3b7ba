#include "daskel/feed/PelmorSetup.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "platform/core/include/Text.h"

bool CPelmorSetup::IsOn(Category category) const {
    if (const auto setting = GetCategorySwitch(category).setting) return m_options.*setting != 0;
    return category == Category::Sports ? m_sports : m_pass;
}

// Only switching on outlasts the run: a client that leaves must not change what the next start takes in.
void CPelmorSetup::Switch(Category category, bool on) {
    if (on == IsOn(category)) return;
    const auto setting = GetCategorySwitch(category).setting;
    if (!setting)
        (category == Category::Sports ? m_sports : m_pass) = on;
    else if (!on)
        m_options.*setting = 0;
    else if (!m_options.Store(setting, 1))
        WriteLog("A category switch could not be written to daskel.ini");
}

void CPelmorSetup::ParseFeed(std::string_view text) {
    constexpr std::pair<std::string_view, FeedBand> kBands[] = {
        {"FMCABLE", FeedBand::FmCable}, {"SAT", FeedBand::Satellite}, {"FMWIDE", FeedBand::FmWide}};
    const auto named = std::ranges::find_if(kBands, [upper = Upper(text)](const auto& row) { return Contains(upper, row.first); });
    band = named == std::end(kBands) ? FeedBand::FmCable : named->second;
}
