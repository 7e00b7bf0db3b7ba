#include "daskel/records/QuoteBlocks.h"

#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "formats/records/BaseCode.h"
#include "platform/core/include/Text.h"

#include <algorithm>

using namespace fields;

namespace {

namespace head = block_quote;

struct QuoteRow {
    Id id;
    size_t at;
    int bit;
};
struct QuoteLayout {
    std::array<QuoteRow, 5> counts;
    size_t presenceAt, exchangeAt, exchangeTextAt, baseCodeAt;
};

// clang-format off
constexpr QuoteRow kPrices[] = {
    {Last, head::kLast, quote_bit::kLast}, {Bid, head::kBid, quote_bit::kBid}, {Ask, head::kAsk, quote_bit::kAsk},
    {High, head::kHigh, quote_bit::kHigh}, {Low, head::kLow, quote_bit::kLow}, {Previous, head::kPrevious, quote_bit::kPrevious},
    {Open, head::kOpen, quote_bit::kOpen}, {Change, head::kChange, quote_bit::kChange}};

constexpr QuoteLayout kRegional{{{
    {LastSize, regional_entry::kLastSize, quote_bit::kLastSize}, {BidSize, regional_entry::kBidSize, quote_bit::kBidSize},
    {AskSize, regional_entry::kAskSize, quote_bit::kAskSize}, {Volume, regional_entry::kVolume, quote_bit::kVolume},
    {Conditions, regional_entry::kConditions, quote_bit::kConditions}}},
    regional_entry::kPresence, regional_entry::kExchangeLetter, regional_entry::kExchange, regional_entry::kBaseCode};

constexpr QuoteLayout kSeries{{{
    {LastSize, series_quote::kLastSize, quote_bit::kLastSize}, {BidSize, series_quote::kBidSize, quote_bit::kBidSize},
    {AskSize, series_quote::kAskSize, quote_bit::kAskSize}, {Volume, series_quote::kVolume, quote_bit::kVolume},
    {LastTime, series_quote::kLastTime, quote_bit::kLastTime}}},
    series_quote::kPresence, series_quote::kExchangeLetter, series_quote::kExchange, series_quote::kBaseCode};
// clang-format on

constexpr struct {
    Id id;
    size_t at, width;
} kItemTexts[] = {{Underlying, strike_item::kUnderlying, strike_item::kSymbolWidth},
                  {Carried(121), strike_item::kCode, strike_item::kCodeWidth},
                  {Carried(124), strike_item::kExtra, strike_item::kExtraWidth},
                  {ExpiryText, strike_item::kExpiry, strike_item::kExpiryWidth}};

// The third character of a long option code.
std::string_view ClassOf(std::string_view code) { return code.size() == 6 || code.size() == 7 ? code.substr(2, 1) : ""; }

constexpr size_t InItem(size_t place) { return strike_entry::kItem + place; }

std::string GetText(std::span<const uint8_t> bytes, size_t at, size_t size) { return ByteReader(bytes.subspan(at)).Text(size); }

void WriteQuote(uint8_t* bytes, const QuoteLayout& layout, const CQuoteRecord& quote, uint32_t outputFlags) {
    const CIssueRecord& issue = quote.issue;
    Put32le(bytes + head::kTicks, uint32_t(issue.tickCount));
    Put32le(bytes + head::kStatusWord, issue.status);
    Put32le(bytes + head::kSource, issue.source);
    Put32le(bytes + head::kDelay, issue.delayedCode);
    std::ranges::copy(quote.StatusText(outputFlags), bytes + head::kStatus);
    std::ranges::copy(issue.ticks, bytes + head::kTickHistory);
    bytes[head::kTimeFlags] = (issue.tradeTimeSet ? head::kHasTradeTime : 0) | (issue.updateTimeSet ? head::kHasUpdateTime : 0);
    Put32le(bytes + head::kTradeTime, issue.tradeTimeSet ? uint32_t(issue.tradeTime) : 0);
    Put32le(bytes + head::kUpdateTime, issue.updateTimeSet ? uint32_t(issue.updateTime) : 0);

    const char exchange = GetRegionalSuffix(quote.GetSymbol());
    uint16_t presence = exchange ? 1 << quote_bit::kExchange : 0;
    for (const QuoteRow& row : kPrices) {
        const MaybeNumber price = quote.Number(row.id);
        if (!price) continue;
        Put32le(bytes + row.at, uint32_t(EncodePrice(*price, quote.baseCode).units));
        presence |= 1 << row.bit;
    }
    for (const QuoteRow& row : layout.counts) {
        const MaybeNumber count = quote.Number(row.id);
        if (!count) continue;
        Put32le(bytes + row.at, uint32_t(int64_t(std::clamp<double>(*count, INT32_MIN, UINT32_MAX))));
        presence |= 1 << row.bit;
    }
    Put16le(bytes + layout.presenceAt, presence);
    bytes[layout.exchangeAt] = uint8_t(exchange);
    PutText(bytes + layout.exchangeTextAt, quote.Text(quote.Has(LastVenue) ? LastVenue : Home), 4);
    bytes[layout.baseCodeAt] = uint8_t(quote.baseCode);
}

char ReadQuote(std::span<const uint8_t> bytes, const QuoteLayout& layout, CQuoteRecord& quote) {
    CIssueRecord& issue = quote.issue;
    issue.delayedCode = bytes[head::kDelay];
    std::copy_n(&bytes[head::kStatus], quote.statusBytes.size(), quote.statusBytes.begin());
    if (bytes[head::kTimeFlags] & head::kHasTradeTime) issue.SetTradeTime(Get32le(&bytes[head::kTradeTime]));
    if (bytes[head::kTimeFlags] & head::kHasUpdateTime) issue.SetUpdateTime(Get32le(&bytes[head::kUpdateTime]));
    if (issue.source & kFromFile) {
        quote.statusBytes = quote.StatusText(kOutImage);
    } else {
        issue.tickCount = int32_t(Get32le(&bytes[head::kTicks]));
        issue.SetTickHistory(GetText(bytes, head::kTickHistory, issue.ticks.size()));
    }

    const uint16_t presence = Get16le(&bytes[layout.presenceAt]);
    if (bytes[layout.baseCodeAt]) quote.baseCode = char(bytes[layout.baseCodeAt]);
    for (const QuoteRow& row : kPrices)
        if (presence >> row.bit & 1) quote.SetNumber(row.id, BaseCodeToPrice(int32_t(Get32le(&bytes[row.at])), quote.baseCode));
    for (const QuoteRow& row : layout.counts) {
        const uint32_t count = Get32le(&bytes[row.at]);
        if (presence >> row.bit & 1) quote.SetNumber(row.id, row.id == Conditions ? double(int32_t(count)) : double(count));
    }
    if (quote.Has(Last)) quote.SetText(LastVenue, GetText(bytes, layout.exchangeTextAt, 4));
    return char(bytes[layout.exchangeAt]);
}

} // namespace

