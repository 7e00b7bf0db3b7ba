// One query: its criteria, the headlines that it holds, and its sinks. Shared by the documents that show it.
#pragma once
#include "outside/mardrel/Criteria.h"
#include "outside/mardrel/Sinks.h"
#include "outside/mardrel/SortedSlots.h"

#include <functional>

namespace mardrel {

class Newsroom;

class Query final : public NewsQuery, public std::enable_shared_from_this<Query> {
public:
    Query(std::shared_ptr<Newsroom> room, int32_t number);

    bool SetQuery(std::u16string_view text, bool repeated) override;
    bool Execute(std::u16string_view text) override;
    bool GetProperty(QueryProperty property, CVariant& out) const override;
    QueryState GetState() const override;
    std::shared_ptr<NewsCursor> OpenCursor(std::u16string_view text) override;
    void Advise(NewsQuerySink& sink) override { m_sinks.Add(sink); }
    void Unadvise(NewsQuerySink& sink) override { m_sinks.Remove(sink); }

    // For the newsroom, which holds its lock.
    int32_t Number() const { return m_number; }
    void OnConnected();
    void OnLost();
    void OnLive(std::span<const Slot> slots);
    void OnStoreGrown();

private:
    // How far the store had come when the connection broke.
    struct Gap {
        Slot firstSlot;
        int64_t firstTime;
    };

    enum class History { InReach, Whole };

    void Download();
    void Fetch(History extent);
    void OnHistory(std::span<const Slot> newestFirst, History extent);
    void OnMarked(const std::vector<Slot>& slots, Mark mark);
    void Empty();
    bool Wants(Slot slot) const;
    void LookFor(int32_t id);

    std::vector<Slot> Find(const Selection& selection) const;
    bool Meets(Slot slot, Selection::Alternative conditions) const;
    bool AsksForOwnOnly(const Selection& selection) const;
    int32_t ServiceNumber() const;
    std::shared_ptr<NewsCursor> CursorOver(std::vector<Slot> slots) const;

    void SetState(QueryState state);
    void SetDownloading(bool downloading);
    void TellCount(int32_t before);
    void TellHeadlines(uint32_t flags, std::vector<Slot> slots);
    void TellProperty(QueryProperty property, CVariant before, CVariant now);
    void Tell(std::function<void(NewsQuerySink&)> notice);

    const std::shared_ptr<Newsroom> m_room;
    const int32_t m_number;
    Sinks<NewsQuerySink> m_sinks;
    std::string m_text;
    Criteria m_criteria;
    SortedSlots m_held;
    std::vector<Slot> m_omitted; // of the history, beyond the maximum
    QueryState m_state = QueryState::Disconnected;
    bool m_downloading = false;
    int m_downloads = 0; // only the answer to the latest counts
    std::optional<Gap> m_gap;
    std::optional<int64_t> m_reachedBack; // to this time, and so under another maximum
    std::optional<int32_t> m_sought;      // asked for by its id before the store had it
};

} // namespace mardrel
