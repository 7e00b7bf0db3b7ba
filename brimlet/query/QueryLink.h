// A document's hold on a query of the news library. It brings the library's events to the GUI thread; after its end none arrives.
#pragma once
#include "outside/mardrel/mardrel.h"

#include <deque>
#include <functional>
#include <mutex>

class QueryLink final : private NewsQuerySink {
public:
    explicit QueryLink(NewsQuerySink& owner) : m_owner(owner) {} // the owner hears all on the GUI thread
    ~QueryLink() { Close(); }
    QueryLink(const QueryLink&) = delete;
    QueryLink& operator=(const QueryLink&) = delete;

    [[nodiscard]] bool SetText(const std::string& text); // empties the query first, or makes one
    [[nodiscard]] bool Resend();
    [[nodiscard]] bool Open(int32_t number); // shares somebody else's query
    void Close();

    // Without a query: empty, 0, false and null.
    std::string Text() const;
    int32_t Number() const;
    int32_t Count() const;
    int32_t Omitted() const; // older headlines beyond the query's maximum
    bool IsDownloading() const;
    QueryState State() const;
    [[nodiscard]] bool Execute(const std::string& command);
    std::shared_ptr<NewsCursor> OpenCursor(const std::string& selection) const;

private:
    struct Event {
        std::optional<QueryProperty> property; // a newer change of it takes this one's place
        std::function<void(NewsQuerySink&)> tell;
    };

    void OnPropertyChanged(QueryProperty property, const CVariant& before, const CVariant& now) override;
    void OnHeadlines(uint32_t flags, const std::shared_ptr<NewsCursor>& headlines) override;
    void OnHeadlineChanged(const std::shared_ptr<NewsCursor>& headlines) override;
    void Hold(std::shared_ptr<NewsQuery> query);
    void Queue(Event event);
    void DeliverOne();
    CVariant Property(QueryProperty property) const;

    NewsQuerySink& m_owner;
    std::shared_ptr<NewsQuery> m_query;
    std::mutex m_pendingLock;
    std::deque<Event> m_pending;
    const std::shared_ptr<QueryLink*> m_self = std::make_shared<QueryLink*>(this); // posted deliveries watch it
};
