#include "daskel/records/QuoteBlocks.h"

#include "daskel/db/Symbols.h"
#include "daskel/db/Texts.h"
#include "formats/records/BaseCode.h"
#include "platform/core/include/Text.h"

#include <algorithm>

using namespace fields;

namespace {

constexpr size_t kBlockHead = 16, kCountAt = 4;

// Both kinds of quote begin alike.
namespace head {
constexpr size_t kTickCount = 0, kStatusWord = 4, kSource = 8, kDelayedCode = 12, kStatus = 16, kTicks = 22, kTimeFlags = 27;
constexpr size_t kTradeTime = 28, kUpdateTime = 32;
constexpr uint8_t kHasTradeTime = 1, kHasUpdateTime = 2;
} // namespace head

struct QuoteRow {
    Id id;
    size_t at;
    uint16_t bit;
};
constexpr QuoteRow kPrices[] = {{Last, 36, 0x8000}, {Bid, 40, 0x4000},     {Ask, 44, 0x2000}, {High, 48, 0x1000},
                                {Low, 52, 0x800},   {Previous, 56, 0x400}, {Open, 60, 0x200}, {Change, 64, 0x10}};
constexpr uint16_t kHasExchange = 1;

struct QuoteLayout {
    std::array<QuoteRow, 5> counts;
    size_t presenceAt, exchangeAt, exchangeTextAt, baseCodeAt;
};
// clang-format off
constexpr QuoteLayout kRegional{
    {{{LastSize, 72, 0x100}, {BidSize, 76, 0x80}, {AskSize, 80, 0x40}, {Volume, 84, 0x20}, {Conditions, 88, 0x4}}}, 92, 96, 97, 101};
constexpr QuoteLayout kSeries{
    {{{LastSize, 68, 0x100}, {BidSize, 72, 0x80}, {AskSize, 76, 0x40}, {Volume, 80, 0x20}, {LastTime, 84, 0x8}}}, 88, 90, 91, 95};
// clang-format on

namespace strike {
constexpr size_t kInterest = 16, kBaseCode = 30, kSymbol = 48, kUnderlying = 56, kSide = 64, kExpiry = 84, kStrike = 96, kQuote = 112;
constexpr size_t kRegionalCount = 216, kNameSize = 8, kExpirySize = 12;
} // namespace strike

void PutText(uint8_t* at, std::string_view text, size_t most) { std::ranges::copy(text.substr(0, most), at); }
std::string GetText(std::span<const uint8_t> bytes, size_t at, size_t size) { return ByteReader(bytes.subspan(at)).Text(size); }

void WriteQuote(uint8_t* bytes, const QuoteLayout& layout, const CQuoteRecord& quote, uint32_t outputFlags) {
    const CIssueRecord& issue = quote.issue;
    Put32le(bytes + head::kTickCount, uint32_t(issue.tickCount));
    Put32le(bytes + head::kStatusWord, issue.status);
    Put32le(bytes + head::kSource, issue.source);
    Put32le(bytes + head::kDelayedCode, issue.delayedCode);
    std::ranges::copy(quote.StatusText(outputFlags), bytes + head::kStatus);
    std::ranges::copy(issue.ticks, bytes + head::kTicks);
    bytes[head::kTimeFlags] = (issue.tradeTimeSet ? head::kHasTradeTime : 0) | (issue.updateTimeSet ? head::kHasUpdateTime : 0);
    Put32le(bytes + head::kTradeTime, issue.tradeTimeSet ? uint32_t(issue.tradeTime) : 0);
    Put32le(bytes + head::kUpdateTime, issue.updateTimeSet ? uint32_t(issue.updateTime) : 0);

    const char exchange = GetRegionalSuffix(quote.GetSymbol());
    uint16_t presence = exchange ? kHasExchange : 0;
    for (const QuoteRow& row : kPrices) {
        const MaybeNumber price = quote.Number(row.id);
        if (!price) continue;
        Put32le(bytes + row.at, uint32_t(EncodePrice(*price, quote.baseCode).units));
        presence |= row.bit;
    }
    for (const QuoteRow& row : layout.counts) {
        const MaybeNumber count = quote.Number(row.id);
        if (!count) continue;
        Put32le(bytes + row.at, uint32_t(int64_t(std::clamp<double>(*count, INT32_MIN, UINT32_MAX))));
        presence |= row.bit;
    }
    Put16le(bytes + layout.presenceAt, presence);
    bytes[layout.exchangeAt] = uint8_t(exchange);
    PutText(bytes + layout.exchangeTextAt, quote.Text(quote.Has(LastVenue) ? LastVenue : Home), 4);
    bytes[layout.baseCodeAt] = uint8_t(quote.baseCode);
}

char ReadQuote(std::span<const uint8_t> bytes, const QuoteLayout& layout, CQuoteRecord& quote) {
    CIssueRecord& issue = quote.issue;
    issue.delayedCode = bytes[head::kDelayedCode];
    std::copy_n(&bytes[head::kStatus], quote.statusBytes.size(), quote.statusBytes.begin());
    if (bytes[head::kTimeFlags] & head::kHasTradeTime) issue.SetTradeTime(Get32le(&bytes[head::kTradeTime]));
    if (bytes[head::kTimeFlags] & head::kHasUpdateTime) issue.SetUpdateTime(Get32le(&bytes[head::kUpdateTime]));
    if (issue.source & kFromFile) {
        quote.statusBytes = quote.StatusText(kOutImage);
    } else {
        issue.tickCount = int32_t(Get32le(&bytes[head::kTickCount]));
        issue.SetTickHistory(GetText(bytes, head::kTicks, issue.ticks.size()));
    }

    const uint16_t presence = Get16le(&bytes[layout.presenceAt]);
    if (bytes[layout.baseCodeAt]) quote.baseCode = char(bytes[layout.baseCodeAt]);
    for (const QuoteRow& row : kPrices)
        if (presence & row.bit) quote.SetNumber(row.id, BaseCodeToPrice(int32_t(Get32le(&bytes[row.at])), quote.baseCode));
    for (const QuoteRow& row : layout.counts) {
        const uint32_t count = Get32le(&bytes[row.at]);
        if (presence & row.bit) quote.SetNumber(row.id, row.id == Conditions ? double(int32_t(count)) : double(count));
    }
    if (quote.Has(Last)) quote.SetText(LastVenue, GetText(bytes, layout.exchangeTextAt, 4));
    return char(bytes[layout.exchangeAt]);
}

} // namespace

