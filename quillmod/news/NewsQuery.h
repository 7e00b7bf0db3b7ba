// Which headlines a host wants: the questions that the feed is asked for them, and the test of what it sends. Plain values.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "quillmod/news/HeadlineRecord.h"

#include <vector>

struct NewsQuestion {
    tolbrin::NewsKind kind = tolbrin::kNewsLive;
    std::string symbol, category, service, keyword;
    int32_t most = 0; // 0: no limit
};

struct NewsQuery {
    std::string symbols, keywords, categories, services, items; // each parted by commas
    bool wholeWords = false, matchCase = false, realTime = false;
    int32_t maximum = 0, lowerLimit = 0, upperValue = 0;

    bool AsksEveryService() const; // one by one, so that they must be known
    std::vector<NewsQuestion> Questions(const std::vector<std::string>& knownServices) const;
    bool Passes(const HeadlineRecord& record) const;

    // Answers what the data-access library does. A live question is answered in the form that it was asked in.
    int Ask(tolbrin::Handle feed, const NewsQuestion& question, int32_t transaction, const HeadlineForm& form = kNewerHeadlines) const;
};
