// What headlines can be asked for: the services that the feed announces, and the categories of a file. Owned by the news feed.
#pragma once
#include "quillmod/include/INews.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

class CNewsServices final : public INewsServices {
public:
    void AddLines(std::string_view lines);
    const std::vector<std::string>& Codes() const { return m_codes; }
    bool IsAnnounced() const { return m_announced; }

    int GetCount() const override { return int(m_lines.size()); }
    const char* GetService(int index) const override;
    const char* GetServiceCodes() const override { return m_joinedCodes.c_str(); }

private:
    std::deque<std::string> m_lines; // hosts keep pointers to them
    std::vector<std::string> m_codes;
    std::string m_joinedCodes;
    bool m_announced = false;
};

class CNewsCategories final : public INewsCategories {
public:
    int GetCount() override;
    const char* GetCategory(int index) override;

private:
    void Load(); // until it has succeeded once

    std::vector<std::string> m_texts; // without the first one, which stands for all
    bool m_loaded = false;
};
