// How the data manager's quotes are read: their prices, texts and trades, and the summary that operators and adapters make of them.
#pragma once
#include "client/bridge/ESummary.h"
#include "client/operators/ComputedFields.h"
#include "quillmod/include/IQuote.h"

#include <span>
#include <string>
#include <vector>

class SessionServices;
struct SnapshotField;

std::string DataManagerSymbol(const char* user); // as it is subscribed there, without the mark of delayed data
uint8_t PriceTypeOfBaseCode(char code);
bool GetQuotePriceType(const IQuote& quote, uint8_t& type); // false as long as the quote doesn't know it
std::string GetQuoteText(const IQuote& quote, IQuote::EFIELD field);
QuoteTime GetQuoteTime(const IQuote& quote, IQuote::EFIELD field);
uint8_t GetQuoteDelay(const IQuote& quote); // minutes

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
    void MakeRecords(const IQuote& quote, const ESummary& summary);
    void ReadField(const IQuote& quote, const SnapshotField& field, ESummary& summary, SummaryChanges& changed) const;

    SessionServices& m_session;
    std::vector<ETrade> m_records;
    bool m_everything = true;
};