void BeginQuoteBlock(ByteWriter& out, size_t count) {
    out.Zeros(block_head::kSize);
    out.Patch32(block_head::kCount, uint32_t(count));
}

std::vector<std::span<const uint8_t>> QuoteBlockEntries(std::span<const uint8_t> block, size_t entrySize) {
    std::vector<std::span<const uint8_t>> entries;
    if (block.size() < block_head::kSize) return entries;
    const uint32_t count = Get32le(&block[block_head::kCount]);
    for (block = block.subspan(block_head::kSize); entries.size() < count && block.size() >= entrySize;) {
        const size_t regionals = entrySize == strike_entry::kSize ? Get32le(&block[strike_entry::kRegionalCount]) : 0;
        const size_t size = entrySize + regionals * series_quote::kSize;
        if (size > block.size()) break;
        entries.push_back(block.first(size));
        block = block.subspan(size);
    }
    return entries;
}

void WriteRegionalEntry(ByteWriter& out, const CQuoteRecord& quote, uint32_t outputFlags) {
    uint8_t bytes[regional_entry::kSize] = {};
    WriteQuote(bytes, kRegional, quote, outputFlags);
    out.Write(bytes, sizeof bytes);
}

char ReadRegionalEntry(std::span<const uint8_t> entry, CQuoteRecord& quote) { return ReadQuote(entry, kRegional, quote); }

bool FitsStrikeEntry(const CQuoteRecord& series) { return series.GetSymbol().size() < strike_item::kSymbolWidth; }

void WriteStrikeEntry(ByteWriter& out, const CQuoteRecord& series, uint32_t outputFlags) {
    uint8_t bytes[strike_entry::kSize] = {};
    Put32le(bytes + strike_entry::kInterest, uint32_t(ToCoord(series.Number(Interest).value_or(0))));
    bytes[strike_entry::kBaseCode] = uint8_t(series.baseCode);
    PutText(bytes + InItem(strike_item::kSymbol), series.GetSymbol(), strike_item::kSymbolWidth - 1);
    for (const auto& row : kItemTexts) PutText(bytes + InItem(row.at), series.Text(row.id), row.width - 1);
    PutText(bytes + InItem(strike_item::kSide), series.Text(Side), 1);
    PutText(bytes + InItem(strike_item::kClass), ClassOf(series.Text(OptionCode)), strike_item::kClassWidth - 1);
    PutDoubleLe(bytes + InItem(strike_item::kStrike), series.Number(Strike).value_or(0));
    WriteQuote(bytes + strike_entry::kQuote, kSeries, series, outputFlags);
    out.Write(bytes, sizeof bytes);
}

CLastRecType StrikeDescription(std::span<const uint8_t> entry) {
    CLastRecType terms;
    terms.AddStringField(Key, GetText(entry, InItem(strike_item::kSymbol), strike_item::kSymbolWidth));
    terms.AddByteField(Unit, entry[strike_entry::kBaseCode]);
    terms.AddLongField(Interest, int32_t(Get32le(&entry[strike_entry::kInterest])));
    for (const auto& row : kItemTexts) terms.AddStringField(row.id, GetText(entry, InItem(row.at), row.width));
    if (entry[InItem(strike_item::kSide)]) terms.AddByteField(Side, entry[InItem(strike_item::kSide)]);
    if (const double price = GetDoubleLe(&entry[InItem(strike_item::kStrike)]); price > 0) terms.AddDoubleField(Strike, price);
    return terms;
}

size_t SeriesQuoteCount(std::span<const uint8_t> entry) { return 1 + (entry.size() - strike_entry::kSize) / series_quote::kSize; }

char ReadSeriesQuote(std::span<const uint8_t> entry, size_t index, CQuoteRecord& series) {
    const size_t at = index ? strike_entry::kSize + (index - 1) * series_quote::kSize : strike_entry::kQuote;
    return ReadQuote(entry.subspan(at, series_quote::kSize), kSeries, series);
}
