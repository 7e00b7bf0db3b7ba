// The news feed as the data-manager program wants it: each headline once and under its key, and the day's count of chosen symbols.
#pragma once
#include "outside/tolbrin/NewsFeed.h"

#include <set>

namespace tolbrin {

class HeadlineRelay : public NewsFeed {
public:
    using NewsFeed::NewsFeed;
    void Serve() override;
    void RequestHeadlines(HeadlineRequest) override { m_everything = true; }
    void AddSymbol(const std::string& symbol);
    void RemoveSymbol(const std::string& symbol) { m_symbols.erase(symbol); }

private:
    void OnOpened() override;
    std::string KeepAddress(const std::string& address) override { return address; }
    void TakeHeadline(std::string_view row, bool isNews);
    bool IsWanted(const std::vector<std::string>& symbols) const;
    void FollowDay();
    void PostCount(const std::string& symbol);

    bool m_everything = false;
    bool m_listed = false; // what a later list adds was missed during an outage
    std::set<std::string> m_symbols;
    int64_t m_day = 0;
    size_t m_bytes = 0;                       // of the rows that are counted here
    std::set<std::string> m_keys;             // of the day's headlines
    std::map<std::string, uint32_t> m_counts; // of them, by symbol
};

} // namespace tolbrin
