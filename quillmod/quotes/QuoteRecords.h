// Turns what the quote feed sends, blocks of typed records and fixed layouts, into field stores, and hands each to its symbol's quotes.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "quillmod/quotes/FieldStore.h"
#include "quillmod/quotes/InternalQuote.h"

#include <set>
#include <span>
#include <string>

class CInternalManager;
class CQuoteMgr;

class QuoteRecords {
public:
    QuoteRecords(CInternalManager& manager, CQuoteMgr& feed);

    int ProcessRecordMessage(const void* data, int length);
    int ProcessShortRecord(const char* symbol, std::span<const uint8_t> data); // 128, 106 and 202 bytes
    int ProcessCompactRecord(const char* symbol, std::span<const uint8_t> data);
    int ProcessFullRecord(const char* symbol, std::span<const uint8_t> data);

    // The symbol and update kind of a finished record.
    static UpdateKind GetRecordSymbol(const FieldStore& record, std::string& symbol);
    static void DeriveStatusFlags(FieldStore& record);
    // The 202-byte layout as fields: chain items keep such records.
    static void ReadFullRecord(std::span<const uint8_t> data, FieldStore& record);

private:
    int ProcessRecordBlock(tolbrin::Block* block);
    int ProcessQuoteLrt(tolbrin::Block* block, char category);
    bool ApplySpecialField(tolbrin::Block* block, int id, int format, char category);
    void ApplyField(tolbrin::Block* block, int id, int format);
    void ApplyCorrectionField(tolbrin::Block* block, int32_t field, int format);
    void ApplyQuoteOnlyRule();
    void ApplyContractMonthRule(char category);
    void ProcessRegionalEntries(const std::string& parent, std::span<const uint8_t> block);
    bool IsWanted(tolbrin::Block* block);

    CInternalManager& m_manager;
    CQuoteMgr& m_feed;
    FieldStore m_record; // used again for every record
    std::set<std::string> m_quoteOnlyExchanges;
    bool m_quoteOnlyLoaded = false;
};
