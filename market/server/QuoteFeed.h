// The typed records of one subscribed symbol: an image, then one record for each quote and trade as its second comes.
#pragma once
#include "formats/records/LastRecType.h"
#include "market/rules/Company.h"
#include "market/rules/History.h"

#include <deque>
#include <functional>
#include <optional>

class QuoteFeed {
public:
    using Take = std::function<void(const CLastRecType&)>;
    static constexpr int64_t kLongestGap = 3600; // seconds; after a longer one it begins anew with an image

    // `asked`: the name under which the client knows the symbol.
    QuoteFeed(Listing listing, std::string asked, int64_t now);
    QuoteFeed(const QuoteFeed&) = delete;
    QuoteFeed& operator=(const QuoteFeed&) = delete;

    void Image(const Take& take) const;
    void Advance(int64_t now, const Take& take); // everything since the last call
    bool HasNewDay(int64_t now) const { return m_listing.Calendar().DayAt(m_time) != m_listing.Calendar().DayAt(now); }
    const Listing& GetListing() const { return m_listing; }

private:
    struct Values { // of one session
        int64_t open = 0, high = 0, low = 0, last = 0, previous = 0;
        int64_t volume = 0, turnover = 0; // the latter in units
        int trades = 0;
        bool HasPrices() const { return trades || last; }
    };
    struct Named {
        Trade trade;
        int number;
    };

    void Restart(int64_t now);
    Values UntilFirstTrade(int day, const Values& before) const; // the prices of the session before, as all readers still have them
    void BeginSession();
    bool IsQuoteOfEarlierDay() const { return m_quote.time < m_day->First(); }
    void TakeTrade(const Trade& trade); // into the values
    void Begin(CLastRecType& record) const;
    void AddPrice(CLastRecType& record, int id, int64_t price) const;
    void AddVenue(CLastRecType& record, int id, int venue) const;
    void AddQuote(CLastRecType& record) const;
    void AddSession(CLastRecType& record) const;
    void AddOuterPrice(CLastRecType& record, const Trade& trade) const;
    void LookUpCompany(int day);
    void AddYearRange(CLastRecType& record) const;
    void AddCompany(CLastRecType& record) const;
    void AddFund(CLastRecType& record) const;
    void AddStatus(CLastRecType& record, const char* subject, int64_t time) const;
    bool IsSettled(int64_t time) const;
    void AddInterest(CLastRecType& record) const;
    void AddLastSettlement(CLastRecType& record) const;
    void AddContract(CLastRecType& record) const;
    void AddExpiry(CLastRecType& record) const;
    void AddCorrection(CLastRecType& record, int id, const Trade& trade, int number, int64_t price) const;
    void SendTrade(const Trade& trade, const Take& take);
    void SendQuote(const Quote& quote, const Take& take);
    void SendCorrection(const Named& named, const Take& take) const;

    Listing m_listing;
    std::string m_asked;
    std::optional<TradingDay> m_day;
    int64_t m_time = 0; // everything up to it is known
    Values m_values;
    std::optional<Company> m_company; // of a stock
    YearRange m_year;
    Trade m_trade; // the last of the main session
    Trade m_outerTrade;
    Quote m_quote;
    int m_number = 0;                // trades of the day, Form T included
    bool m_newSession = false;       // the values are still those of an earlier day
    std::deque<Named> m_uncorrected; // trades that will be put right a minute later
};

void AddClockFields(CLastRecType& record, int64_t now); // of $TIME
