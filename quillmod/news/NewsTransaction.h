// One request for headlines, and the headlines that it makes.
#pragma once
#include "quillmod/news/NewsQuery.h"
#include "quillmod/news/NewsStories.h"

#include <set>

class CNewsTransaction;

// Belongs to its transaction, or to the listener that has taken it over.
class CNewsHeadline : public INewsHeadline {
public:
    CNewsHeadline(HeadlineRecord record, std::weak_ptr<CNewsTransaction> transaction, std::weak_ptr<StoryRequests> stories);
    ~CNewsHeadline() override;

    const char* GetStory() override;
    void GetStoryId(uint16_t* first, uint32_t* second) const override;
    const char* GetExtraText() const override { return m_record.extra.c_str(); }
    const char* GetText() const override { return m_record.text.c_str(); }
    const char* GetServices() const override { return m_record.services.c_str(); }
    int32_t GetSortValue() const override { return m_record.sortValue; }
    int GetSymbolCount() const override { return int(m_symbols.size()); }
    const char* GetSymbol(int index) const override;
    const char* GetCategories() const override { return m_record.categories.c_str(); }

private:
    void OnStory(const std::optional<std::string>& text);

    const HeadlineRecord m_record;
    const std::vector<std::string> m_symbols;
    const std::weak_ptr<CNewsTransaction> m_transaction;
    const std::weak_ptr<StoryRequests> m_stories;
    std::string m_story;
    uint32_t m_requester = 0; // while it waits for its story
};

// Owned by the news feed; shared, since its listener may release it inside any call.
class CNewsTransaction : public INews, public std::enable_shared_from_this<CNewsTransaction> {
public:
    CNewsTransaction(NewsQuery query, INewsListener* listener, std::weak_ptr<StoryRequests> stories);

    const NewsQuery& Query() const { return m_query; }
    int32_t Id() const { return m_id; }
    bool IsUnasked() const { return m_state == State::Unasked; }

    // False: the feed has taken none of the questions, so that no answer will complete the transaction.
    [[nodiscard]] bool Ask(tolbrin::Handle feed, const std::vector<std::string>& knownServices);
    void ForgetQuestions(); // their connection is gone
    void Offer(const HeadlineRecord& record);
    void OnAnswerEnded();
    void Complete();
    void TellStory(CNewsHeadline& headline);
    void Release() { m_listener = nullptr; }

    const char* GetSymbols() const override { return m_query.symbols.c_str(); }
    int GetCount() const override { return int(m_kept.size()); }
    INewsHeadline* GetHeadline(int index) const override;

private:
    enum class State { Unasked, Asked, Complete };
    using Headlines = std::vector<std::unique_ptr<CNewsHeadline>>; // newest first

    const NewsQuery m_query;
    INewsListener* m_listener;
    const std::weak_ptr<StoryRequests> m_stories;
    const int32_t m_id;
    State m_state = State::Unasked;
    int m_outstanding = 0;
    std::set<StoryId> m_seen;
    Headlines m_kept, m_received; // the latter are kept when all answers are there
};