void BeginQuoteBlock(ByteWriter& out, size_t count) {
    out.Zeros(kBlockHead);
    out.Patch32(kCountAt, uint32_t(count));
}

std::vector<std::span<const uint8_t>> QuoteBlockEntries(std::span<const uint8_t> block, size_t entrySize) {
    std::vector<std::span<const uint8_t>> entries;
    if (block.size() < kBlockHead) return entries;
    const uint32_t count = Get32le(&block[kCountAt]);
    for (block = block.subspan(kBlockHead); entries.size() < count && block.size() >= entrySize;) {
        const size_t regionals = entrySize == kStrikeEntrySize ? Get32le(&block[strike::kRegionalCount]) : 0;
        const size_t size = entrySize + regionals * kSeriesQuoteSize;
        if (size > block.size()) break;
        entries.push_back(block.first(size));
        block = block.subspan(size);
    }
    return entries;
}

void WriteRegionalEntry(ByteWriter& out, const CQuoteRecord& quote, uint32_t outputFlags) {
    uint8_t bytes[kRegionalEntrySize] = {};
    WriteQuote(bytes, kRegional, quote, outputFlags);
    out.Write(bytes, sizeof bytes);
}

char ReadRegionalEntry(std::span<const uint8_t> entry, CQuoteRecord& quote) { return ReadQuote(entry, kRegional, quote); }

bool FitsStrikeEntry(const CQuoteRecord& series) { return series.GetSymbol().size() < strike::kNameSize; }

void WriteStrikeEntry(ByteWriter& out, const CQuoteRecord& series, uint32_t outputFlags) {
    uint8_t bytes[kStrikeEntrySize] = {};
    Put32le(bytes + strike::kInterest, uint32_t(ToCoord(series.Number(Interest).value_or(0))));
    bytes[strike::kBaseCode] = uint8_t(series.baseCode);
    PutText(bytes + strike::kSymbol, series.GetSymbol(), strike::kNameSize - 1);
    PutText(bytes + strike::kUnderlying, series.Text(Underlying), strike::kNameSize - 1);
    PutText(bytes + strike::kSide, series.Text(Side), 1);
    PutText(bytes + strike::kExpiry, series.Text(ExpiryText), strike::kExpirySize - 1);
    PutDoubleLe(bytes + strike::kStrike, series.Number(Strike).value_or(0));
    WriteQuote(bytes + strike::kQuote, kSeries, series, outputFlags);
    out.Write(bytes, sizeof bytes);
}

CLastRecType StrikeDescription(std::span<const uint8_t> entry) {
    CLastRecType terms;
    terms.AddStringField(Key, GetText(entry, strike::kSymbol, strike::kNameSize));
    terms.AddByteField(Unit, entry[strike::kBaseCode]);
    terms.AddLongField(Interest, int32_t(Get32le(&entry[strike::kInterest])));
    terms.AddStringField(Underlying, GetText(entry, strike::kUnderlying, strike::kNameSize));
    if (entry[strike::kSide]) terms.AddByteField(Side, entry[strike::kSide]);
    terms.AddStringField(ExpiryText, GetText(entry, strike::kExpiry, strike::kExpirySize));
    if (const double price = GetDoubleLe(&entry[strike::kStrike]); price > 0) terms.AddDoubleField(Strike, price);
    return terms;
}

size_t SeriesQuoteCount(std::span<const uint8_t> entry) { return 1 + (entry.size() - kStrikeEntrySize) / kSeriesQuoteSize; }

char ReadSeriesQuote(std::span<const uint8_t> entry, size_t index, CQuoteRecord& series) {
    const size_t at = index ? kStrikeEntrySize + (index - 1) * kSeriesQuoteSize : strike::kQuote;
    return ReadQuote(entry.subspan(at, kSeriesQuoteSize), kSeries, series);
}
