#include "market/rules/Headlines.h"

#include "market/rules/Listings.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr int kEvery = 90; // seconds

constexpr NewsService kServices[] = {{"SN", "Sample News"}, {"MW", "Market Wire"}};

// Each event goes with each reason of its category: a hundred texts.
constexpr struct {
    const char* code;
    const char* path;
    const char* events[4];
    const char* reasons[5];
} kCategories[] = {
    {"EARN",
     "Companies|Earnings",
     {"reports a higher quarterly profit", "lowers its forecast for the year", "meets expectations", "announces a dividend"},
     {"as sales grow", "after a weak spring", "despite rising costs", "on strong orders from abroad", "and confirms its plans"}},
    {"MERG",
     "Companies|Mergers",
     {"is said to be in talks about a merger", "buys a smaller rival", "sells its shipping arm", "ends merger talks"},
     {"after months of rumours", "for an undisclosed sum", "to widen its range", "with the approval of its board", "to cut debt"}},
    {"PROD",
     "Companies|Products",
     {"presents a new product line", "recalls a product", "opens a new plant", "wins a large contract"},
     {"ahead of schedule", "after tests", "in its home market", "to meet demand", "with a long-standing partner"}},
    {"ECON",
     "Markets|Economy",
     {"moves with the wider market", "gains as rates hold steady", "slips after the jobs report", "follows its industry higher"},
     {"in heavy trading", "in quiet trading", "before a holiday", "as buyers return", "while bonds rise"}},
    {"ANLS",
     "Markets|Analysts",
     {"is raised to buy", "is cut to hold", "gets a higher price target", "is named among the best of its industry"},
     {"by Harrow & Pell", "by Northgate Capital", "after a visit to its plants", "on valuation", "for the first time in a year"}},
};

bool SameLetters(std::string_view a, std::string_view b) {
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) { return (x | 32) == (y | 32); });
}

bool Contains(std::string_view text, std::string_view word) {
    for (size_t i = 0; i + word.size() <= text.size(); ++i)
        if (SameLetters(text.substr(i, word.size()), word)) return true;
    return false;
}

bool Lists(const std::vector<std::string>& wanted, std::string_view item) {
    return std::any_of(wanted.begin(), wanted.end(), [&](const std::string& text) { return SameLetters(text, item); });
}

} // namespace

std::span<const NewsService> Headlines::Services() { return kServices; }

std::vector<NewsCategory> Headlines::Categories() {
    std::vector<NewsCategory> categories;
    for (const auto& category : kCategories) categories.push_back({category.code, category.path});
    return categories;
}

bool HeadlineFilter::Passes(const Headline& headline) const {
    const auto any = [&](const std::vector<std::string>& list, auto&& test) {
        return list.empty() || std::any_of(list.begin(), list.end(), test);
    };
    return any(symbols, [&](const std::string& symbol) { return Lists(headline.symbols, symbol); })
           && (categories.empty() || Lists(categories, headline.category)) && (services.empty() || Lists(services, headline.service))
           && any(keywords, [&](const std::string& word) { return Contains(headline.text, word); });
}

std::optional<Headline> Headlines::At(int day, int number) const {
    const Exchange& exchange = Exchanges()[0];
    if (number < 0 || number >= (exchange.close - exchange.open) / kEvery || day < kFirstDay || day > UINT16_MAX || !IsTradingDay(day))
        return {};
    const uint64_t r = m_draws(uint64_t(day), uint64_t(number));
    const auto& category = kCategories[r % std::size(kCategories)];
    const auto known = Listings::Known();
    Headline headline{uint16_t(day), uint32_t(number), exchange.TimeAt(day, exchange.open + number * kEvery)};
    headline.symbols.push_back(known[r / 8 % known.size()]);
    if (r / 1024 % 4 == 0 && known[r / 4096 % known.size()] != headline.symbols[0])
        headline.symbols.push_back(known[r / 4096 % known.size()]);
    headline.category = category.code;
    headline.service = kServices[r / 65536 % std::size(kServices)].code;
    headline.text = headline.symbols[0] + ' ' + category.events[r / 131072 % 4] + ' ' + category.reasons[r / 1048576 % 5];
    return headline;
}

std::vector<Headline> Headlines::Find(const HeadlineFilter& filter, int64_t after, int64_t until, size_t most) const {
    constexpr int kMemory = 60; // days that the services keep
    std::vector<Headline> found;
    const Exchange& exchange = Exchanges()[0];
    const int last = exchange.DayAt(until), first = std::max(last - kMemory, exchange.DayAt(std::max<int64_t>(after, 0)));
    for (int day = last; day >= first && found.size() < most; --day) {
        if (!IsTradingDay(day)) continue;
        const int64_t open = exchange.TimeAt(day, exchange.open);
        const int newest = int(std::min<int64_t>(FloorDiv(until - open, kEvery), (exchange.close - exchange.open) / kEvery - 1));
        for (int number = newest; number >= 0 && found.size() < most; --number) {
            if (open + int64_t(number) * kEvery <= after) break;
            auto headline = At(day, number);
            if (headline && filter.Passes(*headline)) found.push_back(std::move(*headline));
        }
    }
    return found;
}

std::optional<Headline> Headlines::WithKey(std::string_view key) const {
    int day = 0, number = 0;
    const char* end = key.data() + key.size();
    const auto first = std::from_chars(key.data(), end, day);
    if (first.ec != std::errc() || first.ptr == end || *first.ptr != '-') return {};
    const auto second = std::from_chars(first.ptr + 1, end, number);
    if (second.ec != std::errc() || second.ptr != end) return {};
    return At(day, number);
}

std::vector<std::string> Headlines::Story(const Headline& headline) const {
    std::string others;
    for (size_t i = 1; i < headline.symbols.size(); ++i) others += " Shares of " + headline.symbols[i] + " moved in sympathy.";
    return {headline.text + '.', "The company gave no further details." + others,
            "This story belongs to the sample market; nothing in it is real."};
}
