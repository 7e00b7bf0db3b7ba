// Notes that the quote feed was away, so that whoever counts on every trade can fetch what was missed.
#pragma once
#include "quillmod/include/IFeed.h"

#include <utility>

class QuoteOutage : public IStatusListener {
public:
    void OnFeedRetry(IFeed* feed, int) override { Note(feed, true); }
    void OnFeedConnected(IFeed* feed, int) override { Note(feed, false); }
    void OnFeedDisconnected(IFeed* feed, int) override { Note(feed, true); }
    bool Take() { return !m_away && std::exchange(m_happened, false); } // not before it is over: until then quotes hold old values

private:
    void Note(const IFeed* feed, bool away) {
        if (!feed || feed->GetFeedKind() != kFeedQuotes) return;
        m_away = away;
        m_happened = m_happened || away;
    }
    bool m_away = false, m_happened = false;
};
