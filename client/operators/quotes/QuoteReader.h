// Makes a summary and trades of the data manager's quote, for operators and adapters alike.
#pragma once
#include "client/operators/quotes/ComputedFields.h"
#include "client/operators/quotes/ESummary.h"
#include "quillmod/include/IQuote.h"

#include <optional>
#include <span>
#include <vector>

class SessionServices;
struct SnapshotField;

class QuoteReader {
public:
    explicit QuoteReader(SessionServices& session) : m_session(session) {}

    // Brings a summary up to the quote's last update. The first time, and after Restart, it takes everything.
    void Read(const IQuote& quote, ESummary& summary, SummaryChanges& changed);
    void Restart() { m_everything = true; }
    void ReadStates(const IQuote& quote, ESummary& summary, SummaryChanges& changed); // what also changes with the clock
    // What the last update brought: a trade, a bid, an ask. Their high and low marks compare with the summary before it.
    std::span<const ETrade> GetRecords() const { return m_records; }

private:
    void FollowDay(const IQuote& quote, ESummary& summary, SummaryChanges& changed);
    void FollowFund(const IQuote& quote, ESummary& summary, SummaryChanges& changed);
    void CountTodaysShares(const IQuote& quote, ESummary& summary);
    void MakeRecords(const IQuote& quote, const ESummary& summary);
    void ReadDayRange(const IQuote& quote, ESummary& summary, SummaryChanges& changed) const;
    void ReadField(const IQuote& quote, const SnapshotField& field, ESummary& summary, SummaryChanges& changed) const;

    SessionServices& m_session;
    std::vector<ETrade> m_records;
    bool m_everything = true;
    ETime m_countedDay; // whose splits are in the last price

    struct FundValue {
        ETime day;
        double value = 0;
        bool isFinal = false; // that day has no later one
        std::optional<double> previousClose;
    };
    FundValue m_fund;
};
