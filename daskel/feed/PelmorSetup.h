// What is known of the receiver, and which categories of the feed are wanted. Part of the receiver link; whatever else the ini file sets
// stands in the option set.
#pragma once
#include "daskel/subscriptions/Categories.h"

#include <string>

class CCmdLine;

enum class FeedBand { FmCable, Satellite, FmWide };

class CPelmorSetup {
public:
    explicit CPelmorSetup(CCmdLine& options) : m_options(options) {}

    bool IsOn(Category category) const;
    void Switch(Category category, bool on);
    void ParseFeed(std::string_view text);

    FeedBand band = FeedBand::FmCable;
    std::string channel = "96";

private:
    CCmdLine& m_options;
    bool m_sports = false, m_pass = false;
};
