// The option chains and futures in a quote sheet. It goes on with them over the days: what has expired makes room for what is listed then.
// Lines that the user has deleted stay away, and where few are left, they are his own choice of symbols and stay as they are.
#pragma once
#include "ravolt/sheet/SheetSources.h"

struct SheetChain {
    std::string request;
    std::vector<std::string> symbols; // as they were last listed
    ETime countedOn;                  // the request's strikes are those of this day's shares
    bool operator==(const SheetChain&) const = default;
};

class SheetChains {
public:
    explicit SheetChains(std::function<void()> wake) : m_answer(std::move(wake)) {}

    void Add(const std::string& request, std::span<const SheetRows::Row> rows);
    void Replace(std::vector<SheetChain> chains);
    const std::vector<SheetChain>& All() const { return m_chains; }

    void FollowDay(const SheetRows& rows); // each second; asks anew on another day, and every few minutes while expired ones are left
    bool IsReady() const { return m_answer.IsReady(); }
    bool Renew(SheetRows& rows); // with the answer; true when they have changed

private:
    bool Holds(const QuoteRecord& row) const;

    std::vector<SheetChain> m_chains;
    ETime m_day;        // for which they were asked
    int64_t m_look = 0; // the last one whether they are to be asked
    size_t m_next = 0;  // to be asked, or awaited; behind the last one all are up to date
    bool m_waits = false;
    bool m_hasSplit = false; // since the awaited one was last listed
    SymbolSetSource m_answer;
};
