// What a record needs around it while it is updated. The database is the store. The audience says what somebody wants, and is told what
// has changed: delivery in the program, in a test whoever listens.
#pragma once
#include "daskel/base/FeedState.h"
#include "daskel/records/DBBase.h"
#include "daskel/records/DerivedNames.h"
#include "daskel/records/OutputForms.h"

class CDkTables;
class CQuoteRecord;
class CRecDiag;

class RecordAudience {
public:
    virtual ~RecordAudience() = default;

    virtual uint32_t Interest(const DerivedNames&, InterestMode) const { return 0; } // a mask of interest::Bit
    virtual uint32_t CloseInterest() const { return 0; }
    virtual bool TakesChainMember(std::string_view /*symbol*/, std::string_view /*wildcard*/, const ChainValues&) const { return true; }

    // `record` is the stored one, or the update itself when it passes through without being stored.
    virtual void Updated(const CDBBase& /*record*/, const CDBBase& /*update*/, uint32_t /*wanted*/, UpdateMode) {}
    virtual void PassOn(std::initializer_list<std::string_view> /*names*/, Bytes /*block*/, const RecordRights&) {} // as it is
    virtual void Stored(std::string_view /*symbol*/) {}                                                             // anew or changed
    virtual void Removed(std::string_view /*symbol*/) {}
};

class RecordStore {
public:
    virtual CDBBase* FindKey(std::string_view key, int kind) const = 0;       // a stock's key has no exchange, an option's no strike
    virtual CDBBase* FindRecord(std::string_view symbol, int kind) const = 0; // the one that holds the symbol
    virtual CQuoteRecord* FindQuote(std::string_view symbol) const = 0;       // the very quote
    virtual CDBBase* Insert(std::unique_ptr<CDBBase> record) = 0;
    virtual CDBBase* Upsert(const CDBBase& incoming) = 0; // merges, or stores a copy
    virtual CDBBase& Scratch(int kind, uint32_t source) = 0;
    virtual void CountChange(int kind, int change) = 0; // of a stored record that has gained or lost series
    virtual bool RemoveRecord(std::string_view symbol, int kind) = 0;

    RecordAudience& Audience() const { return *m_audience; }
    uint32_t Interest(std::string_view symbol, int recordKind) const;

    const CDkTables& tables;
    const FeedState& feed;
    CRecDiag& counters;
    int64_t newsDay = 0; // a time of the day to which headlines and alerts belong

protected:
    RecordStore(const CDkTables& referenceTables, const FeedState& feedState, CRecDiag& diagnostics, RecordAudience& audience)
        : tables(referenceTables), feed(feedState), counters(diagnostics), m_audience(&audience) {}
    ~RecordStore() = default;

    RecordAudience* m_audience;
};
