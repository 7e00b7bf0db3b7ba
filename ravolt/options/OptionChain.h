// The options of one underlying, without a window. It waits for the underlying's price, asks for the chain, holds its rows and works out
// their analytics. Nothing happens inside a notice of a set: it calls `wake`, and its owner calls Work at its next turn.
#pragma once
#include "ravolt/base/LastDay.h"
#include "ravolt/base/MontageSettings.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/options/OptionLines.h"
#include "ravolt/options/VolatilityCalculation.h"
#include "ravolt/sheet/SheetSources.h"

// What the user has entered for the options of one underlying: the rows with positions or comments, and the total.
template <class Row> struct OptionEntries {
    std::string underlying; // of a future its contract, also where the montage names it "ES 1!"
    std::vector<Row> rows;
};

template <class Row> std::vector<Row>& EntriesOf(const std::string& underlying, std::vector<OptionEntries<Row>>& all) {
    for (OptionEntries<Row>& entries : all)
        if (IsSameSymbol(entries.underlying, underlying)) return entries.rows;
    return all.emplace_back(underlying).rows;
}

class OptionChain {
public:
    OptionChain(std::function<void()> onRowChange, std::function<void()> wake);

    // The rows of another underlying go at once, and what the user has entered comes back with it. Of the same one they stay until the new
    // chain has come, and after it if they are in it or hold a position or a comment.
    void ChangeUnderlying(const std::string& symbol, const MontageSettings& settings);
    std::vector<OptionEntries<const QuoteRecord*>> Entries() const; // of all underlyings so far
    // Those of other underlyings stay. All rows go: change the underlying next.
    void ReplaceEntries(std::vector<OptionEntries<SheetRows::Row>> entries);
    void CreateInterestRateSet();
    void Reconnect();     // asks again for what the service has refused or left unanswered
    void RenewOutdated(); // asks again when options are over or the price has moved: a window may stay open for weeks
    const LiveRow& Underlying() const { return m_underlying; }
    std::string Notice() const; // why there are no rows; empty while there are some, or while nothing is known yet

    bool Lacks(const std::string& option) const; // false also while it isn't known yet

    // True when the rows have been replaced. Where only the price has moved, the chosen one stays.
    bool Work(const OptionRecord* chosen = nullptr);
    void SetRows(const std::vector<std::string>& symbols, const OptionRecord* staying = nullptr);
    SheetRows& Records() { return m_rows; }
    const SheetRows& Records() const { return m_rows; }
    OptionRecord* At(int index) const { return OptionAt(m_rows, index); }

    OptionMarket ReadMarket() const;
    void MarkAnalyticsDue();
    // Those that are due, these places first. False when the time was too short for all.
    bool RunAnalytics(std::span<const int> first, std::chrono::microseconds budget);
    const MyVolatilityCalculationObject& Volatility() const { return m_volatility; }

private:
    void Forget();
    const std::string& Contract() const { return m_future.empty() ? m_underlying.GetOpenedExpr() : m_future; }
    std::string ContractOf(const QuoteRecord& entered) const;
    bool IsOfPastContract(const QuoteRecord& entered) const;
    void PutAside(std::vector<SheetRows::Row> rows);
    std::vector<SheetRows::Row> TakeBack();
    void CheckUnderlyingReady();
    std::string BuildChainRequest(double price) const;
    LastDay UnderlyingsLastDay() const;
    bool OnChainReady(const OptionRecord* chosen);
    double GetInterestRatePercent() const;
    bool IsOnUnderlying(const OptionRecord& row) const; // the user may type any symbol

    std::function<void()> m_wake;
    MontageSettings m_settings;
    bool m_waitsForPrice = false, m_waitsForVolatility = false;
    bool m_isRenewal = false; // the last request, which the user hasn't asked for
    enum class Answer { None, NoOptions, NoneChosen, Options } m_answer = Answer::None;
    std::string m_lastRequest;
    int64_t m_hourOfRenewal = 0;
    double m_askedPrice = 0;                // by which the strikes were chosen
    int m_askedDay = 0;                     // and the months
    std::vector<std::string> m_listed;      // what the rows were made from
    std::string m_future;                   // whose options these are, which "ES 1!" doesn't tell; empty for a stock
    std::vector<std::string> m_pastFutures; // of "ES 1!", since this montage shows it

    LiveRows m_inputs; // these are read when they are needed, and never pumped
    LiveRow m_underlying{m_inputs}, m_interestRate{m_inputs};
    MyVolatilityCalculationObject m_volatility{m_inputs};
    SymbolSetSource m_chainSet;
    SheetRows m_rows;
    std::vector<OptionEntries<SheetRows::Row>> m_aside; // without quotes, until the chain of their underlying comes
};
