#include "outside/mardrel/Newsroom.h"

#include "outside/mardrel/Query.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"

namespace mardrel {
namespace {

constexpr DWORD kSaveDelayMs = 300; // a run of marks is written once
constexpr int kMarketMemoryDays = 60;

void TellState(NewsServiceSink& sink, QueryState state) {
    for (const Service& service : kServices) sink.OnServiceChanged(service.record.name, state);
}

} // namespace

bool Newsroom::Open(std::string server, DWORD retryMs) {
    const std::lock_guard guard(lock);
    if (m_feed) return false;
    m_open = true;
    store.UseStoredMarks(LoadMarks());
    m_feed.emplace(static_cast<Listener&>(*this), std::move(server), retryMs);
    SetState(QueryState::Connecting);
    return m_thread.Start([this] {
        Run();
        return 0;
    });
}

void Newsroom::Close() {
    {
        const std::lock_guard guard(lock);
        if (!std::exchange(m_open, false)) return;
        m_state = QueryState::Disconnected;
        m_work.clear(); // its cursors would keep this room alive
    }
    m_wake.Set();
    m_thread.Join();
    m_feed.reset();
    SaveMarksNow();
}

// ---- The thread

void Newsroom::Post(std::function<void()> work) {
    if (!m_open) return;
    m_work.push_back(std::move(work));
    m_wake.Set();
}

void Newsroom::Run() {
    for (;;) {
        std::unique_lock guard(lock);
        if (!m_open) return;
        const auto work = std::exchange(m_work, {});
        const auto saveDue = m_saveDue;
        guard.unlock();

        for (const auto& step : work) step();
        const uint64_t now = TickCount64();
        if (saveDue && *saveDue <= now)
            SaveMarksNow();
        else
            m_feed->Serve(m_wake, saveDue ? DWORD(*saveDue - now) : INFINITE);
    }
}

// ---- Marks

void Newsroom::SaveMarksSoon() {
    if (!m_saveDue) m_saveDue = TickCount64() + kSaveDelayMs;
    m_wake.Set();
}

void Newsroom::SaveMarksNow() {
    std::unique_lock guard(lock);
    m_saveDue.reset();
    const std::vector<MarkChange> changes = std::exchange(store.UnsavedMarks(), {});
    const int today = int(std::min(store.NewestTime(), Now()) / kSecondsPerDay);
    guard.unlock();
    // One day more, since the market counts its days in New York.
    if (changes.empty() || SaveMarks(changes, today - kMarketMemoryDays - 1)) return;

    guard.lock(); // they are tried again with the next change, and at the end
    store.UnsavedMarks().insert(store.UnsavedMarks().begin(), changes.begin(), changes.end());
    if (!std::exchange(m_toldUnsaved, true)) PostFunction([] { TellUnsaved("The marks of the headlines", MarksPath()); });
}

// ---- Queries

std::shared_ptr<Query> Newsroom::NewQuery() {
    const std::lock_guard guard(lock);
    m_lastQueryNumber = NewQueryNumber(m_lastQueryNumber);
    const auto query = std::make_shared<Query>(shared_from_this(), m_lastQueryNumber);
    m_queries.push_back(query);
    return query;
}

std::vector<std::shared_ptr<Query>> Newsroom::Queries() {
    std::erase_if(m_queries, [](const auto& query) { return query.expired(); });
    std::vector<std::shared_ptr<Query>> queries;
    for (const auto& weak : m_queries)
        if (auto query = weak.lock()) queries.push_back(std::move(query));
    return queries;
}

std::vector<Slot> Newsroom::Keep(std::vector<Headline> headlines) {
    std::vector<Slot> slots;
    for (Headline& headline : headlines) slots.push_back(store.Add(std::move(headline)));
    for (const auto& query : Queries()) query->OnStoreGrown();
    return slots;
}

void Newsroom::FetchHistory(std::optional<int64_t> age, std::function<void(std::span<const Slot>)> done) {
    Post([=, this] {
        m_feed->AskHistory(age, [=, this](std::vector<Headline> headlines) {
            const std::lock_guard guard(lock);
            done(Keep(std::move(headlines)));
        });
    });
}

void Newsroom::FetchEverything() {
    if (m_state == QueryState::Connected && !std::exchange(m_everythingAsked, true)) FetchHistory({}, [](std::span<const Slot>) {});
}

// ---- The connection

void Newsroom::AddServiceSink(NewsServiceSink& sink) {
    m_serviceSinks.Add(sink);
    const std::lock_guard guard(lock);
    Post([this, added = &sink, state = m_state] {
        m_serviceSinks.TellAll([&](NewsServiceSink& each) {
            if (&each == added) TellState(each, state);
        });
    });
}

void Newsroom::SetState(QueryState state) {
    m_state = state;
    Post([this, state] { m_serviceSinks.TellAll([state](NewsServiceSink& sink) { TellState(sink, state); }); });
}

void Newsroom::OnConnected(MarketFacts facts) {
    const std::lock_guard guard(lock);
    m_facts = std::move(facts);
    m_everythingAsked = false;
    SetState(QueryState::Connected);
    for (const auto& query : Queries()) query->OnConnected();
}

void Newsroom::OnLost() {
    const std::lock_guard guard(lock);
    SetState(QueryState::Disconnected);
    for (const auto& query : Queries()) query->OnLost();
    SetState(QueryState::Connecting);
}

void Newsroom::OnLive(std::vector<Headline> headlines) {
    const std::lock_guard guard(lock);
    const std::vector<Slot> slots = Keep(std::move(headlines));
    for (const auto& query : Queries()) query->OnLive(slots);
}

} // namespace mardrel
