// Notes that the quote feed was away, so that whoever counts on every trade can fetch what was missed.
#pragma once
#include "quillmod/include/IFeed.h"

#include <utility>

class QuoteOutage : public IStatusListener {
public:
    void OnFeedRetry(IFeed* feed, int) override { Note(feed); }
    void OnFeedConnected(IFeed*, int) override {}
    void OnFeedDisconnected(IFeed* feed, int) override { Note(feed); }
    bool Take() { return std::exchange(m_happened, false); }

private:
    void Note(const IFeed* feed) { m_happened = m_happened || (feed && feed->GetFeedKind() == kFeedQuotes); }
    bool m_happened = false;
};
