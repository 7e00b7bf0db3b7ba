// Trades, quotes and minute bars of the past.
#pragma once
#include "outside/tolbrin/Feed.h"
#include "outside/tolbrin/PastAnswers.h"

#include <set>

namespace tolbrin {

struct PastRequest {
    std::string symbol;
    int32_t start = 0, end = 0;
    int interval = 0; // of bars, in minutes
    std::string options;
    int32_t id = 0;
    uint64_t key = 0; // goes on behind an earlier part
    int failures = 0; // of the market so far
};

class TickFeed : public LineFeed {
public:
    using LineFeed::LineFeed;
    void RequestTicks(PastRequest request);
    void RequestBars(PastRequest request);

private:
    // What a continuation key stands for: callers send it with an empty options text.
    struct Continuation {
        PastRequest request;
        std::string marketKey; // ticks
        int32_t delivered = 0; // bars: the start of the newest one
    };
    uint64_t Remember(Continuation continuation);
    const Continuation* Recall(uint64_t key) const;
    std::string Options(const std::string& options, const std::string& marketKey) const;
    bool FailsForTest(const PastRequest& request, const PastLayout& layout);

    // A market without such questions gets no second one: live prices wait for the answer.
    bool Knows(std::string_view question, const Answer& answer);

    void PostTicks(const PastRequest& request, const Instrument& instrument, const Answer& answer);
    void PostBars(const PastRequest& request, const Instrument& instrument, std::string& rows);

    std::map<uint64_t, Continuation> m_continuations;
    uint64_t m_lastKey = 0;
    std::set<std::string, std::less<>> m_answered;
};

// Days, weeks and months.
struct DaysRequest {
    std::string symbol;
    int from = 0, to = 0; // dates; `from` may be a count
    int period = 0;
    int32_t id = 0;
    int failures = 0; // of the market so far
};

class HistoryFeed : public LineFeed {
public:
    using LineFeed::LineFeed;
    void RequestDays(DaysRequest request);

private:
    void PostDays(const DaysRequest& request, const Instrument& instrument, const std::string& rows, int status);
};

} // namespace tolbrin
