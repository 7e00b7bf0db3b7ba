// What a session tick set asks for next. Each builder is told the time from which on all ticks are there, and looks at the hours before.
#pragma once
#include "quillmod/plugins/ticks/SessionWindow.h"

struct TickRequest {
    TimeSpan span;
    int count = -1; // else the newest so many before the span's end, whatever its beginning
    bool operator==(const TickRequest&) const = default;
};

class RequestBuilder {
public:
    explicit RequestBuilder(const SessionWindow& window) : m_window(window) {}
    virtual ~RequestBuilder() = default;
    virtual std::optional<TickRequest> NextRequest(int32_t anchor) const = 0;
    virtual void AddToRemaining(int) {}
    virtual bool IsDone() const { return false; }

protected:
    const SessionWindow m_window;
};

// One request for each day's session, back to a time.
class DateRangeRequestBuilder : public RequestBuilder {
public:
    DateRangeRequestBuilder(const SessionWindow& window, int32_t from) : RequestBuilder(window), m_from(from) {}
    std::optional<TickRequest> NextRequest(int32_t anchor) const override;

private:
    const int32_t m_from;
};

// A number of ticks, asked for by count.
class TickBackRequestBuilder : public RequestBuilder {
public:
    TickBackRequestBuilder(const SessionWindow& window, int count) : RequestBuilder(window), m_remaining(count) {}
    std::optional<TickRequest> NextRequest(int32_t anchor) const override;
    void AddToRemaining(int delta) override { m_remaining += delta; }
    bool IsDone() const override { return m_remaining <= 0; }

private:
    int m_remaining;
};

// A number of ticks, asked for by hours.
class TickBackToDateRangeRequestBuilder : public TickBackRequestBuilder {
public:
    using TickBackRequestBuilder::TickBackRequestBuilder;
    std::optional<TickRequest> NextRequest(int32_t anchor) const override;
};
