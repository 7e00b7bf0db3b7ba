#include "client/operators/bars/TimeBins.h"

#include "client/refdata/SessionInfo.h"
#include "platform/core/include/NearSearch.h"

#include <algorithm>
#include <deque>

namespace {

int64_t FloorDiv(int64_t a, int64_t b) { return a / b - (a % b < 0); }

// Bins begin with their session; the last one ends with it. A daily bin spans all sessions of its trading day.
// Sessions are laid out once, as far from the anchor as anybody asked.
class TimeBinsIntraDaily final : public TimeBins {
public:
    TimeBinsIntraDaily(uint32_t interval, ETime anchor, const SessionInfo& sessions) : m_length(interval), m_ahead(sessions) {
        m_ahead.Seek(anchor, false);
        for (SessionInfo next = m_ahead; next.StepForward(), next.GetOpen() <= anchor && next.GetOpen() > m_ahead.GetOpen();)
            m_ahead = next;
        m_behind = m_ahead;
        m_sessions.push_back(Read(m_ahead));
        JoinDay(m_sessions[0], m_ahead, kForward);
        JoinDay(m_sessions[0], m_behind, !kForward);
        m_sessions[0].firstBin = -BinInSession(m_sessions[0], anchor);
    }

    bool GetBin(int32_t n, TimeBin& bin) override {
        while (NextBin() <= n)
            if (!AddLater()) return false;
        while (m_sessions.front().firstBin > n)
            if (!AddEarlier()) return false;
        const Span& span = Seek([n](const Span& session) { return session.firstBin <= n; });
        bin.fromOpen = uint32_t(n - span.firstBin) * m_length;
        bin.open = span.open + bin.fromOpen;
        bin.close = IsWhole() ? span.close : std::min(bin.open + ETime(m_length), span.close);
        if (bin.close == span.close) bin.close = span.end;
        bin.info = span.kind;
        return true;
    }

    int32_t Find(ETime time) override {
        while (m_sessions.back().open <= time && AddLater()) {}
        while (m_sessions.front().open > time && AddEarlier()) {}
        const Span& span = Seek([time](const Span& session) { return session.open <= time; });
        return span.firstBin + BinInSession(span, time);
    }

private:
    struct Span {
        ETime open, close;
        ETime end; // of its last bin, which also covers a short break before the next session
        uint16_t kind;
        int32_t firstBin;
    };
    static constexpr bool kForward = true;
    static constexpr uint32_t kShortBreak = 30 * ETime::kMinute;

    // The last session that has begun, or the first one. Look-ups follow each other closely, so it is sought from the one before.
    template <class HasBegun> const Span& Seek(HasBegun hasBegun) {
        const size_t begun = FindNear(m_sought + 1, m_sessions.size(), [&](size_t i) { return hasBegun(m_sessions[i]); });
        m_sought = begun > 0 ? begun - 1 : 0;
        return m_sessions[m_sought];
    }

    bool IsWhole() const { return m_length == ETime::kTicks || m_length == ETime::kDaily; }
    int32_t CountBins(const Span& span) const { // an empty session, which stands for a week without any, is one bin too
        const uint32_t length = (span.close - span.open).GetValue();
        return IsWhole() || length == 0 ? 1 : int32_t((length + m_length - 1) / m_length);
    }
    int32_t BinInSession(const Span& span, ETime time) const {
        if (IsWhole() || time <= span.open) return 0;
        return int32_t(std::min((time - span.open).GetValue() / m_length, uint32_t(CountBins(span) - 1)));
    }
    int32_t NextBin() const { return m_sessions.back().firstBin + CountBins(m_sessions.back()); }

