// The quote behind the expression of a chart or a table. It keeps the symbol subscribed, and tells the window when the option that it named
// is over: the records of an ended future stay with its name, but that of an option means the next one, whose records don't follow on.
#pragma once
#include "ravolt/base/LastDay.h"

#include <functional>
#include <string>
#include <vector>

class ExpressionQuote {
public:
    explicit ExpressionQuote(std::function<void()> onEnd) : m_onEnd(std::move(onEnd)) {}
    ~ExpressionQuote() { Close(); }
    ExpressionQuote(const ExpressionQuote&) = delete;
    ExpressionQuote& operator=(const ExpressionQuote&) = delete;

    void Open(const std::string& symbol);
    void Close();          // the last day is kept
    bool LeaveForLinked(); // true when the row that he has clicked means another contract of this name, which the next Open takes
    bool HasEnded() const { return m_legs.empty() && m_lastDay.IsOver(); }
    const std::string& Symbol() const { return m_symbol; }

    int32_t StoredLastDay() const { return m_lastDay.Stored(); }
    bool KeepLastDay(int32_t stored); // of a workspace; false when the option is over
    static std::string EndNotice(const std::string& expression);

private:
    void FollowDay();

    const std::function<void()> m_onEnd;
    struct Leg {
        SnapshotSet* set;
        LastDay day;
    };
    std::vector<Leg> m_legs; // the symbol itself, or the options of a formula
    std::string m_symbol;
    LastDay m_lastDay; // of an option, or of the first to end
    uint32_t m_timer = 0;
};
