// The feed of headlines and stories. Owned by the manager; it takes no locks.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/news/NewsLists.h"
#include "quillmod/news/NewsTransaction.h"

class CNewsMgr : public CFeedMgr {
public:
    CNewsMgr(FeedOwner& manager, std::string server, std::string user, std::string password);
    ~CNewsMgr() override;

    int GetFeedKind() const override;
    int Connect(FeedPool& pool) override { return OpenConnection(pool, tolbrin::kNews); }
    int Disconnect() override;
    int OnMessage(int kind, int sub, const char* text, int textLength, const void* data, int length) override;

    INewsServices* GetNewsServices() { return &m_services; }
    INewsCategories* GetNewsCategories() { return &m_categories; }

    INews* RequestHeadlines(NewsQuery query, INewsListener* listener); // null without a connection
    void ReleaseHeadlines(INews* news);

    INewsStory* CreateNewsStory(const std::string& reference, INewsStoryListener* listener); // null when the listener has released it
    INewsStory* RequestNewsStory(StoryId id, INewsStoryListener* listener);
    void ReleaseNewsStory(INewsStory* story);

private:
    using Transaction = std::shared_ptr<CNewsTransaction>;
    void OnConnected() override;
    void FollowLive(const NewsQuery& query, const HeadlineForm& form) const;
    void AskUnasked();
    void OnHeadlines(const HeadlineForm& form, std::span<const uint8_t> data, bool mayBeEmpty);
    void EndAll();

    const StoryTimeouts m_timeouts;
    CNewsServices m_services;
    CNewsCategories m_categories;
    const std::shared_ptr<StoryRequests> m_storyRequests = std::make_shared<StoryRequests>(*this);
    std::vector<Transaction> m_transactions;
    std::map<INewsStory*, std::shared_ptr<CNewsStory>> m_stories;
};
