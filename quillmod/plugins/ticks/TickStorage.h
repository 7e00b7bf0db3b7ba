// The ticks of one session tick set, oldest first. They only ever grow at the two ends: history in front, whole seconds at a time, and
// live ticks behind.
#pragma once
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/plugins/ticks/LiteTick.h"
#include "quillmod/plugins/ticks/RequestBuilders.h"

#include <deque>
#include <memory>

class TickStorage {
public:
    // `byHours`: a number of ticks is asked for in spans of time.
    TickStorage(const SessionWindow& window, const TicSubscriptionOptions& options, bool byHours);

    const std::deque<LiteTick>& GetTicks() const { return m_ticks; }
    bool Accepts(const ITic& tick) const;
    void AddLiveTick(const LiteTick& tick) { m_ticks.push_back(tick); }

    std::optional<TickRequest> NextRequest(); // whose answer BeginAnswer announces
    void BeginAnswer(const ITicSet& source);
    bool HasUnreadTicks() const { return m_unread > 0; }
    int AddHistory(const ITicSet& source);   // as many as the builder wants; answers their number
    bool IsAtEnd() const { return m_atEnd; } // the servers have nothing older

    // Both start a new series of requests; false when there is nothing to ask for.
    bool RequestRangeFrom(int32_t time);
    bool RequestTicksBack(int32_t time, int count);

    void ShrinkToTime(int32_t time); // drops the newer ticks
    void ShrinkToCount(size_t count);

private:
    std::unique_ptr<RequestBuilder> MakeCountBuilder(int count) const;
    void ForgetRequests();

    const SessionWindow m_window;
    const bool m_takesTrades, m_takesQuotes, m_takesFormT, m_byHours;
    const int32_t m_endTime;
    std::deque<LiteTick> m_ticks;
    std::unique_ptr<RequestBuilder> m_builder; // none after shrinking

    int32_t m_anchor;        // every tick from this second on has been looked at
    TickRequest m_request;   // the latest one
    int m_unread = 0;        // of its answer, at the old end
    int32_t m_cutSecond = 0; // that an answer by count ended in; it is asked for alone
    int m_kept = 0;          // the newest ticks of the second before the anchor, which shrinking has left
    bool m_atEnd = false;
};
