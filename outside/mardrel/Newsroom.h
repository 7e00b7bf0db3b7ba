// What the server, its queries and their cursors share: the store, the connection, and the thread that serves it and calls all sinks.
#pragma once
#include "outside/mardrel/HeadlineStore.h"
#include "outside/mardrel/MarketFeed.h"
#include "outside/mardrel/Sinks.h"
#include "outside/mardrel/mardrel.h"

namespace mardrel {

class Query;

class Newsroom final : public std::enable_shared_from_this<Newsroom>, private MarketFeed::Listener {
public:
    // These take the lock themselves.
    bool Open(std::string server, DWORD retryMs);
    void Close(); // saves the marks and ends the thread; its owner calls it before letting go
    std::shared_ptr<Query> NewQuery();
    void AddServiceSink(NewsServiceSink& sink);
    void RemoveServiceSink(NewsServiceSink& sink) { m_serviceSinks.Remove(sink); }

    std::recursive_mutex lock; // of all that follows; no sink is called under it
    HeadlineStore store;

    QueryState State() const { return m_state; }
    const MarketFacts& Facts() const { return m_facts; }
    std::string StoryAddress(const Headline& headline) const { return m_facts.storyFolder + headline.Key(); }
    std::vector<std::shared_ptr<Query>> Queries();

    void Post(std::function<void()> work);                                                          // runs on the thread, without the lock
    void FetchHistory(std::optional<int64_t> age, std::function<void(std::span<const Slot>)> done); // `done` runs under the lock
    void FetchEverything();                                                                         // once a connection
    void SaveMarksSoon();

private:
    void Run();
    void SaveMarksNow();
    std::vector<Slot> Keep(std::vector<Headline> headlines);
    void SetState(QueryState state);

    void OnConnected(MarketFacts facts) override;
    void OnLost() override;
    void OnLive(std::vector<Headline> headlines) override;

    QueryState m_state = QueryState::Disconnected;
    MarketFacts m_facts;
    bool m_everythingAsked = false;
    std::vector<std::weak_ptr<Query>> m_queries;
    int32_t m_lastQueryNumber = 0;
    std::vector<std::function<void()>> m_work;
    std::optional<uint64_t> m_saveDue;
    bool m_open = false;

    Sinks<NewsServiceSink> m_serviceSinks;
    std::optional<MarketFeed> m_feed;
    bool m_toldUnsaved = false;
    CEvent m_wake;
    CThread m_thread;
};

} // namespace mardrel
