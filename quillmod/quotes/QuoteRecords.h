// Turns what the quote feed sends, blocks of typed records and fixed layouts, into field stores, and hands each to its symbol's quotes.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/quotes/InternalQuote.h"

#include <set>
#include <span>
#include <string>

class FeedOwner;
class CQuoteMgr;

class QuoteRecords {
public:
    QuoteRecords(FeedOwner& manager, CQuoteMgr& feed);

    int ProcessRecordMessage(const void* data, int length);
    int ProcessShortRecord(const char* symbol, std::span<const uint8_t> data); // 128, 106 and 202 bytes
    int ProcessCompactRecord(const char* symbol, std::span<const uint8_t> data);
    int ProcessFullRecord(const char* symbol, std::span<const uint8_t> data);

    // What several kinds of records have in common.
    static UpdateKind GetRecordSymbol(const FieldStore& record, std::string& symbol); // of a finished record
    static void DeriveStatusFlags(FieldStore& record);
    static void SetCategoryFlags(FieldStore& record, char category);
    static void SetRecordTime(FieldStore& record, int32_t time);

private:
    void ProcessRecordBlock(tolbrin::Block* block);
    int ProcessQuoteLrt(tolbrin::Block* block, char category);
    bool IsWanted(tolbrin::Block* block);
    bool ApplySpecialField(tolbrin::Block* block, int id, int format, char category);
    void ApplyField(tolbrin::Block* block, int id, int format);
    void ApplyCorrectionField(tolbrin::Block* block, int32_t field, int format);
    void ApplyCorrectionKind(int kind);
    void ApplyRecordCode(tolbrin::Block* block);
    void ApplyQuoteTimeRule();
    void ApplyQuoteOnlyRule();
    void ApplyLaterTradeRule();
    void ApplyOtherLastRule(char category);
    void ApplyContractMonthRule(char category);
    template <class Read> int ProcessFixedRecord(const char* symbol, Read read);
    void ProcessRegionalEntries(const std::string& parent, const FieldStore& parentRecord, std::span<const uint8_t> block);

    FeedOwner& m_manager;
    CQuoteMgr& m_feed;
    FieldStore m_record; // used again for every record
    std::set<std::string, std::less<>> m_quoteOnlyExchanges;
    bool m_quoteOnlyLoaded = false;
};
