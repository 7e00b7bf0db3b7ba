// Headlines and where their stories are.
#pragma once
#include "outside/tolbrin/Feed.h"

namespace tolbrin {

struct HeadlineRequest {
    int kind = 0;
    bool longRecords = true; // else the older, shorter form
    std::string symbol, category, service, keyword;
    bool wholeWords = false;
    int most = 0; // 0: no limit
    int32_t transaction = 0;
};

class NewsFeed : public LineFeed {
public:
    using LineFeed::LineFeed;
    virtual void RequestHeadlines(HeadlineRequest request);
    void RequestStory(uint16_t first, uint32_t second, const std::string& symbol, uint32_t requester);

protected:
    static std::vector<uint8_t> ShortHeadline(std::string_view row); // the older form of record
    virtual std::string KeepAddress(const std::string& address);     // what the reader of a story is given; "" when that failed

private:
    void OnOpened() override;
    void PostHeadlines(const HeadlineRequest& request, std::string_view rows);
    void OnClosed() override;

    int m_live[2] = {}; // questions for each form of record
};

} // namespace tolbrin
