// One row of a montage: an option with its contract and analytics, or a sum. Comments, positions and colours are a sheet's. Owned by the
// chain.
#pragma once
#include "ravolt/base/OptionSymbols.h"
#include "ravolt/options/OptionAnalytics.h"
#include "ravolt/quotes/QuoteRecord.h"

// Of a column, of the cursor and of a sort; a row is a call, a put or neither. The numbers are stored.
enum OpRecType { OpRectype_None, OpRecType_Call, OpRecType_Put, OpRecType_PutCall, OpRecType_Shared };

inline double PriceOf(const LiveRow& row, FieldId field) { return row.GetSet() ? row.GetSet()->RetDouble(field) : 0; } // 0: it has none
int DayOf(const LiveRow& row, FieldId field); // its number; 0: it has none

bool HasOldQuote(const LiveRow& option, const OptionMarket& market); // it hasn't been quoted since the open

class OptionRecord : public QuoteRecord {
public:
    using QuoteRecord::QuoteRecord;

    std::string GetTitle() const override; // of one that is over: what it was, and its last day
    const OptionContract& Contract() const { return m_contract; }
    bool IsNamed(const std::string& symbol) const; // also "XYZ JAN100C" for "XYZ AT"
    OpRecType Side() const;                        // none until the symbol or the title has told it
    int MonthNumber() const;                       // counts on over the years
    bool HasExpired(int today) const { return m_contract.IsKnown() && m_expiration < today; }
    bool HasQuote() const { return m_quoted; }
    bool IsInactive() const { return m_inactive; } // its quote has come, without bid, ask, open interest and volume

    OptionQuote ReadQuote(const OptionMarket& market, int today) const;
    void UpdateAnalytics(const OptionMarket& market, int today); // what has changed flashes at the next pump
    void Load(StreamData& stream) override;

    std::optional<double> OwnNumber(FieldId field) const override;
    std::string OwnText(FieldId field) const override;

    int m_shownLine = -1;        // m_line is its place among the rows
    bool m_analyticsDue = false; // also set by its first quote
    bool m_ofChain = false;      // the chain lists it, so it belongs to the montage's underlying

private:
    // A change that may give the row another line is told as one of Field::OptionLine.
    void ApplyChanges(FieldChangeSet& changed) override;
    void OnSetChanged() override;
    bool ParseOptionSymbol(); // these two are true when something has changed
    bool UpdateRowActive();
    void NameOptionOfComments(const std::string& title);

    OptionContract m_contract;
    int m_expiration = 0; // the number of its last day
    OptionResults m_results;
    bool m_quoted = false, m_inactive = false;
};
