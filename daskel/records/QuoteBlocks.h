// The blocks in which one typed record carries many quotes: the regional ones of a stock, or the series of an option month.
#pragma once
#include "daskel/records/QuoteRecord.h"
#include "formats/records/QuoteBlocks.h"

void BeginQuoteBlock(ByteWriter& out, size_t count);
// The entries that are whole. A strike entry takes in the regional quotes that follow it.
std::vector<std::span<const uint8_t>> QuoteBlockEntries(std::span<const uint8_t> block, size_t entrySize);

void WriteRegionalEntry(ByteWriter& out, const CQuoteRecord& quote, uint32_t outputFlags);
char ReadRegionalEntry(std::span<const uint8_t> entry, CQuoteRecord& quote); // answers the exchange

bool FitsStrikeEntry(const CQuoteRecord& series);
void WriteStrikeEntry(ByteWriter& out, const CQuoteRecord& series, uint32_t outputFlags);
CLastRecType StrikeDescription(std::span<const uint8_t> entry); // the series' symbol and terms as typed fields
size_t SeriesQuoteCount(std::span<const uint8_t> entry);        // the composite, then the regional ones
char ReadSeriesQuote(std::span<const uint8_t> entry, size_t index, CQuoteRecord& series);
