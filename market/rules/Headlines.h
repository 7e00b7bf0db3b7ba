// The market's news: a headline every 90 seconds of New York's session, from two services in five categories.
#pragma once
#include "market/rules/Draws.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

struct Headline {
    uint16_t day = 0; // both together are its key
    uint32_t number = 0;
    int64_t time = 0;
    std::vector<std::string> symbols; // one or two
    const char* category = "";
    const char* service = "";
    std::string text;

    std::string Key() const { return std::to_string(day) + '-' + std::to_string(number); }
};

// What of the news is wanted; an empty list means any.
struct HeadlineFilter {
    std::vector<std::string> symbols, categories, services, keywords;
    bool Passes(const Headline& headline) const;
};

struct NewsService {
    const char* code;
    const char* name;
};

struct NewsCategory {
    const char* code;
    const char* path; // "Companies|Earnings", as in NewsCategories.tab
};

class Headlines {
public:
    explicit Headlines(uint64_t seed) : m_draws(seed, "news") {}

    std::vector<Headline> Find(const HeadlineFilter& filter, int64_t after, int64_t until, size_t most) const; // newest first
    std::optional<Headline> WithKey(std::string_view key) const;
    std::vector<std::string> Story(const Headline& headline) const; // its lines

    static std::span<const NewsService> Services();
    static std::vector<NewsCategory> Categories();

private:
    std::optional<Headline> At(int day, int number) const;
    Draws m_draws;
};