    static Span Read(const SessionInfo& sessions) {
        Span span{sessions.GetOpen(), sessions.GetClose(), sessions.GetClose(), sessions.GetInfo(), 0};
        const ETime next = sessions.GetNextOpen();
        if (next >= span.close && (next - span.close).GetValue() < kShortBreak) span.end = next;
        return span;
    }
    static void Step(SessionInfo& sessions, bool forward) { forward ? sessions.StepForward() : sessions.StepBack(); }
    // Steps on to the day's last or first session.
    void JoinDay(Span& span, SessionInfo& sessions, bool forward) const {
        if (m_length != ETime::kDaily) return;
        const ETime day = sessions.GetTradingDay();
        for (;;) {
            const ETime open = sessions.GetOpen();
            Step(sessions, forward);
            if (sessions.GetOpen() == open) return; // the calendar ends
            if (sessions.GetTradingDay() != day) break;
            span.open = std::min(span.open, sessions.GetOpen());
            span.close = std::max(span.close, sessions.GetClose());
            span.end = std::max(span.end, Read(sessions).end);
        }
        Step(sessions, !forward);
    }
    bool AddLater() {
        if (m_sessions.back().open >= ETime::MaxValue()) return false;
        m_ahead.StepForward();
        Span span = Read(m_ahead);
        if (span.open <= m_sessions.back().open) return false;
        JoinDay(span, m_ahead, kForward);
        span.firstBin = NextBin();
        m_sessions.push_back(span);
        return true;
    }
    bool AddEarlier() {
        if (m_sessions.front().open <= ETime::MinValue()) return false;
        m_behind.StepBack();
        Span span = Read(m_behind);
        if (span.open >= m_sessions.front().open) return false;
        JoinDay(span, m_behind, !kForward);
        span.firstBin = m_sessions.front().firstBin - CountBins(span);
        m_sessions.push_front(span);
        ++m_sought;
        return true;
    }

    const uint32_t m_length;
    SessionInfo m_ahead, m_behind; // at the last and the first of these
    std::deque<Span> m_sessions;
    size_t m_sought = 0; // among them
};

class TimeBinsWeekly final : public TimeBins {
public:
    explicit TimeBinsWeekly(ETime anchor) : m_first(anchor.GetDate().GetValue() - uint32_t(anchor.GetDayOfWeek()) * ETime::kDay) {}

    bool GetBin(int32_t n, TimeBin& bin) override {
        const int64_t open = m_first + int64_t(n) * kWeek;
        if (open < ETime::MinValue().GetValue() - kWeek || open > ETime::MaxValue().GetValue()) return false;
        bin = {uint32_t(open), uint32_t(open + kWeek - 1)};
        return true;
    }
    int32_t Find(ETime time) override { return int32_t(FloorDiv(time.GetValue() - m_first, kWeek)); }

private:
    static constexpr int64_t kWeek = 7 * ETime::kDay;
    const int64_t m_first; // Sunday, 0:00
};

class TimeBinsMonthly final : public TimeBins { // also quarters and years
public:
    TimeBinsMonthly(int months, ETime anchor) : m_months(months), m_first(Period(anchor)) {}

    bool GetBin(int32_t n, TimeBin& bin) override {
        const int64_t period = int64_t(m_first) + n;
        if (period < Period(ETime::MinValue()) || period >= Period(ETime::MaxValue())) return false;
        bin = {Start(int32_t(period)), Start(int32_t(period + 1)) - ETime(1)};
        return true;
    }
    int32_t Find(ETime time) override { return Period(time) - m_first; }

private:
    int32_t Period(ETime time) const {
        int year, month, day;
        time.GetYMD(year, month, day);
        return (year * 12 + month - 1) / m_months;
    }
    ETime Start(int32_t period) const {
        ETime start;
        start.SetYMD(period * m_months / 12, period * m_months % 12 + 1, 1);
        return start;
    }
    const int m_months;
    const int32_t m_first;
};

} // namespace

std::unique_ptr<TimeBins> TimeBins::Make(uint32_t interval, ETime anchor, const SessionInfo& sessions) {
    switch (interval) {
    case ETime::kWeekly: return std::make_unique<TimeBinsWeekly>(anchor);
    case ETime::kMonthly: return std::make_unique<TimeBinsMonthly>(1, anchor);
    case ETime::kQuarterly: return std::make_unique<TimeBinsMonthly>(3, anchor);
    case ETime::kYearly: return std::make_unique<TimeBinsMonthly>(12, anchor);
    default: return std::make_unique<TimeBinsIntraDaily>(interval, anchor, sessions);
    }
}
